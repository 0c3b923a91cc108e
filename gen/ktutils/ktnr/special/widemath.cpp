#include "ktnr/special/widemath.h"

#include "ktnr/special/nearestmath.h"

std::complex<double> WideTurn(double magnitude, double phase) {
    constexpr double kLargest = 1e6;  // rad, for which the three parts of a quarter turn are enough
    if (!(std::abs(phase) <= kLargest)) return NearestPolar(magnitude, phase);

    // Whole quarter turns, and x, which is half a one at most.
    constexpr double kPerQuarter = 0.6366197723675814, kRounding = 0x1.8p52;  // added, it leaves no fraction
    constexpr double kQuarter[] = {0x1.921fb544p+0, 0x1.0b4611a6p-34, 0x1.3198a2e037073p-69};
    const double quarters = phase * kPerQuarter + kRounding - kRounding;
    const double x = phase - quarters * kQuarter[0] - quarters * kQuarter[1] - quarters * kQuarter[2], s = -x * x;
    const double cosine = magnitude * WideSeries(s, 1, 1 / 2., 1 / 24., 1 / 720., 1 / 40320., 1 / 3628800.,
                                                 1 / 479001600., 1 / 87178291200., 1 / 20922789888000.);
    const double sine = magnitude * x *
                        WideSeries(s, 1, 1 / 6., 1 / 120., 1 / 5040., 1 / 362880., 1 / 39916800., 1 / 6227020800.,
                                   1 / 1307674368000., 1 / 355687428096000.);
    switch (static_cast<int>(quarters) & 3) {
        case 0: return {cosine, sine};
        case 1: return {-sine, cosine};
        case 2: return {-cosine, -sine};
        default: return {sine, -cosine};
    }
}
