/*
 * Measures how far points lie from lines and segments, finds their feet, and finds where lines,
 * segments and curves cross. Several segment functions go through SegmentFrame, which restates the
 * problem with the segment on the x axis, so that y is the distance across it. Lines given by an
 * angle are handled with unit vectors and tangents, after vertical and parallel directions have
 * been dealt with. The curve search repeats the crossing of two infinite lines until it settles.
 * No state is kept between calls.
 */
#include "common/geometry/lines.h"

#include <limits>
#include <numbers>

#include "common/geometry/tolerance.h"
#include "common/geometry/vectors.h"

namespace {

using Point = PointT<double>;

/// Coordinates with their origin at a segment's start and their x axis along it. A segment without length leaves
/// the axes as they are.
class SegmentFrame {
public:
    SegmentFrame(const Point& start, const Point& end, double tol = kDefaultTolerance)
        : start_(start), length_(ktGetDistance(start, end)) {
        // The axis then stays (1, 0) with an axisLength_ of 1, so ToFrame and PointAt have no zero
        // to divide by. length_ still holds the real, tiny length.
        if (ktIsZeroWithin(length_, tol)) return;
        axis_ = ktGetVector(start, end);
        axisLength_ = length_;
    }

    double Length() const { return length_; }
    double Direction() const { return ktGetAngleRadians(axis_); }

    // The axis is scaled last, so that points exactly on the line get exactly y = 0.
    Point ToFrame(const Point& p) const {
        const Point offset = ktGetVector(start_, p);
        return {ktDot(axis_, offset) / axisLength_, ktCross(axis_, offset) / axisLength_};
    }
    Point PointAt(double distance) const { return ktGetPointAlong(start_, axis_, distance / axisLength_); }

private:
    Point start_;
    double length_;
    Point axis_{1, 0};
    double axisLength_ = 1;
};

/// Whether the range from `low` to `high` meets the range from 0 to `length`.
bool Reaches(double low, double high, double length, double tol) {
    // A range wholly before the start fails on `high`, one wholly past the end on `low`. With
    // length 5 and a small tolerance, -3 to -1 and 6 to 8 both miss, while -3 to 1 meets it.
    return ktIsAtMostWithin(low, length, tol) && (high >= 0 || ktIsZeroWithin(high, tol));
}

bool LiesWithin(double distance, double length, double tol) {
    return Reaches(distance, distance, length, tol);
}

bool IsDegenerate(const Point& a, const Point& b) {
    // The squared length is tested, so the threshold of DoubleIsZero applies to the square and not
    // to the length itself.
    const Point span = ktGetVector(a, b);
    return DoubleIsZero(ktDot(span, span));
}

/// Where the foot of p lies on the line through a and b: 0 at a and 1 at b.
double FootFraction(const Point& p, const Point& a, const Point& b) {
    const Point span = ktGetVector(a, b);
    // For a = (0, 0), b = (4, 0) and p = (1, 3) this is 4 / 16 = 0.25. The result is not limited
    // to 0..1.
    return IsDegenerate(a, b) ? 0 : ktDot(ktGetVector(a, p), span) / ktDot(span, span);
}

/// A sine or cosine below this is the rounding error of an angle that is a multiple of a right angle.
constexpr double kRoundingOfAngles = 1e-15;

// The cosine of the double nearest to a right angle is about 6e-17 and not 0, so an exact
// comparison would miss vertical lines.
bool IsVertical(double angle) {
    return std::abs(std::cos(angle)) < kRoundingOfAngles;
}

// Opposite directions count too, because a line runs both ways.
bool AreParallel(double angle1, double angle2) {
    const double between = ktGetAngleDifferenceRadians(angle1, angle2);
    return between < kRoundingOfAngles || DoublesAreEqual(between, std::numbers::pi);
}

// Needs a line that is not vertical; ktIntersectLines makes sure of that before it calls.
Point PointOfLineAt(double x, const Point& p, double angle) {
    return {x, p.y + (x - p.x) * std::tan(angle)};
}

}  // namespace

// The cross product with a unit vector is the distance itself: for q = (0, 0), angle 0 and p = (2,
// 3) it gives 3, and the dot product in ktGetDistanceAlongLine gives 2.
double ktGetDistanceFromLine(const Point& p, const Point& q, double angle) {
    return ktCross(ktPolarToCartesian(1, angle), ktGetVector(q, p));
}

double ktGetDistanceAlongLine(const Point& p, const Point& q, double angle) {
    return ktDot(ktPolarToCartesian(1, angle), ktGetVector(q, p));
}

// Joins the two parts as the sides of a right triangle. For a = (0, 0), b = (4, 0) and p = (7, 4)
// they are 3 along and 4 across, so the distance is 5.
double ktGetDistanceFromLine(const Point& p, const Point& a, const Point& b) {
    double along, across;
    ktGetDistanceFromLine(p, a, b, along, across);
    return ktGetVectorLen(along, across);
}

void ktGetDistanceFromLine(const Point& p, const Point& a, const Point& b, double& along, double& across) {
    if (IsDegenerate(a, b)) {
        along = 0;
        // A segment without length has no direction, so the whole distance goes into `across` and
        // the sum of squares in the caller still comes out right.
        across = ktGetDistance(p, a);
        return;
    }
    const SegmentFrame frame(a, b);
    const Point local = frame.ToFrame(p);
    // At most one of the two overshoots is positive, since the length is not negative. A foot
    // within the segment gives 0.
    along = std::max({0.0, -local.x, local.x - frame.Length()});
    across = std::abs(local.y);
}

double ktGetDistanceAlongLine(const Point& p, const Point& a, const Point& b) {
    return IsDegenerate(a, b) ? 0 : SegmentFrame(a, b).ToFrame(p).x;
}

Point ktGetNearestPointOnLine(const Point& p, const Point& a, const Point& b) {
    const double t = FootFraction(p, a, b);
    // Beyond an end the end itself is returned, free of rounding. Coinciding ends give t = 0 and
    // so a.
    return t <= 0 ? a : t >= 1 ? b : ktGetPointAlong(a, ktGetVector(a, b), t);
}

bool ktIsPointOnLine(const Point& p, const Point& q, double angle, double tol) {
    return ktIsZeroWithin(ktGetDistanceFromLine(p, q, angle), tol);
}

bool ktIsPointOnLine(const Point& p, const Point& a, const Point& b, double tol) {
    if (IsDegenerate(a, b)) return ktAreEqualWithin(p, ktGetMidpoint(a, b), tol);
    // Rounding errors grow with the coordinates, so the substitute tolerance scales with the end
    // farther from the origin. The ends differ here, so they cannot both be at the origin and make
    // it 0, which the strict test on `across` would never pass.
    if (tol <= 0) tol = kDoubleTolerance * std::max(ktGetDistance(a), ktGetDistance(b));
    double along, across;
    ktGetDistanceFromLine(p, a, b, along, across);
    return along <= tol && across < tol;
}

bool ktLineIsNearby(const Point& p, const Point& a, const Point& b, double tolAlong, double tolAcross) {
    // If a and b coincide the box is not turned: tolAlong then applies to x and tolAcross to y.
    const SegmentFrame frame(a, b);
    const Point local = frame.ToFrame(p);
    return local.x >= -tolAlong && local.x <= frame.Length() + tolAlong && std::abs(local.y) <= tolAcross;
}

bool ktIntersectLines(const Point& p1, double angle1, const Point& p2, double angle2, Point& out) {
    // All returns of false come before `out` is written, so it keeps its value.
    if (AreParallel(angle1, angle2) || (IsVertical(angle1) && IsVertical(angle2))) return false;
    if (IsVertical(angle1)) {
        // Taking x straight from the vertical line keeps the result exactly on it and avoids its
        // huge tangent.
        out = PointOfLineAt(p1.x, p2, angle2);
    } else if (IsVertical(angle2)) {
        out = PointOfLineAt(p2.x, p1, angle1);
    } else {
        const Point direction1 = ktPolarToCartesian(1, angle1);
        const Point direction2 = ktPolarToCartesian(1, angle2);
        const double sine = ktCross(direction1, direction2);
        if (DoubleIsZero(sine)) return false;
        // The distance from p1 along the first line. With p1 = (0, 0) at angle 0 and p2 = (3, -1)
        // at 45 degrees it is 2.83 / 0.707 = 4, so the lines cross at (4, 0).
        out = ktGetPointAlong(p1, direction1, ktCross(ktGetVector(p1, p2), direction2) / sine);
    }
    return true;
}

int ktIntersectLines(const Point& p1, const Point& p2, const Point& p3, const Point& p4, Point& s, Point& e, double& ds,
                     double& de, double tol) {
    const SegmentFrame frame(p1, p2, tol);
    const Point from = frame.ToFrame(p3);
    const Point to = frame.ToFrame(p4);
    const double rise = to.y - from.y;

    // Parallel within the tolerance, or p3-p4 is too short to tell. There is an overlap only if
    // both its ends lie on the axis.
    if (ktIsZeroWithin(rise, tol)) {
        if (!ktIsZeroWithin(from.y, tol) || !ktIsZeroWithin(to.y, tol)) return 0;
        const auto [low, high] = std::minmax(from.x, to.x);
        if (!Reaches(low, high, frame.Length(), tol)) return 0;
        // Cut to the first segment: 6 to 15 against a length of 10 leaves 6 to 10. Segments in
        // line that merely touch end to end also return 2, with s and e practically equal.
        ds = std::max(low, 0.0);
        de = std::min(high, frame.Length());
        s = frame.PointAt(ds);
        e = frame.PointAt(de);
        return 2;
    }

    // The share of p3-p4 at which y passes 0: from -2 to 6 the rise is 8 and the share 0.25.
    const double fraction = -from.y / rise;
    const double secondLength = ktGetDistance(p3, p4);
    // Turned into a distance first, so that the tolerance means the same on both segments.
    if (!LiesWithin(fraction * secondLength, secondLength, tol)) return 0;
    ds = std::lerp(from.x, to.x, fraction);
    if (!LiesWithin(ds, frame.Length(), tol)) return 0;
    s = frame.PointAt(ds);
    return 1;
}

int ktIntersectLines(const Point& p1, const Point& p2, const Point& p3, double angle3, Point& s, Point& e, double& ds,
                     double& de, double tol) {
    const SegmentFrame frame(p1, p2, tol);
    const Point local = frame.ToFrame(p3);
    // The slope as seen from the segment. The tangent of a near multiple of pi would leave a
    // rounding error, so parallel lines get a plain 0.
    const double slope = AreParallel(angle3, frame.Direction()) ? 0 : std::tan(angle3 - frame.Direction());

    // How far the line climbs over the segment's length. If that is within the tolerance, the
    // segment lies on the line as a whole or misses it.
    if (ktIsZeroWithin(frame.Length() * slope, tol)) {
        // Measured across the line: a segment as short as the tolerance gets here whatever its direction.
        const bool onLine = slope == 0 ? ktIsZeroWithin(local.y, tol) : ktIsPointOnLine(p1, p3, angle3, tol);
        if (!onLine) return 0;
        s = p1;
        e = p2;
        ds = 0;
        de = frame.Length();
        return 2;
    }

    // Goes down the slope from p3 to y = 0: from (3, 2) with slope 2 it arrives at 3 - 2 / 2 = 2.
    // A slope of 0 has returned above.
    ds = local.x - local.y / slope;
    if (!LiesWithin(ds, frame.Length(), tol)) return 0;
    s = frame.PointAt(ds);
    return 1;
}

bool ktIntersectLines(const Point& p1, const Point& p2, const Point& p3, const Point& p4, Point& out, double tol) {
    const double area = ktCross(ktGetVector(p1, p2), ktGetVector(p3, p4));
    // The cross product is an area, so it is compared with the square of the tolerance. A negative
    // tolerance is passed on unsquared, which would lose its sign.
    if (ktIsZeroWithin(area, tol < 0 ? tol : tol * tol)) return false;
    Point overlapEnd;
    double ds, de;
    // An overlap returns 2 and so counts as false, although `out` has been written by then.
    return ktIntersectLines(p1, p2, p3, p4, out, overlapEnd, ds, de, tol) == 1;
}

// The secant method: each step crosses the line with the chord through the last two points of the curve.
bool ktIntersectLineCurve(Point& pt, const Point& linePoint, double angle, double (*f)(double), double tol) {
    constexpr double kLeastSlope = 1e-4;
    constexpr int kMostSteps = 20;
    constexpr int kMostSetbacks = 5;
    if (std::abs(std::tan(angle)) < kLeastSlope) return false;

    const Point through = linePoint;  // the caller may have passed pt
    // The first chord joins the curve at the line's own point and at the caller's starting guess,
    // so the choice of pt.x steers which crossing is found.
    Point older(through.x, f(through.x));
    Point newer(pt.x, f(pt.x));
    const auto crossChord = [&] {
        return ktIntersectLines(through, angle, newer, ktGetAngleRadians(older, newer), pt);
    };
    if (!crossChord()) return false;

    double lastMiss = std::numeric_limits<double>::infinity();
    int setbacks = 0;
    for (int step = 0; step < kMostSteps; ++step) {
        const Point guess = pt;
        // The guess lies on the line; the new curve point has the same x. Their vertical gap is
        // the miss, and without one pt is already the answer.
        older = std::exchange(newer, Point(guess.x, f(guess.x)));
        if (DoublesAreEqual(newer.y, guess.y)) return true;

        const double miss = std::abs(newer.y - guess.y);
        // Counts the steps that made the miss larger, in a row or not, and gives up at the sixth.
        // The first step is compared with infinity and so cannot be one.
        if (miss > std::exchange(lastMiss, miss) && ++setbacks > kMostSetbacks) return false;
        if (!crossChord()) return false;
        if (ktAreEqualWithin(pt, guess, tol)) return true;
    }
    return false;
}

bool ktIntersectLineCurve(Point& pt, const Point& p1, const Point& p2, double (*f)(double), double tol) {
    // The search treats the segment as an infinite line, so a crossing found beyond its ends is
    // rejected afterwards unless it is within tol of one.
    if (!ktIntersectLineCurve(pt, ktGetMidpoint(p1, p2), ktGetAngleRadians(p1, p2), f, tol)) return false;
    const double t = FootFraction(pt, p1, p2);
    return (t >= 0 && t <= 1) || ktAreEqualWithin(pt, p1, tol) || ktAreEqualWithin(pt, p2, tol);
}
