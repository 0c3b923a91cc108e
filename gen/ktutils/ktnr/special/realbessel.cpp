#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/process/ktprocess.h"
#include "ktnr/special/besselforms.h"
#include "ktnr/special/ktbessel.h"
#include "ktnr/special/uniformexpansion.h"

using namespace waves;

namespace {

/// An argument is small when its power x^max(order, 1) is below this.
constexpr double kSmallPower = 1e-10;

/// The caller's variables for one function.
struct Output {
    double& value;
    double& derivative;
    double& exponent;

    void Set(double newValue, double newDerivative, double newExponent) const {
        value = newValue;
        derivative = newDerivative;
        exponent = newExponent;
    }

    /// Takes another exponent where the mantissa for the usual one would be out of range.
    bool Set(const Wave& wave, double x, double usualExponent) const {
        Rounded rounded = Round(wave, x, usualExponent);
        // Only this failure has a second try. After any other one the numbers are still written,
        // and the false result makes Evaluate replace them.
        if (rounded.result == kWavesOutOfRange) rounded = RoundScaled(wave, x);
        Set(rounded.value.real(), rounded.derivative.real(), rounded.exponent);
        return rounded.result == kWavesComputed;
    }
};

struct Exponents {
    double regular, irregular;
};

/// For a small argument the leading power of x is taken out.
Exponents UsualExponents(double x, double order, bool modified) {
    if (order < 0 || x > std::pow(kSmallPower, 1 / std::max(order, 1.0)))
        return modified ? Exponents{x, -x} : Exponents{0, 0};
    // At order 0 the exponent follows the derivative, which grows as 1/x, while the value grows
    // only as a logarithm.
    if (order == 0) return {0, -std::log(x)};
    // The logarithm of (x/2)^order / Gamma(order + 1), the first term of the series. For order 2
    // and x = 1e-6 that term is 1.25e-13, so the exponents are -29.7 and 29.7.
    const double leading = order * (std::log(x) - std::numbers::ln2) - std::lgamma(order + 1);
    return {leading, -leading};
}

bool Compute(const Output& regular, const Output& irregular, double x, double order, bool modified) {
    // Declared first, so that it is destroyed last, after the arithmetic of both Set calls.
    const FPFlagsKeeper keepFlags;
    const Rotation rotation(x);
    const Basis basis = SolveCylindrical(order, modified ? rotation.argument : x);
    const Exponents usual = UsualExponents(x, order, modified);
    return regular.Set(modified ? rotation.BesselI(basis.regular, order) : BesselJ(basis), x, usual.regular) &&
           irregular.Set(modified ? rotation.BesselK(basis.outgoing, order) : BesselY(basis), x, usual.irregular);
}

void Evaluate(const Output& regular, const Output& irregular, double x, double order, bool modified) {
    // Tested before `valid`, which refuses x = 0. The irregular function is infinite here, and its
    // variables keep what the caller had in them.
    if (x == 0 && order >= 0) return regular.Set(order == 0 ? 1 : 0, order == 1 ? 0.5 : 0, 0.0);

    const bool valid = x > 0 && std::isfinite(x) && std::isfinite(order);
    if (valid && Compute(regular, irregular, x, order, modified)) return;
    const char* routine = modified ? "bessik" : "bessjy";
    if (valid)
        error.set("x too large in %s; try asymptotic expansion", routine);
    else
        error.set("bad arguments in %s", routine);
    // Compute may have filled one or both outputs before it failed.
    regular.Set(NAN, NAN, 0.0);
    irregular.Set(NAN, NAN, 0.0);
}

}  // namespace

int besselJY(double& J, double& Y, double& Jp, double& Yp, double& eJ, double& eY, const double& x, const double& nu,
             bool) {
    // The result is always 0; a failure shows in `error` and in the NaNs.
    Evaluate({J, Jp, eJ}, {Y, Yp, eY}, x, nu, false);
    return 0;
}

int besselIK(double& I, double& K, double& Ip, double& Kp, double& eI, double& eK, const double& x, const double& nu,
             bool) {
    Evaluate({I, Ip, eI}, {K, Kp, eK}, x, nu, true);
    return 0;
}
