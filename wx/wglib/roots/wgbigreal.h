#pragma once

// Numbers of the form mantissa * 10^exponent, for determinants, which leave the range of a double.

#include <compare>
#include <complex>
#include <string>

struct wgBigComplex;

struct wgBigReal {
    wgBigReal() = default;
    /// Scales the mantissa down to below 10, never up.
    wgBigReal(double value, int exponent = 0);

    static wgBigReal FromReal(const wgBigComplex& z);
    static wgBigReal FromImag(const wgBigComplex& z);

    wgBigReal operator-() const { return {-mantissa, exponent}; }
    wgBigReal& operator*=(const wgBigReal& other);

    double mantissa = 0;
    int exponent = 0;
};

struct wgBigComplex {
    wgBigComplex() = default;
    wgBigComplex(std::complex<double> value, int exponent = 0);
    wgBigComplex(const wgBigReal& re, const wgBigReal& im);

    std::complex<double> mantissa;
    int exponent = 0;
};

/// value * 10^exponent with lower <= |mantissa| < upper. Zero, infinity and NaN stay as they are.
wgBigReal wgBigNormalise(double value, int exponent, double lower, double upper);

wgBigReal operator*(const wgBigReal& a, const wgBigReal& b);
wgBigReal operator/(const wgBigReal& a, const wgBigReal& b);
wgBigComplex operator*(const wgBigComplex& a, const wgBigComplex& b);
std::partial_ordering operator<=>(const wgBigReal& a, const wgBigReal& b);
bool operator==(const wgBigReal& a, const wgBigReal& b);

wgBigReal Sqr(const wgBigReal& a);
wgBigReal Abs(const wgBigReal& a);
/// a - b
wgBigReal Difference(const wgBigReal& a, const wgBigReal& b);
double Log10(const wgBigReal& a);
/// Infinity or 0 outside the range of a double.
double ToDouble(const wgBigReal& a);
/// With four digits, such as "-3.142e-12".
std::string ToString(const wgBigReal& a);
