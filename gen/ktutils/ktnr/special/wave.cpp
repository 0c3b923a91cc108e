#include "ktnr/special/wave.h"

#include <algorithm>
#include <cmath>

#include "ktnr/special/ktcxfunctions.h"

namespace waves {
namespace {

// Mantissas stay so far inside the range of Real that several can be multiplied.
constexpr Real kLargestMantissa = 1e600L;
constexpr Real kLargestDirectPower = 1000;
/// For each unit of the size of the arguments of ln Gamma.
constexpr Real kPhaseShiftError = 20 * kRounding;

/// exp(i pi halfTurns), with full relative precision in both parts.
Wide UnitTurn(Real halfTurns) {
    const Real reduced = std::remainder(halfTurns, 2.0L);
    const Real quarters = std::round(2 * reduced);
    Wide turn = std::polar(1.0L, kPi * (reduced - quarters / 2));
    for (Real done = 0; done < quarters + 4; ++done) turn = {-turn.imag(), turn.real()};
    return turn;
}

/// sin(pi halfTurns) times the wave.
Wave TimesSinPi(const Wave& wave, Wide halfTurns) {
    const Wide turn = UnitTurn(halfTurns.real());
    const Real height = kPi * std::abs(halfTurns.imag());
    const Real scaledSinh = -std::expm1(-2 * height) / 2;
    const Wide scaledSine(turn.imag() * (1 - scaledSinh), turn.real() * std::copysign(scaledSinh, halfTurns.imag()));
    return (scaledSine * wave).TimesExp(height);
}

/// Adds the error that comes of a coefficient of `part` being uncertain by `uncertainty`.
Wave WithUncertainPart(Wave sum, const Wave& part, Real uncertainty) {
    if (uncertainty > 0)
        sum.error += uncertainty * std::exp(part.exponent - sum.exponent) * part.Envelope() / sum.Envelope();
    return sum;
}

/// The basis of `equation` at x, from that of equation.Mirrored() at -x.
Basis FromMirrored(const Basis& mirrored, const Equation& equation, Wide x) {
    const Sense sense = DecayingAt(x);
    const Wide halfTurns = Real(sense) * equation.s + kI * equation.eta;
    Basis basis;
    basis.regular = mirrored.regular.Turned(halfTurns);
    basis.Travelling(sense) =
        mirrored.Travelling(Opposite(sense)).Turned(Real(sense) * (1 - 2 * equation.p) - halfTurns);
    basis.Complete();
    return basis;
}

/// The basis of `equation`, from that of equation.Reflected().
Basis FromReflected(const Basis& reflected, const Equation& equation) {
    // The travelling waves of the two orders differ in nothing but their phase.
    const Equation other = equation.Reflected();
    const Wide gap = other.s - equation.s;
    Wide halfTurns = gap / 2.0L;
    Real uncertainty = 0;
    if (equation.eta != 0.0L) {
        halfTurns += (equation.PhaseShift() - other.PhaseShift()) / kPi;
        if (gap == std::round(gap.real()))  // then the regular solutions differ at most in sign
            halfTurns = std::round(halfTurns.real());
        else
            uncertainty = kPhaseShiftError * (10 + Size(equation.eta) + Size(gap)) * std::cosh(kPi * halfTurns.imag());
    }
    Basis basis;
    for (const Sense sense : {kOutgoing, kIncoming}) {
        const Wave& travelling = reflected.Travelling(sense);
        const Wave regular = reflected.regular.Turned(-Real(sense) * halfTurns);
        basis.Travelling(sense) = travelling.Turned(Real(sense) * halfTurns);
        basis.regular.Improve(WithUncertainPart(TimesSinPi(travelling, halfTurns) + regular, travelling, uncertainty));
        basis.irregular.Improve(WithUncertainPart(TimesSinPi(travelling, 0.5L - halfTurns) - Real(sense) * kI * regular,
                                                  travelling, uncertainty));
    }
    basis.Complete();
    return basis;
}

}  // namespace

Wide Equation::PhaseShift() const {
    if (eta == 0.0L) return 0;
    return (cxLogGammaLong(s + p + kI * eta) - cxLogGammaLong(s + p - kI * eta)) / (2.0L * kI);
}

Real Equation::Rate(Wide x) const {
    const double atTurningPoint = std::cbrt(double(Size(x)));
    return 1 + std::sqrt(Size(x * (x - 2.0L * eta) - Barrier())) + atTurningPoint * atTurningPoint;
}

Wave Wave::TimesExp(Wide power) const {
    const bool direct = std::abs(power.real()) < kLargestDirectPower;
    Wave result = std::exp(direct ? power : Wide(0, power.imag())) * *this;
    if (!direct) result.AddToExponent(power.real());
    result.error += kRounding * Size(power);
    return result;
}

Wave Wave::Turned(Wide halfTurns) const {
    return (UnitTurn(halfTurns.real()) * *this).TimesExp(-kPi * halfTurns.imag());
}

void Wave::AddToExponent(Real addition) {
    const Real sum = exponent + addition;
    error += std::abs(sum - exponent - addition) + std::abs(sum - addition - exponent);
    exponent = sum;
}

Real Wave::Rescale() {
    const Real envelope = Envelope();
    if (!std::isfinite(envelope)) error = kUnknown;
    if (!(envelope > kLargestMantissa || (envelope > 0 && envelope < 1 / kLargestMantissa))) return 1;
    const Real shift = std::round(std::log(envelope));
    const Real factor = std::exp(-shift);
    value *= factor;
    slope *= factor;
    AddToExponent(shift);
    return factor;
}

void Wave::Improve(const Wave& other) {
    if (other.error < error || !WasFound()) *this = other;
}

Wave operator*(Wide factor, Wave wave) {
    wave.value *= factor;
    wave.slope *= factor;
    wave.Rescale();
    return wave;
}

Wave operator+(const Wave& a, const Wave& b) {
    if (!a.WasFound() || !b.WasFound()) return {};
    if (a.Envelope() == 0) return b;
    if (b.Envelope() == 0) return a;
    const Real exponent = std::max(a.exponent, b.exponent);
    const Real weightA = std::exp(a.exponent - exponent);
    const Real weightB = std::exp(b.exponent - exponent);
    Wave sum{weightA * a.value + weightB * b.value, weightA * a.slope + weightB * b.slope, a.rate, exponent};
    sum.error = (weightA * a.Envelope() * (a.error + kRounding) + weightB * b.Envelope() * (b.error + kRounding)) /
                sum.Envelope();
    // Once a term is all error, so is its size, and a small weight proves nothing.
    if (!(a.error < 1 && b.error < 1 && sum.error < 1)) return {};
    return sum;
}

Wave operator-(const Wave& a, const Wave& b) {
    return a + -1.0L * b;
}

void Basis::Complete() {
    regular.Improve(-0.5L * kI * (outgoing - incoming));
    outgoing.Improve(incoming + 2.0L * kI * regular);
    incoming.Improve(outgoing - 2.0L * kI * regular);
    irregular.Improve(outgoing - kI * regular);
    irregular.Improve(incoming + kI * regular);
    irregular.Improve(0.5L * (outgoing + incoming));
}

Basis BySymmetry(const Equation& equation, Wide x, bool mirror,
                 const std::function<Basis(const Equation&, Wide)>& solve) {
    if (!equation.HasNegativeOrder())
        return mirror ? FromMirrored(solve(equation.Mirrored(), -x), equation, x) : solve(equation, x);
    if (!mirror) return FromReflected(solve(equation.Reflected(), x), equation);

    // What cancels when one symmetry is applied first survives when the other is.
    const Basis reduced = solve(equation.Reflected().Mirrored(), -x);
    Basis basis = FromReflected(FromMirrored(reduced, equation.Reflected(), x), equation);
    const Basis other = FromMirrored(FromReflected(reduced, equation.Mirrored()), equation, x);
    for (const auto member : {&Basis::regular, &Basis::irregular, &Basis::outgoing, &Basis::incoming})
        (basis.*member).Improve(other.*member);
    basis.Complete();
    return basis;
}

}  // namespace waves
