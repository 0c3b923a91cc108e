/*
 * Crosses lines with circles and ellipses and measures ellipses. Both kinds of crossing are
 * reduced to the middle of a chord and the square of half its length, both measured along the
 * line, from which ChordEnds makes the points. The segment version filters the result of the full
 * line. Distances from an ellipse are found by bisection in one quadrant, after the near-circular
 * and flat cases have been dealt with.
 */
#include "common/geometry/ellipses.h"

#include <numbers>

#include "common/geometry/lines.h"
#include "common/geometry/tolerance.h"
#include "common/geometry/vectors.h"

namespace {

using Point = PointT<double>;

/// The ends of a chord on the line through p, from the position of its middle and the square of half its length.
int ChordEnds(const Point& p, const Point& direction, double middle, double halfLengthSquared, Point& out1,
              Point& out2) {
    // Written as a negation so that NaN is turned away along with negative values.
    if (!(halfLengthSquared >= 0)) return 0;
    const double halfLength = std::sqrt(halfLengthSquared);
    // Computed before out1 is written, because out1 may be the same object as p.
    const Point nearEnd = ktGetPointAlong(p, direction, middle - halfLength);
    out1 = ktGetPointAlong(p, direction, middle + halfLength);
    out2 = nearEnd;
    return DoubleIsZero(halfLengthSquared) ? 1 : 2;
}

/// The point of the ellipse that is nearest to p, which lies in the first quadrant. Along that quarter of the
/// ellipse the distance first falls and then rises, so bisection on its slope cannot fail.
Point NearestInFirstQuadrant(const Point& p, double a, double b) {
    // 53 halvings shrink the quarter turn to about 1.7e-16, roughly the resolution of a double.
    constexpr int kHalvings = 53;
    double low = 0;
    double high = std::numbers::pi / 2;
    Point nearest;
    for (int i = 0; i < kHalvings; ++i) {
        const double middle = (low + high) / 2;
        const Point unit = ktPolarToCartesian(1, middle);
        nearest = {a * unit.x, b * unit.y};
        const Point tangent(-a * unit.y, b * unit.x);
        // The tangent points towards larger angles. A negative product means that the distance
        // still falls that way, so the nearest point lies in the upper half.
        const bool falling = ktDot(ktGetVector(p, nearest), tangent) < 0;
        (falling ? low : high) = middle;
    }
    return nearest;
}

}  // namespace

int ktIntersectLineCircle(const Point& p, double angle, const Point& centre, double r, Point& out1, Point& out2) {
    const Point direction = ktPolarToCartesian(1, angle);
    const Point toCentre = ktGetVector(p, centre);
    const double across = ktCross(direction, toCentre);
    // The square of half the chord, r² - across², as a product, which loses less precision when
    // the two are nearly equal. With r = 5 and across = 3 it is 2 * 8 = 16, so the ends lie 4 from
    // the middle.
    return ChordEnds(p, direction, ktDot(direction, toCentre), (r - across) * (r + across), out1, out2);
}

int ktIntersectLineCircle(const Point& p1, const Point& p2, const Point& centre, double r, Point& out1, Point& out2) {
    const double angle = ktGetAngleRadians(p1, p2);
    const double length = ktGetDistance(p1, p2);
    // Grows with the larger of length and radius, so that a crossing right at an end of the
    // segment is not lost to rounding.
    const double rounding = kDoubleTolerance * std::max(length, std::abs(r));
    const auto onSegment = [&](const Point& crossing) {
        const double distance = ktGetDistanceAlongLine(crossing, p1, angle);
        return distance >= -rounding && distance <= length + rounding;
    };

    Point far, near;
    const int onLine = ktIntersectLineCircle(p1, angle, centre, r, far, near);
    const bool keepFar = onLine >= 1 && onSegment(far);
    // A touching line yields one point, so the second is not tested and cannot be counted twice.
    const bool keepNear = onLine == 2 && onSegment(near);
    // A single remaining point ends up in out1, whichever of the two it was.
    out1 = keepFar ? far : near;
    out2 = near;
    return keepFar + keepNear;
}

int ktIntersectLineEllipse(const Point& p, double angle, const Point& centre, double a, double b, Point& out1,
                           Point& out2) {
    const Point direction = ktPolarToCartesian(1, angle);
    const Point toCentre = ktGetVector(p, centre);
    // The square of the distance from the centre at which a line of this direction touches the ellipse.
    const double reach = a * a * direction.y * direction.y + b * b * direction.x * direction.x;
    // Zero when the ellipse is a point, or is flat and lies in the line's direction; the divisions
    // below would fail.
    if (DoubleIsZero(reach)) return 0;

    const double across = ktCross(direction, toCentre);
    const double middle = (b * b * direction.x * toCentre.x + a * a * direction.y * toCentre.y) / reach;
    const double stretch = a * b / reach;
    const double margin = reach - across * across;
    // ChordEnds cannot catch this for a flat ellipse: stretch is 0 there, and the product would be
    // -0, which passes its test and would count as touching.
    if (margin < 0) return 0;
    return ChordEnds(p, direction, middle, stretch * stretch * margin, out1, out2);
}

double ktGetEllipseCircumference(double a, double b) {
    if (a < 0 || b < 0) return 0;
    // Exact for a circle: with a = b = r it is π(6r - 4r) = 2πr.
    return std::numbers::pi * (3 * (a + b) - std::sqrt((a + 3 * b) * (3 * a + b)));
}

double ktGetDistanceFromEllipsePerimeter(const Point& p, double a, double b, double tol) {
    if (ktAreEqualWithin(a, b, tol)) return a - ktGetDistance(p);
    const bool noWidth = ktIsZeroWithin(a, tol);
    const bool noHeight = ktIsZeroWithin(b, tol);
    if (noWidth || noHeight) {
        const Point end(noWidth ? 0 : a, noHeight ? 0 : b);
        // A flat ellipse has no inside, so the distance is negated throughout.
        return -ktGetDistanceFromLine(p, Point(-end.x, -end.y), end);
    }

    // The ellipse is symmetric about both axes, so mirroring p into the first quadrant leaves its
    // distance unchanged.
    const Point mirrored(std::abs(p.x), std::abs(p.y));
    const double distance = ktGetDistance(mirrored, NearestInFirstQuadrant(mirrored, std::abs(a), std::abs(b)));
    return ktGetVectorLen(p.x / a, p.y / b) < 1 ? distance : -distance;
}

double ktGetArcApproximationAngle(double x) {
    // A chord over the angle t strays from the arc by about r * t² / 8, so this stays near an
    // eighth of the error allowed. For x = 100 the angle is 0.1 and the deviation 0.00125 r,
    // against 0.01 r allowed.
    return std::sqrt(1 / x);
}
