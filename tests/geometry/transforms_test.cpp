/*
 * Checks the conversions between object, absolute and screen coordinates, from single matrices to
 * nested frames, placements with variable parameters and the mapping of a user area onto pixels.
 * Frames and placements turn a point first and then shift it, and the way back undoes both. The
 * screen tests build their mapping with View, which sets the user area and then the device area.
 */
#include "common/geometry/transforms.h"

#include <numbers>

#include "common/geometry/placement.h"
#include "common/geometry/recttransform.h"
#include "geometrysupport.h"

namespace {

// The user area is given as left, top, right and bottom, the device area as x, y, width and
// height.
RectTransform View(const Rect& user, const DevRect& device = {0, 0, 100, 100}) {
    RectTransform view;
    view.SetUsrRect(user);
    view.SetDevRect(device);
    return view;
}

}  // namespace

TEST(TransformMatrix, QuarterTurnsAreExact) {
    // Compared exactly, since the cosine of a rounded pi / 2 would leave a remainder of about
    // 6e-17.
    EXPECT_EQ(ktTransformMatrix(90, 0, 0).Multiply(Point(1, 0)), Point(0, 1));
    EXPECT_EQ(ktTransformMatrix(180, 0, 0).Multiply(Point(1, 0)), Point(-1, 0));
}

TEST(TransformMatrix, SpaceRotationsAreRightHandedAndApplyRightToLeft) {
    ktTransform3dMatrix aboutX, aboutY, aboutZ, shift;
    aboutX.loadRotationOX(std::numbers::pi / 2);
    aboutY.loadRotationOY(std::numbers::pi / 2);
    aboutZ.loadRotationOZ(std::numbers::pi / 2);
    shift.loadTranslation(10, 20, 30);
    // The rightmost matrix acts first: (1, 2, 3) becomes (1, -3, 2), (2, -3, -1), then (3, 2, -1),
    // and the shift gives (13, 22, 29). The fourth coordinate, 1, lets the shift take effect.
    const Point3dT<double> p = shift * aboutZ * aboutY * aboutX * Point3dT<double>{1, 2, 3, 1};
    EXPECT_TRUE(Near(Point(p.x, p.y), {13, 22}));
    EXPECT_TRUE(Near(Point(p.z, p.w), {29, 1}));
}

TEST(MatrixStack, AppliesTheInnermostFrameFirst) {
    ktMatrixStack stack;
    EXPECT_EQ(stack.ToAbs(200.0), 200);
    stack.PushMatrix(30, 5, 0);
    stack.PushMatrix(170, 1, 0);
    // The inner origin (1, 0) turned by 30 degrees and shifted by 5.
    const Point origin(5 + std::sqrt(0.75), 0.5);
    EXPECT_TRUE(Near(stack.ToAbs(Point(0, 0)), origin));
    EXPECT_TRUE(Near(stack.ToObj(stack.ToAbs(Point(2, 3))), {2, 3}));
    // 30 + 170 = 200 is brought into range as -160, while the empty stack above returned 200
    // unchanged.
    EXPECT_NEAR(stack.ToAbs(0.0), -160, 1e-12);
    EXPECT_FALSE(stack.IsTranslation());
    stack.PopMatrix();
    EXPECT_TRUE(Near(stack.ToAbs(Point(1, 0)), origin));
    stack.PopMatrix();
    stack.PushMatrix(0, 3, 4);
    EXPECT_TRUE(stack.IsTranslation());
}

TEST(Placement, FollowsItsVariablesAndOnlyCopyFromKeepsThem) {
    Variables names(90);
    KTPlacement placement(2, 3, 0, 0);
    placement.x.SetExpression(&names, "w/2");
    placement.angle.SetExpression(&names, "w");
    // In this plane the parameter x is the vertical coordinate. It is 90 / 2 = 45, and (1, 0)
    // turned by 90 degrees adds 1, giving (2, 46).
    EXPECT_TRUE(Near(placement.ToAbs({1, 0}), {2, 46}));

    // Copying this way stores the present values, so the later change of w doesn't reach it.
    const KTPlacement frozen = placement;
    KTPlacement linked;
    linked.CopyFrom(&names, placement);
    names.w->SetValue(180.0);
    EXPECT_TRUE(Near(placement.ToObj({1, 90}), {1, 0}));
    EXPECT_TRUE(Near(frozen.ToAbs({1, 0}), {2, 46}));
    EXPECT_TRUE(linked == placement);
    EXPECT_TRUE(frozen != placement);
}

TEST(Placement, AssignmentAcrossPlanesLosesNoCoordinate) {
    for (const int plane : {0, 1}) {
        // The target starts in the other plane, so assignment must bring the plane along with the
        // coordinates.
        KTPlacement target(7, 8, 9, !plane);
        target = KTPlacement(2, 3, 0, plane);
        EXPECT_EQ(target.xyPlane, plane);
        EXPECT_EQ(target.ToAbs({0, 0}), Point(2, 3));
    }
}

TEST(RectTransform, MapsBothWaysAndRoundsAwayFromZero) {
    const RectTransform view = View({0, 10, 10, 0}, {0, 20, 100, 100});
    EXPECT_EQ(view.ToDev(0, 10), DevPoint(0, 20));
    // One unit is 10 pixels, so -0.25 gives -2.5, which rounds to -3.
    EXPECT_EQ(view.ToDev(-0.25, 0), DevPoint(-3, 120));
    EXPECT_EQ(view.ToUsr(50, 40), Point(5, 8));
    // The top value 2 lies below the bottom value 6, so the height comes out as -40. The validated
    // form below reorders the edges to start at 60 with height 40.
    EXPECT_EQ(view.ToDev(Rect(1, 2, 3, 6)), DevRect(10, 100, 20, -40));
    EXPECT_EQ(view.ToDevValidated(Rect(1, 2, 3, 6)), DevRect(10, 60, 20, 40));
    EXPECT_EQ(view.ToUsrValidated({10, 100, 20, -40}), Rect(1, 6, 3, 2));
    // Part pixels are cut off: 2.9 counts as 2, which is 0.2 units.
    EXPECT_DOUBLE_EQ(pixels_to_units_x(2.9, view), 0.2);
}

TEST(RectTransform, GivesValidPixelsForAnything) {
    constexpr int kLimit = RectTransform::kMaxDevCoordinate;
    EXPECT_EQ(View({0, 10, 10, 0}).ToDev(1e12, 1e300), DevPoint(kLimit, -kLimit));
    EXPECT_LE(std::abs(View({1, 1, 1, 1}).ToDev(1, 1).x), kLimit);
    // A device area without size is treated as one pixel each way.
    EXPECT_EQ(View({0, 10, 10, 0}, {0, 0, 0, 0}).ToDev(10, 0), DevPoint(1, 1));
}

TEST(RectTransform, AnglesAndHitsAreMeasuredOnTheScreen) {
    const RectTransform view = View({0, 100, 50, 0});
    // A unit is 2 pixels across but 1 up, so 45 degrees appears as atan(1 / 2).
    EXPECT_NEAR(view.ToDevAngle(45), 26.565051177, 1e-8);
    // Swapped left and right edges mirror the angle to 180 - 30; swapped top and bottom edges,
    // below, reverse its sign.
    EXPECT_NEAR(View({100, 100, 0, 0}).ToDevAngle(30), 150, 1e-12);
    EXPECT_NEAR(View({0, 0, 100, 100}).ToDevAngle(30), -30, 1e-12);
    // 1.5 units across are 3 pixels, so the limit is inclusive for points. For lines, 2.9 pixels
    // hit but 3 don't.
    EXPECT_TRUE(ktIsPointHit({1.5, 0}, {0, 0}, view, 3));
    EXPECT_FALSE(ktIsPointHit({2, 0}, {0, 0}, view, 3));
    EXPECT_TRUE(ktIsLineHit({5, 2.9}, {0, 0}, {10, 0}, view, 3));
    EXPECT_FALSE(ktIsLineHit({5, 3}, {0, 0}, {10, 0}, view, 3));
    EXPECT_FALSE(ktIsLineHit({12, 0}, {0, 0}, {10, 0}, view, 3));
    // A line of no length can still be hit, like a point.
    EXPECT_TRUE(ktIsLineHit({0, 2}, {0, 0}, {0, 0}, view, 3));
}
