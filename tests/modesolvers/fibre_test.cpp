#include "guidescripts.h"
#include "wx/wglib/engines/wgcalcengine.h"
#include "wx/wglib/engines/wgenginecache.h"
#include "wx/wglib/fibre/stepindexfibre.h"
#include "wx/wglib/modes/wgevlist.h"
#include "wx/wglib/profiles/wgvmprofile.h"
#include "wx/wglib/roots/rootfinder.h"

using testing::HasSubstr;

namespace {

class Fibre : public GuideScripts {
protected:
    void AddSingleModeFibre() { AddFibre(4.1, 1.4504, 20, 1.4447, 1.55); }
};

TEST_F(Fibre, FindsTheFundamentalAmongHundredsOfModes) {
    AddFibre(25, 1.4735, 62.5, 1.46, 0.85);
    ASSERT_EQ(Number("e.update(); e.nevals()"), 2);
    EXPECT_NEAR(At<wgEVlist>("e").entries[2].mode.getBeta().real() * 0.85 / (2 * std::numbers::pi), 1.47344554, 1e-8);
    EXPECT_EQ(Number("e.list[1].modedata.tefrac"), 0);
    EXPECT_EQ(Number("e.list[2].modedata.tefrac"), 100);
    EXPECT_EQ(Number("e.svp.solvid=18; e.update(); e.nevals()"), 1);
}

TEST(StepIndexFibre, SolvesWeakAndVeryThickCores) {
    // V and u, solved with scipy.
    const std::pair<double, double> cases[] = {{0.5, 0.499999764804}, {1, 0.979310766796},   {2.4, 1.645310886331},
                                               {11, 2.203117945914},  {100, 2.381013079267}, {2000, 2.403623745521}};
    for (const auto& [v, u] : cases) {
        const StepIndexFibre fibre{v, 1.25, 0.75, 1};
        EXPECT_NEAR(std::sqrt(fibre.USquared(fibre.FindFundamental().value())), u, v > 1000 ? 1e-8 : 1e-10) << v;
    }
    EXPECT_FALSE((StepIndexFibre{0.05, 1.25, 0.75, 1}.FindFundamental()));
}

TEST_F(Fibre, HasTheGroupIndexAndDispersionOfItsEquation) {
    AddSingleModeFibre();
    // From the equation, with scipy.
    for (const int evaltype : {0, 1}) {
        WgSolverSettings.evaltype = evaltype;
        Do("e.unalloc(); e.update(); e.list[1].modedata.update(1)");
        EXPECT_NEAR(Number("e.list[1].modedata.neffg"), 1.4509269, 1e-6);
        EXPECT_NEAR(Number("e.list[1].modedata.dispersion"), -4.3263, 0.005);
    }
}

TEST_F(Fibre, TheGroupIndexHoldsTheDispersionOfItsMaterials) {
    AddFibre(25, 1, 40, 1, 1.55);
    Do("g.setmaterbase(materials.mat); g.layers[1].material=InP; e.update()");
    const double n = Index(1), group = Number("e.list[1].modedata.update(1); e.list[1].modedata.neffg");
    Do("e.svp.lambda=1.55*1.01; e.update()");
    const double longer = Index(1);
    Do("e.svp.lambda=1.55*0.99; e.update()");
    EXPECT_NEAR(group, n - (longer - Index(1)) / 0.02, 1e-5);
    EXPECT_GT(group, n + 0.05);
}

TEST_F(Fibre, FieldsHaveNoDivergenceAndAreOrthonormal) {
    AddSingleModeFibre();
    Do("e.rvp.nx=100; e.rvp.ny=100; e.update()");
    for (const int mode : {1, 2}) {
        for (const double x : {22.0, 26.0}) {
            ExpectNoDivergence(mode, 1, x, 21.5, 5e-3);
            ExpectNoDivergence(mode, 4, x, 21.5, 5e-3);
        }
    }
    EXPECT_LT(Number("e.calcevlisterr(); e.evlisterr"), 1e-3);
    const auto& profile = At<wgVMProfile>("e.list[2].profile.data");
    EXPECT_NEAR(wgCalcVMPOverlap(profile, profile).real(), 1, 1e-5);
    EXPECT_NEAR(profile.appliedFactor.real(), 1, 1e-4);  // the engine's own normalisation is right too

    auto& list = At<wgEVlist>("e");
    list.profilesStage.Update();
    ASSERT_EQ(list.overlapMatrix.rows(), 2);
    EXPECT_NEAR(std::abs(list.overlapMatrix(2, 2)), 1, 1e-5);
}

TEST_F(Fibre, PolishingFollowsAChangeAndKeepsBothPolarisations) {
    AddSingleModeFibre();
    Do("e.update(); e.svp.lambda=1.5501; e.polishevs()");
    auto& list = At<wgEVlist>("e");
    ASSERT_EQ(list.CountActiveEV(), 2);
    const double polished = list.entries[1].mode.GetEvReal();
    Do("e.unalloc(); e.update()");
    EXPECT_NEAR(polished, list.entries[1].mode.GetEvReal(), 1e-10);

    // With such a core, the nearest root is that of another round mode.
    Do("g.layers[1].size=12; e.polishevs()");
    const double thick = list.entries[1].mode.GetEvReal();
    Do("e.unalloc(); e.update()");
    EXPECT_NEAR(thick, list.entries[1].mode.GetEvReal(), 1e-10);
}

TEST_F(Fibre, EachPolarisationHasItsOwnIndexAndMustLieInTheWindow) {
    AddSingleModeFibre();
    Do("e.update()");
    const double round = Index(1);
    Do("g.layers[1].nr22=1.4508; g.layers[2].nr22=1.4451; e.update()");
    EXPECT_NEAR(Index(1), round + 4e-4, 1e-6);
    EXPECT_EQ(Number("e.list[1].modedata.tefrac"), 0);
    EXPECT_NEAR(Index(2), round, 1e-9);

    Do(ktFormat("e.rvp.evstart=%.17g; e.unalloc(); e.update()", 2 * std::numbers::pi / 1.55 * (round + 2e-4)).Str());
    EXPECT_EQ(Number("e.nevals()"), 1);

    // A fibre may guide only one of them.
    Do("e.rvp.evstart=1e50; g.layers[1].nr22=1.4451; e.update()");
    EXPECT_EQ(Number("e.nevals()"), 1);
    EXPECT_EQ(Number("e.list[1].modedata.tefrac"), 100);
}

TEST_F(Fibre, AGuessOutsideTheGuidedRangeIsNoMode) {
    AddSingleModeFibre();
    Do("e.update()");
    auto& list = At<wgEVlist>("e");
    const wgEval& mode = list.entries[1].mode;
    wgEngineCache engines(list.guide);
    auto& engine = dynamic_cast<wgRCalcEngine&>(*engines.GetEngine(mode.svp.solvid));
    engine.SetCalcParms(mode.svp);

    const double root = mode.GetEvReal();
    wgEval guess = mode, found;
    for (const double x : {root + 5, root - 5}) {
        guess.SetRealRaw(x, mode.svp);
        EXPECT_TRUE(engine.FindRoot(found, guess, 100, false).IsEmpty());
        EXPECT_TRUE(engine.FindRoot(found, guess, 100, true).IsEmpty());
        EXPECT_TRUE(wgHomeOnRoot(found, x - 1, x, x + 1, engine).IsEmpty());
    }
    guess.SetRealRaw(root + 0.02, mode.svp);
    EXPECT_NEAR(engine.FindRoot(found, guess, 100, true).GetEvReal(), root, 1e-11);
    EXPECT_NEAR(wgHomeOnRoot(found, root - 0.05, root + 0.01, root + 0.05, engine).GetEvReal(), root, 1e-8);
}

TEST_F(Fibre, NamesWhatItCannotSolve) {
    AddSingleModeFibre();
    EXPECT_EQ(FailureOf("g.layers[2].nr11=1.46; g.layers[2].nr22=1.46; e.update()"),
              "Bracketing failure in FWGuide routine\n");
    EXPECT_EQ(Number("e.nevals()"), 0);
    EXPECT_THAT(FailureOf("g.layers[2].nr11=1.44; g.layers[2].size=0; e.update()"), HasSubstr("zero width layer"));
    EXPECT_EQ(FailureOf("g.layers[2].size=9; g.subtype=2; e.update()"),
              "Waveguide is not of the right form for SMF Solver");
}

}  // namespace
