/*
 * Keeps a placement's plane, coordinates and angle consistent when it is built, copied or
 * compared, and rebuilds the two cached transforms when the header's check finds them out of date.
 */
#include "common/geometry/placement.h"

#include "common/numbers/ktnumeric.h"

KTPlacement::KTPlacement(double u, double v, double angle, int xyPlane)
    : x(xyPlane ? u : v), y(xyPlane ? v : 0.0), z(xyPlane ? 0.0 : u), angle(angle), xyPlane(xyPlane) {}

KTPlacement::KTPlacement(const KTPlacement& other)
    : x(other.x.GetValue()),
      y(other.y.GetValue()),
      z(other.z.GetValue()),
      angle(other.angle.GetValue()),
      xyPlane(other.xyPlane) {}

KTPlacement& KTPlacement::operator=(const KTPlacement& other) {
    CopyFrom(nullptr, other);
    return *this;
}

void KTPlacement::CopyFrom(ktNameSpace* ns, const KTPlacement& other) {
    if (this == &other) return;
    // Set first, because the lines below use it to choose the second coordinate to copy and the
    // one to clear.
    xyPlane = other.xyPlane;
    x.CopyFrom(ns, other.x);
    (xyPlane ? y : z).CopyFrom(ns, xyPlane ? other.y : other.z);
    (xyPlane ? z : y) = 0.0;
    angle.CopyFrom(ns, other.angle);
}

bool KTPlacement::operator==(const KTPlacement& other) const {
    // Negated on both sides so that different nonzero values count as the same plane.
    return !xyPlane == !other.xyPlane && DPointsAreEqual_(GetPlanePosition(), other.GetPlanePosition()) &&
           DoublesAreEqual(angle.GetValue(), other.angle.GetValue());
}

void KTPlacement::UpdateTransformMatrices(const PointT<double>& position, double turn) const {
    toAbsMatrix.Set(turn, position.x, position.y);
    toObjMatrix.SetInverse(turn, position.x, position.y);
    builtAngle = turn;
}
