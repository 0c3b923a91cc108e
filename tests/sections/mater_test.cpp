#include "wx/tdtw/materials/mater.h"

#include <gmock/gmock.h>

#include "common/materials/materbase.h"
#include "support/scriptedproject.h"
#include "wx/tdtw/states/cells.h"

using testing::HasSubstr;

namespace {

class LaserMaterial : public ScriptedProject {
protected:
    ~LaserMaterial() override {
        for (Materbase* database : databases_) database->UnRef();
    }

    /// The material M of a file with these definitions.
    const Mater* Load(const std::string& definitions) {
        const std::string name = std::to_string(databases_.size()) + ".mat";
        databases_.push_back(LoadMaterbase(folder.Write(name, "<materbase(2.21)>\n" + definitions).c_str()));
        return dynamic_cast<Mater*>(databases_.back()->MaterHandle("M", false));
    }
    const Mater* LoadKeywords(const std::string& lines) { return Load("BEGIN M\n" + lines + "\nEND\n"); }

    static MaterGainData Gain(const Mater* material, double N, double lambda = 1.55, double T = 25) {
        MaterGainData gain;
        material->EvalParabolicGain(N, lambda, T, gain);
        return gain;
    }

private:
    std::vector<Materbase*> databases_;
};

// 1000 /cm * (N/No - 1) - 2 /cm * dT
constexpr const char* kPeakFunction = "2e18 1e-15 POLY2D\n2 2 -100 100 0 10\n-1000 1000\n-2 0\nENDDEF\n";

}  // namespace

TEST_F(LaserMaterial, TheLogarithmicLawGivesAParabolaInMicrons) {
    const Mater* well = LoadKeywords(
        "GAINL_LOGN 1.5e18 1.2e-15\ngain_lamfunc 400 1.55 -0.01 0 0.0005 0\nLEF 3\nDOSCB 2.1e17\n"
        "RIXNESHIFT_POLYN 1e18 2 -1e-20 1e-40\nNOISE_WIDTHFUNC 0.05 0.01 0 0 0");
    const MaterGainData gain = Gain(well, 3e6, 1.56, 35);
    EXPECT_NEAR(gain.gainPeakLambda, 1.545, 1e-12);
    EXPECT_NEAR(gain.gain, 0.18 * (std::log(2) - 400 * 0.015 * 0.015), 1e-12);
    EXPECT_EQ(gain.lef, 3);
    EXPECT_EQ(gain.lengthForm, 1);
    EXPECT_NEAR(Gain(well, 0.75e6).gainPeak, -0.09, 1e-12);
    EXPECT_DOUBLE_EQ(well->Nc, 2.1e5);
    EXPECT_NEAR(well->EvalShiftedPoly(3e6), -0.02 + 4e-4, 1e-12);
    EXPECT_NEAR(well->EvalNoiseWidth(3e6, 25), 0.06, 1e-12);
}

TEST_F(LaserMaterial, AFunctionServesItsPolarisationAndSwallowsNoLine) {
    const Mater* well = LoadKeywords(std::string("GAINL_FUNCNT_TM ") + kPeakFunction + "LEF 2\n");
    MaterGainData gain;
    well->EvalParabolicGainTM(6e6, 0, 35, gain);
    EXPECT_NEAR(gain.gainPeak, 0.198, 1e-12);
    EXPECT_NEAR(gain.gainAtZeroN, -0.102, 1e-12);
    EXPECT_EQ(gain.lef, 2);
    Gain(well, 6e6);
    EXPECT_THAT(TakeError(), HasSubstr("Please define GAIN_LAMFUNC_TE in material \"M\""));
}

TEST_F(LaserMaterial, TheLaterKeywordWins) {
    const std::string peak = std::string("GAINL_FUNCNT ") + kPeakFunction, logarithm = "GAINL_LOGN 2e18 1e-15\n";
    EXPECT_NEAR(Gain(LoadKeywords(logarithm + peak), 4e6).gainPeak, 0.1, 1e-12);
    EXPECT_NEAR(Gain(LoadKeywords(peak + logarithm), 4e6).gainPeak, 0.2 * std::log(2), 1e-12);

    const std::string function = "GAIN_LAMNT POLY2D\n1 1 -9 9 -9 9\n1.3\nENDDEF\n",
                      numbers = "GAIN_LAMFUNC 1 1.6 0 0 0 0\n";
    EXPECT_EQ(Gain(LoadKeywords(logarithm + numbers + function), 4e6).gainPeakLambda, 1.3);
    EXPECT_EQ(Gain(LoadKeywords(logarithm + function + numbers), 4e6).gainPeakLambda, 1.6);
}

TEST_F(LaserMaterial, AnHeirHasTheWholeBandGapAndTheSpectra) {
    const Mater* heir = Load(
        "BEGIN_DATABLOCK <SPECTRA_DATA> tm\n1 2 3\nEND_DATABLOCK\n"
        "BEGIN Base\nGAINL_LOGN 2e18 1e-15\nEGAP_FUNCXY POLY2D\n2 1 0 1 0 1\n0.8\n0.5\nENDDEF\n"
        "EGAP_POLYT 2 0 -0.001\nEGAP_POLYN 2 0 -0.02\nIMPORT_GAIN_SPECTRA_TM tm\nEND\n"
        "BEGIN M << Base\nEND\n");
    ASSERT_TRUE(heir) << TakeError();
    EXPECT_NEAR(heir->Eg(0.2, 0, 4e6, 35), 0.9 - 0.01 - 0.04, 1e-12);
    EXPECT_FALSE(heir->gainTE.import);
    EXPECT_THAT(heir->gainTM.spectraText, HasSubstr("1 2 3"));
}

TEST_F(LaserMaterial, ItsJunctionVoltageFollowsTheFermiDiracIntegral) {
    const struct {
        double level, filling;  // in kT above the band's edge; of its density of states
    } integral[] = {{-4, 0.0181982}, {0, 0.7651470},   {2, 2.8237213},
                    {5, 8.8442089},  {10, 24.0846570}, {15, 43.9425225}};
    constexpr double kN = 1e7, kRoom = 26.85, kT = 0.0258520;
    for (auto holes = std::rbegin(integral); const auto& electrons : integral) {
        CoreCellDscr cell;
        cell.material = LoadKeywords(
            ktFormat("EGAP 0.8\nDOSCB %.9g\nDOSVB %.9g", kN * 1e12 / electrons.filling, kN * 1e12 / holes->filling)
                .Str());
        const double levels = electrons.level + holes++->level;
        EXPECT_NEAR(CalcJunctionVoltage(kN, kRoom, cell), 0.8 + kT * levels, 2e-3) << electrons.level;
    }
}

TEST_F(LaserMaterial, ABadKeywordLineIsReportedWithItsPlace) {
    const std::pair<const char*, const char*> cases[] = {
        {"GAIN_LAMFUNC 400 1.55", "Expected 6 parameters reading param GAIN_LAMFUNC in material \"M\""},
        {"GAINT_FUNCNT 1e18 1e-6", "Expected 3 parameters"},
        {"GAIN_CURVNT CUBIC", "Expected POLY2D or SPLINE2D"},
        {"GAIN_POLYL_TM 1 2", "Must define LAMBDA_REF before GAIN_POLYL_TM"},
        {"IMPORT_GAIN_SPECTRA", "must be followed by the name"},
    };
    for (const auto& [line, message] : cases) {
        EXPECT_FALSE(LoadKeywords(line));
        EXPECT_THAT(TakeError(), testing::AllOf(HasSubstr(message), HasSubstr("line 3")));
    }
    EXPECT_FALSE(LoadKeywords("LAMBDA_REF 1.55\nGAIN_POLYL 11 1 1 1 1 1 1 1 1 1 1 1"));
    EXPECT_THAT(TakeError(), HasSubstr("0 to 10 coefficients"));
}
