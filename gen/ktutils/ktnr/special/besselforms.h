#pragma once

// From the solutions of the Coulomb equation to the Bessel functions, and from extended precision to double.

#include "ktnr/special/wave.h"
#include "ktnr/special/wclbes.h"

namespace waves {

constexpr Real kLargestResult = 3e292L;
constexpr Real kSmallestResult = 2e-292L;
/// F / sqrt(x) times this is J.
constexpr Real kCylindricalFactor = std::numbers::sqrt2_v<Real> * std::numbers::inv_sqrtpi_v<Real>;

inline Wave BesselJ(const Basis& basis) {
    return kCylindricalFactor * basis.regular;
}
inline Wave BesselY(const Basis& basis) {
    return -kCylindricalFactor * basis.irregular;
}
/// The Hankel function of the first kind is the outgoing one.
inline Wave Hankel(const Basis& basis, Sense sense) {
    return -Real(sense) * kCylindricalFactor * kI * basis.Travelling(sense);
}

/// I and K at x are made of the waves at i x or -i x, whichever lies in the right half plane.
struct Rotation {
    explicit Rotation(Wide x)
        : sense(x.imag() > 0 || (x.imag() == 0 && x.real() < 0) ? kIncoming : kOutgoing),
          argument(Real(sense) * kI * x) {}

    Wave BesselI(const Wave& regular, Wide order) const {
        return kCylindricalFactor * regular.Turned(-Real(sense) * order / 2.0L);
    }
    Wave BesselK(const Wave& travelling, Wide order) const {
        return 1 / kCylindricalFactor * travelling.Turned(Real(sense) * order / 2.0L);
    }

    Sense sense;
    Wide argument;
};

/// A function and its derivative as mantissas of exp(exponent). They are 0 unless the result is kWavesComputed.
struct Rounded {
    std::complex<double> value, derivative;
    double exponent = 0;
    WaveResult result = kWavesComputed;
};

Rounded Round(const Wave& wave, Wide x, double exponent, bool withDerivative = true);
/// With an exponent that brings the value near 1.
Rounded RoundScaled(const Wave& wave, Wide x);

/// Records a result other than 0 in `error`, and returns it.
int Reported(int result);

}  // namespace waves
