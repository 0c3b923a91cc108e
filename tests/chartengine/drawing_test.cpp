/*
 * Draws on charts and inspects the recorded instructions instead of pixels. Positions are in a
 * space 8000 wide and 6000 high with y running downwards, and OpenBareGraph maps user values 0 to
 * 1 onto all of it. Consecutive line calls extend one recorded line until something breaks it. The
 * later tests cover undo, copying, and the conversion between user values and pixels of a canvas.
 */
#include <wx/frame.h>

#include "chartfixture.h"
#include "ui/charts/engine/vzclientdc.h"
#include "ui/charts/engine/vzmenu.h"

using testing::ElementsAre;
using Lines = vzPrimData::Lines;

namespace {

using ChartDrawing = ChartTest;

TEST_F(ChartDrawing, AMissingScaleIsReportedOnceForEachGraph) {
    vzPlotraneW chart;
    chart.SetYAxis(0, 1, 0, "", kvzAxisHidden, 0);
    chart.UserLine(0, 0, 1, 1, 12);
    EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre("Code Error: undefined x-axis scale"));
    // The queue was emptied above, so a second report from the same graph would show in the flag.
    chart.Draw(1, 0, 0);
    EXPECT_TRUE(Recorded<Lines>(chart).empty());
    EXPECT_FALSE(vzErrorFlag());
}

TEST_F(ChartDrawing, FarPointsAreHeldAtTheirOwnEdge) {
    vzPlotraneW chart, unclipped;
    OpenBareGraph(chart);
    chart.UserLine(-1e300, -1e30, 1e12, 1e308, 0);
    // Both coordinates are clamped separately: the far lower left ends in the corner (0, 6000) and
    // the far upper right in (8000, 0). Without clipping, 2 simply becomes 16000.
    EXPECT_THAT(Recorded<Lines>(chart)[0].points, ElementsAre(PointT(0, 6000), PointT(8000, 0)));
    OpenBareGraph(unclipped, kvzGraphNoClipping);
    unclipped.UserLine(0, 0, 2, 0, 0);
    EXPECT_EQ(Recorded<Lines>(unclipped)[0].points[1].x, 16000);
}

TEST_F(ChartDrawing, NoLineBridgesAValueThatIsNotFinite) {
    vzPlotraneW chart;
    OpenBareGraph(chart);
    chart.UserLine(0, 0, 0.25, 0.5, 0);
    // Ends the first line at 0.25, which is 2000. The next point can't be joined to anything, so a
    // new line starts at 0.75, which is 6000.
    chart.Draw(0.5, std::nan(""), 0);
    chart.Draw(0.75, 0.5, 0);
    chart.Draw(1, 1, 0);
    const auto lines = Recorded<Lines>(chart);
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(lines[0].points.back().x, 2000);
    EXPECT_EQ(lines[1].points.front().x, 6000);
}

TEST_F(ChartDrawing, PairsKeepTheirOwnPenPositionAndStyle) {
    vzPlotraneW chart;
    OpenBareGraph(chart);
    chart.SetXAxis(0, 2, 0, "", kvzAxisHidden, 3);
    chart.SetYAxis(1, 100, 0, "", kvzAxisHidden | kvzAxisLog, 3);
    chart.Pair(0).lineStyle = vzAxisPair::kNotJoined;
    chart.Pair(0).marker = 2;
    chart.Move(1, 10, 3);
    // Drawing on pair 0 between two calls for pair 3 must not move the pen of pair 3. Pair 0 isn't
    // joined, so it adds two markers and no line.
    chart.UserLine(0, 0, 1, 0, 0);
    chart.Draw(2, 0, 3);

    const auto lines = Recorded<Lines>(chart);
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_EQ(lines[0].pen.ink.paletteIndex, 4);
    // On the logarithmic axis 10 lies halfway between 1 and 100, giving 3000; 0 has no logarithm
    // and is held at the bottom, 6000.
    EXPECT_THAT(lines[0].points, ElementsAre(PointT(4000, 3000), PointT(8000, 6000)));
    EXPECT_EQ(Recorded<vzPrimData::Markers>(chart)[0].points.size(), 2u);
}

TEST_F(ChartDrawing, AnArcRunsAnticlockwiseToItsEnd) {
    vzPlotraneW chart;
    OpenBareGraph(chart);
    chart.DrawArc(0.5, 0.5, 0.5, 0.5, std::numbers::pi, 0, 0);
    const auto points = Recorded<Lines>(chart)[0].points;
    // From pi anticlockwise to 0 leads through three quarters of a turn, so the middle point is at
    // the bottom; a clockwise arc would pass the top.
    EXPECT_EQ(points[points.size() / 2], PointT(4000, 6000));
    EXPECT_EQ(points.back(), PointT(8000, 3000));
}

TEST_F(ChartDrawing, NumbersOutOfRangeFallBack) {
    vzPlotraneW chart;
    chart.SetPenStyle(25, 40, kvzSolid, 2);
    // Pen number 25 falls back to pen 0 and colour 40 to 1, while the valid style and width are
    // kept. Below, colour -1 leaves pen 2 its own colour and width 0 becomes 1.
    EXPECT_EQ(chart.DrawingState().Pen(0), (vzPen{vzInk::OfPalette(1), kvzSolid, 2}));
    chart.SetPenStyle(2, -1, kvzLongDash, 0);
    EXPECT_EQ(chart.DrawingState().Pen(2), (vzPen{vzInk::OfPalette(2), kvzLongDash, 1}));

    chart.SelectFill(600);
    EXPECT_EQ(chart.DrawingState().currentFill, 5);
    const std::vector<int> xy(512);
    // 256 corners are one too many, although the array of 512 numbers holds them; 255 are
    // accepted.
    chart.PolygonW(256, xy.data());
    chart.SetMarker(7, 1, 1);
    EXPECT_TRUE(chart.Instructions().IsEmpty());
    EXPECT_EQ(vzTakeQueuedErrors().size(), 2u);
    chart.PolygonW(255, xy.data());
    EXPECT_FALSE(chart.Instructions().IsEmpty());
}

TEST_F(ChartDrawing, UndoTakesOnlyTheLastAnnotationAndNothingAfterClear) {
    vzPlotraneW chart;
    vzPrimData& list = chart.Instructions();
    chart.LineTo(10, 10);
    list.SetUndoMark();
    chart.LineTo(20, 30);
    const vzPrimData::Mark before = list.End();
    EXPECT_TRUE(list.Undo());
    EXPECT_FALSE(list.Continues(before));
    // The second LineTo had extended the same recorded line, so undo has to shorten an instruction
    // as well as drop whole ones.
    EXPECT_EQ(Recorded<Lines>(chart)[0].points.size(), 2u);
    EXPECT_FALSE(list.Undo());

    list.SetUndoMark();
    chart.Clear();
    // Makes the list longer than it was at the mark, so a mark that outlived Clear would look
    // valid again.
    for (int i = 0; i < 3; ++i) chart.PutPixelW(1);
    EXPECT_FALSE(list.Undo());
}

TEST_F(ChartDrawing, ACopyHasTheDrawingButNoCanvasOrMenus) {
    auto original = std::make_unique<vzPlotraneW>();
    original->setCanvas(new wxFrame(nullptr, wxID_ANY, ""));
    original->CreateMenus();
    ASSERT_TRUE(original->GetMenuBar()->FindItem(kvzCmExportImage));
    original->OutTextXY(0, 0, "kept");
    vzPlotraneW copy(*original);
    // A position taken in the original's list must not be accepted by the copy, although the
    // contents are equal.
    EXPECT_FALSE(copy.Instructions().Continues(original->Instructions().End()));

    const vzPlotraneW* const address = original.get();
    original.reset();
    // The chart is gone by now; its address alone is passed.
    EXPECT_FALSE(vzPlotraneW::ValidObject(address));
    EXPECT_TRUE(copy.ValidObject());
    EXPECT_THAT(TextsOf(copy), ElementsAre("kept"));
    EXPECT_FALSE(copy.getCanvas() || copy.GetPopupMenu());
}

TEST_F(ChartDrawing, PixelsOfTheCanvasConvertBothWays) {
    vzPlotraneW chart;
    EXPECT_FALSE(vzClientDC(&chart).IsOK());
    EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre("widget not registered with a canvas!"));

    chart.widgCon = {new wxWindow(new wxFrame(nullptr, wxID_ANY, ""), wxID_ANY, {0, 0}, {800, 400}), 0.5, 0, 1, 0.5};
    OpenBareGraph(chart);
    chart.SetYAxis(1, 100, 0, "", kvzAxisHidden | kvzAxisLog, 0);
    // The chart fills the right half and upper half of an 800 by 400 window: 400 + 0.25 * 400 =
    // 500 across, and 10 is halfway up the logarithmic scale, 100 of 200 down.
    EXPECT_EQ(chart.ToDevice({0.25, 10}, 0), PointT(500, 100));
    EXPECT_NEAR(chart.ToUser({500, 100}, 0).x, 0.25, 1e-9);
    EXPECT_NEAR(chart.ToUser({500, 100}, 0).y, 10, 1e-9);

    vzClientDC outer(&chart);
    // A second context made while the first exists shares its device context instead of opening
    // another on the same window.
    EXPECT_EQ(vzClientDC(&chart, true).GetWXDC(), outer.GetWXDC());
    EXPECT_EQ(outer.GetWXDC()->LogicalToDeviceX(2000), 500);
}

}  // namespace
