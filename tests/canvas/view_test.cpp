/*
 * Checks which part of the user's coordinates the canvas shows after zooming, scrolling and
 * resizing, and how values snap to the grid. setUsrRect() or SetContainerRect() gives the extent,
 * a view is asked for, and Shows() compares what came of it. Rectangles are given as left, top,
 * right, bottom. At 400 by 300 pixels the drawing itself occupies 351 by 250, from which the
 * expected numbers for scales and proportions follow.
 */
#include <wx/scrolbar.h>
#include <wx/textctrl.h>

#include "showncanvas.h"
#include "support/userinput.h"
#include "ui/canvas/aspectratiodialog.h"

namespace {

class ViewTest : public ShownCanvas {
protected:
    // Also demands that the transform in use equals the view exactly, so that the two cannot drift
    // apart.
    testing::AssertionResult Shows(const Rect& expected) const {
        const Rect& view = canvas->getZoomRect();
        if (DRectsAreEqual(view, expected, 1e-9) && canvas->getRectTransform().GetUsrRect() == view)
            return testing::AssertionSuccess();
        return testing::AssertionFailure()
               << "it shows " << view.left << ", " << view.top << ", " << view.right << ", " << view.bottom;
    }
    // User units per pixel across, divided by those down; 1 means that circles are round.
    double PixelAspect() const {
        return canvas->getRectTransform().ToUsrDistanceX(1) / canvas->getRectTransform().ToUsrDistanceY(1);
    }
    wxScrollBar& Bar(int id) const { return dynamic_cast<wxScrollBar&>(*canvas->FindWindow(id)); }
    void Scroll(int id, int position) {
        wxScrollEvent event(wxEVT_SCROLL_THUMBTRACK, id, position);
        Bar(id).ProcessWindowEvent(event);
    }
    // A thumb's position is that of its start, so the last one is the range less the thumb's size.
    void ScrollToEnd(int id) { Scroll(id, Bar(id).GetRange() - Bar(id).GetThumbSize()); }
};

TEST_F(ViewTest, TheViewIsMovedIntoTheExtentOrCutToIt) {
    const Rect normal{0, 100, 100, 0}, reversed{100, 0, 0, 100};
    // A view that fits keeps its size: -10 to 20 becomes 0 to 30. One that is too large, such as
    // -50 to 200, is cut to 0 to 100. Reversed axes obey the same rule.
    const struct {
        Rect extent, asked, shown;
    } cases[] = {
        {normal, {-10, 120, 20, 80}, {0, 100, 30, 60}},   {normal, {90, 30, 120, -10}, {70, 40, 100, 0}},
        {normal, {-50, 60, 200, 40}, {0, 60, 100, 40}},   {reversed, {120, -10, 90, 30}, {100, 0, 70, 40}},
        {reversed, {20, 80, -10, 120}, {30, 60, 0, 100}}, {reversed, {60, -50, 40, 200}, {60, 0, 40, 100}},
    };
    for (const auto& [extent, asked, shown] : cases) {
        canvas->setUsrRect(extent);
        canvas->setZoomRect(asked);
        EXPECT_TRUE(Shows(shown));
    }
}

TEST_F(ViewTest, PreviousTogglesBetweenTheLastTwoViewsThatCouldBeShown) {
    canvas->ZoomIn();
    // Views without width, with NaN or from a negative factor are ignored and must not become the
    // previous view either.
    canvas->setZoomRect({10, 50, 10, 40});
    canvas->setZoomRect({NAN, 50, 10, 40});
    canvas->zoomFactor(-1, {50, 50});
    EXPECT_TRUE(Shows({25, 75, 75, 25}));
    canvas->ZoomPrevious();
    EXPECT_TRUE(Shows({0, 100, 100, 0}));
    canvas->ZoomPrevious();
    EXPECT_TRUE(Shows({25, 75, 75, 25}));
}

TEST_F(ViewTest, TheContainerGivesTheFittedViewAndTheExtent) {
    // The margins are shares of the content's size, added on each side. For 100 by 10, 0.1 gives
    // the fitted view from -10 to 110 and -1 to 11, and 0.5 the extent from -50 to 150 and -5 to
    // 15.
    canvas->SetContainerRect({0, 0, 100, 10}, 0.1, 0.5);
    canvas->ZoomPrevious();
    EXPECT_TRUE(Shows({-10, -1, 110, 11}));
    canvas->ZoomOut();
    EXPECT_TRUE(Shows({-50, -5, 150, 15}));
    canvas->SetContainerRect({0, 0, 100, 10}, 0.1, 0.5);
    EXPECT_TRUE(Shows({-50, -5, 150, 15})) << "the same content leaves the user's view alone";
    canvas->ZoomToFit();
    EXPECT_TRUE(Shows({-10, -1, 110, 11}));

    // This content has no height. The result matches a fitted height of -1 to 11, as before,
    // halved to 2 to 8 by zooming in.
    canvas->SetContainerRect({0, 5, 100, 5}, 0.1, 0.5);
    canvas->ZoomIn();
    EXPECT_TRUE(Shows({20, 2, 80, 8})) << "flat content does not flatten the view";
}

TEST_F(ViewTest, AnUnscaledAxisKeepsItsFullExtent) {
    canvas->setNoXScale(true);
    canvas->ZoomIn();
    EXPECT_TRUE(Shows({0, 75, 100, 25}));
    // Fixing y frees x again: now x is halved and y returns to its full extent.
    canvas->setNoYScale(true);
    canvas->ZoomIn();
    EXPECT_TRUE(Shows({25, 100, 75, 0}));
}

TEST_F(ViewTest, OneToOneMakesCirclesRound) {
    canvas->setZoomRect({0, 60, 100, 40});
    canvas->ZoomOneToOne();
    EXPECT_NEAR(PixelAspect(), 1, 1e-12);
    // A height of 20 on 250 pixels is 0.08 per pixel, so 351 pixels span 28.08, or 14.04 on either
    // side of 50.
    EXPECT_TRUE(Shows({50 - 14.04, 60, 50 + 14.04, 40}));
}

TEST_F(ViewTest, TheAspectRatioMustBeTwoPositiveNumbers) {
    const MessageBoxes boxes;
    const auto enter = [&](const char* first, const char* second) {
        const ModalAnswers<ktZoomToAspectRatioDialog> user([&](wxDialog& dialog) {
            dynamic_cast<wxTextCtrl&>(*dialog.GetChildren()[0]).SetValue(first);
            dynamic_cast<wxTextCtrl&>(*dialog.GetChildren()[1]).SetValue(second);
            return wxID_OK;
        });
        canvas->ZoomToAspectRatio();
    };
    // The last pair is positive, but its quotient overflows to infinity.
    for (const auto& [first, second] : {std::pair("0", "1"), {"1", "0"}, {"-1", "1"}, {"1", "2x"}, {"1e300", "1e-300"}})
        enter(first, second);
    EXPECT_EQ(boxes.texts, std::vector<std::string>(5, "Invalid aspect ratio."));
    EXPECT_TRUE(Shows({0, 100, 100, 0}));

    canvas->setZoomRect({40, 60, 60, 40});
    enter("16", " 9 ");
    EXPECT_NEAR(PixelAspect(), 16.0 / 9, 1e-12);
}

TEST_F(ViewTest, AFixedScaleSurvivesResizing) {
    canvas->setUsrRect({0, 0, 1000, 1000});
    canvas->setFixedScale(true);
    canvas->setZoomRect({10, 20, 10 + 351, 20 + 500});
    Resize(500, 350);
    // The scale was 1 unit per pixel across and 2 down. The window grows by 100 by 50 pixels, so
    // the view gains 100 both ways while its left top corner stays.
    EXPECT_TRUE(Shows({10, 20, 10 + 451, 20 + 600}));
}

TEST_F(ViewTest, KeptProportionsWidenEachViewAndSurviveResizing) {
    canvas->setUsrRect({0, 1000, 1000, 0});
    canvas->KeepProportions();
    // 1000 units on 250 pixels are 4 per pixel, so 351 pixels take 1404, centred on 500. The whole
    // extent is then in view and nothing is left to scroll.
    EXPECT_TRUE(Shows({-202, 1000, 1202, 0}));
    EXPECT_FALSE(Bar(uiCanvas::kHScrollBarId).IsEnabled());

    canvas->setZoomRect({100, 310, 451, 290});
    // At 1 unit per pixel the height becomes 250 around 300. A window 100 pixels higher adds 50 at
    // either end.
    EXPECT_TRUE(Shows({100, 425, 451, 175}));
    Resize(400, 400);
    EXPECT_TRUE(Shows({100, 475, 451, 125}));
    Resize(400, 300);
    EXPECT_TRUE(Shows({100, 425, 451, 175}));
}

TEST_F(ViewTest, RulersAndScrollBarsFrameTheArea) {
    // Rulers of 21 and 22 pixels and scroll bars of 12 leave 367 by 266; the drawing keeps another
    // 8 free on every side.
    EXPECT_EQ(canvas->getAreaRect(), wxRect(21, 22, 367, 266));
    EXPECT_EQ(canvas->getRectTransform().GetDevRect(), wxRect(29, 30, 351, 250));
    EXPECT_TRUE(canvas->IsPointInRulers({20, 100}));

    canvas->setRulerPosition(uiCanvas::kRulerBottom, uiCanvas::kRulerRight);
    canvas->ReserveRulerSpace(true, true);
    KeepScreenshot(*frame, "canvas_rulers_opposite");
    EXPECT_EQ(canvas->getAreaRect(), wxRect(12, 12, 367, 266));
    EXPECT_EQ(Bar(uiCanvas::kHScrollBarId).GetRect(), wxRect(12, 0, 367, 12));
    EXPECT_FALSE(canvas->IsPointInRulers({20, 100}));
    EXPECT_TRUE(canvas->IsPointInRulers({100, 278}));
}

TEST_F(ViewTest, TheScrollBarsReachBothEndsAtEveryZoom) {
    constexpr double kMetre = 1e6;
    canvas->setUsrRect({0, kMetre, kMetre, 0});
    EXPECT_FALSE(Bar(uiCanvas::kHScrollBarId).IsEnabled());

    // The last span is a thousand-millionth of the extent, yet the bars' integer positions must
    // still reach both ends.
    for (const double span : {kMetre / 3, 1.0, 1e-3}) {
        canvas->setZoomRect({kMetre / 2, kMetre / 2 + span, kMetre / 2 + span, kMetre / 2});
        const wxScrollBar& bar = Bar(uiCanvas::kHScrollBarId);
        EXPECT_TRUE(bar.IsEnabled());
        EXPECT_NEAR(bar.GetThumbPosition(), bar.GetRange() / 2, 1);
        ScrollToEnd(uiCanvas::kHScrollBarId);
        ScrollToEnd(uiCanvas::kVScrollBarId);
        EXPECT_TRUE(Shows({kMetre - span, span, kMetre, 0}));
        Scroll(uiCanvas::kHScrollBarId, 0);
        Scroll(uiCanvas::kVScrollBarId, 0);
        EXPECT_TRUE(Shows({0, kMetre, span, kMetre - span}));
    }
}

TEST_F(ViewTest, SnapsToTheGrid) {
    using Snapper = void (uiCanvas::*)(double&, double) const;
    const auto nearest = [&](double x) { return canvas->SnapX(x), x; };
    const auto step = [&](Snapper snap, double x, double factor) { return (canvas->*snap)(x, factor), x; };
    EXPECT_EQ(nearest(0.4), 0.4);

    canvas->setSnapObjects(true);
    // Halves go down: 0.5 to 0 and -0.5 to -1.
    EXPECT_EQ(nearest(0.5), 0);
    EXPECT_EQ(nearest(0.51), 1);
    EXPECT_EQ(nearest(-0.5), -1);
    // A value already on a line moves on to the next. The factor widens the grid, so with 5 the
    // value 7 goes down to 5.
    EXPECT_EQ(step(&uiCanvas::SnapRightwards, 2, 1), 3);
    EXPECT_EQ(step(&uiCanvas::SnapDownwards, 7, 5), 5);

    Rect rect{0.3, 5.2, 2.6, 1.1};
    canvas->Snap(rect, true);
    // The left and bottom edges are snapped, by -0.3 and -0.1, and the opposite edges follow, so
    // the size stays 2.3 by 4.1.
    EXPECT_TRUE(DRectsAreEqual(rect, Rect(0, 5.1, 2.3, 1), 1e-12));

    canvas->setSnapSpacingX(0.1);
    double x = 0;
    for (int i = 0; i < 100; ++i) canvas->SnapRightwards(x, 1);
    EXPECT_NEAR(x, 10, 1e-12) << "rounding must not hold it on a line";

    // A spacing of 0 means no grid, for steps as well as for the nearest line.
    canvas->setSnapSpacingX(0);
    EXPECT_EQ(nearest(0.4), 0.4);
    EXPECT_EQ(step(&uiCanvas::SnapLeftwards, 0.4, 1), 0.4);
}

}  // namespace
