/*
 * Checks that the tree control mirrors the nodes and that mouse, keyboard and toolbar act on the
 * right one. Changes are mostly made by statements and read back with `Outline`, so the tree has
 * to follow without being told. Tests with real key presses need the frame active and the focus in
 * place first, and they wait for results because such input arrives through the event loop.
 */
#include <wx/toolbar.h>
#include <wx/uiaction.h>

#include "mainwindow.h"
#include "ui/toolkit/pictures.h"

namespace {

class Tree : public MainWindow {
protected:
    Tree() { MakeProject(); }

    wxTreeItemId ItemOf(const char* path) { return tree.FindTNViewForObject(At(path))->getTreeItem(); }

    void DoubleClick(const char* path) {
        wxRect label;
        // Measures the text alone, so that the click lands on the label and not on the expand
        // button or the empty rest of the row.
        TreeCtrl().GetBoundingRect(ItemOf(path), label, true);
        SendMouse(TreeCtrl(), wxEVT_LEFT_DCLICK, label.GetPosition() + label.GetSize() / 2);
    }

    /// The tips of the tools behind the program's own, after the next idle time.
    std::string AddTools() {
        // The tools follow the selection at idle time, so without this the old ones would be read.
        app.ProcessIdle();
        wxToolBar& bar = *frame->GetToolBar();
        std::string tips;
        // Skips the tool at position 0 and stops at the stretchable space, which must therefore be
        // there. A separator gives "|" and a tool a space with its tip, as in "| Add Sheet".
        for (int position = 1; !bar.GetToolByPos(position)->IsStretchableSpace(); ++position) {
            const wxToolBarToolBase& tool = *bar.GetToolByPos(position);
            tips += tool.IsSeparator() ? "|" : " " + FromWx(tool.GetShortHelp());
        }
        return tips;
    }
};

// A node class that the tree has neither a view nor an icon for.
class Stranger : public ktProjectNode {
    KT_DECLARE_CLASS(Stranger)
};
KT_IMPLEMENT_CLASS(Stranger, ktProjectNode)

TEST_F(Tree, FollowsStatements) {
    EXPECT_EQ(TreeCtrl().GetItemText(TreeCtrl().GetRootItem()), "Trelion");
    EXPECT_EQ(Outline(), "P(a(inner) b v)");
    EXPECT_EQ(tree.FindSelectedProjectNode(), At("P/v"));
    EXPECT_EQ(TreeCtrl().GetItemImage(ItemOf("P/v")), tree.FindIconIndex("Variables"));

    Do("app.subnodes[1].subnodes[2].rename(c); app.subnodes[1].subnodes[1].delete()");
    EXPECT_EQ(Outline(), "P(c v)");
    // The root, "P", "c" and "v" remain: deleting "a" must also drop the entry of its child.
    EXPECT_EQ(tree.getTNViewMapping().size(), 4u);
}

TEST_F(Tree, GroupsByTypeOnlyBelowTypesThatAskForIt) {
    Do("app.addsubnode(design,Q)");
    tree.SwitchView(ktTreeViewModeTypeHeaders);
    Do("app.subnodes[1].addsubnode(sheet,c)");
    // A group has its header even when empty, as below "Q". "inner" stands directly below "a",
    // because sheets do not group their children.
    EXPECT_EQ(Outline(), "P(Sheet(a(inner) b c) Variables(v)) Q(Sheet Variables)");

    // The parent item is now the header "Sheet", which stands for no node, so node commands sent
    // from it must do nothing.
    TreeCtrl().SelectItem(TreeCtrl().GetItemParent(ItemOf("P/a")));
    for (const int id : {int{kIdRename}, int{wxID_CUT}, int{kIdFirstAddSubnode}, int{kIdSaveProject}}) SendToTree(id);
    EXPECT_EQ(TakeStatements(), "");

    tree.SwitchView(ktTreeViewModePlain);
    EXPECT_EQ(Outline(), "P(a(inner) b v c) Q");
}

TEST_F(Tree, ReportsANodeThatItCannotShow) {
    // The parent takes ownership; the returned pointer is for looking up the node.
    ktProjectNode* stranger = At("P")->AddNode(std::make_unique<Stranger>());
    EXPECT_FALSE(tree.ShowObjectInProjectTree(stranger, true));
    EXPECT_THAT(TakeError(), HasSubstr("TNView for object of type Stranger"));

    // The tree must go on following changes although one child has no item.
    Do("app.subnodes[1].addsubnode(sheet,last)");
    EXPECT_EQ(Outline(), "P(a(inner) b v last)");
}

TEST_F(Tree, KeepsTheFirstIconOfAName) {
    const int first = tree.FindIconIndex("Sheet");
    tree.AddIcon("Sheet", ktGetIcon("script", ktCoreDLLInstanceHandle));
    EXPECT_EQ(tree.FindIconIndex(Sheet::getStaticClassInfo(), true), first);
    // A class without an icon of its own falls back to the folder.
    EXPECT_EQ(tree.FindIconIndex(Stranger::getStaticClassInfo(), true), tree.FindIconIndex("folder"));
}

TEST_F(Tree, ADoubleClickOpensWhatHasAWindowAndFoldsTheRest) {
    ASSERT_TRUE(ShowAndActivate(*frame));
    {
        // Blocks the double click while a run is on; the same click works once the block has
        // ended.
        const RunSignal run;
        DoubleClick("P/a");
        EXPECT_EQ(FrameOf("P/a"), nullptr);
    }
    DoubleClick("P/a");
    EXPECT_NE(FrameOf("P/a"), nullptr);
    // "P/a" has a child and could be folded, but opening its window takes the place of folding.
    EXPECT_TRUE(TreeCtrl().IsExpanded(ItemOf("P/a")));

    DoubleClick("P");
    EXPECT_FALSE(TreeCtrl().IsExpanded(ItemOf("P")));
}

TEST_F(Tree, ToolsOfferTheChildrenOfTheSelectedNode) {
    Select("P");
    EXPECT_EQ(AddTools(), "| Add Sheet Add Variables");
    Select("P/b");
    EXPECT_EQ(AddTools(), "| Add Sheet");

    user.Types("new");
    // Acts as a click on the first tool, which adds a sheet below the selected "b".
    frame->GetToolBar()->OnLeftClick(kIdFirstAddSubnode, false);
    EXPECT_EQ(Outline(), "P(a(inner) b(new) v)");
    EXPECT_THAT(user.proposals, ElementsAre(testing::MatchesRegex("Sheet [0-9]+")));

    // The selected node goes before the tools have followed it.
    Select("P");
    Do("app.closeall()");
    EXPECT_TRUE(WaitFor([&] { return AddTools() == "| Add Design"; }));
}

TEST_F(Tree, TheKeyboardAloneReachesTheCommandWindowAndTheMenu) {
    ASSERT_TRUE(ShowAndActivate(*frame));
    Select("P/b");
    const wxWindow& input = *Pane(kIdCommandPane).GetChildren().front();
    TreeCtrl().SetFocus();
    ASSERT_TRUE(WaitFor([&] { return TreeCtrl().HasFocus(); }));
    wxUIActionSimulator keyboard;
    keyboard.Char(WXK_TAB);
    ASSERT_TRUE(WaitFor([&] { return input.HasFocus(); }));
    keyboard.Char(WXK_TAB, wxMOD_SHIFT);
    ASSERT_TRUE(WaitFor([&] { return TreeCtrl().HasFocus(); }));

    int opened = 0;
    TreeCtrl().Bind(wxEVT_MENU_OPEN, [&](wxMenuEvent&) {
        ++opened;
        // Queued, so that Escape is sent once the menu is open; it closes the menu, which would
        // otherwise keep the keyboard.
        app.CallAfter([&] { keyboard.Char(WXK_ESCAPE); });
    });
    keyboard.Char(WXK_F10, wxMOD_SHIFT);
    // The count shows that one key press opens the menu exactly once.
    EXPECT_TRUE(WaitFor([&] { return opened == 1; }));
    keyboard.Char(WXK_MENU);
    EXPECT_TRUE(WaitFor([&] { return opened == 2; }));
}

TEST_F(Tree, TheDeleteKeyActsWhereTheFocusIs) {
    ASSERT_TRUE(ShowAndActivate(*frame));
    Select("P/b");
    auto& input = dynamic_cast<wxTextCtrl&>(*Pane(kIdCommandPane).GetChildren().front());
    input.SetFocus();
    ASSERT_TRUE(WaitFor([&] { return input.HasFocus(); }));
    wxUIActionSimulator keyboard;
    keyboard.Char(WXK_DELETE);
    // Keys arrive in order, so once the "q" is there, the Delete before it has been handled. No
    // answer is queued yet, so a question about the node would fail the test.
    keyboard.Char('q');
    ASSERT_TRUE(WaitFor([&] { return input.GetValue().EndsWith("q"); }));

    TreeCtrl().SetFocus();
    ASSERT_TRUE(WaitFor([&] { return TreeCtrl().HasFocus(); }));
    // The same key now asks, as the tree has the focus and "P/b" is still selected.
    user.Presses(wxID_YES, "delete this node?");
    keyboard.Char(WXK_DELETE);
    EXPECT_TRUE(WaitFor([&] { return Outline() == "P(a(inner) v)"; }));
}

}  // namespace
