/*
 * Acts as a user in the parameter sheets that two commands open, and checks what reaches the
 * document. The fixture puts a small materials database on disk, binds the script name `f` to the
 * FDTD parameters of the structure `n`, and opens the window that takes the commands. A test hands
 * InSheet its steps, nested sheets are worked through from inside their parent's steps, and the
 * outcome is read once the command has returned. The document's written text serves as the measure
 * of change, so it is recorded before the first sheet opens.
 */
#include <wx/frame.h>

#include "structure/calculationsheets/calculationsheets.h"
#include "structure/fdtd/ktfdparameters.h"
#include "structure/fdtd/ktfdtdparams.h"
#include "structurefixture.h"
#include "support/sheetuser.h"
#include "ui/sheets/listeditor.h"

namespace {

using testing::HasSubstr;

class CalculationSheets : public WithStructure {
protected:
    // The base class constructor has already declared `n` and w = 2. The database file must be on
    // disk before the statement that names it runs.
    CalculationSheets() {
        folder.Write("few.mat", kMaterials);
        Do("Ref& f = n.device.fdtdparameters; n.device.setmaterialsdatabase(\"" + folder.File("few.mat") + "\")");
        frame_ = &OpenWindow("n");
    }

    // The steps are put in place before the command is sent, since the tests read their results as
    // soon as it returns. A failed ASSERT leaves this helper only, and the test goes on after it.
    void InSheet(int command, SheetSteps steps) {
        const InNextSheet user(std::move(steps));
        ASSERT_TRUE(frame_->ProcessCommand(command));
    }
    // The result of FindWindow is dereferenced unchecked, so the button must exist in the sheet
    // that is open.
    static void Press(const SheetUser& list, int button) { Click(*list.Window().FindWindow(button)); }

    ktFDTDParameters& Fdtd() { return dynamic_cast<ktFDTDParameters&>(*Document().GetFDTDParameters()); }
    // Gives the whole document as it would be written, so two equal records mean that nothing that
    // gets written differs.
    std::string Record() {
        FBuff out;
        EXPECT_TRUE(Document().WriteBlock(out));
        return std::string(out.Text());
    }

private:
    // GaAs has no composition, while AlGaAs has one that starts at 0.2 and ranges from 0 to 1. The
    // editing test relies on this difference.
    static constexpr char kMaterials[] =
        "<materbase(2.21)>\nBEGIN GaAs\nRIX_POLYL 1 3.4\nEND\n"
        "BEGIN AlGaAs(x)\nMXPARM ON 0.2 [0 : 1] \"Al fraction\"\nRIX_POLYL 1 3\nEND\n";

    wxFrame* frame_;
};

// Fills the document with values that are easily damaged when a sheet reads and writes them back:
// expressions, a number of 14 decimals, an action with quotes and empty arguments, a material that
// the database lacks, and a model with no poles. Opening and closing the sheets must leave them as
// they are.
TEST_F(CalculationSheets, ClosedUnchangedTheyChangeNothing) {
    Do("f.gridspacing=w/40; f.duration=0.12345678901234; f.fourierwindow=3; f.scannerenabled=1; "
       "f.addscanneraction(a,\"b(c)\",,,,3,);"
       "f.addmaterial(gone,0.3); f.materials[1].epsdebyeparameters.setnumpoles(0);"
       "f.materials[1].epslorentzparameters.poleparameters[1].amplitude=1e-9*w; n.device.fdparameters.priority=w/3");
    const std::string before = Record();
    // The count is compared as well as the text, because writing the same values back would leave
    // the text equal and still count as a change.
    const int changes = Document().GetChangeCount();
    InSheet(kCmdFDTDParameters, [&](SheetUser& sheet) {
        KeepScreenshot(sheet.Window(), "fdtd");
        sheet.OpenSheet("Sides", [](SheetUser& sides) { KeepScreenshot(sides.Window(), "sides"); });
        sheet.OpenSheet("Sensors", [](SheetUser& sensors) { KeepScreenshot(sensors.Window(), "sensors"); });
        sheet.OpenSheet("Scanner", [](SheetUser& scanner) {
            KeepScreenshot(scanner.Window(), "scanner");
            scanner.OpenSheet("ScannerActions",
                              [](SheetUser& actions) { KeepScreenshot(actions.Window(), "actions"); });
        });
        sheet.OpenSheet("Materials", [](SheetUser& materials) {
            KeepScreenshot(materials.Window(), "materials");
            materials.OpenSheet("EpsLorentzPoles", [](SheetUser& poles) { KeepScreenshot(poles.Window(), "poles"); });
        });
    });
    InSheet(kCmdFDParameters, [](SheetUser& sheet) { KeepScreenshot(sheet.Window(), "fd"); });
    EXPECT_EQ(Document().GetChangeCount(), changes);
    EXPECT_EQ(Record(), before);
}

// Edits in the main sheet and in those nested in it must reach the document as one command, so
// that a single Undo takes them back.
TEST_F(CalculationSheets, AllThatIsEditedInThemIsOneStep) {
    const std::string before = Record();
    InSheet(kCmdFDTDParameters, [](SheetUser& sheet) {
        sheet.Choose("DurationSpec", "Femtoseconds");
        // The unit shown beside the duration follows the chosen kind of duration at once.
        EXPECT_EQ(FromWx(sheet.Row("Duration")->GetExtra()), "fs");
        sheet.Enter("Duration", "100*w");
        sheet.OpenSheet("Sides", [](SheetUser& sides) {
            // The fields of a side are locked until its override is switched on, so the two
            // choices below work only in this order.
            EXPECT_THAT(sides.Locked(), HasSubstr("PmlThicknessXNeg BoundaryConditionXNeg"));
            sides.Choose("OverrideXNeg", "True");
            sides.Choose("BoundaryConditionXNeg", "Periodic");
        });
        // The parent's row sums up the nested sheet and must be up to date as soon as that sheet
        // has closed.
        EXPECT_EQ(sheet.Text("Sides"), "2 of their own");
        sheet.OpenSheet("Scanner", [](SheetUser& scanner) {
            scanner.Choose("ScannerEnabled", "True");
            scanner.Enter("ScanVariableName", "w");
            scanner.OpenSheet("ScannerActions", [](SheetUser& actions) {
                Press(actions, ktHomoListEditorBase::kNewId);
                actions.Enter("Command", "a.save(\"x,y\")");
            });
        });
        EXPECT_EQ(sheet.Text("Scanner"), "w from 0 to 1");
        sheet.OpenSheet("Materials", [](SheetUser& materials) {
            Press(materials, ktHomoListEditorBase::kNewId);
            materials.Enter("XParam", "0.5");
            // The new entry is GaAs, so the 0.5 just entered does not stick. Choosing AlGaAs then
            // brings in the 0.2 of the database, and from there on a composition can be entered.
            EXPECT_EQ(materials.Text("XParam"), "0") << "GaAs has no composition";
            materials.Choose("Material", "AlGaAs");
            EXPECT_EQ(materials.Text("XParam"), "0.2");
            materials.Enter("XParam", "0.3");
            materials.Choose("EpsModel", "Lorentz medium");
            materials.OpenSheet("EpsLorentzPoles", [](SheetUser& poles) {
                Press(poles, ktHomoListEditorBase::kNewId);
                poles.Enter("DampingConstant", "w/7");
            });
            // New was pressed once and the count is 2, so the model starts out with one pole.
            EXPECT_EQ(materials.Text("EpsLorentzPoles"), "2 poles");
            // Nothing was cut or copied in this test, yet Paste adds an entry: the count becomes
            // 2, and the second material is GaAs rather than another AlGaAs.
            Press(materials, ktHomoListEditorBase::kPasteId);
        });
        EXPECT_EQ(sheet.Text("Materials"), "2");
    });

    ASSERT_EQ(Fdtd().database.GetNumEntries(), 2);
    EXPECT_EQ(Fdtd().duration.GetExpression(), "100*w");
    EXPECT_EQ(Fdtd().sides[1].boundaryCondition, ktFDTDParameters::kPeriodic);
    EXPECT_EQ(Fdtd().scanner.GetActions().at(0).command, "a.save(\"x,y\")");
    const std::string record = Record();
    // The opening quote matters: without it, the search for GaAs would also be satisfied by
    // AlGaAs.
    for (const char* part :
         {"\"AlGaAs\" // materialname", "\"GaAs\" // materialname", "\"w/7\"", "0.300000 0.000000 // has"})
        EXPECT_THAT(record, HasSubstr(part));
    Node().GetCommandManager().Undo();
    EXPECT_EQ(Record(), before);

    // Redo brings the two materials back, so that cutting one leaves 1.
    Node().GetCommandManager().Redo();
    InSheet(kCmdFDTDParameters, [](SheetUser& sheet) {
        sheet.OpenSheet("Materials", [](SheetUser& materials) { Press(materials, ktHomoListEditorBase::kCutId); });
    });
    EXPECT_EQ(Fdtd().database.GetNumEntries(), 1);
}

// A wavelength of 0 is answered in the help line while the sheet stays open, so a valid value can
// follow. With w = 2, the w/2 entered next gives 1.
TEST_F(CalculationSheets, AWavelengthOfNothingIsRefusedInTheCell) {
    InSheet(kCmdFDParameters, [&](SheetUser& sheet) {
        sheet.Enter("Wavelength", "0");
        EXPECT_THAT(FromWx(sheet.Panel().GetHelpLineText()), HasSubstr("must be greater than 0"));
        sheet.Enter("Wavelength", "w/2");
    });
    EXPECT_EQ(dynamic_cast<ktFDParameters&>(*Document().GetFDParameters()).wavelength.GetValue(), 1);
}

}  // namespace
