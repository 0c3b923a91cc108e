#include <filesystem>
#include <fstream>

#include "exactslab.h"
#include "guidescripts.h"
#include "wx/wglib/effidx/effidxparms.h"
#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/guides/rwggenerator.h"
#include "wx/wglib/modes/wgevlist.h"
#include "wx/wglib/profiles/wgvmprofile.h"

using testing::HasSubstr;

namespace {

constexpr double kPi = std::numbers::pi, kK0 = 2 * kPi / 1.55;

class EffectiveIndex : public GuideScripts {
protected:
    /// 3.38 in 3.17, a film of 0.4 um that is 0.25 um thick beside the rib.
    void AddBuriedRib() { AddRidge({{8, 3.17}, {0.4, 3.38}, {8, 3.17}}, 2, 15, 8.15); }

    static double ExactBuriedRib(bool quasiTM, double width = 2) {
        const double inside = ExactSlabIndex(3.17, 3.38, 3.17, 0.4, 1.55, quasiTM);
        const double beside = ExactSlabIndex(3.17, 3.38, 3.17, 0.25, 1.55, quasiTM);
        return ExactSlabIndex(beside, inside, beside, width, 1.55, !quasiTM);
    }

    int FirstQuasiTM() {
        int number = 1;
        while (Number(Mode(number) + ".modedata.tefrac") != 0) ++number;
        return number;
    }
};

TEST_F(EffectiveIndex, SolvesTheSiliconWire) {
    AddSiliconWire();
    EXPECT_EQ(Number("e.update(); e.nevals()"), 10);
    EXPECT_NEAR(Index(1), 2.419, 5e-4);
    EXPECT_EQ(Number("e.list[1].modedata.tefrac"), 100);
    EXPECT_EQ(Number("e.list[1].vord"), 1);
    EXPECT_NEAR(Index(FirstQuasiTM()), 1.824, 5e-4);
}

TEST_F(EffectiveIndex, AgreesWithTheTextbookEquationsAppliedTwice) {
    AddBuriedRib();
    Do("e.update()");
    EXPECT_NEAR(Index(1), ExactBuriedRib(false), 1e-7);
    EXPECT_NEAR(Index(FirstQuasiTM()), ExactBuriedRib(true), 1e-7);
}

TEST_F(EffectiveIndex, ADeepRibOfSeveralVerticalModesAgreesWithThoseEquationsToo) {
    for (const double beside : {0.38, 0.42, 0.6}) {
        AddRidge({{6, 3.3}, {1.07, 3.45}, {1.5, 1}}, 2, 8, 1.5 + 1.07 - beside);
        Do("e.svp.lambda=1.3; e.update()");
        const auto slabIndex = [](double thickness) { return ExactSlabIndex(3.3, 3.45, 1, thickness, 1.3, false); };
        const double expected = ExactSlabIndex(slabIndex(beside), slabIndex(1.07), slabIndex(beside), 2, 1.3, true);
        EXPECT_NEAR(Index(1), expected, 1e-6) << beside;
    }
}

TEST_F(EffectiveIndex, AWideStripAgreesWithThoseEquationsInTMToo) {
    AddRidge({{2, 1.45}, {0.663, 2}, {1.5, 1}}, 2.97, 3, 2.163);
    Do("e.svp.lambda=1.304; e.rvp.maxtefrac=50; e.update()");
    const double inside = ExactSlabIndex(1.45, 2, 1, 0.663, 1.304, true);
    const double beside = ExactSlabIndex(1, 1.45, 1, 4, 1.304, true);  // the wall mirrors the oxide
    EXPECT_NEAR(Index(1), ExactSlabIndex(beside, inside, beside, 2.97, 1.304, false), 1e-6);
}

TEST_F(EffectiveIndex, ACoreKeepsItsModeBesideContactsAndSubstratesThatGuideLightToo) {
    double core = 0;
    for (const auto& [substrate, contact, air] :
         {std::tuple{0.0, 0.0, 0.3}, {0.0, 0.3, 0.3}, {0.5, 0.3, 0.3}, {0.0, 0.3, 0.0}}) {
        const Layers beside{{substrate, 3.6}, {2, 3.205}, {0.25, 3.36}, {0.4, 3.205}, {1.1 + contact + air, 1}};
        AddGuide("rwguideNode");
        AddSlice(1, 5, beside);
        AddSlice(2, 2, {{substrate, 3.6}, {2, 3.205}, {0.25, 3.36}, {1.5, 3.205}, {contact, 3.6}, {air, 1}});
        AddSlice(3, 5, beside);
        Do("e.svp.solvid=6; e.svp.lambda=1.3; e.rvp.mintefrac=50; e.rvp.maxnmodes=40; e.update()");
        if (core == 0) core = Index(1);

        double nearest = 0;  // the other layers' own modes have another index
        for (int i = 1; i <= Number("e.nevals()"); ++i)
            if (std::abs(Index(i) - core) < std::abs(nearest - core)) nearest = Index(i);
        EXPECT_NEAR(nearest, core, 1e-4) << substrate << ", " << contact << ", " << air;
    }
}

TEST_F(EffectiveIndex, ACoreKeepsItsModeAmongThoseOfAThickSubstrate) {
    double core = 0;
    for (const double substrate : {0, 21, 101}) {
        AddRidge({{substrate, 3.52}, {2, 3.25}, {0.3, 3.4}, {1.5, 3.25}, {0.7, 1}}, 3, 4, 2);
        Do("e.svp.lambda=0.98; e.rvp.mintefrac=50; e.rvp.maxnmodes=100");
        if (core > 0) Do("e.rvp.evstart=" + std::to_string((core + 1e-5) * 2 * kPi / 0.98));
        Do("e.update()");
        if (core == 0) core = Index(1);
        EXPECT_NEAR(Index(1), core, 1e-6) << substrate;
    }
}

TEST_F(EffectiveIndex, ASiliconWireKeepsItsModeAboveItsSubstrate) {
    const double inside = ExactSlabIndex(1.444, 3.48, 1.444, 0.22, 1.55, false);
    const double expected = ExactSlabIndex(1.444, inside, 1.444, 0.45, 1.55, true);
    for (const double substrate : {0.5, 1.0, 2.0}) {
        AddRidge({{substrate, 3.48}, {2, 1.444}, {0.22, 3.48}, {1, 1.444}}, 0.45, 1.275, 1.22);
        Do("e.rvp.mintefrac=50; e.rvp.maxnmodes=40; e.rvp.evstart=" + std::to_string((expected + 1e-3) * kK0));
        Do("e.update()");
        double nearest = 0;
        for (int i = 1; i <= Number("e.nevals()"); ++i)
            if (std::abs(Index(i) - expected) < std::abs(nearest - expected)) nearest = Index(i);
        EXPECT_NEAR(nearest, expected, 1e-3) << substrate;
    }
}

TEST_F(EffectiveIndex, ListsAllModesOfAMetalBoxInOrder) {
    AddGuide("rwguideNode");
    AddSlice(1, 4, {{3, 2}});
    Do("e.svp.solvid=6; e.svp.lambda=1.55; e.rvp.maxnmodes=25; e.update()");

    std::vector<double> exact;
    for (int m = 0; m < 12; ++m) {
        for (int n = 0; n < 12; ++n) {
            const double index =
                std::sqrt(std::max(4 - std::pow(m * kPi / 4 / kK0, 2) - std::pow(n * kPi / 3 / kK0, 2), 0.0));
            exact.insert(exact.end(), (m > 0) + (n > 0), index);
        }
    }
    std::ranges::sort(exact, std::greater());
    ASSERT_EQ(Number("e.nevals()"), 25);
    for (int i = 1; i <= 25; ++i) EXPECT_NEAR(Index(i), exact[i - 1], 1e-7) << i;
}

TEST_F(EffectiveIndex, FollowsAWidthSweepAndWidensItsList) {
    AddBuriedRib();
    Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); g.slices[2].width=w");
    for (const double width : {1.5, 3.0}) {
        Do("e.rvp.maxnmodes=1; v.setvariable(w," + std::to_string(width) + "); e.update()");
        EXPECT_NEAR(Index(1), ExactBuriedRib(false, width), 1e-7);
    }
    Do("e.rvp.maxnmodes=6; e.update()");
    EXPECT_EQ(At<wgEVlist>("e").CountActiveEV(), 6);
    EXPECT_EQ(Number("e.nevals()"), 6);
}

TEST_F(EffectiveIndex, HeedsTheWindowsOfIndexAndPolarisation) {
    AddSiliconWire();
    WgSolverSettings.evaltype = 1;
    Do("e.rvp.maxnmodes=0; e.rvp.evstart=2; e.rvp.evend=1.7; e.update()");
    ASSERT_EQ(Number("e.nevals()"), 1);
    EXPECT_NEAR(Index(1), 1.824, 5e-4);

    Do("e.rvp.maxnmodes=3; e.rvp.evstart=4; e.rvp.evend=0; e.rvp.mintefrac=50; e.update()");
    for (int i = 1; i <= 3; ++i) EXPECT_EQ(Number(Mode(i) + ".modedata.tefrac"), 100);
}

TEST_F(EffectiveIndex, OneSliceIsSolvedAsASlab) {
    AddGuide("rwguideNode");
    AddSlice(1, 1, {{3, 1.444}, {0.22, 3.48}, {3, 1.444}});
    Do("e.svp.solvid=6; e.svp.lambda=1.55; e.svp.buff=\"V3 2 300 300 15 25 0 5 5\"; e.rvp.maxnmodes=5; e.update()");
    EXPECT_NEAR(Index(1), 2.85173899, 1e-7);
    EXPECT_NEAR(Index(2), 2.05628833, 1e-7);
    EXPECT_EQ(Number("e.list[1].dimension"), 2);
    EXPECT_LT(Number("e.calcevlisterr(); e.evlisterr"), 1e-9);
    ExpectNoDivergence(1, 4, 0.5, 3.2, 1e-3);
    ExpectNoDivergence(2, 1, 0.5, 3.2, 1e-3);
}

TEST_F(EffectiveIndex, SlicesOfOneMaterialAreSolvedAsALateralSlab) {
    AddGuide("rwguideNode");
    AddSlice(1, 3, {{1, 1.444}});
    AddSlice(2, 0.22, {{1, 3.48}});
    AddSlice(3, 3, {{1, 1.444}});
    Do("e.svp.solvid=6; e.svp.lambda=1.55; e.svp.buff=\"V3 1 300 300 15 25 0 5 5\"; e.rvp.maxnmodes=2; e.update()");
    EXPECT_NEAR(Index(1), 2.85173899, 1e-7);
    EXPECT_EQ(Number("e.list[1].modedata.tefrac"), 0);
    EXPECT_NEAR(Index(2), 2.05628833, 1e-7);

    Do("g.slices[2].layers[1].nr22=3.3; e.update()");
    EXPECT_NEAR(Index(1), ExactSlabIndex(1.444, 3.3, 1.444, 0.22, 1.55, false), 1e-7);
}

TEST_F(EffectiveIndex, EachComponentOfAnIndexActsOnItsOwnField) {
    const auto setFilm = [&](const std::string& film, double nx, double ny, double nz) {
        Do(ktFormat("%s.nr11=%g; %s.nr22=%g; %s.nr33=%g", film.c_str(), nx, film.c_str(), ny, film.c_str(), nz).Str());
    };
    AddGuide("rwguideNode");
    AddSlice(1, 1, {{3, 1.444}, {0.6, 2.211}, {3, 1.444}});
    Do("e.svp.solvid=6; e.svp.lambda=1.55; e.svp.buff=\"V3 2 300 300 15 25 0 5 5\"; e.rvp.maxnmodes=2");
    const struct { double nx, ny, nz; } films[] = {{2.138, 2.211, 2.211}, {2.211, 2.138, 2.211}, {2.211, 2.211, 2.138}};
    for (const auto& [nx, ny, nz] : films) {
        setFilm("g.slices[1].layers[2]", nx, ny, nz);
        Do("e.update()");
        const int te = Number("e.list[1].modedata.tefrac") == 100 ? 1 : 2;
        EXPECT_NEAR(Index(te), ExactSlabIndex(1.444, nx, 1.444, 0.6, 1.55, false), 1e-7);
        EXPECT_NEAR(Index(3 - te), ExactSlabIndex(1.444, ny, 1.444, 0.6, 1.55, true, 0, nz), 1e-7);
    }

    // Upright, the film guides the quasi-TE mode as TM.
    AddGuide("rwguideNode");
    for (const int slice : {1, 2, 3}) AddSlice(slice, slice == 2 ? 0.6 : 3, {{1, 1.444}});
    setFilm("g.slices[2].layers[1]", 2.138, 2.3, 2.211);
    Do("e.svp.solvid=6; e.svp.lambda=1.55; e.svp.buff=\"V3 1 300 300 15 25 0 5 5\"; e.rvp.maxnmodes=2; e.update()");
    EXPECT_NEAR(Index(1), ExactSlabIndex(1.444, 2.3, 1.444, 0.6, 1.55, false), 1e-7);
    EXPECT_NEAR(Index(2), ExactSlabIndex(1.444, 2.138, 1.444, 0.6, 1.55, true, 0, 2.211), 1e-7);
}

TEST_F(EffectiveIndex, AGeneralGuideGivesTheModesOfItsSlices) {
    AddGuide("mwguideNode");
    Do("g.width=3; g.height=2.22; g.insertshape(1,rectangle,1.5,1.11); g.shapes[1].setSize(0.45,0.22)");
    Do("g.insertshape(2,rectangle,1.5,1.11); g.shapes[2].setSize(3,2.22)");
    Set("g.shapes[1]", "nr", 3.48);
    Set("g.shapes[2]", "nr", 1.444);
    Do("g.shapes[1].cfseg=1; e.svp.solvid=6; e.svp.lambda=1.55; e.update(); e.list[1].modedata.update()");
    EXPECT_NEAR(Index(1), 2.419, 5e-4);
    EXPECT_THAT(Number("e.list[1].modedata.fillFac"), testing::AllOf(testing::Gt(0.6), testing::Lt(0.9)));

    Do("g.shapes[1].setSize(0.6,0.22); e.update()");
    EXPECT_GT(Index(1), 2.55);
}

TEST_F(EffectiveIndex, AMarkThatCutsAGeneralGuideAnewLeavesItsFieldsAlone) {
    AddGuide("mwguideNode");
    Do("g.width=4; g.height=4");
    for (const char* size : {"1.4,0.6", "0.5,0.6"})
        Do(std::string("g.insertshape(1,rectangle,2,2); g.shapes[1].setSize(") + size + ")");
    Set("g.shapes[1]", "nr", 2);
    Set("g.shapes[2]", "nr", 2);
    Do("e.svp.solvid=6; e.svp.lambda=1.55; e.update()");
    const std::complex<double> field = FieldAt(1, 1, 2.3, 2.1);

    Do("g.shapes[1].cfseg=1; e.update(); e.list[1].modedata.update()");
    EXPECT_NEAR(FieldAt(1, 1, 2.3, 2.1).real(), field.real(), 1e-6);
    EXPECT_GT(Number("e.list[1].modedata.fillFac"), 0.4);
}

TEST_F(EffectiveIndex, FieldsHaveNoDivergenceAndCarryUnitPower) {
    AddSiliconWire();
    Do("e.rvp.nx=600; e.rvp.ny=222; e.rvp.maxnmodes=3; e.update()");
    for (const int mode : {1, FirstQuasiTM()}) {
        // The field that lies along x is only approximate: its small y component is not part of its balance.
        const int exact = mode == 1 ? 4 : 1, alongX = 5 - exact;
        ExpectNoDivergence(mode, exact, 1.6, 1.17, 1e-3);
        const std::complex<double> slope =
            (FieldAt(mode, alongX, 1.601, 1.17) - FieldAt(mode, alongX, 1.599, 1.17)) / 0.002;
        const std::complex<double> longitudinal = FieldAt(mode, alongX + 2, 1.6, 1.17);
        EXPECT_NEAR(-kK0 * Index(mode) * longitudinal.imag() / slope.real(), 1, 1e-3);

        Do(Mode(mode) + ".profile.update()");
        // What is left is the error of the grid at the jumps of the field.
        EXPECT_NEAR(At<wgVMProfile>(Mode(mode) + ".profile.data").normalise(true).real(), 1, mode == 1 ? 3e-3 : 3e-2);
    }
}

TEST_F(EffectiveIndex, ModeDataFollowAChangeOfLossOrActiveLayer) {
    AddGuide("rwguideNode");
    AddSlice(1, 1, {{4, 3.17}, {0.4, 3.38}, {4, 3.17}});
    Do("e.svp.solvid=6; e.svp.lambda=1.55; e.svp.buff=\"V3 2 300 300 15 25 0 5 5\"; e.rvp.nx=4; e.rvp.ny=840");
    Do("e.update(); Ref& d = e.list[1].modedata; d.update(1)");
    EXPECT_EQ(Number("d.gammaE"), 0);
    EXPECT_EQ(Number("d.neffg"), 0);

    const double n = Index(1), u = 0.2 * kK0 * std::sqrt(3.38 * 3.38 - n * n), w = u * std::tan(u);
    const double confinement = (w + w * w / (u * u + w * w)) / (w + 1);
    Set("g.slices[1].layers[2]", "alphaCM", 20);
    Do("g.slices[1].layers[2].cfseg=1; d.update()");
    EXPECT_NEAR(Number("d.fillFac"), confinement, 2e-4);
    EXPECT_NEAR(Number("d.alpha"), 20e-4 * confinement * 3.38 / n, 1e-6);

    Do("g.slices[1].layers[2].size=0.5");
    EXPECT_EQ(FailureOf("d.update()"), "mode not up to date\n");
}

TEST_F(EffectiveIndex, SavedModesGiveTheirFieldsAgainEvenWhenTheTablesAreDamaged) {
    AddSiliconWire();
    Do("e.update()");
    const std::complex<double> field = FieldAt(2, 2, 1.6, 1.17);
    SaveAndReopen();
    Do("Ref& g = p.findnode(G); Ref& e = g.evlist");
    EXPECT_EQ(FieldAt(2, 2, 1.6, 1.17), field);

    for (const auto& file : std::filesystem::recursive_directory_iterator(folder.Path() / "cache")) {
        if (file.is_regular_file()) std::filesystem::resize_file(file, file.file_size() * 2 / 3);
    }
    EXPECT_EQ(FieldAt(2, 2, 1.6, 1.17), field);
}

TEST_F(EffectiveIndex, NamesWhatItCannotSolveAndLeavesTheGuideAlone) {
    AddSiliconWire();
    const struct {
        const char *change, *back, *message;
    } cases[] = {
        {"g.lhsbc.type=4", "g.lhsbc.type=1", "transparent BCs are not implemented in Effective Index Solver"},
        {"g.topbc.type=5; g.topbc.par=2", "g.topbc.type=1", "impedance parameter not in range [-1,1]\n"},
        {"e.rvp.mintefrac=20; e.rvp.maxtefrac=80", "e.rvp.mintefrac=0", "no modes in specified TE frac range\n"},
        {"e.rvp.maxnmodes=0", "e.rvp.maxnmodes=2", "silly range in 1d mode finder!\n"},
        {"g.slices[1].width=-1", "g.slices[1].width=1", "empty slice or an invalid size"},
        {"g.insertslice(4)", "g.deleteslices(4)", "empty slice or an invalid size: slice 4"},
        {"e.svp.buff=\"V3 2 300 300 15 25 0 5 5\"", "e.svp.buff=\"V0\"",
         "too many slices in rwg for quasi-2d YZ solver\n"},
        {"e.svp.buff=\"V3 1 300 300 15 25 0 5 5\"", "e.svp.buff=\"V0\"",
         "too many vertical layers for quasi-2d XZ solver\n"}};
    for (const auto& [change, back, message] : cases) {
        Do(change);
        const std::string before = Saved();
        EXPECT_THAT(FailureOf("e.update()"), HasSubstr(message)) << change;
        EXPECT_EQ(Saved(), before) << change;
        Do(back + std::string("; e.update()"));
    }
}

TEST_F(EffectiveIndex, ReadsEveryVersionOfItsSettings) {
    const std::pair<const char*, const char*> cases[] = {{"", "V3 0 300 300 15 25 0 5 5"},
                                                         {"V1 200 100 10 20", "V3 0 200 100 10 20 0 5 5"},
                                                         {"V2 200 100 10 20 1 1", "V3 1 200 100 10 20 1 5 5"},
                                                         {"V3 2 1 2 3 4 3 6 7", "V3 2 1 2 3 4 3 6 7"},
                                                         {"V3 7 1 2 3 4 3 6 7", "V3 0 1 2 3 4 3 6 7"},
                                                         {"V3 2 1 2", "V3 0 300 300 15 25 0 5 5"}};
    for (const auto& [text, normal] : cases) {
        wgSolverParms parms;
        parms.solvid = solverid::kEffectiveIndex;
        parms.buff = text;
        wgCalcEngines.GetInfo(parms.solvid).NormaliseParms(parms, false);
        EXPECT_EQ(parms.buff.Str(), normal);
    }
}

}  // namespace
