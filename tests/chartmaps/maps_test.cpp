// Colour maps, contours and the 3D box of the chart engine.

#include <random>

#include "fields.h"
#include "ui/charts/maps/contourtracer.h"

namespace {

using namespace testing;
using MapEngine = ChartTest;

// Row 0 and the leading 9s lie outside the index range and must not affect the scale. From -4 to 4
// in 8 levels each is 1 wide: -1 gives 3, 2.5 gives 6, and the maximum is held at 7, where NaN
// goes too.
TEST_F(MapEngine, CellsGetTheLevelOfTheirValue) {
    float first[] = {9, -4, -1, 0}, second[] = {9, 2.5f, 4, NAN};
    float* z[] = {nullptr, first, second};
    vzPlotraneW chart;
    OpenBareGraph(chart);
    chart.SetMapscheme(8, -1);
    chart.ColourMap(z, nullptr, nullptr, 1, 2, 1, 3, 8, true);
    // Without a cell for each point, four points make one cell; its level 4 fits their mean, (-4 -
    // 1 + 2.5 + 4) / 4 = 0.375.
    chart.ColourMap(z, nullptr, nullptr, 1, 2, 1, 2, 8, false);
    chart.ZAxis3D(0, 4, 0, "", kvzAxisHidden, -1);
    chart.SetMapscheme(8, 1);
    chart.ColourMap(z, nullptr, nullptr, 1, 2, 1, 3, 4, true);
    chart.ColourMap(z, nullptr, nullptr, 1, 2, 1, 3, 100000, true);

    const auto maps = Recorded<vzPrimData::Cells>(chart);
    ASSERT_EQ(maps.size(), 4u);
    EXPECT_THAT(maps[0].image->levels, ElementsAre(0, 3, 4, 6, 7, 7));
    // Three points over 6000 units are 3000 apart, and cells meet halfway between them, so the
    // outer cells are half as high.
    EXPECT_THAT(maps[0].image->yEdges, ElementsAre(6000, 4500, 1500, 0));
    EXPECT_EQ(maps[0].image->colours.back(), vzColour(255, 255, 255));
    EXPECT_THAT(maps[1].image->levels, ElementsAre(4));
    // With a second scheme the negative values get levels of their own after the four positive
    // ones: -1 gives 4 + 1 = 5, and -4 is held at 7.
    EXPECT_THAT(maps[2].image->levels, ElementsAre(7, 5, 0, 2, 3, 3));
    EXPECT_EQ(maps[2].image->colours[5], vzGetMapScheme(1).GetColour(0.5f));
    EXPECT_EQ(maps[3].image->colours.size(), 512u);
}

TEST_F(MapEngine, MapsNeedAnOpenGraphWithAxes) {
    vzFloatGrid z = Sampled(Gaussian, 3, 3);
    vzPlotraneW chart;
    // Each call lacks one thing, first the open graph and then the y axis, and must end with a
    // single message.
    chart.ColourMap(z.Rows(), nullptr, nullptr, 0, 2, 0, 2, 8, false);
    chart.OpenGraph(0);
    chart.SetXAxis(0, 1, 0, "", 0, -1);
    chart.Contour(z.Rows(), nullptr, nullptr, 0, 2, 0, 2, 0);
    EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre("must call opengraph() before Plotrane::ColourMap",
                                                  "y-axis not defined in call to Plotrane::Contour"));
}

TEST_F(MapEngine, ContourLevelsAreRoundAndBounded) {
    // Levels at the limits themselves are left out. An interval of 0 lets the function choose.
    EXPECT_THAT(vzChooseContourLevels({-1, 1, 0, 1}, 0.5).values, ElementsAre(-0.5, 0, 0.5));
    EXPECT_DOUBLE_EQ(vzChooseContourLevels({0, 10, 5, 5}, 0).interval, 1);
    // Too fine an interval is doubled until at most 400 levels remain: 0.001 * 32 = 0.032 gives
    // about 312 over a range of 10, while 0.016 would give 625. Doubling halves the count, so it
    // ends above 200.
    EXPECT_DOUBLE_EQ(vzChooseContourLevels({0, 10, 5, 5}, 0.001).interval, 0.032);
    EXPECT_THAT(vzChooseContourLevels({0, 0.9, 0, 1}, 1e-9).values, SizeIs(AllOf(Ge(200u), Le(400u))));
    EXPECT_THAT(vzChooseContourLevels({0, 1, 0, 1e-6}, -10).values, SizeIs(Le(400u)));
    EXPECT_THAT(vzChooseContourLevels({2, 2, 2, 0}, 0).values, IsEmpty());
}

TEST_F(MapEngine, EveryCrossedEdgeOfANoisyFieldLiesOnOneContour) {
    constexpr int kSide = 30;
    std::mt19937 random;
    // The half keeps every value off 0, so no contour runs through a grid point and each edge is
    // either crossed once or not at all. The default seed gives the same field in each run.
    vzFloatGrid z = Sampled([&](double, double) { return random() % 1000 - 499.5; }, kSide, kSide);
    std::size_t crossed = 0;
    for (int i = 0; i < kSide; ++i)
        for (int j = 1; j < kSide; ++j)
            crossed += ((z[i][j] > 0) != (z[i][j - 1] > 0)) + ((z[j][i] > 0) != (z[j - 1][i] > 0));

    vzContourTracer tracer({z.Rows(), 0, 0, kSide, kSide});
    // Exact comparison works because points on the border have a whole grid coordinate, 0 or 29.
    const auto onBorder = [](PointT<double> p) { return std::min(p.x, p.y) == 0 || std::max(p.x, p.y) == kSide - 1; };
    for (const bool upper : {true, false}) {
        std::size_t points = 0;
        for (const auto& line : tracer.Trace(0, upper)) {
            const bool closed = line.front() == line.back();
            EXPECT_TRUE(closed || (onBorder(line.front()) && onBorder(line.back())));
            // A closed line repeats its first point at the end, which must not count twice. The
            // total has to be the same for both values of upper.
            points += line.size() - closed;
        }
        EXPECT_EQ(points, crossed);
    }
}

TEST_F(MapEngine, ContoursKeepTheirValueAtTheEdgeOfThePlotAndBesideGaps) {
    vzArrayW chart;
    // A cone, so each contour is a circle whose radius is its value, with a hole of NaN around (1,
    // 0).
    Fill(chart, [](double x, double y) { return std::hypot(x - 1, y) < 0.2 ? NAN : std::hypot(x, y); });
    vzArrayCfg& cfg = chart.Config();
    strcpy(cfg.yMax, "0.6");
    strcpy(cfg.zMax, "1.3");
    cfg.conProp.interval = 0.25f;
    cfg.conProp.contourLabels = true;
    cfg.conProp.contourlabelspace = 5;
    chart.CmPlot(1, kvzPlotContours, true);

    const auto lines = LinesIn(chart, cfg.conProp.penColour);
    // Below the limit of 1.3 there are levels at 0.25, 0.5, 0.75, 1 and 1.25; the hole may split a
    // circle into more lines.
    EXPECT_GE(lines.size(), 5u);
    for (const auto& line : lines)
        for (const auto& point : line.points) {
            const auto [x, y] = ValueAt(chart, point);
            // The remainder is the signed distance to the nearest multiple of 0.25, whichever
            // level the line belongs to.
            EXPECT_NEAR(std::remainder(std::hypot(x, y), 0.25), 0, 0.01);
            EXPECT_LT(y, 0.601);
        }
    EXPECT_THAT(TextsOf(chart), AllOf(Contains("1.25"), Contains(StartsWith("not finite: "))));
}

TEST_F(MapEngine, AFaceShowsItsPointsWhereTheBoxHasThem) {
    vzPlotraneW chart;
    chart.ViewPoint3D(0.4f, -2.2f, 0.3f);
    chart.OpenGraph(kvzLayoutBox3D);
    const auto [left, right, bottom, top, nearZ, farZ] = chart.Box3D();
    // Indexed by face, so the entries must keep the order of the face constants. Each is the
    // corner of the box where the top right of that face's plot must appear.
    const vzPoint3D topRightOfFace[] = {{1. * right, 1. * bottom, 1. * farZ}, {1. * right, 1. * top, 1. * farZ},
                                        {1. * left, 1. * top, 1. * farZ},     {1. * right, 1. * top, 1. * farZ},
                                        {1. * right, 1. * top, 1. * nearZ},   {1. * right, 1. * top, 1. * farZ}};
    for (int face = kvzBottomFace; face <= kvzFarFace; ++face) {
        chart.SetProjectPlane(0, 0, 0, face);
        const auto shown = chart.GetProjectPlaneRef().Project(chart.PlotRect().right, chart.PlotRect().top);
        const vzPoint3D expected = vzProjection(chart).Project(topRightOfFace[face]);
        EXPECT_NEAR(shown.x, expected[kvzX], 0.01) << face;
        EXPECT_NEAR(shown.y, expected[kvzY], 0.01) << face;
    }
    chart.DeselectProjectPlane();
    // Without a plane the plot rectangle is the front of the box again; note that Box3D lists its
    // sides in another order.
    EXPECT_EQ(chart.PlotRect(), RectT<int>(left, top, right, bottom));
}

TEST_F(MapEngine, AxesOfTheBoxScaleWhatIsDrawnInIt) {
    vzPlotraneW chart;
    chart.ViewPoint3D(0, 0, 0);
    chart.XAxis3D(-1, 1, 0.5f, "across", kvzAxisThroughZero, 0);
    // Nothing is drawn until the third axis is known, because the scales of the box depend on all
    // three.
    EXPECT_THAT(TextsOf(chart), IsEmpty());
    chart.YAxis3D(1, 100, 0, "up", kvzAxisLog | kvzAxisGrid, 0);
    chart.ZAxis3D(0, 1, 0, "deep", 0, 0);
    EXPECT_THAT(TextsOf(chart), IsSupersetOf({"across", "-0.5", "up", "100", "deep"}));

    // Seen straight on, x = 0 is the middle of -1 to 1, and 10 is the middle of 1 to 100 on a
    // logarithmic axis. The end point is held to the box: 5 goes to the right side, and 0, which
    // has no logarithm, to the bottom.
    chart.MoveDraw3D(0, 10, 0, 0, kvzMovePen, true);
    chart.MoveDraw3D(5, 0, 0, 0, kvzDrawLine, true);
    EXPECT_THAT(Recorded<vzPrimData::Lines>(chart).back().points,
                ElementsAre(PointT(4000, 3000), PointT(chart.Box3D().right, chart.Box3D().bottom)));
}

}  // namespace
