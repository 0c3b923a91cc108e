/*
 * Turns figures in a symbol's own coordinates into device pixels and passes them to the pixel
 * painter. The constructor reduces placement, zoom and canvas transform to an origin and two pixel
 * vectors, and the drawing methods build their points from these. Areas set their own pen and
 * brush, while lines and arcs use the current pen, so SetLine must come before them and again
 * after any area. The polygons and lines share one vertex buffer, which each call clears and
 * refills.
 */
#include "circuit/views/symbolpainter.h"

#include <wx/bitmap.h>
#include <wx/dc.h>

#include <algorithm>
#include <cmath>

#include "common/geometry/placement.h"
#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "ui/canvas/drawoptions.h"
#include "ui/toolkit/theme.h"

namespace {

using Point = PointT<double>;
using Vertices = ktPixelPainter::Vertices;

/// Below so many pixels an outline would hide the colour of a figure.
constexpr double kSmallestDetailed = 7;
/// Thicker lines would reach back into the window from where the pixel painter cuts them.
constexpr double kThickestLine = 48;

Point Rounded(const Point& p) {
    return {std::round(p.x), std::round(p.y)};
}

Point Sum(const Point& a, const Point& b) {
    return {a.x + b.x, a.y + b.y};
}

}  // namespace

const wxColour& VqColours::Ink() {
    static const wxColour onLight(20, 24, 32), onDark(232, 234, 238);
    // The two colours are made once, but the theme is asked on each call, so a switch shows at the
    // next drawing.
    return ktIsDarkTheme() ? onDark : onLight;
}

const wxColour& VqColours::Paper() {
    static const wxColour dark(30, 32, 38);
    return ktIsDarkTheme() ? dark : kWhite;
}

VqSymbolPainter::VqSymbolPainter(uiDrawOptions& options, const KTPlacement& placement)
    : VqSymbolPainter(options, placement.GetPlanePosition(), placement.angle) {}

VqSymbolPainter::VqSymbolPainter(uiDrawOptions& options, const Point& origin, double angle)
    : dc_(*options.getDC()), pixels_(options.Painter()) {
    const ktTransformMatrix frame(angle, origin.x, origin.y);
    const auto toPixels = [&](const Point& p) {
        return options.getRectTransform().ToDevAccurate(options.ToAbs(frame.Multiply(p)));
    };
    origin_ = toPixels({0, 0});
    // Rotation and zoom are contained in these two steps, so later points need only sums and
    // products.
    alongU_ = ktGetVector(origin_, toPixels({1, 0}));
    alongV_ = ktGetVector(origin_, toPixels({0, 1}));
    // The smaller scale counts when the axes differ. At 3 pixels a unit along u and 2 along v it
    // is 2, so tests of size follow the tighter direction.
    scale_ = std::min(ktGetDistance(alongU_), ktGetDistance(alongV_));
}

bool VqSymbolPainter::ShowsDetailOf(double length) const {
    return ToPixels(length) >= kSmallestDetailed;
}

Point VqSymbolPainter::Offset(const Point& point) const {
    // units_ turns multiples of the symbol's size into lengths before the pixel vectors apply.
    const double u = point.x * units_.x, v = point.y * units_.y;
    return {u * alongU_.x + v * alongV_.x, u * alongU_.y + v * alongV_.y};
}

Point VqSymbolPainter::OnPixel(const Point& point) const {
    // Origin and offset are rounded apart so that a figure keeps its shape wherever it lies. With
    // an offset of 2.3, origins 10.4 and 10.6 give 10 + 2 and 11 + 2, both 2 pixels wide. Rounding
    // the sums would give 13 for both, so the widths would be 3 and 2.
    return Sum(Rounded(origin_), Rounded(Offset(point)));
}

/// For areas without an outline. Their coordinates name the corners of pixels, those of lines the middles.
Point VqSymbolPainter::Exact(const Point& point) const {
    // The half pixel leads from the middle of the origin's pixel, as lines count, to the same spot
    // counted from pixel corners.
    return Sum(Sum(Rounded(origin_), {0.5, 0.5}), Offset(point));
}

int VqSymbolPainter::ToPenWidth(double thickness) const {
    // At least one pixel keeps thin lines visible at low zoom.
    return ktRoundDoubleToNearestInt(std::clamp(ToPixels(thickness), 1.0, kThickestLine));
}

/// Odd, so that it lies evenly round the figure.
int VqSymbolPainter::GetOutlineWidth() const {
    // Even widths drop by one and odd ones stay: 4 gives 3, and 3 gives 3.
    return (ToPenWidth(kOutlineThickness) - 1) | 1;
}

// Areas

void VqSymbolPainter::SetFill(const wxColour& colour, const wxColour& outline, int outlinePixels) {
    if (outlinePixels > 0)
        dc_.SetPen(wxPenInfo(outline, outlinePixels).Join(wxJOIN_MITER));
    else
        dc_.SetPen(*wxTRANSPARENT_PEN);
    dc_.SetBrush(colour);
}

void VqSymbolPainter::DrawRectangle(const Rect& rect) {
    const Point corners[] = {OnPixel({rect.left, rect.top}), OnPixel({rect.right, rect.top}),
                             OnPixel({rect.right, rect.bottom}), OnPixel({rect.left, rect.bottom})};
    // The product vanishes when u runs along a pixel axis, so quarter turns count too, and two
    // opposite corners then describe the rectangle. The tolerance grows with the square of the
    // scale, so zoom does not affect the test.
    if (std::abs(alongU_.x * alongU_.y) < scale_ * scale_ * 1e-9)
        pixels_.DrawRectangle(corners[0], corners[2]);
    else
        pixels_.DrawPolygon(corners);
}

void VqSymbolPainter::DrawBox(const Rect& rect, const wxColour& colour) {
    // The shorter side decides. A box 5 pixels high is filled without an outline, however long it
    // is.
    if (!ShowsDetailOf(std::min(std::abs(rect.Width()) * units_.x, std::abs(rect.Height()) * units_.y)))
        return FillBar(rect, colour);
    SetFill(colour, VqColours::Ink(), GetOutlineWidth());
    DrawRectangle(rect);
}

void VqSymbolPainter::DrawPolygon(Points points, const wxColour& colour) {
    vertices_.clear();
    for (const Point& point : points) vertices_.push_back(OnPixel(point));
    const bool outlined = ShowsDetailOf(std::min(units_.x, units_.y) / 2);
    // A small polygon keeps the pen's width but takes the fill colour, so it does not shrink when
    // its outline goes. The outline appears once half the smaller unit reaches 7 pixels.
    dc_.SetPen(wxPen(outlined ? VqColours::Ink() : colour, GetOutlineWidth()));
    dc_.SetBrush(colour);
    pixels_.DrawPolygon(vertices_);
}

void VqSymbolPainter::FillBar(const Rect& rect, const wxColour& colour) {
    SetFill(colour, colour, 0);
    DrawRectangle(rect);
}

void VqSymbolPainter::FillPolygon(Points points, const wxColour& colour) {
    vertices_.clear();
    for (const Point& point : points) vertices_.push_back(Exact(point));
    SetFill(colour, colour, 0);
    // The points from Exact keep their fractions, and the flag tells the pixel painter so.
    pixels_.DrawPolygon(vertices_, Vertices::kExact);
}

void VqSymbolPainter::FillDisc(const Point& centre, double radius, const wxColour& colour) {
    SetFill(colour, colour, 0);
    // The disc is centred on the middle of a pixel. Its radius is a plain length, not a multiple
    // of units_ as the coordinates of the centre are.
    const Point middle = Sum(Rounded(Sum(origin_, Offset(centre))), {0.5, 0.5});
    pixels_.DrawEllipse({middle, {radius * alongU_.x, radius * alongU_.y}, {radius * alongV_.x, radius * alongV_.y}});
}

void VqSymbolPainter::DrawBitmap(const wxBitmap& bitmap) {
    const wxSize size = bitmap.GetLogicalSize();
    if (!pixels_.IsNear(origin_, std::max(size.x, size.y))) return;
    const auto [x, y] = Rounded(origin_);
    // Taking one off before halving puts the origin's pixel in the middle: 5 pixels leave 2 on
    // each side, 4 leave 1 before and 2 after.
    dc_.DrawBitmap(bitmap, static_cast<int>(x) - (size.x - 1) / 2, static_cast<int>(y) - (size.y - 1) / 2, true);
}

// Lines

void VqSymbolPainter::SetLine(const wxColour& colour, double thickness, bool dotted) {
    dc_.SetPen(wxPen(colour, ToPenWidth(thickness), dotted ? wxPENSTYLE_DOT : wxPENSTYLE_SOLID));
}

void VqSymbolPainter::DrawLine(Points points) {
    vertices_.clear();
    for (const Point& point : points) vertices_.push_back(OnPixel(point));
    pixels_.DrawPolyline(vertices_);
}

void VqSymbolPainter::DrawRoute(std::span<const Point> points) {
    vertices_.clear();
    // Unlike in DrawLine, nothing is rounded here, so the pixel painter gets the route's points
    // with their fractions.
    for (const Point& point : points) vertices_.push_back(Sum(origin_, Offset(point)));
    pixels_.DrawPolyline(vertices_);
}

void VqSymbolPainter::DrawArc(const Point& centre, double radius, double start, double sweep) {
    // Without this the arc could be filled with the brush of the last area.
    dc_.SetBrush(*wxTRANSPARENT_BRUSH);
    // The radius passes through units_ in both directions, so on an oblong symbol the arc is part
    // of an ellipse. With units 40 and 20, a radius of 0.05 becomes 2 by 1.
    pixels_.DrawArc({Sum(Rounded(origin_), Offset(centre)), Offset({radius, 0}), Offset({0, radius}),
                     ktDegreesToRadians(start), ktDegreesToRadians(sweep)});
}
