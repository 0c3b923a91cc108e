#pragma once

// For time steps and loops over many cells. What they are made of, sums, products, quotients, roots and bit patterns,
// rounds alike on every processor, so that a run gives the same digits everywhere; the functions of the C library do
// not. Sources with KT_WIDE_LOOPS are compiled with -ffp-contract=off.

#include <algorithm>
#include <bit>
#include <cmath>
#include <complex>
#include <cstdint>
#include <limits>

/// Before a function with such loops: it is compiled for wide vectors too, and runs on those where the processor has
/// them.
#if defined(__x86_64__)
#define KT_WIDE_LOOPS __attribute__((target_clones("arch=x86-64-v4", "avx2", "default")))
#else
#define KT_WIDE_LOOPS
#endif
/// Before a loop whose arrays do not overlap, where there are too many to find that out each time.
#if defined(__GNUC__) && !defined(__clang__)
#define KT_SEPARATE_ARRAYS _Pragma("GCC ivdep")
#else
#define KT_SEPARATE_ARRAYS
#endif

/// c0 + x (c1 + x (c2 + ...))
template <class... More>
double WideSeries(double x, double c0, More... more) {
    if constexpr (sizeof...(more) == 0)
        return c0;
    else
        return c0 + x * WideSeries(x, more...);
}

/// The natural logarithm of a number that is neither 0 nor denormal, to 4e-16 of itself. NaN for what is negative or
/// not finite. Without branches or tables, so that several are found at once.
inline double WideLog(double x) {
    // x is 2^exponent times a fraction between sqrt(1/2) and sqrt(2).
    constexpr std::uint64_t kRootOfHalf = 0x3fe6a09e667f3bcd, kOne = 0x3ff0000000000000;
    constexpr std::uint64_t kFractionBits = 0xfffffffffffff, k2To52 = 0x4330000000000000;
    const std::uint64_t bits = std::bit_cast<std::uint64_t>(x) + (kOne - kRootOfHalf);
    const double exponent = std::bit_cast<double>(bits >> 52 | k2To52) - (0x1p52 + 1023);
    const double fraction = std::bit_cast<double>((bits & kFractionBits) + kRootOfHalf);

    // ln fraction = 2 artanh s. Even and odd terms apart: two short chains take less time than a long one.
    constexpr double kLn2 = 0.6931471805599453;
    const double s = (fraction - 1) / (fraction + 1), q = s * s;
    const double rest = WideSeries(q * q, 1 / 3., 1 / 7., 1 / 11., 1 / 15., 1 / 19.) +
                        q * WideSeries(q * q, 1 / 5., 1 / 9., 1 / 13., 1 / 17.);
    const double result = exponent * kLn2 + 2 * (s + s * q * rest);
    return exponent < 1024 ? result : std::numeric_limits<double>::quiet_NaN();
}

/// exp x as `power` (1 + rest), with a power of 2. It stays above 3e-308, and is infinite beyond 3e307.
struct WideExponential {
    explicit WideExponential(double x) {
        constexpr double kLargest = 708, kPerLn2 = 1.4426950408889634;  // its rest is positive
        constexpr double kLn2High = 0x1.62e42feep-1, kLn2Low = 0x1.a39ef35793c76p-33;
        constexpr double kRounding = 0x1.8p52;  // added to a number, it leaves a whole one in the last bits
        const bool overflows = x > kLargest;
        x = std::clamp(x, -kLargest, kLargest);
        const double shifted = x * kPerLn2 + kRounding, exponent = shifted - kRounding;
        power = std::bit_cast<double>((std::bit_cast<std::uint64_t>(shifted) + 1023) << 52);
        if (overflows) power = std::numeric_limits<double>::infinity();

        const double r = x - exponent * kLn2High - exponent * kLn2Low, q = r * r;
        const double even = WideSeries(q, 1 / 2., 1 / 24., 1 / 720., 1 / 40320., 1 / 3628800., 1 / 479001600.);
        const double odd = WideSeries(q, 1 / 6., 1 / 120., 1 / 5040., 1 / 362880., 1 / 39916800., 1 / 6227020800.);
        rest = r + q * (even + r * odd);
    }

    double power, rest;
};

/// To 3e-16 of itself.
inline double WideExp(double x) {
    const WideExponential e(x);
    return e.power + e.power * e.rest;
}

/// exp x - 1, to 4e-16 of itself also for a small x.
inline double WideExpm1(double x) {
    const WideExponential e(x);
    return (e.power - 1) + e.power * e.rest;
}

/// WidePolar for any phase.
std::complex<double> WideTurn(double magnitude, double phase);

/// As std::polar, to 3e-16 of the magnitude, and quickest for the small phase of one cell.
inline std::complex<double> WidePolar(double magnitude, double phase) {
    if (!(std::abs(phase) <= 0.25)) return WideTurn(magnitude, phase);
    const double s = -phase * phase;
    const double cosine = WideSeries(s, 1, 1 / 2., 1 / 24., 1 / 720., 1 / 40320., 1 / 3628800.);
    const double sinc = WideSeries(s, 1, 1 / 6., 1 / 120., 1 / 5040., 1 / 362880., 1 / 39916800.);
    return {magnitude * cosine, magnitude * phase * sinc};
}

inline double WideSin(double x) {
    return WidePolar(1, x).imag();
}
inline double WideCos(double x) {
    return WidePolar(1, x).real();
}

/// The sum of term(0) to term(count - 1), in four parts that are found at once, in the same order on every processor.
template <class Term>
[[gnu::always_inline]] inline double WideSum(int count, Term term) {
    double parts[4] = {};
    int i = 0;
    for (; i + 4 <= count; i += 4)
        for (int part = 0; part < 4; ++part) parts[part] += term(i + part);
    for (; i < count; ++i) parts[0] += term(i);
    return (parts[0] + parts[1]) + (parts[2] + parts[3]);
}
