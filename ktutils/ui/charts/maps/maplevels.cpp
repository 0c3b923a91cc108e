/*
 * Works out which values the colours and contours of a map stand for. One pass over the finite
 * values of the grid gives their limits, mean and spread, and limits fixed on the z axis take
 * precedence. Colours use that range widened if it is empty, while contours use it as it is and
 * take the multiples of a round interval inside it.
 */
#include "ui/charts/maps/maplevels.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "ui/charts/engine/vzdc.h"

namespace {

constexpr int kUsualContourCount = 16;
constexpr int kMostContourLevels = 400;

vzValueRange Statistics(const vzArrayView& array) {
    float min = std::numeric_limits<float>::infinity(), max = -min;
    // Sums of differences from one of the values, so that a small ripple on a large value does not cancel out.
    double count = 0, reference = 0, sum = 0, squares = 0;
    for (int i = 0; i < array.nx; ++i)
        for (const float value : std::span(array.Row(i), array.ny)) {
            if (!std::isfinite(value)) continue;
            if (count++ == 0) reference = value;
            min = std::min(min, value);
            max = std::max(max, value);
            sum += value - reference;
            squares += (value - reference) * (value - reference);
        }
    if (count == 0) return {};

    const double variance = count > 1 ? (squares - sum * sum / count) / (count - 1) : 0;
    // For 1, 2 and 3 the reference is 1, the sum 3 and the squares 5, so the mean is 2 and the
    // variance 1. Where the variance is zero, or rounding makes it negative, the span serves as
    // the spread.
    return {min, max, reference + sum / count, variance > 0 ? std::sqrt(variance) : 1.0 * max - min};
}

/// A number with one digit.
double RoundInterval(double rough) {
    // For 0.37 the power is 0.1 and the result 0.4; 9.7 rounds up to 10. Zero ends as NaN, which
    // vzChooseContourLevels rejects.
    const double power = std::pow(10.0, std::floor(std::log10(rough)));
    return std::floor(rough / power + 0.5) * power;
}

}  // namespace

vzValueRange vzFindValueRange(const vzArrayView& array, const vzAxisParams& zAxis) {
    const bool fixedMin = zAxis.defined && !(zAxis.options & kvzAxisAutoMin);
    const bool fixedMax = zAxis.defined && !(zAxis.options & kvzAxisAutoMax);
    // With both limits fixed the data cannot matter, so the pass over the array is saved.
    const vzValueRange data = fixedMin && fixedMax ? vzValueRange() : Statistics(array);
    if (!fixedMin && !fixedMax) return data;

    double min = fixedMin ? zAxis.min : data.min, max = fixedMax ? zAxis.max : data.max;
    if (fixedMin && fixedMax && min > max) std::swap(min, max);
    // With a fixed limit, mean and spread come from the limits and not from the data: 0 to 10
    // gives 5 and 5. Halving before adding avoids overflow.
    return {min, max, min / 2 + max / 2, max / 2 - min / 2};
}

vzValueRange vzFindColourRange(const vzArrayView& array, const vzAxisParams& zAxis) {
    vzValueRange range = vzFindValueRange(array, zAxis);
    // A constant 5 gets the range 5 to 11, so the division in the level scale stays possible.
    if (range.IsEmpty()) range.max = range.min + std::abs(range.min) + 1;
    return range;
}

int vzUsableLevels(int wanted, bool withNegativeScheme) {
    return std::clamp(wanted, 1, (kvzFillCount - kvzFirstLevelFill) / (withNegativeScheme ? 2 : 1));
}

std::vector<vzColour> vzLevelColours(int scheme, int levels) {
    std::vector<vzColour> colours;
    // Starts at 1, so 4 levels take the colours at 0.25, 0.5, 0.75 and 1.
    for (int k = 1; k <= levels; ++k) colours.push_back(vzGetMapScheme(scheme).GetColour(1.0f * k / levels));
    return colours;
}

vzContourLevels vzChooseContourLevels(const vzValueRange& range, double interval) {
    const double span = range.max - range.min;
    if (range.IsEmpty() || !std::isfinite(span)) return {};
    // With a spread of 1, an interval of -10 asks for about 10 levels and gives 0.4. The negated
    // test lets NaN through as well, which then counts as 0.
    if (!(interval > 0)) interval = RoundInterval(4 * range.spread / (interval < 0 ? -interval : kUsualContourCount));
    if (!(interval > 0 && std::isfinite(interval))) return {};
    while (span / interval + 1 > kMostContourLevels) interval *= 2;

    vzContourLevels levels{interval, {}};
    const double first = std::floor(range.min / interval) + 1;
    // Both limits are left out: 0 to 10 by 2 gives 2, 4, 6 and 8. Multiplying afresh keeps
    // rounding errors from adding up, and the bound on k ends the loop even if the interval is too
    // small to change the product.
    for (int k = 0; k < kMostContourLevels && (first + k) * interval < range.max; ++k)
        levels.values.push_back((first + k) * interval);
    return levels;
}
