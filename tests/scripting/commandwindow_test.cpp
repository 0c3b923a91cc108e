/*
 * Types into the command window and checks its text, caret, history and scrolling, and also the
 * dialogs that set its options and colours. The text consists of old output, a prompt and the
 * input behind it, and much of the testing is about keeping edits within the input. Some keys are
 * sent straight to the control, which needs no focus. Others are simulated for the whole desktop
 * and reach the window only after TakeKeyboard has given it the focus.
 */
#include <gtk/gtk.h>
#include <wx/colordlg.h>
#include <wx/frame.h>
#include <wx/uiaction.h>

#include "common/files/fbuff.h"
#include "common/process/ktrun.h"
#include "scripting/scriptingtest.h"
#include "ui/scripting/ktcommandwindow.h"

using namespace testing;

namespace {

class CommandWindow : public ScriptingTest {
protected:
    // Moves through the history with Ctrl and an arrow key and returns the input that this leaves.
    std::string Recall(int key) {
        SendKey(window, key, wxMOD_CONTROL);
        return Input();
    }
    // Simulated keys go to whatever has the focus, so this waits until the window really has it. A
    // failed ASSERT leaves just this helper, not the test that calls it.
    void TakeKeyboard() {
        ASSERT_TRUE(ShowAndActivate(*app.getMainFrame()));
        window.SetFocus();
        ASSERT_TRUE(WaitFor([this] { return window.HasFocus(); }));
    }
};

TEST_F(CommandWindow, ATypedLineRunsAndItsResultStandsAboveAFreshPrompt) {
    Enter("app.x=3\napp.x");
    EXPECT_EQ(Shown(), "app.x=3\napp.x\n    3\n    \n>>>");
    EXPECT_EQ(window.GetInsertionPoint(), window.GetLastPosition());

    // Position 2 lies in the first old line. Return there copies that line into the input instead
    // of running it.
    window.SetInsertionPoint(2);
    SendKey(window, WXK_RETURN);
    EXPECT_EQ(Input(), "app.x=3");
    SendKey(window, WXK_ESCAPE);
    EXPECT_EQ(Input(), "");
    Enter("cls");
    EXPECT_EQ(Shown(), ">>>");
}

TEST_F(CommandWindow, AFailureInAScriptStandsOnceBelowItsStatement) {
    ASSERT_TRUE(ShowAndActivate(*app.getMainFrame()));
    // The script starts inside a typed statement, so its error passes through two levels on the
    // way out and must still be printed once.
    app.onCall = [this] { commands.RunScript(ktCommandObject::kCommands, FBuff("app.x=1\nnothing"), ""); };
    Enter("app.call()");
    EXPECT_EQ(Shown(),
              "app.call()\napp.x=1\nnothing\n"
              "    could not find item \"nothing\"\n    in line 2: nothing\n    \n>>>");
    Enter("nothing");
    EXPECT_THAT(Shown(), EndsWith("\nnothing\n    could not find item \"nothing\"\n    \n>>>"));
    KeepScreenshot(*app.getMainFrame(), "failingscript");
    boxes.texts.clear();
}

TEST_F(CommandWindow, TheHistoryHoldsTheLastTwentyOneDifferentLines) {
    // The 22 different lines exceed the history by one, so app.x=1 drops out. The repeated
    // app.x=22 is not stored again, or app.x=2 would go too. Thirty steps up then stop at app.x=2.
    for (int n = 1; n <= 22; ++n) Enter("app.x=" + std::to_string(n));
    Enter("app.x=22");
    EXPECT_EQ(Recall(WXK_UP), "app.x=22");
    EXPECT_EQ(Recall(WXK_DOWN), "app.x=22");
    EXPECT_EQ(Recall(WXK_UP), "app.x=21");
    for (int n = 0; n < 30; ++n) Recall(WXK_UP);
    EXPECT_EQ(Input(), "app.x=2");
    EXPECT_EQ(Recall(WXK_DOWN), "app.x=3");
}

TEST_F(CommandWindow, TheCaretKeysStopAtThePrompt) {
    // The µ takes two bytes in UTF-8 but one position in the window, so mixing up the two counts
    // would shift the prompt.
    window.AppendOutputText("5 µm");
    Type("one two");
    // Seven is the length of the typed text, which makes this the first position behind the
    // prompt.
    const long promptEnd = window.GetLastPosition() - 7;
    SendKey(window, WXK_HOME, wxMOD_SHIFT);
    EXPECT_EQ(window.GetStringSelection(), "one two");

    // Four characters on is the start of the second word, so one word to the left must end exactly
    // at the prompt.
    window.SetInsertionPoint(promptEnd + 4);
    SendKey(window, WXK_LEFT, wxMOD_CONTROL);
    EXPECT_EQ(window.GetInsertionPoint(), promptEnd);

    window.SetInsertionPoint(0);
    SendKey(window, WXK_DOWN);
    EXPECT_EQ(window.GetInsertionPoint(), window.GetLastPosition());
    // With Ctrl, Return adds a line to the input instead of running it.
    SendKey(window, WXK_RETURN, wxMOD_CONTROL);
    EXPECT_EQ(Input(), "one two\n");
}

TEST_F(CommandWindow, AfterALongLineThePromptIsInSight) {
    ASSERT_TRUE(ShowAndActivate(*app.getMainFrame()));
    GtkAdjustment* scrolling = gtk_scrolled_window_get_hadjustment(GTK_SCROLLED_WINDOW(window.GetHandle()));
    Type(std::string(500, 'x'));
    ASSERT_TRUE(WaitFor([&] { return gtk_adjustment_get_value(scrolling) > 0; }));
    SendKey(window, WXK_RETURN);
    EXPECT_TRUE(WaitFor([&] { return gtk_adjustment_get_value(scrolling) == 0; }));
    // Reaching zero once is not enough: the view must not jump back to the right during the next
    // 200 ms.
    EXPECT_FALSE(WaitFor([&] { return gtk_adjustment_get_value(scrolling) > 0; }, 200));
    boxes.texts.clear();
}

TEST_F(CommandWindow, RealKeysChangeOnlyTheInput) {
    TakeKeyboard();
    window.AppendOutputText("output");
    Type("ab");

    wxUIActionSimulator keyboard;
    const auto press = [&](int key, int modifiers = wxMOD_NONE) { keyboard.Char(key, modifiers); };
    // One more Backspace than there are letters; the third must not eat into the prompt.
    for (int n = 0; n < 3; ++n) press(WXK_BACK);
    press(WXK_LEFT);
    press('C');
    EXPECT_TRUE(WaitFor([this] { return Input() == "c"; })) << Shown();
    // Select all followed by cut may take the input, but not the output above it.
    press('A', wxMOD_CONTROL);
    press('X', wxMOD_CONTROL);
    EXPECT_TRUE(WaitFor([this] { return Input().empty(); })) << Shown();
    EXPECT_EQ(Shown(), "output\n>>>");

    window.SetInsertionPointEnd();
    keyboard.Text("app.x");
    press(WXK_RETURN);
    EXPECT_TRUE(WaitFor([this] { return Shown() == "output\napp.x\n    0\n    \n>>>"; })) << Shown();
    Type("help app.call");
    KeepScreenshot(*app.getMainFrame(), "commandwindow");
}

TEST_F(CommandWindow, WhatIsEnteredAfterAClickOnTheOutputGoesToTheInput) {
    TakeKeyboard();
    window.AppendOutputText("output");
    Type("app");

    wxUIActionSimulator user;
    const auto expectAfter = [&](const std::function<void()>& entry, const std::string& input) {
        // Selects the letters put within the output before each entry. Typing, deleting and
        // pasting must still act on the input, while copying takes the selection: app.x becomes
        // app.xput.
        window.SetSelection(3, 6);
        entry();
        EXPECT_TRUE(WaitFor([&] { return Input() == input; })) << Shown();
    };
    expectAfter([&] { user.Text(".xy"); }, "app.xy");
    expectAfter([&] { user.Char(WXK_BACK); }, "app.x");
    expectAfter([&] { user.Char('C', wxMOD_CONTROL), user.Char('V', wxMOD_CONTROL); }, "app.xput");
    expectAfter(
        [&] {
            // Points just inside the fourth character of the output. The middle button pastes the
            // selected text there on this desktop, and it too must land in the input.
            user.MouseMove(window.ClientToScreen(window.PositionToCoords(3)) + wxPoint(1, 5));
            user.MouseClick(wxMOUSE_BTN_MIDDLE);
        },
        "app.xputput");
    EXPECT_EQ(Shown(), "output\n>>>app.xputput");

    Type("app");
    // The selection begins before the last p and runs back into the output. The text goes in at
    // that point and replaces nothing, which turns app into ap12p.
    window.SetSelection(window.GetLastPosition() - 1, 3);  // from the output into the input
    user.Text("12");
    EXPECT_TRUE(WaitFor([&] { return Input() == "ap12p"; })) << Shown();
    window.SetSelection(window.GetLastPosition(), 3);
    user.Char('V', wxMOD_CONTROL), user.Text("3");
    EXPECT_TRUE(WaitFor([&] { return Input() == "ap12pput3"; })) << Shown();
}

TEST_F(CommandWindow, OutputThatArrivesMeanwhileLeavesWhatIsBeingTyped) {
    Type("app.x=3\napp.y=4");
    // The caret stands before the 4. Each output line moves the input down, so the caret must keep
    // its distance from the end, not its position.
    window.SetInsertionPoint(window.GetLastPosition() - 1);
    for (const char* line : {"from", "a client"}) window.AppendOutputText(line);
    EXPECT_EQ(Shown(), "from\na client\n>>>app.x=3\napp.y=4");
    EXPECT_EQ(window.GetInsertionPoint(), window.GetLastPosition() - 1);
}

TEST_F(CommandWindow, KeysDoNothingDuringACalculation) {
    const RunSignal calculation;
    Enter("app.x=1");
    EXPECT_EQ(app.x, 0);
}

TEST_F(CommandWindow, OldOutputMakesRoomForNew) {
    const wxString last('b', 32000);
    // Of these 40000 characters the last 32000 remain. Line end and prompt come on top, hence the
    // upper bound of 32004 below.
    window.AppendOutputText(wxString('a', 8000) + last);
    EXPECT_TRUE(window.GetValue() == last + "\n>>>");

    for (int n = 1; n <= 50000; ++n) window.AppendOutputText(wxString() << n);
    // The last line is the prompt, so the newest output stands in the one before it.
    EXPECT_TRUE(WaitFor([this] { return window.GetLineText(window.GetNumberOfLines() - 2) == "50000"; }));
    EXPECT_THAT(Shown(), AllOf(SizeIs(AllOf(Ge(31000u), Le(32004u))), EndsWith("49999\n50000\n>>>")));
}

TEST_F(CommandWindow, AStatementMayDestroyTheWindowThatItWasTypedIn) {
    auto* doomed = new KtCommandInputCtrl(new wxFrame(nullptr, wxID_ANY, ""), wxID_ANY);
    doomed->setInputProcessor(std::make_unique<KtCommandInputProcessor>(&commands));
    // Deleting the frame destroys the control while its Return key is still being handled. The
    // rest of the typed line must run without touching it, and the test may not use the pointer
    // afterwards.
    app.onCall = [doomed] { delete doomed->GetParent(); };
    doomed->setInputText("app.call();app.x=1");
    SendKey(*doomed, WXK_RETURN);
    EXPECT_EQ(app.x, 1);
}

TEST_F(CommandWindow, TheOptionsDialogStoresOnlyOnOk) {
    // The trailing blanks are gone in both rounds, so their removal does not depend on OK.
    commands.outputLogFile = "log.txt  ";
    // Cancel comes first, while the options still hold their initial values; after OK its effect
    // could no longer be told apart.
    for (const int button : {wxID_CANCEL, wxID_OK}) {
        ktCommandWindow dialog(app.getMainFrame());
        dialog.CallAfter([&] {
            KeepScreenshot(dialog, "commandoptions");
            dialog.CheckDlgButton("IDC_STEPBYSTEP", 1);
            dialog.SetDlgItemText("IDC_COMMANDLOGFILE", "macro");
            Click(*dialog.FindWindow(button));
        });
        dialog.DoExecute();
        EXPECT_EQ(commands.stepByStep, button == wxID_OK);
        EXPECT_STREQ(commands.commandLogFile, button == wxID_OK ? "macro" : "");
        EXPECT_STREQ(commands.outputLogFile, "log.txt");
    }
}

TEST_F(CommandWindow, AChosenColourReachesTheWindow) {
    const ModalAnswers<wxColourDialog> user([](wxColourDialog& chooser) {
        GObject* selection = nullptr;
        g_object_get(chooser.GetHandle(), "color-selection", &selection, nullptr);
        // Sets the colour in the GTK chooser itself. Returning wxID_OK from the hook then ends the
        // dialog without showing it.
        g_object_set(selection, "current-rgba", static_cast<const GdkRGBA*>(*wxBLUE), nullptr);
        // g_object_get has added a reference, which must be given back.
        g_object_unref(selection);
        return wxID_OK;
    });
    Enter("help app");
    ktCommandWindow dialog(app.getMainFrame());
    dialog.CallAfter([&] {
        Click(*dialog.FindChild("ID_SELECTBG"));
        // Choosing a colour does not touch the window yet; OK applies it.
        EXPECT_EQ(window.GetBackgroundColour(), *wxBLACK);
        Click(*dialog.FindWindow(wxID_OK));
    });
    dialog.DoExecute();
    EXPECT_EQ(window.GetBackgroundColour(), *wxBLUE);
    KeepScreenshot(*app.getMainFrame(), "recoloured");
    // Puts the default style back and applies it, or the window would stay blue.
    app.commandWindowStyle = {};
    window.ApplyFont();
}

}  // namespace
