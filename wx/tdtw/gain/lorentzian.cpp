#include "wx/tdtw/gain/lorentzian.h"

#include <complex>

#include "common/numbers/constants.h"
#include "ktnr/special/widemath.h"

double NormalisedFrequency(double lambda, double lambdaCentre, double tStep) {
    return physics::kTwoPi * physics::kLightSpeedUmPerNs * tStep * (1 / lambda - 1 / lambdaCentre);
}

double FreeSpectralRange(double lambdaCentre, double tStep) {
    return lambdaCentre * lambdaCentre / (physics::kLightSpeedUmPerNs * tStep);
}

double LorentzSumGain(std::span<const Lorentzian> terms, double x, double r) {
    if (terms.empty()) return 0;
    // Each of the m filters answers (1 + a) / (1 - a), with a = (m r / 2) peak / (1 + i width tan((x - offset) / 2)).
    const auto m = static_cast<double>(terms.size());
    std::complex<double> sum = 0;
    for (const Lorentzian& term : terms) {
        const double gain = 0.5 * m * r * term.peak;
        const std::complex<double> half = WidePolar(1, 0.5 * (x - term.offset));
        const std::complex<double> numerator(half.real() * (1 + gain), half.imag() * term.width);
        const std::complex<double> denominator(half.real() * (1 - gain), half.imag() * term.width);
        sum += numerator * std::conj(denominator) / std::norm(denominator);
    }
    return 0.5 * WideLog(std::norm(sum / m)) / r;
}

double LorentzSumCurvature(std::span<const Lorentzian> terms, double x) {
    double curvature = 0;
    for (const Lorentzian& term : terms) {
        const std::complex<double> half = WidePolar(1, 0.5 * (x - term.offset));
        const double cos2 = half.real() * half.real(), sin2 = half.imag() * half.imag();
        const double width2 = term.width * term.width, sum = cos2 + width2 * sin2;
        curvature -=
            (cos2 - 2 * sin2 * cos2 * (width2 - 1) - width2 * sin2) * (0.5 * width2 * term.peak) / (sum * sum * sum);
    }
    return curvature;
}
