/*
 * Computes polygon unions, differences and intersections by way of whole-number paths. Inputs are
 * cleaned, put on a grid made for them and snapped together; Clip then runs the library and drops
 * slivers, and ToOutlines cuts areas with holes into pieces and converts these back. Combine takes
 * two polygons along this path, while ktAddPolygon merges one polygon with its neighbours in a
 * set, all on one common grid. Between the steps, a path's direction alone tells an outer boundary
 * from a hole, so each step has to preserve it.
 */
#include "common/polygons/booleans.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <vector>

#include "common/geometry/rectangles.h"
#include "common/numbers/ktnumeric.h"
#include "common/polygons/integergrid.h"

using ClipperLib::cInt;
using ClipperLib::ClipType;
using ClipperLib::IntPoint;
using ClipperLib::Path;
using ClipperLib::Paths;

namespace {

// Inputs

/// Without doubled vertices; empty when the polygon counts as nothing.
ktOutline Cleaned(const ktOutline& outline, double tol) {
    ktOutline kept;
    for (const PointT<double>& p : outline) {
        if (!std::isfinite(p.x) || !std::isfinite(p.y)) return {};
        // Compares with the last vertex kept, not the last one read: with a tolerance of 1,
        // vertices at 0, 0.6 and 1.2 along an edge leave 0 and 1.2. The first vertex stays
        // whenever the polygon does, which Difference needs to find it again.
        if (kept.empty() || !DPointsAreEqual(p, kept.last_cpt(), tol)) kept.append(p);
    }
    while (kept.size() > 1 && DPointsAreEqual(kept[1], kept.last_cpt(), tol)) kept.erase(kept.size());
    if (kept.size() < 3) kept.unalloc();
    return kept;
}

/// The rectangle that whatever touches the polygon must meet.
RectT<double> Reach(const ktOutline& outline, double tol) {
    RectT<double> bounds = ktGetPolygonBoundingRect(outline);
    ktGrowRect(bounds, std::max(tol, 0.0));
    return bounds;
}

// Areas on the grid: outer boundaries run anticlockwise, those of holes clockwise.

struct Box {
    explicit Box(const Path& path) {
        const auto [leftmost, rightmost] = std::ranges::minmax(path, {}, &IntPoint::X);
        const auto [lowest, highest] = std::ranges::minmax(path, {}, &IntPoint::Y);
        left = leftmost.X, right = rightmost.X, bottom = lowest.Y, top = highest.Y;
    }
    Path Corners() const { return {{left, bottom}, {right, bottom}, {right, top}, {left, top}}; }

    cInt left, right, bottom, top;
};

bool IsHole(const Path& path) {
    return !ClipperLib::Orientation(path);
}

bool IsSliver(const Path& path, double tolerance) {
    const Box box(path);
    const double width = double(box.right - box.left), height = double(box.top - box.bottom);
    // Catches slanting slivers, whose box is wide both ways. The triangle (0,0), (100,100),
    // (100,102) has area 100 and a box diagonal of about 143, so its mean thickness is 1.4,
    // although its box measures 100 by 102.
    const double meanThickness = 2 * std::abs(ClipperLib::Area(path)) / std::hypot(width, height);
    return std::min(width, height) < tolerance || meanThickness < tolerance;
}

/// How many edges of a closed path a line meets, on average, as it moves along the axis from end to end.
double EdgesMet(const Path& path, cInt IntPoint::*axis) {
    if (path.empty()) return 0;
    const auto [low, high] = std::ranges::minmax(path, {}, axis);
    double travel = 0;
    for (IntPoint from = path.back(); const IntPoint& to : path)
        travel += double(std::abs(to.*axis - std::exchange(from, to).*axis));
    // A rectangle gives nearly 2, a comb about two for each tooth. The added 1 keeps a path that
    // is flat along the axis from dividing by zero.
    return travel / double(high.*axis - low.*axis + 1);
}

/// The library sweeps along y, at a cost of vertices times edges met: across a grating that is quadratic.
bool IsCheaperSideways(const Paths& subject, const Paths& clip) {
    constexpr double kWorthTurning = 4;
    const auto cost = [&](cInt IntPoint::*axis) {
        double sum = 0;
        for (const Paths* paths : {&subject, &clip})
            for (const Path& path : *paths) sum += double(path.size()) * EdgesMet(path, axis);
        return sum;
    };
    // For 100 upright teeth with 400 vertices, the sweep along y costs about 400 * 200 = 80000 and
    // the one along x about 400 * 2 = 800, so the paths are turned. A gain of up to four times
    // leaves them as they are.
    return cost(&IntPoint::Y) > kWorthTurning * cost(&IntPoint::X);
}

/// Anticlockwise for the sense 1, back for -1.
Paths QuarterTurned(Paths paths, int sense) {
    // A turn, unlike a swap of x and y, keeps the direction of each path, so holes remain holes.
    // Sense 1 takes (x, y) to (-y, x), and sense -1 takes that back to (x, y) without rounding.
    for (Path& path : paths)
        for (IntPoint& p : path) p = {-sense * p.Y, sense * p.X};
    return paths;
}

Paths Sweep(ClipType operation, const Paths& subject, const Paths& clip) {
    // Without this option the library drops vertices in the middle of straight edges, among them
    // those that snapping put there and that OpenThroughSharedVertex looks for.
    ClipperLib::Clipper clipper(ClipperLib::ioPreserveCollinear);
    clipper.AddPaths(subject, ClipperLib::ptSubject, true);
    clipper.AddPaths(clip, ClipperLib::ptClip, true);
    Paths result;
    // With the non-zero rule an input may run either way round, while a clockwise hole inside an
    // anticlockwise boundary adds up to zero and stays empty.
    clipper.Execute(operation, result, ClipperLib::pftNonZero);
    return result;
}

Paths Clip(ClipType operation, const Paths& subject, const Paths& clip, double tolerance) {
    Paths result = IsCheaperSideways(subject, clip)
                       ? QuarterTurned(Sweep(operation, QuarterTurned(subject, 1), QuarterTurned(clip, 1)), -1)
                       : Sweep(operation, subject, clip);
    std::erase_if(result, [&](const Path& path) { return IsSliver(path, tolerance); });
    return result;
}

// Getting rid of holes

/// One outer boundary with the holes in it.
struct Island {
    Path outer;
    Paths holes;
};

/// Where a hole touches a boundary, rounding may put it a step across; so the middles of several edges vote.
bool Encloses(const Path& outer, const Path& hole) {
    constexpr std::size_t kVoters = 3;
    constexpr int kOutside = 0, kInside = 1;
    int lead = 0;
    for (std::size_t voter = 0; voter < kVoters; ++voter) {
        // Spreads the votes round the hole: with 8 vertices, edges 0, 2 and 5 are asked.
        const std::size_t edge = voter * hole.size() / kVoters;
        const IntPoint &from = hole[edge], &to = hole[(edge + 1) % hole.size()];
        const int place = ClipperLib::PointInPolygon({std::midpoint(from.X, to.X), std::midpoint(from.Y, to.Y)}, outer);
        // The library answers -1 for a point on the boundary, which counts for neither side. A
        // tie, such as three middles on the boundary, goes to inside.
        lead += (place == kInside) - (place == kOutside);
    }
    return lead >= 0;
}

std::vector<Island> Islands(Paths area) {
    const auto holes = std::ranges::stable_partition(area, std::not_fn(IsHole));
    std::vector<Island> islands;
    for (Path& outer : std::span(area.begin(), holes.begin())) islands.push_back({std::move(outer), {}});

    for (Path& hole : holes) {
        // Of the islands that enclose the hole, the one with the smallest area gets it: where an
        // island lies in the hole of a larger one, both outer boundaries surround its own holes. A
        // hole that no island encloses is dropped.
        Island* innermost = nullptr;
        for (Island& island : islands)
            if ((islands.size() == 1 || Encloses(island.outer, hole)) &&
                (!innermost || ClipperLib::Area(island.outer) < ClipperLib::Area(innermost->outer)))
                innermost = &island;
        if (innermost) innermost->holes.push_back(std::move(hole));
    }
    return islands;
}

/// A hole that shares a vertex with the outer boundary needs no cut: the boundary goes round it from there.
bool OpenThroughSharedVertex(Path& outer, Path& hole) {
    const auto byPlace = [](const IntPoint& p) { return std::pair(p.X, p.Y); };
    Path sorted = hole;
    std::ranges::sort(sorted, {}, byPlace);
    const auto shared = std::ranges::find_if(
        outer, [&](const IntPoint& p) { return std::ranges::binary_search(sorted, byPlace(p), {}, byPlace); });
    if (shared == outer.end()) return false;

    // Puts the hole, starting at the shared vertex, in front of that vertex: an outer boundary A S
    // B and a hole S H K become A S H K S B. As the hole runs the opposite way, its area is still
    // left out.
    std::ranges::rotate(hole, std::ranges::find(hole, *shared));
    outer.insert(shared, hole.begin(), hole.end());
    return true;
}

/// The two sides of a vertical line through the middle one of the holes.
std::array<Box, 2> HalvesThroughAHole(const Island& island) {
    std::vector<cInt> middles;
    for (const Path& hole : island.holes) {
        const Box box(hole);
        middles.push_back(std::midpoint(box.left, box.right));
    }
    // The line passes through at least this hole, which becomes a notch on each side, so the
    // recursion ends. Of 7 holes at most 3 stay whole in either half. Clip has dropped holes
    // narrower than the tolerance, which is several steps, so the rounded middle lies strictly
    // within the hole.
    const auto median = middles.begin() + std::ssize(middles) / 2;
    std::ranges::nth_element(middles, median);

    Box left(island.outer), right = left;
    left.right = right.left = *median;
    return {left, right};
}

void AppendWithoutHoles(Paths& pieces, Paths area, double tolerance) {
    for (Island& island : Islands(std::move(area))) {
        // A failed attempt leaves both paths unchanged, so the island can still be halved below.
        if (island.holes.size() == 1 && OpenThroughSharedVertex(island.outer, island.holes[0])) island.holes.clear();
        if (island.holes.empty()) {
            pieces.push_back(std::move(island.outer));
            continue;
        }
        // Outer boundary and holes go in together as one subject, so that their windings cancel
        // within the holes.
        Paths boundaries = island.holes;
        boundaries.push_back(island.outer);
        for (const Box& half : HalvesThroughAHole(island))
            AppendWithoutHoles(pieces, Clip(ClipperLib::ctIntersection, boundaries, {half.Corners()}, tolerance),
                               tolerance);
    }
}

ktOutlineSet ToOutlines(Paths area, const IntegerGrid& grid) {
    Paths pieces;
    AppendWithoutHoles(pieces, std::move(area), grid.Tolerance());
    ktOutlineSet outlines;
    for (const Path& piece : pieces) outlines.append(grid.FromGrid(piece));
    return outlines;
}

// The operations

ktOutlineSet Combine(ClipType operation, const ktOutline& subject, const ktOutline& clip, double tol) {
    const ktOutline cleanSubject = Cleaned(subject, tol), cleanClip = Cleaned(clip, tol);
    const IntegerGrid grid(std::array{&cleanSubject, &cleanClip}, tol);
    Paths subjectArea{grid.ToGrid(cleanSubject)}, clipArea{grid.ToGrid(cleanClip)};
    // The subject is the fixed one: it may gain vertices, but its own do not move. Difference
    // relies on this to find the first vertex of the whole again.
    grid.SnapTogether(clipArea[0], subjectArea[0]);
    return ToOutlines(Clip(operation, subjectArea, clipArea, grid.Tolerance()), grid);
}

/// The pieces run the way the whole does, and one that holds its first vertex begins there.
ktOutlineSet Difference(const ktOutline& whole, const ktOutline& cutOut, double tol) {
    ktOutlineSet pieces = Combine(ClipperLib::ctDifference, whole, cutOut, tol);
    const bool clockwise = !ktCheckPolygonVerticesAntiClockwise(whole);
    for (ktOutline& piece : pieces) {
        if (clockwise) piece.reverse();
        // Exact comparison works because the grid gives input coordinates back unchanged. A piece
        // without that vertex is left alone, as the search then yields its end. With an empty
        // whole there are no pieces, so whole[1] is not read.
        std::rotate(piece.begin(), std::find(piece.begin(), piece.end(), whole[1]), piece.end());
    }
    return pieces;
}

/// Adds the member to the area if the two overlap or make one island.
bool Join(Paths& area, Path member, const IntegerGrid& grid) {
    // Snapping moves the area's vertices, so it works on a copy: if the member turns out to lie
    // apart, the area must stay as it was.
    Paths snapped = area;
    for (Path& boundary : snapped) grid.SnapTogether(boundary, member);
    Paths joined = Clip(ClipperLib::ctUnion, {member}, snapped, grid.Tolerance());

    const auto islands = [](const Paths& paths) { return std::ranges::count_if(paths, std::not_fn(IsHole)); };
    // The count alone can mislead: a union may fall apart where it is pinched to a point.
    const auto overlap = [&] { return !Clip(ClipperLib::ctIntersection, {member}, snapped, grid.Tolerance()).empty(); };
    // A member that lies apart raises the count, say from 1 to 2, and overlaps nothing. Two
    // squares with a common edge give one island and are joined without the second test.
    if (islands(joined) > islands(area) && !overlap()) return false;
    area = std::move(joined);
    return true;
}

}  // namespace

int ktIntersectPolygons(ktOutlineSet& out, const ktOutline& a, const ktOutline& b, double tol) {
    const bool mayMeet = ktRectsCollide(Reach(a, 0), Reach(b, 0));
    // The result is complete before `out` is assigned, so a and b may be members of it.
    out = mayMeet ? Combine(ClipperLib::ctIntersection, a, b, tol) : ktOutlineSet();
    return out.size();
}

int ktIntersectPolygonRect(ktOutlineSet& out, const ktOutline& a, const RectT<double>& r, double tol) {
    return ktIntersectPolygons(out, a, {{r.left, r.bottom}, {r.right, r.bottom}, {r.right, r.top}, {r.left, r.top}},
                               tol);
}

int ktAddPolygons(ktOutlineSet& out, const ktOutline& a, const ktOutline& b, double tol) {
    out = Combine(ClipperLib::ctUnion, a, b, tol);
    return out.size();
}

int ktSubtractPolygons(ktOutlineSet& out, const ktOutline& a, const ktOutline& b, double tol) {
    out = Difference(b, a, tol);
    return out.size();
}

void ktAddPolygon(ktOutlineSet& set, const ktOutline& poly, double tol) {
    ktOutline added = Cleaned(poly, tol);
    if (added.empty()) return;

    const RectT<double> reach = Reach(added, tol);
    std::vector<std::pair<int, ktOutline>> neighbours;
    // Collected from the back, so that erasing one neighbour below does not shift the places of
    // those still to come.
    for (int place = set.size(); place >= 1; --place)
        if (ktRectsCollide(reach, Reach(set[place], 0))) neighbours.emplace_back(place, Cleaned(set[place], tol));

    std::vector<const ktOutline*> inputs{&added};
    for (const auto& [place, member] : neighbours) inputs.push_back(&member);
    const IntegerGrid grid(inputs, tol);

    // A union with nothing makes outer boundaries anticlockwise and resolves self-overlaps; Join
    // needs this to count islands by direction.
    Paths area = Clip(ClipperLib::ctUnion, {grid.ToGrid(added)}, {}, grid.Tolerance());
    for (const auto& [place, member] : neighbours)
        if (Join(area, grid.ToGrid(member), grid)) set.erase(place);
    for (ktOutline& piece : ToOutlines(std::move(area), grid)) set.append(std::move(piece));
}

void ktSubtractPolygon(ktOutlineSet& set, const ktOutline& poly, double tol) {
    const ktOutline cutOut = Cleaned(poly, tol);  // a copy: it may be a member
    const RectT<double> reach = Reach(cutOut, 0);
    for (int place = set.size(); place >= 1; --place) {
        if (!ktRectsCollide(reach, Reach(set[place], 0))) continue;
        ktOutlineSet pieces = Difference(set[place], cutOut, tol);
        set.erase(place);
        // Inserting the last piece first at the same place leaves them in order. The outer loop
        // runs downwards and so does not visit them again.
        for (int i = pieces.size(); i >= 1; --i) set.insert(place, std::move(pieces[i]));
    }
}
