/*
 * Compares the Bessel routines with tabulated values to ten digits, and checks identities,
 * exponents and error codes at single points. ForEachPoint hands each table row to a check twice,
 * without and with scaling. The check lets a routine fill a Pair, which multiplies mantissa and
 * exponent together before it compares, so one row serves both passes. Tests of failures read the
 * recorded message with TakeError after the call.
 */
#include "common/numbers/ktnumeric.h"
#include "ktnr/special/ktbessel.h"
#include "ktnr/special/wclbes.h"
#include "referencetable.h"
#include "support/errors.h"

namespace {

/// Two functions with their derivatives and exponents.
template <class Number>
struct Pair {
    // Takes each derivative from the column after its function: with kRegular 3 and kIrregular 5
    // they come from columns 4 and 6.
    void Expect(const Row& row, int first, int second) const {
        ExpectValues(row, first, second);
        EXPECT_TRUE(TenDigits(Unscaled(fp, eF), row[first + 1]));
        EXPECT_TRUE(TenDigits(Unscaled(gp, eG), row[second + 1]));
    }
    void ExpectValues(const Row& row, int first, int second) const {
        EXPECT_TRUE(TenDigits(Unscaled(f, eF), row[first]));
        EXPECT_TRUE(TenDigits(Unscaled(g, eG), row[second]));
    }
    // The 7 marks what a routine has not written, which the tests at the origin and of refusals
    // rely on. An exponent left at 7 would put a factor of about 1097 into a comparison.
    Number f = 7, g = 7, fp = 7, gp = 7;
    double eF = 7, eG = 7;
};

void ForEachPoint(const char* table, auto check) {
    for (const Row& row : ReadTable(table)) {
        for (const bool scaled : {false, true}) {
            SCOPED_TRACE(testing::Message() << "x " << row[kX] << ", order " << row[kOrder] << ", scaled " << scaled);
            check(row, Complex(row[kX]), Complex(row[kOrder]), scaled);
        }
    }
}

TEST(ComplexBessel, OrdinaryFunctionsAgreeWithHighPrecisionValues) {
    ForEachPoint("cylindrical", [](const Row& row, Complex x, Complex nu, bool scaled) {
        Pair<Complex> all, values, hankel;
        EXPECT_EQ(besselJY(all.f, all.g, all.fp, all.gp, all.eF, x, nu, scaled), 0);
        // This overload gives one exponent for J and Y, but Expect reads eG for the second
        // function.
        all.eG = all.eF;
        all.Expect(row, kRegular, kIrregular);
        // J goes to all.f, which has been compared already, so that values.f holds what besselJ
        // gives.
        besselJY(all.f, values.g, values.eG, x, nu, scaled);
        besselJ(values.f, values.eF, x, nu, scaled);
        values.ExpectValues(row, kRegular, kIrregular);
        besselH1(hankel.f, hankel.eF, x, nu, scaled);
        besselH2(hankel.g, hankel.eG, x, nu, scaled);
        hankel.ExpectValues(row, kOutgoing, kIncoming);
    });
}

TEST(ComplexBessel, ModifiedFunctionsAgreeWithHighPrecisionValues) {
    ForEachPoint("modified", [](const Row& row, Complex x, Complex nu, bool scaled) {
        Pair<Complex> all, values;
        EXPECT_EQ(besselIK(all.f, all.g, all.fp, all.gp, all.eF, all.eG, x, nu, scaled), 0);
        all.Expect(row, kRegular, kIrregular);
        EXPECT_EQ(all.eG, scaled ? -x.real() : 0);
        besselIK(all.f, values.g, all.eF, values.eG, x, nu, scaled);
        besselI(values.f, values.eF, x, nu, scaled);
        values.ExpectValues(row, kRegular, kIrregular);
    });
}

TEST(ComplexBessel, AVeryLargeOrderKeepsTheWronskian) {
    Pair<Complex> p;
    const Complex x(30000, 2990);
    ASSERT_EQ(besselIK(p.f, p.g, p.fp, p.gp, p.eF, p.eG, x, {1500, -1500}, true), 0);
    // I K' - I' K is -1/x. The mantissas alone suffice because the exponents +30000 and -30000
    // cancel, while e^30000 itself would overflow.
    EXPECT_TRUE(TenDigits(p.f * p.gp - p.fp * p.g, -1.0 / x));
}

TEST(ComplexBessel, NearlyRealArgumentsCountAsReal) {
    Pair<Complex> p;
    besselJY(p.f, p.g, p.eF, {2, 1e-15}, 0.3, true);
    // Scaling by the imaginary part would give the exponent 1e-15, so an exact zero shows that
    // this part was dropped.
    EXPECT_EQ(p.eF, 0);
    EXPECT_EQ(p.g.imag(), 0);
}

TEST(ComplexBessel, FailuresAreRecorded) {
    Pair<Complex> p;
    EXPECT_EQ(besselJY(p.f, p.g, p.eF, 0.0, 1.0, false), kWavesBadArgument);
    EXPECT_EQ(TakeError(), "bessel returned err = -2\n");
    // H1 grows as e^(-Im x), here e^1000, and a double ends near e^709.
    EXPECT_EQ(besselH1(p.f, p.eF, {1, -1000}, 1.0, false), kWavesOutOfRange);
    EXPECT_EQ(TakeError(), "bessel returned err = -3\n");
}

TEST(LargeOrderBessel, AgreesWithHighPrecisionValues) {
    ForEachPoint("cylindrical", [](const Row& row, Complex x, Complex nu, bool scaled) {
        Pair<Complex> p;
        EXPECT_EQ(AsymBesselJY(p.f, p.g, p.fp, p.gp, p.eF, p.eG, x, nu, scaled), 0);
        p.Expect(row, kRegular, kIrregular);
        EXPECT_EQ(AsymBesselH(p.f, p.g, p.fp, p.gp, p.eF, p.eG, x, nu), 0);
        p.Expect(row, kOutgoing, kIncoming);
    });
}

TEST(LargeOrderBessel, ReachesOrdersBeyondTheRecurrence) {
    Pair<Complex> p;
    const long double nu = 1e12;
    ASSERT_EQ(AsymBesselJY(p.f, p.g, p.fp, p.gp, p.eF, p.eG, 1e12, 1e12, false), 0);
    // Where x equals the order, J tends to (2 / (9 nu))^(1/3) / Gamma(2/3), here about 4.47e-5.
    EXPECT_TRUE(TenDigits(p.f, std::cbrt(2 / (9 * nu)) / std::tgamma(2.0L / 3)));
}

TEST(LargeOrderBessel, RefusesWhatItCannotVouchFor) {
    Pair<Complex> p;
    EXPECT_EQ(AsymBesselH(p.f, p.g, p.fp, p.gp, p.eF, p.eG, 2e12, 1e12), kWavesInaccurate);
    EXPECT_EQ(TakeError(), "bessel returned err = -4\n");
    // J of order 500 at 1 is near 1e-1285, far below what a double holds. The refusal leaves f at
    // its 7.
    EXPECT_EQ(AsymBesselJY(p.f, p.g, p.fp, p.gp, p.eF, p.eG, 1.0, 500.0, false), kWavesOutOfRange);
    EXPECT_EQ(TakeError(), "bessel returned err = -3\n");
    EXPECT_EQ(p.f, 7.0);
}

TEST(RealBessel, AgreesWithHighPrecisionValues) {
    for (const Row& row : ReadTable("realbessel")) {
        const double x = double(row[0].real());
        const double nu = double(row[1].real());
        SCOPED_TRACE(testing::Message() << "x " << x << ", order " << nu);
        Pair<double> p;
        besselJY(p.f, p.g, p.fp, p.gp, p.eF, p.eG, x, nu, true);
        p.Expect(row, 2, 4);
        besselIK(p.f, p.g, p.fp, p.gp, p.eF, p.eG, x, nu, true);
        p.Expect(row, 6, 8);
    }
}

TEST(RealBessel, ExponentsTakeOutTheLeadingBehaviour) {
    Pair<double> p;
    besselJY(p.f, p.g, p.fp, p.gp, p.eF, p.eG, 1e-5, 3.0, true);
    // J of order 3 starts as (x/2)^3 / 6, about 2.1e-17, which goes into the exponent. The
    // mantissa that remains is about 1 - x^2 / 16, so it misses 1 by some 6e-12.
    EXPECT_NEAR(p.f, 1, 1e-10);
    EXPECT_EQ(p.eG, -p.eF);
    besselIK(p.f, p.g, p.fp, p.gp, p.eF, p.eG, 1e200, 0.5, false);
    // The exponents are handed over even without scaling, since e^1e200 has no double.
    EXPECT_EQ(p.eF, 1e200);
    EXPECT_EQ(p.eG, -1e200);
    EXPECT_TRUE(TenDigits(p.g, std::sqrt(std::numbers::pi / 2e200)));
}

TEST(RealBessel, AtTheOriginOnlyTheRegularFunctionIsWritten) {
    Pair<double> p;
    besselJY(p.f, p.g, p.fp, p.gp, p.eF, p.eG, 0.0, 1.0, true);
    // J_1(0) is 0 and its derivative 1/2. Y is infinite there, so g, gp and eG keep their 7.
    EXPECT_THAT(p, testing::FieldsAre(0, 7, 0.5, 7, 0, 7));
}

TEST(RealBessel, FailuresAreRecordedAndGiveNoNumber) {
    Pair<double> p;
    besselIK(p.f, p.g, p.fp, p.gp, p.eF, p.eG, -1.0, 0.5, true);
    EXPECT_EQ(TakeError(), "bad arguments in bessik");
    besselJY(p.f, p.g, p.fp, p.gp, p.eF, p.eG, 2e12, 1e12, true);
    EXPECT_EQ(TakeError(), "x too large in bessjy; try asymptotic expansion");
    EXPECT_TRUE(std::isnan(p.f));
}

}  // namespace
