#pragma once

#include <optional>
#include <vector>

#include "common/containers/points.h"

class FsShape;

/// The figure in which an upright plane meets a body. Its points are (distance along the plane, height).
class FsBodyCut {
public:
    using Point = PointT<double>;
    using Rect = RectT<double>;

    /// No cut at all.
    FsBodyCut() = default;
    /// The plane holds the local point at distance 0 and runs along a local unit vector. A flat shape has no cut.
    FsBodyCut(const FsShape& body, const Point& origin, const Point& direction);

    bool Contains(const Point& point) const;
    /// All 0 without a cut.
    Rect GetBounds() const { return bounds_; }
    /// Anticlockwise; the points of a curve are at most about `step` apart.
    std::vector<Point> GetOutline(double step) const;
    /// Whether the cut is the whole ellipse inside its bounds.
    bool IsEllipse() const { return ellipse_ == bounds_; }

private:
    void SetPolygon(std::vector<Point> corners);
    void SetEllipse(const Rect& ellipse, const Rect& window);
    /// Where the ellipse leaves or enters the bounds, as angles from 0 up to a whole turn.
    std::vector<double> GetCrossings() const;
    Point GetEllipsePoint(double angle) const;

    // Either a convex polygon, or the part of an ellipse that lies within the bounds
    std::vector<Point> polygon_;
    std::optional<Rect> ellipse_;
    Rect bounds_{};
};
