/*
 * Cuts figures to a rectangle a little larger than the window, then hands what is left to
 * wxWidgets or straight to Cairo. The work is done in doubles; rounding to pixels comes last.
 * Curves are turned into vertices by repeated halving, then take the same path as polylines and
 * polygons, but keep their fractions when there is a graphics context. The painter holds only the
 * dc and the limits, so pen, brush and smoothing are those of the dc at each call.
 */
#include "ui/drawing/pixelpainter.h"

#include <cairo.h>
#include <wx/dc.h>
#include <wx/graphics.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"

namespace {

using Point = PointT<double>;

/// Figures are cut this many pixels outside the window: beyond any border and any pen.
constexpr double kMargin = 64;
/// How many pixels a chord may lie from its arc.
constexpr double kFlatness = 0.05;
/// Ends the halving of an arc whose radius is too large for doubles to resolve a pixel.
constexpr double kSmallestStep = 1e-12;
/// The time for one path grows faster than its length.
constexpr std::size_t kMostPointsStrokedWhole = 1024;

bool IsFinite(const Point& p) {
    return std::isfinite(p.x) && std::isfinite(p.y);
}

bool IsFinite(const ktEllipticArc& arc) {
    return IsFinite(arc.centre) && IsFinite(arc.u) && IsFinite(arc.v) && IsFinite(Point(arc.start, arc.sweep));
}

RectT<double> BoundsOf(std::span<const Point> points) {
    RectT<double> bounds = ktGetPointRect(points.front());
    for (const Point& p : points) ktAccumulatePoint(bounds, p);
    return bounds;
}

wxPoint Rounded(const Point& p) {
    return {ktRoundDoubleToNearestInt(p.x), ktRoundDoubleToNearestInt(p.y)};
}

/// Hands `use` the converted points; few of them need no allocation.
template <class Convert, class Use>
void WithConverted(std::span<const Point> points, Convert convert, Use use) {
    using Converted = decltype(convert(Point()));
    constexpr std::size_t kFewPoints = 20;
    std::array<Converted, kFewPoints> few;
    std::vector<Converted> many(points.size() > kFewPoints ? points.size() : 0);
    Converted* converted = many.empty() ? few.data() : many.data();
    std::ranges::transform(points, converted, convert);
    use(static_cast<int>(points.size()), converted);
}

wxPoint2DDouble Exact(const Point& p) {
    return {p.x, p.y};
}

/// What is left of a polygon where `side * (p.*along - limit)` is not positive. Pieces stay joined along the limit.
std::vector<Point> CutAt(const std::vector<Point>& polygon, double Point::*along, double limit, double side) {
    std::vector<Point> kept;
    if (polygon.empty()) return kept;
    kept.reserve(polygon.size() + 2);
    // With side 1 and limit 100 this keeps coordinates up to and including 100, with side -1 those
    // from 100 up.
    const auto isKept = [&](const Point& p) { return side * (p.*along - limit) <= 0; };
    // Starting from the last point makes the closing edge the first one tested.
    Point previous = polygon.back();
    for (const Point& p : polygon) {
        if (isKept(p) != isKept(previous)) {
            const Point& inner = isKept(p) ? p : previous;
            const Point edge = ktGetVector(inner, isKept(p) ? previous : p);
            // From an inner coordinate of 90 to an outer one of 130, a limit of 100 is met at (100
            // - 90) / 40 = 0.25 of the edge. The divisor is not zero, since just one of the two
            // ends is kept.
            kept.push_back(ktGetPointAlong(inner, edge, (limit - inner.*along) / edge.*along));
            // Rounding could leave the point a hair off the limit; this puts it exactly there.
            kept.back().*along = limit;
        }
        if (isKept(p)) kept.push_back(p);
        previous = p;
    }
    return kept;
}

std::vector<Point> CutTo(const RectT<double>& limits, std::span<const Point> polygon) {
    std::vector<Point> cut(polygon.begin(), polygon.end());
    cut = CutAt(cut, &Point::x, limits.left, -1);
    cut = CutAt(cut, &Point::x, limits.right, 1);
    cut = CutAt(cut, &Point::y, limits.bottom, -1);
    return CutAt(cut, &Point::y, limits.top, 1);
}

cairo_t* CairoOf(wxDC& dc) {
    wxGraphicsContext* context = dc.GetGraphicsContext();
    return context ? static_cast<cairo_t*>(context->GetNativeContext()) : nullptr;
}

void SetSource(cairo_t* cairo, const wxColour& colour) {
    constexpr double kFull = 255;
    cairo_set_source_rgba(cairo, colour.Red() / kFull, colour.Green() / kFull, colour.Blue() / kFull,
                          colour.Alpha() / kFull);
}

/// The short way past the toolkit, for plain pens and brushes while smoothing is off. False when it does not apply.
bool DrawUnsmoothedPolygon(wxDC& dc, std::span<const Point> points) {
    // Each refusal comes before the first path call, so the caller can still hand the figure to
    // the toolkit.
    cairo_t* cairo = CairoOf(dc);
    if (!cairo || cairo_get_antialias(cairo) != CAIRO_ANTIALIAS_NONE) return false;
    const wxPen& pen = dc.GetPen();
    const wxBrush& brush = dc.GetBrush();
    const bool strokes = pen.IsNonTransparent();
    const bool fills = brush.IsNonTransparent();
    if (strokes && (pen.GetStyle() != wxPENSTYLE_SOLID || pen.GetWidth() > 1)) return false;
    if (fills && brush.GetStyle() != wxBRUSHSTYLE_SOLID) return false;

    // A line one pixel wide along 10.5 covers exactly the pixels from 10 to 11; along 10 it would
    // lie half on two rows.
    constexpr double kPixelCentre = 0.5;
    cairo_new_path(cairo);
    for (const Point& p : points) {
        const wxPoint pixel = Rounded(p);
        cairo_line_to(cairo, pixel.x + kPixelCentre, pixel.y + kPixelCentre);
    }
    cairo_close_path(cairo);
    if (fills) {
        SetSource(cairo, brush.GetColour());
        cairo_set_fill_rule(cairo, CAIRO_FILL_RULE_EVEN_ODD);
        cairo_fill_preserve(cairo);
    }
    if (strokes) {
        SetSource(cairo, pen.GetColour());
        cairo_set_line_width(cairo, 1);
        cairo_set_line_join(cairo, CAIRO_LINE_JOIN_BEVEL);
        cairo_set_dash(cairo, nullptr, 0, 0);
        cairo_stroke_preserve(cairo);
    }
    // Fill and stroke above keep the path; left in place it would become part of whatever is drawn
    // next.
    cairo_new_path(cairo);
    return true;
}

/// For long curves. Where several points in a row share a column of pixels, one upright line from the highest to the
/// lowest stands for them, so no peak is lost.
void StrokeByColumns(wxDC& dc, std::span<const Point> points) {
    constexpr std::size_t kPiece = 64;
    std::vector<wxPoint> pending;
    const auto drawPending = [&] {
        if (pending.size() > 1) dc.DrawLines(static_cast<int>(pending.size()), pending.data());
        // The last point stays as the start of the next piece, so the line has no gaps. There must
        // be at least one pending point here.
        pending.erase(pending.begin(), pending.end() - 1);
    };

    for (auto first = points.begin(), end = first; first != points.end(); first = end) {
        const wxPoint start = Rounded(*first);
        end = std::find_if(first + 1, points.end(), [&](const Point& p) { return std::abs(p.x - start.x) > 0.5; });
        if (end - first == 1) {
            pending.push_back(start);
            if (pending.size() > kPiece) drawPending();
            continue;
        }
        // The step from the column right before is as good as upright too.
        if (pending.empty() || std::abs(pending.back().x - start.x) > 1) pending.push_back(start);
        // Leaves one pending point, whose y is the height at which the line enters this column.
        drawPending();
        const auto [top, bottom] = std::ranges::minmax(std::span(first, end), {}, &Point::y);
        const int entry = pending.back().y;
        // If the line left column 10 at y 40 and runs from 50 to 70 in column 11, the upright goes
        // from 40 to 70 and so closes the step.
        dc.DrawLine(start.x, std::min(Rounded(top).y, entry), start.x, std::max(Rounded(bottom).y, entry));
        pending.back() = {start.x, Rounded(end[-1]).y};
    }
    drawPending();
}

}  // namespace

void ktSetSmoothOutlines(wxDC& dc, bool smooth) {
    if (cairo_t* cairo = CairoOf(dc))
        cairo_set_antialias(cairo, smooth ? CAIRO_ANTIALIAS_DEFAULT : CAIRO_ANTIALIAS_NONE);
}

PointT<double> ktEllipticArc::At(double t) const {
    return ktGetPointAlong(ktGetPointAlong(centre, u, std::cos(t)), v, std::sin(t));
}

// The larger y goes in as top and the smaller as bottom, which CutTo and the clamping in
// DrawRectangle rely on.
ktPixelPainter::ktPixelPainter(wxDC& dc, const DevRect& window)
    : dc_(dc), limits_(window.x, window.y + window.height, window.x + window.width, window.y) {
    ktGrowRect(limits_, kMargin);
}

bool ktPixelPainter::IsNear(const Point& p, double reach) const {
    return ktIsPointInRect(limits_, p, reach);
}

void ktPixelPainter::DrawLine(Point from, Point to) {
    if (IsFinite(from) && IsFinite(to) && ktLimitLineToRect(limits_, from, to))
        dc_.DrawLine(Rounded(from), Rounded(to));
}

void ktPixelPainter::DrawRectangle(const Point& corner, const Point& opposite) {
    if (!IsFinite(corner) || !IsFinite(opposite) || !ktRectsCollide(BoundsOf({{corner, opposite}}), limits_)) return;
    // Corners are moved onto the limits instead of cutting the edges: for a window from 0 to 800,
    // sides at -5000 and 5000 become -64 and 864, both out of sight.
    const auto held = [this](const Point& p) {
        return Rounded({std::clamp(p.x, limits_.left, limits_.right), std::clamp(p.y, limits_.bottom, limits_.top)});
    };
    const wxRect rect(held(corner), held(opposite));
    // wxRect counts both corners as inside, so two corners on one pixel give width and height 1.
    // With a pen this is set as a single point.
    if (rect.width == 1 && rect.height == 1 && dc_.GetPen().IsNonTransparent())
        dc_.DrawPoint(rect.GetPosition());
    else
        dc_.DrawRectangle(rect);
}

void ktPixelPainter::DrawEllipse(const ktEllipticArc& whole) {
    std::vector<Point> outline = VerticesOf(whole);
    if (outline.empty()) return;
    outline.pop_back();
    DrawPolygon(outline, Vertices::kExact);
}

void ktPixelPainter::DrawArc(const ktEllipticArc& arc) {
    const std::vector<Point> curve = VerticesOf(arc);
    if (dc_.GetBrush().IsNonTransparent()) {
        std::vector<Point> sector = curve;
        if (arc.sweep < ktEllipticArc::kWholeTurn) sector.push_back(arc.centre);
        // The sector is filled without a pen, so its two radii get no outline; the curve alone is
        // stroked afterwards.
        const wxDCPenChanger noOutline(dc_, *wxTRANSPARENT_PEN);
        DrawPolygon(sector, Vertices::kExact);
    }
    DrawRuns(curve, Vertices::kExact);
}

std::vector<double> ktPixelPainter::Flatten(const ktEllipticArc& arc) const {
    if (!IsFinite(arc)) return {};
    constexpr int kFirstPieces = 8;
    std::vector<double> steps{arc.start};
    // Each call ends by appending the end of its piece, so `steps.back()` is where the next one
    // begins. Even the smallest arc gets nine values.
    for (int piece = 1; piece <= kFirstPieces; ++piece)
        Subdivide(arc, steps.back(), arc.start + arc.sweep * piece / kFirstPieces, steps);
    return steps;
}

/// Appends the steps after `from`, up to `to`.
void ktPixelPainter::Subdivide(const ktEllipticArc& arc, double from, double to, std::vector<double>& steps) const {
    const double step = to - from;
    // An upper bound for the gap between chord and arc: the second derivative is at most
    // hypot(|u|, |v|), and the gap at most that times the squared step over 8. A circle of radius
    // 100 starts at about 10.9 for an eighth of a turn. Each halving quarters it, so four halvings
    // reach 0.043 and give 128 chords if the whole circle is within the limits.
    const double bulge = std::hypot(ktGetDistance(arc.u), ktGetDistance(arc.v)) * step * step / 8;
    RectT<double> reach = limits_;
    ktGrowRect(reach, bulge);
    // The arc lies within `bulge` of its chord, so if the chord misses the limits grown by that
    // much, the arc cannot enter them and one chord will do. A bulge that overflowed ends the
    // halving too.
    if (bulge < kFlatness || step < kSmallestStep || !std::isfinite(bulge) ||
        !ktIsLineInRect(reach, arc.At(from), arc.At(to))) {
        steps.push_back(to);
        return;
    }
    Subdivide(arc, from, from + step / 2, steps);
    Subdivide(arc, from + step / 2, to, steps);
}

std::vector<Point> ktPixelPainter::VerticesOf(const ktEllipticArc& arc) const {
    std::vector<Point> vertices;
    for (const double t : Flatten(arc)) vertices.push_back(arc.At(t));
    return vertices;
}

/// Draws each stretch of the line that lies within the limits.
void ktPixelPainter::DrawRuns(std::span<const Point> points, Vertices vertices) {
    if (points.size() < 2 || !std::ranges::all_of(points, [](const Point& p) { return IsFinite(p); })) return;
    if (ktRectIsEnclosed(BoundsOf(points), limits_)) return Stroke(points, vertices);

    std::vector<Point> run;
    for (std::size_t i = 1; i < points.size(); ++i) {
        Point from = points[i - 1];
        Point to = points[i];
        if (!ktLimitLineToRect(limits_, from, to)) continue;
        // When the line was outside the limits in between, this segment does not begin where the
        // run stops. The run is then stroked and a new one begun; Stroke ignores the empty run of
        // the first round.
        if (run.empty() || run.back() != from) {
            Stroke(run, vertices);
            run = {from};
        }
        run.push_back(to);
    }
    Stroke(run, vertices);
}

void ktPixelPainter::DrawPolygon(std::span<const Point> points, Vertices vertices) {
    if (points.empty() || !std::ranges::all_of(points, [](const Point& p) { return IsFinite(p); })) return;
    // The bounds settle the two cheap cases: wholly inside needs no cutting, wholly outside draws
    // nothing. Edges made by cutting lie on the limits, outside the window.
    const RectT<double> bounds = BoundsOf(points);
    if (ktRectIsEnclosed(bounds, limits_))
        FillAndStroke(points, vertices);
    else if (ktRectsCollide(bounds, limits_))
        FillAndStroke(CutTo(limits_, points), vertices);
}

void ktPixelPainter::Stroke(std::span<const Point> points, Vertices vertices) {
    if (points.size() < 2) return;
    wxGraphicsContext* context = dc_.GetGraphicsContext();
    if (vertices == Vertices::kOnPixels && points.size() > kMostPointsStrokedWhole)
        StrokeByColumns(dc_, points);
    else if (vertices == Vertices::kExact && context)
        WithConverted(points, Exact, [&](int n, const wxPoint2DDouble* p) { context->StrokeLines(n, p); });
    else
        WithConverted(points, Rounded, [&](int n, const wxPoint* p) { dc_.DrawLines(n, p); });
}

void ktPixelPainter::FillAndStroke(std::span<const Point> points, Vertices vertices) {
    // A polygon whose bounds touch the limits may still miss them, and cutting then leaves no
    // points.
    if (points.size() < 2) return;
    wxGraphicsContext* context = dc_.GetGraphicsContext();
    if (vertices == Vertices::kExact && context) {
        wxGraphicsPath path = context->CreatePath();
        path.MoveToPoint(Exact(points.front()));
        for (const Point& p : points.subspan(1)) path.AddLineToPoint(Exact(p));
        path.CloseSubpath();
        context->DrawPath(path, wxODDEVEN_RULE);
    } else if (!DrawUnsmoothedPolygon(dc_, points)) {
        WithConverted(points, Rounded, [&](int n, const wxPoint* p) { dc_.DrawPolygon(n, p, 0, 0, wxODDEVEN_RULE); });
    }
}
