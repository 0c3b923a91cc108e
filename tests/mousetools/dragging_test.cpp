/*
 * Checks what drags, arrow keys and clicks do to a circuit, through simulated input on the canvas.
 * The fixture builds a small circuit; the tests open it, act as a user would, and compare
 * positions, selection, undo steps and the written text before and after. A finished gesture
 * should be one undo step, while a cancelled or interrupted one should restore the circuit and
 * free the mouse. Setup statements run before OpenEditor, so that the steps counted belong to the
 * gestures.
 */
#include <gmock/gmock.h>

#include "circuit/elements/vqattachment.h"
#include "circuitwindow.h"
#include "editor/tools/uieditortool.h"
#include "ui/projects/ktproject.h"
#include "wx/tdtw/calculator/tdcalculator.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// A gain section (1) at (5, 0) and a modulator (2) at (8, 0), their link (3), and a drive on each (4, 5).
class Dragging : public CircuitWindow {
protected:
    Dragging() {
        Do("d.addgainwgsection(1,5,0); d.addeamodulator(1,8,0); d.addlink(1,1,2,2,1);"
           "d.addcurrdrive(1,1,1); d.addcurrdrive(1,2,1)");
    }

    void ExpectNoGesture() {
        EXPECT_FALSE(uiEditorTool::IsAnyDragging());
        EXPECT_EQ(wxWindow::GetCapture(), nullptr);
    }

    /// Puts the gain section at z = 5, x = "w/3", where w is 1.
    void GiveItAnExpression() {
        Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,1)");
        ktAppPlacedObject& section = *At<VqDevice>("d").GetObjectAt(1);
        const auto place = section.SavePlacementSnapshot();
        // The expression goes in by way of a snapshot. The statement after it sets x to the value
        // that w/3 already has, so the expression stays, and Record shows it as "w/3".
        static_cast<ktPlacedSnapshot&>(*place).x.SetExpression(section.GetNameSpace(), "w/3");
        section.RestorePlacementSnapshot(*place);
        Do("d.objects[1].setposition(5,0.33333333333333331)");
    }
};

TEST_F(Dragging, AWholeCircuitMovesInOneStepWhenItsLinkWasClickedFirst) {
    OpenEditor();
    CanvasUser user(Canvas(), CanvasUser::kReal);
    const std::string before = Record();

    // The ports are at 5.5 and 7.5, so this hits the middle of the link and puts it first in the
    // selection. Its place follows from its ends, (6 + 9) / 2 = 7.5 after the drag; moving it once
    // more by itself would give 8.5.
    user.Click({6.5, 0});
    EXPECT_THAT(Selected(), ElementsAre(3));
    user.Type('A', wxMOD_CONTROL);
    user.Drag({5, 0}, {6, 0.5});

    EXPECT_EQ(PositionOf(1), Point(6, 0.5));
    EXPECT_EQ(PositionOf(2), Point(9, 0.5));
    EXPECT_EQ(PositionOf(3), Point(7.5, 0.5));
    const std::string after = Record();
    user.Type('Z', wxMOD_CONTROL);
    EXPECT_EQ(Record(), before);
    EXPECT_FALSE(History().CanUndo());
    Choose(kCmdRedo);
    EXPECT_EQ(Record(), after);
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(Dragging, KeysInTheMiddleOfADragChangeNothing) {
    GiveItAnExpression();
    OpenEditor();
    CanvasUser user(Canvas(), CanvasUser::kReal);
    user.Drag({8, 0}, {8, 1});  // something to undo
    const std::string before = Record();
    ASSERT_THAT(before, testing::HasSubstr("w/3"));

    for (const bool group : {false, true}) {
        if (group) Choose(kCmdSelectAll);
        user.Press({5, 0.3});
        user.MoveTo({3, 2});
        // The earlier drag gives Ctrl+Z a step to undo and the selection gives Delete something to
        // remove, yet the five objects stay and the section remains at the mouse.
        user.Type('Z', wxMOD_CONTROL);
        user.Type(WXK_DELETE);
        EXPECT_EQ(Circuit().GetNumObjects(), 5);
        EXPECT_EQ(PositionOf(1).x, 3);

        user.Type(WXK_ESCAPE);
        ExpectNoGesture();
        user.MoveTo({2, 1});
        user.Release();
        EXPECT_EQ(Record(), before);
    }

    // Drops the selection of the group pass, so that the next drag takes the modulator alone.
    user.Type(WXK_ESCAPE);
    user.Drag({8, 1}, {9, 2});
    EXPECT_EQ(PositionOf(2), Point(9, 2));
    EXPECT_EQ(CountSteps(), 2);
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(Dragging, ACancelledDragKeepsTheResultsAndLeavesTheProjectSaved) {
    OpenEditor();
    Saved();
    TDCalculator& calculator = *Circuit().GetTDCalculator();
    calculator.SetRunFinished();
    CanvasUser user(Canvas());
    user.Press({5, 0});
    user.MoveTo({3, 2});
    user.Type(WXK_ESCAPE);
    user.Release();
    EXPECT_EQ(calculator.runData.status, RunStatus::finished);
    EXPECT_FALSE(At<ktProject>("p").getDirty());

    user.Drag({5, 0}, {3, 2});
    EXPECT_EQ(calculator.runData.status, RunStatus::none);
    EXPECT_TRUE(At<ktProject>("p").getDirty());
}

TEST_F(Dragging, AnExpressionOutlastsADragThatDoesNotChangeItsValue) {
    GiveItAnExpression();
    OpenEditor();
    CanvasUser user(Canvas());
    const std::string before = Record();

    user.Press({5, 0.3});
    user.MoveTo({4, 2});
    user.MoveTo({5, 0.3});
    user.Release();
    EXPECT_EQ(Record(), before);
    EXPECT_FALSE(History().CanUndo());

    user.Press({5, 0.3});
    user.MoveTo({4, 2});
    // Moves z by -2 but leaves x alone, so the expression for x outlasts a drag that does change
    // the circuit.
    user.MoveTo({3, 0.3});
    user.Release();
    EXPECT_EQ(PositionOf(1).x, 3);
    EXPECT_THAT(Record(), testing::HasSubstr("w/3"));
}

TEST_F(Dragging, WhateverInterruptsADragLeavesTheMouseFreeAndTheCircuitAsItWas) {
    const std::pair<const char*, std::function<void()>> interruptions[] = {
        {"the mouse is taken away", [&] { Canvas().GTKReleaseMouseAndNotify(); }},
        {"another tool", [&] { frame->SelectTool(kCmdZoomTool); }},
        {"the views are made anew", [&] { frame->RefreshAll(); }},
        {"the window closes", [&] { frame->Close(); }},
    };
    for (const auto& [name, interrupt] : interruptions) {
        for (const bool group : {false, true}) {
            SCOPED_TRACE(std::string(name) + (group ? ", group" : ""));
            OpenEditor();
            const std::string before = Saved();
            CanvasUser user(Canvas());
            // An earlier round may have left the zoom tool chosen.
            frame->ResetTool();
            if (group) Choose(kCmdSelectAll);
            user.Press({5, 0});
            user.MoveTo({3, 2});
            // Without a drag under way the interruption would prove nothing.
            ASSERT_EQ(PositionOf(1), Point(3, 2));

            interrupt();
            ExpectNoGesture();
            user.MoveTo({2, 2});
            user.Release();
            EXPECT_EQ(Saved(), before);
        }
    }
}

TEST_F(Dragging, ADraggedElementThatIsDeletedEndsTheDrag) {
    OpenEditor();
    CanvasUser user(Canvas());
    for (const bool group : {true, false}) {
        if (group) Choose(kCmdSelectAll);
        const Point first = PositionOf(1);
        user.Press(first);
        user.MoveTo({3, 2});
        // Takes the link and the drive of the section along, and the modulator becomes object 1.
        // It had been dragged to (6, 2) with the group and must be back at (8, 0). The second pass
        // deletes it too, so the two removals are the steps counted at the end.
        History().Execute(Circuit().GetPath() + ".removeobject(1)");
        user.MoveTo({2, 2});
        ExpectNoGesture();
        user.Release();
        if (group) {
            EXPECT_EQ(PositionOf(1), Point(8, 0));
        }
        user.Type(WXK_ESCAPE);
    }
    EXPECT_EQ(Circuit().GetNumObjects(), 0);
    EXPECT_EQ(CountSteps(), 2);
}

TEST_F(Dragging, ClosingTheProjectInTheMiddleOfADragFreesTheMouse) {
    OpenEditor();
    CanvasUser user(Canvas());
    user.Press({5, 0});
    user.MoveTo({3, 2});
    Do("app.closeall()");
    ExpectNoGesture();
    user.Release();
    EXPECT_TRUE(WaitFor([&] { return !frame; }));
}

TEST_F(Dragging, SelectingAndHoveringDoNotTouchTheCircuit) {
    Do("d.setsnap(1,1,1)");
    OpenEditor();
    CanvasUser user(Canvas());
    const int changes = Circuit().GetChangeCount();

    user.Click({5, 0});
    EXPECT_TRUE(WaitFor([&] { return frame->GetStatusBar()->GetStatusText(1) == "Object 1"; }));
    user.Drag({5, 0}, {5.2, 0.1});  // snaps back to where it is
    user.Hold(wxMOD_SHIFT);
    user.Click({8, 0});
    EXPECT_THAT(Selected(), ElementsAre(1, 2));
    user.Click({5, 0});
    EXPECT_THAT(Selected(), ElementsAre(2));
    // With Shift the rectangle adds to the selection. The section ends at 5.5, inside 5.9, but the
    // link runs on to 7.5 and is left out.
    user.Drag({4, -1}, {5.9, 0.56});  // takes what lies wholly inside
    EXPECT_THAT(Selected(), ElementsAre(1, 2));
    user.Hold(wxMOD_NONE);
    user.Drag({10, 3}, {3, -1});
    EXPECT_THAT(Selected(), ElementsAre(1, 2, 3, 4, 5));

    // With Ctrl the click waits for the release, which must also end the drag that it begins.
    user.Hold(wxMOD_CONTROL);
    user.Click({5, 0});
    ExpectNoGesture();
    user.Hold(wxMOD_NONE);
    user.MoveTo({1, 1});
    user.Click({1, 1});
    EXPECT_THAT(Selected(), IsEmpty());
    EXPECT_EQ(Circuit().GetChangeCount(), changes);
}

TEST_F(Dragging, RepeatedClicksWithAltWalkDownAStack) {
    Do("d.addfacet(1,2,2); d.addfacet(1,2,2); d.addfacet(1,2,2)");
    OpenEditor();
    CanvasUser user(Canvas());
    user.Click({2, 2});
    // The facets are objects 6 to 8, and the first click took the top one, 8. The next clicks go
    // down to 7 and 6 and start again at 8. Or-ing with wxMOD_NONE makes the first modifier an
    // int, so that the pair type deduced from it also takes the combined flags.
    for (const auto& [keys, expected] :
         {std::pair(wxMOD_ALT | wxMOD_NONE, 7), {wxMOD_CONTROL | wxMOD_SHIFT, 6}, {wxMOD_ALT, 8}}) {
        user.Hold(keys);
        user.Click({2, 2});
        EXPECT_THAT(Selected(), ElementsAre(expected));
    }
    // Alt is still held, so the press steps from 8 to 7 and drags that.
    user.Drag({2, 2}, {3, 3});
    EXPECT_EQ(PositionOf(7), Point(3, 3));
}

TEST_F(Dragging, AnElementSnapsToTheGridAndAGroupByWholeSteps) {
    Do("d.objects[1].setposition(5.13,0); d.setsnap(1,0.1,0.5)");
    OpenEditor();
    CanvasUser user(Canvas());
    Choose(kCmdSelectAll);
    user.Drag({8, 0}, {8.22, 0.4});
    // The motion is rounded, not the place: 0.22 becomes 0.2 and 0.4 becomes 0.5, so 5.13 goes to
    // 5.33 and keeps its distance from the grid.
    EXPECT_EQ(PositionOf(1), Point(5.33, 0.5));
    EXPECT_EQ(PositionOf(2), Point(8.2, 0.5));

    user.Type(WXK_ESCAPE);
    user.Press({5.3, 0.5});
    user.MoveTo({4.3, 0.9});
    // A single element is snapped itself: 5.33 - 1 = 4.33 goes to 4.3, and 0.9 to 1. Ctrl turns
    // that off even when it is pressed just before the release.
    EXPECT_EQ(PositionOf(1), Point(4.3, 1));
    user.Hold(wxMOD_CONTROL);
    user.Release();
    EXPECT_EQ(PositionOf(1), Point(4.33, 0.9));
}

TEST_F(Dragging, AHeldArrowKeyIsOneStep) {
    Do("d.objects[1].setposition(5.13,0); d.setsnap(1,0.1,0.5)");
    OpenEditor();
    CanvasUser user(Canvas());
    user.Click({5, 0});
    user.Type(WXK_LEFT, wxMOD_NONE, 30);
    // The first step goes to the grid line at 5.1 and the other 29 by 0.1: 5.1 - 2.9 = 2.2. Ctrl
    // makes a step ten times finer, Shift ten times coarser.
    EXPECT_EQ(PositionOf(1), Point(2.2, 0));
    user.Type(WXK_UP, wxMOD_CONTROL);
    EXPECT_EQ(PositionOf(1), Point(2.2, 0.05));

    Choose(kCmdSelectAll);
    CanvasUser(Canvas(), CanvasUser::kReal).Type(WXK_RIGHT, wxMOD_SHIFT);
    EXPECT_EQ(PositionOf(2), Point(9, 0));

    user.KeyDown(WXK_DOWN);
    user.Type(WXK_ESCAPE);
    EXPECT_EQ(PositionOf(2), Point(9, 0));

    // The release goes to another window.
    user.KeyDown(WXK_DOWN);
    wxFocusEvent lost(wxEVT_KILL_FOCUS);
    Canvas().ProcessWindowEvent(lost);
    ExpectNoGesture();
    EXPECT_EQ(PositionOf(2), Point(9, -0.5));

    user.KeyDown(WXK_DOWN);
    user.Click({1, 3});
    EXPECT_THAT(Selected(), IsEmpty());
    EXPECT_EQ(PositionOf(2), Point(9, -1));
    // The thirty repeats, Ctrl+Up, Shift+Right, and the two presses of Down that were ended by the
    // lost focus and by the click; the one that Escape cancelled left none.
    EXPECT_EQ(CountSteps(), 5);
}

TEST_F(Dragging, ThousandsOfElementsAreOneChangeForEachMotionAndOneStep) {
    std::string script;
    for (int i = 0; i < 5000; ++i)
        script += ktFormat("d.addwgsection(1,%d,%d);", 20 + 2 * (i % 100), 2 * (i / 100)).Str();
    Do(script);
    OpenEditor();
    CanvasUser user(Canvas(), CanvasUser::kReal);
    const std::string before = Record();
    struct : ktEventListener {
        void OnEvent(ktEvent&, int) override { ++count; }
        int count = 0;
    } changes;
    changes.ListenTo(Circuit().GetEventNode(), KTEVT_CHANGED);

    constexpr int kMotions = 10;
    user.Type('A', wxMOD_CONTROL);
    user.Press({5, 0});
    for (int i = 1; i <= kMotions; ++i) user.MoveTo({5 + 0.1 * i, 0});
    EXPECT_EQ(changes.count, kMotions);
    user.Release();
    // Object 5005 is the last section: 5 objects came before the 5000, and i = 4999 puts it at 20
    // + 2 * 99 = 218 and 2 * 49 = 98; ten motions of 0.1 add 1.
    EXPECT_EQ(PositionOf(5005), Point(219, 98));

    Choose(kCmdUndo);
    EXPECT_FALSE(History().CanUndo());
    // Not EXPECT_EQ, which would print both of the very long texts on failure.
    EXPECT_TRUE(Record() == before);
}

}  // namespace
