/*
 * Plots small computed fields with array and vector charts and checks either the drawing
 * instructions they record or the pixels they paint. Data goes in first, through Fill() or through
 * SetData(), SetXData() and SetYData(); then come settings, and then CmPlot(), which records what
 * Recorded(), TextsOf() and LinesIn() read back. A changed setting therefore needs another
 * CmPlot() before it is checked. Fields filled by Fill() run from -3 to 3 in x and from -2 to 2 in
 * y, and expected numbers rest on that. Chart units become pixels by dividing by 10.
 */
#include <wx/bmpbndl.h>
#include <wx/menu.h>

// What array and vector charts draw.

#include "common/errors/kterror.h"
#include "fields.h"
#include "support/scratchfolder.h"
#include "support/userinput.h"
#include "support/windows.h"
#include "ui/charts/lines/vzchart.h"
#include "ui/printing/export.h"

namespace {

using namespace testing;
using ArrayChart = ChartTest;
using VectorChart = ChartTest;

// Two tests run through this list, the one with poor data and the one that shows each view in a
// window, so a new view has to be added here to be covered by them.
constexpr int kPlotTypes[] = {kvzPlotContours, kvzPlotMesh,           kvzPlotColourMap,
                              kvzPlotGouraud,  kvzPlotMapAndContours, kvzPlotSlices};

// Facets come back in the order they are painted, which the painting test below relies on. The
// chart must show a 3D view that has recorded its three walls first; with fewer than three
// polygons the erase would run past the end.
std::vector<vzPrimData::Polygon> FacetsOf(const vzArrayW& chart) {
    auto polygons = Recorded<vzPrimData::Polygon>(chart);
    polygons.erase(polygons.begin(), polygons.begin() + 3);  // the walls
    return polygons;
}

// The first index range, 1 to 4, belongs to x and the second, 0 to 3, to y, while ZData() counts
// both from zero. The peak at the caller's [2][2] is therefore found at [1][2].
TEST_F(ArrayChart, FindsTheNearestIndexInTheCallersRange) {
    vzFloatGrid z = Sampled(Gaussian, 5, 5);
    vzArrayW chart;
    chart.SetData(z.Rows(), 1, 4, 0, 3);
    chart.SetXData(0, 3, "x");
    chart.SetYData(3, 0, "y");
    EXPECT_EQ(chart.ZData()[1][2], 1);
    // x = 0 is index 1, so 1.5 lies halfway between indices 2 and 3 and goes up to 3, while 1.4
    // goes down to 2. Values just outside the range, and NaN, give -1 instead of the nearest end.
    for (const auto& [x, index] : {std::pair(1.5, 3), {1.4, 2}, {3.01, -1}, {-0.01, -1}, {NAN, -1}})
        EXPECT_EQ(chart.GetXDataIndex(x), index) << x;
    // The y axis runs backwards, from 3 at index 0 to 0 at index 3, so 2.2 is at 0.8 and rounds to
    // 1.
    EXPECT_EQ(chart.GetYDataIndex(2.2), 1);
}

TEST_F(ArrayChart, SaysWhatIsMissing) {
    vzArrayW chart;
    Fill(chart, Gaussian, 5, 5);
    // Nine points in x no longer fit the five that the x data was set for, while y still has its
    // five. So only SetXData() is reported, and nothing is drawn.
    chart.SetData(Sampled(Gaussian, 9, 5).Rows(), 0, 8, 0, 4);
    chart.CmPlot(1, kvzPlotColourMap, true);
    EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre("Code error - vzArrayW::SetXData() not called"));
    EXPECT_TRUE(chart.Instructions().IsEmpty());

    // While an error is pending, Fill() does not complete the chart's data: HasData() is still
    // false after the reset, and the queued message names the calls that are wanted.
    vzErrorObject().set("earlier");
    Fill(chart, Gaussian, 5, 5);
    vzErrorObject().reset();
    EXPECT_FALSE(chart.HasData());
    EXPECT_THAT(vzTakeQueuedErrors(), Contains(HasSubstr("SetXData(), vzArrayW::SetData() must be called first")));
}

TEST_F(ArrayChart, AColourIsThatOfItsValueOnTheBar) {
    vzArrayW chart;
    Fill(chart, [](double x, double y) { return x + 2 * y; });
    // The field runs from -7 to 7, but the scale now starts at 0. A value v is thus painted with
    // grey 255 * v / 7, and anything below 0 is black.
    strcpy(chart.Config().zMin, "0");
    chart.Config().colMapProp.fillSchemeIdx = 8;
    chart.CmPlot(1, kvzPlotColourMap, true);
    const wxImage image = Painted(chart);
    const auto greyAt = [&](double x, double y) {
        return PixelAt(image, chart.CalcIX(x, -1) / 10, chart.CalcIY(y, -1) / 10).red;
    };
    // 1.55 + 2 * 0.95 is 3.45, which gives a grey of about 126. The next point has the value -4
    // and lies below the scale.
    EXPECT_NEAR(greyAt(1.55, 0.95), 255 * 3.45 / 7, 4);
    EXPECT_LE(greyAt(-2, -1), 4);

    const auto texts = Recorded<vzPrimData::Text>(chart);
    const auto five = std::ranges::find(texts, "5", &vzPrimData::Text::text);
    ASSERT_NE(five, texts.end());
    // One character width to the right of the plot is inside the colour bar. At the height of the
    // label "5" its grey has to be 255 * 5 / 7, about 182, so that the bar and the map agree.
    EXPECT_NEAR(PixelAt(image, (chart.PlotRect().right + chart.CharWidth()) / 10, five->at.y / 10).red, 255 * 5 / 7.,
                4);
}

TEST_F(ArrayChart, ALineOneBinWideHasItsOwnColourHoweverNarrowTheBin) {
    // With 61 points the bins are 0.1 wide; with 6001 they are 0.001 wide and several share one
    // pixel. Averaging them, or picking one, would dim or lose the line at x = 1.
    for (const int bins : {61, 6001}) {
        vzArrayW chart;
        Fill(
            chart, [](double x, double) { return std::abs(x - 1) < 1e-6 ? 10
                                                 : x < -2               ? -20
                                                                        : -60; }, bins, 3);
        chart.Config().colMapProp.fillSchemeIdx = 8;
        chart.CmPlot(1, kvzPlotColourMap, true);
        const wxImage image = Painted(chart);
        const int x = chart.CalcIX(1, -1) / 10, y = chart.CalcIY(0.1, -1) / 10;
        // The line holds the highest value, 10, so it must be nearly white. Its neighbours hold
        // the lowest, and looking one pixel to each side allows for rounding of the position.
        EXPECT_GE(std::max({image.GetRed(x - 1, y), image.GetRed(x, y), image.GetRed(x + 1, y)}), 250) << bins;
    }
}

TEST_F(ArrayChart, InMonochromeTheShareOfInkIsTheValue) {
    vzArrayW chart;
    Fill(chart, [](double x, double) { return x; });
    chart.CmPlot(1, kvzPlotColourMap, true);
    chart.SetMonochrome(true);
    const wxImage image = Painted(chart);
    for (const double x : {-2.5, -1.0, 0.5, 2.5}) {
        // Counts the black pixels in a block of 8 by 8. At x = 0.5 the value lies at 3.5 / 6 of
        // the range, so about 37 of the 64 must be black; the tolerance amounts to two or three
        // pixels.
        int black = 0;
        for (int i = 0; i < 64; ++i)
            black += image.GetRed(chart.CalcIX(x, -1) / 10 - 4 + i % 8, chart.CalcIY(0, -1) / 10 + i / 8) == 0;
        EXPECT_NEAR(black / 64.0, (x + 3) / 6, 0.04) << x;
    }
}

TEST_F(ArrayChart, TheValueTitleOfTheBoxStaysInThePicture) {
    for (const double height : {1.0, 1e4, 3e14, -1.25e-7}) {
        vzArrayW chart;
        Fill(chart, [height](double x, double y) { return height * Gaussian(x, y); });
        chart.CmPlot(1, kvzPlotGouraud, true);
        const auto texts = Recorded<vzPrimData::Text>(chart);
        const auto title = std::ranges::find(texts, "Ex (V/m)", &vzPrimData::Text::text);
        ASSERT_NE(title, texts.end());
        // Follows the strokes of the letters and not just the anchor of the text, because a title
        // that starts inside the picture can still run over its border.
        for (const vzStroke& stroke : vzTextStrokes(title->text, title->style))
            for (const PointT<double>& p : stroke) {
                // A text without a plane of its own is projected with default parameters, so both
                // kinds go through the same calculation.
                const projectPlaneParms plane = title->plane ? *title->plane : projectPlaneParms();
                const double x = plane.Project(title->at.x + p.x, title->at.y + p.y).x;
                ASSERT_TRUE(x > 0 && x < chart.UnitWidth()) << height << " " << x;
            }
    }
}

TEST_F(ArrayChart, LabelsFollowTheTitles) {
    vzArrayW chart;
    Fill(chart, Gaussian);
    chart.CmPlot(1, kvzPlotMesh, true);
    // Only the title changes between the two plots, not the data. The second plot must show the
    // new title and drop the texts recorded by the first.
    chart.SetZTitle("Hy");
    chart.CmPlot(1, kvzPlotAsConfigured, true);
    EXPECT_THAT(TextsOf(chart), AllOf(Contains("Hy"), Not(Contains("Ex (V/m)"))));
}

TEST_F(ArrayChart, EveryViewStandsPoorData) {
    // On the 4 by 3 grid x takes the values -3, -1, 1 and 3. NaN everywhere makes 12 values that
    // are not finite, and x > 2 holds for one column of 3. The factor 1e38 gives values up to
    // 3e38, whose span of 6e38 no longer fits a float; 1e-44 gives values below the smallest
    // normal float. An empty remark matches any text, so those cases only require that some text
    // is drawn.
    const std::pair<Formula, const char*> cases[] = {
        {[](double, double) { return 0; }, ""},
        {[](double, double) { return NAN; }, "not finite: 12 values"},
        {[](double x, double) { return x > 2 ? INFINITY : x; }, "not finite: 3 values"},
        {[](double x, double) { return 1e38 * x; }, ""},
        {[](double x, double) { return 1e-44 * x; }, ""}};
    for (const int type : kPlotTypes) {
        vzArrayW chart;
        // Half of both axes is negative, where a logarithm does not exist, so logarithmic axes
        // make the data poorer still.
        chart.Config().logX = chart.Config().logY = 1;
        for (const auto& [field, remark] : cases) {
            Fill(chart, field, 4, 3);
            chart.CmPlot(1, type, true);
            EXPECT_THAT(TextsOf(chart), Contains(StartsWith(remark))) << type;
            // The image is thrown away; what counts is that painting these values comes to an end
            // without failing.
            Painted(chart, 200, 150);
        }
        // Equal first and last indices leave a single point, from which neither a facet nor an
        // axis range can be made.
        chart.SetData(Sampled(Gaussian, 2, 2).Rows(), 1, 1, 1, 1);
        chart.SetXData(1, 1, "");
        chart.SetYData(1, 1, "");
        chart.CmPlot(1, type, true);
        EXPECT_THAT(TextsOf(chart), Contains("1 x 1 points are too few to draw")) << type;
    }
}

TEST_F(ArrayChart, NumbersOnAnEdgeSeenEndOnAreThinnedOut) {
    vzArrayW chart;
    Fill(chart, Gaussian);
    // The y numbers 101 to 105 can be told from the others by their first digits: x stays between
    // -3 and 3, and the field does not exceed 1.
    chart.SetYData(101, 105, "y");
    const auto numbersOfY = [&](float turn) {
        chart.ViewPoint3D(turn, -turn, 0);
        chart.CmPlot(0, kvzPlotMesh, true);
        return std::ranges::count_if(TextsOf(chart), [](const std::string& text) { return text.starts_with("10"); });
    };
    EXPECT_EQ(numbersOfY(0.5f), 5);
    // At a turn of 0.02 the y edge points almost straight at the viewer and its numbers would fall
    // on top of each other, so just one is kept.
    EXPECT_EQ(numbersOfY(0.02f), 1);
}

TEST_F(ArrayChart, SkipsSetTheSizeOfTheFacets) {
    vzArrayW chart;
    Fill(chart, Gaussian, 21, 21);
    // The 20 intervals in each direction give two facets of 10 in x and two of 9 in y, with 2
    // intervals left over. Each facet follows the grid points round its border: 2 * (10 + 9) = 38
    // points.
    chart.Config().skipX = 10;
    chart.Config().skipY = 9;
    chart.CmPlot(1, kvzPlotMesh, true);
    EXPECT_THAT(FacetsOf(chart), AllOf(SizeIs(4), Each(Field(&vzPrimData::Polygon::points, SizeIs(38)))));
    // Now a border would need 2 * (10 + 10) = 40 points, which is over the limit, and the plot
    // reports it.
    chart.Config().skipY = 10;
    chart.CmPlot(1, kvzPlotMesh, true);
    EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre("mesh square too large"));
}

TEST_F(ArrayChart, ASurfaceIsPaintedFromTheBackWithItsTopUpWhateverIsInverted) {
    // There is one angle in each quarter turn, so that each corner of the sheet is the farthest
    // once. Angles along an axis would put several facets at the same height, and max_element()
    // would then not return the last one.
    for (const float turn : {0.5f, 2.0f, 3.6f, 5.0f})
        for (int inverted = 0; inverted < 4; ++inverted) {
            vzArrayW chart;
            Fill(
                chart, [](double, double) { return 1; }, 5, 5);
            // The lowest bit of the counter inverts x and the next one z, so the four rounds cover
            // all combinations.
            chart.Config().invertX = inverted & 1;
            chart.Config().invertZ = inverted >> 1;
            chart.ViewPoint3D(0.5f, turn, 0);
            chart.CmPlot(1, kvzPlotMesh, true);

            const auto facets = FacetsOf(chart);
            const auto highest = [](const auto& facet) {
                return std::ranges::min(facet.points, {}, &PointT<int>::y).y;
            };
            // Picture y grows downwards, so the smallest y is the highest point. On a level sheet
            // seen from above that is the farthest facet, which must be painted first, and the
            // nearest last.
            EXPECT_EQ(std::ranges::min_element(facets, {}, highest), facets.begin());
            EXPECT_EQ(std::ranges::max_element(facets, {}, highest), facets.end() - 1);
            // Inverting one axis mirrors the surface and reverses the sense in which the corners
            // of a facet run round it; the visible side must keep the top colour all the same.
            EXPECT_EQ(facets[0].fill.ink.rgb, chart.Config().meshProp.topColour);
        }
}

TEST_F(ArrayChart, AnInvertedAxisTakesItsDataAlong) {
    vzArrayW chart;
    Fill(
        chart, [](double x, double y) { return x == 3 && y == 2; }, 5, 5);
    chart.Config().invertX = 1;
    chart.ViewPoint3D(0, 0, 0);
    chart.CmPlot(1, kvzPlotMesh, true);
    // Inverted, x = 3 lies at the left, and the value 1 is the top of the range from 0 to 1. The
    // only raised point must therefore fall exactly on this corner of the box.
    const PointT<int> summit(chart.Box3D().left, chart.Box3D().top);
    EXPECT_THAT(FacetsOf(chart), Contains(Field(&vzPrimData::Polygon::points, Contains(summit))));
}

TEST_F(ArrayChart, AVeryFineSurfaceLooksLikeACoarserOne) {
    vzArrayW coarse, fine;
    Fill(coarse, SecondMode, 300, 300);
    Fill(fine, SecondMode, 330, 330);
    fine.CmPlot(1, kvzPlotMesh, true);
    // Beyond the three walls no polygons are recorded, so a surface this fine is drawn in another
    // way. Without this the comparison below would prove nothing.
    ASSERT_THAT(FacetsOf(fine), IsEmpty());
    for (vzArrayW* chart : {&coarse, &fine}) chart->CmPlot(1, kvzPlotGouraud, true);
    ASSERT_THAT(FacetsOf(fine), IsEmpty());

    const wxImage a = Painted(coarse), b = Painted(fine);
    // Counts colour bytes, three to a pixel, that differ by more than 20 of 255. Less than one
    // percent may do so, which leaves room for the slightly different grids.
    int different = 0;
    for (int k = 0; k < 3 * a.GetWidth() * a.GetHeight(); ++k)
        different += std::abs(a.GetData()[k] - b.GetData()[k]) > 20;
    EXPECT_LT(different, 3 * a.GetWidth() * a.GetHeight() / 100);
}

TEST_F(ArrayChart, NothingShowsThroughTheSeamsOfADrawnSurface) {
    vzArrayW chart;
    Fill(chart, [](double, double) { return 1; });
    // White walls stand out from the surface, so any gap between neighbouring facets shows as a
    // jump in red.
    chart.Config().gorProp.wallColour = {255, 255, 255};
    chart.CmPlot(1, kvzPlotGouraud, true);
    const ScratchFolder folder;
    // The chart reaches this function through the untyped pointer, so DoExport() has to be given a
    // vzArrayW and nothing else.
    const auto paint = [](wxDC& dc, void* data, RectT<int>& rect, bool) {
        static_cast<vzArrayW*>(data)->SetupDC(&dc, rect, {0, 0, 1, 1});
        static_cast<vzArrayW*>(data)->DoPaint(&dc);
    };
    DoExport(paint, &chart, folder.File("surface.svg").c_str(), kExportVector, kColourModeColour, 0, 0, true);

    const wxSize size(800, 600);
    const wxImage shown =
        wxBitmapBundle::FromSVGFile(folder.File("surface.svg"), size).GetBitmap(size).ConvertToImage();
    std::vector<int> reds;
    // Takes 40 by 40 pixels round the centre of the picture, where the surface has one value and
    // hence one colour.
    for (int y = 280; y < 320; ++y)
        for (int x = 380; x < 420; ++x) reds.push_back(shown.GetRed(x, y));
    EXPECT_LT(std::ranges::max(reds) - std::ranges::min(reds), 8);
}

TEST_F(ArrayChart, PositiveValuesRiseFromTheirSlice) {
    vzArrayW chart;
    Fill(
        chart, [](double x, double y) { return x == 0 && y == 0 ? 7 : 0; }, 7, 5);
    vzSlicePlotProperties& slices = chart.Config().sliceProp;
    slices.theta = 90;
    slices.dispmt = 1;
    slices.doRows = true;
    chart.CmPlot(1, kvzPlotSlices, true);
    const auto lines = LinesIn(chart, slices.penColour);
    ASSERT_EQ(lines.size(), 5u);
    // Row 2 is the middle one, at y = 0, and its topmost point has the smallest picture y. An
    // angle of 90 moves the peak straight up by the displacement of 1, so it appears at x = 0, y =
    // 1.
    const auto [x, y] = ValueAt(chart, std::ranges::min(lines[2].points, {}, &PointT<int>::y));
    EXPECT_NEAR(x, 0, 0.01);
    EXPECT_NEAR(y, 1, 0.01);
}

TEST_F(ArrayChart, OpensACrossSection) {
    auto* window = new vzArray(nullptr, "map");
    Fill(
        *window, [](double x, double y) { return x + 10 * y; }, 7, 5);
    const MessageBoxes boxes;
    // The position 5 lies outside the x range of -3 to 3, so a message appears instead of a plot.
    window->CmPlotSection(5, 1, false);
    EXPECT_THAT(boxes.texts, ElementsAre("Position out of range"));

    window->CmPlotSection(1.2, 1, false);
    auto& section = dynamic_cast<vzChart&>(*vzGetChildPlot(window));
    // The title keeps the position asked for, while the values come from the nearest column, x =
    // 1: 1 + 10 * y for y from -2 to 2 gives -19 to 21.
    EXPECT_EQ(section.GetTitle(), "vertical cross-section plot: x = 1.2  ");
    EXPECT_THAT(section.YValues(1), ElementsAre(-19, -9, 1, 11, 21));
}

TEST_F(ArrayChart, ContoursLieOnAMapThatKeepsItsProportions) {
    auto* window = new vzArray(nullptr, "Index", nullptr, 500, 400);
    Fill(*window, Gaussian);
    window->SetTrueToScale(true);
    ASSERT_TRUE(ShowAndActivate(*window));

    window->CmPlot(1, kvzPlotColourMap, true);
    // Keeps a copy, because the next plot sets the rectangle anew. If the contours were laid out
    // with proportions of their own, they would be shifted against the map.
    const RectT<int> map = window->PlotRect();
    window->CmPlot(1, kvzPlotMapAndContours, true);
    EXPECT_EQ(window->PlotRect(), map);
}

TEST_F(ArrayChart, ShowsEveryViewInItsWindow) {
    for (const wxSize size : {wxSize(500, 400), wxSize(1000, 780)}) {
        auto* window = new vzArray(nullptr, "Mode Profile", nullptr, size.x, size.y);
        const bool large = size.x > 500;
        Fill(*window, large ? SecondMode : Gaussian, 41, 31);
        vzArrayCfg& cfg = window->Config();
        cfg.conProp.contourLabels = large;
        cfg.conProp.contourlabelspace = 10;
        if (large) cfg.colMapProp.fillSchemeIdx = 11;
        ASSERT_TRUE(ShowAndActivate(*window));
        EXPECT_NE(window->GetMenuBar()->FindItem(kvzCmEditViewpoint), nullptr);

        // Checks only that both axis titles are there; the rest is left to the screenshots. The
        // name carries type and size, so that no picture overwrites another.
        const auto show = [&](int type, const std::string& name) {
            window->CmPlot(1, type, true);
            EXPECT_THAT(TextsOf(*window), IsSupersetOf({"x axis/\\mm", "y axis/\\mm"}));
            KeepScreenshot(*window, "array-" + name + (large ? "-large" : "-small"));
        };
        for (const int type : kPlotTypes) show(type, std::to_string(type));
        // The plot as configured takes its kind from these fields and not from a type passed to
        // CmPlot().
        cfg.type3d = kvzMeshView;
        cfg.contourPosition = kvzLayerOnTop;
        window->ViewPoint3D(0.35f, large ? 2.3f : -1.0f, 0);
        show(kvzPlotAsConfigured, "layers");
    }
}

TEST_F(VectorChart, ArrowsStandOnTheirPointsInASquareLattice) {
    vzVectorW chart;
    Fill(
        chart, [](double x, double) { return x; }, [](double, double) { return 4; }, 7, 17);
    chart.Properties().usePenScheme = false;
    chart.CmPlot();

    const auto lines = LinesIn(chart, chart.Properties().penColour);
    // Each arrow is recorded as two lines, the shaft and then the head, which is why the loop goes
    // on in steps of two. The denser points in y are thinned out to match the spacing in x.
    ASSERT_EQ(lines.size(), 2u * 5 * 4);
    for (std::size_t k = 0; k < lines.size(); k += 2) {
        const auto start = ValueAt(chart, lines[k].points[0]), tip = ValueAt(chart, lines[k].points[1]);
        const double x = (start.x + tip.x) / 2;
        EXPECT_NEAR(x, std::round(x), 0.01);
        // The longest vector is (3, 4) with length 5, and it is drawn one grid step long. All
        // others shrink by the same factor: at x = 2 the arrow covers 0.4 in x and 0.8 in y, with
        // its middle on the grid point.
        EXPECT_NEAR(tip.x - start.x, x / 5, 0.01);
        EXPECT_NEAR(tip.y - start.y, 4. / 5, 0.01);
    }

    // Neither a field of zeros nor one of NaN has a longest vector to scale by, so no arrows may
    // appear. The multiplication turns the float NAN into a double, since the list needs a single
    // type.
    for (const double value : {0., 1. * NAN}) {
        Fill(
            chart, [&](double, double) { return value; }, [](double, double) { return 0; }, 7, 17);
        chart.CmPlot();
        EXPECT_THAT(LinesIn(chart, chart.Properties().penColour), IsEmpty());
    }
}

TEST_F(VectorChart, ShowsAFineFieldAndOpensAComponent) {
    const auto envelope = [](double x, double y) { return std::exp(-(x * x + y * y) / 2); };
    auto* window = new vzVector(nullptr, "Vector Plot", 700, 540);
    Fill(
        *window, [&](double x, double y) { return -y * envelope(x, y); },
        [&](double x, double y) { return x * envelope(x, y); }, 201, 201);
    window->SetGraphTitle("TE01, transverse E");
    ASSERT_TRUE(ShowAndActivate(*window));
    for (const bool withMap : {true, false}) {
        window->Properties().hasColourMap = withMap;
        window->CmPlot();
        KeepScreenshot(*window, withMap ? "vector-map" : "vector-plain");
    }
    // The last round was plotted without the map. The 201 by 201 points would give over 40000
    // arrows, so the limit shows that they are thinned out.
    EXPECT_LT(Recorded<vzPrimData::Lines>(*window).size(), 3000u);

    EXPECT_TRUE(window->GetCanvas()->RouteCommand(kvzCmVerticalComponent));
    auto& component = dynamic_cast<vzArray&>(*vzGetChildPlot(window));
    EXPECT_EQ(component.GetTitle(), "Vertical Component");
    // The component must hold the full data, not the thinned points at which arrows are drawn.
    EXPECT_TRUE(std::ranges::equal(component.ZData().Values(), window->VData().Values()));
}

}  // namespace
