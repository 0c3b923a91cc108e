/*
 * Plots small data sets and checks the result at three levels: the scales an axis ends up with,
 * the primitives recorded while drawing, and the pixels of a painted image. Charts come from
 * ChartOf or are filled through SetXData and SetYData. Plot or Redraw must run before scales,
 * recorded primitives or point conversions are read, because changes to an axis show only after
 * it. Data sets and axes count from 1, and ToChartWicPt and ToChartUserPt convert between values
 * and chart points for one data set.
 */
#include <numbers>

#include "curves.h"

using testing::Contains;
using testing::ElementsAre;
using testing::Pair;

namespace {

using LinePlot = ChartTest;
constexpr int kRed = 4;
constexpr double kInfinity = std::numeric_limits<double>::infinity();

std::pair<double, double> RangeOf(const vzChartAxis& axis) {
    return {axis.min, axis.max};
}

/// Plots the chart with data set 1 in red on a hidden axis, and gives the pieces of its curve in its own values.
std::vector<std::vector<PointT<double>>> PlotCurve(vzChartW& chart) {
    // The colour is what tells the curve from other recorded lines, so anything else drawn as
    // lines with this palette index would be counted as a piece. Hiding the axis keeps its own
    // lines out.
    chart.YAxis(1).colour = kRed;
    chart.ShowAxis(1, 0);
    // The points are converted back with the scales in force after this redraw, so it has to come
    // before the loop.
    chart.Redraw();
    std::vector<std::vector<PointT<double>>> pieces;
    for (const auto& lines : Recorded<vzPrimData::Lines>(chart)) {
        if (lines.pen.ink.paletteIndex != kRed) continue;
        pieces.emplace_back();
        for (const auto& point : lines.points) pieces.back().push_back(chart.ToChartUserPt(point, 1));
    }
    return pieces;
}

// The tolerance is absolute, which suits the values of about 0 to 10 used here but not very large
// or very small scales.
MATCHER_P2(IsAt, x, y, "") {
    *result_listener << "is at " << arg.x << ", " << arg.y;
    return std::abs(arg.x - x) < 0.01 && std::abs(arg.y - y) < 0.01;
}

// The index range 1 to 3 leaves out both 99s, so an index that is off by one shows up in the
// values or in the scale.
TEST_F(LinePlot, CopiesExactlyItsIndexRangeUpToTheLimits) {
    const float x[] = {99, 1, 2, 3, 99};
    const std::complex<double> z[5];
    vzChartW chart(1, 3);
    for (int i = 0; i < 3; ++i) chart.SetXData(x, "a title that is longer than a labéls");
    // A complex set counts as one data set, and the third call adds none, so the count stays at 2.
    // Real sets are then taken until there are 128 in all.
    for (int i = 0; i < 3; ++i) chart.SetYData(z, "complex");
    EXPECT_EQ(chart.YSetCount(), 2);
    for (int i = 0; i < 200; ++i) chart.SetYData(x, nullptr);

    EXPECT_EQ(chart.XSetCount(), 2);
    EXPECT_EQ(chart.YSetCount(), 128);
    EXPECT_EQ(Numbers(chart.XValues(2).begin(), chart.XValues(2).end()), Numbers({1, 2, 3}));
    // The label keeps 33 bytes and ends before the é, which takes two bytes in UTF-8 and must not
    // be cut in half.
    EXPECT_STREQ(chart.XAxis(1).label, "a title that is longer than a lab");
    chart.AXUnalloc();
    chart.Plot();
    EXPECT_EQ(RangeOf(chart.YAxis(128)), std::pair(1.0, 3.0));
}

TEST_F(LinePlot, AScaleSpansAllItsDataSetsEvenHiddenOnes) {
    const auto chart = ChartOf({2e24, 3e24}, {{1, 2}, {-5, 0}, {10, 20}});
    // Set 2 shares the scale of set 1, so the range joins -5 to 0 with 1 to 2 and gives -5 to 2,
    // although set 1 is hidden. Set 3 keeps its own 10 to 20.
    chart->YAxis(2).matchScale = 1;
    chart->YAxis(1).included = 0;
    chart->Plot();
    EXPECT_THAT(RangeOf(chart->XAxis(1)), Pair(2e24, 3e24));
    EXPECT_THAT(RangeOf(chart->YAxis(2)), Pair(-5, 2));
    EXPECT_THAT(RangeOf(chart->YAxis(3)), Pair(10, 20));

    chart->SetOneYScale(true);
    // With one scale for all, the data run from -5 to 20. The lower limit typed on axis 1 replaces
    // the -5 for every set, so axis 3 reads 0 to 20.
    chart->YAxis(1).SetLimits("0", "");
    chart->Redraw();
    EXPECT_THAT(RangeOf(chart->YAxis(3)), Pair(0, 20));
    EXPECT_EQ(chart->ToChartWicPt({2e24, 0}, 3), PointT<int>(chart->PlotRect().left, chart->PlotRect().bottom));
    EXPECT_EQ(std::ranges::count(TextsOf(*chart), "y1"), 1);
    // There are three sets, so number 4 is out of range and gives a default point.
    EXPECT_EQ(chart->ToChartWicPt({1, 1}, 4), PointT<int>());
}

TEST_F(LinePlot, AKeyNamesTheCurvesThatNoAxisNamesAndKeepsClearOfThem) {
    const Numbers x = Evenly(0, 1, 50);
    const auto rising = [&](double top) { return Sampled(x, [top](double each) { return top * each; }); };
    const auto two = ChartOf(x, {rising(10), rising(4)});
    two->Plot();
    EXPECT_EQ(std::ranges::count(TextsOf(*two), "y2"), 1);  // on its axis only

    // On a common scale no axis belongs to y2 alone, so its name moves to the key, in the colour
    // of its curve.
    two->SetOneYScale(true);
    two->Redraw();
    const auto texts = Recorded<vzPrimData::Text>(*two);
    const auto entry = std::ranges::find(texts, "y2", &vzPrimData::Text::text);
    ASSERT_NE(entry, texts.end());
    EXPECT_EQ(entry->pen.ink.paletteIndex, two->YAxis(2).colour);
    // Both curves rise from the lower left to the upper right, which leaves the upper left quarter
    // free. Chart y grows downwards, so a smaller y is higher up.
    EXPECT_LT(entry->at.x, two->PlotRect().getCentre().x);
    EXPECT_LT(entry->at.y, two->PlotRect().getCentre().y);

    // The third curve gets no axis of its own, so the key must also give its range: 0.002 * x * x
    // runs from 0 to 0.002 for x from 0 to 1.
    const auto three = ChartOf(x, {rising(10), rising(4), Sampled(x, [](double each) { return 0.002 * each * each; })});
    three->YAxis(2).lineStyle = vzChartAxis::kDotted;
    three->Plot();
    EXPECT_THAT(TextsOf(*three), Contains("y3  (0 to 0.002)"));
}

TEST_F(LinePlot, LongTitlesStayWithinTheAxes) {
    const Numbers x = Evenly(0, 1, 50);
    const std::string longTitle(200, 'm');
    vzChartW chart(0, 49);
    chart.SetXData(x.data(), "x");
    for (const char* title : {"short", longTitle.c_str()}) chart.SetYData(x.data(), title);
    chart.SetOneYScale(true);
    chart.Plot();
    const auto texts = Recorded<vzPrimData::Text>(chart);
    // Finding the entry by its full text shows that the title is not shortened. Its width in the
    // recorded style must then still fit before the right edge.
    const auto entry = std::ranges::find(texts, longTitle, &vzPrimData::Text::text);
    ASSERT_NE(entry, texts.end());
    EXPECT_LE(entry->at.x + vzTextWidth(entry->text, entry->style), chart.PlotRect().right);
}

TEST_F(LinePlot, ALogarithmicAxisShowsMagnitudesAndIgnoresZeros) {
    const auto chart = ChartOf({1, 2, 3, 4}, {{0, -1e-3, 1, 10}});
    chart->YAxis(1).logarithmic = 1;
    chart->Plot();
    // The zero is skipped and -1e-3 counts as 1e-3, so the magnitudes run from 1e-3 to 10. The
    // middle of a logarithmic axis is the geometric mean, sqrt(1e-3 * 10) = 0.1.
    EXPECT_THAT(RangeOf(chart->YAxis(1)), Pair(1e-3, 10));
    EXPECT_NEAR(chart->ToChartUserPt(chart->PlotRect().getCentre(), 1).y, 0.1, 1e-3);
}

TEST_F(LinePlot, AnImpossibleLogarithmicAxisIsReportedAndDrawnLinear) {
    // The x data start at 0 and the y limit typed below is -1, so neither axis can be logarithmic.
    // Drawn linear, x runs from 0 to 2 and y from -1 to 3, which puts (1, 1) in the centre.
    const auto chart = ChartOf({0, 1, 2}, {{-1, 1, 3}});
    chart->XAxis(1).logarithmic = chart->YAxis(1).logarithmic = 1;
    chart->YAxis(1).SetLimits("-1", "");
    chart->Plot();
    EXPECT_THAT(vzTakeQueuedErrors(),
                ElementsAre("logarithmic x axis scale <= zero", "logarithmic y axis scale <= zero"));
    // The complaints wait in the queue and do not raise the error flag, so the plot goes on.
    EXPECT_FALSE(vzErrorFlag());
    EXPECT_THAT(chart->ToChartUserPt(chart->PlotRect().getCentre(), 1), IsAt(1, 1));

    // The wish for a logarithmic axis outlives the fallback. From 0.5 to 2 the centre is sqrt(0.5
    // * 2) = 1, where a linear axis would give 1.25.
    chart->XAxis(1).SetLimits("0.5", "");
    chart->YAxis(1).SetLimits("", "");
    chart->Redraw();
    EXPECT_NEAR(chart->ToChartUserPt(chart->PlotRect().getCentre(), 1).x, 1, 1e-3);
}

TEST_F(LinePlot, PoorDataStillGivesAChartThatSaysWhatItShows) {
    // A run of two or more finite points makes a piece and a point alone makes a dot. In "gaps"
    // the third and fifth points are not finite, so 1-2 and 6-7 are pieces and 4 is a dot. The
    // span of "huge" is 2e308, more than a double can hold.
    const struct {
        const char* name;
        Numbers x, y;
        std::size_t pieces, dots;
    } cases[] = {{"no points", {}, {}, 0, 0},
                 {"nothing finite", {1, 2}, {NAN, kInfinity}, 0, 0},
                 {"one point", {1}, {5}, 0, 1},
                 {"equal values", {1, 2, 3}, {5, 5, 5}, 1, 0},
                 {"zeros", {0, 0}, {0, 0}, 1, 0},
                 {"gaps", {1, 2, 3, 4, NAN, 6, 7}, {1, 2, NAN, 4, 5, 6, 7}, 2, 1},
                 {"huge", {0, 1}, {-1e308, 1e308}, 1, 0},
                 {"tiny", {0, 1}, {0, 1e-310}, 1, 0}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        const auto chart = ChartOf(each.x, {each.y});
        EXPECT_EQ(PlotCurve(*chart).size(), each.pieces);
        EXPECT_EQ(Recorded<vzPrimData::Dot>(*chart).size(), each.dots);
        EXPECT_EQ(std::ranges::count(TextsOf(*chart), "no data to show"), each.pieces + each.dots == 0);
        // Nothing is compared here: selecting, zooming and painting only have to get through with
        // scales as poor as these.
        chart->SelectDataset(1);
        chart->ZoomIn({2000, 2000}, {3000, 3000});
        Painted(*chart);
    }
}

TEST_F(LinePlot, ACurveThatLeavesThePlotKeepsItsSlopeAndLosesItsMarkers) {
    // The first segment has slope 6 / 12, so it enters the plot at (0, 0). The second has slope 4
    // and reaches the upper limit 5 at x = 3. What lies above is drawn along that limit up to x =
    // 10.
    const auto chart = ChartOf({-10, 2, 4, 30}, {{-5, 1, 9, 9}});
    chart->XAxis(1).SetLimits("0", "10");
    chart->YAxis(1).SetLimits("-1", "5");
    chart->YAxis(1).plotStyle = vzChartAxis::kLine | vzChartAxis::kMarkers;
    std::vector<PointT<double>> curve = PlotCurve(*chart).at(0);
    // Cutting at the limits may yield the same point twice in a row, which is of no interest here.
    curve.erase(std::unique(curve.begin(), curve.end()), curve.end());
    EXPECT_THAT(curve, ElementsAre(IsAt(0, 0), IsAt(2, 1), IsAt(3, 5), IsAt(4, 5), IsAt(10, 5)));
    // Only (2, 1) lies within both limits, so it alone keeps its marker.
    EXPECT_EQ(Recorded<vzPrimData::Markers>(*chart).at(0).points.size(), 1u);
}

TEST_F(LinePlot, OneSampleAmongAMillionShowsAtEverySize) {
    const Numbers x = Evenly(0, 1, 1'000'000);
    Numbers y = Sampled(x, [](double t) { return 0.1 * std::sin(1e5 * t); });
    // There are far more samples than columns of pixels, so a plot that skipped samples would lose
    // this one.
    y[333'337] = 1;
    const auto chart = ChartOf(x, {y});
    chart->YAxis(1).SetLimits("-0.2", "1.2");
    // Called for its effect only: it sets the colour, hides the axis and redraws with the new
    // limits.
    PlotCurve(*chart);

    const PointT<int> tip = chart->ToChartWicPt({x[333'337], 1}, 1);
    for (const wxSize size : {wxSize(160, 120), wxSize(503, 377), wxSize(1500, 900)}) {
        const wxImage image = Painted(*chart, size.x, size.y, true);
        int leastGreen = 255;
        // Chart points are scaled from 8000 by 6000 to the size of the image. Rounding may shift
        // the line by a column, so three are searched, one row below the tip. Red ink has little
        // green.
        for (const int dx : {-1, 0, 1})
            leastGreen =
                std::min<int>(leastGreen, image.GetGreen(tip.x * size.x / 8000 + dx, tip.y * size.y / 6000 + 1));
        EXPECT_LT(leastGreen, 90) << size.x;
    }
}

TEST_F(LinePlot, APhaseThatWrapsLeavesThroughOneEdgeAndReturnsThroughTheOther) {
    const double x[] = {0, 2};
    // From 0.9 pi the short way to -0.9 pi leads up through pi, which is reached halfway, at x =
    // 1. Piece 0 is the magnitude, 1 to 2, and pieces 1 and 2 are the phase before and after the
    // wrap.
    const std::complex<double> z[] = {std::polar(1.0, 0.9 * std::numbers::pi),
                                      std::polar(2.0, -0.9 * std::numbers::pi)};
    vzChartW chart(0, 1);
    chart.SetXData(x, "x");
    chart.SetYData(z, "z");
    chart.SetYData(x, "real, beside it");
    const auto pieces = PlotCurve(chart);

    ASSERT_EQ(pieces.size(), 3u);
    EXPECT_THAT(pieces[0], ElementsAre(IsAt(0, 1), IsAt(2, 2)));
    EXPECT_NEAR(pieces[1].back().x, 1, 0.01);
    EXPECT_NEAR(pieces[2].front().x, 1, 0.01);
    // PlotCurve gives the phase in units of the magnitude's scale, so only its direction and its
    // place in the plot are checked.
    EXPECT_GT(pieces[1].back().y, pieces[1].front().y);
    EXPECT_NEAR(chart.ToChartWicPt(pieces[2].front(), 1).y, chart.PlotRect().bottom, 1);
    EXPECT_THAT(RangeOf(chart.YAxis(2)), Pair(0, 2));
}

TEST_F(LinePlot, ABandSpansTheDataAndNamesItsLimits) {
    const auto chart = ChartOf({100, 200}, {{1, 3}});
    chart->YAxis(1).plotStyle = vzChartAxis::kBand | vzChartAxis::kLimits;
    chart->YAxis(1).SetLimits("0", "4");
    chart->Plot();
    // The band is the last rectangle recorded. It reaches from the top left (100, 3) to the bottom
    // right (200, 1), so it follows the data and not the axis limits 0 and 4.
    const vzPrimData::Rectangle band = Recorded<vzPrimData::Rectangle>(*chart).back();
    EXPECT_EQ(band.from, chart->ToChartWicPt({100, 3}, 1));
    EXPECT_EQ(band.to, chart->ToChartWicPt({200, 1}, 1));
    EXPECT_THAT(TextsOf(*chart), Contains("1.000000 - 3.000000"));
}

TEST_F(LinePlot, AClickNearACurveSelectsItOnTheXSetInUse) {
    const auto chart = ChartOf({0, 1}, {{0, 1}, {1, 0}});
    const double reversed[] = {20, 10};
    chart->SetXData(reversed, "other");
    chart->SetCurrentXSet(2);
    chart->Plot();
    // On the second x set curve 1 runs from (20, 0) to (10, 1), so it passes (18, 0.2), while
    // curve 2 is at 0.8 there.
    const PointT<int> on = chart->ToChartWicPt({18, 0.2}, 1);
    // A click 120 chart points above the curve still finds it, and one 130 above finds nothing,
    // which is 0.
    EXPECT_EQ(chart->LocateDataset({on.x, on.y - 120}), 1);
    EXPECT_EQ(chart->LocateDataset({on.x, on.y - 130}), 0);

    const auto onScreen = [&] { return Painted(*chart, 800, 600, true); };
    // Both pictures are taken before anything is selected. The selection may change the one for
    // the screen but not the one for the page.
    const wxImage plain = onScreen(), page = Painted(*chart);
    chart->OnLeftDown(on);
    EXPECT_EQ(chart->getDatasetIdx(), 1);
    EXPECT_FALSE(SamePicture(onScreen(), plain));
    EXPECT_TRUE(SamePicture(Painted(*chart), page));
    chart->DoCommand(kvzCmHideDataset);
    EXPECT_EQ(chart->LocateDataset(on), 0);

    chart->Unalloc();
    EXPECT_EQ(chart->getDatasetIdx(), 0);
    Painted(*chart);
}

}  // namespace
