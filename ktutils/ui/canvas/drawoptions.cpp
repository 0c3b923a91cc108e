/*
 * Turns figures in user coordinates into pixel figures and hands them to the painter or the device
 * context. Object coordinates pass through the matrix stack to absolute ones, then through the
 * rectangle transform to pixels; the absolute variants skip the first step. While a clip polygon
 * is set, object rectangles, ellipses and polygons are intersected with it in absolute coordinates
 * and the resulting pieces are painted. Lists of points share one pixel buffer, so a converted
 * span must be used up before the next conversion. Selection marks run the same primitives inside
 * a drawing callback.
 */
#include "ui/canvas/drawoptions.h"

#include <wx/bitmap.h>
#include <wx/dc.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "common/geometry/polygonshapes.h"
#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "common/polygons/booleans.h"
#include "ui/canvas/uilayer.h"
#include "ui/drawing/marks.h"

namespace {

using Point = PointT<double>;
using Rect = RectT<double>;
using Vertices = ktPixelPainter::Vertices;

constexpr double kDrawRectMargin = 4;
/// The tolerance for the clip region: so many user units, and at high zoom so many pixels.
constexpr double kClipTolerance = 2e-6;
constexpr double kClipTolerancePixels = 0.01;
/// An arc whose ends are closer than this many pixels is left out, or drawn straight.
constexpr double kShortestArc = 1;
constexpr double kShortestCurvedArc = 3;
constexpr double kWholeTurn = ktEllipticArc::kWholeTurn;

// The corners follow the outline round, so the list can serve directly as a polygon.
List<Point> CornersOf(const Rect& r) {
    return {{r.left, r.bottom}, {r.right, r.bottom}, {r.right, r.top}, {r.left, r.top}};
}

// The two vectors are half axes: a Width() of 10 and a Height() of 4 give (5, 0) and (0, 2).
ktEllipticArc EllipseIn(const Rect& r) {
    return {r.getCentre(), {r.Width() / 2, 0}, {0, r.Height() / 2}};
}

/// The image of the arc under an affine map.
ktEllipticArc Mapped(const ktEllipticArc& arc, auto map) {
    const Point centre = map(arc.centre);
    // Maps the tip of the axis and subtracts the mapped centre, which removes any shift: under x
    // -> 2x + 10 an axis (3, 0) becomes (6, 0). The arc's angles are parameters along these axes
    // and so carry over unchanged.
    const auto axis = [&](const Point& v) { return ktGetVector(centre, map(ktGetPointAlong(arc.centre, v, 1))); };
    return {centre, axis(arc.u), axis(arc.v), arc.start, arc.sweep};
}

/// Whether the box around an ellipse, given in pixels, has a perimeter below one.
bool IsTooSmallToSee(const ktEllipticArc& pixels) {
    // The sides are twice the half axes, so half axes of 0.1 pixels each give a perimeter of 0.8
    // and count as too small.
    return 4 * (ktGetDistance(pixels.u) + ktGetDistance(pixels.v)) < 1;
}

// Needed because ends 360 degrees apart point the same way: once turned into directions, a whole
// turn and an empty arc look alike.
bool SpansWholeTurn(double startDegrees, double endDegrees) {
    return DoublesAreEqual(startDegrees, endDegrees) || DoublesAreEqual(std::abs(endDegrees - startDegrees), 360);
}

bool EllipseEncloses(const Point& centre, double rx, double ry, const Rect& rect) {
    return std::ranges::all_of(CornersOf(rect), [&](const Point& corner) {
        // Dividing by the radii turns the ellipse into the unit circle. An ellipse is convex, so
        // four corners inside it mean that the whole rectangle is inside.
        return std::hypot((corner.x - centre.x) / rx, (corner.y - centre.y) / ry) <= 1;
    });
}

/// A vector of this length at right angles to the direction from one point to the other.
Point Across(const Point& from, const Point& to, double length) {
    // From (0, 0) towards (1, 0) a length of 2 gives (0, -2); a negative length gives the other
    // side.
    return ktPolarToCartesian(length, ktGetAngleRadians(from, to) - std::numbers::pi / 2);
}

void Shorten(Point& from, Point& to, double atStart, double atEnd) {
    // Taken before either end moves. Shortening (0, 0) to (10, 0) by 2 and 3 gives (2, 0) to (7,
    // 0).
    const Point direction = ktPolarToCartesian(1, ktGetAngleRadians(from, to));
    from = ktGetPointAlong(from, direction, atStart);
    to = ktGetPointAlong(to, direction, -atEnd);
}

/// The line that runs beside a polyline of two points or more.
std::vector<Point> Beside(std::span<const Point> line, double distance) {
    std::vector<Point> beside;
    for (std::size_t i = 0; i < line.size(); ++i) {
        // Each point moves at right angles to the line between its neighbours. The first and last
        // points stand in for the neighbour they lack, so they follow their only segment.
        const Point& previous = line[i > 0 ? i - 1 : i];
        const Point& next = line[std::min(i + 1, line.size() - 1)];
        beside.push_back(ktGetPointAlong(line[i], Across(previous, next, distance), 1));
    }
    return beside;
}

std::vector<Point> Expanded(std::span<const Point> outline, double distance) {
    KTPolygon polygon(outline);
    polygon.Expand(distance);
    return polygon.GetVertices();
}

/// Unlike a plain mark, a sheath leaves the brush as it was.
void DrawSheath(wxDC& dc, const std::function<void()>& draw) {
    const wxDCBrushChanger restoreBrush(dc, *wxTRANSPARENT_BRUSH);
    ktDrawMark(dc, draw);
}

}  // namespace

const wxPen& uiDrawOptions::getLayerPen(const wxPen& pen) const {
    return layer_ ? layer_->getLayerPen(pen) : pen;
}

const wxBrush& uiDrawOptions::getLayerBrush(const wxBrush& brush) const {
    return layer_ ? layer_->getLayerBrush(brush) : brush;
}

Rect uiDrawOptions::GetDrawRect() const {
    Rect rect = ktGetNormalRect(transform_.GetUsrRect());
    // The margin is the same on the screen at any zoom: at 2 pixels per user unit, 4 pixels are 2
    // units.
    ktGrowRect(rect, transform_.ToUsrDistanceX(kDrawRectMargin), transform_.ToUsrDistanceY(kDrawRectMargin));
    return rect;
}

std::span<const Point> uiDrawOptions::ObjToPixels(const List<Point>& points) {
    // Clearing a vector keeps its memory, so later figures can be converted without a new
    // allocation.
    pixels_.clear();
    for (const Point& p : points) pixels_.push_back(ObjToPixels(p));
    return pixels_;
}

std::span<const Point> uiDrawOptions::AbsToPixels(const List<Point>& points) {
    pixels_.clear();
    for (const Point& p : points) pixels_.push_back(transform_.ToDevAccurate(p));
    return pixels_;
}

List<Point> uiDrawOptions::ToAbs(const List<Point>& points) const {
    List<Point> absolute;
    for (const Point& p : points) absolute.append(ToAbs(p));
    return absolute;
}

// The clip region

void uiDrawOptions::PushClipRect(const Rect& rect) {
    PushClipPolygon(CornersOf(rect));
}

void uiDrawOptions::PushClipRectObj(const Rect& rect) {
    PushClipPolygonObj(CornersOf(rect));
}

void uiDrawOptions::PushClipPolygon(const List<Point>& points) {
    // Pushes do not nest: after two of them, one pop ends the clipping. An empty list sets no
    // region, since IsClipped only asks whether there are points.
    if (!IsClipped()) clip_ = points;
}

void uiDrawOptions::PushClipPolygonObj(const List<Point>& points) {
    // Converted at once, so later changes of the matrix stack do not move the region.
    PushClipPolygon(ToAbs(points));
}

void uiDrawOptions::DrawClipped(const List<Point>& points, Vertices vertices) {
    // At 100 pixels per unit, 0.01 pixels are 1e-4 units and the fixed 2e-6 is the smaller. At
    // 100000 pixels per unit they are 1e-7 units and take over.
    const double tolerance = ktMin(kClipTolerance, transform_.ToUsrDistanceX(kClipTolerancePixels),
                                   transform_.ToUsrDistanceY(kClipTolerancePixels));
    ktOutlineSet pieces;
    ktIntersectPolygons(pieces, ToAbs(points), clip_, tolerance);
    // The intersection may have several pieces or none. Each is painted before the next one
    // overwrites the pixel buffer.
    for (const ktOutline& piece : pieces) Painter().DrawPolygon(AbsToPixels(piece), vertices);
}

// Lines

void uiDrawOptions::UCS_DrawPoint(const Point& p) {
    // The test uses the unrounded position, so a point far outside the window is dropped before it
    // is rounded to a device pixel.
    if (Painter().IsNear(ObjToPixels(p))) dc_->DrawPoint(ToDev(p));
}

void uiDrawOptions::UCS_DrawLine(const Point& p1, const Point& p2) {
    Painter().DrawLine(ObjToPixels(p1), ObjToPixels(p2));
}

void uiDrawOptions::UCS_DrawLineAccurate(const Point& p1, const Point& p2) {
    const DevPoint from = ToDev(p1);
    const DevPoint to = ToDev(p2);
    if (from == to) return UCS_DrawPoint(p1);
    // Direction is judged after rounding: a line from pixel (3, 5) to (9, 5) is horizontal even if
    // its exact ends differ slightly in height.
    if ((from.x != to.x && from.y != to.y) || !dc_->GetPen().IsOk()) return UCS_DrawLine(p1, p2);

    wxPen squareEnded = dc_->GetPen();
    // A projecting cap carries the line half a pen width past each end, which fills the end
    // pixels. The cap is set on a copy, and the changer puts the old pen back.
    squareEnded.SetCap(wxCAP_PROJECTING);
    const wxDCPenChanger restorePen(*dc_, squareEnded);
    UCS_DrawLine(p1, p2);
}

void uiDrawOptions::UCS_DrawCurve(const List<Point>& points) {
    // Piece by piece: getting the memory for all the pixels of a long trace takes longer than drawing them.
    constexpr std::size_t kPiece = 16384;
    // Checked before any drawing, so one infinite or undefined coordinate drops the whole curve
    // rather than leaving part of it.
    for (const Point& p : points)
        if (!std::isfinite(p.x) || !std::isfinite(p.y)) return;

    pixels_.clear();
    for (const Point& p : points) {
        if (pixels_.size() == kPiece) {
            Painter().DrawPolyline(pixels_);
            // The last point stays as the start of the next piece, or a gap would show between
            // them. 20000 points are drawn as 16384 and then 3617.
            pixels_.erase(pixels_.begin(), pixels_.end() - 1);
        }
        pixels_.push_back(ObjToPixels(p));
    }
    Painter().DrawPolyline(pixels_);
}

void uiDrawOptions::UCS_DrawArc(const Point& centre, double rx, double ry, double start, double end) {
    // The radii are divisors in the steps below.
    if (DoubleIsZero(rx) || DoubleIsZero(ry)) return;
    ktEllipticArc arc{ToAbs(centre), {rx, 0}, {0, ry}};
    if (EllipseEncloses(arc.centre, rx, ry, GetDrawRect())) return;

    // The ends turn with the frame, though the axes do not.
    const auto turned = [&](double degrees) {
        const Point onCircle = ktPolarToCartesian(1, ktDegreesToRadians(degrees));
        // The result is a parameter of the ellipse, not a direction, so the ray to the point is
        // turned and then scaled back by the radii. With rx = 2, ry = 1 and a frame turned by 45
        // degrees, 0 degrees gives the ray (1.41, 1.41) and atan2(1.41, 0.71), about 63 degrees.
        const Point ray = ktRotateDegrees({rx * onCircle.x, ry * onCircle.y}, stack_.ToAbs(0.0));
        return std::atan2(ray.y / ry, ray.x / rx);
    };
    arc.start = turned(start);
    // From 350 to 10 degrees the plain difference is -340, but the arc runs 20 degrees
    // anticlockwise. A whole turn keeps the sweep that the arc was made with.
    if (!SpansWholeTurn(start, end)) arc.sweep = ktLimitAngle(turned(end) - arc.start, kWholeTurn);
    // Mapped last, because the test against the view and the angles need the radii in user units.
    arc = Mapped(arc, [this](const Point& p) { return transform_.ToDevAccurate(p); });

    const Point from = arc.At(arc.start);
    const Point to = arc.At(arc.start + arc.sweep);
    const double chord = ktGetDistance(from, to);
    // More than half a turn is drawn even when its ends meet, as those of a whole ellipse do. For
    // shorter arcs the distance between the ends decides: from 3 pixels a curve, from 1 a straight
    // line, below that nothing.
    if (arc.sweep > std::numbers::pi || chord >= kShortestCurvedArc)
        Painter().DrawArc(arc);
    else if (chord >= kShortestArc)
        Painter().DrawLine(from, to);
}

// Texts and pictures

void uiDrawOptions::UCS_DrawText(const wxString& text, double x, double y, int dx, int dy) {
    // Measuring a text costs more than drawing it in vain.
    constexpr double kWidestText = 10000;
    // The margin is this wide because a text that starts far outside the window may still reach
    // into it.
    if (!Painter().IsNear(transform_.ToDevAccurate(x, y), kWidestText)) return;
    const DevPoint at = transform_.ToDev(x, y);
    dc_->DrawText(text, at.x + dx, at.y + dy);
}

void uiDrawOptions::UCS_DrawText(const wxString& text, double x, double y, bool centred) {
    // A text of 40 by 12 pixels is shifted by -20 and -6, which puts its middle on the point.
    const wxSize shift = centred ? dc_->GetMultiLineTextExtent(text) / 2 : wxSize();
    UCS_DrawText(text, x, y, -shift.x, -shift.y);
}

void uiDrawOptions::UCS_DrawBitmapCentered(const wxBitmap& bitmap, const Point& p) {
    if (!bitmap.IsOk()) return;
    const wxSize size = bitmap.GetLogicalSize();
    // The longer side is more than the half that reaches out from the centre, so a picture partly
    // in view passes.
    if (!Painter().IsNear(ObjToPixels(p), std::max(size.x, size.y))) return;
    const DevPoint centre = ToDev(p);
    dc_->DrawBitmap(bitmap, centre.x - size.x / 2, centre.y - size.y / 2, true);
}

// Areas

void uiDrawOptions::UCS_DrawRect(const Rect& rect) {
    // Two opposite corners describe the figure only while the frame merely shifts it and nothing
    // is cut off; otherwise all four corners are needed.
    if (IsClipped() || !stack_.IsTranslation()) return UCS_DrawPolygon(CornersOf(rect));
    Painter().DrawRectangle(ObjToPixels(Point(rect.left, rect.top)), ObjToPixels(Point(rect.right, rect.bottom)));
}

void uiDrawOptions::UCS_DrawRectAbs(const Rect& rect) {
    const DevRect rounded = transform_.ToDev(rect);
    // Rounding serves only this test; the exact corners are painted.
    if (rounded.width == 0 || rounded.height == 0) return;
    Painter().DrawRectangle(transform_.ToDevAccurate(rect.left, rect.top),
                            transform_.ToDevAccurate(rect.right, rect.bottom));
}

void uiDrawOptions::UCS_DrawEllipse(const Rect& rect) {
    const ktEllipticArc ellipse = EllipseIn(rect);
    const ktEllipticArc pixels = Mapped(ellipse, [this](const Point& p) { return ObjToPixels(p); });
    if (IsTooSmallToSee(pixels)) return;
    if (!IsClipped()) return Painter().DrawEllipse(pixels);

    List<Point> outline;
    // The pixel ellipse decides how finely to divide, so the number of points suits the zoom. The
    // points themselves come from the ellipse in object coordinates, because DrawClipped applies
    // the matrix stack itself.
    for (const double t : Painter().Flatten(pixels)) outline.append(ellipse.At(t));
    DrawClipped(outline, Vertices::kExact);
}

void uiDrawOptions::UCS_DrawEllipseAbs(const Rect& rect) {
    Painter().DrawEllipse(Mapped(EllipseIn(rect), [this](const Point& p) { return transform_.ToDevAccurate(p); }));
}

void uiDrawOptions::UCS_DrawPolygon(const List<Point>& points) {
    if (IsClipped())
        DrawClipped(points, Vertices::kOnPixels);
    else
        Painter().DrawPolygon(ObjToPixels(points));
}

void uiDrawOptions::UCS_DrawPolygonAbs(const List<Point>& points) {
    Painter().DrawPolygon(AbsToPixels(points));
}

// Selection marks

void uiDrawOptions::UCS_DrawSelectionRect(const Rect& rect) {
    ktDrawMark(*dc_, [&] { UCS_DrawRect(rect); });
}

void uiDrawOptions::UCS_DrawSelectionRectAbs(const Rect& rect) {
    ktDrawMark(*dc_, [&] { UCS_DrawRectAbs(rect); });
}

void uiDrawOptions::UCS_DrawSelectionLine(const Point& p1, const Point& p2, double a, double b) {
    Point from = transform_.ToDevAccurate(p1);
    Point to = transform_.ToDevAccurate(p2);
    // Done outside the callback, which runs once for each pen of the mark and would otherwise
    // shorten the line again.
    Shorten(from, to, a, b);
    ktDrawMark(*dc_, [&] { Painter().DrawLine(from, to); });
}

void uiDrawOptions::UCS_DrawLineSelectionSheath(const Point& p1, const Point& p2, double a, double b, double w) {
    Point from = ObjToPixels(p1);
    Point to = ObjToPixels(p2);
    // Taken before the ends move, since a line shortened to nothing has no direction.
    const Point across = Across(from, to, w);
    Shorten(from, to, a, b);
    DrawSheath(*dc_, [&] {
        for (const double side : {-1, 1})
            Painter().DrawLine(ktGetPointAlong(from, across, side), ktGetPointAlong(to, across, side));
    });
}

void uiDrawOptions::UCS_DrawCurveSelectionSheath(const List<Point>& points, double w) {
    const std::span<const Point> curve = ObjToPixels(points);
    // Both lines are computed once into vectors of their own, so the callback does not depend on
    // the shared pixel buffer.
    const std::vector<Point> sides[] = {Beside(curve, w), Beside(curve, -w)};
    DrawSheath(*dc_, [&] {
        for (const auto& side : sides) Painter().DrawPolyline(side);
    });
}

void uiDrawOptions::UCS_DrawPolygonSelectionSheath(const List<Point>& points, double w) {
    const std::span<const Point> outline = ObjToPixels(points);
    const std::vector<Point> sides[] = {Expanded(outline, w), Expanded(outline, -w)};
    DrawSheath(*dc_, [&] {
        for (const auto& side : sides) Painter().DrawPolygon(side);
    });
}

void uiDrawOptions::UCS_DrawArcSelectionSheath(const Point& centre, double r, double start, double end, double w) {
    // The same pixels can be different distances along x and y, so the sheath of a circle may need
    // two unequal radii.
    const double dx = transform_.ToUsrDistanceX(w);
    const double dy = transform_.ToUsrDistanceY(w);
    DrawSheath(*dc_, [&] {
        // Without this test the inner radii could reach zero or turn negative. At 2 pixels per
        // unit a w of 6 is 3 units, so r = 3 gets only the outer arc, with radius 6.
        if (r > dx && r > dy) UCS_DrawArc(centre, r - dx, r - dy, start, end);
        UCS_DrawArc(centre, r + dx, r + dy, start, end);
    });
}
