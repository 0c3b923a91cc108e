// The chart engine's drawing operations: lines, shapes, pens, fills and text.

#include <numbers>

#include "common/numbers/ktnumeric.h"
#include "ui/charts/engine/replay.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/engine/vzplotrane.h"

namespace {

/// The side of the dots that show where a curve is interrupted, and so also a lone point between two gaps.
constexpr int kGapDotPixels = 3;

std::vector<PointT<int>> ToPoints(int count, const int* xy) {
    std::vector<PointT<int>> points(count);
    for (int i = 0; i < count; ++i) points[i] = {xy[2 * i], xy[2 * i + 1]};
    return points;
}

}  // namespace

// A missing scale is reported once for a pair and axis, because reported stays set after the first
// message. A long curve on an undefined axis thus gives one message, and the error flag is cleared
// again straight after it.
bool vzPlotraneW::HasScale(int axis, int n) {
    constexpr std::array kMessages{"Code Error: undefined x-axis scale", "Code Error: undefined y-axis scale",
                                   "Code Error: undefined z-axis scale"};
    if (pairs_[n].defined[axis]) return true;
    if (!std::exchange(pairs_[n].reported[axis], true)) {
        ReportError(kMessages[axis]);
        vzClearErrorFlag();
    }
    return false;
}

bool vzPlotraneW::_xysok(int& n) {
    // The caller's n is replaced by the result of PairNumber, so it can index pairs_ afterwards.
    n = PairNumber(n);
    // Both axes are looked up before the results are combined. A short-circuit would hold back the
    // message about y while x is missing too.
    const bool hasX = HasScale(kvzX, n), hasY = HasScale(kvzY, n);
    return hasX && hasY;
}

bool vzPlotraneW::_zsok(int& n) {
    n = PairNumber(n);
    return HasScale(kvzZ, n);
}

double vzPlotraneW::ToUnits(int axis, double value, int n) const {
    const vzAxisPair& pair = Pair(n);
    // A logarithmic axis uses the magnitude, so -100 lands where 100 does.
    return pair.scale[axis].ToUnits(pair.logarithmic[axis] ? ktLog10(std::abs(value)) : value);
}

void vzPlotraneW::GetXY(double x, double y, int& ix, int& iy, int n) {
    // Without both scales the position is 0, 0. Unlike PlotPoint, this does not clamp the result
    // to clip_.
    const bool ok = _xysok(n);
    ix = ok ? ToUnit(ToUnits(kvzX, x, n)) : 0;
    iy = ok ? ToUnit(ToUnits(kvzY, y, n)) : 0;
}

void vzPlotraneW::GetXY(int& ix, int& iy, int n) const {
    ix = Pair(n).last[kvzX];
    iy = Pair(n).last[kvzY];
}

void vzPlotraneW::UsePair(int n) {
    // The pair's own pen is selected only on a change of pair, so a pen that was chosen by hand
    // stays in use while drawing goes on with the same pair.
    if (std::exchange(lastPair_, n) != n) SelectPen(pairs_[n].pen);
}

void vzPlotraneW::Move(double x, double y, int n) {
    PlotPoint(x, y, n, false);
}

void vzPlotraneW::Draw(double x, double y, int n) {
    PlotPoint(x, y, n, true);
}

// Move and Draw both end here. A point that is not finite opens a gap: the curve stops, and the
// next finite point starts a new piece. With Draw, the values 1, NaN, 2 put a dot at 1 when the
// gap opens and another at 2 when it closes. Further NaNs in the same gap add nothing.
void vzPlotraneW::PlotPoint(double x, double y, int n, bool joined) {
    if (!_xysok(n)) return;
    vzAxisPair& pair = pairs_[n];
    // Each pair continues from its own last position, so curves of several pairs can be drawn in
    // turns. The test must come before UsePair, which overwrites lastPair_.
    if (n != lastPair_) MoveTo(pair.last[kvzX], pair.last[kvzY]);
    UsePair(n);
    joined = joined && pair.lineStyle != vzAxisPair::kNotJoined;

    const bool finite = std::isfinite(x) && std::isfinite(y);
    const bool afterGap = std::exchange(pair.interrupted, !finite);
    if (!finite) {
        if (joined && !afterGap) PutPixelW(kGapDotPixels);
        return;
    }

    // Each coordinate is clamped on its own, so a point outside lands on the border. The clamped
    // value is also what GetXY hands back as the last position.
    const int ix = pair.last[kvzX] = std::clamp(ToUnit(ToUnits(kvzX, x, n)), clip_.left, clip_.right);
    const int iy = pair.last[kvzY] = std::clamp(ToUnit(ToUnits(kvzY, y, n)), clip_.top, clip_.bottom);
    if (joined && !afterGap)
        LineTo(ix, iy);
    else
        MoveTo(ix, iy);
    if (joined && afterGap) PutPixelW(kGapDotPixels);
    if (pair.marker) SetMarker(pair.marker, ix, iy);
}

void vzPlotraneW::DrawArc(double cx, double cy, double rx, double ry, double a0, double a1, int n) {
    constexpr double kTurn = 2 * std::numbers::pi, kSegment = 0.0785;
    double sweep = a1 - a0;
    if (!std::isfinite(sweep)) return;
    // Whole turns are added until the sweep is not negative: from 0 to -90 degrees becomes 270
    // degrees, with the same end point.
    if (sweep < 0) sweep += kTurn * std::ceil(-sweep / kTurn);
    // Beyond two turns, one turn and the remainder are kept, which bounds the number of segments:
    // 2.5 turns become 1.5.
    if (sweep > 2 * kTurn) sweep = kTurn + std::fmod(sweep, kTurn);

    // A full turn gives 6.283 / 0.0785, or 80 segments. The minimum of 1 avoids a division by zero
    // when the sweep is 0.
    const int segments = std::max(1, ToUnit(sweep / kSegment));
    for (int i = 0; i <= segments; ++i) {
        const double angle = a0 + i * sweep / segments;
        PlotPoint(cx + rx * std::cos(angle), cy + ry * std::sin(angle), n, i > 0);
    }
}

void vzPlotraneW::UserLine(double x0, double y0, double x1, double y1, int n) {
    Move(x0, y0, n);
    Draw(x1, y1, n);
}

/// Leaves out the points that are not finite.
std::vector<int> vzPlotraneW::ToUnitPairs(int count, const PointT<double>* points, int n) {
    // The result is flat, x before y, so callers halve its size to count points. It is empty if a
    // scale is missing, and a negative count is treated as 0.
    std::vector<int> xy;
    if (!_xysok(n)) return xy;
    for (const auto& [x, y] : std::span(points, std::max(count, 0)))
        if (std::isfinite(x) && std::isfinite(y))
            xy.insert(xy.end(), {ToUnit(ToUnits(kvzX, x, n)), ToUnit(ToUnits(kvzY, y, n))});
    return xy;
}

void vzPlotraneW::UserRectangle(double x0, double y0, double x1, double y1, int n) {
    const PointT<double> corners[] = {{x0, y0}, {x1, y1}};
    // Fewer than four numbers mean that a corner was not finite or a scale is missing, and then
    // nothing is drawn.
    if (const std::vector<int> xy = ToUnitPairs(2, corners, n); xy.size() == 4)
        FillRectangle(xy[0], xy[1], xy[2], xy[3]);
}

void vzPlotraneW::UserPolyline(int count, const PointT<double>* points, int n) {
    // Points that are not finite have been dropped, so the line joins their neighbours directly,
    // where Draw would leave a gap.
    const std::vector<int> xy = ToUnitPairs(count, points, n);
    Polyline(static_cast<int>(xy.size() / 2), xy.data());
}

void vzPlotraneW::UserPolygon(int count, const PointT<double>* points, int n) {
    const std::vector<int> xy = ToUnitPairs(count, points, n);
    Polygon(static_cast<int>(xy.size() / 2), xy.data());
}

void vzPlotraneW::UserTextXY(double x, double y, const char* text, int n) {
    const PointT<double> at(x, y);
    const std::vector<int> xy = ToUnitPairs(1, &at, n);
    if (xy.empty()) return;
    long ix = xy[0], iy = xy[1];
    vzBox(*this, &ix, &iy);
    OutTextXY(static_cast<int>(ix), static_cast<int>(iy), text);
    KeepPenFor(n);
}

PointT<int> vzPlotraneW::Projected(int x, int y) const {
    if (!plane_.on) return {x, y};
    const PointT<double> p = plane_.Project(x, y);
    return {ToUnit(p.x), ToUnit(p.y)};
}

std::vector<int> vzPlotraneW::ProjectedPairs(int count, const int* xy) const {
    std::vector<int> projected;
    for (int i = 0; i < count; ++i) {
        const auto [x, y] = Projected(xy[2 * i], xy[2 * i + 1]);
        projected.insert(projected.end(), {x, y});
    }
    return projected;
}

std::shared_ptr<const projectPlaneParms> vzPlotraneW::RecordedPlane() const {
    // The copy freezes the plane as it is now, so later changes to plane_ do not reach
    // instructions already recorded. A null pointer tells the replay to draw flat.
    return plane_.on ? std::make_shared<projectPlaneParms>(plane_) : nullptr;
}

void vzPlotraneW::MoveTo(int x, int y) {
    point_ = Projected(x, y);
    planePoint_ = {x, y};
}

void vzPlotraneW::LineTo(int x, int y) {
    const PointT<int> to = Projected(x, y);
    LineToW(to.x, to.y);
    // This has to follow LineToW, which ends in MoveToW and so sets planePoint_ to the projected
    // position.
    planePoint_ = {x, y};
}

void vzPlotraneW::Rectangle(int x0, int y0, int x1, int y1) {
    if (!plane_.on) return RectangleW(x0, y0, x1, y1);
    // A rectangle on a plane may be slanted, so it is recorded as a polyline, whose fifth point
    // returns to the first to close it.
    const int outline[] = {x0, y0, x1, y0, x1, y1, x0, y1, x0, y0};
    Polyline(5, outline);
}

void vzPlotraneW::FillRectangle(int x0, int y0, int x1, int y1) {
    if (!plane_.on) return FillRectangleW(x0, y0, x1, y1);
    const int corners[] = {x0, y0, x1, y0, x1, y1, x0, y1};
    Polygon(4, corners);
}

void vzPlotraneW::Polygon(int count, const int* xy) {
    PolygonW(count, ProjectedPairs(count, xy).data());
}

void vzPlotraneW::Polyline(int count, const int* xy) {
    PolylineW(count, ProjectedPairs(count, xy).data());
}

void vzPlotraneW::SetMarker(int marker, int x, int y) {
    // An unknown marker is dropped before MoveTo, so the current position stays as it was.
    if (MarkerStrokes(marker).empty()) return;
    MoveTo(x, y);
    instructions_.AppendMarker(dc_.CurrentPen(), marker, markerSize_, point_);
}

void vzPlotraneW::FillCells(vzCellImage cells) {
    if (cells.xEdges.size() < 2 || cells.yEdges.size() < 2) return;
    // There is one level for each cell between the edges: 4 x-edges and 3 y-edges need 3 * 2 = 6
    // levels.
    if (cells.levels.size() != (cells.xEdges.size() - 1) * (cells.yEdges.size() - 1))
        return ReportError("Code Error: the cells of a colour map do not match its edges");
    instructions_.Append(vzPrimData::Cells{std::make_shared<vzCellImage>(std::move(cells)), RecordedPlane()});
}

void vzPlotraneW::MoveToW(int x, int y) {
    point_ = planePoint_ = {x, y};
}

void vzPlotraneW::LineToW(int x, int y) {
    // The line starts at point_, so it must be recorded before MoveToW changes that.
    instructions_.AppendLine(dc_.CurrentPen(), point_, {x, y});
    MoveToW(x, y);
}

void vzPlotraneW::RectangleW(int x0, int y0, int x1, int y1) {
    instructions_.Append(vzPrimData::Rectangle{dc_.CurrentPen(), dc_.Fill(-1), {x0, y0}, {x1, y1}});
}

void vzPlotraneW::FillRectangleW(int x0, int y0, int x1, int y1) {
    instructions_.Append(vzPrimData::Rectangle{dc_.CurrentPen(), dc_.CurrentFill(), {x0, y0}, {x1, y1}});
}

bool vzPlotraneW::AcceptsPointCount(int count) const {
    // Too many points are reported, while fewer than two are dropped silently, as happens when
    // ToUnitPairs returns nothing.
    if (count > kMaxPolygonPoints) ReportError("Trying to plot polygon with too many vertices");
    return count >= 2 && count <= kMaxPolygonPoints;
}

void vzPlotraneW::PolygonW(int count, const int* xy) {
    if (AcceptsPointCount(count))
        instructions_.Append(vzPrimData::Polygon{dc_.CurrentPen(), dc_.CurrentFill(), ToPoints(count, xy)});
}

void vzPlotraneW::PolylineW(int count, const int* xy) {
    if (AcceptsPointCount(count)) instructions_.Append(vzPrimData::Lines{dc_.CurrentPen(), ToPoints(count, xy)});
}

void vzPlotraneW::PutPixelW(int size) {
    instructions_.Append(vzPrimData::Dot{dc_.CurrentPen(), point_, size});
}

void vzPlotraneW::SetPenStyle(unsigned pen, int colourIndex, int style, int width) {
    dc_.SetPenStyle(pen < kvzPenCount ? pen : 0, colourIndex < kvzPaletteSize ? colourIndex : 1, style, width);
}

void vzPlotraneW::SetPenStyleA(unsigned pen, vzColour colour, int style, int width) {
    if (pen >= kvzPenCount) pen = 0;
    dc_.SetPenStyleA(pen, colour, style, width);
    // Unlike SetPenStyle, this also makes the pen the current one.
    SelectPen(static_cast<int>(pen));
}

void vzPlotraneW::SetFillStyle(int colourIndex, int style, int brush) {
    dc_.SetFill(brush, {vzInk::OfPalette(colourIndex), style < 0 ? kvzSolid : style});
}

void vzPlotraneW::SetFillStyleA(vzColour colour, int style, int brush) {
    if (style < 0) style = colour.transparent ? kvzTransparent : kvzSolid;
    dc_.SetFill(brush, {{colour}, style});
}

void vzPlotraneW::SelectFill(int brush) {
    if (brush >= 0) dc_.CheckAddBrush(brush);
    dc_.currentFill = brush;
}

void vzPlotraneW::SetTextStyle(int font, float angleDegrees, float size, int flags) {
    // A negative font or flags, or a size that is not positive and finite, keeps the present
    // setting. The angle has no such value and is replaced each time.
    if (font >= 0) dc_.text.font = font;
    dc_.text.angle = std::isfinite(angleDegrees) ? angleDegrees : 0;
    if (size > 0 && std::isfinite(size)) dc_.text.size = size;
    if (flags >= 0) dc_.text.flags = flags;
    dc_.SetTextStyle();
}

void vzPlotraneW::OutTextXY(int x, int y, const char* text) {
    if (text && *text)
        instructions_.Append(vzPrimData::Text{dc_.CurrentPen(), dc_.text, {x, y}, text, RecordedPlane()});
}

void vzPlotraneW::TextTextXY(int column, int row, const char* text) {
    constexpr double kLineSpacing = 1.25;
    // Columns and rows count from 1. Row 5 starts 4 * 1.25 = 5 text heights down.
    OutTextXY(ToUnit(vzTextWidth("H", dc_.text) * (column - 1.0)),
              ToUnit(vzTextHeight(dc_.text) * kLineSpacing * (row - 1.0)), text);
}

void vzPlotraneW::PlaneTextDirection(int& across, int& down) const {
    across = down = 0;
    if (!plane_.on) return;
    // A negative cross product means that the plane shows its content mirrored.
    const bool mirrored = plane_.across.x * plane_.down.y - plane_.across.y * plane_.down.x < 0;
    const double angle = dc_.text.angle * std::numbers::pi / 180;
    // This is the direction from the foot of a letter to its top, with y growing downwards. At 0
    // degrees it is (0, -1).
    const PointT<double> top = plane_.Project(-std::sin(angle), -std::cos(angle));
    const PointT<double> up(top.x - plane_.origin.x, top.y - plane_.origin.y);
    // Text that runs straight up or down has its top on the left.
    const bool upsideDown = std::abs(up.y) > 0.1 * std::abs(up.x) ? up.y > 0 : up.x > 0;
    if (upsideDown) down = kvzMirrorDown;
    // Turning text by half a turn is the same as mirroring it both ways. Upside down on a plain
    // plane therefore sets both flags, and on a mirrored plane only down, since the plane already
    // mirrors across.
    if (mirrored != upsideDown) across = kvzMirrorAcross;
}
