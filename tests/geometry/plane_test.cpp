/*
 * Checks plane geometry for angles, lines, curves, ellipses, rectangles and Gaussian numbers.
 * Small cases are worked out by hand, while broader ones compare the library with a slower
 * independent method: an orientation test, a search along the perimeter, or a count of the pieces
 * holding a point. Random input comes from a generator with a fixed seed, created afresh in each
 * test that uses it, so tests don't affect one another's points. Tolerances grow with the
 * coordinates where the scale varies.
 */
#include <numbers>
#include <random>

#include "common/geometry/ellipses.h"
#include "common/geometry/gaussianrandom.h"
#include "common/geometry/lines.h"
#include "common/geometry/pixels.h"
#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "geometrysupport.h"

using std::numbers::pi;

namespace {

class RandomPoints {
public:
    double Number(double lo, double hi) { return std::uniform_real_distribution(lo, hi)(engine_); }
    // Braces fix the order of evaluation, so x is drawn before y.
    Point operator()() { return {Number(-5, 5), Number(-5, 5)}; }

private:
    // The fixed seed makes a failing case come back on the next run.
    std::mt19937 engine_{6};
};

}  // namespace

TEST(Directions, TakeTheShorterArc) {
    EXPECT_DOUBLE_EQ(ktGetAngleDifferenceDegrees(350, 10), 20);
    EXPECT_DOUBLE_EQ(ktGetAngleDifferenceDegrees(-90, 90), 180);
    EXPECT_DOUBLE_EQ(ktGetAngleDifferenceDegrees(-360, 0), 0);
    EXPECT_DOUBLE_EQ(ktGetMeanDegrees(350, 10), 0);
    EXPECT_DOUBLE_EQ(ktGetMeanDegrees(10, 330), 350);
    // -300 is the same direction as 60, and halfway from 60 to 100 is 80.
    EXPECT_DOUBLE_EQ(ktGetMeanDegrees(-300, 100), 80);
    // With y = -0.0, atan2 gives -pi. The expected 180 shows that this direction is reported at
    // the positive end of the range.
    EXPECT_DOUBLE_EQ(ktGetAngleDegrees(Point(-1, -0.0)), 180);

    Point p(3, 1);
    ktRotateAroundPoint({2, 1}, p, pi / 2);
    EXPECT_TRUE(Near(p, {2, 2}));
}

TEST(Lines, DistancesAreToTheSegmentOrTheSignedLine) {
    double along, across;
    ktGetDistanceFromLine({7, -4}, {0, 0}, {4, 0}, along, across);
    // The point lies 3 past the end at x = 4 and 4 to the side, here without a sign. The next
    // check combines them: hypot(3, 4) = 5.
    EXPECT_EQ(Point(along, across), Point(3, 4));
    EXPECT_DOUBLE_EQ(ktGetDistanceFromLine({7, -4}, {0, 0}, Point(4, 0)), 5);
    // An angle instead of an end point means an endless line, and the distance then has a sign:
    // negative to the right of its direction.
    EXPECT_DOUBLE_EQ(ktGetDistanceFromLine({7, -4}, {0, 0}, 0.0), -4);
    // A segment of no length acts as a point: from (1, 1) to (4, 5) is 5.
    EXPECT_DOUBLE_EQ(ktGetDistanceFromLine({4, 5}, {1, 1}, Point(1, 1)), 5);
    EXPECT_EQ(ktGetNearestPointOnLine({-3, 2}, {0, 0}, {4, 0}), Point(0, 0));
    EXPECT_EQ(ktGetNearestPointOnLine({3, 2}, {0, 0}, {4, 0}), Point(3, 0));
    EXPECT_TRUE(ktIsPointOnLine({4.0005, 0}, {0, 0}, Point(4, 0), 1e-3));
    EXPECT_FALSE(ktIsPointOnLine({4.002, 0}, {0, 0}, Point(4, 0), 1e-3));
    // The point is 1 to the side and 1 past the end, so both limits are inclusive.
    EXPECT_TRUE(ktLineIsNearby({1, 5}, {0, 0}, {0, 4}, 1, 1));
    EXPECT_FALSE(ktLineIsNearby({1, 5}, {0, 0}, {0, 4}, 0.5, 1));
}

TEST(Lines, SegmentsOverlapTouchOrMiss) {
    const struct {
        Point from, to;
        int count;
        // Distance from the start of the fixed segment (0, 0)-(4, 0) to the first common point. A
        // count of 2 means a shared stretch: (2, 0)-(6, 0) joins it at 2. An end 0.0005 away still
        // touches under the tolerance of 1e-3, but one 0.01 away misses.
        double ds;
    } cases[] = {
        {{2, 0}, {6, 0}, 2, 2},      {{5, 0}, {6, 0}, 0, 0},    {{0, 1}, {4, 1}, 0, 0}, {{1, -1}, {1, 1}, 1, 1},
        {{3, 0.0005}, {3, 1}, 1, 3}, {{3, 0.01}, {3, 1}, 0, 0}, {{2, 0}, {2, 0}, 2, 2}, {{2, 1}, {2, 1}, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        Point s, e;
        double ds, de;
        ASSERT_EQ(ktIntersectLines({0, 0}, {4, 0}, c.from, c.to, s, e, ds, de, 1e-3), c.count);
        if (c.count == 0) continue;
        EXPECT_NEAR(ds, c.ds, 1e-12);
        EXPECT_TRUE(Near(s, {c.ds, 0}));
    }
}

TEST(Lines, CrossingsAgreeWithTheOrientationTestAtEveryScale) {
    RandomPoints random;
    for (int i = 0; i < 3000; ++i) {
        // The exponent runs from -6 to 6, so sizes span a millionth to a million.
        const double scale = std::pow(10, i % 13 - 6);
        const auto next = [&] { return ktGetPointAlong({}, random(), scale); };
        const Point a = next(), b = next(), c = next(), d = next();
        // Compares the two products of the cross product, which needs no division or angle and so
        // serves as an independent reference.
        const auto leftOf = [](Point p, Point q, Point r) {
            return (q.x - p.x) * (r.y - p.y) > (q.y - p.y) * (r.x - p.x);
        };
        const bool lineCrosses = leftOf(c, d, a) != leftOf(c, d, b);
        // The segments cross when the ends of either one lie on opposite sides of the other's
        // line.
        const bool segmentsCross = lineCrosses && leftOf(a, b, c) != leftOf(a, b, d);

        Point ofLines, ofSegments, ofBoth, unused;
        double ds, de;
        ASSERT_TRUE(ktIntersectLines(a, ktGetAngleRadians(a, b), c, ktGetAngleRadians(c, d), ofLines));
        ASSERT_EQ(ktIntersectLines(a, b, c, d, ofSegments, -1), segmentsCross);
        // The first pair is a segment and the second an endless line, so it is enough that a and b
        // lie on opposite sides.
        ASSERT_EQ(ktIntersectLines(a, b, c, ktGetAngleRadians(c, d), ofBoth, unused, ds, de, -1), lineCrosses);
        if (!segmentsCross) continue;
        ASSERT_LT(ktGetDistanceFromLine(ofSegments, c, d), 1e-10 * scale);
        // Looser than the check above, because this crossing was found from angles.
        ASSERT_TRUE(Near(ofLines, ofSegments, 1e-8 * scale));
        ASSERT_TRUE(Near(ofBoth, ofSegments, 1e-8 * scale));
    }
    Point out;
    // The directions are opposite, hence parallel, though rounding may keep the angles from
    // differing by exactly pi.
    EXPECT_FALSE(ktIntersectLines({0, 0}, 0.3, {0, 1}, 0.3 + pi, out));
}

TEST(Lines, FindCrossingsWithACurve) {
    const auto parabola = [](double x) { return x * x; };
    Point p(3, 0);
    // The line is y = x + 2, which meets y = x * x at x = 2 and x = -1; starting from x = 3, the
    // crossing at 2 is expected.
    ASSERT_TRUE(ktIntersectLineCurve(p, {1.5, 3.5}, pi / 4, parabola, 1e-10));
    EXPECT_TRUE(Near(p, {2, 4}, 1e-8));
    // The point is passed by reference, so it is set again before the next search.
    p = {3, 0};
    // This segment lies on the same line but stops at x = 1.5, short of the crossing.
    EXPECT_FALSE(ktIntersectLineCurve(p, {1, 3}, Point(1.5, 3.5), parabola, 1e-10));
    p = {3, 0};
    // Here x * x = x - 5 has no real solution.
    EXPECT_FALSE(ktIntersectLineCurve(p, {0, -5}, pi / 4, parabola, 1e-10));
}

TEST(Ellipses, CrossingsLieOnBothCurvesWithTheFartherFirst) {
    Point far, near;
    EXPECT_EQ(ktIntersectLineCircle({0, 1}, 0.0, {0, 0}, 1, far, near), 1);
    EXPECT_EQ(ktIntersectLineCircle({0, 2}, 0.0, {0, 0}, 1, far, near), 0);
    // The segment ends at the centre, so it meets the circle once, at (-1, 0), though its line
    // does so twice.
    EXPECT_EQ(ktIntersectLineCircle({-3, 0}, Point(0, 0), {0, 0}, 1, far, near), 1);
    EXPECT_TRUE(Near(far, {-1, 0}));
    EXPECT_EQ(ktIntersectLineEllipse({0, 0}, 0, {0, 0}, 0, 0, far, near), 0);

    RandomPoints random;
    for (int i = 0; i < 200; ++i) {
        const Point centre = random();
        const Point inside = ktGetPointAlong(centre, random(), 0.2);
        const double angle = random.Number(-pi, pi);
        ASSERT_EQ(ktIntersectLineEllipse(inside, angle, centre, 3, 2, far, near), 2);
        for (const Point& p : {far, near}) {
            ASSERT_NEAR(std::hypot((p.x - centre.x) / 3, (p.y - centre.y) / 2), 1, 1e-12);
            ASSERT_NEAR(ktGetDistanceFromLine(p, inside, angle), 0, 1e-12);
        }
        // Farther means farther along the direction of the angle, not farther from the starting
        // point.
        ASSERT_GT(ktGetDistanceAlongLine(far, near, angle), 0);
    }
}

TEST(Ellipses, DistanceFromThePerimeterAgreesWithASearch) {
    RandomPoints random;
    std::vector<Point> points{{0, 0}, {1, 0}, {6, 0}, {0, -3}};
    for (int i = 0; i < 30; ++i) points.push_back(random());
    for (const Point& p : points) {
        double least = INFINITY;
        // The nearest sample is at most 1e-4 radians off. Near a minimum the distance changes with
        // the square of that, which is why a tolerance of 1e-5 suffices away from the curve.
        for (double t = 0; t < 2 * pi; t += 2e-4)
            least = std::min(least, std::hypot(4 * std::cos(t) - p.x, std::sin(t) - p.y));
        // Distances are positive inside the ellipse and negative outside.
        const double sign = std::hypot(p.x / 4, p.y) < 1 ? 1 : -1;
        EXPECT_NEAR(ktGetDistanceFromEllipsePerimeter(p, 4, 1, 1e-9), sign * least, 1e-5);
    }
    // With no width the ellipse is the segment from (0, -1) to (0, 1). The nearest point is (0,
    // 1), at hypot(3, 4) = 5.
    EXPECT_DOUBLE_EQ(ktGetDistanceFromEllipsePerimeter({3, 5}, 0, 1, 1e-9), -5);
}

TEST(Rectangles, TouchingOnesCollideButDoNotIntersect) {
    const Rect left(0, 1, 1, 0), right(1, 1, 2, 0);
    Rect overlap;
    EXPECT_TRUE(ktRectsCollide(left, right));
    EXPECT_FALSE(ktIntersectRects(overlap, left, right));
    // The shared edge x = 1 belongs to the right rectangle alone: left and bottom edges count as
    // inside, right edges don't. Neighbours therefore never both claim a point there.
    EXPECT_FALSE(ktIsPointInRect(left, 1, 0.5));
    EXPECT_TRUE(ktIsPointInRect(right, 1, 0));

    DevRect pixels;
    EXPECT_FALSE(ktIntersectRects(pixels, {0, 0, 5, 5}, {5, 0, 5, 5}));
    EXPECT_TRUE(ktIntersectRects(pixels, {0, 0, 5, 5}, {4, 1, 5, 2}));
    // Device rectangles hold x, y, width and height, unlike Rect with its four edges.
    EXPECT_EQ(pixels, DevRect(4, 1, 1, 2));
}

TEST(Rectangles, AccumulationSkipsThoseWithoutArea) {
    Rect box;
    // The second rectangle has no width; counting it would stretch the box to 9. The empty
    // starting box must not pull in the origin either.
    for (const Rect& r : {Rect(2, 3, 3, 2), Rect(9, 9, 9, 0), Rect(4, 5, 5, 4)}) ktAccumulateRect(box, r);
    EXPECT_EQ(box, Rect(2, 5, 5, 2));
    EXPECT_EQ(ktGetPolygonBoundingRect({{2, 2}, {5, 3}, {3, 5}}), box);
}

TEST(Rectangles, ClipLines) {
    const Rect r(0, 2, 2, 0);
    Point from(5, 3), to(-3, -1);
    ASSERT_TRUE(ktLimitLineToRect(r, from, to));
    // The line has slope 0.5, so it enters at (2, 1.5) and leaves at (0, 0.5). The ends keep their
    // order.
    EXPECT_TRUE(Near(from, {2, 1.5}));
    EXPECT_TRUE(Near(to, {0, 0.5}));
    // At x = 0 this line is at 2.5, above the corner, although its bounding box overlaps the
    // rectangle.
    EXPECT_FALSE(ktIsLineInRect(r, {-1, 1.5}, {0.5, 3}));
    EXPECT_FALSE(ktIsLineInRect(r, {3, 1}, {3, 1}));

    ASSERT_EQ(ktIntersectLineRect(from, to, {1, 1}, pi / 4, r), 2);
    // The line runs through two corners, and a corner shared by two edges counts once.
    EXPECT_TRUE(Near(from, {0, 0}));
    EXPECT_TRUE(Near(to, {2, 2}));
    EXPECT_EQ(ktIntersectLineRect(from, to, {3, 1}, pi / 2, r), 0);
}

TEST(Rectangles, SubtractionLeavesEachPointOutsideTheHolesInOnePiece) {
    RandomPoints random;
    for (const bool bands : {false, true}) {
        List<Rect> pieces{Rect(-5, 5, 5, -5)};
        std::vector<Rect> holes;
        for (int i = 0; i < 12; ++i) {
            holes.push_back(ktGetPointRect(random()));
            ktGrowRect(holes.back(), random.Number(0.1, 2), random.Number(0.1, 2));
            ktSubtractRect(pieces, holes.back(), bands);
        }
        for (int i = 0; i < 1000; ++i) {
            const auto holds = [p = random()](const Rect& r) { return r.Contains(p); };
            // The count must be 1 outside the holes and 0 inside. A count of 2 would mean
            // overlapping pieces.
            ASSERT_EQ(std::count_if(pieces.begin(), pieces.end(), holds), std::ranges::none_of(holes, holds));
        }
    }
}

TEST(GaussianRandom, HasTheMomentsOfTheStandardNormalDistribution) {
    constexpr int kPairs = 20000;
    std::srand(6);
    double mean = 0, variance = 0, covariance = 0;
    for (int i = 0; i < kPairs; ++i) {
        double a, b;
        ktGaussianRandom(a, b);
        // Both numbers of a pair are samples, giving 40000 values. The standard error of the mean
        // is 1 / 200 = 0.005, so 0.03 leaves six of them.
        mean += (a + b) / (2 * kPairs);
        variance += (a * a + b * b) / (2 * kPairs);
        // Tests that the two numbers of one pair are uncorrelated.
        covariance += a * b / kPairs;
    }
    EXPECT_NEAR(mean, 0, 0.03);
    EXPECT_NEAR(variance, 1, 0.03);
    EXPECT_NEAR(covariance, 0, 0.03);
}
