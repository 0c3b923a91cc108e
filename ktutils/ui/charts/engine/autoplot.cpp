// The plots of the chart engine that choose their own axes.

#include <numbers>
#include <utility>

#include "ui/charts/engine/vzplotrane.h"

namespace {

// Plots arrays of values on axes whose limits come from the data. DoAuto finds the range of the
// values, AutoScale rounds it to steps and hands it to DefineAxis, and then the points are plotted
// on the result. AutoP does the same for polar data through SetPAxis. An axis that is already
// fixed keeps its limits. Both draw with pair 0, which BeginAutoPlot first gives the style of the
// pair whose turn it is.
constexpr int kAutoLimits = kvzAxisAutoMin | kvzAxisAutoMax;
/// A limit that misses a whole step by less than this part of it is taken to be on it.
constexpr double kRoundingSlack = 1e-5;

/// An array of floats or of doubles.
struct Values {
    const void* data;
    bool isDouble;

    double operator[](int i) const {
        return isDouble ? static_cast<const double*>(data)[i] : static_cast<const float*>(data)[i];
    }
};

/// Of the values that an axis can show; 0 to 1, or 1 to 10, when there are none.
std::pair<double, double> RangeOf(const Values& values, int count, bool logarithmic) {
    double lo = HUGE_VAL, hi = -HUGE_VAL;
    for (int i = 0; i < count; ++i) {
        const double value = logarithmic ? std::abs(values[i]) : values[i];
        // A logarithmic axis takes values by size, so -100 counts as 100, and zero, which has no
        // logarithm, is left out.
        if (!std::isfinite(value) || (logarithmic && value == 0)) continue;
        lo = std::min(lo, value);
        hi = std::max(hi, value);
    }
    if (lo > hi) return logarithmic ? std::pair(1.0, 10.0) : std::pair(0.0, 1.0);
    return {lo, hi};
}

/// What limits are rounded to; 0 when they are not.
double RoundingUnit(int options, double step, int minorCount) {
    if (options & (kvzAxisLog | kvzAxisNoRounding)) return 0;
    return options & kvzAxisRoundToMinor ? step / minorCount : step;
}

}  // namespace

void vzPlotraneW::BeginAutoPlot(int layout) {
    if (!graphOpen_) OpenGraph(layout);
    const vzAxisPair& style = pairs_[autoPlotPair_];
    pairs_[0].marker = style.marker;
    pairs_[0].lineStyle = style.lineStyle;
    SetPairPen(0, style.pen);
    // Stops at the last pair, whose style further plots then share.
    autoPlotPair_ = std::min(autoPlotPair_ + 1, kvzPairCount - 1);
}

void vzPlotraneW::AutoScale(int axis, double lo, double hi, bool hasData) {
    // A copy, because DefineAxis overwrites the record at the end.
    const vzAxisParams stored = axes_[axis];
    int options = stored.options | (locks_[axis] == Lock::kFree ? kAutoLimits : 0);
    double step = stored.step;
    if (hasData) {
        // Equal values get some height: 5 to 5 becomes 5 to 5.5, and 0 to 0 becomes 0 to 0.01.
        if (lo == hi) hi += lo == 0 ? 0.01 : std::abs(lo) / 10;
        if (!(options & kvzAxisAutoMin)) lo = stored.min;
        if (!(options & kvzAxisAutoMax)) hi = stored.max;
        int minorCount = 1;
        vzCalcStep(*this, std::min(lo, hi), std::max(lo, hi), step, axis, options & kvzAxisLog, minorCount);
        if (const double unit = RoundingUnit(options, step, minorCount)) {
            // Without the slack a lower limit of 0.3 with a unit of 0.1 would divide to just under
            // 3 and drop to 0.2.
            if (options & kvzAxisAutoMin) lo = std::floor(lo / unit + kRoundingSlack) * unit;
            if (options & kvzAxisAutoMax) hi = std::ceil(hi / unit - kRoundingSlack) * unit;
        }
    }

    // The first axis goes to the usual side, the second to the top or right, and later ones are
    // scaled but hidden.
    const int ordinal = ++autoScaledCount_[axis];
    options &= ~kAutoLimits;
    if (ordinal > 2 || (axis == kvzX && !stored.defined))
        options |= kvzAxisHidden;
    else if (ordinal == 2)
        options |= axis == kvzX ? kvzAxisTop : kvzAxisRight;
    DefineAxis(axis, {lo, hi, step, stored.title, options, true, false, 0});
}

void vzPlotraneW::DoAuto(const void* x, const void* y, int n, int hasX, int xIsDouble, int yIsDouble) {
    const std::array<Values, 2> data{Values{x, xIsDouble != 0}, Values{y, yIsDouble != 0}};
    BeginAutoPlot(kvzLayoutBordered);

    // Copied because AutoScale ends in DefineAxis, which changes the locks, and the last loop
    // needs the state from before.
    const std::array<Lock, 2> locks = locks_;
    for (const int axis : {kvzX, kvzY}) {
        if (locks[axis] == Lock::kFixed) continue;
        const vzAxisParams& stored = axes_[axis];
        const bool hasData = axis == kvzY || hasX;
        const auto [lo, hi] =
            hasData ? RangeOf(data[axis], n, stored.options & kvzAxisLog) : std::pair(stored.min, stored.max);
        AutoScale(axis, lo, hi, hasData);
    }

    // Without x values the points are spread evenly between the limits: five points on 0 to 8 get
    // 0, 2, 4, 6 and 8.
    const double left = axes_[kvzX].min, spacing = n > 1 ? (axes_[kvzX].max - left) / (n - 1) : 0;
    for (int i = 0; i < n; ++i) PlotPoint(hasX ? data[kvzX][i] : left + i * spacing, data[kvzY][i], 0, i > 0);
    if (n == 1 && !pairs_[0].marker && !pairs_[0].interrupted) PutPixelW(5);

    for (const int axis : {kvzX, kvzY}) {
        if (locks[axis] == Lock::kFixed) continue;
        locks_[axis] = Lock::kFree;
        vzResetAxisParams(&axes_[axis]);
    }
}

void vzPlotraneW::AutoP(const float* angle, const float* radius, int mode, int n) {
    BeginAutoPlot(mode);
    const vzAxisParams stored = std::exchange(axes_[kvzParameterAxis], {});
    if (locks_[kvzX] != Lock::kFixed) {
        // The logarithmic range is borrowed for its absolute values, as a negative radius reaches
        // just as far from the centre.
        double largest = RangeOf({radius, false}, n, true).second, step = 0;
        int minorCount = 1;
        vzCalcStep(*this, 0, largest, step, kvzParameterAxis, false, minorCount);
        if (const double unit = RoundingUnit(stored.options, step, minorCount))
            largest = std::ceil(largest / unit - kRoundingSlack) * unit;
        SetPAxis(largest, step, stored.title.c_str(), stored.options & ~kAutoLimits, 0);
    }

    // In the half layout angle 0 points upwards, so angles from -pi/2 to pi/2 fill the half above
    // the centre.
    const double turn = (mode & kvzLayoutMask) == kvzLayoutHalfSquare ? std::numbers::pi / 2 : 0;
    for (int i = 0; i < n; ++i)
        PlotPoint(radius[i] * std::cos(angle[i] + turn), radius[i] * std::sin(angle[i] + turn), 0, i > 0);
}
