/*
 * Works out how one side of an object can be dragged, and writes the statements for a moved
 * polygon side. A uiSide copies four corners when it is made: the two ends and the corner beyond
 * each. GetWay derives the bisector from them, and both the grip and the projection of a dragged
 * point are built on that.
 */
#include "editor/views/sides.h"

#include <numbers>

#include "common/geometry/lines.h"
#include "common/numbers/ktnumeric.h"
#include "editor/placed/ktappplacedobject.h"
#include "editor/views/viewstatement.h"

using Point = PointT<double>;

bool uiIsUpright(double angle) {
    constexpr double kTolerance = 1e-5;
    // The remainder lies between -45 and 45, so 270 gives 0 and counts as upright, while 100 gives
    // 10 and does not.
    return std::abs(std::remainder(angle, 90)) <= kTolerance;
}

uiSide::uiSide(const ktAppPlacedObject& object, int numCorners, int side) {
    if (side < 1 || side > numCorners) return;
    // Corner numbers wrap round. Side 4 of 4 runs from corner 4 to corner 1, with corner 3 before
    // it and corner 2 after it.
    const int next = ktGetIncrementInRange(side, 1, numCorners);
    before_ = object.GetCorner(ktGetDecrementInRange(side, 1, numCorners));
    start_ = object.GetCorner(side);
    end_ = object.GetCorner(next);
    after_ = object.GetCorner(ktGetIncrementInRange(next, 1, numCorners));
}

bool uiSide::LiesAt(const Point& start, const Point& end) const {
    return DPointsAreEqual_(start_, start) && DPointsAreEqual_(end_, end);
}

uiSide::Way uiSide::GetWay() const {
    // For the side from (1, 0) to (1, 1) of a unit square the neighbours run at 0 and pi, which
    // gives the direction 0, straight across the side. They are parallel and have no common point,
    // so the middle of the side serves as the apex.
    const double arriving = ktGetAngleRadians(before_, start_), leaving = ktGetAngleRadians(end_, after_);
    Way way{.apex = {}, .direction = (leaving + arriving - std::numbers::pi) / 2};
    if (!ktIntersectLines(start_, arriving, end_, leaving, way.apex)) way.apex = ktGetMidpoint(start_, end_);
    // When the neighbours lie on opposite sides of this one, the formula gives the wrong one of
    // the two bisectors. With (0, 0) before and (2, 1) after the same side both run at 0, which
    // yields -pi / 2, along the side; a quarter turn puts it right.
    if (Point crossing; ktIntersectLines(start_, end_, before_, after_, crossing, 0))
        way.direction += std::numbers::pi / 2;
    return way;
}

Point uiSide::GetGrip() const {
    const auto [apex, direction] = GetWay();
    Point grip;
    return ktIntersectLines(apex, direction, start_, ktGetAngleRadians(start_, end_), grip)
               ? grip
               : ktGetMidpoint(start_, end_);
}

Point uiSide::ProjectOnWay(const Point& point) const {
    const auto [apex, direction] = GetWay();
    // Goes from the apex along a unit vector by the signed distance of the point's foot on the
    // way.
    return ktGetPointAlong(apex, ktPolarToCartesian(1, direction), ktGetDistanceAlongLine(point, apex, direction));
}

KTString uiGetSideScript(const ktAppPlacedObject& polygon, int side) {
    KTString script = Call(polygon.GetPath(), "startchange");
    // The second corner wraps too: side 5 of 5 writes corners 5 and 1.
    for (const int i : {side, ktGetIncrementInRange(side, 1, polygon.GetNumCorners())})
        uiAppendLine(script, uiCall(polygon, "setvertex", i, polygon.GetCorner(i).x, polygon.GetCorner(i).y));
    uiAppendLine(script, Call(polygon.GetPath(), "finishchange"));
    return script;
}
