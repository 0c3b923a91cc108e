// The chart engine's colour maps and contours.

#include <algorithm>
#include <cmath>
#include <optional>

#include "common/text/ktstring.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/engine/vzplotrane.h"
#include "ui/charts/maps/contourtracer.h"
#include "ui/charts/maps/maplevels.h"

namespace {

using Point = PointT<double>;

// A grid with fewer than two nodes in a direction, or an error flag that is already set, ends the
// call silently; only a graph that is not open or an axis that is not defined is reported.
// NodeScale depends on the minimum of two nodes, since it divides by count - 1 and interpolates
// between node k and node k + 1.
bool IsReadyForMap(const vzPlotraneW& widget, const vzArrayView& array, const char* operation) {
    if (!array.z || array.nx < 2 || array.ny < 2 || vzErrorFlag()) return false;
    const char* lack = !widget.IsGraphOpen()              ? "must call opengraph() before"
                       : !widget.AxisParams(kvzX).defined ? "x-axis not defined in call to"
                       : !widget.AxisParams(kvzY).defined ? "y-axis not defined in call to"
                                                          : nullptr;
    if (lack) vzError(ktFormat("%s Plotrane::%s", lack, operation), widget.GetMessageParent());
    return !lack;
}

/// Where the nodes of one direction lie.
class NodeScale {
public:
    /// Without coordinates the nodes are spread evenly between the limits of the axis.
    NodeScale(const vzPlotraneW& widget, int axis, const float* coordinates, int first, int count)
        : widget_(widget), axis_(axis), nodes_(count) {
        const vzAxisParams& params = widget.AxisParams(axis);
        // Five nodes without coordinates on an axis from 0 to 10 lie at 0, 2.5, 5, 7.5 and 10.
        // Given coordinates are read from index first on, as the caller's own array counts them.
        for (int k = 0; k < count; ++k)
            nodes_[k] = coordinates ? coordinates[first + k] : std::lerp(params.min, params.max, k / (count - 1.0));
    }

    /// Of a fractional index. What a logarithmic axis cannot show lies far below its range.
    double Units(double index) const {
        constexpr double kTiny = 1e-300;
        // Holding k to size - 2 keeps node k + 1 within the vector: of five nodes the last, index
        // 4, is reached as k = 3 with fraction 1. Indices off the grid, such as the -0.5 that
        // CellEdges asks for, give the end node instead of extrapolating.
        const int k = std::clamp(static_cast<int>(index), 0, static_cast<int>(nodes_.size()) - 2);
        const double value = std::lerp(nodes_[k], nodes_[k + 1], std::clamp(index - k, 0.0, 1.0));
        return widget_.ToUnits(axis_, widget_.Pair(-1).logarithmic[axis_] ? std::max(value, kTiny) : value, -1);
    }

    /// Within the plot rectangle and in order, whatever the coordinates.
    std::vector<float> CellEdges(bool nodeCells) const {
        const RectT<int>& plot = widget_.PlotRect();
        // Sorted because std::clamp below needs its lower bound first, whichever way round the
        // rectangle is stored.
        const auto [low, high] =
            axis_ == kvzX ? std::minmax(plot.left, plot.right) : std::minmax(plot.top, plot.bottom);
        const int count = static_cast<int>(nodes_.size());
        const bool ascending = Units(0) <= Units(count - 1);

        // Cells around n nodes have n + 1 edges, halfway between neighbours; cells between n nodes
        // have just n edges.
        std::vector<float> edges(count + nodeCells);
        double edge = ascending ? low : high;
        for (std::size_t k = 0; k < edges.size(); ++k) {
            if (const double units = Units(nodeCells ? k - 0.5 : k); !std::isnan(units))
                edge = ascending ? std::clamp<double>(units, edge, high) : std::clamp<double>(units, low, edge);
            edges[k] = static_cast<float>(edge);
        }
        return edges;
    }

private:
    const vzPlotraneW& widget_;
    int axis_;
    std::vector<double> nodes_;
};

// One level per cell, with j running fastest. The levels of a negative scheme follow the ordinary
// ones, in the same order in which SetMapscheme loads the fills. The range must not be empty, or
// the scale would divide by zero; vzFindColourRange sees to that.
std::vector<std::uint16_t> CellLevels(const vzArrayView& array, bool nodeCells, const vzValueRange& range, int levels,
                                      bool withNegativeScheme) {
    const double scale = levels / (range.max - range.min);
    const auto levelOf = [&](double value) {
        const bool negative = withNegativeScheme && value < 0;
        // With a range of 0 to 10 and 5 levels the scale is 0.5: the value 3 gives 1.5 and so
        // level 1, and 10 gives 5, held to level 4. With a negative scheme -3 is mirrored to level
        // 1 and stored as 6. What is not finite takes the last level, as casting it to int would
        // be undefined.
        const double level = ((negative ? -value : value) - range.min) * scale;
        const int index = std::isfinite(level) ? static_cast<int>(std::clamp(level, 0.0, levels - 1.0)) : levels - 1;
        return static_cast<std::uint16_t>(negative ? index + levels : index);
    };

    const int nx = array.nx - !nodeCells, ny = array.ny - !nodeCells;
    std::vector<std::uint16_t> cells(static_cast<std::size_t>(nx) * ny);
    auto cell = cells.begin();
    for (int i = 0; i < nx; ++i) {
        // For node cells next is the same row again, because row i + 1 does not exist for the last
        // i. Otherwise nx is one less than the node count, and each cell takes the mean of its
        // four corners, summed in double.
        const float *row = array.Row(i), *next = array.Row(nodeCells ? i : i + 1);
        for (int j = 0; j < ny; ++j)
            *cell++ = levelOf(nodeCells ? row[j] : (1.0 * row[j] + row[j + 1] + next[j] + next[j + 1]) / 4);
    }
    return cells;
}

/// The part of the line that lies inside the rectangle.
std::optional<std::pair<Point, Point>> Clipped(Point from, Point to, const RectT<int>& rect) {
    // These are fractions of the way from one end to the other, narrowed by each direction in
    // turn. A line from x = -10 to x = 30 across a rectangle from 0 to 20 enters at 0.25 and
    // leaves at 0.75.
    double enter = 0, leave = 1;
    const auto cut = [&](double start, double end, double low, double high) {
        // A line parallel to these two edges never crosses them, and the division below would be
        // by zero.
        if (start == end) return start >= low && start <= high;
        const double a = (low - start) / (end - start), b = (high - start) / (end - start);
        enter = std::max(enter, std::min(a, b));
        leave = std::min(leave, std::max(a, b));
        return std::isfinite(end - start) && enter <= leave;
    };
    if (!cut(from.x, to.x, rect.left, rect.right) || !cut(from.y, to.y, rect.top, rect.bottom)) return std::nullopt;
    const auto at = [&](double t) { return Point(std::lerp(from.x, to.x, t), std::lerp(from.y, to.y, t)); };
    return std::pair(at(enter), at(leave));
}

// Every piece starts with its own MoveTo, so a stretch outside the plot, or a point that is not
// finite, leaves a gap instead of a line across it. The cut is made in double, before ToUnit
// rounds to whole units.
void DrawInsidePlot(vzPlotraneW& widget, const std::vector<Point>& line) {
    for (std::size_t k = 1; k < line.size(); ++k)
        if (const auto piece = Clipped(line[k - 1], line[k], widget.PlotRect())) {
            widget.MoveTo(vzPlotraneW::ToUnit(piece->first.x), vzPlotraneW::ToUnit(piece->first.y));
            widget.LineTo(vzPlotraneW::ToUnit(piece->second.x), vzPlotraneW::ToUnit(piece->second.y));
        }
}

/// Labels every so many points of the contours, except where a label would run into another or out of the plot.
class ContourLabels {
public:
    ContourLabels(vzPlotraneW& widget, int spacing) : widget_(widget), spacing_(spacing) {}

    // Expects points already in widget units, as Contour converts them before the call. The count
    // runs on from line to line and level to level: with a spacing of 50 the 50th, 100th and 150th
    // points are candidates, whichever lines they fall on. A candidate that is refused is not made
    // up for by the next point.
    void Write(const std::vector<Point>& line, const std::string& text) {
        if (spacing_ <= 0) return;
        const vzTextStyle& style = widget_.DrawingState().text;
        const int height = vzTextHeight(style), width = vzTextWidth(text, style) + height;
        for (const Point& point : line) {
            if (++points_ % spacing_ != 0) continue;
            const int x = vzPlotraneW::ToUnit(point.x), y = vzPlotraneW::ToUnit(point.y);
            if (Claim({x, y, x + width, y + height * 3 / 2})) widget_.OutTextXY(x, y, text.c_str());
        }
    }

private:
    // Tests the area and, only on success, records it, so a refused label blocks no later one.
    // Areas that merely touch do not count as overlapping.
    bool Claim(const RectT<int>& area) {
        const auto overlaps = [&](const RectT<int>& other) {
            return area.left < other.right && other.left < area.right && area.top < other.bottom &&
                   other.top < area.bottom;
        };
        const RectT<int>& plot = widget_.PlotRect();
        if (!plot.Contains({area.left, area.top}) || !plot.Contains({area.right, area.bottom})) return false;
        if (std::ranges::any_of(taken_, overlaps)) return false;
        taken_.push_back(area);
        return true;
    }

    vzPlotraneW& widget_;
    int spacing_;
    long points_ = 0;
    std::vector<RectT<int>> taken_;
};

}  // namespace

void vzPlotraneW::SetMapscheme(int scheme, int negativeScheme) {
    mapScheme_ = scheme;
    negativeMapScheme_ = negativeScheme;
    if (loadedLevels_ <= 0) return;

    // A negative scheme halves the number of fills each scheme may have, so a count that was
    // loaded without one may have to shrink here.
    loadedLevels_ = vzUsableLevels(loadedLevels_, negativeScheme != -1);
    int fill = kvzFirstLevelFill;
    for (const vzColour colour : vzLevelColours(scheme, loadedLevels_)) SetFillStyleA(colour, kvzSolid, fill++);
    if (negativeScheme == -1) return;
    for (const vzColour colour : vzLevelColours(negativeScheme, loadedLevels_)) SetFillStyleA(colour, kvzSolid, fill++);
}

void vzPlotraneW::ColourMap(float** z, float* x, float* y, int i0, int i1, int j0, int j1, int levels, bool nodeCells) {
    // The last indices are included: i0 = 0 and i1 = 9 make ten nodes.
    const vzArrayView array{z, i0, j0, i1 - i0 + 1, j1 - j0 + 1};
    if (!IsReadyForMap(*this, array, "ColourMap")) return;

    const bool withNegativeScheme = negativeMapScheme_ != -1;
    // The count has to be settled before SetMapscheme, which loads as many fills as loadedLevels_
    // says. CellLevels below must use the same count, or its negative levels would point at the
    // wrong fills.
    loadedLevels_ = levels = vzUsableLevels(levels, withNegativeScheme);
    SetMapscheme(mapScheme_, negativeMapScheme_);

    vzCellImage cells;
    cells.showsValues = true;
    cells.xEdges = NodeScale(*this, kvzX, x, i0, array.nx).CellEdges(nodeCells);
    cells.yEdges = NodeScale(*this, kvzY, y, j0, array.ny).CellEdges(nodeCells);
    cells.levels = CellLevels(array, nodeCells, vzFindColourRange(array, axes_[kvzZ]), levels, withNegativeScheme);
    // Reads the colours back in fill order, so that a level from CellLevels is directly the index
    // of its colour.
    for (int level = 0; level < (withNegativeScheme ? 2 : 1) * levels; ++level)
        cells.colours.push_back(dc_.Fill(kvzFirstLevelFill + level).ink.rgb);
    FillCells(std::move(cells));
}

void vzPlotraneW::Contour(float** z, float* x, float* y, int i0, int i1, int j0, int j1, double interval) {
    const vzArrayView array{z, i0, j0, i1 - i0 + 1, j1 - j0 + 1};
    if (!IsReadyForMap(*this, array, "Contour")) return;

    const vzTextStyle textBefore = dc_.text;
    SelectPen(PairPen(defaultPair_));
    KeepPenFor(defaultPair_);
    SetTextStyle(-1, dc_.text.angle, textSize_ * vzp().contourlabelsize, -1);
    TextAlign(kvzAlignLeft, kvzAlignTop);
    int mirrorAcross, mirrorDown;
    PlaneTextDirection(mirrorAcross, mirrorDown);
    dc_.text.flags = mirrorAcross | mirrorDown;

    const vzValueRange range = vzFindValueRange(array, axes_[kvzZ]);
    // The range is not widened here as it is for colours: a constant array has an empty range,
    // gets no levels and so no lines.
    const vzContourLevels levels = vzChooseContourLevels(range, interval);
    const NodeScale across(*this, kvzX, x, i0, array.nx), up(*this, kvzY, y, j0, array.ny);
    vzContourTracer tracer(array);
    // One object serves all levels, so that labels of different contours keep clear of each other
    // too.
    ContourLabels labels(*this, contourLabelSpacing_);
    for (const double level : levels.values) {
        const std::string label = vzFormatAxisNumber(level, range.min, range.max, levels.interval, false, digits_);
        for (vzContourTracer::Line& line : tracer.Trace(level, level >= range.mean)) {
            // The tracer answers in fractional node indices; they are turned into widget units in
            // place, and both the drawing and the labels then use those.
            for (Point& point : line) point = {across.Units(point.x), up.Units(point.y)};
            DrawInsidePlot(*this, line);
            labels.Write(line, label);
        }
    }
    dc_.text = textBefore;
    SetTextStyle();
}
