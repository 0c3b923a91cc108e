#include <random>

#include "editor/objects/ktcopymap.h"
#include "structure/fdtd/ktfdparameters.h"
#include "structure/fdtd/ktfdtdparams.h"
#include "structure/fdtd/ktpadetransform.h"
#include "structurefixture.h"
#include "ui/projects/ktproject.h"

namespace {

using testing::ElementsAre;
using testing::FloatEq;
using testing::HasSubstr;

std::string RecordOf(ktAppObject& object) {
    FBuff out;
    EXPECT_TRUE(object.WriteBlock(out));
    return std::string(out.Text());
}

std::string Replaced(std::string text, const std::string& old, const std::string& replacement) {
    return text.replace(text.find(old), old.size(), replacement);
}

class Parameters : public WithStructure {
protected:
    Parameters() { Do("Ref& f = n.device.fdtdparameters"); }

    ktFDTDParameters& Fdtd() { return dynamic_cast<ktFDTDParameters&>(*Document().GetFDTDParameters()); }
    ktFDParameters& Fd() { return dynamic_cast<ktFDParameters&>(*Document().GetFDParameters()); }

    bool Read(ktAppObject& object, const std::string& record) {
        lines.warnings.clear();
        TextBlock block;
        return block.LoadBlock(record.c_str()) && object.ReadBlock(block);
    }
    bool Read(ktAppObject& object, int minor, const std::string& body) {
        return Read(object, ktFormat("begin <%s(1.%d)>\n%send\n", object.getClassName(), minor, body.c_str()).Str());
    }
};

TEST_F(Parameters, ComeBackFromTheFileWithExpressionsSmallNumbersAndOddTexts) {
    Do(R"x(f.gridspacing=w/40; f.overridezpos=1; f.pmlthicknesszpos=3*w; f.addmaterial("Al,Ga(As)",0.3);
           Ref& m = f.materials[1]; m.model=2; m.debyeparameters.addpole();
           m.epsdebyeparameters.poleparameters[2].relaxationtime=1e-7; m.mulorentzparameters.setnumpoles(0);
           m.lorentzstaticgainparameters.gainmultiplier=w*w; n.device.fdparameters.scanvariableto=w;
           f.addscanneraction("100%s","a.save(\"x\\y\") // \"z\"",r,l,d,7,"a,b.txt"))x");
    Fdtd().active.initialCarrierDensity = 3e-20;
    const std::string saved = Saved();
    EXPECT_THAT(saved, HasSubstr("1 \"3*w\" 1 // overridezpos pmlthicknesszpos boundaryconditionzpos\n"));
    EXPECT_THAT(saved, HasSubstr("begin <ktActiveFDTDParameters(1.2)>"));

    Open();
    EXPECT_EQ(lines.warnings, "");
    EXPECT_EQ(Saved(), saved);
    Do("p.findnode(V).setvariable(w,3); Ref& m = p.findnode(D).device.fdtdparameters.materials[1]");
    EXPECT_EQ(Fdtd().gridSpacing.GetValue(), 3.0 / 40);
    EXPECT_EQ(Fd().scanner.to.GetValue(), 3);
    EXPECT_EQ(Fdtd().active.initialCarrierDensity.GetValue(), 3e-20);
    EXPECT_EQ(Fdtd().database.GetEntry(1)->staticGain.gainMultiplier.GetValue(), 9);
    EXPECT_EQ(Number("m.debyeparameters.poleparameters[2].relaxationtime"), 1e-7);
    EXPECT_EQ(Number("m.mulorentzparameters.getnumpoles()"), 0);
    EXPECT_EQ(Number("m.hasxparam()") + Number("m.hasyparam()") + Number("m.getxparam()"), 1.3);
    EXPECT_EQ(Fdtd().database.GetEntry(1)->material.GetName(), "Al,Ga(As)");
    EXPECT_THAT(Fdtd().scanner.GetActions(),
                ElementsAre(ktScannerAction{"100%s", R"(a.save("x\y") // "z")", "r", "l", "d", 7, "a,b.txt"}));
}

TEST_F(Parameters, AMaterialEditedAfterAnUndoMarksTheProjectAndCanBeUndone) {
    Edit("@.fdtdparameters.addmaterial(GaAs)");
    Edit("@.fdtdparameters.duration=100");
    Node().GetCommandManager().Undo();
    Saved();
    ktProject& project = At<ktProject>("p");
    ASSERT_FALSE(project.getDirty());

    Edit("@.fdtdparameters.materials[1].lorentzstaticgainparameters.gainmultiplier=5");
    EXPECT_TRUE(project.getDirty());
    Node().GetCommandManager().Undo();
    ASSERT_EQ(Fdtd().database.GetNumEntries(), 1);
    EXPECT_EQ(Fdtd().database.GetEntry(1)->staticGain.gainMultiplier.GetValue(), 1);
}

TEST_F(Parameters, TheChangeScriptMakesThemEqualToAnyEditedCopy) {
    std::mt19937 random(27);
    const auto below = [&](int count) { return static_cast<int>(random() % count); };
    ktNameSpace* variables = Document().GetNameSpace();
    for (int round = 0; round < 40; ++round) {
        ktCopyMap map;
        const auto copy = ktCopyOf(Fdtd(), map);
        copy->SetDefaults();
        copy->pmlExponent = 1.0 + below(2);
        for (int i = below(4); i > 0; --i) {
            auto entry = std::make_unique<ktFDTDMaterialParameters>();
            entry->material.SetName(below(2) ? "a,b)" : "c");
            entry->material.SetHasXParam(below(2));
            if (entry->material.HasXParam()) entry->material.SetXParam(1.0 / 3);
            entry->mu.nonlinear = below(2);
            entry->eps.drude.plasmaFrequency = 1e-9 * below(2);
            entry->eps.lorentz.SetNumPoles(below(3));
            if (below(2)) entry->mu.constant.valueStatic.SetExpression(variables, "max(w,1)");
            copy->database.AddEntry(std::move(entry));
        }
        for (int i = below(5); i > 0; --i) copy->scanner.AddAction({.command = "f(\"a\\b\");", .plotcolour = below(3)});

        const KTString script = Fdtd().GetChangeScript(*copy, map);
        Edit(script);
        ASSERT_EQ(RecordOf(Fdtd()), RecordOf(*copy)) << script.Str();
        EXPECT_EQ(Fdtd().GetChangeScript(*copy, map), "");
    }
}

TEST_F(Parameters, CommandsRefuseBadCountsAndIndices) {
    Do("f.addmaterial(a); Ref& d = f.materials[1].debyeparameters; f.addscanneraction(a,a,a,a,a,1,a);"
       "f.addscanneraction(b,b,b,b,b,2,b)");
    const std::string before = RecordOf(Fdtd());
    for (const char* statement :
         {"d.setnumpoles(-1)", "d.setnumpoles(2000000000)", "f.addmaterial(b,x)", "f.pmlthickness=-1",
          "f.gridspacing=w-2", "n.device.fdparameters.wavelength=0", "d.removepole(1)", "d.removepole(2)",
          "f.removematerial(0)", "f.removematerial(2)", "f.addmaterial(a,1,2,3)", "f.raisescanneraction(1)",
          "f.lowerscanneraction(2)", "f.removescanneraction(3)", "f.getscanneractioncommand(0)"})
        EXPECT_NE(FailureOf(statement), "") << statement;
    EXPECT_EQ(RecordOf(Fdtd()), before);

    Do("f.lowerscanneraction(1)");
    EXPECT_THAT(Do("f.getscanneractiondescription(1)"), HasSubstr("b"));
}

TEST_F(Parameters, ADamagedRecordIsRefusedOrMendedWithAMessage) {
    Do("f.addmaterial(a); f.addscanneraction(a,a,a,a,a,1,a)");
    const std::string record = RecordOf(Fdtd());
    const struct {
        const char *old, *replacement;
        bool loads;
        const char* message;
    } cases[] = {
        {"1 // numpoles", "-1", false, "required format: numpoles"},
        {"1 // numpoles", "2000000000", false, "Invalid Debye pole parameters"},
        {"1 // numentries", "-1", false, "required format: numentries"},
        {"1 // numentries", "2000000000", false, "Missing FDTD material parameters:"},
        {"1 // numscanneractions", "2000000000", false, "required format: scanneraction2description"},
        {"(1.17)", "(1.18)", false, "Unsupported version"},
        {"ktScannerParameters", "ktOther", false, "Missing scanner parameters: "},
        {"0 // overrideypos", "1 10", false, "Invalid override parameters in the positive y-direction"},
        {"0 // overrideypos", "1 10 5", true, "Invalid boundary condition in the positive y-direction: 5"},
        {"2 1 4096", "4 1 4096", true, "Invalid number of dimensions: 4"},
        {"2 1 4096", "2 7 10", true, "Invalid duration specification: 7"},
    };
    for (const auto& [old, replacement, loads, message] : cases) {
        SCOPED_TRACE(replacement);
        EXPECT_EQ(Read(Fdtd(), Replaced(record, old, replacement)), loads);
        EXPECT_THAT(lines.warnings, HasSubstr(message));
        if (!loads) continue;
        EXPECT_TRUE(Read(Fdtd(), RecordOf(Fdtd())));
        EXPECT_EQ(lines.warnings, "");
    }

    EXPECT_TRUE(Read(Fd(), Replaced(RecordOf(Fd()), " 1.550000", " 0")));
    EXPECT_THAT(lines.warnings, HasSubstr("Invalid wavelength: 0\n   it must be greater than 0"));
    EXPECT_EQ(Fd().wavelength.GetValue(), 1.55);

    EXPECT_TRUE(Read(Fdtd(), Replaced(record, "0 // overridezpos", "1 8 3")));
    EXPECT_THAT(lines.warnings, HasSubstr("in the positive z-direction but not the negative z-direction"));
    EXPECT_EQ(Fdtd().sides[4].boundaryCondition, ktFDTDParameters::kPeriodic);
}

TEST_F(Parameters, OlderRecordsAreReadByTheirOwnLayout) {
    ktFDTDParameters& fdtd = Fdtd();
    const std::string database = RecordOf(fdtd.database), scanner = RecordOf(fdtd.scanner);
    const std::string boundaries = "2\n0\n0\n0\n0\n0\n1 12 2\n";

    ASSERT_TRUE(Read(fdtd, 0, "3 1 2000 4\n2 0.1\n6 0.5 3\n"));
    EXPECT_EQ(std::tuple(fdtd.numDimensions, fdtd.duration, fdtd.gridType, fdtd.pmlFactor, fdtd.pmlExponent),
              std::tuple(3, 2000, 2, 1, 3));

    const std::string seventh = "2 700\n1 0.1\n6 1 3\n" + boundaries + "30 1 2 3 4\n" + database + "1.2\n500\n";
    ASSERT_TRUE(Read(fdtd, 7, seventh)) << lines.warnings;
    EXPECT_EQ(std::tuple(fdtd.sides[5].pmlThickness, fdtd.epsilonTolerance, fdtd.sensorTimeUndersample,
                         fdtd.fourierLength, Document().GetTemperature()),
              std::tuple(12, 4, 4, 500, 30));
    ASSERT_TRUE(Read(fdtd, 7, Replaced(seventh, "30 ", "40 ")));
    EXPECT_THAT(lines.warnings, HasSubstr("ignoring temperature of 40"));
    EXPECT_EQ(Document().GetTemperature(), 30);

    const std::string thirteenth =
        "2 2 50\n1 0.1\n6 2 1 3\n" + boundaries + "1 2 3 4\n0.1 0.2 0.3\n" + database + "1.2 8 1\n2 3 4 3\n" + scanner;
    ASSERT_TRUE(Read(fdtd, 13, thirteenth + "begin <ktActiveFDTDParameters(1.0)>\nend\n")) << lines.warnings;
    EXPECT_EQ(std::tuple(fdtd.pmlStructure, fdtd.gradingPermeabilityTolerance, fdtd.gradingParamTolerance,
                         fdtd.sensorIntegrateFlux, fdtd.fourierWindow, fdtd.active.carrierSpatialResolution),
              std::tuple(2, 0.05, 0.3, true, 3, 5));

    const std::string fifteenth = Replaced(thirteenth, "0.2 0.3", "0.2 0.3 0.4");
    EXPECT_TRUE(Read(fdtd, 15, fifteenth + "begin <Cluster(1.0)>\n1\nend\n"));
    EXPECT_FALSE(Read(fdtd, 15, fifteenth));
    EXPECT_THAT(lines.warnings, HasSubstr("Missing cluster parameters"));

    ASSERT_TRUE(Read(Fd(), 0, "0.1 1.3\n1 3 0 2\n1 2 3 4\n"));
    EXPECT_THAT(lines.warnings, HasSubstr("defaulting to electric"));
    EXPECT_EQ(std::tuple(Fd().wavelength, Fd().priority, Fd().sides[1].boundaryCondition,
                         Fd().sides[3].boundaryCondition, Fd().sides[2].pmlThickness),
              std::tuple(1.3, 0.98, 1, 2, 3));
    ASSERT_TRUE(Read(Fd(), 2, "2 0.1 0.5 1.3 30\n1 1 1 1\n1 1 1 1\n"));
    EXPECT_THAT(lines.warnings, HasSubstr("specified in the FEFD engine for all engines"));
}

TEST(PadeTransform, ConvertsItsRangeAndRefusesWhatItCannot) {
    KtPadeTransform pade;
    pade.numPoints = 4;
    pade.SetMaxLambdaFreq(2);
    EXPECT_THAT(pade.GetLambdaFreqArray(), ElementsAre(1, 1.25, 1.5, 1.75));
    pade.spectrum = {{0, 1e-12}};
    EXPECT_THAT(pade.GetPhaseArray(), ElementsAre(90));
    EXPECT_THAT(pade.GetIntensityArray(), ElementsAre(FloatEq(299.792458f * 299.792458f)));

    pade.domain = KtPadeTransform::kFrequency;
    pade.SetMinLambdaFreq(200);
    pade.SetMaxLambdaFreq(0);
    EXPECT_THAT(TakeError(), HasSubstr("greater than 0"));
    EXPECT_NEAR(pade.GetMaxLambdaFreq(), 299.792458, 1e-9);

    pade.domain = KtPadeTransform::kNormalisedFrequency;
    pade.SetMinLambdaFreq(0.3);
    EXPECT_EQ(pade.GetMinLambdaFreq(), 0);
    EXPECT_THAT(TakeError(), HasSubstr("no Bloch frequency"));

    pade.domain = KtPadeTransform::kWavelength;
    EXPECT_NEAR(pade.GetMaxLambdaFreq(), 1.49896229, 1e-9);
}

}  // namespace
