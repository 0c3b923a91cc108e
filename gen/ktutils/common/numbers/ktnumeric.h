#pragma once

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <type_traits>
#include <utility>

#include "common/containers/points.h"

class KTString;
template <class T>
class List;

using Complex = std::complex<double>;

// Tolerant comparisons. A positive `tol` is an absolute bound, itself included; any other asks for the default
// rule: a difference below the relative tolerance, or below the floor.

inline constexpr double kDoubleTolerance = 2e-14;
inline constexpr double kDoubleFloor = 1.7e-306;
inline constexpr float kFloatTolerance = 1e-5f;
inline constexpr float kFloatFloor = 3.4e-36f;

inline bool DoublesAreEqual(double a, double b, double tol = 0) {
    const double difference = std::abs(a - b);
    if (tol > 0) return difference <= tol;
    return difference < std::max(kDoubleTolerance * std::max(std::abs(a), std::abs(b)), kDoubleFloor);
}
inline bool DoubleIsLess(double a, double b, double tol = 0) {
    return a < b && !DoublesAreEqual(a, b, tol);
}
inline bool DoubleIsMore(double a, double b, double tol = 0) {
    return a > b && !DoublesAreEqual(a, b, tol);
}
inline bool DoubleIsLessOrEqual(double a, double b, double tol = 0) {
    return a <= b || DoublesAreEqual(a, b, tol);
}
inline bool DoubleIsMoreOrEqual(double a, double b, double tol = 0) {
    return a >= b || DoublesAreEqual(a, b, tol);
}
inline bool DoubleIsZero(double x) {
    return std::abs(x) < kDoubleFloor;
}
inline bool DoubleIsZero(double x, double tol) {
    return std::abs(x) <= (tol > 0 ? tol : kDoubleFloor);
}

inline bool FloatsAreEqual(float a, float b, float tol = 0) {
    const float difference = std::abs(a - b);
    if (tol > 0) return difference <= tol;
    return difference < std::max(kFloatTolerance * std::max(std::abs(a), std::abs(b)), kFloatFloor);
}
inline bool FloatIsLess(float a, float b, float tol = 0) {
    return a < b && !FloatsAreEqual(a, b, tol);
}
inline bool FloatIsMore(float a, float b, float tol = 0) {
    return a > b && !FloatsAreEqual(a, b, tol);
}
inline bool FloatIsLessOrEqual(float a, float b, float tol = 0) {
    return a <= b || FloatsAreEqual(a, b, tol);
}
inline bool FloatIsMoreOrEqual(float a, float b, float tol = 0) {
    return a >= b || FloatsAreEqual(a, b, tol);
}
inline bool FloatIsZero(float x) {
    return std::abs(x) < kFloatFloor;
}
inline bool FloatIsZero(float x, float tol) {
    return std::abs(x) <= (tol > 0 ? tol : kFloatFloor);
}

inline bool ComplexesAreEqual(Complex a, Complex b, double tol = 0) {
    return DoublesAreEqual(a.real(), b.real(), tol) && DoublesAreEqual(a.imag(), b.imag(), tol);
}
inline bool ComplexIsZero(Complex z, double tol = 0) {
    return DoubleIsZero(z.real(), tol) && DoubleIsZero(z.imag(), tol);
}

inline bool DPointsAreEqual(const PointT<double>& p, const PointT<double>& q, double tol = 0) {
    return DoublesAreEqual(p.x, q.x, tol) && DoublesAreEqual(p.y, q.y, tol);
}
inline bool DPointsAreEqual_(const PointT<double>& p, const PointT<double>& q) {
    return DPointsAreEqual(p, q);
}
inline bool DPointIsZero(const PointT<double>& p, double tol = 0) {
    return DoubleIsZero(p.x, tol) && DoubleIsZero(p.y, tol);
}
inline bool DPointIsZero_(const PointT<double>& p) {
    return DPointIsZero(p);
}

inline bool DRectsAreEqual(const RectT<double>& r, const RectT<double>& s, double tol = 0) {
    return DoublesAreEqual(r.left, s.left, tol) && DoublesAreEqual(r.top, s.top, tol) &&
           DoublesAreEqual(r.right, s.right, tol) && DoublesAreEqual(r.bottom, s.bottom, tol);
}
inline bool DRectsAreEqual_(const RectT<double>& r, const RectT<double>& s) {
    return DRectsAreEqual(r, s);
}
/// True when the rectangle has no width or no height.
inline bool DRectIsZeroSize(const RectT<double>& r, double tol = 0) {
    return DoublesAreEqual(r.left, r.right, tol) || DoublesAreEqual(r.top, r.bottom, tol);
}

// Minimum, maximum and mean

template <class... T>
constexpr auto ktMin(T... values) {
    using Common = std::common_type_t<T...>;
    return std::min({static_cast<Common>(values)...});
}

template <class... T>
constexpr auto ktMax(T... values) {
    using Common = std::common_type_t<T...>;
    return std::max({static_cast<Common>(values)...});
}

template <class... T>
constexpr auto ktMean(T... values) {
    using Sum = decltype((... + values));
    using Count = std::conditional_t<std::is_same_v<Sum, float>, float, double>;
    return (... + values) / static_cast<Count>(sizeof...(values));
}

/// `a` at t = 0, `b` at t = 1.
inline double weightedVal(double a, double b, double t) {
    return a + (b - a) * t;
}
inline float weightedVal(float a, float b, double t) {
    return static_cast<float>(a + (b - a) * t);
}
inline Complex weightedVal(Complex a, Complex b, double t) {
    return a + (b - a) * t;
}

/// Clamps in place; when the bounds cross, `hi` wins.
template <class T>
constexpr void Limit(T& value, std::type_identity_t<T> lo, std::type_identity_t<T> hi) {
    if (value < lo) value = lo;
    if (value > hi) value = hi;
}

template <class T>
constexpr void ktSwap(T& x, T& y) {
    std::swap(x, y);
}
constexpr void iswap(int& x, int& y) {
    std::swap(x, y);
}

// Rounding. A value beyond the range of int gives the nearer end of it, a value that is no number gives 0.

inline constexpr int kLargestInt = 2147483647;

inline int ktTruncateToInt(double x) {
    return std::isnan(x) ? 0 : static_cast<int>(std::clamp<double>(x, -kLargestInt, kLargestInt));
}
/// Halves go away from zero.
inline int ktRoundDoubleToNearestInt(double x) {
    return ktTruncateToInt(x > 0 ? x + 0.5 : x - 0.5);
}
inline int ktRoundFloatToNearestInt(float x) {
    return ktRoundDoubleToNearestInt(x);
}
/// A value within `tol` below an integer counts as that integer.
inline int ktRoundDoubleDownToInt(double x, double tol) {
    return ktTruncateToInt(std::floor(x + tol));
}
inline int ktRoundFloatDownToInt(float x, float tol) {
    return ktRoundDoubleDownToInt(x, tol);
}
/// A value within `tol` above an integer counts as that integer.
inline int ktRoundDoubleUpToInt(double x, double tol) {
    return ktTruncateToInt(std::ceil(x - tol));
}
inline int ktRoundFloatUpToInt(float x, float tol) {
    return ktRoundDoubleUpToInt(x, tol);
}

/// The nearest of 1, 1.2, 1.5, 2, 2.5, 3, 4, 5, 6 and 8 times a power of ten, with the sign of x.
double ktRoundToSimpleNumber(double x);

// Other numbers

/// Reduces to 0..period; a negative multiple of the period gives the period itself.
inline double ktLimitAngle(double angle, double period) {
    return angle >= 0 ? std::fmod(angle, period) : period + std::fmod(angle, period);
}
constexpr double ktDegreesToRadians(double degrees) {
    return degrees * std::numbers::pi / 180;
}
constexpr double ktRadiansToDegrees(double radians) {
    return radians * 180 / std::numbers::pi;
}

/// Exactly 0 where the result would underflow.
inline double ktExp(double x) {
    return x <= -709 ? 0 : std::exp(x);
}
/// About -307.5 for an argument that is not positive.
inline double ktLog10(double x) {
    return std::log10(x > 0 ? x : 3.4e-308);
}

/// c[0] + c[1] x + ... + c[n] x^n.
inline double poly(double x, int n, const double* c) {
    double sum = c[n > 0 ? n : 0];
    for (int i = n - 1; i >= 0; --i) sum = sum * x + c[i];
    return sum;
}

constexpr bool ktIntIsEven(int n) {
    return n % 2 == 0;
}
constexpr bool ktIntIsOdd(int n) {
    return n % 2 != 0;
}
constexpr bool ktIsPowerOfTwo(int n) {
    return n > 0 && (n & (n - 1)) == 0;
}
/// In rising order, each as often as it divides n.
void ktFindPrimeFactors(int n, List<int>& factors);

// Conversions, for int, float, double and Complex

/// The whole text must be one number, blanks aside; a complex one may be "(re,im)". A failure leaves `value` alone.
template <class T>
bool ktStringToNumber(const KTString& text, T& value);

/// The real part for a real type, rounded for int.
template <class T>
void ktComplexToNumber(Complex z, T& value) {
    if constexpr (std::is_same_v<T, Complex>)
        value = z;
    else if constexpr (std::is_same_v<T, int>)
        value = ktRoundDoubleToNearestInt(z.real());
    else
        value = static_cast<T>(z.real());
}
