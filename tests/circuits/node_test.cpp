#include <fstream>

#include "circuit.h"
#include "circuit/sections/vqdispwgsection.h"
#include "common/files/ktfiles.h"
#include "ui/projects/ktproject.h"
#include "wx/tdtw/gain/lorentzmodeldbase.h"

namespace {

using CircuitNode = Circuit;

TEST_F(CircuitNode, TheProjectIsModifiedByEditsAndSettingsButNotByOpeningOrAsking) {
    Do("d.addgainwgsection(1,0,0); d.addcurrdrive(1,1,1); d.objects[2].elecsig.insert(RAMP,1)");
    const std::pair<const char*, bool> cases[] = {{"d.objects[1].length", false},
                                                  {"d.copyobjects(1)", false},
                                                  {"c.tdcalculator.zstep=5", true},
                                                  {"d.objects[2].elecsig.sigeltlist[1].f2=9", true},
                                                  {"d.objects[1].setposition(1,1)", true}};
    for (const auto& [statement, modifies] : cases) {
        SaveAndReopen();
        NameCircuit();
        Do(statement);
        EXPECT_EQ(At<ktProject>("p").getDirty(), modifies) << statement;
    }
}

TEST_F(CircuitNode, EachDispersiveSectionGetsItsOwnStateBack) {
    const auto stateFile = [&](int index) -> std::string {
        return Object<VqDispWGSection>(index).dispmodel.GetSFHandler().RegisterSFHandle(DispModel::kStateName);
    };
    Do("d.adddispwgsection(1,0,0); d.adddispwgsection(1,2,0); d.adddispwgsection(1,4,0)");
    std::ofstream(stateFile(1)) << "first";
    std::ofstream(stateFile(3)) << "third";
    SaveAndReopen();
    NameCircuit();
    EXPECT_EQ(ReadBinaryFile(stateFile(1).c_str()), "first");
    EXPECT_EQ(ReadBinaryFile(stateFile(2).c_str()), "");
    EXPECT_EQ(ReadBinaryFile(stateFile(3).c_str()), "third");
}

TEST_F(CircuitNode, AFittedGainModelOutlastsUndoReopeningAndPasting) {
    // A parabola whose peak [1/cm] is 800 at 3e18/cm3, at all three temperatures.
    std::string spectra = "<negainspectrum(1,0)> 81 1.45 1.65  3 20 60  1\n";
    for (int temperature = 0; temperature < 3; ++temperature) {
        spectra += "10";
        for (int n = 1; n <= 10; ++n) spectra += ktFormat(" %g", n * 5e17);
        for (int l = -40; l <= 40; ++l)
            for (int n = 1; n <= 10; ++n)
                spectra += ktFormat("%s%g", n == 1 ? "\n" : " ", 800 + 1200 * std::log(n / 6.0) - 2.5 * l * l);
        spectra += "\n";
    }
    folder.Write("spectra.txt", spectra);
    folder.Write("gain.mat", "<materbase(2.21)>\nBEGIN QW\nRIX_POLYX 1 3.5\nIMPORT_GAIN_SPECTRA spectra.txt\nEND\n");
    Do("Ref& s = d.addwgsection(1,0,0); s.effgroupindexte=3; c.tdcalculator.zstepsectionname=1; Ref& s = "
       "d.addgainwgsection(1,2,0)");
    TdtwLorentzModelDBase& models = Node().GetLorentzModelDBase();
    EXPECT_FALSE(models.NewPendingModel("QW", kGainTE));
    EXPECT_EQ(TakeError(), "No RWG assigned to active waveguide \"GainWGSection-1\"\n");

    Do("p.addsubnode(rwguideNode,G); Ref& g = p.findnode(G); g.setmaterbase(gain.mat); g.copy(); s.pastewgref()");
    Edit("d.addfacet(1,4,0)");
    Undo();
    ASSERT_TRUE(models.NewPendingModel("QW", kGainTE)) << TakeError();
    models.AcceptPendingModel();
    models.autoRun = true;
    models.Update();
    ASSERT_EQ(TakeError(), "");

    const auto peakGain = [&] {
        const TdtwLorentzModel* model = Node().GetLorentzModelDBase().FindModel("QW", kGainTE);
        LorentzGain result;
        return model && model->Evaluate(3, 1.55, 0.01, 30, 3e6, result) ? result.gain * 1e4 : 0;
    };
    const double fitted = peakGain();
    EXPECT_NEAR(fitted, 800, 40);
    SaveAndReopen();
    NameCircuit();
    EXPECT_NEAR(peakGain(), fitted, 1e-3);
    Do("c.copy(); c.rename(Old); p.paste(C)");
    NameCircuit();
    EXPECT_NEAR(peakGain(), fitted, 1e-3);
}

}  // namespace
