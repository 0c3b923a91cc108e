#include <numbers>

#include "materialfixture.h"

using testing::HasSubstr;

// The hook of the address sanitizer, which sees every allocation.
extern "C" [[gnu::weak]] int __sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void*, std::size_t),
                                                                       void (*)(const volatile void*));

namespace {

using Models = MaterialFixture;
using std::numbers::pi;

constexpr const char* kBorosilicateCrown =
    "RIX_EXPRESSION \"sqrt(1 + 1.03961212*lambda**2/(lambda**2-0.00600069867)"
    " + 0.231792344*lambda**2/(lambda**2-0.0200179144) + 1.01046945*lambda**2/(lambda**2-103.560653))\"";

std::array<double, 3> Components(const DStensor& tensor) {
    return {tensor.xx, tensor.yy, tensor.zz};
}

auto AreNear(std::array<double, 3> expected, double tolerance = 1e-12) {
    return testing::Pointwise(testing::DoubleNear(tolerance), expected);
}

TEST_F(Models, IndicesAgreeWithPublishedValues) {
    const struct {
        const char* keywords;
        double mx, lambda, n, tolerance;
    } cases[] = {
        // Fused silica: Malitson 1965. Germania: Fleming 1984.
        {"ANAL_SILICA1 20 0", 0, 0.404656, 1.469618, 2e-6},
        {"ANAL_SILICA1 20 0", 0, 0.587561, 1.458464, 2e-6},
        {"ANAL_SILICA1 20 0", 0, 1.55, 1.444024, 2e-6},
        {"ANAL_SIO2GEO2A 20 0", 1, 1.55, 1.5871, 2e-4},
        // N-BK7 at the lines F, d and C: Schott's data sheet.
        {kBorosilicateCrown, 0, 0.4861327, 1.52238, 1e-5},
        {kBorosilicateCrown, 0, 0.5875618, 1.51680, 1e-5},
        {kBorosilicateCrown, 0, 0.6562725, 1.51432, 1e-5},
        // Silicon: Li 1980.
        {"ANAL_SILICON1 20 0", 0, 1.55, 3.4757, 2e-4},
        {"ANAL_SILICON1 20 0", 0, 2, 3.4510, 2e-4},
        // The alloys against measurements, within what the models achieve: GaAs, Al(0.3)GaAs and AlAs,
        {"ANAL_ALGAAS 25 0", 0, 0.9, 3.59, 0.02},
        {"ANAL_ALGAAS 25 0", 0.3, 0.9, 3.385, 0.02},
        {"ANAL_ALGAAS 25 0", 1, 0.9, 2.97, 0.03},
        // InP and the quaternary with its gap at 1.3 um, and InAlAs.
        {"ANAL_INGAASP1 27 0", 0, 1.55, 3.167, 0.02},
        {"ANAL_INGAASP2 27 0", 0, 1.55, 3.167, 0.005},
        {"ANAL_INGAASP2 27 0", 0, 1.3, 3.205, 0.005},
        {"ANAL_INGAASP1 27 1", 1.3, 1.55, 3.39, 0.02},
        {"ANAL_INGAASP2 27 1", 1.3, 1.55, 3.39, 0.01},
        {"ANAL_INGAALAS1 25 0", 1, 1.55, 3.20, 0.005},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(Define(c.keywords).nr(c.mx, c.lambda, kOwnTemperature), c.n, c.tolerance)
            << c.keywords << ' ' << c.mx;
}

TEST_F(Models, BandGapsAndTemperatureAgreeWithPublishedValues) {
    EXPECT_NEAR(Define("ANAL_ALGAAS 25 0").Eg(0.3, 0, 0, 25), 1.85, 0.01);
    EXPECT_NEAR(Define("ANAL_INGAASP1 27 0").Eg(1, 0, 0, kOwnTemperature), 0.75, 0.001);
    EXPECT_NEAR(Define("ANAL_INGAALAS1 27 0").Eg(1, 0, 0, 27), 1.46, 0.005);
    const MaterB& silicon = Define("ANAL_SILICON1 20 0");
    EXPECT_NEAR((silicon.nr(0, 1.55, 30) - silicon.nr(0, 1.55, 10)) / 20, 1.8e-4, 1e-5);
    EXPECT_NEAR(Define("ANAL_SIO2GEO2B 125 0").nr(0, 1.55, kOwnTemperature), 1.444024 + 1.2e-3, 1e-5);
    const MaterB& quaternary = Define("ANAL_INGAASP1 25 1");
    EXPECT_NEAR(quaternary.Eg(1.3, 0, 0, 75) - quaternary.Eg(1.3, 0, 0, 25), -50 * 3.2e-4, 2e-3) << "a given gap";
    EXPECT_GT(quaternary.nr(1.3, 1.55, 75), quaternary.nr(1.3, 1.55, 25) + 50 * 1e-4);
}

TEST_F(Models, LithiumNiobateFollowsItsCut) {
    constexpr double kOrdinary = 2.2112, kExtraordinary = 2.1381;
    const auto indices = [&](std::string cut) {
        return Components(Define("ANAL_LINBO3 25 " + cut).nrani(0, 1.55, 25));
    };
    EXPECT_THAT(indices("<XCUT>"), AreNear({kExtraordinary, kOrdinary, kOrdinary}, 5e-4));
    EXPECT_THAT(indices("\n<zcut>"), AreNear({kOrdinary, kExtraordinary, kOrdinary}, 5e-4));
    EXPECT_THAT(indices("<(1 0 0) (0 1 0)\n(0 0 1)>"), AreNear({kOrdinary, kOrdinary, kOrdinary}, 5e-4));
}

TEST_F(Models, BandGapWavelengthGivesTheSameIndexAsItsComposition) {
    for (const std::string alloy : {"ANAL_ALGAAS", "ANAL_INGAASP1", "ANAL_INGAASP2"}) {
        for (double mx : {0.0, 0.3, 0.8}) {
            const MaterB& byComposition = Define(alloy + " 25 0");
            const double gapWavelength = 1.2398520662732015 / byComposition.Eg(mx, 0, 0, 25);
            const double n = byComposition.nr(mx, 1.7, 70);
            EXPECT_NEAR(Define(alloy + " 25 1").nr(gapWavelength, 1.7, 70), n, 1e-10) << alloy;
        }
    }
}

TEST_F(Models, GroupIndexIsTheDerivativeOfTheIndex) {
    for (const char* keywords : {"ANAL_SILICA1 20 0", "ANAL_ALGAAS 25 0", "ANAL_INGAASP2 25 0", kBorosilicateCrown}) {
        const MaterB& m = Define(keywords);
        const double slope = (m.nr(0.3, 1.551, 25) - m.nr(0.3, 1.549, 25)) / 0.002;
        EXPECT_NEAR(m.ng(0.3, 1.55, 25), m.nr(0.3, 1.55, 25) - 1.55 * slope, 2e-5) << keywords;
    }
    EXPECT_NEAR(Define("ANAL_SILICA1 20 0").ng(0, 1.55, 20), 1.4626, 1e-4);
    EXPECT_EQ(Define("LAMBDA_REF 1\nNG_POLYL 2 3 0.5").ng(0, 2, 20), 4);
    EXPECT_EQ(Define("NGROUP_EXPRESSION \"T\"").ng(0, 2, kOwnTemperature), 25);
}

TEST_F(Models, AFailureLeavesThePreviousIndex) {
    const std::pair<const char*, const char*> cases[] = {
        {"ANAL_ALGAAS 25 0", "Photon energy was above bandgap of AlGaAs(0.25)"},
        {"ANAL_INGAASP1 25 0", "Photon energy was above bandgap in M(0.25)"},
        {"ANAL_INGAASP2 25 0", "Photon energy was above bandgap in M(0.25)"},
        {"RIX_A1L 1 0.26\nRIX_ANISOPOLYX dn_xx 1 1", "Material \"M\" has no refractive index at 0.5 um\n"}};
    for (const auto& [keywords, message] : cases) {
        const MaterB& m = Define(keywords);
        const double before = m.nr(0.25, 1.55, 25);
        EXPECT_EQ(m.nr(0.25, 0.5, 25), before);
        EXPECT_EQ(TakeError(), message);
    }
    for (const char* keywords : {"ANAL_INGAASP1 25 1", "ANAL_INGAASP2 25 1"}) {
        Define(keywords).nr(5, 6, 25);  // no composition has so small a gap
        EXPECT_EQ(TakeError(), "Photon energy was above bandgap in M(5)");
    }
    Define("RIX_EXPRESSION \"2*unknown\"").nr(0, 1, 25);
    EXPECT_THAT(TakeError(), HasSubstr("unknown"));
}

TEST_F(Models, WhatIsNotDefinedIsReportedOnce) {
    const MaterB& m = Define("");
    EXPECT_EQ(m.nr(0, 1, 25), 1);
    for (const double density : {1, 2}) EXPECT_EQ(m.Eg(0, 0, density, 25), 1);
    EXPECT_EQ(m.Chi3(0, 0, 1, 25), 0);
    m.YM(0, 0);
    EXPECT_EQ(TakeError(),
              "Egap undefined in material \"M\"\nChi3 undefined in material \"M\"\n"
              "No Youngs Modulus set in material \"M\"");
}

TEST_F(Models, TablesGiveIndexAndLoss) {
    const std::tuple<const char*, double, double, double> rows[] = {
        {"ANAL_GOLD", 1.512, 0.537, 9.58},   {"ANAL_ALUMINIUM", 1.55, 1.44, 16},
        {"ANAL_SILVER", 1.55, 0.469, 9.32},  {"ANAL_ALUMINIUM2", 1.242064017, 1.061, 12.2},
        {"ANAL_NICKEL", 1.55, 3.38, 6.82},   {"ANAL_PLATINUM", 1.512, 5.17, 7.01},
        {"ANAL_TUNGSTEN", 1.494, 2.47, 4.47}};
    for (const auto& [keyword, lambda, n, k] : rows) {
        const MaterB& metal = Define(keyword);
        EXPECT_DOUBLE_EQ(metal.nr(0, lambda, 25), n) << keyword;
        EXPECT_DOUBLE_EQ(metal.alpha(0, lambda, 25, 0), 4 * pi * k / lambda) << keyword;
    }
    EXPECT_DOUBLE_EQ(Define("ANAL_SILICON2").alpha(0, 0.4, 25, 0), 9.52);
}

TEST_F(Models, NoneOfThePassiveMaterialsAmplifies) {
    for (const char* keyword :
         {"ANAL_GOLD", "ANAL_SILVER", "ANAL_ALUMINIUM", "ANAL_ALUMINIUM2", "ANAL_PLATINUM", "ANAL_TUNGSTEN",
          "ANAL_NICKEL", "ANAL_SILICON2", "ANAL_SIO2GEO2A 25 0", "ANAL_SIO2GEO2B 25 0"}) {
        const MaterB& material = Define(keyword);
        for (double lambda = 0.2; lambda < 20; lambda *= 1.002)
            ASSERT_GE(material.alpha(0.05, lambda, 25, 0), 0) << keyword << " at " << lambda;
    }
}

TEST_F(Models, DispersivePermittivities) {
    constexpr double kLambda = 1.8836515673088531;  // an angular frequency of 1000
    const std::pair<const char*, std::complex<double>> cases[] = {
        {"PERMITTIVITY_DEBYE 2 3 1 0 2 0.001", {5, 1}},
        {"PERMITTIVITY_DEBYE 0", 1},
        {"PERMITTIVITY_DRUDELORENTZ 0 1000 2000", {-1, 2}},
        {"PERMITTIVITY_DRUDELORENTZ 0 0 2000", -3},
        {"PERMITTIVITY_DRUDELORENTZ -1 0 2000", 1},
        {"PERMITTIVITY_DRUDELORENTZ 2 2\n3e6 0 2000\n2e5 100 1000", {3, 1}},
        {"PERMITTIVITY_EXPRESSION \"T-29\"", -4}};
    for (const auto& [keywords, eps] : cases) {
        const MaterB& m = Define(keywords);
        const std::complex<double> index(m.nr(0, kLambda, 25), m.alpha(0, kLambda, 25, 0) * kLambda / (4 * pi));
        EXPECT_LT(std::abs(m.eps(0, 0, kLambda, 25) - eps), 1e-12) << keywords;
        EXPECT_LT(std::abs(index - std::sqrt(eps)), 1e-12) << keywords;
    }

    const MaterB& leftHanded = Define("PERMITTIVITY_DRUDELORENTZ 0 1 2000\nPERMEABILITY_DRUDELORENTZ 0 1 2000");
    EXPECT_NEAR(leftHanded.nr(0, kLambda, 25), -3, 1e-4);
    EXPECT_GT(leftHanded.alpha(0, kLambda, 25, 0), 0);
    EXPECT_TRUE(leftHanded.useEpsilonFn());
}

TEST_F(Models, Anisotropy) {
    const MaterB& m = Define(
        "RIX_POLYL 1 3\nRIX_ANISOTROPIC dnxx = 0.1 DNzz=-0.2 dnxy = 9\nRIX_ANISOPOLYX dn_yy 2 0 1\n"
        "MATLOSS_POLYX 1 2e4\nMATLOSS_EYFRAC 0.5\nMATLOSS_ANISOTROPIC dazz = 1e4\nRIX_DC 3.5 dnxx = 0.1 dnzz = -0.2");
    EXPECT_THAT(Components(m.nrani(0.5, 1, 25)), AreNear({3.1, 3.5, 2.8}));
    EXPECT_THAT(Components(m.alphaani(0, 1, 25)), AreNear({3, 1, 3}));
    EXPECT_THAT(Components(m.nrDC(0, 0)), AreNear({3.6, 3.5, 3.3}));
    EXPECT_THAT((std::array{m.alpha(0, 1, 25, 1), m.alpha(0, 1, 25, 2), m.alpha(0, 1, 25, 3)}), AreNear({3, 1, 2}));
}

TEST_F(Models, FieldAndStressChangeTheIndex) {
    DStensor change = 7.0;
    // The X cut puts the crystal's z axis along x and its x axis along y.
    Define("RIX_EOCOEF <XCUT> r11 = 10 r22 = 20 r33 = 30 // pm/V").eo_dnr(change, 2.0, 1, 10, 100);
    EXPECT_THAT(Components(change), AreNear({-4 * 30e-6, -4 * 10e-6 * 10, 7}));

    const MaterB& glass =
        Define("RIX_PHOTOELCOEF <ZCUT> r11 = 0.1 r12 = 0.3 r66 = 9\nYOUNGS_MODULUS 4\nPOISSON_RATIO 0.25");
    glass.str_dnr(change, 2.0, 1e6, 0, 0);
    EXPECT_THAT(Components(change), AreNear({0.05e-3, -0.2e-3, 7}));
}

TEST_F(Models, GainLaws) {
    const MaterB& m = Define("GAINL_POLYN_TE 1e18 5e-16 3 0.1 //note 0.2\nGAIN_LOGN_TM 2e18 3");
    EXPECT_DOUBLE_EQ(m.Gainz(2e6, 1, 25, kMaterialTE), 0.05 * (1 + 0.1 * 4 + 0.2 * 8));
    EXPECT_DOUBLE_EQ(m.Gaint(4e6, 1, 25, kMaterialTM), 6e6 * std::log(2));
    EXPECT_DOUBLE_EQ(m.Gaint(0, 1, 25, kMaterialTM), -6e6);
    EXPECT_EQ(m.Gainz(1, 1, 25, kMaterialTM), 0);
    EXPECT_EQ(m.Gaint(1, 1, 25, 3), 0);
    EXPECT_EQ(TakeError(), "GAINL_xxx expected in material\nGAINT_xxx expected in material\n");

    MaterB corrected("C");
    corrected.Copy(Define("GAINL_LOGN 1e18 1e-8\nLAMBDA_REF 1"));
    corrected.gainLambdaCountTM = 2;
    corrected.gainLambdaPolyTM[1] = 4;
    EXPECT_DOUBLE_EQ(corrected.Gainz(1e6, 1.5, 25, kMaterialTM), -1);
}

TEST_F(Models, EvaluationDoesNotAllocate) {
    if (!__sanitizer_install_malloc_and_free_hooks) GTEST_SKIP() << "needs the address sanitizer";
    static thread_local int allocations = 0;
    __sanitizer_install_malloc_and_free_hooks([](const volatile void*, std::size_t) { ++allocations; },
                                              [](const volatile void*) {});
    for (const char* keywords : {"RIX_POLYL 1 3.2", "ANAL_SILICA1 20 0", kBorosilicateCrown, "ANAL_ALGAAS 25 1",
                                 "ANAL_GOLD", "RIX_FUNCXY SPLINE2D\n2 2 0 1 0 1\n1 2\n3 4\nENDDEF"}) {
        const MaterB& m = Define(keywords);
        m.nr(0.8, 1.3, 25);  // compiles a formula
        ASSERT_GT(std::exchange(allocations, 0), 0);
        m.nrani(0.7, 1.55, 25);
        m.ng(0.7, 1.55, 25);
        m.alphaani(0.7, 1.55, 25);
        EXPECT_EQ(allocations, 0) << keywords;
    }
}

}  // namespace
