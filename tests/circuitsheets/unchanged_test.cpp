// A sheet that is only looked at changes nothing. With KT_SCREENSHOTS these tests also keep a picture of every window.

#include <set>

#include "circuit/document/vqdevice.h"
#include "circuit/elements/vqelecdrive.h"
#include "circuit/frame/vqeditorframe.h"
#include "editor/history/ktcommandmanager.h"
#include "sheetuser.h"
#include "ui/dialogs/textedframe.h"
#include "ui/grid/propertygrid.h"
#include "ui/sheets/complexeditor.h"
#include "ui/sheets/properties.h"
#include "wx/tdtw/signals/signalelements.h"

namespace {

void KeepPicture(wxTopLevelWindow& window) {
    static std::set<wxString> taken;
    // The title is recorded only when pictures are wanted, and a title seen before is skipped, so
    // a window opened by many tests is kept once per run of the program.
    if (!std::getenv("KT_SCREENSHOTS") || !taken.insert(window.GetTitle()).second) return;
    wxString name = window.GetTitle();
    name.Replace(" ", "_");
    KeepScreenshot(window, FromWx(name));
}

// Declared early because the two functions call each other: a row may open a dialog that has rows
// of its own.
void LookThrough(SheetUser& sheet);

/// Confirms a dialog that can be confirmed, and closes any other.
void LookAt(wxDialog& dialog) {
    // The rows are visited before the dialog is confirmed, since confirming it ends its use.
    if (FindInside<PropertyEditorPnl>(dialog)) {
        SheetUser sheet(dialog);
        LookThrough(sheet);
    }
    KeepPicture(dialog);
    if (wxWindow* ok = dialog.FindWindow(wxID_OK))
        Click(*ok);
    else
        dialog.Close();
}

/// Starts and ends an edit in every row, and opens every window that a row leads to.
void LookThrough(SheetUser& sheet) {
    PropertyEditorPnl& panel = sheet.Panel();
    KeepPicture(dynamic_cast<wxTopLevelWindow&>(sheet.Window()));
    // Rows count from 1. Their number is read again in every round, and the loop ends early if the
    // panel is no longer shown.
    for (int i = 1; i <= panel.GetNumRows() && panel.IsShown(); ++i) {
        const std::string name = panel.GetProperty(i)->getName();
        const KTProperty::Kind kind = panel.GetProperty(i)->getKind();
        if (panel.GetRow(i)->IsReadOnly()) continue;
        // These rows lead to a text window instead of a dialog, so they are handled before the
        // kind is looked at.
        if (name.find("SMat") != name.npos) {
            sheet.Press(name);
            auto* frame = FindShown<ktTextEdFrame>();
            // The window may appear before its text does. Waiting for both the activation and the
            // text avoids reading back an empty matrix.
            ASSERT_TRUE(frame && WaitFor([&] { return frame->IsActive() && !frame->GetTextCtrl().IsEmpty(); }));
            KeepPicture(*frame);
            frame->GetTextCtrl().MarkDirty();  // so that the text is read back
            EXPECT_TRUE(frame->Close());
        } else if (kind == KTProperty::kVoid) {
            // Such a row holds no value to edit, just a way to another dialog, which is looked
            // through in the same manner.
            sheet.Open<wxDialog>(name, LookAt);
        } else if (kind == KTProperty::kComplex) {
            // The button of this editor has its own id, so the search for wxID_OK in LookAt would
            // not serve here.
            sheet.Open<wxDialog>(name, [](wxDialog& dialog) { Click(*dialog.FindWindow(ktComplexEditor::kOkId)); });
        } else {
            panel.SetSelection(i);
            panel.GetGrid().StartEdit();
        }
        // Ends the edit whichever branch began it. A refused value shows up here with the name of
        // its row.
        EXPECT_TRUE(panel.CloseCell()) << name;
    }
}

class UnchangedSheets : public CircuitSheets {
protected:
    // Compares three things around the visit: the change counter, the undo history and the saved
    // text. A value written back unchanged would leave the text equal, but can still show in the
    // other two.
    void ExpectNothingChanges(const std::string& path) {
        SCOPED_TRACE(path);
        // The editor opens before the state is recorded, so that nothing done by its opening
        // counts as a change made by the sheet.
        Editor();
        const std::string before = Saved();
        const int changes = At<VqDevice>("d").GetChangeCount();
        Edit(path, LookThrough);
        EXPECT_EQ(At<VqDevice>("d").GetChangeCount(), changes);
        EXPECT_FALSE(Editor().GetCommandManager()->CanUndo());
        EXPECT_EQ(Saved(), before);
    }
};

/// Values with more digits than any row shows, and expressions.
struct Case {
    // Becomes part of the test's name, so it must be unique and made of letters and digits.
    const char* name;
    const char* setUp;  ///< `o` becomes the object
};

// A string literal that the compiler joins to its neighbours. After "o.length=100" it therefore
// gives 1000.33333333333333331, not a product.
#define THIRD "0.33333333333333331"
// With w at 0.25, tsub is 25, but it has to stay the expression 100*w after the sheet closes.
#define SECTION "o.length=100" THIRD "; o.tsub=100*w;"
#define INDICES "o.modepol=2; o.effindexte=3+w; o.effgroupindextm=3.3333333333333335;"
// The first grating has a function of Z that also uses w; the second has a complex number whose
// imaginary part, 1e-9, would vanish if rounded to a few decimals.
#define GRATING                                                   \
    "o.insertcouplingparms(1); o.couplingParms[1].gperiod=" THIRD \
    "; o.couplingParms[1].apodFunc=1-Z*w;"                        \
    "o.insertcouplingparms(2); o.couplingParms[2].nmodes=3; o.couplingParms[2].realkappa=(" THIRD ",1e-9);"
// Even a count is given as an expression: 4*w is 1. A sheet that wrote back the plain number would
// change the saved text.
#define ACTIVE                                                           \
    "o.csmodel.insertconnection(1); o.csmodel.alconnections[1].r=" THIRD \
    "; o.thermmodel.rtherm=w;"                                           \
    "o.numcontacts=4*w; o.instrumentlist.insert(junctionN,1); o.instrumentlist.list[1].zfrac=w;"
// Ends with its semicolon and names no result, so it serves both as a statement of its own and as
// the right side of "Ref& o = ".
#define GAIN "d.addgainwgsection(1,0,0);"

// Each set-up must leave a reference `o`, as the test opens the sheet at that path. Where a whole
// number is needed, the factor of w is a multiple of four: 8*w gives 2 subsections and 40*w an arm
// length of 10.
constexpr Case kCases[] = {
    {"GeneralJoin", "Ref& o = d.addgeneraljoin(1,0,0); o.numlhsports=4*w; o.setsmatelt(1,2," THIRD ",-1e-12)"},
    {"Facet", "Ref& o = d.addfacet(1,0,0); o.type=1; o.reflcoeffte=" THIRD "; o.inslosstm=w"},
    {"DefinedFacet", "Ref& o = d.addfacet(1,0,0); o.type=2; o.tlrte=w*2; o.rlltm=(" THIRD ",0.1)"},
    {"GeneralFacet", "Ref& o = d.addfacet(1,0,0); o.isgeneral=1; o.setsmatelttm(1,2," THIRD ",0)"},
    {"Splitter",
     "Ref& o = d.addpowersplitter(1,0,0); o.issymmetric=0; o.islossy=1; o.isreflecting=1; o.couplingcoeffl1r1te=w;"
     "o.reflcoefftm=" THIRD},
    {"Coupler", "Ref& o = d.addpowercoupler(1,0,0); o.coupcoeffl1r2te=" THIRD "; o.inslosstm=w"},
    {"Passive", "Ref& o = d.addwgsection(1,0,0);" SECTION INDICES GRATING},
    {"Dispersive", "Ref& o = d.adddispwgsection(1,0,0);" SECTION "o.dispmodel.tailwidth=w"},
    {"Gain", "Ref& o = " GAIN SECTION ACTIVE},
    {"Absorbing", "Ref& o = d.addeamodulator(1,0,0);" SECTION},
    {"SimpleModulator", "Ref& o = d.addsimplemodulator(1,0,0); o.resistance=1/w;" SECTION INDICES},
    {"Taper", "Ref& o = d.addtapersection(1,0,0); o.numsubsecs=8*w;" SECTION},
    {"GainTaper", "Ref& o = d.addgaintapersection(1,0,0);" SECTION},
    {"AbsorbingTaper", "Ref& o = d.addtapereamodulator(1,0,0);" SECTION ACTIVE},
    {"YJunction", "Ref& o = d.addyjunction(1,0,0); o.couplingcoeff11=" THIRD ";" INDICES},
    {"DirectionalCoupler", "Ref& o = d.adddirecoupler(1,0,0); o.coeffkappatm=w;" INDICES},
    {"Crossing", "Ref& o = d.addwgcross(1,0,0); o.reflCoeffTE=" THIRD "; o.armlength=40*w"},
    {"Interferometer", "Ref& o = d.addmzi(1,0,0); o.deltalength=" THIRD ";" INDICES},
    {"Filter",
     "Ref& o = d.addfirSection(1,0,0); Ref& s = o.smatspectrum; s.alloc(2,2,1); s.setportdata(1,1,1,1,a,in);"
     "s.setportdata(2,2,1,1,b,out); s.setindex(1,1,2,1,1); s.definewavelength(1,1.5); s.definewavelength(2,1.6);"
     "s.defineamplitude(1,2," THIRD ",0.8); s.extrapolate=1; o.refreshports(); d.addmonitor(1,1,2)"},
    {"Wire", GAIN "d.addgainwgsection(1,3,0); Ref& o = d.addwire(1,1,1,2,1); o.wireR=w; o.wireconn2posn=" THIRD},
    {"Contact",
     GAIN "d.addgainwgsection(1,3,0); d.addwire(1,1,1,2,1); Ref& o = d.objects[1].contacts[1]; o.twmenable=1;"
          "o.twmodel=1; o.l=" THIRD "; o.voltinst.zfrac=w"},
    {"Source",
     GAIN "Ref& o = d.addoptosource(1,1,1); Ref& e = o.optosig.powersignal.insert(SINE,1); e.tw=" THIRD "; e.tp=w"},
    {"CurrentDrive",
     GAIN "Ref& o = d.addcurrdrive(1,1,1); Ref& e = o.elecsig.insert(RAMP,1); e.tw=" THIRD "; e.f2=80*w;"
          "o.elecsig.trise=w"},
    {"VoltageDrive", GAIN "Ref& o = d.addvoltdrive(1,1,1); Ref& e = o.elecsig.insert(NRZ,1); e.seed=8*w"},
    {"Monitor", GAIN "Ref& o = d.addmonitor(1,1,2); Ref& i = o.instrumentlist.insert(facetP,1); i.responsetime=w;"
                     "o.instrumentlist.insert(smsr,2); o.enablespecmeas=0"},
};

class EverySheet : public UnchangedSheets, public testing::WithParamInterface<Case> {};

TEST_P(EverySheet, OpenedAndClosedChangesNothing) {
    Do(GetParam().setUp);
    ExpectNothingChanges("o");
}

// The prefix is left empty, so the names read like EverySheet.OpenedAndClosedChangesNothing/Taper.
INSTANTIATE_TEST_SUITE_P(, EverySheet, testing::ValuesIn(kCases), [](const auto& each) { return each.param.name; });

TEST_F(UnchangedSheets, ABuildingBlockKeepsItsVariables) {
    PlaceBlock();
    // Gives 25, which is above the minimum of 10 that PlaceBlock sets, and is an expression that
    // the sheet could lose.
    Do("r.bbrefvariables.len=100*w");
    ExpectNothingChanges("r");
}

TEST_F(UnchangedSheets, TheResultsOfTheLastRunStay) {
    AddGuide(100);
    AddSteadySource(1, 1);
    Do("Ref& m = d.addmonitor(1,1,2); Ref& power = m.instrumentlist.insert(facetP,1); t.totaltime=0.1; t.run()");
    const std::vector<double> readings = Readings("power");
    // Makes sure that the run gave real power; otherwise the comparison at the end could pass on
    // readings of zero.
    ASSERT_GT(readings.back(), 0.5);

    for (const char* path : {"s", "o", "m"}) ExpectNothingChanges(path);
    {
        // The device's own sheet is opened by the editor and not by the view of an object, so Edit
        // can't be used. The steps are again in place before the sheet opens.
        const InNextSheet user(LookThrough);
        Editor().EditDeviceProperties(*Editor().GetDevice(), wxDefaultPosition);
    }
    EXPECT_FALSE(Editor().GetCommandManager()->CanUndo());
    // A change to the circuit could have dropped or replaced the results, so they are compared
    // value by value.
    EXPECT_EQ(Readings("power"), readings);
}

TEST_F(UnchangedSheets, AnUndoKeepsTheExpressionsOfSignals) {
    Do(GAIN "Ref& o = d.addcurrdrive(1,1,1); Ref& e = o.elecsig.insert(RAMP,1); e.f2=80*w");
    // Changes a plain text, so that the undo has a step to take back while the signal itself was
    // never touched.
    Edit("o", [](SheetUser& sheet) { sheet.Enter("driveName", "Pump"); });
    Editor().GetCommandManager()->Undo();
    NameCircuit();
    Do("vars.setvariable(w,0.5)");
    // With w at 0.25 the expression 80*w gave 20. It gives 40 after w becomes 0.5, whereas a
    // signal restored as a bare number would still say 20. The path starts from the device, where
    // the drive is the second object after the section.
    EXPECT_EQ(At<TDramp>("d.objects[2].elecsig.sigeltlist[1]").f2.GetValue(), 40);
}

}  // namespace
