/*
 * Checks which objects a refresh draws and what the window then shows. Tiles count their own
 * drawing and marking, so a case can tell that the picture is right and also that it was made
 * without needless work. Changes are announced by InvalidateRect() and painted by
 * RefreshNow(false), while RefreshNow(true) paints everything and serves as the reference.
 * Selection marks go through DrawTempObjects(), which leaves the objects undrawn.
 */
#include "showncanvas.h"

namespace {

using PaintingTest = ShownCanvas;

TEST_F(PaintingTest, LayersArePaintedFromTheBottomUnlessHidden) {
    canvas->AddLayer(uiLayer::kDefaultFlags);
    Add({20, 60, 60, 20}, *wxBLUE, 2);
    Add({40, 80, 80, 40}, *wxRED, 1);
    canvas->RefreshNow(true);
    EXPECT_EQ(ShownAt(50, 50), *wxBLUE);
    EXPECT_EQ(ShownAt(90, 10), *wxWHITE);

    // The layers swap numbers: blue becomes layer 1 and red layer 2, on top. Hiding layer 2 below
    // therefore hides red.
    canvas->MoveLayer(2, 1);
    canvas->Refresh();
    EXPECT_EQ(ShownAt(50, 50), *wxRED);

    canvas->SetLayerVisible(2, false);
    canvas->Refresh();
    EXPECT_EQ(ShownAt(50, 50), *wxBLUE);
}

TEST_F(PaintingTest, ObjectsAreAskedToDrawIntoTheLayersThatShowThem) {
    canvas->AddLayer(uiLayer::kAppearsInOthers);
    canvas->AddLayer(uiLayer::kVisible | uiLayer::kShowsOthers);
    Tile* plain = Add({10, 20, 20, 10}, *wxRED, 1);
    Tile* everywhere = Add({10, 20, 20, 10}, *wxRED, 2);
    canvas->RefreshNow(true);
    EXPECT_EQ(plain->layersDrawnIn, std::vector{3});
    EXPECT_EQ(everywhere->layersDrawnIn, (std::vector{1, 3}));
    // Layer 2 lacks kVisible, so its tile gets no Draw() at all, just the DrawLayer() calls for
    // layers 1 and 3.
    EXPECT_EQ(everywhere->timesDrawn, 0);
}

TEST_F(PaintingTest, APartialRefreshDrawsOnlyItsObjectsAndLooksLikeAWholeOne) {
    for (const double unit : {1e-3, 1.0, 1e4}) {
        canvas->getLayer(1).ClearObjects();
        const auto scaled = [&](double l, double t, double r, double b) {
            return Rect(l * unit, t * unit, r * unit, b * unit);
        };
        canvas->setUsrRect(scaled(0, 100, 100, 0));
        Add(scaled(0, 100, 50, 0), *wxYELLOW);
        Tile* moved = Add(scaled(10, 30, 20, 20), *wxRED);
        Add(scaled(15, 90, 18, 5), *wxGREEN);
        Tile* distant = Add(scaled(80, 90, 90, 80), *wxBLUE);
        canvas->RefreshNow(true);

        // The old place is reported before the move and the new one after it; without the first a
        // red trace would stay behind. The new place crosses the yellow edge at 50, and the green
        // strip covers part of the old one, so neighbours have to be redrawn too.
        canvas->InvalidateRect(moved->rect);
        moved->rect = scaled(45, 40, 55, 30);
        canvas->InvalidateRect(moved->rect);
        EXPECT_TRUE(canvas->HasDirtyRegions());
        canvas->RefreshNow(false);
        EXPECT_FALSE(canvas->HasDirtyRegions());
        EXPECT_EQ(distant->timesDrawn, 1);

        const wxImage partial = Screen();
        canvas->RefreshNow(true);
        EXPECT_EQ(CountDifferences(partial, Screen(), canvas->getAreaRect()), 0) << unit;
    }
}

TEST_F(PaintingTest, AChangeIsShownWhenOnlyOtherPartsHaveToBePainted) {
    Tile* tile = Add({10, 40, 40, 10}, *wxRED);
    canvas->RefreshNow(true);
    tile->colour = *wxBLUE;
    canvas->InvalidateRect(tile->rect);
    for (const wxPoint& corner : {canvas->ToDev(2, 98), canvas->ToDev(90, 5)}) {  // as when a message box closes
        const wxRect uncovered(corner, wxSize(5, 5));
        // Calls the base class to ask for a small piece only, without telling the canvas of a
        // change.
        canvas->wxWindow::Refresh(false, &uncovered);
    }
    // Uses PictureOf(), since Screen() would force pending paints with Update().
    EXPECT_TRUE(WaitFor([&] { return ColourAt(PictureOf(*canvas), canvas->ToDev(20, 20)) == *wxBLUE; }, 2000));
}

TEST_F(PaintingTest, ALineWithoutAreaIsRepaintedToo) {
    Tile* line = Add({10, 50, 90, 50}, *wxRED);
    // Top and bottom are equal, so the region must not be dropped as empty: the pen still draws a
    // line.
    canvas->InvalidateRect(line->rect);
    canvas->RefreshNow(false);
    EXPECT_EQ(ShownAt(50, 50), *wxBLACK);
}

TEST_F(PaintingTest, ANewViewIsDrawnWholeAndOnlyWithWhatItShows) {
    Tile* inside = Add({10, 20, 20, 10}, *wxRED);
    Tile* outside = Add({80, 90, 90, 80}, *wxBLUE);
    canvas->setZoomRect({0, 30, 30, 0});
    // Nothing was invalidated; the changed view alone has to cause a full drawing.
    canvas->RefreshNow(false);
    EXPECT_EQ(ShownAt(19, 19), *wxRED);
    EXPECT_EQ(inside->timesDrawn, 1);
    EXPECT_EQ(outside->timesDrawn, 0);
}

TEST_F(PaintingTest, MarksComeAndGoWithoutDrawingAnObject) {
    Tile* tile = Add({20, 60, 60, 20}, *wxRED);
    canvas->RefreshNow(true);
    const wxImage plain = Screen();

    tile->Select();
    canvas->DrawTempObjects(nullptr, true);
    EXPECT_GT(CountDifferences(plain, Screen(), canvas->getAreaRect()), 100);
    tile->Unselect();
    canvas->DrawTempObjects(nullptr, true);
    EXPECT_EQ(CountDifferences(plain, Screen(), canvas->getAreaRect()), 0);
    EXPECT_EQ(tile->timesDrawn, 1);
}

TEST_F(PaintingTest, ALargeSelectionIsMarkedOnceForAWholeDrag) {
    Tile* tile = nullptr;
    for (int i = 0; i < 100; ++i)
        tile = Add({i % 10 * 10.0, i / 10 * 10 + 5.0, i % 10 * 10 + 5.0, i / 10 * 10.0}, *wxRED);
    canvas->getLayer(1).SelectAll();
    canvas->RefreshNow(true);
    const wxImage marked = Screen();
    const auto dragStep = [&] {
        Mouse(wxEVT_MOTION, {100, 100}, true);
        canvas->DrawTempObjects(nullptr, true);
        return CountDifferences(marked, Screen(), canvas->getAreaRect());
    };

    // The first step may still mark the tiles. From the second on the marked picture is reused and
    // no tile is asked again.
    dragStep();
    tile->timesMarked = 0;
    EXPECT_EQ(dragStep(), 0);
    EXPECT_EQ(tile->timesMarked, 0);

    // A change of selection or a full refresh has to replace the reused picture, or the drag would
    // show old marks or colours.
    tile->Unselect();
    EXPECT_GT(dragStep(), 0);
    tile->colour = *wxBLUE;
    canvas->RefreshNow(true);
    dragStep();
    EXPECT_EQ(ShownAt(92, 92), *wxBLUE);
}

TEST_F(PaintingTest, NoObjectIsTouchedWhilePaintingIsOff) {
    Tile* tile = Add({20, 60, 60, 20}, *wxRED);
    tile->Select();
    canvas->EnablePaint(false);
    canvas->Refresh();
    EXPECT_EQ(ShownAt(50, 50), *wxWHITE);
    EXPECT_EQ(tile->timesDrawn + tile->timesMarked, 0);
    // Turning painting on is enough to bring up what was held back; no further refresh is asked
    // for.
    canvas->EnablePaint(true);
    EXPECT_EQ(ShownAt(50, 50), *wxRED);
}

TEST_F(PaintingTest, ThePictureFollowsTheWindowsSize) {
    Add({0, 100, 100, 0}, *wxRED);
    // Rulers and scroll bars take 33 by 34 pixels, so nothing is left for the area. Zooming in
    // that state must not spoil what the larger window shows later.
    Resize(30, 20);
    canvas->ZoomOneToOne();
    Resize(700, 500);
    EXPECT_EQ(ShownAt(99, 1), *wxRED);
}

TEST_F(PaintingTest, RulerCursorsFollowThePointerWithoutTraces) {
    const wxImage plain = Screen();
    canvas->EnableRulerCursors(true, true);
    for (const int position : {100, 150, 200}) {
        Mouse(wxEVT_MOTION, {position, position}, position == 150);
        const wxImage shown = Screen();
        EXPECT_EQ(CountDifferences(plain, shown, {position, 0, 1, 22}), 20);
        // The whole ruler differs in no more pixels than the one column at the pointer, so the
        // mark at the former position is gone.
        EXPECT_EQ(CountDifferences(plain, shown, {21, 0, 367, 22}), 20);
        EXPECT_EQ(CountDifferences(plain, shown, {0, 22, 21, 266}), 19);
    }
}

}  // namespace
