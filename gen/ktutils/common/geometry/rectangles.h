#pragma once

// Rectangles in user units, in normal order: left <= right and bottom <= top.

#include <algorithm>

#include "common/containers/list.h"
#include "common/containers/points.h"

/// The same rectangle in normal order, whichever axes were reversed.
inline RectT<double> ktGetNormalRect(const RectT<double>& r) {
    return {std::min(r.left, r.right), std::max(r.top, r.bottom), std::max(r.left, r.right), std::min(r.top, r.bottom)};
}

inline void ktGrowRect(RectT<double>& r, double dx, double dy) {
    r = {r.left - dx, r.top + dy, r.right + dx, r.bottom - dy};
}
inline void ktGrowRect(RectT<double>& r, double d) {
    ktGrowRect(r, d, d);
}

inline RectT<double> ktGetDisplacedRect(const RectT<double>& r, double dx, double dy) {
    return {r.left + dx, r.top + dy, r.right + dx, r.bottom + dy};
}
inline RectT<double> ktGetDisplacedRect(const RectT<double>& r, const PointT<double>& d) {
    return ktGetDisplacedRect(r, d.x, d.y);
}
inline void ktDisplaceRect(RectT<double>& r, double dx, double dy) {
    r = ktGetDisplacedRect(r, dx, dy);
}
inline void ktDisplaceRect(RectT<double>& r, const PointT<double>& d) {
    r = ktGetDisplacedRect(r, d);
}

/// Whether the closed, ordered ranges share a point.
inline bool ktRangesCollide(double a1, double a2, double b1, double b2) {
    return a1 <= b2 && b1 <= a2;
}
/// Rectangles that only touch collide.
inline bool ktRectsCollide(const RectT<double>& a, const RectT<double>& b) {
    return ktRangesCollide(a.left, a.right, b.left, b.right) && ktRangesCollide(a.bottom, a.top, b.bottom, b.top);
}
inline bool ktRectIsEnclosed(const RectT<double>& inner, const RectT<double>& outer) {
    return outer.left <= inner.left && outer.right >= inner.right && outer.top >= inner.top &&
           outer.bottom <= inner.bottom;
}

/// The right and top edges do not belong to the rectangle. A tolerance above 0 widens it on every side.
inline bool ktIsPointInRect(const RectT<double>& r, double x, double y, double tol = 0) {
    const double margin = std::max(tol, 0.0);
    return r.left - margin <= x && x < r.right + margin && r.bottom - margin <= y && y < r.top + margin;
}
inline bool ktIsPointInRect(const RectT<double>& r, const PointT<double>& p, double tol = 0) {
    return ktIsPointInRect(r, p.x, p.y, tol);
}

/// The overlap; false when there is none, as for rectangles that only touch.
bool ktIntersectRects(RectT<double>& out, const RectT<double>& a, const RectT<double>& b);

/// The box that holds p alone.
inline RectT<double> ktGetPointRect(const PointT<double>& p) {
    return {p.x, p.y, p.x, p.y};
}
/// Widens the box to hold p.
inline void ktAccumulatePoint(RectT<double>& box, const PointT<double>& p) {
    box = {std::min(box.left, p.x), std::max(box.top, p.y), std::max(box.right, p.x), std::min(box.bottom, p.y)};
}
/// Widens the box to hold r.
inline void ktAccumulateRectBasic(RectT<double>& box, const RectT<double>& r) {
    box = {std::min(box.left, r.left), std::max(box.top, r.top), std::max(box.right, r.right),
           std::min(box.bottom, r.bottom)};
}
/// The same, but a rectangle without area counts as none, on either side.
void ktAccumulateRect(RectT<double>& box, const RectT<double>& r);
/// All sides are 0 when there are no vertices.
RectT<double> ktGetPolygonBoundingRect(const List<PointT<double>>& vertices);

/// Clips the segment to r, edges included; false when nothing is left. The ends keep their order.
bool ktLimitLineToRect(const RectT<double>& r, double& x1, double& y1, double& x2, double& y2);
bool ktLimitLineToRect(const RectT<double>& r, PointT<double>& p1, PointT<double>& p2);
bool ktIsLineInRect(const RectT<double>& r, double x1, double y1, double x2, double y2);
bool ktIsLineInRect(const RectT<double>& r, PointT<double> p1, PointT<double> p2);
/// Where the infinite line through p (angle in radians) crosses the edges of r: 0, 1 or 2 points.
int ktIntersectLineRect(PointT<double>& out1, PointT<double>& out2, const PointT<double>& p, double angle,
                        const RectT<double>& r);

/// Replaces each rectangle by its pieces outside the hole. With horizontalBands the pieces above and below the
/// hole take the full width, otherwise those beside it take the full height.
void ktSubtractRect(List<RectT<double>>& rects, const RectT<double>& hole, bool horizontalBands);
