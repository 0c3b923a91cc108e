#include "ui/charts/lines/peakwidth.h"

#include <cmath>

namespace {

/// The vertex of the parabola through the highest sample and its neighbours; the sample itself where there is none.
vzPeak FindSummit(std::span<const double> x, std::span<const double> y, std::size_t top) {
    std::size_t first = top, last = top;
    while (first > 0 && y[first - 1] == y[top]) --first;
    while (last + 1 < y.size() && y[last + 1] == y[top]) ++last;
    // A parabola through the corner of a flat top would rise above it.
    if (last - first >= 2) return {(x[first] + x[last]) / 2, y[top], {}};

    const vzPeak sample{x[top], y[top], {}};
    if (top == 0 || top + 1 == y.size()) return sample;
    const double before = x[top] - x[top - 1], after = x[top + 1] - x[top];
    const double rise = (y[top] - y[top - 1]) / before, fall = (y[top + 1] - y[top]) / after;
    const double curvature = (fall - rise) / (before + after);
    if (!(before * after > 0) || !(curvature < 0) || !std::isfinite(curvature)) return sample;

    const double slope = rise + curvature * before;
    const double offset = -slope / (2 * curvature);
    return {x[top] + offset, y[top] + slope * offset / 2, {}};
}

/// Goes from the top in steps of +1 or -1. A gap in the curve counts as its end.
double FindEdge(std::span<const double> x, std::span<const double> y, std::size_t top, int step, double level) {
    std::size_t inner = top;
    for (std::size_t outer = top + step; outer < y.size() && std::isfinite(y[outer]); inner = outer, outer += step)
        if (y[outer] < level) return std::lerp(x[inner], x[outer], (y[inner] - level) / (y[inner] - y[outer]));
    return x[inner];
}

}  // namespace

double vzPeak::Edges::Width() const {
    return std::abs(right - left);
}

vzPeak vzMeasurePeak(std::span<const double> x, std::span<const double> y, std::size_t top, double fraction) {
    vzPeak peak = FindSummit(x, y, top);
    if (fraction * peak.height > y[top]) peak = {x[top], y[top], {}};
    const double level = fraction * peak.height;
    if (level > 0 && std::isfinite(level)) peak.edges = {FindEdge(x, y, top, -1, level), FindEdge(x, y, top, 1, level)};
    return peak;
}

std::size_t vzClimbToPeak(std::span<const double> y, std::size_t start) {
    std::size_t at = start;
    while (at > 0 && y[at - 1] > y[at]) --at;
    while (at + 1 < y.size() && y[at + 1] > y[at]) ++at;
    return at;
}
