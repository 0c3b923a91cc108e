#include <wx/clipbrd.h>

#include "circuit/blocks/vqdeviceref.h"
#include "circuit/passives/vqfirsection.h"
#include "circuit/sections/vqdispwgsection.h"
#include "editor/objects/ktclipboard.h"
#include "editor/options/circuitsettings.h"
#include "editorfixture.h"
#include "support/formuser.h"
#include "ui/canvas/uilayer.h"
#include "ui/dialogs/ddialog.h"
#include "ui/projects/nodeclipboard.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/calculatorwindow/tdframe.h"

namespace {

std::vector<std::string> MenuTitles(const wxFrame& frame) {
    std::vector<std::string> titles;
    for (std::size_t i = 0; i < frame.GetMenuBar()->GetMenuCount(); ++i)
        titles.push_back(FromWx(frame.GetMenuBar()->GetMenuLabelText(i)));
    return titles;
}

void CopyText(const char* text) {
    TextBlock block;
    ASSERT_TRUE(ktLoadIntoBlock(block, text));
    ktCopyBlockToClipboard(block);
}

TEST_F(CircuitEditor, OneWindowShowsTheCircuitAndGoesWithItsProject) {
    AddFabryPerotLaser();
    VqEditorFrame& frame = OpenEditor();
    KeepScreenshot(frame, "editor");
    EXPECT_EQ(frame.GetTitle(), "Trelion Circuit: C");
    EXPECT_THAT(MenuTitles(frame), ElementsAre("File", "Edit", "View", "Insert", "Object", "Tools"));
    for (const auto& object : frame.GetCircuit()->GetObjects()) EXPECT_TRUE(object->GetView()) << object->GetTypeName();
    EXPECT_EQ(&OpenEditor(), &frame);
    frame.UpdateWindowUI(wxUPDATE_UI_RECURSE);
    EXPECT_TRUE(frame.GetCanvas()->FindWindow(uiCanvas::kHScrollBarId)->IsEnabled()) << "its id is a command's too";

    Choose(frame, kVqIdCalculator);
    Choose(frame, kVqIdGainFitter);
    const wxWeakRef<wxWindow> window(&frame), calculator(FindShown<TDFrame>());
    Do("app.closeall()");
    EXPECT_TRUE(WaitFor([&] { return !window && !calculator; }));
}

TEST_F(CircuitEditor, DeletingASectionTakesAlongWhatHangsOnItInOneStep) {
    AddFabryPerotLaser();
    Do("d.addmonitor(1,1,2); d.addgainwgsection(1,4,3); d.addwire(1,1,1,9,1)");
    const std::string before = Saved();
    VqEditorFrame& frame = OpenEditor();

    SelectObjects(frame, {4, 1, 6});  // of its links and its drive, only some
    Choose(frame, kCmdDelete);
    EXPECT_EQ(frame.GetCircuit()->GetNumObjects(), 4);  // the facets, the monitor on one, the other section
    EXPECT_EQ(frame.GetCanvas()->getLayer(frame.GetCanvasLayer(1)).getNumObjects(), 4);
    Undo(frame);
    EXPECT_EQ(Saved(), before);
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(CircuitEditor, CutCarriesAlongWhatAPasteCanBringBack) {
    AddFabryPerotLaser();
    VqEditorFrame& frame = OpenEditor();
    SelectObjects(frame, {1, 3});
    Choose(frame, kCmdCut);
    EXPECT_EQ(frame.GetCircuit()->GetNumObjects(), 1);
    Choose(frame, kCmdPaste);
    EXPECT_EQ(frame.GetCircuit()->GetNumObjects(), 6);  // all but the link to the facet that stayed
    EXPECT_THAT(boxes.texts, IsEmpty());
    ktGetClipboard().Clear();
}

TEST_F(CircuitEditor, RotationsTurnTheClickedElement) {
    AddGuide(100);
    VqEditorFrame& frame = OpenEditor();
    const struct {
        int command;
        double angle;
    } turns[] = {{kVqIdRotateLeft, 90}, {kVqIdRotateLeft, 180},  {kVqIdRotateLeft, -90}, {kVqIdRotate180, 90},
                 {kVqIdRotate180, -90}, {kVqIdRotateRight, 180}, {kVqIdRotate180, 0}};
    for (const auto& [command, angle] : turns) {
        ChooseFor(frame, 1, command);
        EXPECT_EQ(std::remainder(frame.GetCircuit()->GetObjectAt(1)->GetPlacement().angle - angle, 360), 0) << angle;
    }
}

TEST_F(CircuitEditor, WaveguidesArePastedIntoSectionsThatTakeThemAndOpenedFromThere) {
    AddRidgeGuide();
    Do("d.addgainwgsection(1,2,0); d.addwgsection(1,4,0); Ref& s = d.addtapersection(1,6,0)");
    Do("p.addsubnode(fwguideNode,F)");
    VqEditorFrame& frame = OpenEditor();
    EXPECT_FALSE(IsEnabledFor(frame, 1, kVqIdPasteWGRef));
    EXPECT_FALSE(IsEnabledFor(frame, 1, kVqIdEditWG));

    Do("p.findnode(F).copy()");
    EXPECT_TRUE(IsEnabledFor(frame, 1, kVqIdPasteWGRef));
    EXPECT_FALSE(IsEnabledFor(frame, 2, kVqIdPasteWGRef)) << "it is given by effective values";
    EXPECT_FALSE(IsEnabledFor(frame, 3, kVqIdPasteLhsWGRef)) << "a taper takes rectangular guides only";

    Do("g.copy()");
    ChooseFor(frame, 3, kVqIdPasteRhsWGRef);
    EXPECT_FALSE(IsEnabledFor(frame, 3, kVqIdEditLhsWG));
    ChooseFor(frame, 3, kVqIdEditRhsWG);
    ktNodeView* view = ktNodeViewManager::getNodeViewManager()->FindNodeViewForObject(&At<ktProjectNode>("g"));
    EXPECT_TRUE(view && view->IsDisplayed());

    Undo(frame);
    EXPECT_FALSE(IsEnabledFor(frame, 3, kVqIdEditRhsWG));
}

TEST_F(CircuitEditor, TheWaveguideInsideATaperOpensAfterARun) {
    AddRidgeGuide();
    Do("v.rvp.nx=40; v.rvp.ny=60; Ref& s = d.addtapersection(1,6,0); s.length=20; s.numsubsecs=2;"
       "g.copy(); s.pastelhswgref(); s.pasterhswgref()");
    AddSteadySource(1, 1);
    VqEditorFrame& frame = OpenEditor();
    EXPECT_FALSE(IsEnabledFor(frame, 1, kVqIdEditWGAtZ));
    Do("t.totaltime=0.001; t.run()");

    const auto openAt = [&](const char* fraction) {
        const WhenShown<DDialog> user([&](DDialog& dialog) {
            dialog.SetDlgItemText("IDC_ZFRAC", fraction);
            KeepScreenshot(dialog, "taper_fraction");
            dialog.CloseWindow(kDialogOk);
        });
        ChooseFor(frame, 1, kVqIdEditWGAtZ);
    };
    openAt("1.0001");
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("zFraction must be between 0 and 1")));
    EXPECT_EQ(FindShown<ktNodeFrame>(), &frame);
    openAt("1");
    ASSERT_NE(FindShown<ktNodeFrame>(), &frame);
    EXPECT_THAT(FromWx(FindShown<ktNodeFrame>()->GetTitle()),
                testing::EndsWith(At<VqElement>("s").GetName().Str() + " at 1"));
    EXPECT_TRUE(frame.GetCalculator()->GetEngineDevice()) << "looking must not drop the results";
}

TEST_F(CircuitEditor, MatricesArePastedWhereTheyFit) {
    Do("Ref& f = d.addfacet(1,2,0); f.isgeneral=1; f.modepol=1; d.addfacet(1,4,0); d.addfirSection(1,6,0)");
    VqEditorFrame& frame = OpenEditor();
    CopyText("begin <notesTB(1.0)> \"x\"\nno matrix\nend\n");
    EXPECT_FALSE(IsEnabledFor(frame, 1, kVqIdPasteSMatrixTM));

    const std::string before = Saved();
    CopyText("begin <VqSMatrix(1.1)>\nno matrix\nend\n");
    EXPECT_FALSE(IsEnabledFor(frame, 1, kVqIdPasteSMatrixTE)) << "it has TM-like modes only";
    EXPECT_FALSE(IsEnabledFor(frame, 2, kVqIdPasteSMatrixTM)) << "it is given by coefficients";
    EXPECT_FALSE(IsEnabledFor(frame, 3, kVqIdPasteSMatrix)) << "it takes spectra";
    ChooseFor(frame, 1, kVqIdPasteSMatrixTM);
    EXPECT_EQ(boxes.texts.size(), 1u);
    EXPECT_EQ(Saved(), before);

    if (const wxClipboardLocker otherProgram; !!otherProgram)
        wxTheClipboard->SetData(new wxTextDataObject("some words"));
    EXPECT_FALSE(IsEnabledFor(frame, 1, kVqIdPasteSMatrixTM)) << "the matrix is no longer on the clipboard";
}

TEST_F(CircuitEditor, FilterSettingsThatWereAcceptedAreOneStep) {
    AddRidgeGuide();
    Do("v.rvp.nx=20; v.rvp.ny=60; Ref& s = d.adddispwgsection(1,4,0); s.length=100; g.copy(); s.pastewgref();"
       "s.dispmodel.firlength=4; Ref& f = d.addfirSection(1,8,0); f.tailwidth=1/8");
    VqEditorFrame& frame = OpenEditor();
    boxes.answer = wxID_YES;
    const auto inspect = [&](int object, const char* length) {
        const WhenShown<DDialog> user([&](DDialog& dialog) {
            FormUser(dialog).Type("IDC_FIRLENGTH", length);
            FormUser(dialog).Press("IDC_PLOT");
            FormUser(dialog).Press("IDC_CLOSE");
        });
        ChooseFor(frame, object, kVqIdInspectFilters);
    };

    inspect(1, "8");
    const DispModel& dispersion = At<VqDispWGSection>("s").dispmodel;
    EXPECT_EQ(dispersion.firlength, 8);
    EXPECT_EQ(dispersion.GetSpectrum().GetNumLambdas(), 8) << "what the dialog has computed is kept";

    At<VqFIRSection>("f").smatspectrum = dispersion.GetSpectrum();
    inspect(2, "16");
    EXPECT_EQ(At<VqFIRSection>("f").firlength, 16);
    EXPECT_EQ(At<VqFIRSection>("f").tailwidth.GetExpression(), "1/8");

    Undo(frame);
    Undo(frame);
    EXPECT_EQ(Number("d.objects[1].dispmodel.firlength"), 4);
    EXPECT_EQ(Number("d.objects[2].firlength"), 64);
}

TEST_F(CircuitEditor, ASubCircuitIsEditedInAWindowOfItsOwnWithinTheSameHistory) {
    auto reference = std::make_unique<VqDeviceRef>();
    reference->SetObjectLayer(At<VqDevice>("d").GetObjectLayer(1));
    reference->SetSubDevice(At<VqDevice>("d").AddSubDevice(std::make_unique<VqDevice>()));
    At<VqDevice>("d").AddObject(std::move(reference));
    Do("d.subvqdevices[1].name=Arm; d.subvqdevices[1].addfacet(1,0,0)");
    VqEditorFrame& frame = OpenEditor();
    ChooseFor(frame, 1, kCmdShowClicked);
    auto& inner = dynamic_cast<VqEditorFrame&>(*frame.GetDependentFrames().at(0));
    EXPECT_EQ(inner.GetTitle(), "Trelion Circuit: C: Arm");
    EXPECT_FALSE(IsEnabled(inner, kVqIdCalculator));

    ChooseFor(inner, 1, kVqIdRotateLeft);
    EXPECT_EQ(inner.GetCircuit()->GetObjectAt(1)->GetPlacement().angle, 90);
    Undo(frame);
    EXPECT_EQ(inner.GetCircuit(), &At<VqDevice>("d.subvqdevices[1]"));
    EXPECT_EQ(inner.GetCircuit()->GetObjectAt(1)->GetPlacement().angle, 0);
}

TEST_F(CircuitEditor, NamingTheZStepSectionLeavesTheHistoryAlone) {
    AddGuide(100);
    Do("s.name=\"arm(1,2)\"; d.addfirSection(1,6,0)");
    VqEditorFrame& frame = OpenEditor();
    ChooseFor(frame, 1, kVqIdRotateLeft);
    ChooseFor(frame, 1, kVqIdSetZStepRefSection);
    EXPECT_FALSE(IsEnabledFor(frame, 2, kVqIdSetZStepRefSection));

    Undo(frame);
    EXPECT_EQ(frame.GetCircuit()->GetObjectAt(1)->GetPlacement().angle, 0);
    EXPECT_EQ(frame.GetCalculator()->settings.zstepsectionname, "arm(1,2)");
}

TEST_F(CircuitEditor, ExtentsWithoutSizeKeepTheirSheetOpen) {
    VqEditorFrame& frame = OpenEditor();
    const WhenShown<ktPropertyEditor> user([](ktPropertyEditor& sheet) {
        Enter(sheet.GetPanel(), "XMax", "-5");
        Enter(sheet.GetPanel(), "YMax", "max(6,7)");
        EXPECT_FALSE(sheet.Close());
        Enter(sheet.GetPanel(), "XMax", "20");
        sheet.Close();
    });
    Choose(frame, kVqIdDeviceProperties);
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("in the z-direction could not be made")));
    EXPECT_EQ(frame.GetCircuit()->GetExtentZ(), 20);
    EXPECT_EQ(frame.GetCircuit()->GetExtentX(), 11);
    Undo(frame);
    EXPECT_EQ(frame.GetCircuit()->GetExtentX(), 8);
}

TEST_F(CircuitEditor, NewDefaultsNeverReachOldSectionsThroughUndo) {
    VqEditorFrame& frame = OpenEditor();
    Edit(frame, "addwgsection(1,4,0)");
    const WhenShown<ktPropertyEditor> user([](ktPropertyEditor& sheet) {
        KeepScreenshot(sheet, "preferences");
        Enter(sheet.GetPanel(), "defaultNeff", "3.3");
        Enter(sheet.GetPanel(), "numSamplesInZElt", "1");
        sheet.Close();
    });
    Choose(frame, kVqIdPreferences);
    EXPECT_EQ(CircuitSettings.numSamplesInZElt, 100);

    Edit(frame, "addwgsection(1,6,0)");
    Edit(frame, "addfacet(1,8,0)");
    Undo(frame);
    EXPECT_EQ(Number("d.objects[1].effindexte"), 1);
    EXPECT_EQ(Number("d.objects[2].effindexte"), 3.3);
    CircuitSettings = {};
}

TEST_F(CircuitEditor, TheCalculatorWindowIsShownAndHiddenAndFollowsUndo) {
    AddGuide(100);
    AddSteadySource(1, 1);
    Do("t.totaltime=0.01; t.run()");
    VqEditorFrame& frame = OpenEditor();
    Choose(frame, kVqIdCalculator);
    TDFrame& calculator = *FindShown<TDFrame>();
    EXPECT_TRUE(calculator.IsShown());
    EXPECT_EQ(calculator.GetTitle(), "TDTW Calculator: C");
    EXPECT_TRUE(frame.GetCalculator()->GetEngineDevice()) << "opening it must not drop the results";

    ChooseFor(frame, 1, kVqIdRotateLeft);
    Undo(frame);
    EXPECT_EQ(calculator.GetDevice(), frame.GetCircuit());

    Choose(frame, kVqIdCalculator);
    EXPECT_FALSE(calculator.IsShown());
    Choose(frame, kVqIdCalculator);
    EXPECT_EQ(FindShown<TDFrame>(), &calculator);
}

TEST_F(CircuitEditor, ADriveThatAScriptRemovesLeavesTheOpenCalculator) {
    AddFabryPerotLaser(4);
    AddGainSection(100, 4);
    Do("d.addcurrdrive(1,8,1);"
       "Ref& e = i.elecsig.insert(RAMP,1); e.tw=10; e.usef1=1; e.f1=40; e.f2=40");
    VqEditorFrame& frame = OpenEditor();
    Choose(frame, kVqIdCalculator);
    const TDCalculator& calculator = *frame.GetCalculator();

    Do("d.removeobject(9)");
    wxTheApp->Yield(true);
    Do("t.totaltime=0.01; t.run()");
    EXPECT_THAT(calculator.runData.driveValues, ElementsAre(40));
    EXPECT_THAT(boxes.texts, IsEmpty());
}

TEST_F(CircuitEditor, HidingTheCurrentLayerEndsAPlacementToolOnly) {
    VqEditorFrame& frame = OpenEditor();
    const struct { int chosen, afterwards; } tools[] = {{kVqIdLink, kCmdSelectTool}, {kCmdZoomTool, kCmdZoomTool}};
    for (const auto& [chosen, afterwards] : tools) {
        Choose(frame, chosen);
        Do("d.objectlayers.layers[1].hide()");
        EXPECT_EQ(frame.GetCurrentTool(), afterwards);
        Do("d.objectlayers.layers[1].show()");
    }
}

}  // namespace
