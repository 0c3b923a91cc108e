#include <gmock/gmock.h>

#include <random>

#include "ktnr/functions/ktspline.h"
#include "support/errors.h"
#include "support/scratchfolder.h"

namespace {

TEST(Spline, NaturalEndsAndExtrapolation) {
    const CSplineData points[] = {{0, 0}, {1, 1}, {2, 0}};
    const CSpline spline(points, 3, nullptr, false);
    for (double x : {-1.0, 0.0, 0.5, 1.0}) {
        EXPECT_DOUBLE_EQ(spline.CalcY1(x), 1.5 * x - 0.5 * x * x * x);
        EXPECT_DOUBLE_EQ(spline.CalcY1(2 - x), spline.CalcY1(x));
    }
    EXPECT_EQ(spline.CalcY2(1), 0);
}

TEST(Spline, ATableInFallingOrderGivesTheSameCurve) {
    const CSplineData rising[] = {{0, 0}, {1, 3}, {2, 1}, {4, 5}}, falling[] = {{4, 5}, {2, 1}, {1, 3}, {0, 0}};
    const CSpline expected(rising, 4, nullptr, false), spline(falling, 4, nullptr, false);
    for (double x : {0.0, 0.5, 1.0, 3.0}) EXPECT_EQ(spline.CalcY1(x), expected.CalcY1(x));
}

TEST(Spline, ClampedEndsReproduceCubics) {
    std::vector<CSplineData> points;
    for (double x : {-1.0, -0.9, 0.0, 0.01, 0.02, 1.7, 2.0}) points.push_back({x, x * x * x, x * x});
    CSpline spline;
    spline.SetGradients(3, 12, -2, 4);
    spline.Load(points.data(), 7, "cubic", true);
    for (double x = -1.2; x < 2.2; x += 0.013) {
        EXPECT_NEAR(spline.CalcY1(x), x * x * x, 1e-11);
        EXPECT_NEAR(spline.CalcY2(x), x * x, 1e-11);
    }
}

TEST(IntervalFinder, AgreesWithASearchInALargeUnevenTable) {
    std::mt19937 random(1);
    std::lognormal_distribution<double> step(0, 2);
    std::vector<double> bounds{0};
    while (bounds.size() < 70000) bounds.push_back(bounds.back() + step(random));
    IntervalFinder finder;
    finder.Prepare(bounds);
    for (int i = 0; i + 1 < std::ssize(bounds); ++i) {
        ASSERT_EQ(finder.Find(std::nextafter(bounds[i], HUGE_VAL)), i);
        ASSERT_EQ(finder.Find(bounds[i + 1]), i);
    }
}

TEST(Spline, BadTablesAndArgumentsAreReported) {
    const CSplineData points[] = {{0, 0}, {0, 1}, {2, 0}};
    CSpline spline(points, 3, "S", false);
    EXPECT_EQ(spline.CalcY1(0), 0);
    EXPECT_EQ(TakeError(), "Bad data calculating splineS");
    EXPECT_EQ(spline.CalcY1(NAN), 0);
    EXPECT_EQ(TakeError(), "out of data range calculating spline S");
    spline.Load(points, 1, "S", false);
    EXPECT_FALSE(spline.IsReady());
    EXPECT_NE(TakeError(), "");
}

TEST(MultiSpline, JoinsContiguousSegments) {
    const CSplineData first[] = {{0, 0}, {1, 1}}, apart[] = {{1.0000001, 5}, {2, 7}}, second[] = {{1, 5}, {2, 7}};
    MultiCSpline spline;
    const auto load = [&](const CSplineData* points) {
        spline.LoadSegment(points, 2, kNaturalEnd, kNaturalEnd, kNaturalEnd, kNaturalEnd);
    };
    spline.Initialise(2, "M", false);
    load(first);
    load(apart);
    EXPECT_EQ(TakeError(), "MultiCSpline data not contiguous in M\n");
    EXPECT_FALSE(spline.IsReady());
    load(second);
    load(second);
    EXPECT_THAT(TakeError(), testing::HasSubstr("Too many segments"));

    const MultiCSpline copy = spline;
    spline.Initialise(1, "other", false);
    EXPECT_DOUBLE_EQ(copy.CalcY1(1), 1);
    EXPECT_DOUBLE_EQ(copy.CalcY1(1.5), 6);
    EXPECT_NEAR(copy.CalcY1(2 + 2e-8), 7, 1e-6);
    EXPECT_EQ(copy.CalcY1(5), 0);
    EXPECT_EQ(TakeError(), "out of data range calculating spline M");
}

TEST(Spline, TableIsWrittenAsSource) {
    const ScratchFolder folder;
    const double x = 1, y = 2;
    WriteSplineDataCode(&x, &y, nullptr, 1, folder.File("t").c_str(), "%g");
    EXPECT_EQ(folder.Read("t"), "CSplineData data[]={\n  {1,2,0},\n};\n");
}

}  // namespace
