/*
 * Computes Coulomb or Bessel functions for a run of orders one apart. WCLBES checks the request
 * and sets up a Run, which solves one order directly and carries the wave on to its neighbours by
 * recurrence, solving afresh where the error has grown too large. The regular functions come
 * first, downwards, then the irregular ones upwards, and both passes share the bases solved on the
 * way. Each order is rounded with a result of its own, from which Outcome draws one code.
 */
#include "ktnr/special/wclbes.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <vector>

#include "common/errors/kterror.h"
#include "common/numbers/ktnumeric.h"
#include "common/process/ktprocess.h"
#include "ktnr/special/besselforms.h"
#include "ktnr/special/coulombwaves.h"
#include "ktnr/special/uniformexpansion.h"
#include "ktnr/special/wavetransport.h"

using namespace waves;

namespace {

/// One call of the solver: which functions it asks for, and how they are made of the waves.
class Run {
public:
    // The last digit of |mode| picks the functions, its tens the travelling wave, and a negative
    // sign the scaling: -23 asks for scaled values of the regular function with its derivative.
    // Modified Bessel functions take their sense from the rotation, so tens change nothing for
    // them.
    Run(Complex x, Complex eta, Complex firstOrder, int moreOrders, WaveKind kind, int mode)
        : x_(x),
          rotation_(x_),
          argument_(kind == kModifiedBessel ? rotation_.argument : x_),
          first_(FirstEquation(eta, firstOrder, kind)),
          last_(moreOrders),
          kind_(kind),
          functions_(std::abs(mode) % kOutgoingWave),
          scale_(mode < 0 ? double(argument_.imag()) : 0) {
        if (kind == kModifiedBessel)
            sense_ = rotation_.sense;
        else if (std::abs(mode) >= kOutgoingWave)
            sense_ = std::abs(mode) >= kIncomingWave ? kIncoming : kOutgoing;
    }

    bool WantsIrregular() const { return functions_ <= kBothValues; }
    bool WantsDerivatives() const { return functions_ % 2 == 1; }

    Complex PhaseShift(int k) const { return Complex(first_.Raised(k).PhaseShift()); }

    /// From the highest order down, the direction in which the recurrence is stable for them.
    std::vector<Rounded> Regular() {
        std::vector<Rounded> results(last_ + 1);
        std::optional<Transport> transport;
        for (int k = last_; k >= 0; --k) {
            if (x_ == 0.0L) {
                results[k] = RegularAtOrigin(first_.Raised(k));
                continue;
            }
            // The transport still stands at order k + 1. In the first round there is none, and a
            // default Wave has to count as too inaccurate, so that the order gets solved.
            if (transport) transport->LowerOrder();
            Wave wave = transport ? transport->Result() : Wave{};
            if (wave.error > kRestartError) {
                const Equation equation = first_.Raised(k);
                wave = WantsIrregular() || HasLargeOrder(equation) ? BasisAt(k).regular
                                                                   : SolveRegular(equation, argument_);
                transport.emplace(equation, argument_, wave);
            }
            results[k] = Round(RegularFunction(wave, k), x_, std::abs(scale_), WantsDerivatives());
        }
        return results;
    }

    /// From the lowest order up.
    std::vector<Rounded> Irregular() {
        // A travelling wave grows on one side of the real axis only, hence the sign. At x = 3 +
        // 2i, scaling multiplies G by exp(-2), but G + iF, which is small there, by exp(2).
        const double exponent = sense_ ? -int(*sense_) * scale_ : std::abs(scale_);
        std::vector<Rounded> results(last_ + 1);
        std::optional<Transport> transport;
        for (int k = 0; k <= last_; ++k) {
            if (transport) transport->RaiseOrder();
            Wave wave = transport ? transport->Result() : Wave{};
            if (wave.error > kRestartError) {
                const Basis& basis = BasisAt(k);
                wave = sense_ ? basis.Travelling(*sense_) : basis.irregular;
                transport.emplace(first_.Raised(k), argument_, wave);
            }
            results[k] = Round(IrregularFunction(wave, k), x_, exponent, WantsDerivatives());
        }
        return results;
    }

private:
    /// When the recurrence has come to this error, the order is solved afresh.
    static constexpr Real kRestartError = kLargestError / 10;

    // The first entry, s, is the power of x with which the regular function starts at the origin:
    // 1 for F with lambda = 0, but 0 for j of order 0.
    static Equation FirstEquation(Wide eta, Wide order, WaveKind kind) {
        if (kind == kCoulombWaves) return {order + 1.0L, eta, 0};
        return kind == kSphericalBessel ? Equation{order, 0, 1} : Equation::Cylindrical(order);
    }

    bool HasLargeOrder(const Equation& equation) const {
        return kind_ >= kCylindricalBessel && IsLargeOrder(equation.s);
    }

    const Basis& BasisAt(int k) {
        const Equation equation = first_.Raised(k);
        // A new order gets an empty entry, which is filled at once; one met before is not solved
        // again. std::map never moves its entries, so references handed out earlier stay good.
        const auto [entry, isNew] = bases_.try_emplace(k);
        if (isNew)
            entry->second =
                HasLargeOrder(equation) ? SolveLargeOrder(equation.s, argument_) : Solve(equation, argument_);
        return entry->second;
    }

    Real Factor() const { return kind_ >= kCylindricalBessel ? kCylindricalFactor : 1; }

    Wave RegularFunction(const Wave& wave, int k) const {
        return kind_ == kModifiedBessel ? rotation_.BesselI(wave, first_.Raised(k).s) : Factor() * wave;
    }

    Wave IrregularFunction(const Wave& wave, int k) const {
        if (kind_ == kCoulombWaves) return wave;
        if (kind_ == kModifiedBessel) return rotation_.BesselK(wave, first_.Raised(k).s);
        // With F = j and G = -y, the outgoing wave gives -i (G + iF) = j + iy, the Hankel function
        // of the first kind. Without a sense, -G is y itself.
        return -Factor() * (sense_ ? Real(*sense_) * kI : 1) * wave;
    }

    /// The limit of C x^s (1 + eta x / (lambda + 1)), where it has one.
    Rounded RegularAtOrigin(Equation equation) const {
        Real sign = 1;
        const Wide order = equation.s;
        // For a negative whole order the function equals that of the opposite order but for a
        // sign, as in J(-1) = -J(1). Unreflected, it would be reported as out of range below.
        if (kind_ >= kCylindricalBessel && order.real() < 0 && order == std::round(order.real())) {
            equation = equation.Reflected();
            if (kind_ == kCylindricalBessel) sign = -1;  // matters for the order -1 alone
        }
        const Wide factor = sign * Factor() * std::exp(LogNormalisation(equation));
        if (equation.s == 0.0L && equation.eta == 0.0L) return {1, 0};
        if (equation.s == 1.0L) return {0, WantsDerivatives() ? Complex(factor) : 0};
        // The slope goes as x^(s - 1), so s = 0.5 passes when only values are wanted and is out of
        // range with derivatives.
        if (equation.s.real() > (WantsDerivatives() ? 1 : 0)) return {};
        return {0, 0, 0, kWavesOutOfRange};
    }

    // The order of these members matters: rotation_ is made from x_, argument_ from rotation_, and
    // scale_ from argument_.
    const Wide x_;
    const Rotation rotation_;
    const Wide argument_;  ///< Of the waves.
    const Equation first_;
    const int last_;
    const WaveKind kind_;
    const int functions_;
    const double scale_;
    std::optional<Sense> sense_;  ///< Of the travelling wave that takes the place of G.
    std::map<int, Basis> bases_;  ///< Of the orders that were solved afresh.
};

bool IsValidRequest(Complex x, Complex eta, Complex order, int kind, int mode) {
    // The remainder keeps the sign of the mode, hence std::abs. Modes 5 and 30 fail by their last
    // digit, 31 by its tens. One infinity or NaN spoils the sum of sizes, and the irregular
    // functions need an x away from 0, where they diverge.
    const int functions = std::abs(mode % kOutgoingWave);
    return kind >= kCoulombWaves && kind <= kModifiedBessel && functions >= kBothWithDerivatives &&
           functions <= kRegularValue && std::abs(mode / kOutgoingWave) <= kIncomingWave / kOutgoingWave &&
           std::isfinite(Size(x) + Size(order) + (kind == kCoulombWaves ? Size(eta) : 0)) &&
           (functions > kBothValues || std::abs(x) >= kSmallestResult);
}

/// The result code of a run, which its first failing order decides.
int Outcome(const std::vector<Rounded>& regular, const std::vector<Rounded>& irregular) {
    for (std::size_t k = 0; k < regular.size(); ++k) {
        const WaveResult result = regular[k].result != kWavesComputed ? regular[k].result : irregular[k].result;
        // With five orders of which the one at k = 3 is the first to fail, this gives 2.
        if (result == kWavesOutOfRange && k > 0) return int(regular.size() - k);
        if (result != kWavesComputed) return result;
    }
    return kWavesComputed;
}

}  // namespace

int WCLBES(const Complex& x, const Complex& eta, const Complex& lambdaMin, int NL, Complex* FC, Complex* GC,
           Complex* FCP, Complex* GCP, Complex* SIG, int KFN, int MODE1, int& IFAIL, int IPR) {
    IFAIL = kWavesBadArgument;
    if (NL >= 0 && IsValidRequest(x, eta, lambdaMin, KFN, MODE1)) {
        const FPFlagsKeeper keepFlags;
        Run run(x, eta, lambdaMin, NL, WaveKind(KFN), MODE1);
        const std::vector<Rounded> regular = run.Regular();
        const std::vector<Rounded> irregular = run.WantsIrregular() ? run.Irregular() : std::vector<Rounded>(NL + 1);
        // All five arrays are written whatever the mode, so each needs its NL + 2 places. A
        // refused request leaves them untouched.
        for (int position = 0; position <= NL + 1; ++position) {
            const int k = std::min(position, NL);
            FC[position] = regular[k].value;
            FCP[position] = regular[k].derivative;
            GC[position] = irregular[k].value;
            GCP[position] = irregular[k].derivative;
            SIG[position] = run.PhaseShift(k);
        }
        IFAIL = Outcome(regular, irregular);
    }
    if (IPR != 0 && IFAIL != kWavesComputed)
        lprintf("WCLBES: result %d at x = (%g,%g), first order (%g,%g)\n", IFAIL, x.real(), x.imag(), lambdaMin.real(),
                lambdaMin.imag());
    return 0;
}
