/*
 * Checks the complex log-gamma and digamma functions against a table, and the roots of cubics
 * against known ones. Deviation measures both, and the tests also fix what comes back at poles and
 * for cubics that are reported as errors.
 */
#include <gmock/gmock.h>

#include "common/files/fbuff.h"
#include "common/numbers/ktnumeric.h"
#include "ktnr/special/ktcxfunctions.h"
#include "support/errors.h"

namespace {

/// Relative, but absolute for values below 1.
double Deviation(Complex value, Complex reference) {
    // The floor of 1 matters near zeros of the function: log-gamma is 0 at z = 1, where a purely
    // relative error would divide by zero.
    return std::abs(value - reference) / std::max(std::abs(reference), 1.0);
}

TEST(Gamma, AgreesWithHighPrecisionValues) {
    FBuff table;
    table.LoadFile("data/gamma.txt");
    table.SkipComments(true);
    int rows = 0;
    for (double v[6]; table.scanline("%lf%lf%lf%lf%lf%lf", v, v + 1, v + 2, v + 3, v + 4, v + 5) == 6; ++rows) {
        const Complex z(v[0], v[1]);
        EXPECT_LT(Deviation(cxLogGamma(z), {v[2], v[3]}), 1e-14) << z;
        EXPECT_LT(Deviation(cxDigamma(z), {v[4], v[5]}), 1e-14) << z;
    }
    // A line that does not scan ends the loop just as the end of the table does, so the count
    // reveals a short read.
    EXPECT_EQ(rows, 83);
}

TEST(Gamma, PolesGiveZero) {
    // A double as large as -1e20 is always a whole number, so it counts as a pole too.
    for (double pole : {0.0, -3.0, -1e20}) {
        EXPECT_EQ(cxLogGamma(pole), 0.0);
        EXPECT_EQ(cxDigamma(pole), 0.0);
    }
}

TEST(CubicRoots, ComeInCardanosOrder) {
    const double root3 = std::sqrt(3.0);
    const struct {
        Complex p0, p1, p2, roots[3];
    } cases[] = {
        {-6, 11, -6, {3, 1, 2}},
        {-8, 0, 0, {2, {-1, root3}, {-1, -root3}}},
        {8, 0, 0, {{1, root3}, -2, {1, -root3}}},      // the usual sign of the square root gives S = 0
        {8, 1e-13, 0, {-2, {1, root3}, {1, -root3}}},  // and here S is all cancellation
        {-1, 3, -3, {1, 1, 1}},
        {{0, 8}, 0, 0, {{root3, -1}, {0, 2}, {-root3, -1}}},
    };
    for (const auto& cubic : cases) {
        Complex roots[3];
        // The cubic is x^3 + p2 x^2 + p1 x + p0, so p0 = -8 alone gives the root 2. Roots are
        // compared place by place, and a right set in another order fails.
        cxcuberoot(cubic.p0, cubic.p1, cubic.p2, roots);
        for (int i = 0; i < 3; ++i) EXPECT_LT(Deviation(roots[i], cubic.roots[i]), 1e-12) << cubic.p0 << roots[i];
    }
}

TEST(CubicRoots, UntrustworthyOnesAreReported) {
    // With p2 = 1e9 one root is near -1e9 and the other two are near 3e-5 in size.
    for (double p2 : {1e9, double{NAN}}) {
        Complex roots[3];
        cxcuberoot(1, 1, p2, roots);
        EXPECT_THAT(TakeError(), testing::HasSubstr("Code error in cxcuberoot"));
    }
}

}  // namespace
