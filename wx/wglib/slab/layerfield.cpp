/*
 * Finds a field at points inside one homogeneous layer, and integrates the product of two such
 * fields, from the values and slopes at the ends. CarryField follows a field from one end, which
 * At uses below one decay length; in thicker evanescent layers DecayingWaves takes both ends, so
 * that nothing grows along the way. layerOverlap chooses among four formulas by the phases of the
 * two fields, as they lose digits or fail outside their own ranges.
 */
#include "wx/wglib/slab/layerfield.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

/// An evanescent field as one wave that decays upwards from the bottom and one that decays downwards from the top.
struct DecayingWaves {
    // With f = B exp(-rate x) + T exp(-rate (t - x)), slope/rate at the bottom is T exp(-rate t) -
    // B, so the value minus it leaves 2B; the top gives 2T likewise. Needs kappaSquared below
    // zero.
    explicit DecayingWaves(const LayerField& field)
        : rate(std::sqrt(-field.kappaSquared)),
          fromBottom((field.bottom.value - field.bottom.slope / rate) / 2),
          fromTop((field.top.value + field.top.slope / rate) / 2) {}

    double rate;  // 1/um
    double fromBottom;
    double fromTop;
};

/// The integral of cos(z x) from 0 to h.
double IntegralOfCosine(double z, double h) {
    return z == 0 ? h : std::sin(z * h) / z;
}

/// Green's identity; it loses its digits as the wavenumbers approach each other.
double OverlapByEnds(const LayerField& a, const LayerField& b) {
    const auto wronskian = [](FieldAndSlope f, FieldAndSlope g) { return f.value * g.slope - f.slope * g.value; };
    return (wronskian(a.top, b.top) - wronskian(a.bottom, b.bottom)) / (a.kappaSquared - b.kappaSquared);
}

/// Gauss-Legendre with six points: exact to rounding while the phase across the layer is below 1.
double OverlapByQuadrature(const LayerField& a, const LayerField& b) {
    constexpr std::array kNodes{0.2386191860831969, 0.6612093864662645, 0.9324695142031521};
    constexpr std::array kWeights{0.4679139345726910, 0.3607615730481386, 0.1713244923791704};
    const double half = a.thickness / 2;
    const auto product = [&](double x) { return a.At(x).value * b.At(x).value; };

    double sum = 0;
    for (std::size_t i = 0; i < kNodes.size(); ++i)
        sum += kWeights[i] * (product(half * (1 - kNodes[i])) + product(half * (1 + kNodes[i])));
    return sum * half;
}

/// About the middle of the layer each field is a cosine plus a sine, and only like parts overlap.
double OverlapOfOscillating(const LayerField& a, const LayerField& b) {
    const double half = a.thickness / 2, qa = std::sqrt(a.kappaSquared), qb = std::sqrt(b.kappaSquared);
    const FieldAndSlope f = a.At(half), g = b.At(half);
    const double slow = IntegralOfCosine(qa - qb, half), fast = IntegralOfCosine(qa + qb, half);
    // The slope over q is the weight of the sine. Cosine times cosine gives slow + fast, sine
    // times sine slow - fast, and the mixed products are odd and cancel.
    return f.value * g.value * (slow + fast) + f.slope * g.slope / (qa * qb) * (slow - fast);
}

double OverlapOfEvanescent(const LayerField& a, const LayerField& b) {
    const DecayingWaves f(a), g(b);
    const double t = a.thickness, sum = f.rate + g.rate, difference = f.rate - g.rate;
    const double sameEnd = -std::expm1(-sum * t) / sum;
    // For waves from opposite ends the mean decay exp(-sum t / 2) is taken out. The sinh that is
    // left has a small argument, since layerOverlap sends clearly different rates elsewhere.
    const double across = difference == 0 ? t : 2 * std::sinh(difference * t / 2) / difference;
    return (f.fromBottom * g.fromBottom + f.fromTop * g.fromTop) * sameEnd +
           (f.fromBottom * g.fromTop + f.fromTop * g.fromBottom) * std::exp(-sum * t / 2) * across;
}

}  // namespace

FieldAndSlope CarryField(FieldAndSlope start, double kappaSquared, double distance) {
    const double kappa = std::sqrt(std::abs(kappaSquared)), x = kappa * distance;
    const double even = kappaSquared > 0 ? std::cos(x) : std::cosh(x);
    const double odd = kappa == 0 ? distance : (kappaSquared > 0 ? std::sin(x) : std::sinh(x)) / kappa;
    return {even * start.value + odd * start.slope, even * start.slope - kappaSquared * odd * start.value};
}

FieldAndSlope LayerField::At(double distance) const {
    // With kappaSquared = -4, a thickness of 0.4 gives -0.64 and the bottom suffices; a thickness
    // of 3 gives -36, and carrying would magnify rounding by cosh(6), about 200.
    if (kappaSquared * thickness * thickness > -1) return CarryField(bottom, kappaSquared, distance);

    const DecayingWaves waves(*this);
    const double falling = waves.fromBottom * std::exp(-waves.rate * distance);
    const double rising = waves.fromTop * std::exp(-waves.rate * (thickness - distance));
    return {falling + rising, waves.rate * (rising - falling)};
}

LayerField LayerField::Between(double from, double to) const {
    return {to - from, kappaSquared, from <= 0 ? bottom : At(from), to >= thickness ? top : At(to)};
}

LayerField LayerField::Derivative() const {
    return {
        thickness, kappaSquared, {bottom.slope, -kappaSquared * bottom.value}, {top.slope, -kappaSquared * top.value}};
}

double layerOverlap(const LayerField& a, const LayerField& b) {
    constexpr double kDistinctPhases = 0.1, kSmallPhase = 0.5;  // of (kappa t)^2
    const double tt = a.thickness * a.thickness;
    if (std::abs(a.kappaSquared - b.kappaSquared) * tt > kDistinctPhases) return OverlapByEnds(a, b);
    // From here on the two (kappa t)^2 differ by at most 0.1. If a is below 0.5 in size, b is
    // below 0.6, within reach of the quadrature; otherwise b is at least 0.4 with the sign of a,
    // so one test of the sign serves both square roots.
    if (std::abs(a.kappaSquared) * tt < kSmallPhase) return OverlapByQuadrature(a, b);
    return a.kappaSquared > 0 ? OverlapOfOscillating(a, b) : OverlapOfEvanescent(a, b);
}
