/*
 * Arithmetic on a double mantissa with a separate decimal exponent. Mantissas are not kept in one
 * normal form, so the same number can have several representations. Comparing and subtracting
 * therefore first bring both operands to a common exponent through Aligned, while products and
 * quotients are only rescaled when the mantissa leaves a wide range.
 */
#include "wx/wglib/roots/wgbigreal.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/text/ktstring.h"

namespace {

/// With 1 <= |mantissa| < 10, so that the exponent tells the size.
wgBigReal Scientific(const wgBigReal& a) {
    return wgBigNormalise(a.mantissa, a.exponent, 1, 10);
}

/// The mantissas of two numbers at the larger of their exponents, where the smaller number at worst vanishes.
struct Aligned {
    Aligned(const wgBigReal& first, const wgBigReal& second) {
        const wgBigReal x = Scientific(first), y = Scientific(second);
        // The exponent of a zero says nothing about size and is ignored. For 3e5 and 2e3 the
        // common exponent is 5, with mantissas 3 and 0.02.
        exponent = x.mantissa == 0 ? y.exponent : y.mantissa == 0 ? x.exponent : std::max(x.exponent, y.exponent);
        a = MantissaOf(x);
        b = MantissaOf(y);
    }
    double MantissaOf(const wgBigReal& x) const {
        return x.mantissa == 0 ? 0 : x.mantissa * std::pow(10.0, x.exponent - exponent);
    }

    int exponent;
    double a;
    double b;
};

/// Products of many small factors would underflow a mantissa that is never scaled up.
wgBigReal Product(double mantissa, int exponent) {
    // Two mantissas of at least this size multiply to at least 1e-200, which a double still holds
    // in full precision.
    constexpr double kSmallestMantissa = 1e-100;
    return wgBigNormalise(mantissa, exponent, kSmallestMantissa, 10);
}

}  // namespace

wgBigReal wgBigNormalise(double value, int exponent, double lower, double upper) {
    wgBigReal result;
    // Zero could never be scaled up to a positive lower bound, nor infinity down below the upper
    // one, so either would loop forever.
    if (std::isfinite(value) && value != 0) {
        for (; std::abs(value) < lower; --exponent) value *= 10;
        for (; std::abs(value) >= upper; ++exponent) value /= 10;
    }
    result.mantissa = value;
    result.exponent = exponent;
    return result;
}

// A lower bound of 0 switches off scaling up: 250 becomes 2.5 with exponent 2, but 0.025 stays.
wgBigReal::wgBigReal(double value, int exponent) : wgBigReal(wgBigNormalise(value, exponent, 0, 10)) {}

wgBigReal wgBigReal::FromReal(const wgBigComplex& z) {
    return {z.mantissa.real(), z.exponent};
}

wgBigReal wgBigReal::FromImag(const wgBigComplex& z) {
    return {z.mantissa.imag(), z.exponent};
}

wgBigReal& wgBigReal::operator*=(const wgBigReal& other) {
    return *this = *this * other;
}

wgBigComplex::wgBigComplex(std::complex<double> value, int exponent) : mantissa(value), exponent(exponent) {
    // Infinity would never fall below 10 in the loop.
    if (!std::isfinite(std::abs(mantissa))) return;
    for (; std::abs(mantissa) >= 10; ++this->exponent) mantissa /= 10;
}

wgBigComplex::wgBigComplex(const wgBigReal& re, const wgBigReal& im) {
    const Aligned parts(re, im);
    *this = wgBigComplex(std::complex(parts.a, parts.b), parts.exponent);
}

wgBigReal operator*(const wgBigReal& a, const wgBigReal& b) {
    return Product(a.mantissa * b.mantissa, a.exponent + b.exponent);
}

wgBigReal operator/(const wgBigReal& a, const wgBigReal& b) {
    // A divisor mantissa between 1 and 10 keeps the quotient within a factor of ten of the
    // dividend's mantissa.
    const wgBigReal divisor = Scientific(b);
    return Product(a.mantissa / divisor.mantissa, a.exponent - divisor.exponent);
}

wgBigComplex operator*(const wgBigComplex& a, const wgBigComplex& b) {
    return {a.mantissa * b.mantissa, a.exponent + b.exponent};
}

// Unordered when a mantissa is NaN, so that equality is then false too.
std::partial_ordering operator<=>(const wgBigReal& a, const wgBigReal& b) {
    const Aligned both(a, b);
    return both.a <=> both.b;
}

// Compares values, not representations: 0.5 with exponent 1 equals 5 with exponent 0.
bool operator==(const wgBigReal& a, const wgBigReal& b) {
    return (a <=> b) == 0;
}

wgBigReal Sqr(const wgBigReal& a) {
    return a * a;
}

wgBigReal Abs(const wgBigReal& a) {
    return a.mantissa < 0 ? -a : a;
}

wgBigReal Difference(const wgBigReal& a, const wgBigReal& b) {
    const Aligned both(a, b);
    return {both.a - both.b, both.exponent};
}

double Log10(const wgBigReal& a) {
    if (a.mantissa == 0) return -std::numeric_limits<double>::infinity();  // without raising a division by zero
    return std::log10(a.mantissa) + a.exponent;
}

double ToDouble(const wgBigReal& a) {
    // Without an exponent the mantissa is returned unchanged, free of rounding from rescaling.
    if (a.mantissa == 0 || a.exponent == 0) return a.mantissa;
    const wgBigReal x = Scientific(a);
    // The size can be read from the exponent only after Scientific has fixed the mantissa's range.
    if (x.exponent > std::numeric_limits<double>::max_exponent10)
        return std::copysign(std::numeric_limits<double>::infinity(), x.mantissa);
    return x.mantissa * std::pow(10.0, x.exponent);
}

std::string ToString(const wgBigReal& a) {
    return ktFormat("%.4ge%d", a.mantissa, a.exponent).Str();
}
