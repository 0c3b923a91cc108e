/*
 * Edits nodes as text in the block editor and checks both ends: what the page shows and what the
 * node holds after an edit is applied, refused, undone or reverted. The pages sit in one frame,
 * reached through a static pointer, so a page must be opened before Window() or Page() is used.
 * Edit changes a page without applying it; Command then sends the menu event. Answers to message
 * boxes are queued on user beforehand, because the boxes appear while that event is still being
 * handled.
 */
#include <wx/uiaction.h>

#include "nodewindows.h"
#include "ui/mainwindow/projectcommands.h"
#include "ui/nodes/ktblockeditor.h"

namespace {

using Global = ktGlobalBlockEditorFrame;

/// Empties itself before it finds that it cannot read its block.
class Fragile : public ktNotesNode {
public:
    bool ReadTB(TextBlock& block) override { return ktNotesNode::ReadTB(block) && !getText().Contains("bad"); }
};

class BlockEditor : public NodeWindows {
protected:
    BlockEditor() { Notes().setText("old\n"); }

    ktNotesNode& Notes() { return NodeAt<ktNotesNode>("P/n"); }
    ktBlockEditorWindow& Window() { return *Global::sm_blockEditorFrame->getEditorWindow(); }
    wxTextCtrl& Page() { return *Window().getSelectedTextCtrl(); }
    std::string Title() { return FromWx(Window().getNotebook()->GetPageText(Window().getSelection())); }

    // Replaces the first occurrence only and fails if there is none. MarkDirty has to follow
    // SetValue, which resets the modified flag. Edits of one page add up, as each starts from the
    // page's present text.
    void Edit(const char* path, const char* before, const char* after) {
        Global::EditBlock(At(path));
        wxString text = Page().GetValue();
        ASSERT_GT(text.Replace(before, after, false), 0u);
        Page().SetValue(text);
        Page().MarkDirty();
    }
};

TEST_F(BlockEditor, AppliesAPageAndFollowsTheNode) {
    Select("P/n");
    SendToTree(kIdShowAsText);
    EXPECT_EQ(TextOf(Page()), BlockText(Notes()));
    EXPECT_FALSE(IsEnabled(Window(), wxID_APPLY));
    Global::EditBlock(At("P/s"));
    // The page of "n" is already open, so it is raised again and the count stays at two. Body
    // lines start with ">", so "dropped" does not reach the node and vanishes when the page is
    // refreshed.
    Edit("P/n", ">old\n", ">new\r\ndropped\r\n");
    EXPECT_EQ(Window().getEditorCount(), 2);
    EXPECT_EQ(Title(), "n*");

    // The simulated key goes to the active window and is handled later by the event loop, hence
    // the waiting below.
    ASSERT_TRUE(ShowAndActivate(*Global::sm_blockEditorFrame));
    wxUIActionSimulator().Char('u', wxMOD_CONTROL);
    ASSERT_TRUE(WaitFor([&] { return Notes().getText() == "new\n"; }));
    EXPECT_TRUE(WaitFor([&] { return TextOf(Page()) == BlockText(Notes()); }));
    EXPECT_EQ(Title(), "n");

    DoOn("P/n", "delete()");
    EXPECT_EQ(Window().getEditorCount(), 1);
    Command(Window(), ktBlockEditorWindow::kIdClosePage);
    EXPECT_EQ(Window().getEditorCount(), 0);
}

TEST_F(BlockEditor, EditsThatAScriptOverwritesComeBackByUndo) {
    Edit("P/n", "old", "typed");
    wxYield();
    DoOn("P/n", "appendtext(more)");
    ASSERT_TRUE(WaitFor([&] { return TextOf(Page()) == BlockText(Notes()); }));
    EXPECT_FALSE(Window().getDirty());
    // The script's change has replaced the typed text on the page, but as a step that can be
    // undone.
    Command(Window(), wxID_UNDO);
    EXPECT_THAT(TextOf(Page()), HasSubstr("typed"));
    Command(Window(), wxID_REVERT);
}

TEST_F(BlockEditor, AProjectGetsItsNewChildrenIntoTheTree) {
    DoOn("P/v", "addvariable(width)");
    Global::EditBlock(At("P/n"));
    Edit("P", "\"n\"", "\"renamed\"");
    Edit("P", "width = 0", "width = 4");
    ShowAndActivate(*Global::sm_blockEditorFrame);
    KeepScreenshot(*Global::sm_blockEditorFrame, "blockeditor");
    Command(Window(), wxID_APPLY);
    EXPECT_EQ(Outline(), "P(v renamed s)");
    EXPECT_THAT(BlockText(*At("P/v")), HasSubstr("width = 4"));
    // Applying the project replaces its children, so the page of the old "n" closes along with its
    // node.
    EXPECT_EQ(Window().getEditorCount(), 1);
    EXPECT_EQ(Title(), "P");
}

TEST_F(BlockEditor, AProjectsPageDropsNoEditsOfThePagesBelowIt) {
    Edit("P/n", "old", "new");
    Edit("P/s", "0 //", "1 //");
    // Page() means the selected page, and the next Edit selects another one.
    const wxTextCtrl& pageOfScript = Page();
    Edit("P", "\"s\"", "\"renamed\"");
    // The edit of "n", whose name stays, reaches the node. That of "s", which the same command
    // renames, does not: the user is told, and the page stays open with the typed text.
    user.Reads("Your changes could not be applied");
    Command(Window(), wxID_APPLY);
    EXPECT_EQ(Outline(), "P(v n renamed)");
    EXPECT_EQ(Notes().getText(), "new\n");
    ASSERT_EQ(Window().getEditorCount(), 3);
    EXPECT_THAT(TextOf(pageOfScript), HasSubstr("1 //"));
    Command(Window(), wxID_REVERT);
}

TEST_F(BlockEditor, ADamagedTextLeavesTheNodeAloneAndStaysOnThePage) {
    const std::string before = BlockText(*At("P"));
    // Comparing the pointer later shows that the child is still the same object, not a rebuilt one
    // with equal text.
    const ktProjectNode* notes = At("P/n");
    // In turn: the first "end" is gone, so a block stays open; "begin" is misspelt; an "end" in
    // place of the text closes the notes early and leaves one too many; the version is not the 1.0
    // that was written.
    for (const auto& [part, damage, message] : {std::tuple{"\nend\n", "\n", "Missing \"end\""},
                                                {"begin", "bgin", "could not be applied"},
                                                {">old", "end", "could not be applied"},
                                                {"design(1.0)", "design(7.0)", "could not be applied"}}) {
        Edit("P", part, damage);
        user.Reads(message);
        Command(Window(), wxID_APPLY);
        EXPECT_EQ(BlockText(*At("P")), before) << damage;
        EXPECT_EQ(At("P/n"), notes);
        EXPECT_EQ(Title(), "P*");
        // Without this the next round would start from the damaged text.
        Command(Window(), wxID_REVERT);
        EXPECT_EQ(TextOf(Page()), before);
    }
}

TEST_F(BlockEditor, ANodeThatFailsHalfWayGetsItsOldTextBack) {
    auto* node = static_cast<Fragile*>(At("P")->AddNode(std::make_unique<Fragile>()));
    node->setName("f");
    node->setText("good\n");
    Edit("P/f", "good", "bad");
    user.Presses(wxID_YES, "Commit changes to f?");
    user.Reads("could not be applied");
    // Answering Yes is not enough to close: the commit fails after the node has already taken
    // "bad", so the node is restored and the frame stays.
    EXPECT_FALSE(Global::sm_blockEditorFrame->Close());
    EXPECT_EQ(node->getText(), "good\n");
    EXPECT_THAT(TextOf(Page()), HasSubstr("bad"));
}

TEST_F(BlockEditor, TellsOfLinesThatWereSkipped) {
    // Removes the language line and adds a text line. Unlike damaged block structure, this is
    // applied as far as it goes and the rest is reported.
    Edit("P/s", "0 //script language", ">kept");
    user.Reads("Parts of the text could not be applied");
    Command(Window(), wxID_APPLY);
    EXPECT_THAT(lines.warnings, HasSubstr("Missing script language"));
    EXPECT_EQ(NodeAt<ktScriptNode>("P/s").getText(), "kept\n");
}

TEST_F(BlockEditor, ClosingAsksForEachPageAndCancelKeepsTheRest) {
    Edit("P/n", "old", "new");
    Edit("P/s", "0 //", "1 //");
    user.Presses(wxID_YES, "Commit changes to n?");
    // Cancel stops the closing but does not take back the commit of "n", so the second attempt
    // asks about "s" alone.
    user.Presses(wxID_CANCEL, "Commit changes to s?");
    EXPECT_FALSE(Global::sm_blockEditorFrame->Close());
    EXPECT_EQ(Notes().getText(), "new\n");

    user.Presses(wxID_NO, "Commit changes to s?");
    Global::CloseFrame();
    EXPECT_EQ(NodeAt<ktScriptNode>("P/s").getLanguage(), 0);
    Global::EditBlock(At("P/n"));
    wxYield();
    EXPECT_EQ(Window().getEditorCount(), 1);
}

TEST_F(BlockEditor, WhatIsCommittedWhileAProjectClosesIsSaved) {
    DoOn("P", "savetofile()");
    Edit("P/n", "old", "new");
    // The commit has to come before the question about saving, otherwise the edit would miss the
    // file.
    user.Presses(wxID_YES, "Commit changes to n?");
    user.Presses(wxID_YES, "Save P?");
    EXPECT_TRUE(QuerySaveProject(&ProjectAt("P")));
    EXPECT_THAT(folder.Read("p.prj"), HasSubstr(">new"));
}

TEST_F(BlockEditor, ABareBlockIsAppliedByWhoeverTakesTheEvent) {
    TextBlock block;
    block.LoadBlock("begin <x(1.0)> \"/a/b.txt\"\nend\n");
    Global::CreateFrame();
    Window().AddEditor(&block);
    Window().LoadFromBlock(0);
    EXPECT_EQ(Title(), "b.txt");
    Page().SetValue("begin <x(1.0)>\n1\nend\n");
    // No node stands behind this block and no handler is bound yet, so nobody reports success and
    // the block counts as not applied.
    EXPECT_FALSE(Window().SaveToBlock(0));
    EXPECT_THAT(TakeError(), HasSubstr("Your changes could not be applied."));

    Global::sm_blockEditorFrame->Bind(wxEventTypeTag<ktBlockEditorEvent>(blockEditorEventType),
                                      [](ktBlockEditorEvent& event) { event.SetSucceeded(true); });
    EXPECT_TRUE(Window().SaveToBlock(0));
    EXPECT_EQ(block.getNBodyLines(), 1);
    // The block is a local variable while the frame lives on, so its page must go before the test
    // returns.
    EXPECT_TRUE(Window().RemoveEditor(&block));
}

}  // namespace
