#pragma once

// What the Coulomb and Bessel routines compute with: solutions of one differential equation, held in extended precision
// and range, each with an estimate of its own error. Private to this folder.

#include <complex>
#include <functional>
#include <limits>
#include <numbers>

namespace waves {

using Real = long double;
using Wide = std::complex<Real>;

constexpr Real kPi = std::numbers::pi_v<Real>;
constexpr Wide kI(0, 1);
constexpr Real kUnknown = std::numeric_limits<Real>::infinity();

/// The error charged for one operation.
constexpr Real kRounding = 2 * std::numeric_limits<Real>::epsilon();
/// With an error below this no further method is tried.
constexpr Real kGoodError = 1e-14L;
/// With an error above this a result is refused.
constexpr Real kLargestError = 1e-11L;

/// Within a factor of 1.5 of the modulus, and much cheaper.
inline Real Size(Wide z) {
    return std::abs(z.real()) + std::abs(z.imag());
}

/// The Coulomb equation for w = u / x^p:  x^2 w'' + 2 p x w' + (x^2 - 2 eta x - s (s - 1 + 2 p)) w = 0.
/// With eta = 0 it is the equation of the spherical (p = 1) and of the cylindrical (p = 1/2) Bessel functions.
struct Equation {
    Wide s;  ///< The regular solution starts as x^s; the order of a Bessel function.
    Wide eta;
    Real p = 0;

    static Equation Cylindrical(Wide order) { return {order, 0, 0.5L}; }

    Wide Lambda() const { return s + (p - 1); }
    Wide Barrier() const { return s * (s + (2 * p - 1)); }
    Equation Raised(long orders) const { return {s + Real(orders), eta, p}; }
    /// The same equation, written with -lambda - 1 for lambda.
    Equation Reflected() const { return {(1 - 2 * p) - s, eta, p}; }
    /// The equation in -x.
    Equation Mirrored() const { return {s, -eta, p}; }
    bool HasNegativeOrder() const { return s.real() < 0.5L - p; }

    Wide PhaseShift() const;
    /// The usual size of x w' / w.
    Real Rate(Wide x) const;
};

/// A solution at one point; value and slope are to be multiplied by exp(exponent). By default one that was not found.
struct Wave {
    Wide value;
    Wide slope;     ///< x w'
    Real rate = 1;  ///< The usual size of slope / value.
    Real exponent = 0;
    Real error = kUnknown;  ///< Relative to the envelope, so that it stays small at a zero.

    Real Envelope() const { return Size(value) + Size(slope) / rate; }
    bool IsGood() const { return error <= kGoodError; }
    bool IsUsable() const { return error <= kLargestError; }
    bool WasFound() const { return error < kUnknown; }

    Wave TimesExp(Wide power) const;
    /// Times exp(i pi halfTurns), exactly so for multiples of 1/2.
    Wave Turned(Wide halfTurns) const;
    /// Charges only what the sum rounds off, so that a factor such as exp(-x) is exact however large x is.
    void AddToExponent(Real addition);
    /// Moves a size that nears the limits of Real into the exponent; returns the factor applied.
    Real Rescale();
    /// Becomes `other` if that has the smaller error.
    void Improve(const Wave& other);
};

Wave operator*(Wide factor, Wave wave);
/// The error of a sum shows what cancelled in it.
Wave operator+(const Wave& a, const Wave& b);
Wave operator-(const Wave& a, const Wave& b);

/// The sign in H = G +- i F.
enum Sense : int { kIncoming = -1, kOutgoing = 1 };

inline Sense Opposite(Sense sense) {
    return Sense(-sense);
}
/// The sense of the wave that dies away on x's side of the real axis.
inline Sense DecayingAt(Wide x) {
    return x.imag() < 0 ? kIncoming : kOutgoing;
}

/// Any two of these give the others, but not always without cancellation.
struct Basis {
    Wave regular;    ///< F
    Wave irregular;  ///< G
    Wave outgoing;   ///< G + i F
    Wave incoming;   ///< G - i F

    Wave& Travelling(Sense sense) { return sense == kOutgoing ? outgoing : incoming; }
    const Wave& Travelling(Sense sense) const { return sense == kOutgoing ? outgoing : incoming; }
    bool IsGood() const { return regular.IsGood() && outgoing.IsGood() && incoming.IsGood(); }
    bool IsUsable() const { return regular.IsUsable() && outgoing.IsUsable() && incoming.IsUsable(); }

    /// Forms each member from the others where that gives it a smaller error.
    void Complete();
};

/// The basis at x from what `solve` gives for Re lambda >= -1/2, and at -x if `mirror` is set. The cut belongs to the
/// upper half plane.
Basis BySymmetry(const Equation& equation, Wide x, bool mirror,
                 const std::function<Basis(const Equation&, Wide)>& solve);

/// Turns an imaginary part of -0 into 0, so that logarithms and roots take the upper side of their cut.
inline Wide AboveCut(Wide z) {
    return z.imag() == 0 ? z.real() : z;
}

}  // namespace waves
