// The slice plot of an array chart: each row or column as a filled curve that stands on its own grid line.

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "ui/charts/maps/vzarrayw.h"

namespace {

// Draws an array as a series of filled curves, one for each row or column in view. DoSlicePlot
// picks the grid lines inside the axis ranges, scales the values by the largest finite magnitude
// among them, and puts the slices in painting order. Each unbroken run of finite values then goes
// to DrawSlice, which fills it in pieces and outlines it. The scratch pen and fill must be set
// before that, as DoSlicePlot does.
struct GridLine {
    int index;
    double units;
};

struct SlicePoint {
    PointT<int> foot, top;
};

// Works for an axis that runs backwards too, as the limits are sorted first. The index is kept
// beside the position because it is still needed to look up the values.
std::vector<GridLine> LinesInRange(const vzPlotraneW& widget, int axis, const std::vector<float>& coordinates) {
    const float a = vzNarrow(widget.AxisParams(axis).min), b = vzNarrow(widget.AxisParams(axis).max);
    std::vector<GridLine> lines;
    for (int k = 0; k < std::ssize(coordinates); ++k)
        if (coordinates[k] >= std::min(a, b) && coordinates[k] <= std::max(a, b))
            lines.push_back({k, widget.ToUnits(axis, coordinates[k], -1)});
    return lines;
}

void FillSlice(vzPlotraneW& widget, const std::vector<SlicePoint>& slice) {
    constexpr std::size_t kStepsInPiece = 47;
    widget.SelectPen(-1);
    // Neighbouring pieces share a point, so the fill has no gaps: 100 points give the pieces 0 to
    // 47, 47 to 94 and 94 to 99. A single point gives no piece.
    for (std::size_t first = 0; first + 1 < slice.size(); first += kStepsInPiece) {
        const std::size_t last = std::min(first + kStepsInPiece, slice.size() - 1);
        std::vector<int> xy{slice[last].foot.x, slice[last].foot.y, slice[first].foot.x, slice[first].foot.y};
        for (std::size_t k = first; k <= last; ++k) xy.insert(xy.end(), {slice[k].top.x, slice[k].top.y});
        widget.PolygonW(static_cast<int>(xy.size() / 2), xy.data());
    }
}

void DrawSlice(vzPlotraneW& widget, const std::vector<SlicePoint>& slice) {
    if (slice.empty()) return;
    FillSlice(widget, slice);
    // Selected again because FillSlice changes the pen. The outline comes after the fill, which
    // would otherwise cover part of it.
    widget.SelectPen(kvzScratchPen);
    widget.MoveToW(slice.front().foot.x, slice.front().foot.y);
    for (const SlicePoint& point : slice) widget.LineToW(point.top.x, point.top.y);
    widget.LineToW(slice.back().foot.x, slice.back().foot.y);
    widget.LineToW(slice.front().foot.x, slice.front().foot.y);
}

}  // namespace

void vzArrayW::DoSlicePlot() {
    if (!Check()) return;
    const vzSlicePlotProperties& look = cfg_->sliceProp;
    std::vector<GridLine> columns = LinesInRange(*this, kvzX, x_.values), rows = LinesInRange(*this, kvzY, y_.values);

    double largest = 0;
    for (const GridLine& column : columns)
        for (const GridLine& row : rows)
            if (const double size = std::abs(z_[column.index][row.index]); std::isfinite(size))
                largest = std::max(largest, size);
    // Guards the division by largest below and the access to the second line of each direction.
    if (largest == 0 || columns.size() < 2 || rows.size() < 2) return;

    // The angle counts anticlockwise, so that positive values rise.
    const double step =
        std::max(std::abs(columns[1].units - columns[0].units), std::abs(rows[1].units - rows[0].units));
    const double angle = look.theta * std::numbers::pi / 180, scale = look.dispmt * step / largest;
    const PointT<double> shift(scale * std::cos(angle), -scale * std::sin(angle));
    const auto inPlot = [&](double x, double y) {
        return PointT<int>(std::clamp(ToUnit(x), plotRect_.left, plotRect_.right),
                           std::clamp(ToUnit(y), plotRect_.top, plotRect_.bottom));
    };

    // A slice leans over those on one side of it: they are drawn first.
    std::vector<GridLine>& slices = look.doRows ? rows : columns;
    if ((slices.back().units - slices.front().units) * (look.doRows ? shift.y : shift.x) >= 0)
        std::ranges::reverse(slices);

    SetPenStyleA(kvzScratchPen, look.penColour, kvzSolid, 1);
    SetFillStyleA(look.sliceColour, -1, kvzScratchFill);
    for (const GridLine& line : slices) {
        std::vector<SlicePoint> slice;
        for (const GridLine& along : look.doRows ? columns : rows) {
            const GridLine &x = look.doRows ? along : line, &y = look.doRows ? line : along;
            // A value that is not finite ends the run, and the exchange leaves an empty slice for
            // the next one. The values 1, 2, NaN, 4 give two runs, the second just a stem.
            if (const double value = z_[x.index][y.index]; std::isfinite(value))
                slice.push_back(
                    {inPlot(x.units, y.units), inPlot(x.units + value * shift.x, y.units + value * shift.y)});
            else
                DrawSlice(*this, std::exchange(slice, {}));
        }
        DrawSlice(*this, slice);
    }
}
