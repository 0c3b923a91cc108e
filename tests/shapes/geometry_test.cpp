#include <random>

#include "common/geometry/lines.h"
#include "common/geometry/rectangles.h"
#include "common/polygons/lineintersections.h"
#include "shapefixture.h"
#include "structure/shapes/fsboxes.h"
#include "structure/shapes/fsellipses.h"

namespace {

using Outline = std::vector<ktPlanPoint>;

/// Positive inside. It knows nothing of the shape but its outline.
double DistanceTo(const Outline& outline, const ktPlanPoint& point) {
    double distance = 1e300;
    int winding = 0;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const ktPlanPoint &a = outline[i], &b = outline[(i + 1) % outline.size()];
        distance = std::min(distance, ktGetDistanceFromLine(point, a, b));
        winding += ktGetWindingOfEdge(point, a, b);
    }
    return winding == 1 ? distance : -distance;  // so a clockwise outline contains nothing
}

/// The add command of each kind of shape, in which # stands for z, x and angle, S for a size and F for a flag, and
/// N for a small number of either sign.
class EveryShape : public Shapes, public testing::WithParamInterface<const char*> {
protected:
    double Between(double low, double high) { return std::uniform_real_distribution(low, high)(random_); }

    FsShape& AddAtRandom() {
        std::string command;
        for (const char c : std::string_view(GetParam())) {
            if (c == '#')
                command += ktFormat("%f,%f,%f", Between(-9, 9), Between(-9, 9), Between(-180, 360)).Str();
            else if (c == 'S' || c == 'N')
                command += std::to_string(c == 'S' ? Between(1, 4) : Between(-0.45, 0.45));
            else
                command += c == 'F' ? "01"[random_() % 2] : c;
        }
        return Add(command);
    }

private:
    std::mt19937 random_{26};
};

TEST_P(EveryShape, OutlineHitTestDistancesAndCutsAgree) {
    constexpr double kStep = 0.02, kSlack = 2e-3;  // the chords of the outline lie a little inside a curve
    for (int placement = 0; placement < 12; ++placement) {
        const FsShape& shape = AddAtRandom();
        SCOPED_TRACE(RecordOf(Shape(placement + 1)));
        const Outline outline = shape.GetOutline(kStep);
        ktPlanRect around = shape.GetOutlineRect(), bounds = shape.GetBounds();
        ktGrowRect(around, kSlack);
        ktGrowRect(bounds, kSlack);
        ktPlanRect reached = ktGetPointRect(outline.front());
        for (const ktPlanPoint& vertex : outline) {
            ASSERT_TRUE(ktIsPointInRect(around, vertex));
            ASSERT_TRUE(ktIsPointInRect(bounds, shape.GetPlacement().ToAbs(vertex)));
            ktAccumulatePoint(reached, vertex);
        }
        EXPECT_NEAR(reached.Width() + reached.Height(), around.Width() + around.Height(), 10 * kSlack);

        ktGrowRect(around, placement % 3 ? 0.5 : 6);
        for (int sample = 0; sample < 40; ++sample) {
            const ktPlanPoint point(Between(around.left, around.right), Between(around.bottom, around.top));
            const double depth = DistanceTo(outline, point), angle = Between(0, 360);
            if (std::abs(depth) < kSlack) continue;
            SCOPED_TRACE(ktFormat("(%.9g, %.9g) at %.9g", point.x, point.y, angle).Str());
            ASSERT_EQ(shape.ContainsPoint(shape.GetPlacement().ToAbs(point)), depth > 0);
            ASSERT_NEAR(shape.GetSignedDistance(point), depth, kSlack);
            double bottom = 0, top = 0;
            ASSERT_EQ(shape.GetBottomY(point, bottom) && shape.GetTopY(point, top), shape.Is3D() && depth > 0);

            ktLineShapeIntersections cut;
            shape.IntersectLine(cut, point, angle);
            const auto depthAt = [&](double s) {
                return DistanceTo(outline, ktGetPointAlong(point, ktRotateDegrees({1, 0}, angle), s));
            };
            for (const double s : {0.0, Between(-1, 1), Between(-4, 4)})
                ASSERT_TRUE(std::abs(depthAt(s)) < kSlack || cut.DoLineShapeIntersect(s, 0) == (depthAt(s) > 0)) << s;
            double nearest = -FsShape::kFarOutside;
            for (int i = 1; i <= cut.GetNumIntersections(); ++i) {
                double start = 0, end = 0;
                cut.GetIntersection(i, start, end);
                ASSERT_LT(std::abs(depthAt(start)) + std::abs(depthAt(end)), kSlack);
                nearest = std::min({nearest, std::abs(start), std::abs(end)});
            }
            ASSERT_NEAR(shape.GetDistanceAlong(point, angle), std::copysign(nearest, depth), 10 * kSlack);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Shapes, EveryShape,
                         testing::Values("addrectangle(1,#,S,S)", "addrighttriangle(1,#,S,S)", "addellipse(1,#,S,S)",
                                         "addcuboid(2,#,N,S,S,S)", "addcylinder(2,#,N,S,S,S)",
                                         "addrightprism(2,#,N,S,S,S,F)", "addpyramid(2,#,N,S,S,S,F)",
                                         "addellipsoid(2,#,N,S,S,S)", "addtruncatedellipsoidzx(2,#,N,S,S,S,N)",
                                         "addtruncatedellipsoidy(2,#,N,S,S,S,F,N)", "addlinearpath(1,#,6,S,S,S,12,-8)",
                                         "addsinusoidalpath(1,#,6,S,S,S,12,-8)", "addparabolicpath(1,#,6,-S,S,S,-12,8)",
                                         "addparabolicpath(1,#,2,5,1,1,30,0)",
                                         "addsinusoidalpath(1,#,6,6,0.5,0.5,-40,-40)", "addarc(1,#,S,70,1.5)",
                                         "addarc(1,#,-S,290,1)", "addpolygon(1,#,S,N,5,S,N,6,-S,S,N,0.7,-S,-S)"));

/// The heights that a body takes up along the line through its centre, summed by the midpoint rule.
double AreaOfCut(const FsShape& body, double angle) {
    constexpr int kNumSteps = 40'000;
    constexpr double kStep = 8.0 / kNumSteps;
    double area = 0;
    for (int i = 0; i < kNumSteps; ++i) {
        const ktPlanPoint point = ktRotateDegrees({(i + 0.5) * kStep - 4, 0}, angle);
        if (double bottom = 0, top = 0; body.GetBottomY(point, bottom) && body.GetTopY(point, top))
            area += (top - bottom) * kStep;
    }
    return area;
}

TEST_F(Shapes, CutsThroughBodiesHaveTheirAnalyticAreas) {
    const std::tuple<const char*, double, double> cases[] = {
        {"addcylinder(2,0,0,0,0,4,2,2)", 45, 4.44288},
        {"addcylinder(2,0,0,0,0,1,2,2)", 45, 2.70571},
        {"addellipsoid(2,0,0,0,0,4,3,2)", 30, 5.74906},
        {"addtruncatedellipsoidy(2,0,0,0,0,4,4,2,1,0.5)", 0, 1.22837},
        {"addtruncatedellipsoidy(2,0,0,0,0,4,4,2,0,0.5)", 0, 6.28319 - 1.22837},
        {"addtruncatedellipsoidzx(2,0,0,0,0,4,4,2,1)", 0, 1.22837},
        {"addcuboid(2,0,0,0,0,4,3,2)", 90, 6},
        {"addrightprism(2,0,0,0,0,4,3,2,0)", 90, 3},
        {"addpyramid(2,0,0,0,0,4,3,2,1)", 0, 4}};
    for (const auto& [command, angle, area] : cases) EXPECT_NEAR(AreaOfCut(Add(command), angle), area, 1e-3) << command;
}

TEST_F(Shapes, PrismsAndPyramidsPointTheWayTheyAreTold) {
    const std::tuple<const char*, double, double> cases[] = {{"addrightprism(2,0,0,0,7,2,2,2,1)", -1, 0.5},
                                                             {"addrightprism(2,0,0,0,7,2,2,2,0)", -0.5, 1},
                                                             {"addpyramid(2,0,0,0,7,2,2,2,1)", -1, 0},
                                                             {"addpyramid(2,0,0,0,7,2,2,2,0)", 0, 1}};
    for (const auto& [command, wantedBottom, wantedTop] : cases) {
        const FsShape& body = Add(command);
        double bottom = 9, top = 9;
        EXPECT_TRUE(body.GetBottomY({0.25, 0.5}, bottom) && body.GetTopY({0.25, 0.5}, top));
        EXPECT_EQ(std::pair(bottom, top), std::pair(wantedBottom, wantedTop)) << command;
    }
}

TEST_F(Shapes, ADraggedSideLeavesTheOppositeOneWhereItIs) {
    FsShape& box = Add("addrectangle(1,3,-1,35,2,1)");
    const auto corner = [&](int i) { return box.GetPlacement().ToAbs(box.GetCorner((i - 1) % 4 + 1)); };
    for (int side = 1; side <= 4; ++side) {
        const ktPlanPoint fixed = corner(side + 2), outward = ktGetVector(fixed, corner(side + 1));
        const ktPlanPoint target = ktGetPointAlong(corner(side), outward, 0.5);
        ASSERT_TRUE(box.MoveSide(side, target, 0.1, 0.2));
        EXPECT_LT(ktGetDistance(corner(side), target) + ktGetDistance(corner(side + 2), fixed), 1e-12);
        ASSERT_TRUE(box.MoveSide(side, ktGetPointAlong(target, outward, -5), 0.1, 0.2));
        EXPECT_LT(ktGetDistance(corner(side + 2), fixed), 1e-12);
        EXPECT_EQ(side % 2 ? box.GetSizeX() : box.GetSizeZ(), side % 2 ? 0.2 : 0.1);
    }
}

TEST_F(Shapes, ALensIsResizedByItsExtents) {
    for (const char* command :
         {"addtruncatedellipsoidzx(2,0,0,0,0,4,3,2,1)", "addtruncatedellipsoidy(2,0,0,0,0,4,3,2,0,-0.5)"}) {
        const FsShape& lens = Add(command);
        Do(lens.GetPath().Str() + ".setbounds(1,3,2,7)");
        const auto [left, top, right, bottom] = lens.GetBounds();
        EXPECT_LT(std::hypot(left - 1, right - 3) + std::hypot(bottom - 2, top - 7), 1e-12) << command;
    }
}

TEST_F(Shapes, AnOutlineStaysSmallAtAnyZoom) {
    const FsShape& ellipse = Add("addellipse(1,0,0,0,4,2)");
    EXPECT_EQ(ellipse.GetOutline(1).size(), 14u);
    EXPECT_EQ(ellipse.GetOutline(1e9).size(), 6u);
    for (const double step : {1e-12, 0.0}) EXPECT_LE(ellipse.GetOutline(step).size(), 20'000u);
}

TEST_F(Shapes, AStatementThatWouldLeaveInvalidGeometryChangesNothing) {
    Add("addtruncatedellipsoidy(2,1,2,3,4,4,3,2,1,0.5)");
    Add("addtruncatedellipsoidzx(2,1,2,3,4,4,3,2,1)");
    Run("@.objects[1].sizez=2*w");
    const std::string before = RecordOf(Document());
    const std::pair<const char*, const char*> cases[] = {
        {"@.objects[1].setpossize(0,0,-1,2)", "SizeZ = -1"},
        {"@.objects[1].sizex=0", "SizeX = 0"},
        {"@.objects[1].sizey=w-4", "SizeY = w-4 = -2"},
        {"@.objects[1].truncationy=1", "TruncationY = 1"},
        {"@.objects[1].setsize(0,1)", "SizeZ = 0"},
        {"@.objects[2].truncationz=-2", "TruncationZ = -2"},
        {"@.objects[2].sizez=2", "SizeZ = 2"},
        {"@.objects[1].startchange(); @.objects[1].angle=0; @.objects[1].upward=0; @.objects[1].sizey=1; "
         "@.objects[1].sizex=7; @.objects[1].finishchange()",
         "SizeY = 1"}};
    for (const auto& [statements, culprit] : cases) {
        EXPECT_THAT(FailureOf(Expanded(statements)),
                    HasSubstr(std::string("because ") + culprit + " would have left it invalid"));
        EXPECT_EQ(RecordOf(Document()), before) << statements;
    }
}

TEST_F(Shapes, ASizeThatStaysTheSameKeepsItsFormula) {
    Add("addcuboid(2,0,0,0,0,1,1,1)");
    Add("addlinearpath(1,8,0,0,4,0,1,1,0,0)");
    Run("@.objects[1].sizez=w; @.objects[1].sizex=w/2; @.objects[2].length=2*w");
    Run("@.objects[1].setsize(5,1); @.objects[1].setpossize(1,1,5,1); @.objects[2].setlengthoffset(4,1)");
    const std::string record = RecordOf(Document());
    EXPECT_THAT(record, HasSubstr("5.000000 \"w/2\" // sizez sizex"));
    EXPECT_THAT(record, HasSubstr("\"2*w\" 1.000000 1.000000"));
}

}  // namespace
