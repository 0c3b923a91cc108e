#include "common/geometry/ticksteps.h"

#include <array>
#include <cmath>

namespace {

/// Step n of the sequence 1, 2, 5, 10 ..., which goes on downwards for n < 0. It is formed from its power of ten,
/// so that it is the same number as the literal and its multiples make clean labels.
double StepOfSequence(int n) {
    constexpr std::array kMantissas{1, 2, 5};
    const int exponent = static_cast<int>(std::floor(n / 3.0));
    const double mantissa = kMantissas[n - 3 * exponent];
    return exponent >= 0 ? mantissa * std::pow(10.0, exponent) : mantissa / std::pow(10.0, -exponent);
}

}  // namespace

double vzIncrement(double span, double count) {
    // How far the number of intervals may depart from the one asked for.
    constexpr double kMostIntervals = 1.56;
    constexpr double kFewestIntervals = 0.62;
    // The steps from 1e-306 to 1e306.
    constexpr int kLastStep = 3 * 306;
    if (!(span > 0 && count > 0 && std::isfinite(span) && std::isfinite(count))) return 1;

    int n = 0;
    while (n < kLastStep && kMostIntervals * count * StepOfSequence(n) < span) ++n;
    while (n > -kLastStep && kFewestIntervals * count * StepOfSequence(n) > span) --n;
    return StepOfSequence(n);
}

int vzSubIncrement(double step) {
    // By the step's first two digits from 10 to 25, else by its first digit.
    constexpr std::array kMinorIntervals{5, 4, 3, 4, 5, 3, 7, 4, 3, 5, 11, 4, 13, 7, 3, 4, 4, 4, 4, 4, 3, 4, 4, 3, 5};
    constexpr int kTableSize = kMinorIntervals.size();
    if (!std::isnormal(step)) return kMinorIntervals.front();

    const double size = std::abs(step);
    int digits = static_cast<int>(size / std::pow(10.0, std::floor(std::log10(size)) - 1) + 0.49999);
    if (digits > kTableSize) digits = (digits + 4) / 10;
    return kMinorIntervals[digits - 1];
}
