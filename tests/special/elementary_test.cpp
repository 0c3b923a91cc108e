// The elementary functions that give the same digits on every processor, against the C library's with 64 bits.

#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

#include "ktnr/special/nearestmath.h"
#include "ktnr/special/widemath.h"

namespace {

/// A function over a range, with its largest error, as a share of its value if not said otherwise.
struct Elementary {
    const char* name;
    double (*function)(double);
    long double (*reference)(long double);
    double from, to;
    // The bound on the error, multiplied by the size of the expected value unless isAbsolute is
    // set.
    double error;
    bool isAbsolute = false;
};

// The nearest double is at most 2^-53 of the value away. The factor 1 + 1/1024 leaves room for the
// rounding of a 64-bit reference, which is about 1/2048 of that.
constexpr double kNearest = 0x1.004p-53;  // half of the last digit, and what the reference may err

// WideSin and WideCos are judged absolutely, because near a zero of the function even a tiny fixed
// error is a large share of the value.
const Elementary kElementary[] = {
    {"WideLog", WideLog, logl, 0.6, 1.6, 4e-16},
    {"WideLog", WideLog, logl, 1e-300, 1e300, 4e-16},
    {"WideExp", WideExp, expl, -3, 3, 3e-16},
    {"WideExp", WideExp, expl, -700, 700, 3e-16},
    {"WideExpm1", WideExpm1, expm1l, -1e-3, 1e-3, 4e-16},
    {"WideExpm1", WideExpm1, expm1l, -3, 3, 4e-16},
    {"WideSin", WideSin, sinl, -0.4, 0.4, 3e-16, true},
    {"WideSin", WideSin, sinl, -1e5, 1e5, 3e-16, true},
    {"WideCos", WideCos, cosl, -0.4, 0.4, 3e-16, true},
    {"WideCos", WideCos, cosl, -2e6, 2e6, 3e-16, true},
    {"NearestExp", NearestExp, expl, -700, 700, kNearest},
    {"NearestLog", NearestLog, logl, 1e-9, 3, kNearest},
    {"NearestLog10", NearestLog10, log10l, 1e-9, 3, kNearest},
    {"NearestLog1p", NearestLog1p, log1pl, -0.9, 3, kNearest},
    {"NearestSin", NearestSin, sinl, -1e9, 1e9, kNearest},
    {"NearestCos", NearestCos, cosl, -1e9, 1e9, kNearest},
    {"NearestTan", NearestTan, tanl, -9, 9, kNearest},
    {"NearestAsin", NearestAsin, asinl, -1, 1, kNearest},
    {"NearestAcos", NearestAcos, acosl, -1, 1, kNearest},
    {"NearestAtan", NearestAtan, atanl, -9, 9, kNearest},
    {"NearestSinh", NearestSinh, sinhl, -9, 9, kNearest},
    {"NearestCosh", NearestCosh, coshl, -9, 9, kNearest},
    {"NearestTanh", NearestTanh, tanhl, -9, 9, kNearest},
};

TEST(ElementaryFunctions, AreExactToRounding) {
    // Both ends are sampled, which makes 9974 points. The number is odd, so a range such as -700
    // to 700 is not sampled at its middle, and WideExp(0) has a check of its own below.
    constexpr int kSamples = 9973;
    for (const auto& [name, function, reference, from, to, error, isAbsolute] : kElementary) {
        const bool overDecades = from > 0 && to / from > 1e20;
        for (int i = 0; i <= kSamples; ++i) {
            const double share = static_cast<double>(i) / kSamples;
            const double x = overDecades ? from * std::pow(to / from, share) : std::lerp(from, to, share);
            const long double expected = reference(x);
            // The difference is taken in long double, so it is not rounded to the precision under
            // test. Where the expected value is 0, as for the arccosine of 1, a relative bound is
            // 0 as well and the result must be exact.
            ASSERT_LE(std::abs(function(x) - expected), error * (isAbsolute ? 1 : std::abs(expected)))
                << name << " " << x;
        }
    }
}

TEST(ElementaryFunctions, WholeResultsAreWhole) {
    EXPECT_EQ(NearestLog10(1000), 3);
    EXPECT_EQ(NearestPow(3, 5), 243);
    // A double product is already the exact one rounded to nearest, so a correctly rounded square
    // must equal it.
    EXPECT_EQ(NearestPow(0.1, 2), 0.1 * 0.1);
    EXPECT_EQ(NearestArg(-1), std::numbers::pi);
    EXPECT_EQ(WideExp(0), 1);
}

TEST(SteadyDigits, AreThoseThatTwoSolversShare) {
    // The two inputs differ by about 3e-14, some 70 steps of a double, and must still give the
    // same number.
    EXPECT_EQ(SteadyDigits(3.2324123456789), SteadyDigits(3.2324123456789 * (1 + 1e-14)));
    // The ratio checks sign and size together: what is dropped may be at most 1e-9 of the value.
    EXPECT_NEAR(SteadyDigits(-3.2324e-5) / -3.2324e-5, 1, 1e-9);
    EXPECT_EQ(SteadyDigits(0), 0);
}

}  // namespace
