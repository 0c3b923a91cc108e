// Searching, polishing and refusing with the finite-difference solver.

#include <cmath>

#include "common/process/ktrun.h"
#include "fdmguides.h"
#include "wx/wglib/engines/wgenginecache.h"
#include "wx/wglib/fdm/fdmengine.h"
#include "wx/wglib/fdm/mirrorblocks.h"

namespace {

using testing::DoubleNear;
using testing::HasSubstr;
using testing::Pointwise;

class FdmSearch : public FdmGuides {
protected:
    wgFDMEngineR& EngineOf(wgEngineCache& cache, const wgEval& mode) {
        auto& engine = dynamic_cast<wgFDMEngineR&>(*cache.GetEngine(mode.svp.solvid));
        engine.SetCalcParms(mode.svp);
        engine.SetEval(mode, wgCalcEngine::kWholeMode);
        engine.Evaluate();
        return engine;
    }

    /// All components of a mode on a line through the wire's right half, relative to the largest value.
    std::vector<double> FieldOf(int n) {
        wgEngineCache cache(List().guide);
        wgFieldLine line(20);
        EngineOf(cache, List().entries[n].mode).AmplitudeLine(1.13, 0.1, 1.5, 20, line, kAllFields);
        const double peak = std::ranges::max(line.values[kEx], {}, [](double v) { return std::abs(v); });
        std::vector<double> field;
        for (FieldComponent component : kFieldComponents)
            for (double value : line.values[component]) field.push_back(value / peak * (component >= kHx ? 100 : 1));
        return field;
    }
};

TEST_F(FdmSearch, WindowsOfIndexAndPolarisationPickFromTheSameModes) {
    NewWire();
    const std::vector<double> all = Solve(30, 30, 8);
    ASSERT_EQ(all.size(), 8u);
    std::vector<double> te;
    for (int n = 0; n < 8; ++n)
        if (List().entries[n + 1].mode.modedata.tefrac >= 60) te.push_back(all[n]);
    const double k0 = List().entries[1].mode.ko();

    NewWire();
    Do(Text("e.rvp.evstart=%.17g", k0 * (all[1] + all[2]) / 2));
    EXPECT_THAT(Solve(30, 30, 4), Pointwise(DoubleNear(1e-10), std::vector(&all[2], &all[6])));

    for (int wanted : {0, 10}) {
        NewWire();
        Do(Text("e.rvp.evend=%.17g", k0 * (all[2] + all[3]) / 2));
        EXPECT_THAT(Solve(30, 30, wanted), Pointwise(DoubleNear(1e-10), std::vector(&all[0], &all[3])));
    }

    NewWire();
    Do("e.rvp.mintefrac=60");
    EXPECT_THAT(Solve(30, 30, static_cast<int>(te.size())), Pointwise(DoubleNear(1e-10), te));

    // Asking for more goes on from the last mode.
    NewWire();
    for (int wanted : {1, 2, 5, 8})
        EXPECT_THAT(Solve(30, 30, wanted),
                    Pointwise(DoubleNear(1e-10), std::vector(all.begin(), all.begin() + wanted)));
}

TEST_F(FdmSearch, SymmetryPlanesUnfoldToTheFieldOfTheWholeWindow) {
    // With a metal plane on the right and a magnetic one on top, 30 x 30 has the nodes of the whole 30 x 31.
    NewWire();
    const double whole = Solve(30, 31, 1).at(0);
    const std::vector<double> wholeField = FieldOf(1);

    Do("e.svp.hsymmetry=3; e.svp.vsymmetry=3");
    const std::vector<double> indices = Solve(30, 30, 2);
    EXPECT_NEAR(indices.at(0), whole, 1e-9);
    EXPECT_THAT(FieldOf(1), Pointwise(DoubleNear(1e-7), wholeField));
    EXPECT_LT(List().entries[2].mode.modedata.tefrac, 20);

    SaveAndReopen();
    Do("Ref& g = p.findnode(G1)");
    EXPECT_THAT(FieldOf(1), Pointwise(DoubleNear(1e-7), wholeField));
}

TEST_F(FdmSearch, SymmetricGuidesAreSampledSymmetricallyEvenWithEdgesOnNodes) {
    const auto countBlocks = [&](int cells) {
        Solve(cells, cells, 1);
        wgEngineCache cache(List().guide);
        const wgFDMEngineR& engine = EngineOf(cache, List().entries[1].mode);
        const fdmMesh& mesh = engine.GetMeshes().at(0);
        return SplitByParity(FDMBuildOperator(mesh, {}, engine.k0), mesh, {}).size();
    };
    for (const char* type : {"rectangle", "ellipse"}) {
        NewGuide("mwguideNode", 1.55);
        Do("g.width=2; g.height=2");
        AddShape(type, 1, 1, 1, 0.5, 3);
        AddShape("rectangle", 1, 1, 2, 2, 1.444);
        for (int cells : {20, 21, 40}) EXPECT_EQ(countBlocks(cells), 4u) << type << cells;
    }
    NewWire();
    EXPECT_EQ(countBlocks(40), 4u);
}

TEST_F(FdmSearch, PolishingOnAnotherGridGivesTheModesOfThatGrid) {
    for (const char* change : {"", "g.lhsbc.type=2; g.topbc.pml=0.3", "g.slices[2].width=0.46"}) {
        NewWire();
        Do(change);
        const std::vector<double> searched = Solve(44, 36, 2);

        NewWire();
        Solve(36, 44, 2);
        Do(change);
        Do("e.rvp.nx=44; e.rvp.ny=36");
        List().PolishEVs();
        EXPECT_THAT(Indices(), Pointwise(DoubleNear(1e-9), searched)) << change;
        EXPECT_EQ(Number("e.list[1].nxres"), 44);
    }
}

TEST_F(FdmSearch, PolishingFollowsAModeThroughALargerChange) {
    const auto etch = [&](double depth) { Do(Text("g.slices[1].etch=%g; g.slices[3].etch=%g", depth, depth)); };
    const auto addRib = [&](double depth) {
        NewGuide("rwguideNode", 1.55);
        for (const double width : {1.275, 0.45, 1.275}) AddSlice(width, {{1, 1.444}, {0.22, 3.48}, {1, 1.444}});
        etch(depth);
    };
    addRib(1.12);
    const double searched = Solve(60, 60, 1).at(0);

    addRib(1.22);
    Solve(60, 60, 1);
    etch(1.12);
    List().PolishEVs();
    EXPECT_THAT(Indices(), Pointwise(DoubleNear(1e-9), std::vector{searched}));
}

TEST_F(FdmSearch, APmlOnlyMovesItsWallAndOnlyWhileItIsThere) {
    NewSlab(false, 1.55, {1, 1.5}, {2.5, 1.45});
    const double wide = SlabIndex(false, true, 240);
    NewSlab(false, 1.55, {1, 1.5}, {1.5, 1.45});
    const double narrow = SlabIndex(false, true, 160);

    Do("g.botbc.pml=1.01; g.topbc.pml=1.01");
    EXPECT_NEAR(SlabIndex(false, true, 160), wide, 1e-10);
    EXPECT_THAT(calcDiagnostics.GetLines(), testing::Contains(HasSubstr("pml's ignored by real solver")));
    Do("g.botbc.pml=0; g.topbc.pml=0");
    EXPECT_NEAR(SlabIndex(false, true, 160), narrow, 1e-10);
}

TEST_F(FdmSearch, APmlWidensTheWindowAlikeOnEverySide) {
    const auto solve = [&](bool isTurnedX, bool isTurnedY) {
        NewGuide("rwguideNode", 1.55);
        AddSlices({{0.3, {{0.33, 1.444}, {0.2, 2}, {0.47, 1}}},
                   {0.5, {{0.33, 1.444}, {0.4, 3}, {0.27, 1}}},
                   {0.07, {{0.33, 1.444}, {0.11, 3}, {0.56, 1}}}},
                  isTurnedX, isTurnedY);
        Do(isTurnedX ? "g.lhsbc.pml=0.3" : "g.rhsbc.pml=0.3");
        Do(isTurnedY ? "g.botbc.pml=0.2" : "g.topbc.pml=0.2");
        return Solve(40, 44, 2);
    };
    const std::vector<double> indices = solve(false, false);
    EXPECT_THAT(solve(true, false), Pointwise(DoubleNear(1e-9), indices));
    EXPECT_THAT(solve(false, true), Pointwise(DoubleNear(1e-9), indices));
}

TEST_F(FdmSearch, WhatCannotBeSolvedIsRefusedByItsCause) {
    const std::pair<const char*, const char*> cases[] = {
        {"e.rvp.nx=100000; e.rvp.ny=100000", "Out of memory"},
        {"g.lhsbc.pml=1e30", "Out of memory"},
        {"e.rvp.nx=8; e.rvp.ny=8; e.rvp.maxnmodes=19", "increase the resolution"},
        {"e.rvp.maxnmodes=0", "bad eff-index range"},
        {"g.lhsbc.type=3", "periodic one opposite"},
        {"g.lhsbc.type=3; g.rhsbc.type=3; e.svp.hsymmetry=1", "no symmetry plane"},
        {"g.lhsbc.type=5; g.lhsbc.par=1", "between -1 and 1"},
        {"g.lhsbc.type=2; e.svp.hsymmetry=1", "left and right boundaries must be identical"},
        {"g.topbc.pml=1; e.svp.vsymmetry=3", "top and bottom boundaries must be identical"},
        {"e.svp.hcurv=0.1; e.svp.hsymmetry=1", "bent waveguides"},
        {"e.svp.hcurv=1.5", "centre of its bend"},
        {"g.slices[1].layers[1].nr33=0", "permittivity of 0"},
        {"e.svp.buff=\"V1 4 4 1\"", "too many vertical layers"},
        {"e.svp.buff=\"V1 4 4 2\"", "too many slices"},
        {"e.svp.buff=\"V1 4 4 7\"", "invalid settings"},
        {"g.slices[1].width=-1", "invalid size"},
    };
    for (const auto& [statements, message] : cases) {
        NewWire();
        Do(std::string("e.rvp.nx=20; e.rvp.ny=20; e.rvp.maxnmodes=2; ") + statements);
        EXPECT_THAT(FailureOf("e.update()"), HasSubstr(message)) << statements;
        EXPECT_THAT(Indices(), testing::IsEmpty()) << statements;
    }
}

TEST_F(FdmSearch, ASearchForWhatDoesNotExistEnds) {
    NewWire();
    Do("e.svp.solvid=23; e.rvp.maxtefrac=1");
    EXPECT_THAT(Solve(2, 6, 1), testing::IsEmpty());
    EXPECT_THAT(calcDiagnostics.GetLines(), testing::IsSupersetOf({HasSubstr("Resolution cannot be less than 4"),
                                                                   HasSubstr("Increase resolution")}));
}

TEST_F(FdmSearch, TheSettingsTextIsBroughtIntoRange) {
    const std::pair<const char*, const char*> cases[] = {
        {"V1 5000 1 0 3 0.5 100", "V1 4000 4 0 100 0.100000 64"},
        {"V1 100 4", "V1 100 4 0 100 0.000100 16"},
        {"V3 2 300 300", "V1 2 4 0 100 0.000100 16"},
    };
    for (const auto& [given, normalised] : cases) {
        wgSolverParms parms;
        parms.solvid = solverid::kFiniteDifference | solverid::kVectorial;
        parms.buff = given;
        wgFDMEngineInfo().NormaliseParms(parms, false);
        EXPECT_STREQ(parms.buff.Chars(), normalised);
    }
}

/// A user who presses Stop as soon as the gauge has begun to move.
class ImpatientUser final : public RunDisplay {
public:
    ImpatientUser() { Install(this); }
    ~ImpatientUser() { Install(nullptr); }

    void OnRunStarted() override {}
    void OnRunEnded(bool) override {}
    void OnRunTick() override {}
    void OnRunProgress(int percent) override {
        if (percent == 0) return;
        error.set("stopped\n");
        error.code = kErrorUserAbort;
    }
};

TEST_F(FdmSearch, ALongSearchShowsProgressStopsAndCanBeRepeated) {
    NewWire();
    Do("e.rvp.nx=200; e.rvp.ny=200; e.rvp.maxnmodes=60");
    {
        const ImpatientUser user;
        EXPECT_THAT(FailureOf("e.update()"), HasSubstr("stopped"));
    }
    EXPECT_EQ(running, 0);
    EXPECT_LT(Indices().size(), 60u);
    EXPECT_EQ(Solve(30, 30, 2).size(), 2u);
}

}  // namespace
