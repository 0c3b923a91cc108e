#include <wx/filedlg.h>

#include "editor/views/uiappobject.h"
#include "instrumentfixture.h"
#include "support/sheetuser.h"

namespace {

class InstrumentSheets : public InstrumentDocument {
protected:
    InstrumentSheets() { OpenWindow("p.findnode(S)"); }

    /// Opens the sheet of the last object as its menu does, and closes it after the steps.
    void InSheet(SheetSteps steps) {
        const InNextSheet user(std::move(steps));
        Last().GetView()->OnEditProperties();
    }
};

std::string UnitsOf(const SheetUser& sheet, const char* row) {
    return FromWx(sheet.Row(row)->GetExtra());
}

TEST_F(InstrumentSheets, EachHasItsRowsAndChangesNothingWhenItIsJustClosed) {
    const std::string sensor = "Name TransformType ", place = "PositionZ PositionX ";
    const std::string range = "SizeX YMaxSpec YMaxLayer YMaxCoordinate YMinSpec YMinLayer YMinCoordinate";
    const std::string line = place + "Angle " + range, box = place + "SizeZ " + range;
    const std::string plate = place + "SizeZ SizeX PositionYSpec PositionYLayer PositionYCoordinate";
    const std::string time = " Wavelength TimeEnvShape TimeEnvWidthSpec TimeEnvWidth ";
    // With values that the cells cannot show, or not in full
    const std::pair<const char*, std::string> cases[] = {
        {"#.sizex=w; #.transformtype=2", sensor + line},
        {"#.setimportfile(\"a,b.amf\"); #.modesolver=2",
         sensor + place + range + " Wavelength ModeSolver Polarisation ModeOrder NumModes ProfileMethod ImportFile"},
        {"#.setypositionspec(4)", sensor + plate + " Upward"},
        {"#.voltimerange=1.2345678", sensor + box + " VolEnable VolTimeRange VolRunAvgWgt"},
        {"#.timeenvshape=5", line + time + "Power Phase ModeSolver Polarisation ModeOrder ProfileMethod ImportFile"},
        {"#.power=0.12345678901234", line + time + "Power Phase Polarisation"},
        {"#.setymaxspec(6); #.ymaxcoordinate=w", line + time + "Power Phase Polarisation"},
        {"#.beamparameters.polarisationtheta=45; #.beamparameters.polarisationphi=-45*w",
         plate + time + "Upward Power Phase BeamParameters"},
        {"#.coherence=w", box + time + "Polarisation Power Coherent Phase CoherenceSpec Coherence"},
        {"#.setymaxspec(6); #.ymaxcoordinate=3; #.setyminspec(4); #.signalspec=0",
         place + "SizeZ SizeX YMaxSpec YMaxLayer YMinSpec YMinLayer TimeEvolvingSignal StartBias EndBias "
                 "ModulationAmplitude ModulationPeriod DurationPeriod GenericFunction"},
    };
    for (int i = 0; const auto& [change, rows] : cases) {
        Add(kAddEachKind[i++]);
        Edit(change);
        const std::string name = Last().getClassName();
        SCOPED_TRACE(name);
        const int changes = Document().GetChangeCount();
        InSheet([&](SheetUser& sheet) {
            EXPECT_EQ(sheet.Rows(), rows);
            KeepScreenshot(sheet.Window(), name);
            if (!rows.ends_with("BeamParameters")) return;
            sheet.OpenSheet("BeamParameters", [](SheetUser& beam) {
                KeepScreenshot(beam.Window(), "ktBeamYParameters");
                beam.Choose("Polarisation", "Circular");  // as it is, though in the other sense
            });
        });
        EXPECT_EQ(Document().GetChangeCount(), changes);
    }
}

TEST_F(InstrumentSheets, AllEditsOfASheetAreOneStep) {
    Add("addboxsensor(1,2,3,4,1)");
    const std::string before = RecordOf(Last());
    InSheet([](SheetUser& sheet) {
        EXPECT_EQ(sheet.Window().GetLabel(), "Box Sensor Properties");
        EXPECT_EQ(sheet.Locked(), "YMaxCoordinate YMinCoordinate VolTimeRange VolRunAvgWgt");
        sheet.Enter("Name", "cavity, (1)");
        sheet.Enter("SizeZ", "2*w");
        // Each of these alone would put the bottom above the top.
        sheet.Choose("YMinLayer", "high");
        sheet.Choose("YMaxSpec", "Coordinate");
        sheet.Enter("YMaxCoordinate", "w+1");
        sheet.Choose("VolEnable", "True");
        EXPECT_EQ(sheet.Locked(), "YMaxLayer YMinCoordinate");
        sheet.Enter("VolTimeRange", "12.5");
    });
    EXPECT_EQ(Ask({"name", "volenable", "voltimerange"}), "cavity, (1) 1 12.5");
    EXPECT_EQ(Last().sizeZ.GetExpression().Str(), "2*w");
    EXPECT_EQ(std::pair(Last().GetYMin(), Last().GetYMax()), std::pair(1.5, 3.0));
    History().Undo();
    EXPECT_EQ(RecordOf(Last()), before);
}

TEST_F(InstrumentSheets, ABottomAboveTheTopKeepsTheSheetOpenUntilItIsGivenUp) {
    Add("addsensorzx(0,0,0,1,1)");
    const std::string before = RecordOf(Last());
    InSheet([this](SheetUser& sheet) {
        sheet.Choose("YMinLayer", "high");
        EXPECT_FALSE(sheet.Window().Close());
        EXPECT_THAT(std::exchange(boxes.texts, {}), testing::ElementsAre(HasSubstr("could not be made")));
        boxes.answer = wxID_NO;
    });
    EXPECT_THAT(std::exchange(boxes.texts, {}), testing::ElementsAre(HasSubstr("could not be made")));
    EXPECT_EQ(RecordOf(Last()), before);
}

TEST_F(InstrumentSheets, AModeFileIsChosenByItsKindAndCountsFromTheProjectsFolder) {
    Saved();
    const wxString path = ToWx(folder.Write("te, first.bmf", "a mode"));
    const WorkingFolderScope elsewhere("/");
    Add("addmodeexcitorzx(0,0,0,1)");
    const ModalAnswers<wxFileDialog> chooser([&](wxFileDialog& dialog) {
        EXPECT_THAT(FromWx(dialog.GetWildcard()), HasSubstr("*.bmf"));
        // It may still be reading its first folder, and then forgets what it is told.
        const auto isChosen = [&] { return dialog.GetPath() == path; };
        EXPECT_TRUE(WaitFor([&] { return dialog.SetPath(path), WaitFor(isChosen, 1000); }, 30000));
        return wxID_OK;
    });
    InSheet([](SheetUser& sheet) {
        EXPECT_THAT(sheet.Locked(), testing::EndsWith("YMinCoordinate ImportFile"));
        sheet.Choose("ModeSolver", "Import .bmf file");
        EXPECT_THAT(sheet.Locked(), testing::EndsWith("YMinCoordinate Polarisation ModeOrder ProfileMethod"));
        sheet.Press("ImportFile");
    });
    EXPECT_THAT(RecordOf(Last()), HasSubstr("\"te, first.bmf\" // importfile"));
    EXPECT_EQ(sGetCWD().Str(), "/");
}

TEST_F(InstrumentSheets, WidthAndCoherenceFollowTheRowsAboveThem) {
    Add("adddipoleexcitor(0,0,0,0,2,1)");
    InSheet([](SheetUser& sheet) {
        EXPECT_EQ(UnitsOf(sheet, "TimeEnvWidth"), "fs");
        EXPECT_THAT(sheet.Locked(), testing::EndsWith("YMinCoordinate CoherenceSpec Coherence"));
        sheet.Choose("TimeEnvWidthSpec", "Nominal bandwidth /THz");
        sheet.Choose("TimeEnvShape", "CW");
        sheet.Choose("Coherent", "False");
        sheet.Choose("CoherenceSpec", "Coherence length in microns");
        EXPECT_EQ(UnitsOf(sheet, "TimeEnvWidth"), "THz");
        EXPECT_EQ(UnitsOf(sheet, "Coherence"), ktMicronsString.Str());
        EXPECT_THAT(sheet.Locked(), testing::EndsWith("YMinCoordinate TimeEnvWidthSpec TimeEnvWidth Phase"));
    });
    EXPECT_EQ(Ask({"timeenvshape", "timeenvwidthspec", "timeenvwidth", "coherent", "coherencespec"}), "1 3 20 0 2");
}

TEST_F(InstrumentSheets, TheKindOfABeamsPolarisationSetsItsAngles) {
    Add("addbeamexcitory(0,0,1,1)");
    InSheet([](SheetUser& sheet) {
        EXPECT_EQ(sheet.Text("BeamParameters"), "Uniform / Collimated");
        sheet.OpenSheet("BeamParameters", [](SheetUser& beam) {
            EXPECT_EQ(beam.Locked(), "GaussianHalfWidthZ GaussianHalfWidthX PolarisationTheta PolarisationPhi");
            beam.Choose("IntensityProfile", "Gaussian");
            beam.Choose("Polarisation", "Linear Hz");
            EXPECT_EQ(beam.Text("PolarisationTheta"), "90");
            beam.Choose("Polarisation", "General");
            EXPECT_EQ(beam.Locked(), "");
            beam.Enter("PolarisationPhi", "5*w");
        });
        EXPECT_EQ(sheet.Text("BeamParameters"), "Gaussian / Collimated");
    });
    EXPECT_THAT(RecordOf(Last()), HasSubstr("90.000000 \"5*w\" // polarisationtheta"));
}

TEST_F(InstrumentSheets, ASourceOffersWhatItsSignalAndItsBoundariesUse) {
    Add("addelectricalsource(0,0,1,1,0)");
    InSheet([](SheetUser& sheet) {
        EXPECT_EQ(sheet.Locked(), "YMaxLayer YMinLayer GenericFunction");
        sheet.Choose("YMaxSpec", "Bottom of layer");
        sheet.Choose("YMinSpec", "Top of layer");
        sheet.Choose("YMinLayer", "low");
        sheet.Choose("TimeEvolvingSignal", "Constant");
        EXPECT_EQ(sheet.Locked(), "EndBias ModulationAmplitude ModulationPeriod DurationPeriod GenericFunction");
        sheet.Choose("TimeEvolvingSignal", "Generic Function");
        EXPECT_EQ(sheet.Locked(), "StartBias EndBias ModulationAmplitude ModulationPeriod DurationPeriod");
    });
    EXPECT_EQ(std::pair(Last().GetYMin(), Last().GetYMax()), std::pair(1.0, 1.5));
    EXPECT_EQ(Ask({"signalspec"}), "3");
}

}  // namespace
