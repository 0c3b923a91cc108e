/*
 * Tests WCLBES, which computes Coulomb waves and spherical, cylindrical and modified Bessel
 * functions for a run of orders. Solved provides the arrays, makes the call in its constructor and
 * keeps the results for inspection. ExpectRow compares one order with a table row, after Exponents
 * has given the factors that scaling took out. The other tests cover runs of orders, the origin,
 * phase shifts and result codes.
 */
#include "ktnr/special/wclbes.h"

#include <cfenv>

#include "common/numbers/ktnumeric.h"
#include "ktnr/special/ktcxfunctions.h"
#include "referencetable.h"
#include "support/errors.h"

namespace {

// The arrays have one element more than the moreOrders + 1 orders of the run, so a run with 3 more
// orders has 5.
struct Solved {
    Solved(Complex x, Complex eta, Complex order, int moreOrders, int kind, int mode, int print = 0)
        : f(moreOrders + 2), g(f), fp(f), gp(f), phase(f) {
        WCLBES(x, eta, order, moreOrders, f.data(), g.data(), fp.data(), gp.data(), phase.data(), kind, mode, result,
               print);
    }
    // f must stay the first of these, since the constructor copies its size into the others and
    // members are initialized in the order of declaration.
    std::vector<Complex> f, g, fp, gp, phase;
    // Set before the constructor's body runs, so a result that WCLBES does not write stays 99.
    int result = 99;
};

/// The exponents that scaling takes out of FC and GC.
std::pair<double, double> Exponents(Complex x, int kind, int wave) {
    if (kind == kModifiedBessel) return {std::abs(x.real()), -x.real()};
    // An outgoing wave e^(ix) has the size e^(-Im x) and an incoming one the inverse. For x = 1 +
    // 2i the regular function has the exponent 2, the outgoing wave -2 and the incoming wave 2.
    return {std::abs(x.imag()), wave == 0 ? std::abs(x.imag()) : wave == kOutgoingWave ? -x.imag() : x.imag()};
}

void ExpectRow(const Row& row, int kind, int wave, bool scaled) {
    const Complex x(row[kX]);
    SCOPED_TRACE(testing::Message() << "kind " << kind << ", wave " << wave << ", x " << x << ", " << row[kOrder]);
    // The wave is added to the mode, and a negative mode asks for scaling.
    const int mode = kBothWithDerivatives + wave;
    const Solved solved(x, Complex(row[kEta]), Complex(row[kOrder]), 0, kind, scaled ? -mode : mode);
    const auto [eF, eG] = scaled ? Exponents(x, kind, wave) : std::pair(0.0, 0.0);
    // The second function is the irregular one or a wave, and its derivative stands in the next
    // column.
    const int second = wave == 0 ? kIrregular : wave == kOutgoingWave ? kOutgoing : kIncoming;
    // This leaves ExpectRow alone, so the caller goes on with the next row.
    ASSERT_EQ(solved.result, kWavesComputed);
    EXPECT_TRUE(TenDigits(Unscaled(solved.f[0], eF), row[kRegular]));
    EXPECT_TRUE(TenDigits(Unscaled(solved.fp[0], eF), row[kRegular + 1]));
    EXPECT_TRUE(TenDigits(Unscaled(solved.g[0], eG), row[second]));
    EXPECT_TRUE(TenDigits(Unscaled(solved.gp[0], eG), row[second + 1]));
}

TEST(WaveSolver, EveryKindAndWaveAgreesWithHighPrecisionValues) {
    // Indexed by kind, so the names must keep the order of the kind constants.
    const char* tables[] = {"coulomb", "spherical", "cylindrical", "modified"};
    for (int kind = kCoulombWaves; kind <= kModifiedBessel; ++kind) {
        for (const Row& row : ReadTable(tables[kind])) {
            ExpectRow(row, kind, 0, false);
            ExpectRow(row, kind, 0, true);
            if (kind == kModifiedBessel) continue;
            ExpectRow(row, kind, kOutgoingWave, true);
            ExpectRow(row, kind, kIncomingWave, true);
        }
    }
}

TEST(WaveSolver, ARunGivesWhatItsOrdersGiveOneByOne) {
    constexpr int kMore = 40;
    for (int kind = kCoulombWaves; kind <= kModifiedBessel; ++kind) {
        // In the second run neither recurrence is stable throughout.
        for (const auto& [x, first] : {std::pair<Complex, Complex>{12, 0}, {{1, 20}, -20.25}}) {
            // One call covers the orders from first to first + 40, which in the second run are
            // -20.25 to 19.75.
            const Solved run(x, 1.5, first, kMore, kind, kBothWithDerivatives);
            ASSERT_EQ(run.result, kWavesComputed);
            for (int k = 0; k <= kMore; k += 5) {
                const Solved one(x, 1.5, first + double(k), 0, kind, kBothWithDerivatives);
                for (const auto array : {&Solved::f, &Solved::g, &Solved::fp, &Solved::gp, &Solved::phase})
                    EXPECT_TRUE(TenDigits((run.*array)[k], (one.*array)[0])) << kind << x << k;
            }
            // The spare element after the last order repeats that order's value.
            EXPECT_EQ(run.g[kMore + 1], run.g[kMore]);
        }
    }
}

TEST(WaveSolver, PhaseShiftIsTheArgumentOfGamma) {
    // The Coulomb phase shift is the argument of Gamma(order + 1 + i eta), so order 3 with eta 2
    // needs Gamma(4 + 2i).
    EXPECT_TRUE(TenDigits(Solved(5, 2, 0, 3, kCoulombWaves, kBothValues).phase[3], cxLogGamma({4, 2}).imag()));
}

TEST(WaveSolver, RegularSolutionExistsAtTheOrigin) {
    const Solved j(0, 0, -1, 3, kCylindricalBessel, kRegularWithDerivative);
    EXPECT_EQ(j.result, kWavesComputed);
    EXPECT_THAT(j.f, testing::ElementsAre(0.0, 1.0, 0.0, 0.0, 0.0));
    // The orders run from -1 to 2, then comes the spare element. J_-1 is -J_1, hence the slopes
    // -1/2 and 1/2 on either side of order 0.
    EXPECT_THAT(j.fp, testing::ElementsAre(-0.5, 0.0, 0.5, 0.0, 0.0));
    EXPECT_TRUE(TenDigits(Solved(0, 0, 1, 0, kSphericalBessel, kRegularWithDerivative).fp[0], 1.0L / 3));
    EXPECT_EQ(Solved(1e-300, 0, 0, 0, kModifiedBessel, kRegularValue).f[0], 1.0);
}

TEST(WaveSolver, CountsTheOrdersThatAreOutOfRange) {
    const Solved run(1e-50, 0, 0, 9, kCylindricalBessel, kBothValues);
    // A positive result counts orders: four of the ten are out of range. Order 5 is still good,
    // with (0.5e-50)^5 / 120, about 2.6e-254.
    EXPECT_EQ(run.result, 4);
    EXPECT_TRUE(TenDigits(run.f[5], std::pow(0.5e-50L, 5) / 120));
}

TEST(WaveSolver, FailuresShowInTheResultAlone) {
    // Among the values out of range, J of order -0.3 is infinite at 0, and unscaled modified
    // functions at 1e5 would need e^100000.
    const struct {
        Complex x, eta, order;
        int kind, mode, result;
    } cases[] = {
        {0, 0, 1, kCylindricalBessel, kBothValues, kWavesBadArgument},
        {NAN, 0, 1, kCylindricalBessel, kRegularValue, kWavesBadArgument},
        {1, 0, 1, 4, kBothValues, kWavesBadArgument},
        {1, 0, 1, kCylindricalBessel, 35, kWavesBadArgument},
        {0, 0, -0.3, kCylindricalBessel, kRegularValue, kWavesOutOfRange},
        {1, 0, 500, kCylindricalBessel, kBothValues, kWavesOutOfRange},
        {1e5, 0, 0, kModifiedBessel, kBothValues, kWavesOutOfRange},
        {1e12, 0, 1e12, kSphericalBessel, kBothValues, kWavesNotConverged},
        {2e12, 0, 1e12, kCylindricalBessel, kBothValues, kWavesInaccurate},
        {3, {0, 2}, 0, kCoulombWaves, kBothValues, kWavesNotConverged},  // a bound state
    };
    // The flags are sticky, so those that earlier code raised must go before the cases run.
    std::feclearexcept(FE_ALL_EXCEPT);
    for (const auto& c : cases) EXPECT_EQ(Solved(c.x, c.eta, c.order, 0, c.kind, c.mode).result, c.result) << c.x;
    EXPECT_FALSE(std::fetestexcept(FE_OVERFLOW | FE_DIVBYZERO));

    // Set up before the solver is called, so that the line it prints ends up in messages.
    const CapturedLines lines;
    Solved(0, 0, 1, 0, kCylindricalBessel, kBothValues, 1);
    EXPECT_THAT(lines.messages, testing::HasSubstr("result -2"));
}

}  // namespace
