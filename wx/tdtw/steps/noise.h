#pragma once

#include <array>
#include <cmath>
#include <complex>

#include "wx/tdtw/signals/runrandom.h"

/// The inverse of the standard normal distribution function, for 0 < x < 1, to about 0.004.
inline double InverseNormalApprox(double x) {
    const double a = 2 * x - 1;
    if (std::abs(a) > 0.9) [[unlikely]] {
        const double c = std::log(1 - std::abs(a));
        return std::copysign(((-0.001416 * c - 0.039811) * c - 0.6256) * c + 0.401703, a);
    }
    const double h = a * a;
    return a * (1.253314 + h * (0.328117 + h * (0.180392 + h * (0.363 + h * (-0.8559 + h * 1.048)))));
}

inline double GaussianRandom(RunRandom& random) {
    return InverseNormalApprox(random.Uniform());
}

inline constexpr int kPhaseBits = 10;
/// Evenly spread round the unit circle.
extern const std::array<std::complex<double>, 1 << kPhaseBits> kUnitPhasors;

/// A normally distributed amplitude in a random direction; its mean power is 1. One draw serves for both.
inline std::complex<double> ComplexGaussianRandom(RunRandom& random) {
    const std::uint64_t bits = random.Next();
    const double uniform = (static_cast<double>(static_cast<std::int64_t>(bits >> 16)) + 0.5) * 0x1p-48;
    return InverseNormalApprox(uniform) * kUnitPhasors[bits % kUnitPhasors.size()];
}
