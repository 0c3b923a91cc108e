/*
 * Drives the canvas tools with simulated mouse and key events and reads back the selection, the
 * zoom rectangle, the mouse capture and the painted pixels. Selection tests start from MakeStack,
 * whose rows meet at y = 30, 50 and 70. The cursor is a gap between rows, numbered from 0 below
 * the lowest to 4 above the highest, and a selection is the run between two gaps. Zoom and scroll
 * tests rely on a starting view of 0 to 100 both ways.
 */
#include "ui/canvas/tools.h"

#include <wx/image.h>

#include <algorithm>

#include "canvasfixture.h"
#include "common/process/ktrun.h"

namespace {

class ToolsTest : public CanvasFixture {
protected:
    /// Four rows, 20 high, from y = 10 upwards.
    void MakeStack() {
        boxData.pen = *wxBLACK_PEN;
        boxData.brush = wxBrush(wxColour(150, 190, 240));
        // Must be set before the rows are added: they are given the same rectangle, and the
        // ordering of the layer is what stacks them.
        Layer().setYOrdered(true);
        for (int i = 0; i < 4; ++i) Add({20, 30, 80, 10});
        canvas->SetNormalTool();
    }
    /// Such as "-xx-".
    std::string Selection() const {
        std::string marks;
        for (const UICObject* object : Layer().getObjects()) marks += object->IsSelected() ? 'x' : '-';
        return marks;
    }
    /// How many pixels inside the drawing area are nearly black.
    int DarkPixels() const {
        const wxImage area =
            PictureOf(*canvas).GetSubImage(wxRect(canvas->getAreaRect()).Deflate(4)).ConvertToGreyscale();
        // The grey image still holds three equal bytes for a pixel, hence the division by 3.
        return std::count_if(area.GetData(), area.GetData() + 3 * area.GetWidth() * area.GetHeight(),
                             [](unsigned char value) { return value < 20; }) /
               3;
    }
};

TEST_F(ToolsTest, ClicksDragsAndShiftSelectARunOfRows) {
    MakeStack();
    // 34 is nearest to the border at 30, which is gap 1; the shifted click at 64 goes to gap 3, so
    // rows 1 and 2 are selected.
    ClickAt(At(50, 34));
    EXPECT_EQ(Selection(), "----");
    EXPECT_EQ(Layer().getCursorPosn(), 1);
    EXPECT_EQ(canvas->cursorMoves, 1);
    canvas->RefreshNow(true);
    KeepScreenshot(*frame, "canvas-insertion-cursor");

    ClickAt(At(50, 64), true);
    EXPECT_EQ(Selection(), "-xx-");
    Drag(At(50, 99), At(50, 52));
    EXPECT_EQ(Selection(), "--xx");
    EXPECT_FALSE(canvas->HasCapture());
    // The button is up again, so this motion must not extend the run.
    Mouse(wxEVT_MOTION, At(50, 1));
    EXPECT_EQ(Selection(), "--xx");
}

TEST_F(ToolsTest, ArrowKeysMoveTheCursorAndShiftExtends) {
    MakeStack();
    Layer().SetObjListCursors(4, 4);
    // The cursor is already above the last row, so it stays at 4, yet the key counts as handled.
    EXPECT_TRUE(Key(WXK_UP));
    EXPECT_EQ(Layer().getCursorPosn(), 4);
    Key(WXK_DOWN, true);
    EXPECT_EQ(Selection(), "---x");
    EXPECT_FALSE(Key(WXK_RETURN));
    // The exchange empties lastMenu, so the later check for no menu can't be met by this old
    // value. One selected row brings up its menu, two bring up none.
    EXPECT_EQ(std::exchange(canvas->lastMenu, nullptr), &boxData.getMenu());

    Key(WXK_LEFT, true);
    EXPECT_EQ(Selection(), "--xx");
    EXPECT_FALSE(Key(WXK_RETURN));
    EXPECT_FALSE(canvas->lastMenu);
    Key(WXK_RIGHT);
    EXPECT_EQ(Selection(), "----");
    EXPECT_FALSE(Key('a'));
}

TEST_F(ToolsTest, RowsMayBeDeletedDuringADrag) {
    MakeStack();
    // Selects rows 2 and 3 between gaps 4 and 2. Once they are deleted, gap 4 no longer exists and
    // the start of the drag has to fall back to gap 2; the release at gap 1 then leaves row 1
    // selected.
    DragWithoutRelease(At(50, 90), At(50, 50));
    canvas->DeleteSelection();
    Mouse(wxEVT_LEFT_UP, At(50, 30));
    EXPECT_EQ(Selection(), "-x");
}

TEST_F(ToolsTest, AZoomClickHalvesTheViewAndShiftDoublesIt) {
    canvas->SetZoomTool();
    ClickAt(At(40, 60));
    // Half of 100 is 50, centred on the click: 40 - 25 = 15 to 65 across, and 35 to 85 upwards.
    EXPECT_TRUE(IsNear(canvas->getZoomRect(), {15, 85, 65, 35}, 0.3));
    ClickAt(At(40, 60), true);
    // Centred on 40, a width of 100 would begin at -10, so the view is pushed back inside the
    // extent.
    EXPECT_TRUE(IsNear(canvas->getZoomRect(), {0, 100, 100, 0}));
    EXPECT_EQ(canvas->getCurrentTool(), uiCanvas::kZoomTool);
}

TEST_F(ToolsTest, AZoomDragShowsTheBoxAndReturnsToTheNormalTool) {
    const struct {
        Rect extent;
        bool noX, noY;
        Rect view;
    } cases[] = {
        {{0, 100, 100, 0}, false, false, {20, 70, 60, 30}},
        {{100, 0, 0, 100}, false, false, {60, 30, 20, 70}},
        {{0, 100, 100, 0}, false, true, {20, 100, 60, 0}},
        {{0, 100, 100, 0}, true, false, {0, 70, 100, 30}},
    };
    for (const auto& c : cases) {
        canvas->setUsrRect(c.extent);
        canvas->ZoomToFit();
        canvas->setNoXScale(c.noX);
        canvas->setNoYScale(c.noY);
        canvas->SetZoomTool();
        Drag(At(60, 70), At(20, 30));
        // The box keeps the direction of the extent, and a direction without scaling keeps its
        // full range. The pointer difference names the failing case.
        EXPECT_TRUE(IsNear(canvas->getZoomRect(), c.view, 0.3)) << &c - cases;
        EXPECT_EQ(canvas->getCurrentTool(), uiCanvas::kNormalTool);
    }
}

TEST_F(ToolsTest, TheScrollToolKeepsTheSpotUnderThePointerAtEveryScale) {
    canvas->SetScrollTool();
    for (const Rect extent : {Rect(-1e6, 1e6, 1e6, -1e6), Rect(1e6, -1e6, -1e6, 1e6)}) {
        canvas->setUsrRect(extent);
        for (const double size : {1e-9, 1e-6, 0.1}) {
            // The views are 0.001, 1 and 100000 wide within an extent of two million, so rounding
            // in the scroll position would show as a shifted pixel.
            canvas->setZoomRect({extent.left * size, extent.top * size, 0, 0});
            const wxPoint from(200, 200), to(290, 130);
            const Point spot = canvas->ToUsr(from);
            Drag(from, to);
            EXPECT_EQ(At(spot.x, spot.y), to) << size;
        }
    }
}

TEST_F(ToolsTest, ScrollingStopsAtTheEdgeAndComesBack) {
    canvas->setZoomRect({10, 60, 60, 10});
    canvas->SetScrollTool();
    DragWithoutRelease({100, 100}, {5000, 100});
    EXPECT_TRUE(IsNear(canvas->getZoomRect(), {0, 60, 50, 10}));
    Mouse(wxEVT_LEFT_UP, {100, 100});
    // Coming back to the pressed point restores the view, so the overshoot beyond the edge must
    // not be added to the start of the drag.
    EXPECT_TRUE(IsNear(canvas->getZoomRect(), {10, 60, 60, 10}));
}

TEST_F(ToolsTest, APressOnARulerStartsNothing) {
    canvas->setZoomRect({10, 60, 60, 10});
    for (const int tool : {uiCanvas::kZoomTool, uiCanvas::kScrollTool}) {
        canvas->SetTool(tool);
        Drag({100, 5}, {200, 200});
        EXPECT_TRUE(IsNear(canvas->getZoomRect(), {10, 60, 60, 10}));
    }
}

TEST_F(ToolsTest, AnInterruptedZoomDragLeavesNoTrace) {
    const std::function<void()> interruptions[] = {
        [&] {
            // Capture is given up before the event is sent, so the handler meets a canvas that no
            // longer holds the mouse.
            canvas->ReleaseMouse();
            wxMouseCaptureLostEvent lost(canvas->GetId());
            canvas->ProcessWindowEvent(lost);
        },
        [&] {
            running = true;
            Mouse(wxEVT_LEFT_UP, At(60, 70));
            running = false;
        },
        [&] { canvas->SetNormalTool(); },
        [&] { canvas->ClearObjects(), canvas->CreateDefaultLayers(); },
    };
    for (const auto& interrupt : interruptions) {
        SCOPED_TRACE(&interrupt - interruptions);
        canvas->SetZoomTool();
        DragWithoutRelease(At(20, 20), At(60, 70));
        // Proves that the box was on screen, without which its later absence would mean nothing.
        ASSERT_TRUE(WaitFor([&] { return DarkPixels() > 100; }));

        interrupt();
        EXPECT_FALSE(canvas->HasCapture());
        EXPECT_TRUE(WaitFor([&] { return DarkPixels() == 0; }));
        canvas->SetZoomTool();
        // A release without a press must find no remembered corner to zoom to.
        Mouse(wxEVT_LEFT_UP, At(60, 70));
        EXPECT_TRUE(IsNear(canvas->getZoomRect(), {0, 100, 100, 0}));
    }
}

TEST_F(ToolsTest, TheWindowMayCloseInADrag) {
    canvas->SetScrollTool();
    DragWithoutRelease(At(20, 20), At(60, 70));
    ASSERT_TRUE(canvas->HasCapture());
    // Destroys the canvas while it holds the mouse; wxWidgets needs the capture released before
    // the window goes.
    frame.reset();
    EXPECT_FALSE(wxWindow::GetCapture());
}

}  // namespace
