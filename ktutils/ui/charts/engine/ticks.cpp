// Where the ticks of an axis go and how their numbers read.

#include "ui/charts/engine/vzaxis.h"
#include "ui/charts/engine/vzplotrane.h"

namespace {

constexpr int kUsualIntervals = 7;
constexpr int kMostIntervals = 100;
constexpr int kMostDigits = 15;
/// A logarithmic axis whose limits differ by a smaller factor is ticked like a linear one.
constexpr double kWideLogRatio = 4.1;

bool IsWideLogAxis(double lo, double hi, bool logarithmic) {
    return logarithmic && lo > 0 && hi >= kWideLogRatio * lo;
}

std::string Print(const char* format, int precision, double value) {
    char text[64];
    std::snprintf(text, sizeof text, format, precision, value);
    return text;
}

int ExponentOf(double value) {
    return value != 0 ? static_cast<int>(std::floor(std::log10(std::abs(value)) + 1e-12)) : 0;
}

/// The power of ten of the last digit that matters in a step: -2 for 0.25. A step like 1/3 gets four digits.
int LastPlaceOf(double step) {
    int place = ExponentOf(step);
    for (int digits = 1; digits < 4; ++digits, --place) {
        const double scaled = step / std::pow(10.0, place);
        if (std::abs(scaled - std::round(scaled)) < 1e-6 * std::abs(scaled)) break;
    }
    return place;
}

/// A step that gives a sensible number of ticks: the one asked for where it does.
double UsableStep(double span, double step, int usualIntervals) {
    if (step > 0 && std::isfinite(step) && span / step <= kMostIntervals) return step;
    return vzIncrement(span, step < 0 && -step <= kMostIntervals ? std::max(-step, 1.0) : usualIntervals);
}

std::string LogNumber(double value, int digits) {
    return value >= 100 / std::pow(10.0, digits) * (1 - 1e-9) ? Print("%.*g", digits, value) : Print("%.*e", 0, value);
}

/// All numbers of an axis are written alike, and exactly: in plain notation where that fits or is the shorter.
std::string LinearNumber(double value, double first, double last, double step, int digits) {
    const int lastPlace = LastPlaceOf(step);
    const int exponent = ExponentOf(std::max({std::abs(first), std::abs(last), std::abs(step)}));
    const int decimals = std::max(-lastPlace, 0), precision = std::clamp(exponent - lastPlace, 0, kMostDigits);
    const int plainLength = std::max(exponent, 0) + 1 + (decimals ? decimals + 1 : 0);
    const int scientificLength = precision + (precision ? 6 : 5);

    if (std::abs(value) < std::abs(step) * 1e-6) value = 0;
    if (plainLength <= std::max(digits + 1, scientificLength)) return Print("%.*f", decimals, value);
    return value == 0 ? "0" : Print("%.*e", precision, value);
}

/// The round number to take off numbers that would have many more digits than there is room for; else 0.
double OffsetFor(double first, double last, double step, int digits) {
    if (first == last || first * last <= 0) return 0;
    if (ExponentOf(std::max(std::abs(first), std::abs(last))) - LastPlaceOf(step) <= digits + 1) return 0;
    const double unit = std::pow(10.0, ExponentOf(last - first) + 1);
    return std::round((first + last) / 2 / unit) * unit;
}

vzAxisTicks LinearTicks(double lo, double hi, double step, int digits, bool withSign) {
    step = UsableStep(hi - lo, step, kUsualIntervals);
    const int minorCount = vzSubIncrement(step);
    const double minor = step / minorCount, slack = (hi - lo) * 1e-6;
    if (!(std::max(std::abs(lo), std::abs(hi)) / minor < 1e15)) return {};

    vzAxisTicks axis;
    const double first = std::ceil((lo - slack) / step) * step, last = std::floor((hi + slack) / step) * step;
    const double offset = OffsetFor(first, last, step, digits);
    if (offset != 0) axis.offset = Print("%+.*g", kMostDigits - 1, offset);
    for (auto k = std::llround(std::ceil((lo - slack) / minor)); k * minor <= hi + slack; ++k) {
        vzTick tick{k * minor, k % minorCount == 0, {}};
        if (tick.major) {
            const double shown = k / minorCount * step - offset;
            const double rounded = std::abs(shown) < step * 1e-3 && offset != 0 ? 0 : shown;
            tick.number =
                LinearNumber(withSign ? rounded : std::abs(rounded), first - offset, last - offset, step, digits);
        }
        axis.ticks.push_back(std::move(tick));
    }
    return axis;
}

/// Which multiples of a power of ten have ticks, as strings of digits.
struct DecadePattern {
    std::string_view majors, minors;
    int numberEvery;
};

DecadePattern PatternFor(double intervals, double decades) {
    const double each = intervals / decades;
    return {each < 2   ? "1"
            : each < 3 ? "13"
            : each < 4 ? "125"
            : each < 5 ? "1235"
                       : "12357",
            each < 0.1   ? "1"
            : each < 0.5 ? "15"
            : each < 1   ? "12468"
                         : "123456789",
            each < 1.0 / 3 ? 4
            : each < 0.5   ? 3
            : each < 1     ? 2
                           : 1};
}

vzAxisTicks LogTicks(double lo, double hi, double step, int digits) {
    constexpr double kSlack = 1e-7;
    const double intervals = step != 0 && std::isfinite(step) ? std::abs(step) : kUsualIntervals;
    const double decades = std::log10(hi) - std::log10(lo);
    const DecadePattern pattern = PatternFor(intervals, decades);
    const int decadesPerTick = 1 + static_cast<int>(decades / kMostIntervals);

    vzAxisTicks axis;
    int majors = 0;
    for (int exponent = ExponentOf(lo) - 1; exponent <= ExponentOf(hi) + 1; ++exponent) {
        if (exponent % decadesPerTick != 0) continue;
        for (char digit = '1'; digit <= '9'; ++digit) {
            const double value = (digit - '0') * std::pow(10.0, exponent);
            if (value < lo * (1 - kSlack) || value / (1 + kSlack) > hi) continue;
            vzTick tick{value, pattern.majors.find(digit) != std::string_view::npos, {}};
            if (!tick.major && pattern.minors.find(digit) == std::string_view::npos) continue;
            if (tick.major && majors++ % pattern.numberEvery == 0) tick.number = LogNumber(value, digits);
            axis.ticks.push_back(std::move(tick));
        }
    }
    return axis;
}

}  // namespace

vzAxisTicks vzMakeTicks(double from, double to, double step, bool logarithmic, int digits, bool withSign) {
    const auto [lo, hi] = std::minmax(from, to);
    if (!(hi - lo > 0 && std::isfinite(hi - lo))) return {};
    return IsWideLogAxis(lo, hi, logarithmic) ? LogTicks(lo, hi, step, digits)
                                              : LinearTicks(lo, hi, step, digits, withSign);
}

std::string vzFormatAxisNumber(double value, double first, double last, double step, bool logarithmic, int digits) {
    if (!std::isfinite(value) || !std::isfinite(last - first) || !std::isnormal(step))
        return Print("%.*g", digits, value);
    if (logarithmic && last > kWideLogRatio * first) return LogNumber(value, digits);
    return LinearNumber(value, first, last, step, digits);
}

void vzCalcStep(vzPlotraneW& widget, double lo, double hi, double& step, int axis, int logFlag, int& minorCount) {
    if (lo == hi) hi += lo == 0 ? 0.001 : std::abs(lo) / 10;
    const int usualIntervals = std::clamp(widget.DefaultIntervals(axis <= kvzZ ? axis : kvzX), 1, kMostIntervals);
    if (step == 0) step = -usualIntervals;
    if (IsWideLogAxis(lo, hi, logFlag)) {
        step = std::abs(step);
        return;
    }
    step = UsableStep(hi - lo, step, usualIntervals);
    minorCount = vzSubIncrement(step);
}
