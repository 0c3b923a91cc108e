/*
 * Treats recorded readings as an evenly spaced trace and derives levels, a clock and an eye raster
 * from it. A trace is a view of the readings with the column of its first one and the time step,
 * so times follow from the index and cutting a window copies no readings. The levels from
 * FindLevels can supply the threshold for FindClockOfEdges, and the clock in turn can serve as the
 * period by which FillHitGrid folds the trace.
 */
#include "wx/tdtw/analysis/scopetrace.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "wx/tdtw/calculator/tdrundata.h"
#include "wx/tdtw/instruments/instrument.h"

namespace {

/// The recorded times are floats, too coarse for a long run. But readings are a whole number of time steps apart.
double ReadingStep(std::span<const float> times, double dt) {
    constexpr double kFloatSlack = 1e-6;
    // The times include the state before the run, so there is one interval fewer than entries. At
    // least two entries are needed.
    const double mean = times.back() / static_cast<double>(times.size() - 1);
    const double whole = dt > 0 ? std::round(mean / dt) * dt : 0;
    // A mean of 0.0300000012 with a time step of 0.01 rounds to 3 steps and becomes 0.03. Without
    // a usable time step, or too far from a whole number of steps, the mean stays.
    return std::abs(whole - mean) <= kFloatSlack * mean ? whole : mean;
}

}  // namespace

ScopeTrace ScopeTrace::Of(const Instrument& instrument, const TDRunData& run) {
    if (instrument.GetLastPoint() < 1) return {};
    // The state before the run is skipped, and first column 1 keeps the times right for the
    // readings that remain.
    return {instrument.GetValues().subspan(1), 1, ReadingStep(instrument.GetTimes(), run.dt)};
}

ScopeTrace ScopeTrace::Between(double start, double end) const {
    if (values.empty()) return *this;
    constexpr double kRounding = 1e-6;
    // The small addition makes up for division errors: 0.3 / 0.1 comes out just below 3 and would
    // otherwise select the reading before.
    const auto indexOf = [&](double time) { return std::floor(time / step + kRounding) - firstColumn; };
    const double first = std::max(indexOf(start), 0.0), last = std::min<double>(indexOf(end), size() - 1);
    // True for a reversed window, for one outside the trace, and for NaN limits, which pass
    // through max and min above.
    if (!(first <= last)) return {};
    return {values.subspan(static_cast<std::size_t>(first), static_cast<std::size_t>(last - first) + 1),
            firstColumn + static_cast<int>(first), step};
}

// Interpolates on a straight line between two readings: from 1 to 3, the level 2.5 is crossed a
// quarter step before `index`. The index must be at least 1 and the two readings must differ,
// which holds where one is below the level and the other is not.
double ScopeTrace::CrossingTime(int index, double level) const {
    const double before = values[index - 1], after = values[index];
    return TimeAt(index - (after - level) / (after - before));
}

std::optional<TraceLevels> FindLevels(const ScopeTrace& trace) {
    const std::span<const float> values = trace.values;
    if (values.empty()) return {};
    TraceLevels levels{.highest = std::ranges::max(values),
                       .mean = std::accumulate(values.begin(), values.end(), 0.0) / trace.size()};

    int peaks = 0, troughs = 0;
    for (int i = 0; i + 1 < trace.size(); ++i) {
        // The first reading is compared with itself in place of a predecessor; the last is left
        // out, as it has no successor. On a flat top or bottom each reading counts, so long
        // plateaus weigh more.
        const float before = values[std::max(i - 1, 0)], value = values[i], after = values[i + 1];
        if (value > levels.mean && value >= before && value >= after) {
            levels.high += value;
            ++peaks;
        } else if (value <= levels.mean && value <= before && value <= after) {
            levels.low += value;
            ++troughs;
        }
    }
    if (peaks == 0 || troughs == 0) return {};
    levels.high /= peaks;
    levels.low /= troughs;
    return levels;
}

double FindClockOfEdges(const ScopeTrace& trace, double level) {
    std::vector<double> edges;
    for (int i = 1; i < trace.size(); ++i) {
        if (trace.values[i - 1] < level && trace.values[i] >= level) edges.push_back(trace.CrossingTime(i, level));
    }
    if (edges.size() < 2) return 0;

    std::vector<double> intervals;
    for (std::size_t i = 1; i < edges.size(); ++i) intervals.push_back(edges[i] - edges[i - 1]);
    // In a bit pattern the nearest rising edges are two bits apart; in a train of pulses, one period.
    const double unit = std::ranges::min(intervals) / 2;
    long units = 0;
    bool anyOdd = false;
    for (const double interval : intervals) {
        const long count = std::lround(interval / unit);
        units += count;
        anyOdd = anyOdd || count % 2 != 0;
    }
    // Rising edges at 0, 2, 5 and 7 give the unit 1 and counts 2, 3 and 2; one is odd, so the
    // clock is 7 / 7 = 1 bit. Edges at 0, 1 and 2 give the unit 0.5 and counts 2 and 2, so it is 2
    // * 2 / 4 = 1 period. Dividing the whole span evens out the jitter of single edges.
    return (anyOdd ? 1 : 2) * (edges.back() - edges.front()) / static_cast<double>(units);
}

std::vector<unsigned char> FillHitGrid(const ScopeTrace& trace, double origin, double period, const RectT<double>& view,
                                       int width, int height) {
    std::vector<unsigned char> hits(static_cast<std::size_t>(width) * height);
    const double columnsPerNs = (width - 1) / (view.right - view.left);
    // view.top is the higher power in a plot, which makes this factor negative and puts high
    // powers in the first rows.
    const double rowsPerMW = (height - 1) / (view.bottom - view.top);
    for (int i = 0; i < trace.size(); ++i) {
        const double periods = (trace.TimeAt(i) - origin) / period;
        // floor also brings times before the origin into the period. The added 0.5 rounds to the
        // nearest column when the number is cut to an integer.
        const double column = ((periods - std::floor(periods)) * period - view.left) * columnsPerNs + 0.5;
        const double row = (trace.values[i] - view.top) * rowsPerMW + 0.5;
        // The limits are tested before the casts, because a negative or NaN value has no valid
        // unsigned index.
        if (column >= 0 && column < width && row >= 0 && row < height)
            hits[static_cast<std::size_t>(row) * width + static_cast<std::size_t>(column)] = 1;
    }
    return hits;
}
