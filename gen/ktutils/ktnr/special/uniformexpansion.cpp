// Bessel functions of large order nu at x = nu z, in terms of Airy functions: sections 10.20 and 10.41 of the NIST
// Digital Library of Mathematical Functions. Everything is written as an analytic function of z in the right half
// plane, so one set of formulas serves both sides of the turning point z = 1.

#include "ktnr/special/uniformexpansion.h"

#include <algorithm>
#include <cmath>

#include "ktnr/special/airy.h"
#include "ktnr/special/besselforms.h"
#include "ktnr/special/coulombwaves.h"

namespace waves {
namespace {

constexpr Real kSmallestOrder = 30;
// The cost of Solve grows with the real part of the order, and with the square of its imaginary part.
constexpr Real kLargeRealPart = 2000;
constexpr Real kLargeImaginaryPart = 50;
constexpr Real kNegligibleTerm = 1e-17L;

// The terms of the coefficients have poles at the turning point that cancel in their sums. Near it, the sums are
// interpolated from a circle around it.
constexpr Real kNearTurningPoint = 0.3L;
constexpr Real kCircleRadius = 0.5L;
constexpr int kCirclePoints = 48;

/// Below this size of 1 - z^2, a series takes the place of a logarithm that would cancel.
constexpr Real kSmallSquare = 0.25L;
constexpr int kSmallSquareTerms = 32;

using Coefficients = std::array<Real, kExpansionTerms + 1>;

/// The coefficients of the asymptotic series of Ai (u) and Ai' (v).
constexpr struct AiryCoefficients {
    constexpr AiryCoefficients() {
        for (int k = 1; k <= kExpansionTerms; ++k) {
            u[k] = u[k - 1] * (6 * k - 5) * (6 * k - 3) * (6 * k - 1) / (216 * k * (2 * k - 1));
            v[k] = -u[k] * (6 * k + 1) / (6 * k - 1);
        }
    }
    Coefficients u{1}, v{1};
} kAiry;

/// [k][j] is the coefficient of t^(k + 2 j) in the k-th Debye polynomial.
constexpr struct DebyeCoefficients {
    constexpr DebyeCoefficients() {
        u[0][0] = v[0][0] = 1;
        for (int k = 0; k < kExpansionTerms; ++k) {
            for (int j = 0; j <= k; ++j) {
                const Real power = k + 2 * j;
                u[k + 1][j] += (power / 2 + 1 / (8 * (power + 1))) * u[k][j];
                u[k + 1][j + 1] -= (power / 2 + 5 / (8 * (power + 3))) * u[k][j];
                v[k + 1][j] -= (power + 0.5L) * u[k][j];
                v[k + 1][j + 1] += (power + 0.5L) * u[k][j];
            }
            for (int j = 0; j <= k + 1; ++j) v[k + 1][j] += u[k + 1][j];
        }
    }
    std::array<Coefficients, kExpansionTerms + 1> u{}, v{};
} kDebye;

/// The variables of the expansions at z = 1 + offset.
struct Point {
    Point(Wide z, Wide offset) {
        const Wide square = -offset * (1.0L + z);
        root = std::sqrt(square);
        Wide xiOverCube = 0;
        if (Size(square) < kSmallSquare)
            for (int k = kSmallSquareTerms; k >= 0; --k) xiOverCube = xiOverCube * square + 1.0L / (2 * k + 3);
        else
            xiOverCube = (std::log((1.0L + root) / z) - root) / (root * square);
        xi = xiOverCube * root * square;
        stretch = std::pow(1.5L * xiOverCube, 1.0L / 3);
        zeta = square * stretch * stretch;
    }

    Wide root;  ///< sqrt(1 - z^2)
    Wide xi;    ///< 2/3 zeta^(3/2)
    Wide zeta;
    Wide stretch;  ///< sqrt(zeta) / root
};

/// The factors of Ai and Ai' in a function (a, b) and in its derivative (c, d).
struct Sums {
    Wide a, b, c, d;
    Real error = 0;
};

Sums expansionSums(const Point& point, Wide order) {
    const DebyePolynomials debye = debyePolynomials(1.0L / point.root);
    const Wide inverseXi = 1.0L / point.xi;
    const Wide inverseOrder = 1.0L / order;
    const auto product = [&](const Coefficients& airy, const auto& polynomials, int n) {
        Wide sum = 0;
        for (int j = n; j >= 0; --j) sum = sum * inverseXi + airy[j] * polynomials[n - j];
        return sum;
    };

    Sums sums{1, 0, 0, 1, kUnknown};
    Wide power = 1;
    for (int n = 1; n < kExpansionTerms && sums.error > kNegligibleTerm; n += 2) {
        power *= inverseOrder;
        const Wide b = power * product(kAiry.u, debye.u, n);
        const Wide c = power * product(kAiry.v, debye.v, n);
        power *= inverseOrder;
        const Wide a = power * product(kAiry.v, debye.u, n + 1);
        const Wide d = power * product(kAiry.u, debye.v, n + 1);
        const Real size = Size(a) + Size(b) + Size(c) + Size(d);
        if (!(size < sums.error)) break;
        sums = {sums.a + a, sums.b + b, sums.c + c, sums.d + d, size};
    }
    const Wide rootZeta = point.root * point.stretch;
    sums.b *= -order / rootZeta;
    sums.c *= -order * rootZeta;
    return sums;
}

/// By the barycentric formula for points on a circle.
Sums InterpolatedSums(Wide offset, Wide order) {
    Sums total;
    Wide weights = 0;
    for (int k = 0; k < kCirclePoints; ++k) {
        const Wide node = std::polar(kCircleRadius, 2 * kPi * k / kCirclePoints);
        const Sums sums = expansionSums(Point(1.0L + node, node), order);
        const Wide weight = node / (node - offset);
        total = {total.a + weight * sums.a, total.b + weight * sums.b, total.c + weight * sums.c,
                 total.d + weight * sums.d, std::max(total.error, sums.error)};
        weights += weight;
    }
    return {total.a / weights, total.b / weights, total.c / weights, total.d / weights, total.error};
}

/// For Re order >= 0 and Re(x / order) >= 0.
Basis UniformBasis(Wide order, Wide x, Wide excess) {
    const Wide offset = excess / order;
    const Point point(x / order, offset);
    const Sums sums =
        std::abs(offset) < kNearTurningPoint ? InterpolatedSums(offset, order) : expansionSums(point, order);
    const Wide third = std::pow(order, 1.0L / 3);
    const Wide amplitude = std::sqrt(2.0L * point.stretch);
    const Real rate = Equation::Cylindrical(order).Rate(x);
    const auto expand = [&](const Wave& airy) {
        const Wave bessel{amplitude / third * (airy.value * sums.a + airy.slope * sums.b / (order * third)),
                          -2.0L / amplitude * (airy.value * sums.c / third + airy.slope * sums.d * third), rate,
                          airy.exponent, airy.error + sums.error};
        return 1 / kCylindricalFactor * bessel;
    };

    // Bi +- i Ai = 2 exp(+-i pi / 6) Ai(w exp(+-2 pi i / 3))
    const Wide w = third * third * point.zeta;
    const Wide factor(std::numbers::sqrt3_v<Real>, 1);
    Basis basis;
    basis.regular = expand(AiryAi(w));
    basis.outgoing = factor * expand(TurnedAiryAi(w, kThirdTurn));
    basis.incoming = std::conj(factor) * expand(TurnedAiryAi(w, std::conj(kThirdTurn)));
    basis.Complete();
    return basis;
}

}  // namespace

DebyePolynomials debyePolynomials(Wide t) {
    DebyePolynomials values;
    const Wide square = t * t;
    Wide power = 1;
    for (int k = 0; k <= kExpansionTerms; ++k, power *= t) {
        Wide u = 0;
        Wide v = 0;
        for (int j = k; j >= 0; --j) {
            u = u * square + kDebye.u[k][j];
            v = v * square + kDebye.v[k][j];
        }
        values.u[k] = power * u;
        values.v[k] = power * v;
    }
    return values;
}

Basis SolveLargeOrder(Wide order, Wide x) {
    return SolveLargeOrder(order, x, x - order);
}

Basis SolveLargeOrder(Wide order, Wide x, Wide excess) {
    const Equation equation = Equation::Cylindrical(order);
    if (!(std::abs(order) >= kSmallestOrder && std::isfinite(Size(order) + Size(x)))) return Solve(equation, x);
    const bool onCut = x.imag() == 0 && x.real() < 0;
    const bool mirror = onCut || (x * std::conj(equation.HasNegativeOrder() ? -order : order)).real() < 0;
    const Basis basis = BySymmetry(equation, x, mirror, [&](const Equation& reduced, Wide at) {
        return UniformBasis(reduced.s, at, reduced.s == order && at == x ? excess : at - reduced.s);
    });
    if (basis.IsUsable()) return basis;
    const Basis solved = Solve(equation, x);
    return solved.IsUsable() ? solved : basis;
}

bool IsLargeOrder(Wide order) {
    return std::abs(order.real()) > kLargeRealPart || std::abs(order.imag()) > kLargeImaginaryPart;
}

Basis SolveCylindrical(Wide order, Wide x) {
    return IsLargeOrder(order) ? SolveLargeOrder(order, x) : Solve(Equation::Cylindrical(order), x);
}

}  // namespace waves
