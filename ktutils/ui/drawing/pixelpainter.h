#pragma once

#include <span>
#include <vector>

#include "common/containers/points.h"
#include "common/geometry/pixels.h"

class wxDC;

/// Turns the smoothing of lines and outlines on or off; texts stay smooth. Without it polygons are drawn several
/// times faster: for views that hold thousands. SetLogicalFunction may turn it on again.
void ktSetSmoothOutlines(wxDC& dc, bool smooth);

/// The points centre + u cos t + v sin t, for t from `start` to `start + sweep` (radians; the sweep is positive).
struct ktEllipticArc {
    static constexpr double kWholeTurn = 6.283185307179586;

    PointT<double> At(double t) const;

    PointT<double> centre, u, v;
    double start = 0;
    double sweep = kWholeTurn;
};

/// Draws figures given in pixels, however far they reach beyond the window: the toolkit loses lines with distant
/// ends, so they are cut first, well out of sight. A figure with a coordinate that is not finite is left out.
class ktPixelPainter {
public:
    using Point = PointT<double>;
    /// Straight edges are sharpest between whole pixels; curves would wobble there.
    enum class Vertices { kOnPixels, kExact };

    ktPixelPainter(wxDC& dc, const DevRect& window);

    /// Whether something small at this point can show.
    bool IsNear(const Point& p, double reach = 0) const;

    void DrawLine(Point from, Point to);
    void DrawPolyline(std::span<const Point> points) { DrawRuns(points, Vertices::kOnPixels); }
    /// Filled by the odd-even rule.
    void DrawPolygon(std::span<const Point> points, Vertices vertices = Vertices::kOnPixels);
    /// Both corners belong to it.
    void DrawRectangle(const Point& corner, const Point& opposite);
    void DrawEllipse(const ktEllipticArc& whole);
    /// The brush fills the sector.
    void DrawArc(const ktEllipticArc& arc);

    /// Vertices that follow the arc closely where it can be seen, and only roughly elsewhere; as values of t.
    std::vector<double> Flatten(const ktEllipticArc& arc) const;

private:
    void DrawRuns(std::span<const Point> points, Vertices vertices);
    void Stroke(std::span<const Point> points, Vertices vertices);
    void FillAndStroke(std::span<const Point> points, Vertices vertices);
    void Subdivide(const ktEllipticArc& arc, double from, double to, std::vector<double>& steps) const;
    std::vector<Point> VerticesOf(const ktEllipticArc& arc) const;

    wxDC& dc_;
    /// The window with a margin; its `bottom` is the smaller y, as the rectangle functions want it.
    RectT<double> limits_;
};
