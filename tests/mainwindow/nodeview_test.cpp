/*
 * Checks the windows of nodes: when they are created, how they follow their nodes, when they
 * redraw and how they go. `RefreshView(false)` marks a view as changed and leaves the redraw to
 * idle time, while `RefreshView(true)` redraws at once; `SheetFrame` logs both in `calls`. Closed
 * windows are destroyed later, so tests hold them by weak reference and wait for it to become
 * null.
 */
#include "mainwindow.h"
#include "ui/scripting/ktcommandobject.h"

namespace {

class NodeViews : public MainWindow {
protected:
    NodeViews() { MakeProject(); }

    SheetFrame& Open(const char* path) {
        // The command acts on the selected node, so selecting comes first. The path must name a
        // node that has a window, as the result is dereferenced.
        Select(path);
        SendToTree(kIdShowDefault);
        return *FrameOf(path);
    }
};

TEST_F(NodeViews, AViewComesIntoBeingOnlyToBeShown) {
    // Hiding a node without a view succeeds and creates none; showing "P" fails, since a design
    // has no window.
    EXPECT_TRUE(views.ShowView(At("P/a"), false));
    EXPECT_FALSE(views.ShowView(At("P"), true));
    EXPECT_THAT(views.getViewMapping(), IsEmpty());
}

TEST_F(NodeViews, TheWindowFollowsItsNodeAndReopensAsItWasLeft) {
    wxWeakRef<SheetFrame> window = &Open("P/a");
    Do("app.subnodes[1].subnodes[1].rename(ring)");
    EXPECT_EQ(window->GetTitle(), "Sheet: ring");

    ASSERT_TRUE(ShowAndActivate(*window));
    // Where the window manager first put it depends on the windows that came before.
    const wxPoint before = window->ClientToScreen(wxPoint());
    window->SetSize(200, 150, 420, 260);
    ASSERT_TRUE(WaitFor(
        [&] { return window->ClientToScreen(wxPoint()) != before && window->GetPosition() == wxPoint(200, 150); }));
    // Measured as the client area on the screen, which can be compared between the old window and
    // the new one.
    const wxRect place(window->ClientToScreen(wxPoint()), window->GetClientSize());
    window->Close();
    ASSERT_TRUE(WaitFor([&] { return !window; }));

    // Moves the selection away, so that its return to "P/ring" is due to the shown window.
    Select("P/b");
    views.ShowView(At("P/ring"), true);
    window = FrameOf("P/ring");
    EXPECT_TRUE(WaitFor([&] { return tree.FindSelectedProjectNode() == At("P/ring"); }));
    EXPECT_TRUE(WaitFor([&] { return wxRect(window->ClientToScreen(wxPoint()), window->GetClientSize()) == place; }))
        << window->ClientToScreen(wxPoint()).y << " " << place.y;
}

TEST_F(NodeViews, ManyChangesCostOneRedraw) {
    SheetFrame& window = Open("P/a");
    window.calls.clear();
    // Both changes are reported, but the first idle pass redraws for the two together and the
    // second finds nothing to do.
    At("P/a")->RefreshView(false);
    At("P/a")->RefreshView(false);
    app.ProcessIdle();
    app.ProcessIdle();
    EXPECT_EQ(window.calls, "changing changing current refresh ");

    window.calls.clear();
    At("P/a")->RefreshView(false);
    // The immediate redraw also settles the pending change, so the idle pass adds nothing.
    At("P/a")->RefreshView(true);
    app.ProcessIdle();
    EXPECT_EQ(window.calls, "changing current refresh ");
}

TEST_F(NodeViews, AChangeThatComesDuringARedrawIsNotLost) {
    SheetFrame& window = Open("P/a");
    window.calls.clear();
    // Queued before the redraw, so it can run while events are handled in it. The change it makes
    // must lead to a second "current refresh".
    window.CallAfter([&] { At("P/a")->RefreshView(false); });
    At("P/a")->RefreshView(true);
    EXPECT_TRUE(WaitFor([&] { return window.calls == "current refresh changing current refresh "; })) << window.calls;
}

TEST_F(NodeViews, TheViewMayGoWhileItIsRedrawn) {
    const wxWeakRef<SheetFrame> window = &Open("P/a");
    frame->CallAfter([&] { Choose(kIdCloseAllWindows); });
    At("P/a")->RefreshView(true);
    EXPECT_TRUE(WaitFor([&] { return !window; }));
}

TEST_F(NodeViews, HidingAndRemovingReachTheNodesBelow) {
    Open("P/a/inner");
    Open("P/b");
    Select("P/a");
    // "P/a" has no window itself; the command closes that of its child.
    SendToTree(kIdHide);
    EXPECT_EQ(FrameOf("P/a/inner"), nullptr);

    const wxWeakRef<SheetFrame> window = FrameOf("P/b");
    ASSERT_TRUE(window);
    At("P")->RemoveNode(At("P/b"), true);
    // The window may outlast its node for a moment, but must have let go of it by now.
    EXPECT_TRUE(!window || !window->getProjectNode());
    EXPECT_TRUE(WaitFor([&] { return !window; }));

    Do("app.closeall()");
    EXPECT_THAT(views.getViewMapping(), IsEmpty());
}

TEST_F(NodeViews, StatementsReachAViewThroughAVariable) {
    app.getCommandObj()->commandLogFile = "";  // whose macro would not know it
    const ktNodeView* view = Open("P/b").getNodeView();
    // The first request yields a declaration, a line break and the variable's name, so appending
    // ".close()" gives runnable text. Later requests yield the bare name, such as "var1".
    const std::string declaring = getCommandName(view).Str();
    EXPECT_THAT(declaring, HasSubstr("= app.subnodes[1].subnodes[2].findorcreateview();\n"));
    Do(declaring + ".close()");
    EXPECT_EQ(FrameOf("P/b"), nullptr);

    const std::string variable = getCommandName(view).Str();
    EXPECT_THAT(variable, testing::MatchesRegex("var[0-9]+"));
    // The view and its variable outlive the closed window, and showing the view opens a new one.
    Do(variable + ".show()");
    EXPECT_NE(FrameOf("P/b"), nullptr);
}

}  // namespace
