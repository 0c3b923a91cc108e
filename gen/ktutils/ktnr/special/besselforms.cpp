#include "ktnr/special/besselforms.h"

#include <cmath>

#include "common/errors/kterror.h"

namespace waves {
namespace {

constexpr Real kNegligiblePart = 5e-14L;

/// Drops a part that is only the rounding error of the other, so that real functions come out real.
std::complex<double> tidyComplex(Wide z) {
    const Real limit = kNegligiblePart * Size(z);
    return {std::abs(z.real()) < limit ? 0 : double(z.real()), std::abs(z.imag()) < limit ? 0 : double(z.imag())};
}

}  // namespace

Rounded Round(const Wave& wave, Wide x, double exponent, bool withDerivative) {
    if (!wave.IsUsable()) return {0, 0, exponent, wave.WasFound() ? kWavesInaccurate : kWavesNotConverged};
    const Real factor = std::exp(wave.exponent - exponent);
    const Wide value = factor * wave.value;
    const Wide derivative = withDerivative ? factor * wave.slope / x : 0;
    if (!(factor * wave.Envelope() >= kSmallestResult && Size(value) <= kLargestResult &&
          Size(derivative) <= kLargestResult))
        return {0, 0, exponent, kWavesOutOfRange};
    return {tidyComplex(value), tidyComplex(derivative), exponent};
}

Rounded RoundScaled(const Wave& wave, Wide x) {
    // Between the sizes of value and derivative, which lie far apart for a tiny x.
    const Real size = wave.Envelope() * std::sqrt(1 + wave.rate / Size(x));
    return Round(wave, x, wave.IsUsable() ? double(std::round(wave.exponent + std::log(size))) : 0);
}

int Reported(int result) {
    if (result != kWavesComputed) error.set("bessel returned err = %d\n", result);
    return result;
}

}  // namespace waves
