// What a script says to get from an empty project to the modes of the finite-difference solver.

#include <cmath>

#include "fdmguides.h"

namespace {

using testing::DoubleNear;
using testing::Pointwise;

class FdmRoad : public FdmGuides {
protected:
    void SetIndex(const std::string& region, double index) {
        for (const char* component : {".nr11=", ".nr22=", ".nr33="}) Do(region + component + Text("%g", index));
    }

    void NewEtchedWire() {
        NewGuide("rwguideNode", 1.55);
        AddSlice(0.45, {{1, 1.444}, {0.22, 3.48}, {1, 1.444}});
        Do("g.insertslice(1); g.insertslice(3); g.copyslab(2); g.pasteslabref(1); g.pasteslabref(3)");
        Do("g.slices[1].width=1.275; g.slices[1].etch=1.22; g.slices[3].width=1.275; g.slices[3].etch=1.22");
    }
};

TEST_F(FdmRoad, ASiliconWireGivesItsModesTheirDataAndTheirFields) {
    NewEtchedWire();
    EXPECT_THAT(Solve(120, 120, 2), Pointwise(DoubleNear(2e-3), {2.356, 1.738}));
    Do("Ref& m = e.list[1]");
    EXPECT_GT(Number("m.modedata.tefrac"), 90);
    EXPECT_NEAR(Number("m.modedata.update(1); m.modedata.neffg"), 4.15, 0.01);

    Do("m.profile.update(); Set f = m.profile.data.getfieldarray(1)");
    const std::complex<double> centre = ComplexNumber("f.fieldarray[60][60]");
    EXPECT_LT(std::abs(ComplexNumber("f.fieldarray[60][10]")), 0.01 * std::abs(centre));
    Do("m.profile.setfieldliney(1,1.11,0,3,120)");
    EXPECT_NEAR(std::abs(ComplexNumber("m.profile.fieldline[60]") / centre), 1, 1e-5);
}

TEST_F(FdmRoad, AWidthSweepNeverGivesTheModesOfTheStepBefore) {
    NewEtchedWire();
    Do("p.addsubnode(ktVariablesNode,V); Ref& v = p.findnode(V); v.addvariable(w); v.setvariable(w,0.45)");
    Do("g.slices[2].width=w; g.slices[1].width=(3-w)/2; g.slices[3].width=(3-w)/2");
    const double first = Solve(40, 40, 1).at(0);

    // The steps are a seventh of a cell, and each raises the index by about as much as the one before.
    double before = first;
    for (double width : {0.46, 0.47, 0.48, 0.49}) {
        Do(Text("v.setvariable(w,%g)", width));
        const double index = Solve(40, 40, 1).at(0);
        EXPECT_NEAR(index - before, 0.02, 0.018) << width;
        before = index;
    }
    Do("v.setvariable(w,0.45)");
    EXPECT_NEAR(Solve(40, 40, 1).at(0), first, 1e-12);
}

TEST_F(FdmRoad, AHoleyFibreHasItsPublishedIndex) {
    // One ring of six holes, whose multipole solution is 1.445395. The window ends close behind the holes, since a wide
    // ring of glass would have modes of its own above that of the core.
    NewGuide("mwguideNode", 1.45);
    Do("g.width=18; g.height=16; g.insertshape(1,holeyfibre,9,8); Ref& c = g.shapes[1]");
    Do("c.numrings=1; c.latticeperiod=6.75; c.holeradius=2.5; c.claddingradius=20");
    SetIndex("c", 1.45);
    Do("e.svp.hsymmetry=1; e.svp.vsymmetry=2");
    EXPECT_NEAR(Solve(160, 160, 1).at(0), 1.445395, 2e-5);
    EXPECT_GT(Number("e.list[1].modedata.update(); e.list[1].modedata.a_eff"), 0);
}

}  // namespace
