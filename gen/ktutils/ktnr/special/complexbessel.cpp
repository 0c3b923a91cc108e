#include <algorithm>
#include <cmath>

#include "common/numbers/ktnumeric.h"
#include "common/process/ktprocess.h"
#include "ktnr/special/besselforms.h"
#include "ktnr/special/ktbessel.h"
#include "ktnr/special/uniformexpansion.h"

using namespace waves;

namespace {

constexpr double kNearlyReal = 1e-14;

/// Drops a negligible imaginary part, unless that would carry x across the cut.
Complex Cleaned(Complex x) {
    // The real axis left of 0 counts as the upper side of the cut, so -2 - 1e-16i must keep its
    // imaginary part: as -2 it would get the values from the other side. An imaginary part of -0
    // is not below 0 and does become +0.
    const bool belowCut = x.real() < 0 && x.imag() < 0;
    // The bound is relative for small x and absolute beyond 1: 1e-10 + 1e-20i stays as it is,
    // since the limit there is 1e-24. With a real part of 0 nothing is dropped.
    return std::abs(x.imag()) < kNearlyReal * std::min(1.0, std::abs(x.real())) && !belowCut ? x.real() : x;
}

/// The solver's results for one order.
struct OneOrder {
    // Does not throw on a failed result; the code stays in `result`, and the wrappers copy the
    // arrays out regardless, so callers must look at the return value.
    OneOrder(Complex argument, Complex order, WaveKind kind, int mode, bool scaled) {
        const Complex x = Cleaned(argument);
        Complex phaseShift[2];
        WCLBES(x, 0, order, 0, regular, irregular, regularDerivative, irregularDerivative, phaseShift, kind,
               scaled ? -mode : mode, result, 0);
        Reported(result);
        if (scaled) scale = kind == kModifiedBessel ? x.real() : x.imag();
    }

    Complex regular[2], irregular[2], regularDerivative[2], irregularDerivative[2];
    double scale = 0;
    int result = kWavesComputed;
};

/// Unlike the solver, this does not fail when only J is out of range.
int HankelFunction(Complex& H, double& s, Complex argument, Complex order, Sense sense, bool scaled) {
    const FPFlagsKeeper keepFlags;
    const Complex x = Cleaned(argument);
    s = scaled ? -int(sense) * x.imag() : 0;
    H = 0;
    // Written as a negation so that a NaN argument is refused too. H is then 0 and s already set.
    if (!(std::abs(x) >= kSmallestResult)) return Reported(kWavesBadArgument);
    const Rounded hankel = Round(Hankel(SolveCylindrical(order, x), sense), x, s, false);
    H = hankel.value;
    return Reported(hankel.result);
}

// Both results are checked before the first output is written, so a failure of either leaves all
// six untouched. If both failed, the code of the first is returned.
int Deliver(const Rounded& first, const Rounded& second, Complex& f, Complex& g, Complex& fp, Complex& gp, double& eF,
            double& eG) {
    if (first.result != kWavesComputed) return Reported(first.result);
    if (second.result != kWavesComputed) return Reported(second.result);
    f = first.value;
    fp = first.derivative;
    eF = first.exponent;
    g = second.value;
    gp = second.derivative;
    eG = second.exponent;
    return kWavesComputed;
}

}  // namespace

int besselJY(Complex& J, Complex& Y, Complex& Jp, Complex& Yp, double& s, const Complex& x, const Complex& nu,
             bool scaled) {
    const OneOrder solved(x, nu, kCylindricalBessel, kBothWithDerivatives, scaled);
    J = solved.regular[0];
    Y = solved.irregular[0];
    Jp = solved.regularDerivative[0];
    Yp = solved.irregularDerivative[0];
    s = std::abs(solved.scale);
    return solved.result;
}

int besselJY(Complex& J, Complex& Y, double& s, const Complex& x, const Complex& nu, bool scaled) {
    const OneOrder solved(x, nu, kCylindricalBessel, kBothValues, scaled);
    J = solved.regular[0];
    Y = solved.irregular[0];
    s = std::abs(solved.scale);
    return solved.result;
}

int besselJ(Complex& J, double& s, const Complex& x, const Complex& nu, bool scaled) {
    const OneOrder solved(x, nu, kCylindricalBessel, kRegularValue, scaled);
    J = solved.regular[0];
    s = std::abs(solved.scale);
    return solved.result;
}

int besselIK(Complex& I, Complex& K, Complex& Ip, Complex& Kp, double& sI, double& sK, const Complex& x,
             const Complex& nu, bool scaled) {
    const OneOrder solved(x, nu, kModifiedBessel, kBothWithDerivatives, scaled);
    I = solved.regular[0];
    K = solved.irregular[0];
    Ip = solved.regularDerivative[0];
    Kp = solved.irregularDerivative[0];
    sI = std::abs(solved.scale);
    sK = -solved.scale;
    return solved.result;
}

int besselIK(Complex& I, Complex& K, double& sI, double& sK, const Complex& x, const Complex& nu, bool scaled) {
    const OneOrder solved(x, nu, kModifiedBessel, kBothValues, scaled);
    I = solved.regular[0];
    K = solved.irregular[0];
    sI = std::abs(solved.scale);
    sK = -solved.scale;
    return solved.result;
}

int besselI(Complex& I, double& s, const Complex& x, const Complex& nu, bool scaled) {
    const OneOrder solved(x, nu, kModifiedBessel, kRegularValue, scaled);
    I = solved.regular[0];
    s = std::abs(solved.scale);
    return solved.result;
}

int besselH1(Complex& H, double& s, const Complex& x, const Complex& nu, bool scaled) {
    return HankelFunction(H, s, x, nu, kOutgoing, scaled);
}

int besselH2(Complex& H, double& s, const Complex& x, const Complex& nu, bool scaled) {
    return HankelFunction(H, s, x, nu, kIncoming, scaled);
}

int AsymBesselJY(Complex& J, Complex& Y, Complex& Jp, Complex& Yp, double& eJ, double& eY, const Complex& x,
                 const Complex& nu, bool scaled) {
    if (x == 0.0) return Reported(kWavesBadArgument);
    const FPFlagsKeeper keepFlags;
    // One basis serves both functions. Scaled, each may come back with an exponent of its own, so
    // eJ and eY must not be taken as equal.
    const Basis basis = SolveLargeOrder(nu, x);
    const auto round = [&](const Wave& wave) { return scaled ? RoundScaled(wave, x) : Round(wave, x, 0); };
    return Deliver(round(BesselJ(basis)), round(BesselY(basis)), J, Y, Jp, Yp, eJ, eY);
}

int AsymBesselH(Complex& H1, Complex& H2, Complex& H1p, Complex& H2p, double& e1, double& e2, const Complex& x,
                const Complex& nu) {
    if (x == 0.0) return Reported(kWavesBadArgument);
    const FPFlagsKeeper keepFlags;
    const Basis basis = SolveLargeOrder(nu, x);
    return Deliver(RoundScaled(Hankel(basis, kOutgoing), x), RoundScaled(Hankel(basis, kIncoming), x), H1, H2, H1p, H2p,
                   e1, e2);
}
