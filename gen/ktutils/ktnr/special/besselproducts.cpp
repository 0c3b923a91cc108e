#include "ktnr/special/besselproducts.h"

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/numbers/ktnumeric.h"
#include "common/process/ktprocess.h"
#include "ktnr/special/besselforms.h"
#include "ktnr/special/ktbessel.h"
#include "ktnr/special/uniformexpansion.h"

using namespace waves;

namespace {

/// Two points are close when their distance is below this part of that to the nearest turning point or the origin.
constexpr Real kClose = 0.25L;

using RealBessel = int (*)(double&, double&, double&, double&, double&, double&, const double&, const double&, bool);

/// The regular function f and the irregular one g at a point; at the origin g is no number.
struct RealPair {
    RealPair(RealBessel bessel, double x, double order) { bessel(f, g, fp, gp, eF, eG, x, order, true); }
    double f = NAN, g = NAN, fp = NAN, gp = NAN, eF = 0, eG = 0;
};

void RealProducts(BesselProdsD& P, double& e, const RealPair& one, const RealPair& two) {
    const FPFlagsKeeper keepFlags;
    // A term with a much smaller exponent may have the much larger mantissas, so none is dropped unseen.
    const Real first = Real(one.eF) + two.eG;
    const Real second = Real(two.eF) + one.eG;
    const auto cross = [&](Real f1, Real g1, Real f2, Real g2) {
        return std::exp(first - e) * (f1 * g2) - std::exp(second - e) * (g1 * f2);
    };
    e = double(std::max(first, second));
    const Real size = std::abs(cross(one.fp, one.gp, two.f, two.g)) + std::abs(cross(one.f, one.g, two.fp, two.gp));
    if (size * size > kLargestResult || size * size < kSmallestResult) e += double(std::round(std::log(size)));
    P.p0 = double(cross(one.f, one.g, two.f, two.g));
    P.p1 = double(cross(one.fp, one.gp, two.f, two.g));
    P.p2 = double(cross(one.f, one.g, two.fp, two.gp));
    P.p3 = double(cross(one.fp, one.gp, two.fp, two.gp));
}

/// An order and two arguments, with the differences that their sizes would hide.
struct Layer {
    Wide order;
    Wide x1, x2;
    Wide excess1, excess2;  ///< x - order
    Wide width;             ///< x2 - x1
};

/// The solution that vanishes at x1 and the one that is flat there, both taken at x2: (P0, x2 P2) and x1 (P1, x2 P3).
struct Products {
    Wave fromValue, fromSlope;

    Real Error() const { return std::max(fromValue.error, fromSlope.error); }
    void Improve(const Products& other) {
        fromValue.Improve(other.fromValue);
        fromSlope.Improve(other.fromSlope);
    }
};

/// factor (f(x1) g(x2) - g(x1) f(x2)) and its derivatives.
Products Cross(Wide factor, const Wave& f1, const Wave& g1, const Wave& f2, const Wave& g2) {
    const auto term = [factor](Wide mantissa, const Wave& one, Wave two) {
        two.AddToExponent(one.exponent);
        two.error += one.error;
        return factor * mantissa * two;
    };
    return {term(f1.value, f1, g2) - term(g1.value, g1, f2), term(f1.slope, f1, g2) - term(g1.slope, g1, f2)};
}

/// Any two solutions give the products; the pair with the least cancellation is taken.
Products FromBases(const Layer& layer) {
    const Basis one = SolveLargeOrder(layer.order, layer.x1, layer.excess1);
    const Basis two = SolveLargeOrder(layer.order, layer.x2, layer.excess2);
    Products products = Cross(-kI / kPi, one.incoming, one.outgoing, two.incoming, two.outgoing);
    for (const Sense sense : {kOutgoing, kIncoming})
        products.Improve(Cross(-2 / kPi, one.regular, one.Travelling(sense), two.regular, two.Travelling(sense)));
    return products;
}

/// Debye's expansion of a solution, without its factor exp(-sign order xi). `root` is sqrt(1 - z^2).
Wave DebyeWave(const DebyePolynomials& debye, Wide order, Wide root, Wide fourthRoot, Real sign) {
    Wave wave{1, 1};
    Wide power = 1;
    Real before = 1;
    for (int k = 1; k <= kExpansionTerms && wave.error > kRounding; ++k) {
        power *= sign / order;
        wave.value += power * debye.u[k];
        wave.slope += power * debye.v[k];
        const Real size = Size(power * debye.u[k]) + Size(power * debye.v[k]);
        wave.error = size + before;
        before = size;
    }
    wave.value /= fourthRoot;
    wave.slope *= sign * order * fourthRoot;
    wave.rate = Size(order * root);
    return wave;
}

/// ln(1 + u)
Wide Log1p(Wide u) {
    return 2.0L * std::atanh(u / (2.0L + u));
}

/// For close points away from the turning points. Only the phase between them enters, so the order may be of any size.
Products FromPhaseDifference(const Layer& layer) {
    const Wide order = layer.order;
    if (!(std::abs(layer.width) <
          kClose * std::min({std::abs(layer.excess1), std::abs(layer.x1), std::abs(layer.x1 + order)})))
        return {};
    const Wide square1 = -layer.excess1 * (layer.x1 + order) / (order * order);
    const Wide square2 = -layer.excess2 * (layer.x2 + order) / (order * order);
    const Wide fourthRoot1 = std::sqrt(std::sqrt(square1));
    const Wide fourthRoot2 = fourthRoot1 * std::sqrt(std::sqrt(square2 / square1));
    const Wide root1 = fourthRoot1 * fourthRoot1;
    const Wide root2 = fourthRoot2 * fourthRoot2;
    const Wide rootChange = -layer.width * (layer.x1 + layer.x2) / (order * order * (root1 + root2));
    const Wide phase = order * (Log1p(rootChange / (1.0L + root1)) - Log1p(layer.width / layer.x1) - rootChange);
    const Real phaseError = kRounding * Size(order * rootChange);

    const DebyePolynomials debye1 = debyePolynomials(1.0L / root1);
    const DebyePolynomials debye2 = debyePolynomials(1.0L / root2);
    const auto atFirst = [&](Real sign) { return DebyeWave(debye1, order, root1, fourthRoot1, sign); };
    const auto atSecond = [&](Real sign) {
        Wave wave = DebyeWave(debye2, order, root2, fourthRoot2, sign).TimesExp(-sign * phase);
        wave.error += phaseError;
        return wave;
    };
    return Cross(-1.0L / (kPi * order), atFirst(1), atFirst(-1), atSecond(1), atSecond(-1));
}

}  // namespace

void CalcBesselProdsJY(BesselProdsD& P, double& e, double x1, double x2, double nu) {
    if (x1 == 0 || x2 == 0) error.set("bad arguments in bessjy");
    RealProducts(P, e, {besselJY, x1, nu}, {besselJY, x2, nu});
    P.w1 = 2 / (std::numbers::pi * x1);
    P.w2 = 2 / (std::numbers::pi * x2);
}

void CalcBesselProdsIK(BesselProdsD& P, double& e, double x1, double x2, double nu) {
    if (x1 == 0 || x2 == 0) error.set("bad arguments in bessik");
    RealProducts(P, e, {besselIK, x1, nu}, {besselIK, x2, nu});
    P.w1 = -1 / x1;
    P.w2 = -1 / x2;
}

void CalcBesselProds(BesselProds& P, double& e, Complex r1, Complex r2, Complex k, Complex beta, Complex eps,
                     int which) {
    const FPFlagsKeeper keepFlags;
    P = {};
    const Wide curvature = eps;
    const Wide waveNumber = k;
    const auto argument = [&](Wide r) { return waveNumber * (1.0L / curvature + r); };

    // The products are even in the order, and in the two arguments together: both are taken with a positive real part.
    const Real side = (argument(r1) + argument(r2)).real() < 0 ? -1 : 1;
    const Wide propagation = (Wide(beta) / curvature).real() < 0 ? -beta : beta;
    const auto excess = [&](Wide r) { return (side * waveNumber - propagation) / curvature + side * waveNumber * r; };
    const Layer layer{propagation / curvature,
                      side * argument(r1),
                      side * argument(r2),
                      excess(r1),
                      excess(r2),
                      side * waveNumber * (Wide(r2) - Wide(r1))};
    if (!std::isfinite(Size(layer.order) + Size(1.0L / layer.x1) + Size(1.0L / layer.x2) + Size(layer.width))) {
        Reported(kWavesBadArgument);
        return;
    }

    Products products = FromPhaseDifference(layer);
    if (!(products.Error() <= kGoodError)) products.Improve(FromBases(layer));

    const Rounded fromValue = RoundScaled(products.fromValue, argument(r2));
    const Rounded fromSlope = Round(1.0L / argument(r1) * products.fromSlope, argument(r2), fromValue.exponent);
    if (Reported(fromValue.result) != kWavesComputed || Reported(fromSlope.result) != kWavesComputed) return;
    if (which & kBesselP0) P.P0 = fromValue.value;
    if (which & kBesselP1) P.P1 = fromSlope.value;
    if (which & kBesselP2) P.P2 = fromValue.derivative;
    if (which & kBesselP3) P.P3 = fromSlope.derivative;
    e = fromValue.exponent;
}
