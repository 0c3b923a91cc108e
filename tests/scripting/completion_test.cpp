/*
 * Presses Tab in the command window and checks what completion makes of the word at the caret. A
 * single match goes straight into the input, no match leaves it alone, and several open a box with
 * a list and an edit line. That box is modal, so TabIntoBox queues the user's part before it opens
 * and gets control back after it has closed.
 */
#include <wx/frame.h>
#include <wx/listbox.h>

#include "scripting/scriptingtest.h"
#include "ui/scripting/completionbox.h"

using namespace testing;

namespace {

class Completion : public ScriptingTest {
protected:
    /// Presses Tab and lets `user` work in the box, which must open and which `user` must end.
    void TabIntoBox(const std::string& text, const std::function<void()>& user) {
        Type(text);
        bool opened = false;
        const ModalAnswers<KtCommandCompletionBox> watcher([&](KtCommandCompletionBox& shown) {
            opened = true;
            box = &shown;
            names = dynamic_cast<wxListBox*>(shown.FindWindow(KtCommandCompletionBox::kListId));
            line = dynamic_cast<wxTextCtrl*>(shown.FindWindow(KtCommandCompletionBox::kLineId));
            shown.CallAfter(user);
            // Lets the box open. The queued work then runs in the box's loop and has to end it, or
            // SendKey below would not return.
            return wxID_NONE;
        });
        SendKey(window, WXK_TAB);
        EXPECT_TRUE(opened);
    }

    // These three point into the box and are valid only while it is open.
    KtCommandCompletionBox* box = nullptr;
    wxListBox* names = nullptr;
    wxTextCtrl* line = nullptr;
};

TEST_F(Completion, TheOnlyMatchIsInsertedAndWhatLeadsNowhereIsLeft) {
    // Completion has to look members up without running anything, so even app.call(). may not
    // start the function.
    app.onCall = [] { ADD_FAILURE() << "called by Tab"; };
    const std::pair<const char*, const char*> cases[] = {
        {"app.setw", "app.setwdir"},
        {"help app.nums", "help app.numsubnodes"},
        {"Ref& a=app.getw", "Ref& a=app.getwdir"},
        {"ap", "ap"},
        {"", ""},
        {"nothing.x", "nothing.x"},
        {"app.subnodes[9].n", "app.subnodes[9].n"},
        {"app.call()", "app.call()"},
        {"app.call(1.", "app.call(1."},
        {"app.call().", "app.call()."},
    };
    for (const auto& [typed, completed] : cases) {
        Type(typed);
        SendKey(window, WXK_TAB);
        EXPECT_EQ(Input(), completed);
        EXPECT_FALSE(error) << typed;
    }
}

TEST_F(Completion, TheWordAtTheCaretIsReplacedAndTheRestStays) {
    window.AppendOutputText("µ");
    Type("app.setw(/tmp)");
    // Eight characters from the end is the middle of setw. The whole word is replaced, not just
    // the part before the caret, which ends up in front of the six characters of (/tmp).
    window.SetInsertionPoint(window.GetLastPosition() - 8);
    SendKey(window, WXK_TAB);
    EXPECT_EQ(Input(), "app.setwdir(/tmp)");
    EXPECT_EQ(window.GetInsertionPoint(), window.GetLastPosition() - 6);
}

TEST_F(Completion, TheBoxListsAllMembersAndFollowsWhatIsTyped) {
    ASSERT_TRUE(ShowAndActivate(*app.getMainFrame()));
    TabIntoBox("app.", [this] {
        const wxArrayString listed = names->GetStrings();
        EXPECT_TRUE(std::ranges::is_sorted(listed) && listed.Index("subnodes") != wxNOT_FOUND);
        EXPECT_EQ(names->GetSelection(), wxNOT_FOUND);
        // Case is ignored, and so is the x that no name continues with: the best match for step
        // stays selected. Down then moves to the next name in the sorted list.
        line->SetValue("STEPx");
        EXPECT_EQ(names->GetStringSelection(), "stepbystep");
        SendKey(*line, WXK_DOWN);
        EXPECT_EQ(line->GetValue(), "stoponerror");
        KeepScreenshot(*app.getMainFrame(), "completion");
        SendKey(*line, WXK_TAB);
    });
    EXPECT_EQ(Input(), "app.stoponerror");

    TabIntoBox("app.s", [this] {
        // The last name goes into the line but not into the input, so Escape has nothing to undo.
        SendKey(*line, WXK_END);
        EXPECT_EQ(line->GetValue(), "x");
        SendKey(*line, WXK_ESCAPE);
    });
    EXPECT_EQ(Input(), "app.s");
}

TEST_F(Completion, AnOpenParenthesisRecallsTheArguments) {
    TabIntoBox("app.setwdir(", [this] {
        EXPECT_EQ(names->GetCount(), 1u);
        // The line holds what follows the parenthesis, and Enter adds it to the input.
        line->AppendText("/)");
        SendCommand(*line, wxEVT_TEXT_ENTER);
    });
    EXPECT_EQ(Input(), "app.setwdir(/)");
}

TEST_F(Completion, FindsItsWordBelowOutputThatArrivesMeanwhile) {
    TabIntoBox("app.s", [this] {
        // The output moves the input down while the box is open, so a word position remembered
        // from before would now be wrong.
        window.AppendOutputText("from a remote line");
        SendKey(*line, WXK_TAB);
    });
    EXPECT_EQ(Shown(), "from a remote line\n>>>app.setwdir");
}

TEST_F(Completion, NearTheBottomOfTheScreenTheBoxOpensAboveTheInput) {
    wxFrame& frame = *app.getMainFrame();
    ASSERT_TRUE(ShowAndActivate(frame));
    const wxPoint before = frame.GetPosition();
    // Puts the lower edge of the frame on that of the screen, leaving no room for a box below the
    // input.
    frame.Move(20, wxGetDisplaySize().y - frame.GetSize().y);
    ASSERT_TRUE(WaitFor([&] { return window.GetScreenRect().GetBottom() > wxGetDisplaySize().y - 80; }));
    // Empty lines push the prompt down, which makes room above it.
    window.AppendOutputText(wxString('\n', 6));
    ASSERT_TRUE(WaitFor([this] { return window.PositionToCoords(window.GetLastPosition()).y > 50; }));
    TabIntoBox("app.", [this] {
        // Above the input the order is reversed: the edit line stands below the list, next to the
        // text being completed.
        EXPECT_GT(line->GetPosition().y, names->GetPosition().y);
        EXPECT_LT(box->GetScreenRect().GetTop(), window.GetScreenRect().GetTop());
        KeepScreenshot(*app.getMainFrame(), "completion_above");
        box->OnEscape();
    });
    frame.Move(before);
}

}  // namespace
