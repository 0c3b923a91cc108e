// With KT_SCREENSHOTS these tests also keep a picture of every sheet.

#include <wx/filedlg.h>

#include <filesystem>

#include "common/files/ktpaths.h"
#include "editor/layers/ktmasklayer.h"
#include "layereditor.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

/// Starts and ends an edit in every row, and does so in every sheet that a row leads to.
void LookThrough(SheetUser& sheet) {
    PropertyEditorPnl& panel = sheet.Panel();
    KeepScreenshot(sheet.Window(), FromWx(sheet.Window().GetLabel()));
    for (int i = 1; i <= panel.GetNumRows(); ++i) {
        const KTProperty& row = *panel.GetProperty(i);
        if (panel.GetRow(i)->IsReadOnly() || row.getKind() == KTProperty::kCustomColour ||
            row.getKind() == KTProperty::kShading)
            continue;
        if (row.getKind() == KTProperty::kVoid) {
            sheet.OpenSheet(row.getName(), LookThrough);
        } else {
            panel.SetSelection(i);
            panel.GetGrid().StartEdit();
        }
        EXPECT_TRUE(panel.CloseCell()) << row.getName();
    }
}

class LayerSheets : public LayerEditor {
protected:
    ktPhysicalLayer& Core() { return *Device().GetPhysicalLayerList()->GetLayer(2); }
    ktMaskLayer& Mask() { return dynamic_cast<ktMaskLayer&>(*Device().GetObjectLayer(1)); }

    void EditCore(SheetSteps steps) {
        Edit(std::move(steps), [&] { Editor().EditPhysicalLayerProperties(Core(), wxDefaultPosition); });
    }
    void EditObjectLayer(int index, int dimensions, SheetSteps steps) {
        Edit(std::move(steps),
             [&] { Editor().EditLayerProperties(*Device().GetObjectLayer(index), wxDefaultPosition, dimensions); });
    }
    void EditDocument(void (ktEditorFrame::*command)(ktDevice&, const wxPoint&), SheetSteps steps) {
        Edit(std::move(steps), [&] { (Editor().*command)(Device(), wxDefaultPosition); });
    }

private:
    void Edit(SheetSteps steps, const std::function<void()>& open) {
        Editor();
        const InNextSheet user(std::move(steps));
        open();
    }
};

}  // namespace

TEST_F(LayerSheets, ASheetThatIsOnlyLookedAtChangesNothing) {
    Do("Ref& core = d.physicallayers.layers[2]; core.thickness=w/3; core.graded=1; core.rix=3.123456789012;"
       "core.setspec(3); core.material.setname(AlGaAs); core.material.xparam=w; core.setgradedspec(2);"
       "core.gradedrixxy=w/7; Ref& m = d.objectlayers.layers[1]; m.operation=3; m.inverse=1; m.fillgraded=1;"
       "m.mask2dgraded=1; m.setfillspec(3); m.fillmaterial.setname(Unobtainium); m.settoplayer(3);"
       "m.setetchstopspec(3); m.etchdepth=w*2; m.profile=2; m.profiletaperangle=10/3;"
       "d.setgrowall(0); d.setbackground3dspec(3); d.background3dmaterial.setname(SiO2); d.background2drix=1+w");
    Editor();
    const std::string before = Saved();

    EditCore(LookThrough);
    for (const int dimensions : {0, 2, 3}) EditObjectLayer(1, dimensions, LookThrough);
    EditObjectLayer(2, 3, LookThrough);
    EditDocument(&ktEditorFrame::EditBackground2D, LookThrough);
    EditDocument(&ktEditorFrame::EditBackground3D, LookThrough);
    EXPECT_FALSE(Editor().GetCommandManager()->CanUndo());
    EXPECT_EQ(Saved(), before);

    // Nor does the index that is shown for a material replace the one behind it when another row changes.
    EditCore([](SheetUser& sheet) { sheet.Enter("Name", "a;b, \"c\" // d"); });
    EXPECT_EQ(Core().GetName(), "a;b, \"c\" // d");
    EditCore([](SheetUser& sheet) { sheet.Enter("Name", ""); });
    EXPECT_EQ(Core().GetName(), "a;b, \"c\" // d");
    EXPECT_EQ(Core().material.rix.GetValue(), 3.123456789012);
}

TEST_F(LayerSheets, AMaterialShowsItsIndexAndKeepsTheCompositionThatIsTyped) {
    Editor();
    const std::string before = Saved();
    EditCore([](SheetUser& sheet) {
        EXPECT_EQ(sheet.Text("Material"), "(undefined)");
        sheet.Choose("Spec", "Material");
        sheet.Choose("Material", "SiO2");
        EXPECT_NEAR(std::stod(sheet.Text("RIX")), 1.444, 1e-3);
        EXPECT_TRUE(sheet.Row("XParam")->IsReadOnly());
        EXPECT_EQ(sheet.Row("XParam")->GetTip(), "no x-parameter for SiO2");

        sheet.Choose("Material", "AlGaAs");
        sheet.Enter("XParam", "w+0.05");
        EXPECT_NEAR(std::stod(sheet.Text("RIX")), 3.2865, 1e-4);
        EXPECT_THAT(sheet.Text("Anisotropic"), testing::MatchesRegex("(3\\.286[0-9]*, ){3}0, 0, 0"));
    });
    EXPECT_EQ(Core().material.GetDescription(false), "AlGaAs(0.3)");
    EXPECT_EQ(Core().material.material.GetXParam().GetExpression(), "w+0.05");

    EditCore([](SheetUser& sheet) { sheet.Choose("Spec", "RIX"); });
    EXPECT_NEAR(Core().material.GetIndex(1.3, 25), 3.2865, 1e-4);
    EXPECT_FALSE(Core().material.material.HasXParam());

    Editor().Undo();
    Editor().Undo();
    EXPECT_EQ(Saved(), before);
}

TEST_F(LayerSheets, AMaterialThatTheDatabaseLacksStaysUntilAnotherIsChosen) {
    Do("Ref& core = d.physicallayers.layers[2]; core.setspec(3); core.material.setname(Unobtainium)");
    EditCore([](SheetUser& sheet) {
        sheet.Choose("Material", "InP");
        sheet.Choose("Material", "Unobtainium (not in materials database)");
        sheet.Enter("XParam", "0.5");
    });
    EXPECT_EQ(Core().material.material.GetName(), "Unobtainium");
    EXPECT_EQ(Core().material.material.GetXParam().GetValue(), 0.5);

    Device().SetMaterialsDatabase("");
    EditCore([](SheetUser& sheet) { EXPECT_EQ(sheet.Text("Material"), "Unobtainium (no materials database)"); });
}

TEST_F(LayerSheets, TheLowerRowsOfAMaskFollowItsOperationAndKeepBothBoundaries) {
    Do("d.physicallayers.layers[3].name=\"a;b\"");
    EditObjectLayer(1, 3, [](SheetUser& sheet) {
        EXPECT_EQ(sheet.Text("TopLayer"), "[Top Layer]");
        EXPECT_EQ(sheet.Text("BottomLayer"), "[Bottom Layer]");
        sheet.Choose("TopLayer", "Core");
        sheet.Choose("BottomSpec", "Depth");
        sheet.Enter("Depth", "2*w");

        sheet.Choose("Operation", "Etch");
        EXPECT_EQ(sheet.Text("EtchStopLayer"), "[No Etch Stop]");
        EXPECT_EQ(sheet.Locked(), "FillGrading FillMaterial FillGradedMaterial TopY EtchStopY EtchDepth");
        sheet.Choose("EtchStopLayer", "Base");

        sheet.Choose("Operation", "Grow");
        EXPECT_EQ(sheet.Text("Depth"), "2*w = 0.5");
        sheet.Choose("Operation", "Etch & Fill");
        EXPECT_EQ(sheet.Text("EtchStopLayer"), "Base");
        sheet.OpenSheet("FillMaterial", [](SheetUser& fill) { fill.Enter("FillRIX", "1.5"); });
        EXPECT_EQ(sheet.Text("FillMaterial"), "RIX 1.5, Alpha 0, Permeability 1");

        EXPECT_EQ(sheet.Text("Profile"), "Vertical");
        sheet.OpenSheet("Profile", [](SheetUser& walls) {
            walls.Choose("Profile", "Rounded");
            walls.Choose("ProfileAnisotropic", "True");
            walls.Enter("ProfileTiltAngle", "5");
            EXPECT_EQ(walls.Locked(), "ProfileTaperAngle ProfileGenericFunction");
        });
        EXPECT_EQ(sheet.Text("Profile"), "Rounded, Anisotropic, Tilted");
    });
    EXPECT_EQ(Mask().GetTopY(), 2);
    EXPECT_EQ(Mask().GetBottomY(), 1);
    EXPECT_EQ(Mask().bottom.GetY(2), 1.5);
    EXPECT_EQ(Mask().fill.rix.GetValue(), 1.5);
    EXPECT_EQ(Mask().profile, ktMaskLayer::kRounded);

    Editor().Undo();
    EXPECT_EQ(Mask().GetTopY(), 3);
    EXPECT_FALSE(Editor().GetCommandManager()->CanUndo());
}

TEST_F(LayerSheets, GradingLocksWhatDoesNotCount) {
    EditObjectLayer(2, 3, [](SheetUser& sheet) {
        EXPECT_THAT(sheet.Locked(), HasSubstr("Anisotropic Material XParam YParam GradedSpec GradedRIX"));
        sheet.Choose("Grading", "Weighted");
        EXPECT_THAT(sheet.Locked(), Not(HasSubstr("RIX")));
        sheet.Choose("Grading", "Absolute");
        EXPECT_TRUE(sheet.Row("RIX")->IsReadOnly() && sheet.Row("GradedRIX")->IsReadOnly());
        EXPECT_THAT(sheet.Locked(), Not(HasSubstr("Spec")));
    });
    EditObjectLayer(1, 0, [](SheetUser& sheet) {
        const auto lockedFill = [&] { return sheet.Locked().substr(0, sheet.Locked().find("TopY")); };
        sheet.Choose("Operation", "Etch & Fill");
        sheet.Choose("Inverse", "True");
        EXPECT_EQ(lockedFill(), "FillGradedMaterial ");
        sheet.Choose("FillGrading", "Weighted");
        EXPECT_EQ(lockedFill(), "");
        sheet.Choose("FillGrading", "Absolute");
        EXPECT_EQ(lockedFill(), "FillMaterial FillGradedMaterial ");
        sheet.Choose("Inverse", "False");
        EXPECT_EQ(lockedFill(), "FillGrading FillGradedMaterial ");
    });
}

TEST_F(LayerSheets, ABackgroundKeepsItsExpressionsAndIsUndone) {
    Editor();
    const std::string before = Saved();
    EditDocument(&ktEditorFrame::EditBackground3D, [](SheetUser& sheet) {
        EXPECT_EQ("GrowAll " + sheet.Locked(), sheet.Rows());
        sheet.Choose("GrowAll", "False");
        sheet.Enter("Background3DRIX", "3+w");
    });
    EditDocument(&ktEditorFrame::EditBackground2D, [](SheetUser& sheet) {
        sheet.Choose("Background2DSpec", "Background2DMaterial");
        sheet.Choose("Background2DMaterial", "AlGaAs");
        sheet.Enter("Background2DXParam", "0");
    });
    EXPECT_FALSE(Device().GetGrowAll());
    EXPECT_EQ(Device().GetBackground3DSpec().rix.GetExpression(), "3+w");
    EXPECT_EQ(Device().GetBackground2DSpec().GetDescription(false), "AlGaAs(0)");

    Editor().Undo();
    Editor().Undo();
    EXPECT_EQ(Saved(), before);
}

TEST_F(LayerSheets, TheDeviceSheetSaysWhatTheDocumentDidNotTake) {
    const double zMax = Device().GetDeviceRect().right;
    EditDocument(&ktEditorFrame::EditDeviceProperties, [](SheetUser& sheet) {
        const std::string before = sheet.Text("ZMax");
        sheet.Enter("ZMax", "-1000");
        sheet.Enter("Temperature", "40");
        sheet.Panel().UnsetSelection();
        wxPropCellValue file = *sheet.Row("MaterialsDatabase")->GetValue();
        const wxString type = file.GetName();
        (file = "missing, really.mat").SetName(type);
        sheet.Panel().GetGrid().SetRowValue(sheet.Row("MaterialsDatabase"), file);
        EXPECT_FALSE(sheet.Window().Close());
        sheet.Enter("ZMax", before);
    });
    EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr("in the z-direction could not"), HasSubstr("missing, really")));
    EXPECT_EQ(Device().GetDeviceRect().right, zMax);
    EXPECT_EQ(Device().GetTemperature(), 40);
}

TEST_F(LayerSheets, AMaterialsDatabaseIsFoundWhereverTheProgramWasStarted) {
    Saved();
    const wxString database = ToWx(folder.File("other.mat"));
    std::filesystem::copy(folder.File("materials.mat"), folder.File("other.mat"));
    const ModalAnswers<wxFileDialog> choose([&](wxFileDialog& files) {
        files.SetPath(database);
        files.Show();
        EXPECT_TRUE(WaitFor([&] { return files.GetPath() == database; }));
        return wxID_OK;
    });
    const WorkingFolderScope elsewhere("/");
    EditDocument(&ktEditorFrame::EditDeviceProperties, [](SheetUser& sheet) { sheet.Press("MaterialsDatabase"); });
    EXPECT_EQ(Device().GetMaterialsDatabaseName(), "other.mat");
    EXPECT_THAT(TakeMessages(), ElementsAre());
}
