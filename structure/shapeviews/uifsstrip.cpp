/*
 * Draws a strip's visible outline to a tolerance that follows the zoom, and offers point
 * conversion through the shape's placement.
 */
#include "structure/shapeviews/uifsstrip.h"

#include "structure/paths/fsstrip.h"
#include "ui/canvas/drawoptions.h"

using Point = PointT<double>;

void uiFsStrip::DrawFigure(uiDrawOptions& options) {
    constexpr double kFlatness = 0.1;  // pixels
    const RectTransform& transform = options.getRectTransform();
    // The smaller of the two distances, so that the tolerance is at most a tenth of a pixel along
    // either axis.
    const double tolerance = std::min(transform.ToUsrDistanceX(kFlatness), transform.ToUsrDistanceY(kFlatness));
    std::vector<Point> outline =
        static_cast<FsStrip&>(GetShape()).GetVisibleOutline(GetLocalWindow(options), tolerance);
    // Counted before the outline is moved away; more than four points mean a curve.
    const bool curved = outline.size() > 4;
    DrawLocalPolygon(options, std::move(outline), curved);
}

void uiFsStrip::GetSnapEdge(int side, Point& start, Point& end) const {
    const auto& strip = static_cast<const FsStrip&>(GetShape());
    // A side other than 1 or 2, or a facet that yields no corners, gives two zero points.
    if (!(side == 1 ? strip.GetFacet1Corners(start, end) : side == 2 && strip.GetFacet2Corners(start, end)))
        start = end = {};
}

std::vector<Point> uiFsStrip::ToAbs(std::vector<Point> local) const {
    for (Point& point : local) point = GetShape().GetPlacement().ToAbs(point);
    return local;
}

Point uiFsStrip::ToObj(const Point& point) const {
    return GetShape().GetPlacement().ToObj(point);
}

void uiFsStrip::RunScript(const KTString& script) {
    if (!script.Empty()) RunStatement(script);
}
