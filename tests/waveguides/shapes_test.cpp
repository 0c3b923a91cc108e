// General guides, and the rectangular guides that are generated from them.

#include "waveguides/waveguideproject.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/shapes/mwgholeyfibre.h"
#include "wx/wglib/shapes/mwguide.h"
#include "wx/wglib/shapes/rixprofile.h"

using testing::HasSubstr;

namespace {

/// A window of 4 by 3 um.
class GeneralGuide : public WaveguideProject {
protected:
    GeneralGuide() {
        // Add also binds `g` to the new node and `e` to its mode list, so it has to run before any
        // statement that uses `g`.
        Add("mwguideNode");
        Do("g.width=4; g.height=3");
    }

    /// In the middle and in front of all others; statements know it as `c`.
    void AddShape(const std::string& type, const std::string& size, const std::string& n) {
        // Each call binds `c` anew to the shape at index 1, and shapes added earlier move up by
        // one. Settings for an older shape must therefore be made before the next one is added.
        Do("g.insertshape(1," + type + ",2,1.5); Ref& c = g.shapes[1]; c.setSize(" + size + ");" + Index("c", n));
    }
    MWGHoleyFibre& AddHoleyFibre() {
        Do("g.width=16; g.height=16; g.insertshape(1,holeyfibre,8,8); Ref& c = g.shapes[1]; c.claddingradius=7.5");
        return At<MWGHoleyFibre>("c");
    }
    RWGuide& Generate(const std::string& options) {
        // The first call in a test finds no `r` to delete, hence FailureOf, which lets the
        // statement fail. Callers finish with one cut before asking for the next, as this drops
        // the name of the old one.
        FailureOf("Del r");
        Do("Set r = g.generaterwg(1.55," + options + ")");
        return Guide<RWGuide>("r");
    }
};

TEST_F(GeneralGuide, TheFrontShapeCountsAndIncrementsAddToIt) {
    AddShape("rectangle", "4,3", "1.444");
    AddShape("ellipse", "1.2,0.6", "2");
    AddShape("rectangle", "0.2,3", "0.1");
    Do("c.transparencymode=1");
    EXPECT_DOUBLE_EQ(IndexAt(2.5, 1.5), 2);
    // Within the ellipse's bounding box but outside its curve: (0.5/0.6)² + (0.25/0.3)² = 1.39,
    // which is more than 1.
    EXPECT_DOUBLE_EQ(IndexAt(2.5, 1.75), 1.444);
    EXPECT_DOUBLE_EQ(IndexAt(2, 1.5), 2.1);
    // A point outside the window still gets the index found at its edge.
    EXPECT_DOUBLE_EQ(IndexAt(4.05, -0.05), 1.444);
    // The full-size rectangle, added first and so at index 3, comes to the front and hides the
    // ellipse and the increment. Deleting it leaves the strip over the background of 1, hence 1.1.
    Do("g.ordershape(3,1)");
    EXPECT_DOUBLE_EQ(IndexAt(2, 1.5), 1.444);
    Do("g.deleteshape(1)");
    EXPECT_DOUBLE_EQ(IndexAt(2, 0.5), 1.1);
}

TEST_F(GeneralGuide, EveryAlignmentMeasuresTheTurnedOutline) {
    AddShape("rectangle", "2,2", "2");
    Do("c.rotationangle=45; c.xposn=0.25");
    const double half = std::sqrt(2);
    // Indexed by alignment code, for an outline 2·sqrt(2) wide in the window of 4. The first four
    // entries measure from x = 0; the others refer to the window's left edge, centre or right
    // edge. Code 6, for example, puts the right edge at 4, so the left one is at 4 - 2·half.
    const double leftEdges[] = {-half, -half, 0, -2 * half, 0, 2 - half, 4 - 2 * half, 2, 2 - 2 * half};
    MWGuide& guide = Guide<MWGuide>();
    for (int alignment = 0; const double left : leftEdges) {
        Do("c.xalign=" + std::to_string(alignment++));
        guide.Prepare(MWGuide::kToPlacement);
        EXPECT_NEAR(guide.shapes[1]->GetBox().left, left + 0.25, 1e-14) << alignment - 1;
        // Converting back must restore the number exactly, because the next pass starts from the
        // xposn that this one leaves.
        guide.Prepare(MWGuide::kToPosition, 1);
        EXPECT_EQ(guide.shapes[1]->xposn, 0.25);
    }
}

TEST_F(GeneralGuide, ACodeWithoutAMeaningIsRefused) {
    AddShape("rectangle", "2,2", "2");
    for (const char* statement : {"c.transparencymode=9", "c.xalign=9", "c.yalign=-1", "c.profiletype=3"})
        EXPECT_THAT(FailureOf(statement), HasSubstr("must be from 0 to ")) << statement;
    // The refused 9 must not have been stored: the alignment is still the one the shape started
    // with.
    EXPECT_EQ(At<MWGShape>("c").xalign, MWGShape::kCentre);
}

TEST_F(GeneralGuide, TheMapAgreesWithTheOutlinesOfTurnedShapes) {
    for (const char* type : {"rectangle", "ellipse", "polygon"}) {
        AddShape(type, "2.1,0.9", "2");
        Do("c.rotationangle=30");
        // Called for its SetWavelength, not for its result, before the outline is taken from the
        // guide.
        IndexAt(0, 0);
        const MWGShape::Outline outline = Guide<MWGuide>().shapes[1]->GetOutlines(240)[0];
        int inside = 0;
        // 20 by 15 samples, each standing for 0.2 · 0.2 = 0.04 square um. The area's tolerance of
        // 0.15 is thus less than four samples.
        for (double x = 0.013; x < 4; x += 0.2) {
            for (double y = 0.017; y < 3; y += 0.2) {
                const bool isInside = IndexAt(x, y) == 2;
                inside += isInside;
                EXPECT_EQ(isInside, wgOutlineContains(outline, {x, y})) << type << " " << x << " " << y;
                EXPECT_EQ(isInside, Guide<MWGuide>().FindShapeIndexAt({x, y}) == 1) << type << " " << x << " " << y;
            }
        }
        EXPECT_NEAR(inside * 0.04, Guide<MWGuide>().shapes[1]->GetArea(), 0.15) << type;
        // Without this the old shape, also of index 2, would show around the next one and count as
        // inside.
        Do("g.deleteshape(1)");
    }
}

TEST_F(GeneralGuide, GradingsFollowTheirFormulas) {
    AddShape("rectangle", "2,1", "1");
    Do("c.transparencymode=1; c.hsigma=0.5; c.hseparation=0.8; c.vsigma=0.3");
    // Half a um right of the centre, a quarter below the top.
    const double rho = std::sqrt(0.5);
    // The order matters, since settings carry over from case to case: the fifth keeps the
    // profiletype of the fourth. The shape adds to a background of 1, so the first case gives 1 +
    // 0.25 · 0.75 = 1.1875.
    const std::pair<const char*, double> cases[] = {
        {"c.hfunctype=1; c.vfunctype=2", 0.25 * 0.75},
        {"c.hfunctype=4; c.vfunctype=9", std::exp(-0.5) * 0.75},
        {"c.hfunctype=8; c.vfunctype=0", (std::erf(-0.1 * M_SQRT2) + std::erf(0.9 * M_SQRT2)) / 2},
        {"c.profiletype=1; c.cfunctype=0", 1 - rho},
        {"c.cfunctype=1", std::exp(-rho * rho / 0.5)},
        {"c.profiletype=2", (std::erf(0.65 / 0.5) + std::erf(-0.35 / 0.5)) / 2 * std::exp(-0.0625 / 0.64)},
    };
    for (const auto& [statements, factor] : cases) {
        Do(statements);
        EXPECT_NEAR(IndexAt(2.5, 1.75), 1 + factor, 1e-12) << statements;
    }
}

TEST_F(GeneralGuide, ACompositionShapeChangesTheMaterialBehindIt) {
    AddShape("rectangle", "4,3", "1");
    Do("g.setmaterbase(materials.mat); c.material=AlGaAs; c.mx=0.3");
    const double expected = IndexAt(2, 1.5);
    // This still sets the back shape, as `c` moves on with the next AddShape. At the centre the
    // front one's grading is at half, so the composition there is 0.1 + 0.5 · 0.4 = 0.3, the same
    // as in `expected`.
    Do("c.mx=0.1");
    AddShape("rectangle", "2,1", "1");
    Do("c.transparencymode=2; c.mx=0.4; c.hfunctype=2");
    EXPECT_NEAR(IndexAt(2, 1.5), expected, 1e-9);
    EXPECT_GT(IndexAt(0.5, 1.5), expected + 0.05);
}

TEST_F(GeneralGuide, ItsModesFollowAMaterialThatOnlyChangesWithItsComposition) {
    const auto write = [&](double slope) {
        folder.Write("own.mat", ktFormat("<materbase(2.21)>\nBEGIN Core\nRIX_POLYX 2 3 %g\nEND\n", slope).Str());
    };
    const auto squaredIndex = [&] { return std::pow(Number("e.update(); e.list[1].neff()"), 2); };
    // With a slope of 0 the composition has no effect and the index is 3 throughout.
    write(0);
    AddShape("rectangle", "4,3", "1");
    Do("g.setmaterbase(own.mat); c.material=Core; e.rvp.nx=20; e.rvp.ny=20; e.rvp.maxnmodes=1");
    AddShape("rectangle", "4,3", "1");
    Do("c.transparencymode=2; c.mx=0.5");
    // In a metal box the squares of the mode's index and of the material's differ by a constant.
    const double before = squaredIndex();
    // Only the file changes, no shape is touched. At a composition of 0.5 the index becomes 3 +
    // 0.2 · 0.5 = 3.1, and the update has to notice.
    write(0.2);
    EXPECT_NEAR(squaredIndex() - before, 3.1 * 3.1 - 9, 1e-6);
}

TEST_F(GeneralGuide, AProfileFileIsReadAgainWhenItChangesAndRefusedWhenDamaged) {
    const auto write = [&](const std::string& body) {
        folder.Write("n.txt", "begin <rixprofile(1.0)>\n" + body + "end\n");
        static int hours = 0;
        // Every write gets a time one hour further ahead, so that two writes in quick succession
        // can't end up with the same time stamp.
        last_write_time(folder.Path() / "n.txt", std::chrono::file_clock::now() + std::chrono::hours(++hours));
    };
    AddShape("rectangle", "2,1", "1");
    Do("c.transparencymode=3; c.importFile=n.txt; e.svp.solvid=6");
    EXPECT_THAT(FailureOf("e.update()"), HasSubstr("n.txt"));

    write("0 2 2 0 0\n1 0 2 0\n3 0 5 0\n");
    // The point lies at 0.75 of the width and 0.25 of the height. The lower row gives 1 + 0.75 · 1
    // = 1.75, the upper one 3 + 0.75 · 2 = 4.5.
    EXPECT_DOUBLE_EQ(IndexAt(2.5, 1.25), 0.75 * 1.75 + 0.25 * 4.5);
    const CheckSum before = SumOf(kSumReal);
    write("1 3 1 0 0\n3 0 2 0 1 0\n");
    // With a leading 1 the values run from the centre outwards: 3, 2 and 1 at 0, 0.5 and 1 um. At
    // 0.25 um that is halfway between 3 and 2.
    EXPECT_DOUBLE_EQ(IndexAt(2.25, 1.5), 2.5);
    EXPECT_NE(SumOf(kSumReal), before);

    // The header announces two rows but only one follows.
    write("0 2 2 0 0\n1 0 2 0\n");
    EXPECT_THAT(FailureOf("e.update()"), HasSubstr("no valid index profile"));
    write("0 3000 3000 0 0\n");
    EXPECT_THAT(FailureOf("e.update()"), HasSubstr("Invalid size of index profile"));
}

TEST_F(GeneralGuide, HolesAreNumberedRingByRingAndCanBeOverridden) {
    MWGHoleyFibre& fibre = AddHoleyFibre();
    EXPECT_EQ(fibre.GetNumSubShapes(), 38);
    EXPECT_EQ(IndexAt(8, 8), 1.45);
    EXPECT_EQ(IndexAt(10.4, 8), 1);
    EXPECT_EQ(fibre.FindHoleAt({9, 8 + std::sqrt(3)}, 0, 0), 2);
    // The first ring holds numbers 1 to 6, counted from the right and upwards, so 7 starts the
    // second ring.
    EXPECT_EQ(fibre.FindHoleAt({12, 8}, 0, 0), 7);

    fibre.holeoverrides = {MWGHoleOverride(), MWGHoleOverride()};
    Do("c.holeoverrides[1].holeindex=1; c.holeoverrides[1].holeremoved=1;"
       "c.holeoverrides[2].holeindex=7; c.holeoverrides[2].holeoffsety=0.8");
    EXPECT_EQ(IndexAt(10, 8), 1.45);
    EXPECT_EQ(IndexAt(12, 8), 1.45);
    EXPECT_EQ(IndexAt(12, 8.8), 1);

    // The core swallows the first ring; its flat sides face up and down.
    Do("c.boundarydistance=2.5; c.hollowcorewallthickness=0.2");
    EXPECT_EQ(fibre.GetNumSubShapes(), 33);
    // The wall's inner face is at 2.5 - 0.2 = 2.3 from the centre, between these two points.
    // Sideways the hollow reaches a corner at 2.3 / cos(30°) = 2.66, so 2.6 is still inside.
    EXPECT_EQ(IndexAt(8, 10.25), 1);
    EXPECT_EQ(IndexAt(8, 10.35), 1.45);
    EXPECT_EQ(IndexAt(10.6, 8), 1);
}

TEST_F(GeneralGuide, EveryShapeReadsBackAndIsCopiedWithItsFormulas) {
    SetVariable("w", "0.4");
    AddHoleyFibre().holeoverrides.append(MWGHoleOverride());
    Do("c.holeradius=w; c.holepolygonresolution=6; c.cornerrounding=1; c.roundingdiameter=0.1; c.holerix22=1.1;"
       "c.holeoverrides[1].holeindex=3; c.holeoverrides[1].holeradius=w/2");
    AddShape("polygon", "1,1", "2");
    Do("c.insertpoint(2); c.plist[2].x=w; c.rotationangle=w*10");
    AddShape("ellipse", "1,0.1234567890123456", "2");
    Do("c.width=2*w; c.xposn=w; c.transparencymode=4; g.cloneshape(2)");
    Guide<MWGuide>().CreateRixProfile(At<MWGShape>("c"))->nr[2][1] = 0.1;

    Do("v.setvariable(w,0.5)");
    // Taken with w at 0.5, while the project is saved with 0.4. The sums can match later only if
    // the formulas survived, not just their values.
    const CheckSum changed = SumOf(kSumLossy);
    Do("v.setvariable(w,0.4)");
    const std::string text = Saved();
    Reopen();
    EXPECT_EQ(Saved(), text);
    // The copy gets the same name space, so the change of `w` below reaches its formulas too.
    const wgRef<WGuide> copy = Guide().NewCloneWithoutModes(Guide().GetNameSpace());
    Do("v.setvariable(w,0.5)");
    EXPECT_EQ(SumOf(kSumLossy), changed);
    copy->SetWavelength(1.55, nullptr);
    EXPECT_EQ(copy->getCheckSum(kSumLossy), changed);
}

TEST_F(GeneralGuide, AShapeOfALaterVersionIsNotLostBySaving) {
    AddShape("ellipse", "1,1", "2");
    Saved();
    OpenEdited("<mwgshape(1.0)>", "<mwgshape(1.1)>");
    // OpenEdited closes the project, and `p` must name the reopened one before it can be saved.
    Do("Ref& p = app.subnodes[1]");
    EXPECT_THAT(Saved(), HasSubstr("<mwgshape(1.1)>"));
}

TEST_F(GeneralGuide, AChangeOfAnOutlineMarksTheProjectModified) {
    AddShape("polygon", "1,1", "2");
    AddShape("ellipse", "1,1", "2");
    for (const char* statement : {"c.width=2", "c.setSize(1,2)", "c.xposn=1", "g.width=5", "g.shapes[2].plist[1].y=1",
                                  "g.shapes[2].removepoint(1)"}) {
        // Saving clears the modified mark, so each statement has to set it by itself.
        Saved();
        Do(statement);
        EXPECT_TRUE(IsModified()) << statement;
    }
    // The loop has already removed one point, which leaves the polygon at the minimum.
    EXPECT_THAT(FailureOf("g.shapes[2].removepoint(1)"), HasSubstr("three points"));
}

TEST_F(GeneralGuide, IsCutAlongItsOutlines) {
    EXPECT_EQ(Generate("0,1,1,1,1,5,5").slices.size(), 1);

    AddShape("rectangle", "4,3", "1.444");
    AddShape("rectangle", "0.5,0.22", "3.48");
    Do("c.cfseg=1; c.alphaCM11=7; g.topbc.type=2");
    const RWGuide& wire = Generate("0,1,1,1,1,5,5");
    ASSERT_EQ(wire.slices.size(), 3);
    EXPECT_EQ(wire.slices[1].slab->layers.size(), 1);
    EXPECT_EQ(wire.slices[2].width, 0.5);
    const wgLayer& core = wire.slices[2].slab->layers[2];
    EXPECT_NEAR(core.size, 0.22, 1e-15);
    EXPECT_NEAR(core.alphaCM.xx, 7, 1e-12);
    EXPECT_EQ(core.cfseg, 1);
    EXPECT_EQ(wire.topbc.type, 2);

    // Removes the wire's core and leaves the surrounding rectangle, now at index 1.
    Do("g.deleteshape(1)");
    AddShape("ellipse", "1,0.6", "2");
    const RWGuide& steps = Generate("0,1,1,1,1,5,5");
    ASSERT_EQ(steps.slices.size(), 7);
    // Five slices of 0.2 um cover the ellipse, each as high as the ellipse at the slice's middle.
    // For n = 2 that is 0.6 · sqrt(1 - 0.8²) = 0.36, for n = 4 the full 0.6.
    for (int n = 2; n <= 6; ++n)
        EXPECT_NEAR(steps.slices[n].slab->layers[2].size, 0.6 * std::sqrt(1 - std::pow(0.4 * (n - 4), 2)), 1e-12);
}

TEST_F(GeneralGuide, SampledCutsKeepTheMeanPermittivityAndTheBestOnesFindTheEdges) {
    AddShape("rectangle", "1,0.6", "2");
    Do("c.xposn=1.3");
    for (const char* options : {"1,1,1,7,4,0,0", "2,80,60,8,5,0,0", "3,80,60,3,3,0,0"}) {
        const RWGuide& cut = Generate(options);
        double excess = 0;
        for (const RWGsliceData& slice : cut.slices)
            for (const wgLayer& layer : slice.slab->layers)
                excess += slice.width * layer.size * (layer.eps.xx.real() - 1);
        // The rectangle covers 0.6 square um and its permittivity of 4 exceeds the background by
        // 3.
        EXPECT_NEAR(excess, 0.6 * 3, 1e-9) << options;
    }
    // `r` is still the cut from the last options. The rectangle spans 1.3 ± 0.5, so its left edge
    // is at 0.8; its lower edge is at 1.2, just below the next point.
    EXPECT_NEAR(Guide<RWGuide>("r").slices[1].width, 0.8, 1e-12);
    EXPECT_NEAR(IndexAt(0.81, 1.21, "r"), 2, 1e-12);
    EXPECT_THAT(FailureOf("g.generaterwg(1.55,3,100000,100000,3,3,0,0)"), HasSubstr("too high"));
}

TEST_F(GeneralGuide, AnEllipseAndAHoleyFibreAreSolvedByEffectiveIndices) {
    AddShape("rectangle", "4,3", "1.444");
    AddShape("ellipse", "1.2,0.6", "2");
    const double ellipse = Number("e.svp.solvid=6; e.rvp.maxnmodes=1; e.update(); e.list[1].neff()");
    // Between the rectangles inside it and around it.
    Do("g.deleteshape(1)");
    // Its corners just fit into the ellipse: (0.425/0.6)² + (0.21/0.3)² = 0.99.
    AddShape("rectangle", "0.85,0.42", "2");
    EXPECT_LT(Number("e.update(); e.list[1].neff()"), ellipse);
    EXPECT_GT(Number("c.setSize(1.2,0.6); e.update(); e.list[1].neff()"), ellipse);

    // The same index twice: once the front shape is gone, the one behind it is at 1.
    Do("g.deleteshape(1); g.deleteshape(1)");
    AddHoleyFibre();
    const double holey = Number("e.update(); e.list[1].neff()");
    EXPECT_GT(holey, 1.40);
    EXPECT_LT(holey, 1.45);
}

}  // namespace
