/*
 * Drives the dialog for a complex number as a user would: type into its two fields, switch form or
 * unit, press a button. The dialog gets the address of z, so z shows what was really written.
 */
#include "ui/sheets/complexeditor.h"

#include <wx/choice.h>
#include <wx/radiobox.h>
#include <wx/textctrl.h>

#include "driving.h"

using Complex = std::complex<double>;
using Editor = ktComplexEditor;

namespace {

class ComplexEditor : public testing::Test {
protected:
    void Open(int representation, bool readOnly = false) {
        editor = std::make_unique<Editor>(nullptr, &z, "kappa", readOnly, "%g", 30, representation);
        // A failure here leaves Open but not the calling test.
        ASSERT_TRUE(ShowAndActivate(*editor));
    }
    wxTextCtrl& First() const { return dynamic_cast<wxTextCtrl&>(*editor->FindWindow(Editor::kFirstFieldId)); }
    wxTextCtrl& Second() const { return dynamic_cast<wxTextCtrl&>(*editor->FindWindow(Editor::kSecondFieldId)); }
    wxString Shown() const { return First().GetValue() + " " + Second().GetValue(); }
    void Press(int id) const { Click(*editor->FindWindow(id)); }

    void Choose(int id, int item) const {
        wxWindow* control = editor->FindWindow(id);
        dynamic_cast<wxItemContainerImmutable&>(*control).SetSelection(item);
        // SetSelection sends no event in wxWidgets, so the command is sent by hand, with the type
        // that fits the control.
        SendCommand(*control, id == Editor::kUnitId ? wxEVT_CHOICE : wxEVT_RADIOBOX);
    }

    Complex z{3, 4};
    std::unique_ptr<Editor> editor;
};

TEST_F(ComplexEditor, ConvertsAndRemembersItsForm) {
    Open(Editor::kNormPhase);
    Choose(Editor::kUnitId, Editor::kDegrees);
    // For 3+4i the norm is 9 + 16 = 25 and the phase atan(4/3), which is 53.1301 degrees or
    // 0.927295 radians.
    EXPECT_EQ(Shown(), "25 53.1301");
    KeepScreenshot(*editor, "complex");
    Choose(Editor::kUnitId, Editor::kRadians);
    EXPECT_EQ(Shown(), "25 0.927295");

    Choose(Editor::kRepresentationId, Editor::kRealImaginary);
    First().SetValue("1");
    Second().SetValue("1");
    Choose(Editor::kRepresentationId, Editor::kMagnitudePhase);
    EXPECT_EQ(Shown(), "1.41421 0.785398");
    Press(Editor::kOkId);
    EXPECT_TRUE(editor->getChanged());
    EXPECT_EQ(z, Complex(1, 1));

    // A new editor must come up in the form the previous one was left in, now showing 1+1i.
    Open(Editor::kAsLastUsed);
    EXPECT_EQ(Shown(), "1.41421 0.785398");
}

TEST_F(ComplexEditor, WritesOnlyWhatWasTyped) {
    // "%g" shows six digits, so writing the displayed text back would shorten these numbers.
    // Switching the form and pressing OK must leave them exact.
    const Complex precise = z = {0.123456789012, -9.87654321098};
    Open(Editor::kRealImaginary);
    Choose(Editor::kRepresentationId, Editor::kNormPhase);
    Press(Editor::kOkId);
    EXPECT_FALSE(editor->getChanged());
    EXPECT_EQ(z, precise);

    Open(Editor::kRealImaginary);
    First().SetValue("2");
    Press(Editor::kCancelId);
    EXPECT_FALSE(editor->IsShown());
    EXPECT_EQ(z, precise);

    Open(Editor::kRealImaginary);
    First().SetValue("2");
    Press(Editor::kOkId);
    // The untouched part keeps its full digits and is not read back from its field.
    EXPECT_EQ(z, Complex(2, precise.imag()));

    Open(Editor::kRealImaginary, true);
    EXPECT_FALSE(First().IsEditable() || Second().IsEditable());
}

TEST_F(ComplexEditor, AWrongPartIsNamedAndKeepsTheFocus) {
    Open(Editor::kRealImaginary);
    Second().SetValue("4i");
    Choose(Editor::kRepresentationId, Editor::kNormPhase);
    Press(Editor::kOkId);
    EXPECT_TRUE(editor->IsShown());
    EXPECT_TRUE(Second().HasFocus());
    // The part is still called "Imaginary", so the switch of form did not go through with a bad
    // entry open.
    EXPECT_EQ(editor->FindWindow("IDC_MESSAGE")->GetLabel(), "Imaginary: \"4i\" is not a number.");
    KeepScreenshot(*editor, "complex-wrong");

    Open(Editor::kNormPhase);
    // A norm is a squared magnitude and cannot be negative.
    First().SetValue("-1");
    Press(Editor::kOkId);
    EXPECT_TRUE(editor->IsShown());
    EXPECT_EQ(z, Complex(3, 4));
}

}  // namespace
