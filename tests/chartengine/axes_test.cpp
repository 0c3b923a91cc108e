/*
 * Checks how axis limits become ticks, numbers and scales. Some tests call vzMakeTicks directly;
 * the others set axes or auto-plot on a chart and compare the recorded texts and lines with
 * CalcIX, CalcIY and PlotRect. The fixture resets the global settings before a test and fails it
 * if errors remain queued, so expected errors must be taken from the queue.
 */
#include "chartfixture.h"

using testing::Contains;
using testing::ElementsAre;

namespace {

using ChartAxes = ChartTest;

// Joins the numbers, with a space after each, and puts the common offset last. Ticks without a
// number are skipped, and a result that ends in a space has no offset.
std::string NumbersOf(const vzAxisTicks& axis) {
    std::string numbers;
    for (const vzTick& tick : axis.ticks)
        if (!tick.number.empty()) numbers += tick.number + " ";
    return numbers + axis.offset;
}

TEST_F(ChartAxes, NumbersAreShortAndDistinct) {
    const struct {
        double from, to, step;
        bool logarithmic;
        const char* numbers;
    } cases[] = {
        {0.5, 1.5, 0.5, false, "0.5 1.0 1.5 "},
        {10, 0, -5, false, "0 2 4 6 8 10 "},
        {-0.3, 0.3, 0.3, false, "-0.3 0.0 0.3 "},
        {0, 0.5, 0.25, false, "0.00 0.25 0.50 "},
        {193100, 193200, 50, false, "193100 193150 193200 "},
        {1.55, 1.55002, 1e-5, false, "1.55000 1.55001 1.55002 "},
        {1.55, 1.55000002, 1e-8, false, "0 1e-08 2e-08 +1.55"},
        {1.5e18, 1.6e18, 5e16, false, "1.50e+18 1.55e+18 1.60e+18 "},
        {1, 1000, 1, true, "1 1000 "},
        {1e-5, 1e-2, 5, true, "1e-05 1e-04 0.001 0.01 "},
        {2, 4, 1, true, "2 3 4 "},
    };
    // Limits of 10 and 0 with step -5 come out ascending in steps of 2, so a negative step is
    // replaced. For steps of 1e-8 at 1.55 the shared part moves into the offset, leaving 0, 1e-08
    // and 2e-08 to read.
    for (const auto& c : cases) EXPECT_EQ(NumbersOf(vzMakeTicks(c.from, c.to, c.step, c.logarithmic, 5)), c.numbers);
}

TEST_F(ChartAxes, EveryNumberReadsAsThePlaceOfItsTick) {
    for (const double centre : {0.0, 1.55, -273.15, 1.93e14, 3e-19})
        for (double part = 1e-9; part < 100; part *= 3.7) {
            // The span is relative to the centre, from a billionth of it to many times its size; a
            // centre of 0 has no size, so the part itself is used.
            const double span = centre != 0 ? std::abs(centre) * part : part;
            const vzAxisTicks axis = vzMakeTicks(centre - span, centre + span, 0, false, 5);
            ASSERT_GT(axis.ticks.size(), 10u);
            for (const vzTick& tick : axis.ticks) {
                EXPECT_LE(std::abs(tick.value - centre), span * 1.001);
                if (!tick.major) continue;
                // An offset may be empty, which atof reads as 0 where stod would throw. Number and
                // offset together must give the tick within a ten-thousandth of the span.
                EXPECT_NEAR(std::stod(tick.number) + std::atof(axis.offset.c_str()), tick.value, span * 1e-4);
            }
        }
}

TEST_F(ChartAxes, AnyLimitsAndStepsGiveABoundedDrawing) {
    // The plus turns the option into an int, so that the braced list has one element type.
    for (const int options : {0, +kvzAxisLog})
        for (const double min : {0.0, 1e-320, -1e308, 1.0, -HUGE_VAL, std::nan("")})
            for (const double max : {0.0, 1e-320, 1.0, 1.7e308, std::nan("")})
                for (const double step : {0.0, 1e-300, -1e6, std::nan("")}) {
                    vzPlotraneW chart;
                    chart.SetXAxis(min, max, step, "x", options | kvzAxisGrid, 0);
                    // A normal factor is neither zero, infinite, NaN nor subnormal, so converting
                    // in both directions stays possible.
                    EXPECT_TRUE(std::isnormal(chart.Pair(0).scale[kvzX].factor)) << min << " " << max;
                    EXPECT_LT(chart.Instructions().Instructions().size(), 2000u);
                    // The title can account for one text, so a second one means that the axis has
                    // at least one number.
                    EXPECT_GE(TextsOf(chart).size(), 2u) << min << " " << max << " " << step << " " << options;
                }
    // Many combinations raise this error, but the queue holds a repeated message once.
    EXPECT_THAT(vzTakeQueuedErrors(), ElementsAre("log axis scale limit <= 0"));
}

TEST_F(ChartAxes, EqualLimitsAreWidened) {
    vzPlotraneW chart;
    chart.SetXAxis(0, 0, 0, "", 0, -1);
    chart.SetYAxis(5, 5, 0, "", 0, -1);
    // Equal limits move apart by a fifth of their value, so 5 becomes 4 to 6 and 3e-12 reaches
    // 3.6e-12; at 0 there is nothing to take a fifth of, and 0.1 is used.
    EXPECT_EQ(chart.CalcIX(-0.1, 0), chart.PlotRect().left);
    EXPECT_EQ(chart.CalcIY(6, 0), chart.PlotRect().top);
    chart.SetYAxis(3e-12, 3e-12, 0, "", 0, -1);
    EXPECT_EQ(chart.CalcIY(3.6e-12, 0), chart.PlotRect().top);
}

TEST_F(ChartAxes, CrowdedNumbersAreThinnedOut) {
    vzPlotraneW chart;
    // A step of 0.02 asks for 51 numbers, more than fit side by side.
    chart.SetXAxis(1550, 1551, 0.02, "", 0, 0);
    const auto numbers = Recorded<vzPrimData::Text>(chart);
    ASSERT_GE(numbers.size(), 4u);
    EXPECT_GT(numbers[1].at.x - numbers[0].at.x, vzTextWidth(numbers[0].text, numbers[0].style));
}

TEST_F(ChartAxes, AnAxisThroughZeroWaitsForTheOther) {
    vzPlotraneW chart;
    chart.SetXAxis(0, 1, 0, "x", kvzAxisThroughZero, 0);
    // Where zero lies is unknown until the y scale is set, so nothing is drawn yet; setting that
    // scale then draws the waiting x axis, even though the y axis itself is hidden.
    EXPECT_TRUE(TextsOf(chart).empty());
    chart.SetYAxis(-1, 1, 0, "y", kvzAxisHidden, 0);
    EXPECT_EQ(TextsOf(chart).back(), "x");
    EXPECT_EQ(Recorded<vzPrimData::Lines>(chart).front().points[0].y, chart.CalcIY(0, 0));
}

TEST_F(ChartAxes, AutoPlotsRoundOutwardsAndTakeSidesAndPensInTurn) {
    vzp().nyano = 5;
    vzPlotraneW chart;
    const double x[] = {0, 1}, y[] = {0.1, 9.7};
    for (const int pen : {2, 3, 4}) {
        chart.AutoXY(x, y, 2);
        EXPECT_EQ(Recorded<vzPrimData::Lines>(chart).back().pen.ink.paletteIndex, pen);
    }
    // Three plots leave two sets of numbers, the first left of the plot and the last right of it.
    // The data from 0.1 to 9.7 is rounded outwards to 0 to 10.
    EXPECT_THAT(TextsOf(chart), ElementsAre("0", "2", "4", "6", "8", "10", "0", "2", "4", "6", "8", "10"));
    EXPECT_LT(Recorded<vzPrimData::Text>(chart).front().at.x, chart.PlotRect().left);
    EXPECT_GT(Recorded<vzPrimData::Text>(chart).back().at.x, chart.PlotRect().right);
}

TEST_F(ChartAxes, AutoPlotsKeepWhatTheCallerFixed) {
    vzPlotraneW chart;
    chart.SetXAxis(0, 100, 0, "t", kvzAxisAutoMin, 0);
    chart.SetYAxis(-7, 7, 0, "", kvzAxisHidden, 0);
    const float x[] = {41, 60}, y[] = {1, 2};
    chart.AutoXY(x, y, 2);
    // Just the minimum is automatic: 41 rounds down to 40, while the maximum stays at 100 although
    // the data ends at 60.
    EXPECT_EQ(chart.CalcIX(40, 0), chart.PlotRect().left);
    EXPECT_EQ(chart.CalcIX(100, 0), chart.PlotRect().right);
    EXPECT_EQ(chart.CalcIY(7, 0), chart.PlotRect().top);
    EXPECT_THAT(TextsOf(chart), Contains("t"));
}

TEST_F(ChartAxes, AutoPlotsResolveTheEighthDigit) {
    vzPlotraneW chart;
    // Neighbouring floats near 1.55 lie about 1.2e-7 apart, so these values would merge if they
    // passed through single precision.
    const double values[] = {1.55000001, 1.55000002, 1.55000003};
    chart.AutoXY(values, values, 3);
    const RectT<int> plot = chart.PlotRect();
    const auto points = Recorded<vzPrimData::Lines>(chart).back().points;
    ASSERT_EQ(points.size(), 3u);
    EXPECT_EQ(points[0], PointT(plot.left, plot.bottom));
    EXPECT_NEAR(points[1].x, plot.getCentre().x, 1);
    EXPECT_EQ(points[2], PointT(plot.right, plot.top));
}

TEST_F(ChartAxes, AutoPlotsOfBadDataStillHaveAnAxisAndShowWhatThereIs) {
    const double nan = std::nan("");
    const struct {
        std::vector<double> y;
        bool visible;
    } cases[] = {{{}, false}, {{3}, true}, {{3, 3, 3}, true}, {{nan, nan}, false}, {{nan, 3, HUGE_VAL}, true}};
    for (const auto& [y, visible] : cases) {
        vzPlotraneW chart;
        chart.SetPairPen(1, 4);
        // Keeps the axis off pen 4, so that a last line in pen 4 can only be the curve.
        chart.SetAxisPen(kvzY, kvzDefaultPen);
        chart.AutoY(y.data(), static_cast<int>(y.size()));
        EXPECT_THAT(TextsOf(chart), Contains(visible ? "3.00" : "1.0"));
        const bool hasCurve = Recorded<vzPrimData::Lines>(chart).back().pen.ink.paletteIndex == 4;
        // A lone finite value has no neighbour to join and may appear as a dot instead of a line.
        EXPECT_EQ(hasCurve || !Recorded<vzPrimData::Dot>(chart).empty(), visible);
    }
}

TEST_F(ChartAxes, PolarPlotsAreRoundAndUnsigned) {
    vzPlotraneW chart;
    const float angle[] = {0, 1.5707964f}, radius[] = {2.9f, 3};
    chart.AutoP(angle, radius, kvzLayoutSquare, 2);
    const RectT<int> plot = chart.PlotRect();
    EXPECT_NEAR(plot.Width(), plot.Height(), 1);
    // The last point lies at a quarter turn with the largest radius, 3, so it touches the top in
    // the middle of the width.
    EXPECT_EQ(Recorded<vzPrimData::Lines>(chart).back().points.back(), PointT(4000, plot.top));
    EXPECT_THAT(TextsOf(chart), testing::Each(testing::Not(testing::StartsWith("-"))));
}

}  // namespace
