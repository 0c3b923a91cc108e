/*
 * Computes overlaps, bounding boxes, clipped segments, line crossings and cut-outs for rectangles
 * in normal order. It keeps no state: results come back through reference parameters, and some of
 * these may already have changed when a function returns false. Clipping runs ClipToBand once for
 * each axis, while subtraction finds the overlap with ktIntersectRects and lets PiecesAround build
 * what remains.
 */
#include "common/geometry/rectangles.h"

#include <numbers>
#include <vector>

#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"

namespace {

using Point = PointT<double>;
using Rect = RectT<double>;

/// Cuts the segment from (u1, v1) to (u2, v2) to the band low <= u <= high; false when it misses the band.
bool ClipToBand(double low, double high, double& u1, double& v1, double& u2, double& v2) {
    // Past this test an end outside the band has its other end inside or on the far side, so the
    // two u values differ and the division in pullIn cannot be by zero.
    if (!ktRangesCollide(std::min(u1, u2), std::max(u1, u2), low, high)) return false;
    // Both ends are interpolated on the original segment, because u1 and v1 may have moved before
    // the second end is handled. With the band 0 to 10, the segment (-5, 0) to (5, 10) has its
    // first end pulled to (0, 5).
    const double uStart = u1, vStart = v1, uEnd = u2, vEnd = v2;
    const auto pullIn = [&](double& u, double& v) {
        if (u >= low && u <= high) return;
        u = u < low ? low : high;
        v = std::lerp(vStart, vEnd, (u - uStart) / (uEnd - uStart));
    };
    pullIn(u1, v1);
    pullIn(u2, v2);
    return true;
}

/// Whether a sine or cosine is no more than the rounding error of its angle.
bool IsNegligible(double component) {
    // The cosine of a right angle comes out near 6e-17 instead of 0. Adding pi makes the
    // comparison one between numbers of the size of an angle, in which such a remainder vanishes.
    return DoublesAreEqual(component + std::numbers::pi, std::numbers::pi);
}

/// What is left of `whole` around `cut`, which lies within it.
std::vector<Rect> PiecesAround(const Rect& whole, const Rect& cut, bool horizontalBands) {
    // The choice decides who gets the corners. For a whole of 0 to 10 both ways and a cut of 4 to
    // 6, horizontal bands give a top piece 10 wide and side pieces 2 high; otherwise the top piece
    // is 2 wide and the side pieces are 10 high.
    const Rect& wide = horizontalBands ? whole : cut;
    const Rect& tall = horizontalBands ? cut : whole;
    std::vector<Rect> pieces;
    // A side that the cut shares with the whole, up to rounding, yields no piece, so no slivers
    // arise and a cut equal to the whole leaves nothing.
    if (!DoublesAreEqual(cut.top, whole.top)) pieces.emplace_back(wide.left, whole.top, wide.right, cut.top);
    if (!DoublesAreEqual(cut.left, whole.left)) pieces.emplace_back(whole.left, tall.top, cut.left, tall.bottom);
    if (!DoublesAreEqual(cut.right, whole.right)) pieces.emplace_back(cut.right, tall.top, whole.right, tall.bottom);
    if (!DoublesAreEqual(cut.bottom, whole.bottom))
        pieces.emplace_back(wide.left, cut.bottom, wide.right, whole.bottom);
    return pieces;
}

/// The overlap of two ranges; false when they only touch.
bool IntersectRanges(double& low, double& high, double aLow, double aHigh, double bLow, double bHigh) {
    low = std::max(aLow, bLow);
    high = std::min(aHigh, bHigh);
    // The limits are written even when this is false. A range of no length strictly inside the
    // other still counts as an overlap.
    return aLow < bHigh && bLow < aHigh;
}

}  // namespace

bool ktIntersectRects(Rect& out, const Rect& a, const Rect& b) {
    return IntersectRanges(out.left, out.right, a.left, a.right, b.left, b.right) &&
           IntersectRanges(out.bottom, out.top, a.bottom, a.top, b.bottom, b.top);
}

void ktAccumulateRect(Rect& box, const Rect& r) {
    if (DRectIsZeroSize(r)) return;
    // An all-zero box would otherwise pull the origin into the result.
    if (DRectIsZeroSize(box)) box = r;
    ktAccumulateRectBasic(box, r);
}

Rect ktGetPolygonBoundingRect(const List<Point>& vertices) {
    if (vertices.empty()) return {};
    // Starting from a vertex instead of an empty box keeps the origin out, unless the polygon
    // reaches it.
    Rect box = ktGetPointRect(*vertices.begin());
    for (const Point& vertex : vertices) ktAccumulatePoint(box, vertex);
    return box;
}

bool ktLimitLineToRect(const Rect& r, double& x1, double& y1, double& x2, double& y2) {
    // The y values serve as u in the first pass. The second pass only shortens the segment, so it
    // stays within the first band. If the second pass fails, the ends keep the cut made by the
    // first.
    return ClipToBand(r.bottom, r.top, y1, x1, y2, x2) && ClipToBand(r.left, r.right, x1, y1, x2, y2);
}

bool ktLimitLineToRect(const Rect& r, Point& p1, Point& p2) {
    return ktLimitLineToRect(r, p1.x, p1.y, p2.x, p2.y);
}

bool ktIsLineInRect(const Rect& r, double x1, double y1, double x2, double y2) {
    // True as soon as some part of the segment lies in r. The coordinates are copies, so the
    // caller's segment is not clipped.
    return ktLimitLineToRect(r, x1, y1, x2, y2);
}

bool ktIsLineInRect(const Rect& r, Point p1, Point p2) {
    return ktLimitLineToRect(r, p1, p2);
}

int ktIntersectLineRect(Point& out1, Point& out2, const Point& p, double angle, const Rect& r) {
    // A line through a corner meets two edges there, and rounding may put it just outside both.
    const double rounding =
        kDoubleTolerance * ktMax(std::abs(r.left), std::abs(r.top), std::abs(r.right), std::abs(r.bottom));
    Rect widened = r;
    ktGrowRect(widened, rounding);

    std::vector<Point> crossings;
    const auto offer = [&](const Point& candidate) {
        if (!widened.Contains(candidate)) return;
        // A later candidate replaces an earlier one at the same corner. The diagonal of a square
        // from 0 to 10 is offered four times, yet leaves two points.
        std::erase_if(crossings,
                      [&](const Point& earlier) { return DPointsAreEqual(earlier, candidate, 2 * rounding); });
        crossings.push_back(candidate);
    };
    const Point direction = ktPolarToCartesian(1, angle);
    // Edges parallel to the line are skipped, which avoids a division by almost 0. A line running
    // along an edge is still found, through the two edges it crosses.
    const bool horizontal = IsNegligible(direction.y);
    const bool vertical = IsNegligible(direction.x);
    if (!horizontal) {
        const double run = vertical ? 0 : direction.x / direction.y;
        for (const double y : {r.bottom, r.top}) offer({p.x + (y - p.y) * run, y});
    }
    if (!vertical) {
        const double rise = horizontal ? 0 : direction.y / direction.x;
        for (const double x : {r.left, r.right}) offer({x, p.y + (x - p.x) * rise});
    }

    // Outputs without a crossing keep the caller's values, so the returned count must be checked
    // first.
    if (crossings.size() >= 1) out1 = crossings[0];
    if (crossings.size() >= 2) out2 = crossings[1];
    return std::min(static_cast<int>(crossings.size()), 2);
}

void ktSubtractRect(List<Rect>& rects, const Rect& hole, bool horizontalBands) {
    // Pieces go to a second list, so that they are not visited by the loop and the input stays
    // intact until the end.
    List<Rect> remaining;
    for (const Rect& rect : rects) {
        Rect cut;
        if (!ktIntersectRects(cut, rect, hole)) {
            remaining.append(rect);
            continue;
        }
        for (const Rect& piece : PiecesAround(rect, cut, horizontalBands)) remaining.append(piece);
    }
    rects = std::move(remaining);
}
