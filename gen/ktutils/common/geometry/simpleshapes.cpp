/*
 * Gives rectangles and ellipses their text form, sizing and geometry from a width and a height
 * centred on the origin. The shared base reads, writes, compares and blends the two parameters,
 * while the containment tests and bounds work from half of each. Rotation asks AxesAfterTurn
 * first: a quarter turn just exchanges the sides, and at other angles the rectangle goes on as a
 * polygon.
 */
#include "common/geometry/simpleshapes.h"

#include <array>
#include <limits>

#include "common/errors/kterror.h"
#include "common/geometry/polygonshapes.h"
#include "common/geometry/shapedetails.h"
#include "common/geometry/vectors.h"
#include "common/parameters/changevalue.h"

KT_IMPLEMENT_CLASS(KTRectangle, KTShape)
KT_IMPLEMENT_CLASS(KTEllipse, KTShape)

using namespace shape_details;

namespace {

using Point = PointT<double>;

/// Anticlockwise from the lower left.
std::array<Point, 4> Corners(const Point& half) {
    return {{{-half.x, -half.y}, {half.x, -half.y}, {half.x, half.y}, {-half.x, half.y}}};
}

/// Below 1 inside the ellipse with these semi-axes, 1 on it.
double EllipseLevel(const Point& p, const Point& half) {
    // A flat ellipse would otherwise divide by zero, and 0/0 gives NaN; infinity fails the
    // comparisons with 1, so the point counts as outside.
    if (DoubleIsZero(half.x) || DoubleIsZero(half.y)) return std::numeric_limits<double>::infinity();
    // For semi-axes 4 and 2 the point (2, 1) becomes (0.5, 0.5), which is level 0.5.
    const Point scaled(p.x / half.x, p.y / half.y);
    return ktDot(scaled, scaled);
}

template <class Shape>
std::unique_ptr<KTShape> QuarterTurned(const Shape& shape, Axes axes) {
    // The constructors take doubles, so the result holds present values, not expressions.
    return axes == Axes::kept ? std::make_unique<Shape>(shape.width, shape.height)
                              : std::make_unique<Shape>(shape.height, shape.width);
}

}  // namespace

// KTCentredShape

void KTCentredShape::CopyFrom(ktNameSpace* ns, const KTCentredShape& other) {
    ::SetNameSpace(this, ns);
    width.CopyFrom(ns, other.width);
    height.CopyFrom(ns, other.height);
}

bool KTCentredShape::operator==(const KTShape& other) const {
    if (other.type != type) return false;
    const auto& same = static_cast<const KTCentredShape&>(other);
    return width.ExpressionEquals(same.width) && height.ExpressionEquals(same.height);
}

CheckSum KTCentredShape::GetCheckSum() const {
    CheckSum sum = StartCheckSum();
    sum.Append(width.GetValue());
    sum.Append(height.GetValue());
    return sum;
}

KTString KTCentredShape::getDefString() const {
    return KTString(GetKeyword()) + '(' + width.Write() + ',' + height.Write() + ')';
}

bool KTCentredShape::ParseString(const char* arguments) {
    // Reading stops at the first failure, so width may already have changed when a bad height
    // makes this return false.
    if (ArgumentReader(GetNameSpace(), arguments).Read(width, height)) return true;
    SyntaxErr("Invalid %s parameters: %s\n   required format: %s\n", GetNoun(), arguments,
              getDefStringComment().Chars());
    return false;
}

void KTCentredShape::SetToWeighted(const KTShape& a, const KTShape& b, const WeightType& w) {
    if (a.type != type || b.type != type) return error.set("Cannot created weighted shape  - incompatible geometry\n");
    const auto& first = static_cast<const KTCentredShape&>(a);
    const auto& last = static_cast<const KTCentredShape&>(b);
    setSize(weightedVal(first.width.GetValue(), last.width.GetValue(), w.x),
            weightedVal(first.height.GetValue(), last.height.GetValue(), w.y));
}

void KTCentredShape::getSize(double& w, double& h) const {
    w = width;
    h = height;
}

RectT<double> KTCentredShape::getBoundingRect() const {
    const Point half = GetHalfSize();
    // Left, top, right, bottom: a 4 by 2 shape gives -2, 1, 2, -1.
    return {-half.x, half.y, half.x, -half.y};
}

double KTCentredShape::GetMinLinearDimension() const {
    return std::min(width.GetValue(), height.GetValue());
}

void KTCentredShape::setSize(double w, double h) {
    ktChangeValue(width, w);
    ktChangeValue(height, h);
}

void KTCentredShape::Expand(double d) {
    // Both sides move out by d, so a width of 10 with d = 1.5 becomes 13. A negative d shrinks the
    // shape, with no stop at zero.
    width += 2 * d;
    height += 2 * d;
}

void KTCentredShape::OnPublish() {
    KTShape::OnPublish();
    PublishVar("width", width, KTString("width of ") + GetNoun() + " in " + ktMicronsString);
    PublishVar("height", height, KTString("height of ") + GetNoun() + " in " + ktMicronsString);
}

// KTRectangle

bool KTRectangle::Contains(const Point& p, double tol, bool& onEdge) const {
    const Point half = GetHalfSize();
    const Point mirrored(std::abs(p.x), std::abs(p.y));
    const bool atSide = DoublesAreEqual(mirrored.x, half.x, tol);
    const bool atTopOrBottom = DoublesAreEqual(mirrored.y, half.y, tol);
    const bool inside = (atSide || mirrored.x <= half.x) && (atTopOrBottom || mirrored.y <= half.y);
    // Being level with a side is not enough: for a half size of (2, 1) and a small tolerance, (2,
    // 3) sets atSide but lies above the top, so it is neither inside nor on the edge.
    onEdge = inside && (atSide || atTopOrBottom);
    return inside;
}

bool KTRectangle::Contains(const Point& p, double tol) const {
    bool onEdge;
    return Contains(p, tol, onEdge);
}

bool KTRectangle::Contains(const Point& p) const {
    const Point half = GetHalfSize();
    return std::abs(p.x) <= half.x && std::abs(p.y) <= half.y;
}

RectT<double> KTRectangle::getBoundingRectWithPlacement(const KTPlacement& placement) const {
    return PlacedBounds(placement, Corners(GetHalfSize()));
}

double KTRectangle::getBoundingCircle() const {
    return ktGetDistance(GetHalfSize());
}

std::unique_ptr<KTShape> KTRectangle::CreateRotatedShape(double angle) const {
    if (const std::optional<Axes> axes = AxesAfterTurn(angle)) return QuarterTurned(*this, *axes);
    return KTPolygon(Corners(GetHalfSize())).CreateRotatedShape(angle);
}

// KTEllipse

bool KTEllipse::Contains(const Point& p, double tol, bool& onEdge) const {
    const Point half = GetHalfSize();
    if (tol < 0) {
        // A negative tolerance tests the point alone, and the edge is then a level of exactly 1.
        const double level = EllipseLevel(p, half);
        onEdge = level == 1;
        return level <= 1;
    }
    // One probe inside is enough to contain the point, and a mixture means the edge is near. With
    // semi-axes 2 and 1 and a tolerance of 0.1, (2.05, 0) is outside but its left probe (1.95, 0)
    // is inside, so both results are true.
    const std::array<Point, 5> probes{{p, {p.x + tol, p.y}, {p.x - tol, p.y}, {p.x, p.y + tol}, {p.x, p.y - tol}}};
    const auto inside = std::ranges::count_if(probes, [&](const Point& q) { return EllipseLevel(q, half) <= 1; });
    onEdge = inside > 0 && inside < std::ssize(probes);
    return inside > 0;
}

bool KTEllipse::Contains(const Point& p, double tol) const {
    bool onEdge;
    return Contains(p, tol, onEdge);
}

bool KTEllipse::Contains(const Point& p) const {
    return EllipseLevel(p, GetHalfSize()) <= 1;
}

RectT<double> KTEllipse::getBoundingRectWithPlacement(const KTPlacement& placement) const {
    const Point half = GetHalfSize();
    const ktTransformMatrix& turn = placement.GetToAbsMatrix();
    RectT<double> box = ktGetPointRect(placement.GetPlanePosition());
    // The farthest reach of a turned ellipse along an axis is the hypotenuse of its semi-axes'
    // shares in that axis. Semi-axes 3 and 1 after a quarter turn reach 1 along x and 3 along y.
    ktGrowRect(box, std::hypot(turn.m00 * half.x, turn.m01 * half.y), std::hypot(turn.m10 * half.x, turn.m11 * half.y));
    return box;
}

double KTEllipse::getBoundingCircle() const {
    const Point half = GetHalfSize();
    return std::max(half.x, half.y);
}

std::unique_ptr<KTShape> KTEllipse::CreateRotatedShape(double angle) const {
    // A circle looks the same after any turn, so it must be recognised before AxesAfterTurn can
    // refuse the angle.
    const std::optional<Axes> axes = DoublesAreEqual(width, height) ? Axes::kept : AxesAfterTurn(angle);
    return axes ? QuarterTurned(*this, *axes) : nullptr;
}
