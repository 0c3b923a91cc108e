// Coulomb wave functions of complex argument, order and charge; formulas as in chapter 33 of the NIST Digital Library
// of Mathematical Functions.
//
// Two symmetries lead to Re x >= 0 and Re lambda >= -1/2. There the travelling waves come from their asymptotic series,
// carried in from far away when x is too small for it, and up from the lowest order. The regular solution comes from
// its power series, or from the continued fraction for F'/F and the Wronskian. No formula divides by sin(2 pi lambda),
// so orders near the integers need no case of their own.

#include "ktnr/special/coulombwaves.h"

#include <algorithm>
#include <cmath>

#include "ktnr/special/ktcxfunctions.h"
#include "ktnr/special/wavetransport.h"

namespace waves {
namespace {

constexpr int kMostTerms = 20000;
constexpr long kMostOrders = 2'000'000;
/// From here on the smallest term of the asymptotic series is below the precision.
constexpr Real kAsymptoticRadius = 24;
/// A series whose terms grow beyond this is left to the other methods.
constexpr Real kLargestTerm = 1e30L;
/// The error of the continued fraction is the inverse square of this growth of the dominant solution.
constexpr Real kSettlingGrowth = 1e12L;

/// Whether 1 + lambda +- i eta is a pole of the gamma function: a bound state, for which F and G are not defined.
bool IsBoundState(const Equation& equation) {
    const auto isPole = [](Wide z) { return z.imag() == 0 && z.real() <= 0 && z.real() == std::floor(z.real()); };
    const Wide order = equation.s + equation.p;
    return equation.eta != 0.0L && (isPole(order + kI * equation.eta) || isPole(order - kI * equation.eta));
}

Wave PowerSeries(const Equation& equation, Wide x) {
    const Wide twiceOrder = 2.0L * equation.s + (2 * equation.p - 1);
    Wave wave{1, equation.s, equation.Rate(x)};
    Wide before = 0;
    Wide term = 1;
    Real sizes = 1;
    for (int k = 1; k < kMostTerms && sizes < kLargestTerm; ++k) {
        const Wide next = x * (2.0L * equation.eta * term - x * before) / (Real(k) * (Real(k) + twiceOrder));
        before = term;
        term = next;
        wave.value += term;
        wave.slope += (equation.s + Real(k)) * term;
        sizes += Size(term) * (k + Size(equation.s) / wave.rate);
        if (k > 2 - twiceOrder.real() && k > 2 && Size(term) + Size(before) <= kRounding * Size(wave.value)) {
            wave.error = kRounding * sizes / wave.Envelope();
            return wave.TimesExp(LogNormalisation(equation)).TimesExp(equation.s * std::log(AboveCut(x)));
        }
    }
    return {};
}

Wave AsymptoticSeries(const Equation& equation, Wide x, Sense sense) {
    if (std::abs(x) < kAsymptoticRadius) return {};
    const Wide i = Real(sense) * kI;
    const Wide a = 1.0L + equation.Lambda() + i * equation.eta;
    const Wide b = -equation.Lambda() + i * equation.eta;
    const Wide inverse = 1.0L / (2.0L * i * x);
    const Wide leadingSlope = i * (x - equation.eta) - equation.p;
    const Real divergesFrom = std::min<Real>(kMostTerms, 2 * Size(x) + Size(a) + Size(b));

    Wave wave{1, leadingSlope, equation.Rate(x)};
    Wide term = 1;
    Real sizes = 1;
    for (int k = 1; k < divergesFrom && sizes < kLargestTerm; ++k) {
        term *= (a + Real(k - 1)) * (b + Real(k - 1)) * inverse / Real(k);
        wave.value += term;
        wave.slope += (leadingSlope - Real(k)) * term;
        sizes += k * Size(term);
        if (Size(term) <= kRounding * Size(wave.value)) {
            wave.error = kRounding * sizes * (1 + Size(leadingSlope) / wave.rate) / wave.Envelope();
            Wave result = (std::polar(1.0L, Real(sense) * x.real()) * wave)
                              .Turned(-Real(sense) * equation.Lambda() / 2.0L)
                              .TimesExp(i * (equation.PhaseShift() - equation.eta * std::log(2.0L * x)) -
                                        equation.p * std::log(x));
            result.AddToExponent(-Real(sense) * x.imag());
            return result;
        }
    }
    return {};
}

/// Starts far above or below x, where the wave is small, so that it grows on its way.
Wave CarriedIn(const Equation& equation, Wide x, Sense sense) {
    if (sense != DecayingAt(x) && x.real() == 0) return {};  // the origin is in the way
    const Real parameters = std::abs(equation.Lambda()) + std::abs(equation.eta);
    const Real height = std::max(Real(sense) * x.imag(), kAsymptoticRadius + parameters * (3 + parameters / 6));
    const Wide start(x.real(), Real(sense) * height);
    const Wave far = AsymptoticSeries(equation, start, sense);
    if (!far.WasFound()) return {};
    Transport transport(equation, start, far);
    return transport.MoveTo(x) ? transport.Result() : Wave{};
}

Wave TravellingAtOrder(const Equation& equation, Wide x, Sense sense) {
    Wave wave = AsymptoticSeries(equation, x, sense);
    if (!wave.IsGood()) wave.Improve(CarriedIn(equation, x, sense));
    return wave;
}

Wave TravellingFromLowestOrder(const Equation& equation, Wide x, Sense sense) {
    Wave wave = AsymptoticSeries(equation, x, sense);
    const Real orders = std::floor(equation.Lambda().real() + 0.5L);
    if (wave.IsGood() || orders > kMostOrders) return wave;

    const Equation lowest = equation.Raised(-long(orders));
    const Wave start = TravellingAtOrder(lowest, x, sense);
    if (!start.WasFound()) return wave;
    Transport transport(lowest, x, start);
    for (long k = 0; k < orders; ++k) transport.RaiseOrder();
    wave.Improve(transport.Result());
    return wave;
}

/// How many orders higher the continued fraction for F'/F may be cut off; 0 when that is too far. Counting starts
/// beyond the turning point, since before it the fraction can seem to settle on another solution.
long FractionDepth(const Equation& equation, Wide x) {
    const Real turningOrder = std::abs(x) + std::abs(equation.eta);
    const Real toTurningPoint = std::max(0.0L, std::ceil(turningOrder - equation.s.real()));
    if (toTurningPoint > kMostOrders) return 0;
    const Equation beyond = equation.Raised(long(toTurningPoint));
    Transport dominant(beyond, x, {1, -beyond.s - 1.0L, beyond.Rate(x), 0, 0});
    for (long more = 1; more < kMostTerms; ++more) {
        dominant.RaiseOrder();
        const Wave grown = dominant.Result();
        if (grown.exponent > 0 || Size(grown.value) > kSettlingGrowth) return long(toTurningPoint) + more + 1;
    }
    return 0;
}

/// A multiple of the regular solution: the continued fraction for F'/F, evaluated from its tail.
Wave UnnormalisedRegular(const Equation& equation, Wide x) {
    const long depth = FractionDepth(equation, x);
    if (depth == 0) return {};
    const Equation top = equation.Raised(depth);
    Transport transport(top, x, {1, top.s, top.Rate(x), 0, 0});
    for (long k = 0; k < depth; ++k) transport.LowerOrder();
    return transport.Result();
}

/// Scales a multiple of F so that F'H - FH' = 1.
Wave NormalisedByWronskian(Wave regular, const Wave& travelling, const Equation& equation, Wide x) {
    if (!regular.WasFound() || !travelling.WasFound()) return {};
    const Wide wronskian = regular.slope * travelling.value - regular.value * travelling.slope;
    const Real cancellation = regular.Envelope() * travelling.Envelope() * regular.rate / Size(wronskian);
    regular.error += (regular.error + travelling.error + kRounding) * cancellation;
    regular.exponent = -travelling.exponent;
    return regular.IsUsable() ? std::pow(x, 1 - 2 * equation.p) / wronskian * regular : Wave{};
}

/// For Re x >= 0 and Re lambda >= -1/2: the cheap methods first, the others only while something is still missing.
Basis SolveReduced(const Equation& equation, Wide x) {
    const Sense decaying = DecayingAt(x);
    const Sense growing = Opposite(decaying);
    const bool farOut = std::abs(x) > std::max(kAsymptoticRadius, std::abs(equation.s));
    Basis basis;
    Wave unnormalised;
    const auto isDone = [&] {
        if (!basis.regular.IsGood())
            for (const Sense sense : {decaying, growing})
                basis.regular.Improve(NormalisedByWronskian(unnormalised, basis.Travelling(sense), equation, x));
        basis.Complete();
        return basis.IsGood();
    };

    basis.Travelling(decaying) = TravellingFromLowestOrder(equation, x, decaying);
    if (farOut) {
        basis.Travelling(growing) = TravellingFromLowestOrder(equation, x, growing);
        if (isDone()) return basis;
    }
    basis.regular.Improve(PowerSeries(equation, x));
    if (!basis.regular.IsGood()) unnormalised = UnnormalisedRegular(equation, x);
    if (isDone()) return basis;

    if (!farOut) {
        basis.Travelling(growing).Improve(TravellingFromLowestOrder(equation, x, growing));
        if (isDone()) return basis;
    }
    for (const Sense sense : {decaying, growing}) {
        if (!basis.Travelling(sense).IsGood()) basis.Travelling(sense).Improve(CarriedIn(equation, x, sense));
        if (isDone()) break;
    }
    return basis;
}

}  // namespace

Wide LogNormalisation(const Equation& equation) {
    const Wide order = equation.s + equation.p;
    const Wide shift = kI * equation.eta;
    return equation.Lambda() * std::numbers::ln2_v<Real> - kPi / 2 * equation.eta +
           (cxLogGammaLong(order + shift) + cxLogGammaLong(order - shift)) / 2.0L - cxLogGammaLong(2.0L * order);
}

Basis Solve(const Equation& equation, Wide x) {
    if (!std::isfinite(Size(x) + Size(equation.s) + Size(equation.eta)) || IsBoundState(equation)) return {};
    Basis basis = BySymmetry(equation, x, x.real() < 0, SolveReduced);
    if (!basis.regular.IsGood() && equation.HasNegativeOrder() && equation.eta != 0.0L) {
        basis.regular.Improve(PowerSeries(equation, x));
        basis.Complete();
    }
    return basis;
}

Wave SolveRegular(const Equation& equation, Wide x) {
    Wave wave;
    if (!equation.HasNegativeOrder() && !IsBoundState(equation)) wave = PowerSeries(equation, x);
    if (!wave.IsGood()) wave.Improve(Solve(equation, x).regular);
    return wave;
}

}  // namespace waves
