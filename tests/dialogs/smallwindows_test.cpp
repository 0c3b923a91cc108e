#include <gmock/gmock.h>
#include <wx/wx.h>

#include "common/geometry/calcdiagnostics.h"
#include "support/errors.h"
#include "support/userinput.h"
#include "support/windows.h"
#include "ui/dialogs/ddialog.h"
#include "ui/dialogs/diagnosticsdialog.h"
#include "ui/dialogs/messagedialogs.h"
#include "ui/dialogs/progressbar.h"

namespace {

int ShowAnd(wxDialog& dialog, const std::string& screenshot, const std::function<void()>& steps) {
    dialog.CallAfter([&] {
        KeepScreenshot(dialog, screenshot);
        steps();
    });
    return dialog.ShowModal();
}

}  // namespace

TEST(MessageDialogs, AnswerWithTheButtonThatEndedThem) {
    ktThreeButtonDialog three(nullptr, "Save", "Save the changes to \"R&D laser\"?", "Save", "Discard", "Cancel");
    EXPECT_EQ(ShowAnd(three, "three", [&] { Click(*three.FindWindow(100)); }), 100);
    EXPECT_EQ(ShowAnd(three, "three", [&] { SendKey(three, WXK_ESCAPE); }), wxID_CANCEL);

    ktTwoButtonDialog two(nullptr, "Delete", "Delete the variable?", "Delete", "Keep");
    EXPECT_EQ(ShowAnd(two, "two", [&] { Click(*two.GetDefaultItem()); }), wxID_OK);

    ktOneButtonDialog one(nullptr, "Done", "The run has ended.", "Close");
    EXPECT_EQ(ShowAnd(one, "one", [&] { one.Close(); }), wxID_CANCEL);

    ktTextDialog text(nullptr, "Modes", "mode  neff\n   1  3.2104\n   2  3.1877", true);
    EXPECT_EQ(ShowAnd(text, "text", [&] { SendKey(text, WXK_ESCAPE); }), wxID_CANCEL);
}

TEST(MessageDialogs, GiveWhatWasEntered) {
    ktTextEntryDialog entry(nullptr, "Label", "Text of the label:", "abc");
    EXPECT_EQ(ShowAnd(entry, "entry", [&] { Click(*entry.GetDefaultItem()); }), wxID_OK);
    EXPECT_EQ(entry.GetText(), "abc");

    ktPasswordEntryDialog password(nullptr, "Log in", "Password:");
    auto& field = dynamic_cast<wxTextCtrl&>(*password.FindWindow(wxTextCtrlNameStr));
    field.SetValue("sesame");
    EXPECT_TRUE(field.HasFlag(wxTE_PASSWORD));
    EXPECT_EQ(password.GetPassword(), "sesame");

    ktRadioChoiceDialog radio(nullptr, "Solver", wxSplit("Slab,Fibre,Finite differences", ','));
    EXPECT_EQ(radio.GetSelection(), 0);
    dynamic_cast<wxRadioButton&>(*wxWindow::FindWindowByLabel("Fibre", &radio)).SetValue(true);
    ShowAnd(radio, "radio", [&] { Click(*radio.GetDefaultItem()); });
    EXPECT_EQ(radio.GetSelection(), 1);
    EXPECT_EQ(ktRadioChoiceDialog(nullptr, "", {}).GetSelection(), -1);
}

TEST(MessageDialogs, TheBusyMessageDisablesTheOthersWhileItExists) {
    auto* enabled = new wxFrame(nullptr, wxID_ANY, "");
    auto* disabled = new wxFrame(nullptr, wxID_ANY, "");
    enabled->Show();
    disabled->Show();
    disabled->Disable();
    {
        ktNoButtonMessageDialog busy(enabled, "Busy", "Loading the libraries...");
        ASSERT_TRUE(ShowAndActivate(busy));
        KeepScreenshot(busy, "busy");
        EXPECT_FALSE(enabled->IsEnabled());
        EXPECT_FALSE(busy.Close());
    }
    EXPECT_TRUE(enabled->IsEnabled());
    EXPECT_FALSE(disabled->IsEnabled());
}

TEST(ProgressBar, IsFilledInProportion) {
    auto* frame = new wxFrame(nullptr, wxID_ANY, "");
    auto* bar = new KTProgressBar(new wxPanel(frame), wxID_ANY, {10, 10}, {100, 12});
    bar->SetCompletedColour(*wxRED);
    bar->SetUncompletedColour(*wxBLUE);
    ASSERT_TRUE(ShowAndActivate(*frame));
    const auto filled = [&] {
        const wxImage picture = PictureOf(*bar);
        int count = 0;
        for (int x = 0; x < picture.GetWidth(); ++x) count += picture.GetRed(x, 5) == 255;
        return count;
    };

    const std::array<int, 3> cases[] = {
        {200, 59, 29}, {0, 59, 0}, {200, 999, 100}, {200, -1, 0}, {INT_MAX, 1 << 30, 50}};
    for (const auto& row : cases) {
        bar->SetRange(row[0]);
        bar->SetValue(row[1]);
        EXPECT_TRUE(WaitFor([&] { return filled() == row[2]; })) << row[1] << " of " << row[0];
    }
}

TEST(Diagnostics, AreShownOnceAndThenForgotten) {
    const CapturedLines echo;
    std::vector<wxArrayString> shown;
    const ModalAnswers<DDialog> user([&](DDialog& dialog) {
        shown.push_back(dynamic_cast<wxListBox&>(*dialog.FindChild("IDC_MSGBOX")).GetStrings());
        EXPECT_TRUE(ShowAndActivate(dialog));
        KeepScreenshot(dialog, "diagnostics");
        return wxID_OK;
    });
    calcDiagnostics.set("%s", "Resolution cannot be less than 4.\nResolution was increased by 50%\n");
    DisplayCalcDiagnostics(nullptr);
    DisplayCalcDiagnostics(nullptr);
    ASSERT_EQ(shown.size(), 1u);
    EXPECT_EQ(wxJoin(shown[0], '|'), "Resolution cannot be less than 4.|Resolution was increased by 50%");
}
