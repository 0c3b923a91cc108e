/*
 * Works out the figure that an upright plane cuts from a body, then answers hit tests and gives
 * outlines from it. The constructor writes the local z and x as linear functions of the distance
 * along the plane, and picks the kind of cut by the dynamic type of the body. The result goes
 * through SetPolygon or SetEllipse, which leave the object without a cut if nothing of any extent
 * remains. Later calls look at ellipse_ first and turn to polygon_ without it. GetCrossings and
 * GetEllipsePoint read ellipse_ unchecked, so they may be called only when it is set.
 */
#include "structure/shapeviews/bodycut.h"

#include <limits>
#include <numbers>

#include "common/geometry/lines.h"
#include "common/geometry/rectangles.h"
#include "common/numbers/ktnumeric.h"
#include "structure/shapes/fsboxes.h"
#include "structure/shapes/fsellipses.h"

namespace {

using Point = PointT<double>;
using Rect = RectT<double>;

constexpr double kEndless = std::numeric_limits<double>::infinity();
constexpr double kWholeTurn = 2 * std::numbers::pi;
/// A component of the direction below this is a rounding error of a quarter turn.
constexpr double kParallel = 1e-9;
// Limits for the steps of one arc: the lower keeps a small arc curved, the upper bounds the number
// of points when the step is tiny.
constexpr double kLeastSteps = 6, kMostSteps = 20000;

/// Distances along the plane.
struct Stretch {
    // Written as a negation so that NaN counts as empty too, like a stretch of length 0.
    bool IsEmpty() const { return !(from < to); }
    Stretch Within(const Stretch& other) const { return {std::max(from, other.from), std::min(to, other.to)}; }

    // By default the whole line, which leaves another stretch unchanged in Within.
    double from = -kEndless;
    double to = kEndless;
};

/// One local coordinate along the plane.
struct Coordinate {
    double At(double distance) const { return start + rate * distance; }
    // Meant for a coordinate in its original unit, whose rate is a component of a unit vector.
    // After In() the rate also depends on the size of the body.
    bool IsConstant() const { return std::abs(rate) < kParallel; }
    Coordinate In(double unit) const { return {start / unit, rate / unit}; }
    Stretch Between(double low, double high) const {
        // A constant coordinate is in the range everywhere or nowhere; {0, 0} is the empty
        // stretch.
        if (IsConstant()) return low <= start && start <= high ? Stretch() : Stretch{0, 0};
        // A negative rate swaps the ends: start 1 and rate -0.5 between -2 and 2 give 6 and -2,
        // hence -2 to 6. The braces matter, as minmax then returns values and not references to
        // temporaries.
        const auto [from, to] = std::minmax({(low - start) / rate, (high - start) / rate});
        return {from, to};
    }

    double start;
    double rate;
};

/// The cut through the ellipsoid u^2 + v^2 + ((height - middle) / half)^2 = 1; none when the plane misses it.
std::optional<Rect> CutEllipsoid(const Coordinate& u, const Coordinate& v, double middle, double half) {
    // At `centre` the sum u^2 + v^2 is least, and `room` is what it leaves of 1 for the height. At
    // least one rate must differ from 0. With u = 0.5 t, v = 0.6 and half = 5, room is 0.64, so
    // the ellipse reaches 1.6 to either side and 4 up and down.
    const double steepness = u.rate * u.rate + v.rate * v.rate;
    const double centre = -(u.start * u.rate + v.start * v.rate) / steepness;
    const double room = 1 - u.At(centre) * u.At(centre) - v.At(centre) * v.At(centre);
    // A plane that just touches the ellipsoid has no cut either.
    if (!(room > 0)) return {};
    const double width = std::sqrt(room / steepness), height = half * std::sqrt(room);
    return Rect(centre - width, middle + height, centre + width, middle - height);
}

/// The cut through a prism or a pyramid, whose footprint reaches from -1 to 1 in u and v.
std::vector<Point> CutPointedBox(const FsPointedBox& box, const Coordinate& u, const Coordinate& v,
                                 const Stretch& chord) {
    const bool pyramid = dynamic_cast<const FsPyramid*>(&box);
    std::vector<double> kinks{chord.from, chord.to};
    for (const double sign : {1, -1}) {
        // The slope of a pyramid changes where |u| = |v|, on the diagonals of its footprint. A
        // plane parallel to a diagonal divides by 0 here, and the comparisons below reject the
        // infinity or NaN. If it runs along that diagonal, the other one still yields the apex.
        const double onDiagonal = (sign * v.start - u.start) / (u.rate - sign * v.rate);
        if (pyramid && chord.from < onDiagonal && onDiagonal < chord.to) kinks.push_back(onDiagonal);
    }
    // The face is listed from `from` to `to`, so the slanted side has to lead back in falling
    // order.
    std::ranges::sort(kinks, std::greater());

    // A downward body has a negative height and its face on top. With size 4 at position 10, the
    // face is at 8 and the peak at 12 if upward, the face at 12 and the peak at 8 if not.
    const double height = box.upward ? box.GetSizeY() : -box.GetSizeY(), face = box.GetPositionY() - height / 2;
    std::vector<Point> corners{{chord.from, face}, {chord.to, face}};
    for (const double at : kinks) {
        // The share of the height reached: a pyramid has 1 at its centre and 0 at its edges, a
        // prism climbs from 0 at v = -1 to 1 at v = 1. Rounding can take it just below 0 at an
        // edge, hence the limit below.
        const double rise = pyramid ? 1 - std::max(std::abs(u.At(at)), std::abs(v.At(at))) : (1 + v.At(at)) / 2;
        corners.emplace_back(at, face + std::max(rise, 0.0) * height);
    }
    // The negative height has mirrored the figure and made it clockwise.
    if (!box.upward) std::ranges::reverse(corners);
    return corners;
}

std::vector<Point> CornersOf(const Stretch& chord, double middle, double half) {
    return {
        {chord.to, middle + half}, {chord.from, middle + half}, {chord.from, middle - half}, {chord.to, middle - half}};
}

/// What the flat face of a lens leaves of a cut.
Rect WindowOfLens(const FsShape& body, const Coordinate& z) {
    if (const auto* lens = dynamic_cast<const FsTruncatedEllipsoidZX*>(&body)) {
        // If z is constant and below the truncation, the stretch is empty, and SetEllipse then
        // drops the cut.
        const Stretch kept = z.Between(lens->truncationZ, kEndless);
        return {kept.from, kEndless, kept.to, -kEndless};
    }
    Rect window(-kEndless, kEndless, kEndless, -kEndless);
    if (const auto* lens = dynamic_cast<const FsTruncatedEllipsoidY*>(&body))
        (lens->upward ? window.bottom : window.top) = body.GetPositionY() + lens->truncationY;
    return window;
}

}  // namespace

FsBodyCut::FsBodyCut(const FsShape& body, const Point& origin, const Point& direction) {
    const double halfZ = body.GetSizeZ() / 2, halfX = body.GetSizeX() / 2, halfY = body.GetSizeY() / 2;
    // Sizes are divided by below; the negation also turns NaN away.
    if (!(halfZ > 0 && halfX > 0 && halfY > 0)) return;
    const Coordinate z{origin.x, direction.x}, x{origin.y, direction.y};
    const double middle = body.GetPositionY();

    if (dynamic_cast<const FsEllipsoid*>(&body)) {
        if (const auto ellipse = CutEllipsoid(z.In(halfZ), x.In(halfX), middle, halfY))
            SetEllipse(*ellipse, WindowOfLens(body, z));
        return;
    }

    // The part of the plane above the rectangular footprint. It is empty if the plane misses the
    // footprint or merely touches a corner.
    const Stretch chord = z.Between(-halfZ, halfZ).Within(x.Between(-halfX, halfX));
    if (chord.IsEmpty()) return;
    // A plane along the axis of a cylinder cuts a rectangle: 3 off the axis with halfX 5, it has
    // 0.8 of the full height. The chord is not empty here, so |x.start| is at most halfX and the
    // root is real.
    if (const auto* box = dynamic_cast<const FsPointedBox*>(&body))
        SetPolygon(CutPointedBox(*box, z.In(halfZ), x.In(halfX), chord));
    else if (!dynamic_cast<const FsCylinder*>(&body))
        SetPolygon(CornersOf(chord, middle, halfY));
    else if (x.IsConstant())
        SetPolygon(CornersOf(chord, middle, halfY * std::sqrt(1 - std::pow(x.start / halfX, 2))));
    else if (const auto ellipse = CutEllipsoid({0, 0}, x.In(halfX), middle, halfY)) {
        // With u fixed at 0 the ellipsoid becomes an endless cylinder, so the ends have to be cut
        // off by the window.
        const Stretch betweenEnds = z.Between(-halfZ, halfZ);
        SetEllipse(*ellipse, {betweenEnds.from, kEndless, betweenEnds.to, -kEndless});
    }
}

// Expects at least one corner, in anticlockwise order round a convex figure, which Contains relies
// on. unique compares neighbours only, so the last corner is checked against the first separately.
// A cut of no height shrinks to two corners and is dropped.
void FsBodyCut::SetPolygon(std::vector<Point> corners) {
    constexpr double kSamePoint = 1e-9;
    const auto coincide = [](const Point& a, const Point& b) { return ktGetDistance(a, b) < kSamePoint; };
    corners.erase(std::unique(corners.begin(), corners.end(), coincide), corners.end());
    if (coincide(corners.front(), corners.back())) corners.pop_back();
    if (corners.size() < 3) return;
    polygon_ = std::move(corners);
    // Starting from a corner keeps the origin out of the bounds.
    bounds_ = ktGetPointRect(polygon_.front());
    for (const Point& corner : polygon_) ktAccumulatePoint(bounds_, corner);
}

void FsBodyCut::SetEllipse(const Rect& ellipse, const Rect& window) {
    // Each side is copied unchanged from one of the two rectangles. IsEllipse and GetCrossings can
    // therefore compare sides exactly to see whether the window cuts anything.
    const Rect kept(std::max(ellipse.left, window.left), std::min(ellipse.top, window.top),
                    std::min(ellipse.right, window.right), std::max(ellipse.bottom, window.bottom));
    if (!(kept.left < kept.right && kept.bottom < kept.top)) return;
    ellipse_ = ellipse;
    bounds_ = kept;
}

bool FsBodyCut::Contains(const Point& point) const {
    if (!ktIsPointInRect(bounds_, point)) return false;
    if (ellipse_) {
        const Point offset = ktGetVector(ellipse_->getCentre(), point);
        // Offsets are divided by whole widths and heights, so the rim lies at 0.5, not 1.
        return std::hypot(offset.x / ellipse_->Width(), offset.y / ellipse_->Height()) <= 0.5;
    }
    // A negative side means outside an anticlockwise polygon; points on an edge belong to it.
    for (std::size_t i = 0; i < polygon_.size(); ++i)
        if (ktGetSideOfLine(point, polygon_[i], polygon_[(i + 1) % polygon_.size()]) < 0) return false;
    return true;
}

// The angle is the parameter of the ellipse, not the direction from its centre: 45 degrees on a 10
// by 6 ellipse lies in the direction of about 31 degrees.
Point FsBodyCut::GetEllipsePoint(double angle) const {
    return ktGetPointAlong(ellipse_->getCentre(),
                           {ellipse_->Width() * std::cos(angle), ellipse_->Height() * std::sin(angle)}, 0.5);
}

std::vector<double> FsBodyCut::GetCrossings() const {
    const Point centre = ellipse_->getCentre();
    // The offset as a share of the half size. Rounding could take it past 1, where acos and asin
    // give NaN.
    const auto share = [](double offset, double size) { return std::clamp(2 * offset / size, -1.0, 1.0); };
    std::vector<double> angles;
    for (const auto side : {&Rect::left, &Rect::right}) {
        // A side shared with the ellipse only touches it, so it has no crossings. One halfway from
        // the centre to the right rim gives 60 and 300 degrees.
        if (bounds_.*side == *ellipse_.*side) continue;
        const double angle = std::acos(share(bounds_.*side - centre.x, ellipse_->Width()));
        angles.insert(angles.end(), {angle, kWholeTurn - angle});
    }
    for (const auto side : {&Rect::bottom, &Rect::top}) {
        if (bounds_.*side == *ellipse_.*side) continue;
        const double angle = std::asin(share(bounds_.*side - centre.y, ellipse_->Height()));
        angles.insert(angles.end(), {ktLimitAngle(angle, kWholeTurn), std::numbers::pi - angle});
    }
    std::ranges::sort(angles);
    return angles;
}

std::vector<Point> FsBodyCut::GetOutline(double step) const {
    if (!ellipse_) return polygon_;
    // At least as long as either half axis, so the steps derived from it are not too long. A 6 by
    // 8 ellipse has radius 5, and a whole turn at step 1 takes 31 steps.
    const double radius = std::hypot(ellipse_->Width(), ellipse_->Height()) / 2;
    std::vector<Point> outline;
    const auto addArc = [&](double from, double sweep) {
        const int steps =
            static_cast<int>(std::min(kMostSteps, std::max(kLeastSteps, std::round(radius * sweep / step))));
        for (int i = 0; i <= steps; ++i) outline.push_back(GetEllipsePoint(from + sweep * i / steps));
    };

    const std::vector<double> crossings = GetCrossings();
    if (crossings.empty()) {
        addArc(0, kWholeTurn);
        // Both ends of an arc are added, so a whole turn repeats its first point.
        outline.pop_back();
    }
    // An arc's middle may touch a side of the bounds that does not cut the ellipse.
    const double rounding = 1e-12 * (radius + ktGetDistance(ellipse_->getCentre()));
    // The crossings split the ellipse into arcs, the last of which wraps round to the first
    // crossing. An arc is wholly in or out, so its middle decides. With a left side that cuts at
    // 60 and 300 degrees, the arc round 180 is dropped and the one from 300 to 420 stays. The
    // straight sides come from joining the ends of the arcs.
    for (std::size_t i = 0; i < crossings.size(); ++i) {
        const double to = i + 1 < crossings.size() ? crossings[i + 1] : crossings.front() + kWholeTurn;
        if (ktIsPointInRect(bounds_, GetEllipsePoint((crossings[i] + to) / 2), rounding))
            addArc(crossings[i], to - crossings[i]);
    }
    return outline;
}
