#include <gmock/gmock.h>

#include "common/polygons/lineintersections.h"
#include "outlines.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

TEST(Outline, ContainsItsInsideInEitherOrientation) {
    for (const ktOutline& u : {LetterU(), Reversed(LetterU())}) {
        EXPECT_TRUE(ktPolygonContains(u, {0.5, 1}));
        EXPECT_TRUE(ktPolygonContains(u, {3, 3}));
        EXPECT_FALSE(ktPolygonContains(u, {1.5, 2}));
        EXPECT_FALSE(ktPolygonContains(u, {-1, 1}));
    }
    EXPECT_FALSE(ktPolygonContains({}, {0, 0}));
}

TEST(Outline, TheTolerantTestTellsVertexFromEdge) {
    const struct {
        PointT<double> p;
        bool inside, onVertex, onEdge;
    } cases[] = {{{3 + 1e-7, 3}, true, true, false},
                 {{1.5, 1 + 1e-7}, true, false, true},
                 {{1.5, 0.5}, true, false, false},
                 {{1.5, 3}, false, false, false}};
    for (const auto& c : cases) {
        bool onVertex = true, onEdge = true;
        EXPECT_EQ(ktPolygonContains(LetterU(), c.p, 1e-5, onVertex, onEdge), c.inside);
        EXPECT_EQ(std::pair(onVertex, onEdge), std::pair(c.onVertex, c.onEdge));
    }
}

TEST(Outline, KnowsItsOrientation) {
    EXPECT_TRUE(ktCheckPolygonVerticesAntiClockwise(LetterU()));
    EXPECT_FALSE(ktCheckPolygonVerticesAntiClockwise(Reversed(LetterU())));
}

TEST(Outline, SelfCrossingIsFoundAtEveryScale) {
    for (const double s : {1e-6, 1.0, 1e6}) {
        EXPECT_TRUE(ktCheckPolygonEdgesIntersect({{0, 0}, {s, s}, {s, 0}, {0, s}})) << s;
        EXPECT_FALSE(ktCheckPolygonEdgesIntersect({{0, 0}, {s, 0}, {s, 0}, {s, s}, {0, s}, {0, 0}})) << s;
    }
    EXPECT_FALSE(ktCheckPolygonEdgesIntersect(LetterU()));
}

TEST(Outline, ASegmentReportsCrossingsButNoTouches) {
    const ktOutline diamond{{2, 0}, {3, 1}, {2, 2}, {1, 1}};
    const struct {
        ktOutline poly;
        PointT<double> from, to;
        std::vector<double> distances;
    } cases[] = {{LetterU(), {4, 2}, {-1, 2}, {1, 2, 3, 4}},
                 {LetterU(), {0.5, 2}, {1.5, 2}, {0.5}},
                 {LetterU(), {0, 2}, {1, 2}, {0, 1}},
                 {LetterU(), {0, 2}, {0, 2}, {}},
                 {diamond, {0, 0}, {5, 0}, {}},
                 {diamond, {0, 1}, {5, 1}, {1, 3}}};
    for (const auto& c : cases) {
        List<double> distances{99};
        ktIntersectLinePolygon(distances, c.from, c.to, c.poly, 1e-9);
        EXPECT_THAT(distances, Pointwise(DoubleNear(1e-12), c.distances));
    }

    ktOutline points;
    EXPECT_EQ(ktIntersectLinePolygon(points, {2, 5}, {2, -5}, diamond, -1), 2);
    EXPECT_THAT(points, ElementsAre(PointT(2.0, 2.0), PointT(2.0, 0.0)));
}

TEST(Outline, AnEndlessLineAppendsTheStretchesInside) {
    List<double> positions{-9, -8};
    ktLineShapeIntersections stretches(&positions);
    ktGetLinePolygonIntersections({2.5, 1}, std::numbers::pi / 2, LetterU(), 1e-9, stretches);
    EXPECT_THAT(positions, Pointwise(DoubleNear(1e-12), {-9, -8, -1, 2}));
}
