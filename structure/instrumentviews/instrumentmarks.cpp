// The marks of instruments that keep their size on the screen.

#include <wx/dc.h>

#include "common/geometry/vectors.h"
#include "structure/instrumentviews/uiinstrument.h"
#include "ui/canvas/drawoptions.h"

namespace {

using Point = PointT<double>;

// In pixels
constexpr int kLineWidth = 3;
constexpr int kDiscRadius = 3;
constexpr int kRingRadius = 4;
constexpr double kHalfTick = 4;

/// Nothing for a point far outside the window.
std::optional<wxPoint> PixelOf(const uiDrawOptions& options, const Point& point) {
    // The margin of kMarkPixels keeps a mark whose centre lies just outside the window but which
    // still reaches into it.
    const wxPoint pixel = options.ToDev(point);
    if (!options.Painter().IsNear(Point(pixel.x, pixel.y), uiInstrument::kMarkPixels)) return std::nullopt;
    return pixel;
}

}  // namespace

wxPen uiInstrument::MakeLinePen(const wxColour& colour) {
    return wxPen(colour, kLineWidth);
}

// A filled disc, or a cross of the same reach for the outline. The pen and brush changers put the
// old ones back when the method returns.
void uiInstrument::DrawPointMark(uiDrawOptions& options, const Point& point, const wxColour& colour, bool outline) {
    const std::optional<wxPoint> centre = PixelOf(options, point);
    if (!centre) return;
    wxDC& dc = *options.getDC();
    const wxDCPenChanger pen(dc, wxPen(colour));
    const wxDCBrushChanger brush(dc, wxBrush(colour));
    if (!outline) return dc.DrawCircle(*centre, kDiscRadius);
    for (const wxPoint& arm : {wxPoint(kDiscRadius, 0), wxPoint(0, kDiscRadius)})
        dc.DrawLine(*centre - arm, *centre + arm);
}

// The arrowhead is laid out pointing right, with its tip 9 pixels from the point. The angle is
// negated because y grows downwards on the screen: 90 degrees turns the tip from (9, 0) to (0,
// -9), which is above the point.
void uiInstrument::DrawDirectionMark(uiDrawOptions& options, const Point& point, double angle) {
    const std::optional<wxPoint> centre = PixelOf(options, point);
    if (!centre) return;
    std::vector<Point> arrowhead{{9, 0}, {-5, 5}, {-2, 0}, {-5, -5}};  // notched, or any corner might be its tip
    for (Point& corner : arrowhead)
        corner = ktGetPointAlong(Point(centre->x, centre->y), ktRotateDegrees(corner, -angle), 1);
    const wxDCPenChanger pen(*options.getDC(), *wxBLACK_PEN);
    const wxDCBrushChanger brush(*options.getDC(), *wxWHITE_BRUSH);
    options.Painter().DrawPolygon(arrowhead, ktPixelPainter::Vertices::kExact);
}

// The usual sign for a vector across the drawing plane: a dot in a ring points towards the reader,
// a cross in a ring points away.
void uiInstrument::DrawDepthMark(uiDrawOptions& options, const Point& point, bool outOfScreen) {
    const std::optional<wxPoint> centre = PixelOf(options, point);
    if (!centre) return;
    wxDC& dc = *options.getDC();
    const wxDCPenChanger pen(dc, *wxBLACK_PEN);
    const wxDCBrushChanger brush(dc, *wxWHITE_BRUSH);
    dc.DrawCircle(*centre, kRingRadius + 1);
    // Replaces the white brush for the dot; the changer above still restores the brush that was
    // there before it.
    dc.SetBrush(*wxBLACK_BRUSH);
    if (outOfScreen) return dc.DrawCircle(*centre, 1);
    for (const wxPoint& arm : {wxPoint(2, 2), wxPoint(2, -2)}) dc.DrawLine(*centre - arm, *centre + arm);
}

void uiInstrument::DrawEndTicks(uiDrawOptions& options, const Point& from, const Point& to) {
    const RectTransform& transform = options.getRectTransform();
    // Unrounded device coordinates keep the ticks square to a short line, whose angle would jump
    // if its ends were rounded to pixels.
    const std::array ends{transform.ToDevAccurate(options.ToAbs(from)), transform.ToDevAccurate(options.ToAbs(to))};
    // The vector is 4 pixels long at any zoom. For a level line the angle is 0 and it stays (0,
    // 4), so the tick stands upright, 8 pixels from tip to tip.
    const Point across = ktRotateRadians({0, kHalfTick}, ktGetAngleRadians(ends[0], ends[1]));
    for (const Point& end : ends)
        options.Painter().DrawLine(ktGetPointAlong(end, across, -1), ktGetPointAlong(end, across, 1));
}
