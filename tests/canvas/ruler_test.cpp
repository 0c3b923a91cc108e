/*
 * Checks a ruler's scale without a window: which ticks it makes for a range and a length in
 * pixels, where they lie and how the major ones are labelled. Ticks come in order of rising value
 * even when the range falls.
 */
#include "ui/canvas/ruler.h"

#include <gtest/gtest.h>

namespace {

std::string LabelsOf(const ktRulerScale& scale) {
    std::string labels;
    for (const auto& tick : scale.ticks)
        if (scale.IsMajor(tick)) labels += (labels.empty() ? "" : " ") + scale.Label(tick);
    return labels;
}

TEST(RulerTest, LabelsHaveTheDigitsThatTellThemApart) {
    // Digits follow the step as well as the size: from 1e6 to 1e6 + 0.001 the labels are 0.0002
    // apart and need four decimals.
    const struct {
        double start, end;
        const char* labels;
    } cases[] = {
        {0, 1000, "0 200 400 600 800 1000"},
        {0, 1, "0.0 0.2 0.4 0.6 0.8 1.0"},
        {0.3, -0.2, "-0.2 -0.1 0.0 0.1 0.2 0.3"},
        {0, 5e5, "0 1e+05 2e+05 3e+05 4e+05 5e+05"},
        {1e5, 1.5e5, "100000 110000 120000 130000 140000 150000"},
        {0, 5e-6, "0 1e-06 2e-06 3e-06 4e-06 5e-06"},
        {1e6, 1e6 + 0.001, "1000000.0000 1000000.0002 1000000.0004 1000000.0006 1000000.0008 1000000.0010"},
    };
    for (const auto& [start, end, labels] : cases) EXPECT_EQ(LabelsOf({start, end, 250}), labels);
}

TEST(RulerTest, TicksLieWhereTheirValuesDo) {
    const ktRulerScale rising(0, 100, 500), falling(100, 0, 500);
    ASSERT_EQ(rising.ticks.size(), 51u);
    EXPECT_DOUBLE_EQ(rising.ticks[1].value, 2);
    EXPECT_DOUBLE_EQ(rising.ticks[1].offset, 10);
    // At five pixels per unit the value 2 lies 10 from the 0 end, which is 500 - 10 = 490 when the
    // range falls.
    EXPECT_DOUBLE_EQ(falling.ticks.at(1).offset, 490);
}

TEST(RulerTest, AnyRangeGivesFewTicks) {
    // Empty, huge and NaN ranges must still end with a bounded list of ticks, even at 0 pixels.
    for (const auto& [start, end] : {std::pair(0.0, 0.0), {5, 5}, {-1e300, 1e300}, {1e15, 1e15 + 1}, {0, NAN}})
        for (const int pixels : {0, 3, 500}) EXPECT_LT(ktRulerScale(start, end, pixels).ticks.size(), 100u);
}

}  // namespace
