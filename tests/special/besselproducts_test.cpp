/*
 * Checks cross products of two Bessel functions and their derivatives at two arguments, such as
 * f(x1) g(x2) - g(x1) f(x2). The complex routine is held against a table and a Wronskian, the real
 * ones against products built from the standard library. The products of one call share an
 * exponent, which the comparisons with references put back through Unscaled.
 */
#include "ktnr/special/besselproducts.h"

#include "common/numbers/ktnumeric.h"
#include "referencetable.h"
#include "support/errors.h"

namespace {

TEST(BesselProducts, AgreeWithTheIntegratedEquation) {
    for (const Row& row : ReadTable("besselproducts")) {
        SCOPED_TRACE(testing::Message() << "k " << row[2] << ", beta " << row[3] << ", eps " << row[4]);
        BesselProds p;
        double e = 0;
        CalcBesselProds(p, e, Complex(row[0]), Complex(row[1]), Complex(row[2]), Complex(row[3]), Complex(row[4]),
                        kAllBesselProducts);
        // Columns 0 to 4 are the arguments in the order of the call, and P0 to P3 follow.
        int column = 5;
        for (const Complex product : {p.P0, p.P1, p.P2, p.P3})
            EXPECT_TRUE(TenDigits(Unscaled(product, e), row[column++]));
    }
}

TEST(BesselProducts, ALayerWithoutWidthGivesTheWronskian) {
    for (const double eps : {0.5, 1e-6}) {
        BesselProds p;
        double e = 0;
        CalcBesselProds(p, e, 0, 0, 6, 5, eps, kBesselP0 | kBesselP2);
        // P0 is a difference of equal products, so what rounding leaves of it is measured against
        // P2, which has the same exponent.
        EXPECT_LT(std::abs(p.P0), 1e-15 * std::abs(p.P2));
        EXPECT_EQ(p.P1, 0.0);
        // The Wronskian J Y' - J' Y is 2 / (pi x), which equals eps / (3 pi) at x = 6 / eps, so at
        // x = 12 for eps 0.5.
        EXPECT_TRUE(TenDigits(Unscaled(p.P2, e), eps / (3 * std::numbers::pi)));
    }
}

TEST(BesselProducts, AFailureLeavesZeros) {
    BesselProds p{1, 1, 1, 1};
    double e = 7;
    CalcBesselProds(p, e, 0, 1, 6, 5, 0, kAllBesselProducts);
    EXPECT_EQ(TakeError(), "bessel returned err = -2\n");
    EXPECT_THAT(p, testing::FieldsAre(0.0, 0.0, 0.0, 0.0));
    // The failure clears the products but leaves the exponent as the caller set it.
    EXPECT_EQ(e, 7);
}

TEST(RealBesselProducts, AgreeWithTheStandardLibrary) {
    // At the order 50 the two arguments lie on either side of the change to small-argument exponents.
    for (const auto& [x1, x2, nu] : {std::array<double, 3>{2, 5, 1.5}, {1e-60, 3, 0}, {0.62, 0.64, 50}}) {
        const auto expect = [&](auto products, auto f, auto g, int signF) {
            // The recurrence f' = nu/x f + signF f(nu + 1) has the sign -1 for J and +1 for I. Y
            // and K both take the minus, so gp needs no such parameter.
            const auto fp = [&](long double x) { return nu / x * f(nu, x) + signF * f(nu + 1, x); };
            const auto gp = [&](long double x) { return nu / x * g(nu, x) - g(nu + 1, x); };
            BesselProdsD p;
            double e = 0;
            products(p, e, x1, x2, nu);
            EXPECT_TRUE(TenDigits(Unscaled(p.p0, e), f(nu, x1) * g(nu, x2) - g(nu, x1) * f(nu, x2))) << nu;
            EXPECT_TRUE(TenDigits(Unscaled(p.p1, e), fp(x1) * g(nu, x2) - gp(x1) * f(nu, x2))) << nu;
            EXPECT_TRUE(TenDigits(Unscaled(p.p2, e), f(nu, x1) * gp(x2) - g(nu, x1) * fp(x2))) << nu;
            EXPECT_TRUE(TenDigits(Unscaled(p.p3, e), fp(x1) * gp(x2) - gp(x1) * fp(x2))) << nu;
            EXPECT_TRUE(TenDigits(p.w1, f(nu, x1) * gp(x1) - g(nu, x1) * fp(x1))) << nu;
            EXPECT_TRUE(TenDigits(p.w2, f(nu, x2) * gp(x2) - g(nu, x2) * fp(x2))) << nu;
        };
        expect(CalcBesselProdsJY, std::cyl_bessel_jl, std::cyl_neumannl, -1);
        expect(CalcBesselProdsIK, std::cyl_bessel_il, std::cyl_bessel_kl, 1);
    }
}

TEST(RealBesselProducts, TheOriginIsRefused) {
    BesselProdsD p;
    double e = 0;
    CalcBesselProdsJY(p, e, 0, 1, 2);
    EXPECT_EQ(TakeError(), "bad arguments in bessjy");
    // A failure shows as NaN here, where the complex routine leaves zeros.
    EXPECT_TRUE(std::isnan(p.p0));
}

}  // namespace
