/*
 * Checks how DDialog and DPanel tie program variables to wxWidgets controls. DConnect registers a
 * variable for a control, SetupWindow or a run of the dialog fills the controls, and GetData or OK
 * copies the entries back. The tests edit the controls in between, as a user would, and then
 * compare variables, colours and messages. BoundDialog holds the dialog, its parent frame, a name
 * space for expressions and a record of the message boxes shown.
 */
#include <gmock/gmock.h>
#include <wx/wx.h>

#include "common/parameters/ktnamespace.h"
#include "common/parameters/tensors.h"
#include "support/errors.h"
#include "support/userinput.h"
#include "support/windows.h"
#include "testlayout.h"
#include "ui/toolkit/theme.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

const std::string kThreeItems = "<content><item>a</item><item>b</item><item>c</item></content>";

// The label stands right before FIELD because errors in that field are reported under its text:
// "_Length:" appears as "Length: ...", without the mnemonic mark and with a single colon. RVALUE
// and VALUE together hold a complex number, and wxRB_GROUP makes FIRST the start of the group that
// SECOND belongs to.
const char* FormLayout() {
    return TestLayout(
        "wxDialog", "FORM",
        {Control("wxStaticText", "LABEL", "<label>_Length:</label>"), Control("wxTextCtrl", "FIELD"),
         Box("wxHORIZONTAL", {Control("wxTextCtrl", "RVALUE"), Control("wxTextCtrl", "VALUE")}, "wxStaticBoxSizer"),
         Control("wxTextCtrl", "2100"), Control("wxTextCtrl", "FIXED", "<style>wxTE_READONLY</style>"),
         Control("wxTextCtrl", "RESULT", "<style>wxTE_READONLY</style>"), Control("wxRadioBox", "RADIO", kThreeItems),
         Control("wxChoice", "CHOICE", kThreeItems),
         Box("wxHORIZONTAL", {Control("wxRadioButton", "FIRST", "<style>wxRB_GROUP</style>"),
                              Control("wxRadioButton", "SECOND"), Control("wxCheckBox", "CHECK")}),
         Control("wxSlider", "SLIDER"),
         Box("wxHORIZONTAL", {Button("GO", "Go"), Button("IDYES", "Yes"), Button("IDOK", "OK")})});
}

const char* PageLayout() {
    return TestLayout("wxPanel", "PAGE", {Control("wxTextCtrl", "FIELD")});
}

// Counts the events it hears and then runs the reaction, if there is one, so that a test can act
// on the dialog from within a notification.
class ChangeCounter : public ktEventListener {
public:
    void OnEvent(ktEvent&, int) override {
        ++count;
        if (reaction) reaction();
    }

    int count = 0;
    std::function<void()> reaction;
};

class BoundDialog : public testing::Test {
protected:
    /// Runs the dialog for real; the steps must close it.
    int Run(const std::function<void()>& steps) {
        // The steps are only queued here. They run once DoExecute, which blocks until the dialog
        // closes, handles events.
        dialog.CallAfter(steps);
        return dialog.DoExecute();
    }

    // SetValue sends a text event, unlike ChangeValue, so the dialog notices the change as it
    // would notice typing.
    void Type(const char* name, const char* text) { Child(dialog, name).SetValue(ToWx(text)); }
    void Press(const char* name) { Click(*dialog.FindChild(name)); }

    MessageBoxes boxes;
    ktNameSpace names;
    wxFrame* frame = new wxFrame(nullptr, wxID_ANY, "main");
    // Declared last, since it needs the frame as parent at construction; it is also destroyed
    // before names, which a test may have handed to it.
    DDialog dialog{frame, FormLayout()};
};

}  // namespace

TEST_F(BoundDialog, AWholeNumberSuitsEveryKindOfControl) {
    int radio = 2, choice = 1, check = 5, text = -7, label = 8, group = 1;
    short slider = 40;
    dialog.DConnect(radio, "RADIO");
    dialog.DConnect(choice, "CHOICE");
    dialog.DConnect(check, "CHECK");
    dialog.DConnectID(text, 2100);
    dialog.DConnect(label, "LABEL");
    // A group of radio buttons is bound through its first button and counted from 0, so 1 selects
    // SECOND.
    dialog.DConnect(group, "FIRST");
    dialog.DConnect(slider, "SLIDER");

    EXPECT_EQ(kDialogOk, Run([&] {
                  EXPECT_EQ(dialog.GetRadioButtonSel("RADIO"), 2);
                  EXPECT_EQ(dialog.GetDlgItemInt(2100), -7);
                  EXPECT_EQ(dialog.FindChild("LABEL")->GetLabel(), "8");
                  EXPECT_TRUE(Child<wxRadioButton>(dialog, "SECOND").GetValue());
                  dialog.CheckRadioButton("RADIO", 0);
                  dialog.CheckRadioButton("FIRST", 0);
                  dialog.SetDlgItemInt(2100, 12);
                  dialog.SetDlgItemInt("LABEL", 9);
                  Child<wxChoice>(dialog, "CHOICE").SetSelection(wxNOT_FOUND);
                  Child<wxSlider>(dialog, "SLIDER").SetValue(41);
                  Press("IDOK");
              }));
    // check was 5 and comes back as 1, the value of a ticked box. choice stays 1 because no item
    // was selected, and label stays 8 because a label is shown but not read back.
    EXPECT_THAT((std::array{radio, choice, check, text, label, group, int{slider}}),
                ElementsAre(0, 1, 1, 12, 8, 0, 41));
    EXPECT_TRUE(dialog.getDirty());
}

TEST_F(BoundDialog, LookingAtValuesNeverChangesThem) {
    double number = 1.23456789;
    std::complex<double> complex(1.23456789, 2.3456789);
    ktParameter<double> parameter = 0.1234567890123;
    DStensor tensor(3.0);
    tensor.yy = 4.0;
    dialog.DConnect(number, "FIELD", "%.3g");
    // The number takes two fields: RVALUE shows the real part and VALUE the imaginary part.
    dialog.DConnect(complex, "RVALUE", "%.3g");
    dialog.DConnect(parameter, "FIXED");
    dialog.DConnectID(tensor, 2100);
    dialog.SetupWindow();
    // The fields show rounded text, such as 1.23 for 1.23456789. Reading that back would lose
    // digits, so a field without an edit must leave its variable alone.
    dialog.GetData();
    EXPECT_FALSE(dialog.getDirty());

    // Only the imaginary part is edited, so the real part must keep the digits that its field does
    // not show.
    Type("VALUE", "5");
    dialog.GetData();
    EXPECT_EQ(number, 1.23456789);
    EXPECT_EQ(complex, std::complex(1.23456789, 5.0));
    EXPECT_EQ(parameter.GetValue(), 0.1234567890123);
    EXPECT_EQ(tensor.yy.GetValue(), 4);

    // The tensor has one field for several components. Untouched, it leaves yy at 4, although the
    // tensor was made with 3; an edit writes yy as well.
    Type("2100", "1.5");
    dialog.GetData();
    EXPECT_EQ(tensor.yy.GetValue(), 1.5);
}

TEST_F(BoundDialog, TextsLabelsAndFlags) {
    char buffer[6] = "ab";
    KTString string = "1 µm";
    int index = 1;
    bool enabled = false, checked = false;
    dialog.DConnect(buffer, "FIELD");
    dialog.DConnect(string, "VALUE");
    // The ampersand must appear as a character and not mark the next one as a mnemonic.
    dialog.DConnect("R & D", "LABEL");
    dialog.DConnect("fixed", "FIXED");
    // The texts given here replace the items of the layout, so index 1 shows TM.
    dialog.DConnect(index, "CHOICE", {"TE", "TM"});
    dialog.DConnectEnable(enabled, "GO");
    dialog.DConnect(checked, "CHECK");
    dialog.SetupWindow();
    EXPECT_EQ(Child(dialog, "VALUE").GetValue(), ToWx("1 µm"));
    EXPECT_EQ(Child<wxStaticText>(dialog, "LABEL").GetLabelText(), "R & D");
    EXPECT_EQ(Child<wxChoice>(dialog, "CHOICE").GetStringSelection(), "TM");
    dialog.SetDlgItemText("RESULT", "42");
    for (const char* field : {"FIXED", "RESULT"})
        EXPECT_EQ(Child(dialog, field).GetBackgroundColour(), ktReadOnlyFieldColour());
    EXPECT_FALSE(dialog.FindChild("GO")->IsEnabled());

    // The buffer has room for five bytes and the terminator. 1234 takes four and µ two in UTF-8,
    // so the text is cut before the µ and not in the middle of it.
    Type("FIELD", "1234µm");
    Type("VALUE", "");
    dialog.CheckDlgButton("CHECK", 1);
    Child<wxChoice>(dialog, "CHOICE").SetSelection(wxNOT_FOUND);
    dialog.GetData();
    EXPECT_STREQ(buffer, "1234");
    EXPECT_EQ(string, "");
    // With its own list of texts, an empty selection is stored as -1, whereas a plain whole number
    // bound to a choice keeps its value.
    EXPECT_EQ(index, -1);
    EXPECT_TRUE(checked);
}

TEST_F(BoundDialog, AWrongEntryIsNamedAndKeepsTheDialogOpen) {
    short count = 3;
    double other = 1;
    dialog.DConnect(count, "FIELD");
    dialog.DConnect(other, "VALUE");
    EXPECT_EQ(kDialogOk, Run([&] {
                  // Focus can only be checked once the window is active.
                  EXPECT_TRUE(WaitFor([&] { return dialog.IsActive(); }));
                  Type("VALUE", "2");
                  // Moves the focus away from FIELD, so that finding it there later proves that
                  // the failed OK put it back.
                  Child(dialog, "VALUE").SetFocus();
                  // Two texts that are no whole number, an empty one, and one beyond the range of
                  // a short, which ends at 32767. Each OK gives one message and leaves the dialog
                  // open.
                  for (const char* text : {"abc", "2.5", "", "70000"}) {
                      Type("FIELD", text);
                      Press("IDOK");
                  }
                  // The 2 in VALUE is sound, but OK stores nothing as long as another entry is
                  // wrong.
                  EXPECT_EQ(other, 1);
                  EXPECT_TRUE(WaitFor([&] { return Child(dialog, "FIELD").HasFocus(); }));
                  EXPECT_EQ(Child(dialog, "FIELD").GetBackgroundColour(), ktWrongEntryColour());
                  // Blanks around the number are accepted, and the edit itself removes the warning
                  // colour, before any OK.
                  Type("FIELD", " 4 ");
                  EXPECT_NE(Child(dialog, "FIELD").GetBackgroundColour(), ktWrongEntryColour());
                  Press("IDOK");
              }));
    EXPECT_THAT(boxes.texts, ElementsAre("Length: \"abc\" is not a whole number.", HasSubstr("\"2.5\""),
                                         "Length: A whole number is needed.", HasSubstr("out of range")));
    EXPECT_EQ(count, 4);
    EXPECT_EQ(other, 2);
}

TEST_F(BoundDialog, AWrongEntryStaysUntilItIsMendedOrItsVariableChanges) {
    double value = 1, other = 1;
    dialog.DConnect(value, "FIELD");
    dialog.DConnect(other, "VALUE");
    dialog.SetupWindow();
    // Reads the entries and writes the variables back to the controls, the round trip that could
    // wipe out a wrong entry.
    const auto refresh = [&] {
        dialog.GetData();
        dialog.SetData();
        return FromWx(Child(dialog, "FIELD").GetValue());
    };
    Type("FIELD", "0,5");
    // A change to another variable must not disturb the wrong entry in FIELD.
    other = 2;
    dialog.SetDlgItemText("VALUE", "2");
    EXPECT_EQ(refresh(), "0,5");
    EXPECT_EQ(Child(dialog, "FIELD").GetBackgroundColour(), ktWrongEntryColour());
    EXPECT_EQ(other, 2);
    // Now the field's own variable has changed, so its new value replaces the wrong entry and the
    // colour goes.
    value = 3;
    EXPECT_EQ(refresh(), "3");
    EXPECT_NE(Child(dialog, "FIELD").GetBackgroundColour(), ktWrongEntryColour());

    Type("FIELD", "0,5");
    refresh();
    dialog.SetupWindow();
    EXPECT_EQ(Child(dialog, "FIELD").GetValue(), "3") << "the dialog opens anew";
}

TEST_F(BoundDialog, AParameterFieldTakesOnlySoundExpressions) {
    auto* width = new ktNamedVariable(&names);
    width->SetName("w");
    width->SetValue(2.0);
    ktParameter<double> length = 1.0;
    double number = 1;
    dialog.SetNameSpace(&names);
    dialog.DConnect(length, "FIELD");
    dialog.DConnect(number, "VALUE");
    dialog.DConnect("read only", "FIXED");
    dialog.SetupWindow();
    EXPECT_EQ(Child(dialog, "FIELD").GetBackgroundColour(), ktExpressionFieldColour());

    Type("VALUE", "1,5");
    // The first text is incomplete and the second names an unknown variable. Both are reported,
    // and the parameter keeps its plain value.
    for (const char* text : {"3*(w", "nobody"}) {
        Type("FIELD", text);
        dialog.GetData();
        EXPECT_THAT(TakeError(), HasSubstr(text));
        EXPECT_TRUE(length.IsValue());
    }
    // GetData takes this sound expression although VALUE still holds the wrong "1,5", whose
    // variable stays 1.
    Type("FIELD", "3*w");
    dialog.GetData();
    EXPECT_EQ(number, 1);
    ASSERT_TRUE(ShowAndActivate(dialog));
    KeepScreenshot(dialog, "fields");

    width->SetValue(4.0);
    // The field keeps the expression, and its tooltip shows the new result, 3 * 4 = 12.
    dialog.SetData();
    EXPECT_EQ(length.GetExpression(), "3*w");
    EXPECT_EQ(Child(dialog, "FIELD").GetToolTipText(), "12");
}

TEST_F(BoundDialog, OnlyOkReadsBackAndTheCallerKeepsTheDialog) {
    int value = 1;
    dialog.DConnect(value, "FIELD");
    // Ways to close other than OK, with the result expected of each. One dialog runs through all
    // of them, so closing must not destroy it.
    const std::pair<std::function<void()>, int> cases[] = {
        {[&] { Press("IDYES"); }, kDialogYes},
        {[&] { dialog.Close(); }, kDialogCancel},
        {[&] { SendKey(Child(dialog, "FIELD"), WXK_ESCAPE); }, kDialogCancel},
        {[&] { dialog.CloseWindow(42); }, 42}};
    for (const auto& closing : cases) {
        EXPECT_EQ(closing.second, Run([&] {
                      Type("FIELD", "2");
                      dialog.setDirty(true);
                      closing.first();
                  }));
        // Cancelling clears the dirty flag; the other results leave it set. The typed 2 is dropped
        // in every case.
        EXPECT_EQ(dialog.getDirty(), closing.second != kDialogCancel);
        EXPECT_EQ(value, 1);
        wxTheApp->ProcessIdle();
    }
}

TEST_F(BoundDialog, AModelessDialogDestroysItself) {
    // The weak reference turns null when the dialog is destroyed. wxWidgets puts off the
    // destruction of a top-level window, hence the wait below.
    const wxWeakRef<DDialog> modeless = new DDialog(frame, FormLayout());
    modeless->Show();
    Click(*modeless->FindChild("IDOK"));
    EXPECT_TRUE(WaitFor([&] { return !modeless; }));
}

TEST_F(BoundDialog, CallbacksHearTheUserButNotSetData) {
    int value = 1;
    std::vector<std::string> heard;
    const auto note = [&](const char* name, DDialogB*, void*) { heard.push_back(name); };
    dialog.DConnect(value, "FIELD");
    // This adds a callback to FIELD beside its variable. Filling the controls, by SetupWindow or
    // SetData, must not call it.
    dialog.DConnect(note, "FIELD");
    dialog.DConnect(note, "GO");
    dialog.SetupWindow();
    Press("GO");
    Type("FIELD", "2");
    dialog.SetData();
    EXPECT_THAT(heard, ElementsAre("GO", "FIELD"));
}

TEST_F(BoundDialog, AListenerThatRewritesTheControlsLosesNoEdit) {
    int first = 1, second = 1;
    dialog.DConnect(first, "FIELD");
    dialog.DConnect(second, "VALUE");
    // Held by pointer so that the source can be destroyed before the dialog that uses it.
    auto source = std::make_unique<ktEventSource>();
    ChangeCounter changes;
    changes.ListenTo(*source, KTEVT_PROPCHANGED);
    // SetData runs in the middle of the notification and must not put the old 1 back over an edit
    // that is still to be read.
    changes.reaction = [&] { dialog.SetData(); };
    dialog.setEventSource(source.get());
    dialog.SetupWindow();
    Type("FIELD", "2");
    Type("VALUE", "3");
    dialog.GetData();
    EXPECT_EQ(changes.count, 2);
    EXPECT_EQ(first, 2);
    EXPECT_EQ(second, 3);

    source.reset();
    // The source is gone, so the dialog must not try to notify through it.
    dialog.setDirty(true);
    EXPECT_EQ(changes.count, 2);
}

TEST_F(BoundDialog, SlavePanelsAreSwitchedCheckedAndRead) {
    DDialog tabbed(frame, TestLayout("wxDialog", "TABBED", {Control("wxRadioBox", "IDTABBED", kThreeItems)}));
    std::array values{1, 2, 3};
    std::vector<DPanel*> pages;
    for (int& value : values) {
        pages.push_back(new DPanel(&tabbed, PageLayout()));
        pages.back()->DConnect(value, "FIELD");
        pages.back()->Show(pages.size() == 1);
        tabbed.GetSizer()->Add(pages.back());
        tabbed.AddSlavePanel(pages.back());
    }
    tabbed.SetupWindow();
    // The search does not enter the slave panels, whose fields share one name.
    EXPECT_EQ(tabbed.FindChild("FIELD"), nullptr);

    // The wrong entry is on a page that is not shown.
    Child(*pages[1], "FIELD").SetValue("two");
    // 5 is beyond the three pages, so the last one is shown.
    SendCommand(*tabbed.FindChild("IDTABBED"), wxEVT_RADIOBOX, 5);
    EXPECT_TRUE(pages[2]->IsShown() && !pages[0]->IsShown());
    // The check covers hidden pages too, and brings the page with the wrong entry to the front
    // along with its radio item.
    EXPECT_FALSE(tabbed.CheckEntries());
    EXPECT_TRUE(pages[1]->IsShown() && !pages[2]->IsShown());
    EXPECT_EQ(tabbed.GetRadioButtonSel("IDTABBED"), 1);

    Child(*pages[1], "FIELD").SetValue("20");
    // OK reads every page, including those that are hidden.
    tabbed.CloseWindow(kDialogOk);
    EXPECT_THAT(values, ElementsAre(1, 20, 3));
}

TEST(BindingFaultDeathTest, EndsTheProgramNamingTheControl) {
    // Starts the test program anew for each death test instead of going on from a bare fork, which
    // suits a process that may have several threads.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto setUp = [](auto variable, const char* name) {
        // Answers the message box in place of a user and copies its text to standard error, where
        // EXPECT_EXIT looks for it.
        const ModalAnswers<wxMessageDialog> print([](wxMessageDialog& box) {
            std::cerr << FromWx(box.GetMessage());
            return wxID_OK;
        });
        DDialog dialog(new wxFrame(nullptr, wxID_ANY, ""), FormLayout());
        dialog.DConnect(variable, name);
        dialog.SetupWindow();
    };
    EXPECT_EXIT(setUp(0, "NOBODY"), testing::ExitedWithCode(1), "Window NOBODY not found");
    EXPECT_EXIT(setUp(0, "GO"), testing::ExitedWithCode(1), "GO is wrong window class");
    // The type of the variable decides what is accepted: a bool needs a check box, so the button
    // that failed for an int gets another message here.
    EXPECT_EXIT(setUp(false, "GO"), testing::ExitedWithCode(1), "GO is not a wxCheckBox");
}
