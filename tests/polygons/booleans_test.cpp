#include "common/polygons/booleans.h"

#include <gmock/gmock.h>

#include <complex>
#include <numbers>
#include <random>

#include "common/polygons/splitting.h"
#include "outlines.h"

namespace {

using Point = PointT<double>;
constexpr double kTol = 1e-9;

double Area(const ktOutline& poly) {
    long double twice = 0;
    for (int i = 2; i < poly.size(); ++i)
        twice += (poly[i].x - poly[1].x) * (poly[i + 1].y - poly[1].y) -
                 (poly[i].y - poly[1].y) * (poly[i + 1].x - poly[1].x);
    return twice / 2;
}

double Area(const ktOutlineSet& set) {
    double sum = 0;
    for (const ktOutline& poly : set) sum += Area(poly);
    return sum;
}

/// Teeth of 1 by 10, one in every 2, on a base that is 1 thick; they point along y, or else along -x.
ktOutline Grating(int teeth, Point start, bool upright) {
    ktOutline grating{{0, -1}, {2.0 * teeth, -1}};
    for (double x = 2 * teeth; x > 0; x -= 2)
        for (const Point p : {Point(x, 0), {x - 1, 0}, {x - 1, 10}, {x - 2, 10}}) grating.append(p);
    for (Point& p : grating) p = upright ? Point(p.x + start.x, p.y + start.y) : Point(-p.y - start.y, p.x + start.x);
    return grating;
}

/// By the angle that the outline sweeps as seen from the point.
bool Inside(const ktOutline& poly, Point p) {
    double angle = 0;
    for (int i = 1; i <= poly.size(); ++i) {
        const Point a = poly[i], b = poly[i % poly.size() + 1];
        angle += std::arg(std::complex(b.x - p.x, b.y - p.y) / std::complex(a.x - p.x, a.y - p.y));
    }
    return std::abs(angle) > std::numbers::pi;
}

int TimesCovered(const ktOutlineSet& set, Point p) {
    return std::ranges::count_if(set, [&](const ktOutline& poly) { return Inside(poly, p); });
}

/// Seeded anticlockwise outlines around the middle of the square from 0 to 10.
class RandomOutlines {
public:
    double Between(double low, double high) { return std::uniform_real_distribution(low, high)(random_); }
    Point Sample() { return {Between(0, 10), Between(0, 10)}; }

    ktOutline Star() {
        const Point centre{Between(3, 7), Between(3, 7)};
        const double size = Between(0.3, 5);
        const int corners = 4 + random_() % 12;
        ktOutline star;
        for (int i = 0; i < corners; ++i) {
            const auto arm = std::polar(size * Between(0.2, 1), (i + Between(0, 0.9)) * 2 * std::numbers::pi / corners);
            star.append({centre.x + arm.real(), centre.y + arm.imag()});
        }
        return star;
    }

    /// On whole numbers, so that two of them share vertices and stretches of edges.
    ktOutline Skyline() {
        const double left = random_() % 5, ground = random_() % 5;
        const int houses = 1 + random_() % 5;
        const bool slanted = random_() % 2;
        ktOutline skyline{{left, ground}, {left + houses, ground}};
        for (int house = houses; house > 0; --house) {
            const double roof = ground + 1 + random_() % 5;
            skyline.append({left + house, roof});
            if (!slanted || house == 1) skyline.append({left + house - 1, roof});
        }
        return skyline;
    }

    /// Whole numbers turned and scaled: what touched now touches only within rounding.
    ktOutline TurnedSkyline() {
        ktOutline skyline = Skyline();
        for (Point& p : skyline) {
            const auto turned = std::complex(p.x - 5, p.y - 5) * std::polar(0.7, 0.4);
            p = {turned.real() + 5, turned.imag() + 5};
        }
        return skyline;
    }

    ktOutline OfKind(int kind) { return kind % 3 == 0 ? Star() : kind % 3 == 1 ? Skyline() : TurnedSkyline(); }

private:
    std::mt19937 random_{20261226};
};

TEST(PolygonBooleans, AreasAddUpAndSampledPointsAgree) {
    RandomOutlines random;
    for (int round = 0; round < 3000; ++round) {
        SCOPED_TRACE(round);
        const ktOutline a = random.OfKind(round), b = random.OfKind(round);
        const double tol = round % 2 ? kTol : -1;
        ktOutlineSet common, both, rest;
        ktIntersectPolygons(common, a, b, tol);
        ktAddPolygons(both, a, b, tol);
        ktSubtractPolygons(rest, a, b, tol);

        ASSERT_NEAR(Area(both) + Area(common), Area(a) + Area(b), 1e-7);
        ASSERT_NEAR(Area(rest) + Area(common), Area(b), 1e-7);
        for (int sample = 0; sample < 6; ++sample) {
            const Point p = random.Sample();
            const bool inA = Inside(a, p), inB = Inside(b, p);
            ASSERT_EQ(TimesCovered(common, p), inA && inB);
            ASSERT_EQ(TimesCovered(both, p), inA || inB);
            ASSERT_EQ(TimesCovered(rest, p), inB && !inA);
        }
    }
}

TEST(PolygonBooleans, ASetCoversEachPointOnceWhateverIsAddedAndCut) {
    RandomOutlines random;
    for (int round = 0; round < 90; ++round) {
        ktOutlineSet set;
        std::vector<std::pair<Point, bool>> samples;
        for (int i = 0; i < 40; ++i) samples.emplace_back(random.Sample(), false);
        for (int step = 0; step < 12; ++step) {
            const ktOutline poly = random.OfKind(round);
            const bool add = step % 3 != 2;
            add ? ktAddPolygon(set, poly, kTol) : ktSubtractPolygon(set, poly, kTol);
            for (auto& [p, covered] : samples) {
                if (Inside(poly, p)) covered = add;
                ASSERT_EQ(TimesCovered(set, p), covered) << round << ' ' << step;
            }
        }
    }
}

TEST(PolygonBooleans, GiveTheExpectedPieces) {
    const double nan = std::nan("");
    const struct {
        const char* what;
        int (*operation)(ktOutlineSet&, const ktOutline&, const ktOutline&, double);
        ktOutline a, b;
        int pieces;
        double area;
    } cases[] = {
        {"vertices inside, edges not", ktIntersectPolygons, Box(0.5, 2, 2.5, 2.5), LetterU(), 2, 0.5},
        {"only touching", ktIntersectPolygons, Box(0, 0, 1, 1), Box(1 - 1e-7, 0, 2, 1), 0, 0},
        {"a gap below the tolerance", ktAddPolygons, Box(0, 0, 1, 1), Box(1 + 1e-7, 0.5, 2, 2), 1, 2.5},
        {"apart", ktAddPolygons, Box(0, 0, 1, 1), Box(2, 0, 3, 1), 2, 2},
        {"closing a ring", ktAddPolygons, Box(0, 2, 3, 3), LetterU(), 2, 8},
        {"a hole", ktSubtractPolygons, Box(1, 1, 2, 2), Box(0, 0, 3, 3), 2, 8},
        {"a hole that touches", ktSubtractPolygons, {{0, 1}, {2, 1}, {2, 2}}, Box(0, 0, 3, 3), 1, 8},
        {"clockwise stays so", ktSubtractPolygons, Box(1, 1, 5, 5), Reversed(Box(0, 0, 2, 2)), 1, -3},
        {"covered", ktSubtractPolygons, Box(0, 0, 3, 3), LetterU(), 0, 0},
        {"a bow tie", ktIntersectPolygons, {{0, 0}, {2, 2}, {2, 0}, {0, 2}}, Box(-1, -1, 3, 3), 2, 2},
        {"one point thrice", ktAddPolygons, {{1, 1}, {1, 1}, {1, 1}}, LetterU(), 1, 7},
        {"no number", ktSubtractPolygons, Box(0, 0, nan, 1), LetterU(), 1, 7},
        {"nothing at all", ktSubtractPolygons, {}, {}, 0, 0},
    };
    for (const auto& c : cases) {
        ktOutlineSet out{LetterU()};
        EXPECT_EQ(c.operation(out, c.a, c.b, 1e-5), c.pieces) << c.what;
        EXPECT_NEAR(Area(out), c.area, 1e-6) << c.what;
    }
}

TEST(PolygonBooleans, ANanometreSurvivesBesideAMetreExactly) {
    ktOutlineSet out;
    ASSERT_EQ(ktIntersectPolygonRect(out, Box(0.1, 0.3, 0.102, 0.301), {-1e6, 1e6, 0.101, -1e6}, 1e-5), 1);
    const ktOutline expected = Box(0.1, 0.3, 0.101, 0.301);
    EXPECT_TRUE(std::ranges::is_permutation(out[1], expected));
}

TEST(PolygonBooleans, ABridgeJoinsMembersAndTheOthersStayAsTheyAre) {
    ktOutlineSet set{Box(10, 0, 11, 1), LetterU(), Box(12, 0, 13, 1)};
    ktAddPolygon(set, Box(10.5, 0.2, 12.5, 0.8), kTol);
    ktSubtractPolygon(set, Box(1.2, 2, 1.8, 4), kTol);
    ASSERT_EQ(set.size(), 2);
    EXPECT_TRUE(std::ranges::equal(set[1], LetterU()));
    EXPECT_NEAR(Area(set[2]), 2.6, 1e-12);
}

TEST(PolygonBooleans, AnAddedPolygonTakesInAMemberThatIsPinchedToAPoint) {
    ktOutlineSet set{Box(0, 2, 2, 4)};
    ktSubtractPolygon(set, {{1, 0}, {4, 0}, {0, 4}}, kTol);
    ktAddPolygon(set, Box(1, 3, 3, 4), kTol);
    EXPECT_NEAR(Area(set), 3.5, 1e-12);
}

TEST(PolygonBooleans, AHoleThatTouchesTheBoundaryWithinRoundingStaysOpen) {
    const ktOutline a{{4.7933388385451874, 1.5696253595350895},  {3.2312606073250927, 1.6691823761049984},
                      {1.9417752157210537, 1.1239966968728878},  {2.214368055337109, 0.47925400107086835},
                      {0.20666116145481306, 3.4303746404649105}, {0.85140385725683254, 3.7029674800809658}};
    const ktOutline b{{2.6860749280929821, 2.9586677677090374},
                      {1.7687393926749073, 3.3308176238950016},
                      {0.47925400107086835, 2.785631944662891},
                      {3.7029674800809658, 4.1485961427431679},
                      {1.2970325199190342, 0.85140385725683254}};
    ktOutlineSet both;
    ktAddPolygons(both, a, b, 1e-5);
    EXPECT_EQ(TimesCovered(both, {2.22, 3.07}), 0);
}

TEST(PolygonBooleans, GratingsCombineAlikeWhicheverWayTheirTeethPoint) {
    for (const bool upright : {true, false}) {
        const ktOutline a = Grating(20, {0, 0}, upright), b = Grating(20, {0.5, 3}, upright);
        ktOutlineSet common, both;
        ktIntersectPolygons(common, a, b, kTol);
        ktAddPolygons(both, a, b, kTol);
        EXPECT_NEAR(Area(common), 20 * 0.5 * 7 + 19.5, 1e-9);
        EXPECT_NEAR(Area(both) + Area(common), Area(a) + Area(b), 1e-9);
    }
}

TEST(PolygonSplitting, KeepsTheAreaAndSaysWhetherAllPiecesAreSmall) {
    RandomOutlines random;
    int successes = 0;
    for (int round = 0; round < 300; ++round) {
        const ktOutline whole = random.OfKind(round);
        ktOutlineSet set{whole};
        const bool small = ktSplitPolygons(set, 6, ktSplitDirection(round / 3 % 3), kTol);
        ASSERT_EQ(small, std::ranges::all_of(set, [](const ktOutline& piece) { return piece.size() <= 6; }));
        ASSERT_NEAR(Area(set), Area(whole), 1e-9) << round;
        const Point p = random.Sample();
        ASSERT_EQ(TimesCovered(set, p), Inside(whole, p)) << round;
        successes += small;
    }
    EXPECT_GT(successes, 200);

    ktOutlineSet triangle{{{0, 0}, {2, 1}, {1, 2}}};
    EXPECT_FALSE(ktSplitPolygons(triangle, 2, ktSplitDirection::Either, kTol));
}

}  // namespace
