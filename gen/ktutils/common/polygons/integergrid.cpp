/*
 * Converts polygons between doubles and a whole-number grid whose step is a power of two chosen
 * from the largest input coordinate. The constructor fixes the step and the tolerance and
 * remembers the inputs' coordinates, by which FromGrid restores them. SnapTogether then makes two
 * paths share vertices where they nearly touch, finding candidates with VertexIndex instead of
 * comparing every edge with every vertex.
 */
#include "common/polygons/integergrid.h"

#include <algorithm>
#include <cmath>

#include "common/geometry/lines.h"
#include "common/geometry/vectors.h"

using ClipperLib::cInt;
using ClipperLib::IntPoint;
using ClipperLib::Path;

namespace {

/// The library finds crossings in doubles; this leaves it five bits to spare.
constexpr int kGridBits = 48;
constexpr double kRoundingSteps = 4;

PointT<double> AsPoint(const IntPoint& p) {
    return {double(p.X), double(p.Y)};
}

/// The vertices of a path, sorted along both axes to find those near an edge quickly.
class VertexIndex {
public:
    VertexIndex(const Path& path, double reach) : byX_(path), byY_(path), reach_(reach) {
        std::ranges::sort(byX_, {}, &IntPoint::X);
        std::ranges::sort(byY_, {}, &IntPoint::Y);
    }

    /// Those within reach of the segment, ordered from its start.
    Path Near(const IntPoint& from, const IntPoint& to) const {
        const Range xs = Around(from.X, to.X), ys = Around(from.Y, to.Y);
        // Only the shorter of the two strips is searched; the box test then spares most of its
        // vertices the distance calculation.
        const auto column = Within(byX_, &IntPoint::X, xs), row = Within(byY_, &IntPoint::Y, ys);

        Path found;
        for (const IntPoint& p : column.size() < row.size() ? column : row)
            if (xs.Holds(p.X) && ys.Holds(p.Y) &&
                ktGetDistanceFromLine(AsPoint(p), AsPoint(from), AsPoint(to)) <= reach_)
                found.push_back(p);
        std::ranges::sort(found, {}, [&](const IntPoint& p) { return ktGetDistance(AsPoint(p), AsPoint(from)); });
        return found;
    }

private:
    struct Range {
        cInt low, high;
        bool Holds(cInt value) const { return low <= value && value <= high; }
    };

    // Cutting the reach to a whole number loses nothing, since vertices and segment ends lie on
    // whole steps.
    Range Around(cInt a, cInt b) const { return {std::min(a, b) - cInt(reach_), std::max(a, b) + cInt(reach_)}; }

    static std::span<const IntPoint> Within(const Path& sorted, cInt IntPoint::*axis, Range range) {
        return {std::ranges::lower_bound(sorted, range.low, {}, axis),
                std::ranges::upper_bound(sorted, range.high, {}, axis)};
    }

    Path byX_, byY_;
    double reach_;
};

void MoveOntoVertices(Path& path, const VertexIndex& vertices) {
    // A segment from p to p is a single point, so the first vertex found is the nearest one.
    for (IntPoint& p : path)
        if (const Path near = vertices.Near(p, p); !near.empty()) p = near.front();
}

void LeadThroughVertices(Path& path, const VertexIndex& vertices) {
    Path led;
    led.reserve(path.size());
    for (std::size_t i = 0; i < path.size(); ++i) {
        const IntPoint &from = path[i], &to = path[(i + 1) % path.size()];
        led.push_back(from);
        for (const IntPoint& p : vertices.Near(from, to))
            if (p != from && p != to) led.push_back(p);
    }
    path = std::move(led);
}

}  // namespace

IntegerGrid::IntegerGrid(std::span<const ktOutline* const> inputs, double tol) {
    double largest = 0;
    for (const ktOutline* outline : inputs)
        for (const PointT<double>& p : *outline) largest = std::max({largest, std::abs(p.x), std::abs(p.y)});
    // For a largest coordinate of 100 this yields 7, as 100 lies below 2^7. The step becomes
    // 2^-41, and 100 lands at about 2.2e14, below 2^48.
    std::frexp(largest, &exponent_);
    exponent_ -= kGridBits;
    // A negative or NaN tolerance ends up as the minimum. The upper limit keeps the later
    // conversion of the reach to a whole number from overflowing.
    tolerance_ = std::fmin(std::fmax(std::ldexp(tol, -exponent_), kRoundingSteps), std::ldexp(1.0, kGridBits));

    for (const ktOutline* outline : inputs) {
        for (const PointT<double>& p : *outline) {
            xs_.emplace_back(ToGrid(p.x), p.x);
            ys_.emplace_back(ToGrid(p.y), p.y);
        }
    }
    std::ranges::sort(xs_);
    std::ranges::sort(ys_);
}

cInt IntegerGrid::ToGrid(double coordinate) const {
    return std::llround(std::ldexp(coordinate, -exponent_));
}

double IntegerGrid::FromGrid(cInt steps, const KnownCoordinates& known) const {
    // Scaling back alone would return a coordinate such as 0.1 rounded to the grid. Where several
    // inputs share a step, the smallest of them is returned.
    const auto found = std::ranges::lower_bound(known, steps, {}, &KnownCoordinates::value_type::first);
    return found != known.end() && found->first == steps ? found->second : std::ldexp(double(steps), exponent_);
}

Path IntegerGrid::ToGrid(const ktOutline& outline) const {
    Path path;
    path.reserve(outline.size());
    for (const PointT<double>& p : outline) path.emplace_back(ToGrid(p.x), ToGrid(p.y));
    return path;
}

ktOutline IntegerGrid::FromGrid(const Path& path) const {
    ktOutline outline;
    for (const IntPoint& p : path) outline.append({FromGrid(p.X, xs_), FromGrid(p.Y, ys_)});
    return outline;
}

void IntegerGrid::SnapTogether(Path& moving, Path& fixed) const {
    // The index holds its own copy of the vertices, so it stays valid while `fixed` grows. The
    // order matters: `fixed` must be led through the places to which the moving vertices have
    // gone, not those they left.
    const VertexIndex fixedVertices(fixed, tolerance_);
    MoveOntoVertices(moving, fixedVertices);
    LeadThroughVertices(fixed, VertexIndex(moving, tolerance_));
    LeadThroughVertices(moving, fixedVertices);
}
