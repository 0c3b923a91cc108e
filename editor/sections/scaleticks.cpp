#include "editor/sections/scaleticks.h"

#include <algorithm>
#include <cmath>

#include "common/text/ktstring.h"

namespace {

constexpr double kLeastRange = 2e-6;
constexpr double kRounding = 1e-6;
constexpr int kPixelsPerLabel = 80;
constexpr int kLargestPlainExponent = 5;

struct Steps {
    double major, minor;
};

/// Of 1, 2 and 5 times a power of ten, the nearest.
Steps ChooseSteps(double target) {
    Steps best{HUGE_VAL, HUGE_VAL};
    for (const auto& [factor, parts] : {std::pair(1, 10), {2, 2}, {5, 5}}) {
        const double step = factor * std::pow(10.0, std::round(std::log10(target / factor)));
        if (std::abs(step - target) < std::abs(best.major - target)) best = {step, step / parts};
    }
    return best;
}

std::vector<double> MultiplesBetween(double minimum, double maximum, double step) {
    const double first = std::ceil(minimum / step - kRounding), last = std::floor(maximum / step + kRounding);
    std::vector<double> multiples;
    for (int i = 0; i <= last - first; ++i) multiples.push_back((first + i) * step);
    return multiples;
}

int ExponentOf(double value) {
    return value == 0 ? 0 : static_cast<int>(std::floor(std::log10(std::abs(value)) + kRounding));
}

KTString LabelOf(double value, int stepExponent, int exponent) {
    if (value == 0) return "0";
    if (std::abs(exponent) <= kLargestPlainExponent) return ktFormat("%.*f", std::max(-stepExponent, 0), value);
    return ktFormat("%.*fe%d", std::max(exponent - stepExponent, 0), value / std::pow(10.0, exponent), exponent);
}

std::string OnlyLabelOf(double value) {
    if (value == 0) return "0";
    if (std::abs(value) < 1e-6 || std::abs(value) >= 1e6) return std::string(ktFormat("%.2g", value));
    const std::string text(ktFormat("%f", value));
    return text.substr(0, std::max(text.find_last_not_of('0'), text.find('.') + 1) + 1);
}

}  // namespace

ktScaleTicks::ktScaleTicks(double minimum, double maximum, int windowWidth)
    : minimum_(minimum), range_(maximum - minimum), windowWidth_(windowWidth) {
    if (GetScaleWidth() <= 0) return;
    if (!(range_ >= kLeastRange && std::isfinite(range_))) {
        labels.push_back({windowWidth / 2, OnlyLabelOf(minimum)});
        return;
    }

    const Steps steps = ChooseSteps(range_ / std::max(GetScaleWidth() / kPixelsPerLabel, 1));
    for (const double value : MultiplesBetween(minimum, maximum, steps.minor)) minorTicks.push_back(GetPosition(value));
    const std::vector<double> majors = MultiplesBetween(minimum, maximum, steps.major);
    if (majors.empty()) return;
    const int exponent = ExponentOf(std::max(std::abs(majors.front()), std::abs(majors.back())));
    for (const double value : majors)
        labels.push_back({GetPosition(value), std::string(LabelOf(value, ExponentOf(steps.major), exponent))});
    titleCentre = GetPosition(majors.back() - steps.major / 2);
}

int ktScaleTicks::GetPosition(double value) const {
    return kCapWidth + static_cast<int>(std::lround((value - minimum_) / range_ * GetScaleWidth()));
}
