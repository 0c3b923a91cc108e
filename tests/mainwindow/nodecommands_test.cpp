/*
 * Drives the edit, rename and context-menu commands against the project "P", which the fixture
 * builds anew before each test. A test first queues the user's answers and then sends the command,
 * because the dialogs are answered while the command is still running. `Choose` goes through the
 * menu bar and requires an enabled item; `SendToTree` hands the id straight to the tree control,
 * so it can also send a command that ought to be ignored. Results are read from the outline of the
 * tree, the recorded statements and the names that the prompts proposed.
 */
#include <wx/button.h>
#include <wx/clipbrd.h>
#include <wx/dialog.h>
#include <wx/menu.h>
#include <wx/notebook.h>

#include "mainwindow.h"
#include "ui/scripting/ktcmdinput.h"

namespace {

class NodeCommands : public MainWindow {
protected:
    NodeCommands() { MakeProject(); }

    /// The labels of the node's context menu; disabled items stand in brackets.
    std::string ContextMenu(ktProjectNode* node) {
        tree.SelectNode(node);
        const std::unique_ptr<wxMenu> menu = tree.CreateRightClickMenu(node);
        // Items get their enabled state from the tree control's update handlers; until these are
        // asked, the menu would show the state it was created with.
        menu->UpdateUI(TreeCtrl().GetEventHandler());
        return Labels(*menu);
    }

    static std::string Labels(const wxMenu& menu) {
        std::string labels;
        for (const wxMenuItem* item : menu.GetMenuItems()) {
            std::string label = item->IsSeparator() ? "|" : FromWx(item->GetItemLabelText());
            // The submenu's labels are added before the brackets, so a disabled submenu would read
            // "[Add(Sheet)]".
            if (item->IsSubMenu()) label += "(" + Labels(*item->GetSubMenu()) + ")";
            labels += (labels.empty() ? "" : " ") + (item->IsEnabled() ? label : "[" + label + "]");
        }
        return labels;
    }

    static void OtherProgramCopies(const wxString& text) {
        // Holds the clipboard open until the function returns. The clipboard takes ownership of
        // the data object, so it is not deleted here.
        const wxClipboardLocker open;
        wxTheClipboard->SetData(new wxTextDataObject(text));
    }
};

TEST_F(NodeCommands, TheContextMenuOffersWhatTheNodeAllows) {
    // Variables can go into a design but not into a sheet: with them copied, Paste is enabled for
    // "P" and disabled for "P/a" and "P/v".
    Select("P/v");
    Choose(wxID_COPY);
    EXPECT_EQ(
        ContextMenu(At("P/a")),
        "Show(Default As Text [Properties]) [Hide] Add(Sheet) | Save Save As... | Rename | Cut Copy [Paste] Delete");
    EXPECT_EQ(ContextMenu(At("P/v")), "Show [Hide] | Save Save As... | Rename | Cut Copy [Paste] Delete");
    // Hide on "P" becomes enabled through the window of a node two levels below it.
    views.ShowView(At("P/a/inner"), true);
    EXPECT_THAT(
        ContextMenu(At("P")),
        testing::EndsWith("Hide Add(Sheet Variables) Close | Save Save As... | Rename | Cut Copy Paste Delete"));
    EXPECT_THAT(ContextMenu(app.getProjectManager()),
                testing::EndsWith("Add(Design) Close All Projects | [Rename] | [Cut] [Copy] [Paste] [Delete]"));
}

TEST_F(NodeCommands, RenameAsksUntilTheNameWillDo) {
    Select("P/a");
    // "b" belongs to a sibling, and the second text would end the statement's string early. Yes
    // returns to the prompt, which then proposes the refused text, hence the proposals "a", "b"
    // and the second text.
    user.Types("b");
    user.Presses(wxID_YES, "already in use");
    user.Types("x\");app.closeall(");
    user.Presses(wxID_YES, "invalid");
    user.Types("Ring (µ) 'two')");
    SendToTree(kIdRename);
    EXPECT_THAT(user.proposals, ElementsAre("a", "b", "x\");app.closeall("));
    EXPECT_EQ(Outline(), "P(Ring (µ) 'two')(inner) b v)");
    EXPECT_THAT(TakeStatements(), HasSubstr("app.findnode(\"P\").subnodes[1].rename(\"Ring (µ) 'two')\")"));

    // Declining another try and cancelling the prompt both end the command before a statement
    // runs.
    user.Types("a,b");
    user.Presses(wxID_NO, "invalid");
    SendToTree(kIdRename);
    user.Cancels();
    SendToTree(kIdRename);
    EXPECT_EQ(TakeStatements(), "");
}

TEST_F(NodeCommands, CutAndPasteReorderAndMoveNodes) {
    Select("P/a");
    Choose(wxID_CUT);
    // Cutting takes the node out at once, so "a" is free again at the first paste and no name is
    // asked for. The node returns with its child, as the last one.
    EXPECT_EQ(Outline(), "P(b v)");
    Select("P");
    Choose(wxID_PASTE);
    EXPECT_EQ(Outline(), "P(b v a(inner))");
    EXPECT_EQ(tree.FindSelectedProjectNode(), At("P/a"));

    // The cut node can be pasted again. Now "a" is taken, so "a 2" is proposed; "b" is taken too
    // and leads to "b 2"; "c" will do. Below "P/b" the name "a" is free, so that paste asks
    // nothing.
    Select("P");
    user.Types("b");
    user.Types("c");
    Choose(wxID_PASTE);
    EXPECT_THAT(user.proposals, ElementsAre("a 2", "b 2"));
    Select("P/b");
    Choose(wxID_PASTE);
    EXPECT_EQ(Outline(), "P(b(a(inner)) v a(inner) c(inner))");
}

TEST_F(NodeCommands, PasteAsksForAnotherNameThanThatOfANodeThatCouldNotBeLoaded) {
    FBuff file("begin <lost(1.0)> \"a\"\nend\n");
    TextBlock lost;
    ASSERT_TRUE(lost.LoadBlock(file));
    // The unread block does not appear in the outline, yet its name "a" counts as taken in "P/b":
    // typing "a" brings the proposal "a 2" a second time.
    At("P/b")->KeepUnreadBlock(lost);

    Select("P/a");
    Choose(wxID_COPY);
    Select("P/b");
    user.Types("a");
    user.Types("a 3");
    Choose(wxID_PASTE);
    EXPECT_THAT(user.proposals, ElementsAre("a 2", "a 2"));
    EXPECT_EQ(Outline(), "P(a(inner) b(a 3(inner)) v)");
}

TEST_F(NodeCommands, PasteTakesNameAndContentFromTheSystemClipboard) {
    Select("P/a");
    Choose(wxID_COPY);
    // The newer text must win over the node copied before it, and its CRLF line ends must be
    // accepted.
    OtherProgramCopies("begin <sheet(1.0)> \"theirs\"\r\nend\r\n");
    Select("P/b");
    SendToTree(wxID_PASTE);
    EXPECT_EQ(Outline(), "P(a(inner) b(theirs) v)");

    // The block lacks its end. Merely updating the Paste item looks at this text and must leave no
    // error behind.
    OtherProgramCopies("begin <sheet(1.0)> \"cut short\"\n");
    Item(wxID_PASTE);
    EXPECT_EQ(TakeError(), "");
}

TEST_F(NodeCommands, CuttingAChangedProjectAsksAsClosingDoes) {
    Select("P");
    user.Presses(wxID_CANCEL, "Save P?");
    Choose(wxID_CUT);
    ASSERT_TRUE(At("P"));

    // With a file name set, Yes saves without a file dialog; an unexpected dialog would fail the
    // test.
    ProjectAt("P").setFilename(folder.File("p.prj"));
    user.Presses(wxID_YES, "Save P?");
    Choose(wxID_CUT);
    EXPECT_FALSE(At("P"));
    EXPECT_THAT(folder.Read("p.prj"), HasSubstr("\"inner\""));
}

TEST_F(NodeCommands, TheEditMenuActsOnWhatHasTheFocus) {
    ASSERT_TRUE(ShowAndActivate(*frame));
    Select("P/b");
    app.PrintWarning("too wide\n");
    app.ShowWarnings();
    EXPECT_FALSE(Item(wxID_CUT).IsEnabled());
    EXPECT_FALSE(Item(wxID_CLEAR).IsEnabled());
    Choose(wxID_COPY);

    dynamic_cast<wxNotebook&>(*frame->FindWindow(kIdNotebook)).SetSelection(0);
    KtCommandInputCtrl& input = *app.getCommandInputCtrl();
    input.SetFocus();
    ASSERT_TRUE(WaitFor([&] { return input.HasFocus(); }));
    // The text view learns of the clipboard's new content only through an event.
    WaitFor([&] { return Choose(wxID_PASTE), !input.getInputText().empty(); });
    ASSERT_EQ(input.getInputText(), "too wide");

    // Selects the last five characters, " wide", so that cutting leaves "too". "P/b" is still
    // selected in the tree and must stay.
    input.SetSelection(input.GetLastPosition() - 5, input.GetLastPosition());
    Choose(wxID_CUT);
    EXPECT_EQ(input.getInputText(), "too");
    EXPECT_EQ(Outline(), "P(a(inner) b v)");
}

TEST_F(NodeCommands, DeleteNeedsAYes) {
    Select("P/a");
    for (const int answer : {wxID_NO, wxID_CANCEL, wxID_YES}) {
        // Checks at the start of a round that the answer of the round before, No or Cancel, left
        // the node in place.
        ASSERT_NE(At("P/a"), nullptr);
        user.Presses(answer, "delete this node?");
        Choose(wxID_CLEAR);
    }
    EXPECT_EQ(Outline(), "P(b v)");
}

TEST_F(NodeCommands, ANodeThatGoesWhileTheQuestionIsOpenTakesNoOtherWithIt) {
    Select("P/a");
    // The statement deletes the very node that the question is about. The Yes that follows must
    // not fall on "b" or "v".
    user.Answers([&](wxDialog&) {
        Do("app.subnodes[1].subnodes[1].delete()");
        return wxID_YES;
    });
    Choose(wxID_CLEAR);
    EXPECT_EQ(Outline(), "P(b v)");
}

TEST_F(NodeCommands, NothingChangesDuringARunOrInALockedProject) {
    Select("P/a");
    Choose(wxID_COPY);
    // Drops what has run so far, so that the last check sees just the commands below.
    TakeStatements();
    Select("P");
    {
        const ktProjNodeLock lock(At("P"));
        for (const int id : {int{kIdRename}, int{wxID_CUT}, int{wxID_CLEAR}, int{kIdCloseProject}}) SendToTree(id);
    }
    // The lock has ended with its block, so from here on the run alone holds the commands back.
    const RunSignal run;
    for (const int id : std::initializer_list<int>{wxID_CUT, wxID_COPY, wxID_PASTE, wxID_CLEAR, kIdNewProject,
                                                   kIdOpenProject, kIdSaveProject, kIdSaveProjectAs, kIdCloseProject,
                                                   kIdCloseAllProjects, kIdCloseAllWindows, kIdCommandLineOptions}) {
        EXPECT_FALSE(Item(id).IsEnabled()) << id;
        if (id != kIdCommandLineOptions) SendToTree(id);
    }
    SendToTree(kIdFirstAddSubnode);
    EXPECT_EQ(TakeStatements(), "");
}

TEST_F(NodeCommands, TheCommandsOfOtherWindowsDoNotReachTheTree) {
    views.ShowView(At("P/a"), true);
    Select("P/a");
    // Menu events travel from a window to its parents. "P/a" is selected, so a cut that got as far
    // as the tree would remove it.
    wxCommandEvent cut(wxEVT_MENU, wxID_CUT);
    FrameOf("P/a")->ProcessWindowEvent(cut);
    EXPECT_NE(At("P/a"), nullptr);

    wxDialog dialog(frame, wxID_ANY, "");
    // The button shares its id with a command of the frame, whose update handler would otherwise
    // change its label or state.
    auto* button = new wxButton(&dialog, kIdCloseProject, "Mine");
    button->UpdateWindowUI();
    EXPECT_TRUE(button->IsEnabled());
    EXPECT_EQ(button->GetLabel(), "Mine");
}

}  // namespace
