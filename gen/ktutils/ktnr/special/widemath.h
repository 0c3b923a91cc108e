#pragma once

// For loops over many cells. What they are made of, sums, products, quotients, roots and bit patterns, rounds alike on
// every processor, so that a run gives the same digits everywhere; the logarithms of the C library do not. Sources that
// use this are compiled with -ffp-contract=off.

#include <bit>
#include <cstdint>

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

/// The natural logarithm of a number that is neither 0 nor denormal, to 4e-16 of itself. Without branches or tables, so
/// that several are found at once.
inline double WideLog(double x) {
    // x is 2^exponent times a fraction between sqrt(1/2) and sqrt(2).
    constexpr std::uint64_t kRootOfHalf = 0x3fe6a09e667f3bcd, kOne = 0x3ff0000000000000;
    constexpr std::uint64_t kFractionBits = 0xfffffffffffff, k2To52 = 0x4330000000000000;
    const std::uint64_t bits = std::bit_cast<std::uint64_t>(x) + (kOne - kRootOfHalf);
    const double exponent = std::bit_cast<double>(bits >> 52 | k2To52) - (0x1p52 + 1023);
    const double fraction = std::bit_cast<double>((bits & kFractionBits) + kRootOfHalf);

    // ln fraction = 2 artanh s
    constexpr double kLn2 = 0.6931471805599453;
    const double s = (fraction - 1) / (fraction + 1), q = s * s;
    const double rest =
        1 / 3. +
        q * (1 / 5. +
             q * (1 / 7. + q * (1 / 9. + q * (1 / 11. + q * (1 / 13. + q * (1 / 15. + q * (1 / 17. + q / 19.)))))));
    return exponent * kLn2 + 2 * (s + s * q * rest);
}

/// The sum of term(0) to term(count - 1), in four parts that are found at once, in the same order on every processor.
template <class Term>
double WideSum(int count, Term term) {
    double parts[4] = {};
    int i = 0;
    for (; i + 4 <= count; i += 4)
        for (int part = 0; part < 4; ++part) parts[part] += term(i + part);
    for (; i < count; ++i) parts[0] += term(i);
    return (parts[0] + parts[1]) + (parts[2] + parts[3]);
}
