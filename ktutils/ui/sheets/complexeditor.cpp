/*
 * Shows one complex number in two text fields and writes it back on OK. The number lives in
 * value_: ShowValue splits it into the fields for the current representation and angle unit, and
 * TakeEntries reads the fields back under the same settings. A change of form therefore takes the
 * entries under the old settings first, then switches, then shows the value again. The settings
 * are static, so a choice lasts into the next editor, even after Cancel.
 */
#include "ui/sheets/complexeditor.h"

#include <wx/button.h>
#include <wx/choice.h>
#include <wx/radiobox.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include "common/numbers/ktnumeric.h"
#include "common/text/ktstring.h"
#include "ui/dialogs/controls.h"
#include "ui/dialogs/entries.h"
#include "ui/grid/gridcolours.h"
#include "ui/toolkit/layouts.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

namespace {

using Editor = ktComplexEditor;
using Numbers = std::array<double, 2>;

// Indexed by representation_, so the order follows the enum, and kAsLastUsed (-1) must not get in
// there.
constexpr const char* kFirstPartNames[] = {"Real", "Norm", "Abs"};

// 3+4i comes apart as {3, 4}, as norm and phase {25, 53.13 degrees}, or as magnitude and phase {5,
// 53.13 degrees}; std::norm is the square of the magnitude.
Numbers TakeApart(Complex z, Editor::Representation representation, Editor::AngleUnit unit) {
    if (representation == Editor::kRealImaginary) return {z.real(), z.imag()};
    // std::arg can give pi for a zero whose real part is -0.0, so zero gets the phase 0
    // explicitly.
    const double radians = z == 0.0 ? 0 : std::arg(z);
    return {representation == Editor::kNormPhase ? std::norm(z) : std::abs(z),
            unit == Editor::kDegrees ? ktRadiansToDegrees(radians) : radians};
}

Complex PutTogether(const Numbers& numbers, Editor::Representation representation, Editor::AngleUnit unit) {
    const auto [first, second] = numbers;
    if (representation == Editor::kRealImaginary) return {first, second};
    // Undoes std::norm. A negative norm would give NaN here, which is why TakeEntries refuses it
    // beforehand.
    const double magnitude = representation == Editor::kNormPhase ? std::sqrt(first) : first;
    // The magnitude is multiplied in afterwards because std::polar is not defined for a negative
    // one, and TakeEntries lets that through: -2 at 0 degrees becomes -2.
    return magnitude * std::polar(1.0, unit == Editor::kDegrees ? ktDegreesToRadians(second) : second);
}

}  // namespace

ktComplexEditor::ktComplexEditor(wxWindow* parent, Complex* value, const char* title, bool readOnly, const char* format,
                                 int, int type)
    : variable_(value), format_(ToWx(TextView(format))) {
    if (!value) return;
    value_ = *value;
    // Any other type, kAsLastUsed included, keeps what the previous editor left. A valid one also
    // becomes the starting form of later editors.
    if (type >= kRealImaginary && type <= kMagnitudePhase) representation_ = static_cast<Representation>(type);

    ktLoadLayouts(ktCoreDLLInstanceHandle);
    if (!ktCreateFromLayout(*this, parent, "IDD_COMPLEX_EDITOR")) DDFatal("The layout IDD_COMPLEX_EDITOR is missing.");
    SetTitle(ToWx(TextView(title)));
    ConnectControls(readOnly);
    ShowValue();
    ktPlaceDialog(*this, parent ? parent->GetScreenPosition() + wxPoint(30, 30) : wxDefaultPosition);
    parts_[0].field->SetFocus();
}

template <class Control>
Control* ktComplexEditor::Adopt(const char* name, int id) {
    // Null for a control of the wrong type as well as for a missing one.
    auto* control = dynamic_cast<Control*>(FindWindow(name));
    if (!control) DDFatal(std::string("The complex value editor lacks its control ") + name + ".");
    control->SetId(id);
    return control;
}

void ktComplexEditor::ConnectControls(bool readOnly) {
    parts_[0].field = Adopt<wxTextCtrl>("IDC_VAL1", kFirstFieldId);
    parts_[1].field = Adopt<wxTextCtrl>("IDC_VAL2", kSecondFieldId);
    firstLabel_ = Adopt<wxStaticText>("IDC_TEXT1", kFirstLabelId);
    secondLabel_ = Adopt<wxStaticText>("IDC_TEXT2", kSecondLabelId);
    message_ = Adopt<wxStaticText>("IDC_MESSAGE", wxID_STATIC);
    message_->SetForegroundColour(ktGridColours().wrongText);
    for (const Part& part : parts_) part.field->SetEditable(!readOnly);

    representationBox_ = Adopt<wxRadioBox>("IDC_VALTYPE", kRepresentationId);
    representationBox_->Bind(wxEVT_RADIOBOX, &ktComplexEditor::OnFormChosen, this);
    unitChoice_ = Adopt<wxChoice>("IDC_DEGRAD", kUnitId);
    unitChoice_->Bind(wxEVT_CHOICE, &ktComplexEditor::OnFormChosen, this);
    // The fields stay where they are when the choice and the label change places.
    secondLabel_->GetContainingSizer()->SetMinSize(unitChoice_->GetBestSize());

    Adopt<wxButton>("IDC_OK", kOkId)->Bind(wxEVT_BUTTON, &ktComplexEditor::OnOk, this);
    Adopt<wxButton>("IDC_CANCEL", kCancelId);
    // wxDialog itself ends with wxID_CANCEL for the button that has the escape id, so Cancel needs
    // no handler and the variable stays untouched.
    SetEscapeId(kCancelId);
}

void ktComplexEditor::ShowValue() {
    const Numbers numbers = TakeApart(value_, representation_, unit_);
    for (std::size_t i = 0; i < parts_.size(); ++i) {
        Part& part = parts_[i];
        part.number = numbers[i];
        // The text is kept to tell later whether the field was touched; the number holds the
        // digits that the format drops.
        part.shownText = ktWriteNumberEntry(part.number, format_);
        part.field->ChangeValue(part.shownText);
        part.field->SetBackgroundColour(part.field->IsEditable() ? wxNullColour : ktReadOnlyFieldColour());
    }
    representationBox_->SetSelection(representation_);
    unitChoice_->SetSelection(unit_);
    firstLabel_->SetLabel(kFirstPartNames[representation_]);
    secondLabel_->Show(representation_ == kRealImaginary);
    unitChoice_->Show(representation_ != kRealImaginary);
    message_->Hide();
    // Showing or hiding controls alters the space they need, so the window is fitted anew.
    GetSizer()->SetSizeHints(this);
    Layout();
}

/// Takes what was typed into the value; false when a part is wrong.
bool ktComplexEditor::TakeEntries() {
    Numbers numbers{};
    bool typed = false;
    for (std::size_t i = 0; i < parts_.size(); ++i) {
        const Part& part = parts_[i];
        const wxString text = part.field->GetValue();
        // If 1/3 is shown as 0.33 and left alone, 1/3 goes on, not 0.33.
        const std::optional<double> number = text == part.shownText ? part.number : ktReadNumberEntry(text);
        if (!number) return Refuse(part, "\"" + text + "\" is not a number.");
        numbers[i] = *number;
        typed |= text != part.shownText;
    }
    if (representation_ == kNormPhase && numbers[0] < 0) return Refuse(parts_[0], "It cannot be negative.");

    // Without typing, value_ is not rebuilt, as the way through square root and angle could round
    // it. When one part is typed, the other joins it with its stored digits.
    if (typed) value_ = PutTogether(numbers, representation_, unit_);
    // Accumulates, because ShowValue renews shownText after a change of form, and later calls no
    // longer see the earlier typing.
    edited_ |= typed;
    return true;
}

// The part must be an element of parts_, not a copy, since it is recognised by its address.
bool ktComplexEditor::Refuse(const Part& part, const wxString& fault) {
    const char* secondName = representation_ == kRealImaginary ? "Imaginary" : "Phase";
    // SetLabelText shows an ampersand in the typed text as it is, where SetLabel would take it for
    // a mnemonic.
    message_->SetLabelText((&part == &parts_[0] ? kFirstPartNames[representation_] : secondName) + (": " + fault));
    message_->Show();
    for (const Part& each : parts_)
        each.field->SetBackgroundColour(&each == &part ? ktWrongEntryColour() : wxNullColour);
    GetSizer()->SetSizeHints(this);
    Layout();
    part.field->SetFocus();
    return false;
}

void ktComplexEditor::OnFormChosen(wxCommandEvent&) {
    // The controls already show the new choice, while representation_ and unit_ still hold the old
    // one under which the fields were filled. After a wrong entry the controls are put back to
    // match.
    if (!TakeEntries()) {
        representationBox_->SetSelection(representation_);
        unitChoice_->SetSelection(unit_);
        return;
    }
    representation_ = static_cast<Representation>(representationBox_->GetSelection());
    unit_ = static_cast<AngleUnit>(unitChoice_->GetSelection());
    ShowValue();
}

void ktComplexEditor::OnOk(wxCommandEvent&) {
    if (!TakeEntries()) return;
    // Typing that leads back to the variable's present value does not count as a change.
    changed_ = edited_ && value_ != *variable_;
    if (changed_) *variable_ = value_;
    EndDialog(wxID_OK);
}
