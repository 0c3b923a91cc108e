// How a line chart draws itself with the engine.

#include <functional>
#include <limits>
#include <numbers>
#include <ranges>
#include <set>

#include "common/geometry/rectangles.h"
#include "common/numbers/ktnumeric.h"
#include "common/text/ktstring.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/lines/vzchartw.h"

namespace {

constexpr int kDefaultPair = -1;
constexpr int kWhite = 0, kBlack = 1;
constexpr int kLoneDotPixels = 4;
constexpr int kMarkerShapes = 6;
constexpr int kMostAnnotations = 100;
constexpr float kLimitsTextSize = 10;
constexpr std::size_t kMostCurvesInKey = 8;
constexpr float kKeyTextShare = 0.8f;
// Stands in for smaller nonzero magnitudes on a y axis, so that a stray 1e-300 does not stretch a
// logarithmic scale over hundreds of decades.
constexpr double kSmallestLogarithmic = 1e-50;

// Starts inside out, so the first value added becomes both ends, and a range to which nothing was
// added has min > max.
struct Range {
    double min = std::numeric_limits<double>::infinity();
    double max = -std::numeric_limits<double>::infinity();

    // Holds only for a range gathered with Add. Typed limits may also put min above max, so
    // ChooseRange asks before it applies them.
    bool IsEmpty() const { return min > max; }
    void Add(double value) {
        // NaN marks gaps in the data, and a single infinity would leave no usable scale.
        if (!std::isfinite(value)) return;
        min = std::min(min, value);
        max = std::max(max, value);
    }
};

using Values = std::span<const double>;

Range RangeOf(std::span<const Values> sets, auto transform) {
    Range range;
    for (const Values values : sets)
        for (const double value : values) range.Add(transform(value));
    return range;
}

// Each end is replaced on its own and the two are not put in order: data from 0 to 4 with a typed
// minimum of 10 gives 10 to 4.
Range WithLimitsOf(const vzChartAxis& axis, const Range& automatic) {
    return {vzLimitValue(axis.minText).value_or(automatic.min), vzLimitValue(axis.maxText).value_or(automatic.max)};
}

struct AxisRange : Range {
    bool logarithmic = false;
};

/// An axis that should be logarithmic comes back linear when its range does not lie above 0. On a y axis zeros do not
/// count: curves reach them at the bottom edge.
AxisRange ChooseRange(const vzChartAxis& axis, std::span<const Values> sets, vzAxis direction) {
    if (axis.logarithmic) {
        // Signs are dropped, so y values of 0, 5 and -20 give 5 to 20. An x of 0 does count: it
        // makes the minimum 0 and the axis linear, unless a positive minimum has been typed.
        Range magnitudes = RangeOf(sets, [&](double value) {
            if (direction == kvzX) return std::abs(value);
            return value == 0 ? NAN : std::max(std::abs(value), kSmallestLogarithmic);
        });
        // Reached when no value is left, as with a y curve of zeros only. It still gets a valid
        // logarithmic range, and typed limits can still replace either end.
        if (magnitudes.IsEmpty()) magnitudes = {kSmallestLogarithmic, 2 * kSmallestLogarithmic};
        const Range range = WithLimitsOf(axis, magnitudes);
        // Tested after the typed limits are in, because a typed 0 or negative number rules out a
        // logarithm as well.
        if (range.min > 0 && range.max > 0) return {range, true};
    }
    // The linear range is gathered afresh with the signs kept: the values 0, 5 and -20 now give
    // -20 to 5. Without a finite value it is 0 to 1.
    const Range values = RangeOf(sets, std::identity());
    return {WithLimitsOf(axis, values.IsEmpty() ? Range{0, 1} : values), false};
}

int AxisOptions(const vzChartAxis& axis, bool shown, int farSide) {
    // Any position but the two known ones hides the axis, including odd numbers from a file. The
    // same test serves x axes, since kBottom equals kLeft and kTop equals kRight.
    if (!shown || (axis.position != vzChartAxis::kLeft && axis.position != vzChartAxis::kRight)) return kvzAxisHidden;
    const int side = axis.position == vzChartAxis::kRight ? farSide : 0;
    switch (axis.tickStyle) {
        case vzChartAxis::kGrid: return side | kvzAxisGrid | kvzAxisNoTicks;
        case vzChartAxis::kTicksAndGrid: return side | kvzAxisGrid;
        case vzChartAxis::kNoTicks: return side | kvzAxisNoTicks;
        // Plain ticks, and also any tick style that the enumeration does not know.
        default: return side;
    }
}

double StepOf(const vzChartAxis& axis) {
    // The wanted number of intervals goes to the engine as a negative step, while the phase axis
    // passes a real step of 1. Limits apply first: 6 gives -6, 500 gives -100 and -3 gives 0.
    return -std::clamp(axis.annotations, 0, kMostAnnotations);
}

int ColourOf(const vzChartAxis& axis) {
    return axis.colour >= 0 && axis.colour < kvzPaletteSize ? axis.colour : kBlack;
}

int PenStyleOf(const vzChartAxis& axis) {
    constexpr std::array kStyles{kvzSolid, kvzLongDash, kvzDot, kvzDotDash};
    // The mask keeps the index within the four styles whatever number the field holds: 5 becomes
    // 1, a long dash. The order of kStyles must follow LineStyle.
    return kStyles[axis.lineStyle & 3];
}

/// Draws a curve through points in units. Inside its pane the curve is exact; above and below, it runs along the edge;
/// beyond the sides it is left out. A point that no line reaches gets a dot.
class CurvePen {
public:
    using Point = PointT<double>;

    // In the plot rectangle y grows downwards, so its bottom becomes the top of pane_. In marker_
    // 0 means none, so the shapes 0 to 5 are kept as 1 to 6.
    CurvePen(vzPlotraneW& widget, const RectT<int>& pane, const vzChartAxis& style)
        : widget_(widget),
          pane_(pane.left - kSlack, pane.bottom + kSlack, pane.right + kSlack, pane.top - kSlack),
          joined_(style.plotStyle & vzChartAxis::kLine),
          marker_(style.plotStyle & vzChartAxis::kMarkers ? std::clamp(style.marker, 0, kMarkerShapes - 1) + 1 : 0) {
        // All CurvePens restyle this one scratch pen, so finish one curve before making the pen
        // for the next.
        widget.SetPenStyle(kvzScratchPen, ColourOf(style), PenStyleOf(style), 1);
        widget.SelectPen(kvzScratchPen);
    }

    /// To a data point.
    void GoTo(const Point& point) {
        PassThrough(point);
        // Markers wait until Finish because they need a solid pen, while the line may still go on
        // in dashes.
        if (marker_ && IsInside(point)) markers_.push_back(Rounded(point));
    }

    // Extends the line without a marker, for points that are not data, such as the places where a
    // phase wraps round.
    void PassThrough(const Point& point) {
        if (joined_ && last_) IsInside(*last_) && IsInside(point) ? Line(*last_, point) : DrawClipped(*last_, point);
        // True only while the piece consists of its first point. It has to be worked out before
        // last_ is overwritten.
        alone_ = !last_;
        last_ = point;
    }

    /// Ends a piece of the curve.
    void Lift() {
        // Only a curve drawn as a line alone needs the dot: with markers the point shows anyway,
        // and a curve with neither stays undrawn.
        if (last_ && alone_ && joined_ && !marker_ && IsInside(*last_)) {
            widget_.MoveToW(Rounded(*last_).x, Rounded(*last_).y);
            widget_.PutPixelW(kLoneDotPixels);
        }
        // The next point then starts a new piece, and no line bridges the gap.
        last_.reset();
    }

    /// Adds the markers, which are solid whatever the line is.
    void Finish() {
        // Comes before the change of pen, so that a lone last point still gets its dot in the
        // style of the curve.
        Lift();
        widget_.SetPenStyle(kvzScratchPen, -1, kvzSolid, 1);
        for (const auto& [x, y] : markers_) widget_.SetMarker(marker_, x, y);
    }

private:
    /// The ends of an automatic range lie on the edge, give or take rounding.
    static constexpr double kSlack = 0.25;

    static PointT<int> Rounded(const Point& p) { return {vzPlotraneW::ToUnit(p.x), vzPlotraneW::ToUnit(p.y)}; }

    bool IsInside(const Point& p) const {
        return p.x >= pane_.left && p.x <= pane_.right && p.y >= pane_.bottom && p.y <= pane_.top;
    }

    void Line(const Point& from, const Point& to) {
        const PointT<int> start = Rounded(from), end = Rounded(to);
        widget_.MoveToW(start.x, start.y);
        widget_.LineToW(end.x, end.y);
    }

    void DrawClipped(Point from, Point to) {
        // First cut to the sides only. The column reaches 1 beyond the line at both ends, so that
        // a level line does not meet a rectangle without height.
        const RectT<double> column(pane_.left, std::max(from.y, to.y) + 1, pane_.right, std::min(from.y, to.y) - 1);
        if (!ktLimitLineToRect(column, from, to)) return;
        const auto held = [&](const Point& p) { return Point(p.x, std::clamp(p.y, pane_.bottom, pane_.top)); };
        Point entry = from, exit = to;
        // Between the sides, a line that misses the pane lies wholly above or wholly below it, so
        // both held ends are on the same edge.
        if (!ktLimitLineToRect(pane_, entry, exit)) return Line(held(from), held(to));
        // For a pane from 0 to 100, leaving the slack aside, a line from (10, -50) to (30, 150)
        // becomes three: along the edge to (15, 0), across to (25, 100), and along the other edge
        // to (30, 100).
        Line(held(from), entry);
        Line(entry, exit);
        Line(exit, held(to));
    }

    vzPlotraneW& widget_;
    RectT<double> pane_;  ///< In normal order: `bottom` is the smaller number.
    bool joined_;
    int marker_;
    // The previous point as given, not as clipped, so that the next line keeps its true slope.
    // Empty between pieces.
    std::optional<Point> last_;
    bool alone_ = false;
    std::vector<PointT<int>> markers_;
};

}  // namespace

/// One plot of a chart, from the opening of its graph to the closing.
class vzChartPlotter {
public:
    // The chart must have a current x data set. The plotter keeps a reference and a view into the
    // chart's data, so the sets must stay in place until Plot returns.
    explicit vzChartPlotter(vzChartW& chart)
        : chart_(chart), xAxis_(chart.XAxis(chart.CurrentXSet())), x_(chart.XValues(chart.CurrentXSet())) {}

    void Plot();

private:
    using DataSet = vzChartW::DataSet;

    bool HasRightAxis() const;
    bool HasAnyPoint() const;
    vzChartW::DrawnScale ScaleJustSet(vzAxis axis) const;
    void ReportIfNotLogarithmic(const vzChartAxis& axis, const AxisRange& range, const char* message);
    void DrawXAxis(int moreOptions);
    void DrawYAxis(int scale);
    void DrawSpread(const DataSet& set);
    void DrawCurve(const DataSet& set);
    bool HasVisibleScale(int k) const;
    std::vector<int> CurvesOfKey() const;
    std::string KeyText(int k) const;
    RectT<int> EmptiestCorner(int width, int height) const;
    void DrawKey();
    void DrawPhases();
    void PHPlot(const DataSet& set, const vzChartW::DrawnScale& scale);
    void WriteCentred(const char* text, int y, float size);

    vzChartW& chart_;
    vzChartAxis& xAxis_;
    Values x_;
    AxisRange xRange_;
    // Filled during construction, so it has to stand below chart_, which CurvesOfKey reads.
    // DrawSpread relies on it to know whether a key will carry the limits.
    std::vector<int> key_ = CurvesOfKey();
};

void vzChartPlotter::Plot() {
    chart_.OpenGraph(kvzLayoutBordered | (HasRightAxis() ? 0 : kvzGraphNoRightNumbers));
    chart_.SetGraphTitle(1, kvzAlignCentre, chart_.GetGraphTitle());
    // A copy, because the pane is made smaller for charts with phases and has to be put back at
    // the end.
    const RectT<int> whole = chart_.PlotRect();
    const int yAxisPen = chart_.AxisPen(kvzY);
    // Hidden complex sets count too, so hiding one does not change the layout.
    const bool withPhase = std::ranges::any_of(chart_.ySets_, &DataSet::isComplex);
    const int twoThirds = whole.top + 2 * whole.Height() / 3;

    xRange_ = ChooseRange(xAxis_, {&x_, 1}, kvzX);
    ReportIfNotLogarithmic(xAxis_, xRange_, "logarithmic x axis scale <= zero");
    if (withPhase) chart_.SetPlotRect({whole.left, whole.top, whole.right, twoThirds});
    // With phases below, the numbers are left to the x axis of the lower pane.
    DrawXAxis(withPhase ? kvzAxisNoNumbers : 0);
    // The axes come before all curves because they fill in drawnX_ and each set's drawn, through
    // which the curves are placed.
    for (int scale = 1; scale <= chart_.YSetCount(); ++scale) DrawYAxis(scale);

    // A pass of its own, so that no band covers a curve drawn earlier.
    for (const DataSet& set : chart_.ySets_)
        if (set.axis->included) DrawSpread(set);
    for (const DataSet& set : chart_.ySets_)
        if (set.axis->included) DrawCurve(set);
    if (!key_.empty()) DrawKey();

    if (withPhase) {
        // The gap keeps the lowest amplitude and the highest phase from being written over each other.
        chart_.SetPlotRect({whole.left, twoThirds + chart_.TextHeight(), whole.right, whole.bottom});
        DrawPhases();
        chart_.SetPlotRect(whole);
    }
    if (!HasAnyPoint()) {
        chart_.SelectPen(kvzDefaultPen);
        WriteCentred("no data to show", whole.getCentre().y, chart_.TextSize());
    }
    // DrawYAxis has made the scratch pen the y axis pen; the chart gets its own back.
    chart_.SetAxisPen(kvzY, yAxisPen);
    chart_.CloseGraph();
}

bool vzChartPlotter::HasRightAxis() const {
    // The side is that of the set whose scale is used, not that of the set itself, which may be
    // drawn against another.
    for (int k = 1; k <= chart_.YSetCount(); ++k)
        if (chart_.YAxis(k).included && chart_.YAxis(chart_.ScaleOf(k)).position == vzChartAxis::kRight) return true;
    return false;
}

// Both coordinates must be finite at the same index; a good x beside a missing y is no point.
bool vzChartPlotter::HasAnyPoint() const {
    for (const DataSet& set : chart_.ySets_)
        for (std::size_t i = 0; set.axis->included && i < x_.size(); ++i)
            if (std::isfinite(x_[i]) && std::isfinite(set.values[i])) return true;
    return false;
}

// Call it straight after SetXAxis or SetYAxis: both write to the one default pair, so the next
// axis of that direction replaces the scale.
vzChartW::DrawnScale vzChartPlotter::ScaleJustSet(vzAxis axis) const {
    const vzAxisPair& pair = chart_.Pair(kDefaultPair);
    return {pair.scale[axis], pair.logarithmic[axis]};
}

void vzChartPlotter::ReportIfNotLogarithmic(const vzChartAxis& axis, const AxisRange& range, const char* message) {
    if (!axis.logarithmic || range.logarithmic) return;
    vzError(message, chart_.GetMessageParent());
    // The message is only a notice and plotting goes on with a linear axis, so the error flag must
    // not stay set.
    vzClearErrorFlag();
}

void vzChartPlotter::DrawXAxis(int moreOptions) {
    const int options = AxisOptions(xAxis_, chart_.showXAxis_, kvzAxisTop) | (xRange_.logarithmic ? kvzAxisLog : 0);
    chart_.SetXAxis(xRange_.min, xRange_.max, StepOf(xAxis_), xAxis_.label, options | moreOptions, kDefaultPair);
    chart_.drawnX_ = ScaleJustSet(kvzX);
    // The limits are read back from the engine rather than taken from xRange_, so the record shows
    // what it really uses.
    xAxis_.min = chart_.AxisParams(kvzX).min;
    xAxis_.max = chart_.AxisParams(kvzX).max;
}

/// Hidden data sets count in the range, so that hiding one leaves the others where they are.
void vzChartPlotter::DrawYAxis(int scale) {
    std::vector<DataSet*> users;
    std::vector<Values> values;
    for (int k = 1; k <= chart_.YSetCount(); ++k) {
        // Gathers the sets that share this scale, so that one range covers them all. A scale that
        // nobody uses ends at the check below.
        if (chart_.ScaleOf(k) != scale) continue;
        users.push_back(&chart_.ySets_[k - 1]);
        values.push_back(chart_.YValues(k));
    }
    if (users.empty()) return;

    const vzChartAxis& axis = chart_.YAxis(scale);
    const AxisRange range = ChooseRange(axis, values, kvzY);
    // When all users are hidden the axis is hidden and no message appears, but the scale is still
    // set and recorded for them.
    const bool inUse = std::ranges::any_of(users, [](const DataSet* set) { return set->axis->included != 0; });
    if (inUse) ReportIfNotLogarithmic(axis, range, "logarithmic y axis scale <= zero");

    const int options =
        AxisOptions(axis, inUse && chart_.showYAxis_, kvzAxisRight) | (range.logarithmic ? kvzAxisLog : 0);
    chart_.SetPenStyle(kvzScratchPen, ColourOf(axis), kvzSolid, 1);
    chart_.SetAxisPen(kvzY, kvzScratchPen);
    chart_.SetYAxis(range.min, range.max, StepOf(axis), axis.label, options, kDefaultPair);
    // Every user keeps its own copy, since the next scale overwrites the default pair.
    for (DataSet* set : users) {
        set->drawn = ScaleJustSet(kvzY);
        set->axis->min = chart_.AxisParams(kvzY).min;
        set->axis->max = chart_.AxisParams(kvzY).max;
        set->axis->first = chart_.FirstIndex();
        set->axis->last = chart_.LastIndex();
    }
}

/// The band between the lowest and the highest value, and those two in figures.
void vzChartPlotter::DrawSpread(const DataSet& set) {
    const bool band = set.axis->plotStyle & vzChartAxis::kBand;
    const bool limits = (set.axis->plotStyle & vzChartAxis::kLimits) && key_.empty();  // else they stand in the key
    if (!band && !limits) return;
    const Values values = set.values;
    const Range xs = RangeOf({&x_, 1}, std::identity());
    // On a logarithmic scale the magnitudes are drawn, so the band and the figures follow them:
    // -20 and 5 give 5 to 20.
    const Range ys = RangeOf({&values, 1}, [&](double y) { return set.drawn.logarithmic ? std::abs(y) : y; });
    // A constant curve has no spread, and its band would have no height.
    if (xs.IsEmpty() || ys.IsEmpty() || DoublesAreEqual(ys.min, ys.max)) return;

    const RectT<int>& pane = chart_.PlotRect();
    const auto across = [&](double x) {
        // Typed limits can leave data outside the pane; the band then ends at the pane's edge.
        return std::clamp(chart_.ToUnit(chart_.drawnX_.ToUnits(x)), pane.left, pane.right);
    };
    const auto down = [&](double y) { return std::clamp(chart_.ToUnit(set.drawn.ToUnits(y)), pane.top, pane.bottom); };
    const int colour = ColourOf(*set.axis);
    if (band) {
        chart_.SelectPen(-1);
        chart_.SetFillStyle(colour, kvzSolid, kvzScratchFill);
        chart_.FillRectangleW(across(xs.min), down(ys.max), across(xs.max), down(ys.min));
    }
    if (limits) {
        // On a band the figures need contrast: black, or white if the band itself is black.
        // Without one they take the colour of the curve.
        chart_.SetPenStyle(kvzScratchPen, !band ? colour : colour == kBlack ? kWhite : kBlack, kvzSolid, 1);
        chart_.SelectPen(kvzScratchPen);
        WriteCentred(ktFormat("%f - %f", ys.min, ys.max), (down(ys.min) + down(ys.max)) / 2, kLimitsTextSize);
    }
}

// Centres across the current pane, so set the plot rectangle first. The font is put back
// afterwards but the alignment is not; whoever writes next must choose its own.
void vzChartPlotter::WriteCentred(const char* text, int y, float size) {
    chart_.TextAlign(kvzAlignCentre, kvzAlignMiddle);
    chart_.SetTextStyle(kvzSimplex, 0, size, -1);
    chart_.OutTextXY(chart_.PlotRect().getCentre().x, y, text);
    chart_.SetTextStyle(chart_.Font(), 0, chart_.TextSize(), -1);
}

void vzChartPlotter::DrawCurve(const DataSet& set) {
    CurvePen pen(chart_, chart_.PlotRect(), *set.axis);
    for (std::size_t i = 0; i < x_.size(); ++i) {
        if (std::isfinite(x_[i]) && std::isfinite(set.values[i]))
            pen.GoTo({chart_.drawnX_.ToUnits(x_[i]), set.drawn.ToUnits(set.values[i])});
        else
            pen.Lift();
    }
    pen.Finish();
}

// Asks about the position only. The chart's switch for all y axes is left out, as true is passed
// for it.
bool vzChartPlotter::HasVisibleScale(int k) const {
    return !(AxisOptions(chart_.YAxis(chart_.ScaleOf(k)), true, 0) & kvzAxisHidden);
}

/// None while the axes name all curves, or when a key would not tell them apart.
std::vector<int> vzChartPlotter::CurvesOfKey() const {
    std::vector<int> shown;
    std::set<std::string> titles;
    std::set<std::tuple<std::string, int, int>> looks;
    for (int k = 1; k <= chart_.YSetCount(); ++k) {
        if (!chart_.YAxis(k).included) continue;
        const DataSet& set = chart_.ySets_[k - 1];
        // A family of curves with one title and one look has one line.
        if (looks.emplace(set.title, set.axis->colour, set.axis->lineStyle).second) shown.push_back(k);
        titles.insert(set.title);
    }
    // Such a curve is named by the label of its own axis; the key is dropped only if this holds
    // for all its curves.
    const auto hasOwnAxis = [this](int k) { return chart_.ScaleOf(k) == k && HasVisibleScale(k); };
    if (titles.size() < 2 || shown.size() > kMostCurvesInKey || std::ranges::all_of(shown, hasOwnAxis)) return {};
    return shown;
}

/// A curve whose scale cannot be seen fills the height whatever its size, so its range goes with its title.
std::string vzChartPlotter::KeyText(int k) const {
    const DataSet& set = chart_.ySets_[k - 1];
    // A curve with kLimits gets its figures here, since DrawSpread leaves them out when there is a
    // key.
    if (HasVisibleScale(k) && !(set.axis->plotStyle & vzChartAxis::kLimits)) return set.title;
    const Values values = set.values;
    const Range range = RangeOf({&values, 1}, std::identity());
    return range.IsEmpty() ? set.title : set.title + ktFormat("  (%g to %g)", range.min, range.max).Str();
}

RectT<int> vzChartPlotter::EmptiestCorner(int width, int height) const {
    constexpr int kSamples = 500;
    std::vector<PointT<int>> onCurves;
    for (const int k : key_) {
        const Values y = chart_.YValues(k);
        for (int sample = 0; sample < kSamples && y.size() > 1; ++sample) {
            // Samples lie between data points too, so long lines between few points count. With 11
            // values the positions run from 0.01 to 9.99, so i + 1 stays a valid index.
            const double position = (sample + 0.5) / kSamples * static_cast<double>(y.size() - 1);
            const auto i = static_cast<std::size_t>(position);
            const auto between = [&](Values v) { return std::lerp(v[i], v[i + 1], position - static_cast<double>(i)); };
            onCurves.push_back(chart_.ToChartWicPt({between(x_), between(y)}, k));
        }
    }

    const RectT<int>& pane = chart_.PlotRect();
    const int margin = chart_.CharWidth();
    // Ordered top right, top left, bottom right, bottom left. The first of equal counts wins, so
    // an empty chart has its key at the top right. In a pane too narrow for the box, right and
    // left coincide.
    std::vector<RectT<int>> corners;
    for (const int top : {pane.top + margin, pane.bottom - margin - height})
        for (const int left : {std::max(pane.right - margin - width, pane.left + margin), pane.left + margin})
            corners.emplace_back(left, top, left + width, top + height);
    return std::ranges::min(corners, {}, [&](const RectT<int>& corner) {
        return std::ranges::count_if(onCurves, [&](const PointT<int>& point) { return corner.Contains(point); });
    });
}

/// Without a ground of its own, so that it hides no data. In a narrow chart its letters are smaller.
void vzChartPlotter::DrawKey() {
    const float size = kKeyTextShare * chart_.TextSize();
    chart_.SetTextStyle(chart_.Font(), 0, size, -1);
    chart_.TextAlign(kvzAlignLeft, kvzAlignMiddle);
    // A reference, so that the second call of widestText measures with the reduced size.
    const vzTextStyle& style = chart_.DrawingState().text;
    const int sampleLength = 2 * chart_.CharWidth(), indent = sampleLength + chart_.TextGap();

    std::vector<std::string> texts;
    for (const int k : key_) texts.push_back(KeyText(k));
    const auto widestText = [&] {
        return std::ranges::max(texts |
                                std::views::transform([&](const auto& text) { return vzTextWidth(text, style); }));
    };
    const int room = chart_.PlotRect().right - chart_.PlotRect().left - 2 * chart_.CharWidth() - indent;
    // Shrinks in proportion: with room for 120 and a width of 200, size 8 becomes 4.8. Without any
    // room the size stays, as it would otherwise be 0 or negative.
    if (const int width = widestText(); width > room && room > 0)
        chart_.SetTextStyle(chart_.Font(), 0, size * static_cast<float>(room) / static_cast<float>(width), -1);
    const int widest = widestText();
    const int rowHeight = chart_.ToUnit(kvzTextHeadroom * vzTextHeight(style)) + chart_.TextGap() / 2;
    const RectT<int> box = EmptiestCorner(indent + widest, rowHeight * static_cast<int>(key_.size()));

    for (int row = 0; const int k : key_) {
        const int y = box.top + rowHeight * row + rowHeight / 2;
        CurvePen sample(chart_, chart_.PlotRect(), chart_.YAxis(k));
        // The ends are passed through and only the middle is a data point, so the sample shows a
        // single marker.
        sample.PassThrough(PointT<double>(box.left, y));
        sample.GoTo(PointT<double>(box.left + sampleLength / 2.0, y));
        sample.PassThrough(PointT<double>(box.left + sampleLength, y));
        sample.Finish();
        chart_.OutTextXY(box.left + indent, y, texts[row++].c_str());
    }
    chart_.SetTextStyle(chart_.Font(), 0, chart_.TextSize(), -1);
}

void vzChartPlotter::DrawPhases() {
    const int logarithmic = xRange_.logarithmic ? kvzAxisLog : 0;
    // The same x range as above keeps the two panes aligned. The far side is 0, so this axis never
    // moves to the top.
    chart_.SetXAxis(xRange_.min, xRange_.max, StepOf(xAxis_), xAxis_.label,
                    AxisOptions(xAxis_, chart_.showXAxis_, 0) | logarithmic, kDefaultPair);
    for (int k = 1; k <= chart_.YSetCount(); ++k) {
        if (!chart_.IsComplex(k) || !chart_.YAxis(k).included) continue;
        const vzChartAxis& axis = chart_.YAxis(chart_.ScaleOf(k));
        // The y axis pen is still the scratch pen from DrawYAxis, so this colours the axis as
        // well.
        chart_.SetPenStyle(kvzScratchPen, ColourOf(axis), kvzSolid, 1);
        chart_.SetYAxis(-1, 1, 1, "phase/\\p", AxisOptions(axis, chart_.showYAxis_, kvzAxisRight), kDefaultPair);
        // The phase scale is handed over and not stored in the set, whose drawn must go on
        // describing the amplitude.
        PHPlot(chart_.ySets_[k - 1], ScaleJustSet(kvzY));
    }
}

/// The phase in units of pi. Where it wraps round, the curve leaves through one edge and comes back through the other.
void vzChartPlotter::PHPlot(const DataSet& set, const vzChartW::DrawnScale& scale) {
    CurvePen pen(chart_, chart_.PlotRect(), *set.axis);
    std::optional<PointT<double>> before;  // units across, phase
    for (std::size_t i = 0; i < x_.size(); ++i) {
        if (!std::isfinite(x_[i]) || !std::isfinite(set.values[i])) {
            pen.Lift();
            // Otherwise a wrap could be worked out across a gap.
            before.reset();
            continue;
        }
        // drawnX_ dates from the upper pane. It serves here because both panes have the same sides
        // and the same x range.
        const double x = chart_.drawnX_.ToUnits(x_[i]);
        // An amplitude of 0 has no direction, so its phase is set to 0.
        const double phase = set.values[i] > 0 ? std::arg(set.complexValues[i]) / std::numbers::pi : 0;
        // A jump of more than half a turn is taken as a wrap, so the curve goes the shorter way.
        // From 0.9 to -0.7 it leaves at edge 1, the change is -0.7 + 2 - 0.9 = 0.4, and the
        // crossing lies (1 - 0.9) / 0.4 = 0.25 of the way along.
        if (before && std::abs(phase - before->y) > 1) {
            const double edge = phase < 0 ? 1 : -1;
            const double change = phase + 2 * edge - before->y;
            const double crossing =
                std::lerp(before->x, x, std::abs(change) > 1e-5 ? (edge - before->y) / change : 0.5);
            pen.PassThrough({crossing, scale.ToUnits(edge)});
            // Without this a vertical line would join the two edges.
            pen.Lift();
            pen.PassThrough({crossing, scale.ToUnits(-edge)});
        }
        pen.GoTo({x, scale.ToUnits(phase)});
        before = {x, phase};
    }
    pen.Finish();
}

double vzChartW::DrawnScale::ToValue(double units) const {
    // A factor of 0 cannot be inverted.
    if (scale.factor == 0) return 0;
    // A logarithmic scale works on the exponent, so a scale value of 3 stands for 1000.
    return logarithmic ? std::pow(10, scale.ToValue(units)) : scale.ToValue(units);
}

void vzChartW::Plot() {
    // The plotter's constructor takes the current x set at once, so there has to be one.
    if (xSets_.empty()) return;
    vzChartPlotter(*this).Plot();
    RefreshSelHandles();
    RefreshWidget();
}
