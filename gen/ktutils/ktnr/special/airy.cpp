#include "ktnr/special/airy.h"

#include <cmath>

#include "ktnr/special/besselforms.h"
#include "ktnr/special/coulombwaves.h"

namespace waves {
namespace {

constexpr Real kAiAtOrigin = 0.35502805388781723926L;
constexpr Real kAiSlopeAtOrigin = -0.25881940379280679841L;
constexpr Real kSeriesRadius = 3;
constexpr int kSeriesTerms = 20;
constexpr Real kSeriesError = 1e-15L;

Wave MaclaurinSeries(Wide w) {
    // The terms of w^k and w^(k + 1), for k a multiple of 3.
    Wide even = kAiAtOrigin;
    Wide odd = kAiSlopeAtOrigin * w;
    Wave ai{even + odd, kAiSlopeAtOrigin, 1, 0, kSeriesError};
    for (int k = 3; k <= 3 * kSeriesTerms; k += 3) {
        const Wide evenSlope = even * w * w / Real(k - 1);
        const Wide oddSlope = odd * w * w / Real(k);
        even = evenSlope * w / Real(k);
        odd = oddSlope * w / Real(k + 1);
        ai.value += even + odd;
        ai.slope += evenSlope + oddSlope;
    }
    return ai;
}

/// Ai = sqrt(w / 3) K(2/3 w^(3/2)) / pi, with K of the order 1/3; for |arg w| <= 2 pi / 3.
Wave FromBesselK(Wide w) {
    constexpr Real kOrder = 1.0L / 3;
    const Wide root = std::sqrt(w);
    const Wide xi = 2.0L / 3 * w * root;
    Rotation rotation(xi);
    // The side is that of w, as rounding may have put xi across the cut.
    rotation.sense = w.imag() > 0 ? kIncoming : kOutgoing;
    rotation.argument = Real(rotation.sense) * kI * xi;
    rotation.argument.real(std::abs(rotation.argument.real()));

    const Basis basis = Solve(Equation::Cylindrical(kOrder), rotation.argument);
    Wave ai = root / (kPi * std::numbers::sqrt3_v<Real>)*rotation.BesselK(basis.Travelling(rotation.sense), kOrder);
    ai.slope = (0.5L * ai.value + 1.5L * ai.slope) / w;
    ai.rate = std::abs(root);
    ai.error += kRounding * Size(xi);
    return ai;
}

Wave Turned(Wave ai, Wide turn) {
    ai.slope *= turn;
    return ai;
}

}  // namespace

Wave AiryAi(Wide w) {
    if (std::abs(w) <= kSeriesRadius) return MaclaurinSeries(w);
    if (std::abs(std::arg(w)) <= 2 * kPi / 3) return FromBesselK(w);
    const Wide back = std::conj(kThirdTurn);
    return -kThirdTurn * Turned(FromBesselK(w * kThirdTurn), kThirdTurn) - back * Turned(FromBesselK(w * back), back);
}

Wave TurnedAiryAi(Wide w, Wide turn) {
    return Turned(AiryAi(w * turn), turn);
}

}  // namespace waves
