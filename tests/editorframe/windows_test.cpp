/*
 * Checks editor windows as windows: two on one document, closing in the middle of a drag or a
 * calculation, and who may give commands when. Most tests take the usual window from Frame(),
 * which opens it again once it has been closed, and compare the project's record before and after.
 * Windows are held by weak references, because they are destroyed some time after Close(), and
 * WaitFor() lets that happen.
 */
#include <wx/aui/auibar.h>

#include "circuit/frame/vqeditorframe.h"
#include "common/process/ktrun.h"
#include "editorframe/circuitwindow.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class EditorWindows : public CircuitWindow {
protected:
    // Puts another frame on the same node, so both share one document and one command history.
    ktEditorFrame& OpenSecondWindow() {
        auto* second = new VqEditorFrame(nullptr, &Frame(), wxID_ANY, "second", wxDefaultPosition, {700, 450});
        second->SetNode(&At<ktEditorNode>("c"));
        second->BuildFrame();
        EXPECT_TRUE(ShowAndActivate(*second));
        second->ZoomToFit();
        return *second;
    }
};

TEST_F(EditorWindows, TwoWindowsOnOneDocumentShareEditsAndHistory) {
    AddChain();
    const std::string before = RecordOf(Frame());
    ktEditorFrame& second = OpenSecondWindow();

    Select(Frame(), {2});
    CanvasUser(*second.GetCanvas()).Drag({20, 12}, {30, 6});
    uiObjRef found;
    ASSERT_TRUE(Canvas().FindObject(found, {30, 6}));
    // An edit made in the second window must not cost the first one its selection.
    EXPECT_TRUE(found.object->IsSelected());

    Choose(second, kCmdDelete);  // also selected in the first window
    // Two more objects go with the deleted one, and the rest are renumbered to 1 and 2. The first
    // window had it selected and must not keep a selection of something that is gone.
    EXPECT_THAT(ShownObjects(Frame()), ElementsAre(1, 2));
    EXPECT_FALSE(IsEnabled(Frame(), kCmdDelete));

    // The history is shared: the first undo takes back the deletion, the second, given in the
    // other window, the drag.
    Choose(Frame(), kCmdUndo);
    Choose(second, kCmdUndo);
    EXPECT_EQ(second.GetDevice(), &Circuit());
    EXPECT_EQ(RecordOf(second), before);
    EXPECT_THAT(ShownObjects(second), ElementsAre(1, 2, 3, 4, 5));

    // Each window cuts its own selection.
    for (ktEditorFrame* frame : {&Frame(), &second}) {
        Select(*frame, {1});
        Choose(*frame, kCmdCut);
        EXPECT_EQ(ktGetClipboard().GetCount(), 2);
        Choose(*frame, kCmdUndo);
    }

    second.Close();
    CanvasUser(Canvas()).Drag({8, 12}, {8, 18});
    EXPECT_NEAR(PositionOf(1).y, 18, 0.1);
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(EditorWindows, NoWindowTakesACommandWhileOneOfThemDrags) {
    AddChain();
    ktEditorFrame& second = OpenSecondWindow();
    CanvasUser user(Canvas());
    // Leaves a step in the history, so that the refused undo below would have had something to
    // take back.
    user.Drag({8, 12}, {8, 18});
    const std::string before = RecordOf(Frame());
    Select(second, {2});

    user.Press({20, 12});
    user.MoveTo({25, 6});
    // Close is among the refused commands too, so the second window can still be used afterwards.
    for (const int id : {kCmdUndo, kCmdDelete, kCmdCut, kCmdClose}) Choose(second, id);
    user.Type(WXK_ESCAPE);
    user.Release();
    EXPECT_EQ(RecordOf(second), before);
}

TEST_F(EditorWindows, AWindowThatGoesInTheMiddleOfADragLeavesNoTrace) {
    AddChain();
    const std::string before = RecordOf(Frame());
    const auto startDrag = [&](CanvasUser& user) {
        user.Press({8, 12});
        user.MoveTo({12, 6});
        ASSERT_TRUE(Frame().IsDragging());
    };

    const wxWeakRef<ktEditorFrame> first = &Frame();
    {
        CanvasUser user(Canvas());
        startDrag(user);
        first->Close();
        user.MoveTo({14, 6});
        user.Release();
    }
    // A drag holds the mouse capture. If it outlived the window, the mouse would stay bound to a
    // canvas that is going away.
    EXPECT_EQ(wxWindow::GetCapture(), nullptr);
    ASSERT_TRUE(WaitFor([&] { return !first; }));
    // The box must stand where it was before the drag, not where the pointer last took it.
    EXPECT_EQ(RecordOf(Frame()), before);

    const wxWeakRef<ktEditorFrame> reopened = &Frame();
    CanvasUser user(Canvas());
    startDrag(user);
    Do("c.delete()");
    EXPECT_EQ(wxWindow::GetCapture(), nullptr);
    EXPECT_TRUE(WaitFor([&] { return !reopened; }));
}

TEST_F(EditorWindows, AWindowClosedDuringACalculationLivesUntilItsEnd) {
    const wxWeakRef<ktEditorFrame> first = &Frame();
    wxWeakRef<ktEditorFrame> second;
    auto* owned = new wxFrame(first, wxID_ANY, "calculator");
    ASSERT_TRUE(ShowAndActivate(*owned));
    {
        const RunSignal calculation;
        first->Close();
        // Waits in vain on purpose: the window is hidden with those it owns, but must not be
        // destroyed while something may still be running in it.
        ASSERT_FALSE(WaitFor([&] { return !first; }, 300)) << "its command may be what calculates";
        EXPECT_FALSE(first->IsShown());
        EXPECT_FALSE(owned->IsShown());

        second = &OpenWindow<ktEditorFrame>("p.findnode(C)");
        // The closed window still exists but must not be handed out again.
        EXPECT_NE(second, first);
        second->Close();
        // Even without their document, both windows have to last until the calculation ends.
        Do("c.delete()");
        ktPeekMessage();
        EXPECT_TRUE(first && second);
    }
    ktPeekMessage();
    EXPECT_TRUE(first && second) << "the command has not returned";
    EXPECT_TRUE(WaitFor([&] { return !first && !second; }));
}

TEST_F(EditorWindows, ReopensAtItsLastSize) {
    const wxWeakRef<ktEditorFrame> first = &Frame();
    first->SetSize(640, 480);
    ASSERT_TRUE(WaitFor([&] { return first->GetSize() == wxSize(640, 480); }));
    Choose(*first, kCmdClose);
    ASSERT_TRUE(WaitFor([&] { return !first; }));
    EXPECT_EQ(Frame().GetSize(), wxSize(640, 480));
}

TEST_F(EditorWindows, NothingEditsDuringACalculationOrFromAChildWindow) {
    AddChain();
    Select(Frame(), {1});
    // Stands for a calculation in progress, during which neither Delete nor Escape may have an
    // effect.
    ++running;
    Choose(Frame(), kCmdDelete);
    CanvasUser(Canvas()).Type(WXK_ESCAPE);
    --running;

    // Its parent is the editor, but a command given in it must not delete what is selected there.
    auto* child = new wxFrame(&Frame(), wxID_ANY, "with other commands");
    Choose(*child, kCmdDelete);
    EXPECT_THAT(ShownObjects(Frame(), true), ElementsAre(1));
    EXPECT_EQ(Circuit().GetNumObjects(), 5);
}

TEST_F(EditorWindows, EscapeLeavesTheToolAndThenTheSelection) {
    AddChain();
    CanvasUser user(Canvas(), CanvasUser::kReal);
    Choose(Frame(), kCmdZoomTool);
    EXPECT_TRUE(Frame().GetEditorToolBar()->GetToolToggled(kCmdZoomTool));
    EXPECT_FALSE(Frame().GetEditorToolBar()->GetToolToggled(kCmdSelectTool));
    // The first Escape only leaves the tool, and the toolbar and the menu must follow. A second
    // one is needed to clear a selection.
    user.Type(WXK_ESCAPE);
    EXPECT_EQ(Canvas().getCurrentTool(), uiCanvas::kNormalTool);
    EXPECT_FALSE(Frame().GetMenuBar()->IsChecked(kCmdZoomTool));

    user.Type('A', wxMOD_CONTROL);
    EXPECT_THAT(ShownObjects(Frame(), true), ElementsAre(1, 2, 3, 4, 5));
    user.Type(WXK_ESCAPE);
    EXPECT_THAT(ShownObjects(Frame(), true), IsEmpty());
}

TEST_F(EditorWindows, FollowsAnExtentThatIsAnExpressionAndTellsWhereThePointerIs) {
    Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,40)");
    Do("d.setdimensions(0,w,0,24)");
    // The window must be open before w changes, or it would simply start with the new extent.
    Frame();
    Do("v.setvariable(w,100)");
    // The extent has grown from 40 to 100, and the view ends 3 beyond it.
    EXPECT_NEAR(Canvas().getZoomRect().right, 103, 1e-9);

    CanvasUser user(Canvas());
    user.ShowFrom({0, 0}, 8);
    user.MoveTo({12.5, 3.125});
    EXPECT_EQ(Frame().GetStatusBar()->GetStatusText(2), "(12.500, 3.125)");
}

}  // namespace
