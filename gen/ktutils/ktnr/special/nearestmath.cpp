/*
 * Computes elementary functions in long double first, and again with 113 bits only where the
 * rounding to double is still open. Nearest makes that choice, and the functions for complex
 * numbers build on the real ones or on Nearest itself. SteadyDigits stands apart: it cuts a given
 * number down to its leading bits.
 */
#include "ktnr/special/nearestmath.h"

#include <cmath>

// The C library's functions with 113 bits, which clang does not find in its headers.
using Exact = __float128;
extern "C" Exact expf128(Exact) noexcept, logf128(Exact) noexcept, log10f128(Exact) noexcept, log1pf128(Exact) noexcept,
    powf128(Exact, Exact) noexcept, sinf128(Exact) noexcept, cosf128(Exact) noexcept, tanf128(Exact) noexcept,
    asinf128(Exact) noexcept, acosf128(Exact) noexcept, atanf128(Exact) noexcept, atan2f128(Exact, Exact) noexcept,
    sinhf128(Exact) noexcept, coshf128(Exact) noexcept, tanhf128(Exact) noexcept;

namespace {

/// `quick` has 64 bits, of which the last few are uncertain. Where that leaves two numbers to choose from, `exact`
/// decides.
double Nearest(auto quick, auto exact, auto... x) {
    constexpr long double kUncertainty = 0x1p-60L;
    const long double result = quick(x...);
    // The true result is taken to lie between these two, so equal doubles settle it. Their gap is
    // 2^-59 of the result, while doubles lie 2^-53 to 2^-52 of it apart, so about one result in a
    // hundred needs `exact`. NaN differs from itself and goes there too.
    const auto low = static_cast<double>(result * (1 - kUncertainty));
    const auto high = static_cast<double>(result * (1 + kUncertainty));
    return low == high ? low : static_cast<double>(exact(x...));
}

}  // namespace

double NearestExp(double x) {
    return Nearest(expl, expf128, x);
}
double NearestLog(double x) {
    return Nearest(logl, logf128, x);
}
double NearestLog10(double x) {
    return Nearest(log10l, log10f128, x);
}
double NearestLog1p(double x) {
    return Nearest(log1pl, log1pf128, x);
}
double NearestPow(double x, double exponent) {
    // A single multiplication is already rounded to the nearest double.
    return exponent == 2 ? x * x : Nearest(powl, powf128, x, exponent);
}

double NearestSin(double x) {
    return Nearest(sinl, sinf128, x);
}
double NearestCos(double x) {
    return Nearest(cosl, cosf128, x);
}
double NearestTan(double x) {
    return Nearest(tanl, tanf128, x);
}
double NearestAsin(double x) {
    return Nearest(asinl, asinf128, x);
}
double NearestAcos(double x) {
    return Nearest(acosl, acosf128, x);
}
double NearestAtan(double x) {
    return Nearest(atanl, atanf128, x);
}

double NearestSinh(double x) {
    return Nearest(sinhl, sinhf128, x);
}
double NearestCosh(double x) {
    return Nearest(coshl, coshf128, x);
}
double NearestTanh(double x) {
    return Nearest(tanhl, tanhf128, x);
}

std::complex<double> NearestPolar(double magnitude, double phase) {
    return {magnitude * NearestCos(phase), magnitude * NearestSin(phase)};
}

double NearestArg(std::complex<double> z) {
    return Nearest(atan2l, atan2f128, z.imag(), z.real());
}

double SteadyDigits(double x, int bits) {
    int exponent = 0;
    const double fraction = std::frexp(x, &exponent);
    // With 3 bits, 11 = 0.6875 * 2^4 becomes 5.5, is rounded to 6 and returns as 6 * 2^1 = 12.
    return std::ldexp(std::round(std::ldexp(fraction, bits)), exponent - bits);
}
