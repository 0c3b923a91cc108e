/*
 * Edits the parameters of a mode solver in the dialog registered for its engine, and moves
 * parameters from one engine to another. Each solver dialog works on its own copy, which EditInto
 * hands back only after OK, when Encode has put the solver's own settings into it. The edit
 * functions of the effective-index and finite-difference solvers decode the settings text first
 * and refuse to open on text that cannot be read. wgInstallSolverDialogs has to run before
 * wgEditSolverParms can reach these dialogs.
 */
#include "wx/wglib/modewindows/solverparmsdialogs.h"

#include <wx/msgdlg.h>

#include <algorithm>
#include <array>

#include "common/errors/kterror.h"
#include "common/text/numbertext.h"
#include "ui/dialogs/controls.h"
#include "wx/wglib/effidx/effidxparms.h"
#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/fdm/fdmsettings.h"
#include "wx/wglib/guides/rwggenerator.h"
#include "wx/wglib/modewindows/modedialog.h"

namespace {

/// Edits a copy of the parameters, beginning with the wavelength.
class SolverParmsDlg : public wgModeDialog {
public:
    SolverParmsDlg(wxWindow* parent, const char* layout, const wgSolverParms& parms, bool lambdaEditable,
                   ktNameSpace* nameSpace)
        : wgModeDialog(parent, layout, nameSpace), parms_(parms) {
        DConnect(parms_.lambda, "IDC_LAMBDA");
        // The wavelength stays bound even when it cannot be edited, and CheckEntries tests it in
        // either case.
        EnableControls({"IDC_LAMBDA"}, lambdaEditable);
    }

    // Runs the dialog and answers its result; the target is untouched unless that is OK. Encode
    // must come before the copy, because the derived dialogs keep some of their settings outside
    // parms_ until then.
    int EditInto(wgSolverParms& target) {
        if (DoExecute() != kDialogOk) return kDialogCancel;
        Encode();
        target = parms_;
        return kDialogOk;
    }

    // The base checks run first, so the wavelength is judged only once they have passed. A value
    // that is not a number fails the comparison as well.
    bool CheckEntries() override {
        return wgModeDialog::CheckEntries() &&
               Require(TypedValue("IDC_LAMBDA") > 0, "IDC_LAMBDA", "The wavelength must be above 0.");
    }

protected:
    /// Brings what is not bound directly into the copy.
    virtual void Encode() = 0;

    wgSolverParms parms_;
};

// The fibre solver

class FibreParmsDlg : public SolverParmsDlg {
public:
    FibreParmsDlg(wxWindow* parent, const wgSolverParms& parms, bool lambdaEditable, ktNameSpace* nameSpace)
        : SolverParmsDlg(parent, "IDD_SOLVERPARMS_SMF", parms, lambdaEditable, nameSpace) {
        DConnect(te_, "IDC_TE0");
        DConnect(tm_, "IDC_TM0");
    }

private:
    void Encode() override {
        // Rebuilds the id from the family and the two switches. With both set it carries both
        // bits, and with neither it is the family alone.
        parms_.solvid = parms_.GetFamily() | (te_ ? solverid::kTE : 0) | (tm_ ? solverid::kTM : 0);
    }

    // The base class is built before these members, so parms_ already holds the copy when they
    // read it.
    bool te_ = parms_.solvid & solverid::kTE;
    bool tm_ = parms_.solvid & solverid::kTM;
};

// The unnamed flag is `reduced`. It is there only because the registered editors share one
// signature; this dialog has a single layout.
int EditFibreParms(wxWindow* parent, wgSolverParms& parms, bool lambdaEditable, bool, ktNameSpace* nameSpace) {
    return FibreParmsDlg(parent, parms, lambdaEditable, nameSpace).EditInto(parms);
}

// The effective-index solver

/// How a general guide is cut into slices and layers. Two fields serve the hints or the counts, as the mode needs.
class wgNEPOptionsDlg : public wgModeDialog {
public:
    wgNEPOptionsDlg(wxWindow* parent, const wgRWGGenParms& options, ktNameSpace* nameSpace)
        : wgModeDialog(parent, "IDD_RWGGENPARMS", nameSpace), options_(options) {
        DConnect(options_.genMode, "IDC_GENMODE");
        DConnect(options_.resx, "IDC_SAMPLEXRES");
        DConnect(options_.resy, "IDC_SAMPLEYRES");
        // The counts are bound as text so that an empty field can stand for the automatic number.
        DConnect(xText_, "IDC_PROFILENXSEG", FindCountFault);
        DConnect(yText_, "IDC_PROFILENYSEG", FindCountFault);
        // GetData has to come first: showsHints_ still has its old value then, so the typed
        // numbers go to the members they were typed for. SetData then follows the new mode. With
        // 15 typed as a hint, a switch of mode stores 15 in nxHint and shows segx in the same
        // field.
        OnControl("IDC_GENMODE", [this] {
            GetData();
            SetData();
        });
    }

    const wgRWGGenParms& GetOptions() const { return options_; }

    void SetData() override {
        // Settled before the rest, because ShownX and ShownY pick their members by it. The base
        // call at the end then shows the texts made here.
        showsHints_ = options_.genMode == wgRWGGenParms::kPerElement;
        SetDlgItemText("IDC_PROFILEGBOX", showsHints_ ? "Elt. Discretisation Hints" : "Generated RWG");
        SetDlgItemText("IDC_PROFILENX_LABEL", showsHints_ ? "nxHint" : "maxSlices");
        SetDlgItemText("IDC_PROFILENY_LABEL", showsHints_ ? "nyHint" : "maxLayers");
        xText_ = TextOf(ShownX());
        yText_ = TextOf(ShownY());
        wgModeDialog::SetData();
    }

    void GetData() override {
        // The base call fills xText_ and yText_, so the counts can be converted only after it.
        wgModeDialog::GetData();
        ShownX() = atoI(xText_);
        ShownY() = atoI(yText_);
    }

private:
    // Answers an empty string for a good entry and the message for a wrong one. Blank text is
    // good.
    static std::string FindCountFault(const std::string& text) {
        if (Trimmed(text).empty() || KTString(Trimmed(text)).IsNumber()) return {};
        return '"' + text + "\" is not a number of parts. Type one, such as 15, or nothing for the automatic one.";
    }
    // A count of 0 or below shows as an empty field, which FindCountFault accepts; 15 shows as
    // "15".
    static KTString TextOf(int count) { return count > 0 ? ktFormat("%d", count) : KTString(""); }
    // These answer references, so that SetData reads and GetData writes the same member.
    int& ShownX() { return showsHints_ ? options_.nxHint : options_.segx; }
    int& ShownY() { return showsHints_ ? options_.nyHint : options_.segy; }

    wgRWGGenParms options_;
    // Tells which pair the two fields hold now. Only SetData changes it, so it lags behind genMode
    // from the reading of the controls until the next SetData.
    bool showsHints_ = true;
    KTString xText_, yText_;
};

class EffIdxParmsDlg : public SolverParmsDlg {
public:
    EffIdxParmsDlg(wxWindow* parent, const wgSolverParms& parms, bool lambdaEditable, bool reduced,
                   ktNameSpace* nameSpace)
        : SolverParmsDlg(parent, "IDD_SOLVERPARMS_EFFIDX", parms, lambdaEditable, nameSpace) {
        // The result is not looked at, because EditEffIdxParms has already decoded the same text
        // with success.
        SolverParms2EFFIDX(parms, dimension_, generator_);
        DConnect(dimension_, "IDC_DIMENSION");
        ShowControls({"IDC_DIMENSION"}, !reduced);
        OnControl("IDC_EDIT_RWGGENOPTIONS", [this] {
            // The inner dialog edits a copy of its own. Its confirmed options stay in generator_
            // and reach the parameters only if this dialog is confirmed too, through Encode.
            wgNEPOptionsDlg dialog(this, generator_, GetNameSpace());
            if (dialog.DoExecute() == kDialogOk) generator_ = dialog.GetOptions();
        });
    }

private:
    void Encode() override { EFFIDX2SolverParms(parms_, dimension_, generator_); }

    int dimension_ = kEffIdx3D;
    wgRWGGenParms generator_;
};

// Answers like a cancelled dialog, with the reason in `error`, so the parameters stay as they
// were.
int RefuseText(const wgSolverParms& parms) {
    error.set("invalid settings of the %s: \"%s\"\n", wgCalcEngines.GetInfo(parms.solvid).longName, parms.buff.Chars());
    return kDialogCancel;
}

int EditEffIdxParms(wxWindow* parent, wgSolverParms& parms, bool lambdaEditable, bool reduced, ktNameSpace* nameSpace) {
    int dimension;
    // A trial run whose results are thrown away. The dialog decodes the text again in its
    // constructor, where it could no longer answer a refusal.
    if (wgRWGGenParms generator; !SolverParms2EFFIDX(parms, dimension, generator)) return RefuseText(parms);
    return EffIdxParmsDlg(parent, parms, lambdaEditable, reduced, nameSpace).EditInto(parms);
}

// The finite-difference solver

class wgEditFDMSolverParmsDlg : public SolverParmsDlg {
public:
    wgEditFDMSolverParmsDlg(wxWindow* parent, const wgSolverParms& parms, const fdmSettings& settings,
                            bool lambdaEditable, bool reduced, ktNameSpace* nameSpace)
        : SolverParmsDlg(parent, "IDD_SOLVERPARMS_FDM", parms, lambdaEditable, nameSpace),
          settings_(settings),
          reduced_(reduced) {
        // Any other value, such as 7, is taken as the whole cross-section, so that the control has
        // a choice to show.
        if (settings_.dimension != kAlongXOnly && settings_.dimension != kAlongYOnly)
            settings_.dimension = kWholeCrossSection;
        // The control works with a place in kVariants, not with the variant itself. A variant that
        // is not in the array shows as place 0, the vectorial one.
        const auto variant = std::ranges::find(kVariants, solverid::Variant(parms.solvid));
        polarisation_ = variant == kVariants.end() ? 0 : static_cast<int>(variant - kVariants.begin());

        DConnect(parms_.hCurv, "IDC_HCURV");
        DConnect(settings_.sampling.rixTol, "IDC_RIX_TOL_FDM", "%.14g");
        DConnect(settings_.sampling.overSample, "IDC_SFOVERSAMPLE");
        DConnect(settings_.dimension, "IDC_DIMENSION");
        DConnect(polarisation_, "IDC_VECTYPE", {"Vectorial", "Semivec TE", "Semivec TM"});
        // The stored value is the place in the list, and the two lists order their middle entries
        // differently: 1 is ExSymm for hsymmetry but EySymm for vsymmetry.
        DConnect(parms_.hsymmetry, "IDC_HSYMMETRIES", {"none", "ExSymm", "EySymm", "both"});
        DConnect(parms_.vsymmetry, "IDC_VSYMMETRIES", {"none", "EySymm", "ExSymm", "both"});
        OnControl("IDC_DIMENSION", [this] { ShowForDimension(); });
        OnControl("IDC_SYMMHELP", [this] { Tell(kSymmetryHelp); });
        ShowControls({"IDC_DIMENSION"}, !reduced);
    }

    void SetData() override {
        SolverParmsDlg::SetData();
        // Reads the dimension from its control, which the base call has just filled.
        ShowForDimension();
    }

    // Asks about each symmetry plane that the other entries rule out. A vertical plane goes with
    // the solver along x, a horizontal one with the solver along y or with any curvature other
    // than 0. The chain ends at the first plane that the user wants to keep, and the check fails;
    // planes given up before that stay at "none".
    bool CheckEntries() override {
        if (!SolverParmsDlg::CheckEntries()) return false;
        const int dimension = GetRadioButtonSel("IDC_DIMENSION");
        return (dimension != kAlongXOnly ||
                DropPlane("IDC_VSYMMETRIES", "vertical symmetry plane is irrelevant for 1X+Z solver!")) &&
               (dimension != kAlongYOnly ||
                DropPlane("IDC_HSYMMETRIES", "horisontal symmetry plane is irrelevant 1Y+Z solver!")) &&
               (TypedValue("IDC_HCURV") == 0 ||
                DropPlane("IDC_HSYMMETRIES",
                          "horizontal symmetry plane can not be used while solving modes in bent waveguides!"));
    }

private:
    // The order must be that of the names bound to IDC_VECTYPE, since polarisation_ is a place in
    // both: 1 is kTE here and "Semivec TE" there.
    static constexpr std::array kVariants{solverid::kVectorial, solverid::kTE, solverid::kTM};
    static constexpr char kSymmetryHelp[] =
        "\"None\" assumes no symmetry.\n"
        "The following settings assume a horizontally and/or vertically symmetric waveguide:\n"
        "\"ExSymm\" will find modes with symmetric Ex field,\n"
        "\"EySymm\" will find modes with symmetric Ey field\n"
        "\"both\" will find modes with both types of symmetry.\n";

    // Polarisation and symmetry are offered only for the whole cross-section in the full layout.
    // The control is asked, not settings_, because this also runs as the handler of that control,
    // before the choice has been read into the member.
    void ShowForDimension() {
        ShowControls({"staticbox1", "message1", "statictext1", "statictext3", "IDC_VECTYPE", "IDC_HSYMMETRIES",
                      "IDC_VSYMMETRIES", "IDC_SYMMHELP"},
                     !reduced_ && GetRadioButtonSel("IDC_DIMENSION") == kWholeCrossSection);
        FitToControls();
    }

    /// True when the choice has no symmetry plane, or the user gives it up after the warning.
    bool DropPlane(const char* choice, const char* warning) {
        // Place 0 is "none", so there is nothing to ask about.
        if (GetRadioButtonSel(choice) <= 0) return true;
        wxMessageDialog box(this, warning, kBoxTitle, wxYES_NO | wxICON_WARNING);
        box.SetExtendedMessage("Go on without this symmetry plane?");
        // The choice is reset only after a Yes, and the outcome of the reset becomes the answer.
        return box.ShowModal() == wxID_YES && CheckRadioButton(choice, 0);
    }

    void Encode() override {
        // Until a mode list puts in its own grid.
        settings_.nxres = reduced_ ? 100 : 60;
        settings_.nyres = reduced_ ? 4 : 60;
        FDM2SolverParms(parms_, settings_);
        // The reduced layout hides the polarisation list, so there the id keeps the variant it
        // came with. Otherwise the old variant is replaced: place 2 gives the engine's key with
        // kTM.
        if (!reduced_) parms_.solvid = solverid::EngineKey(parms_.solvid) | kVariants[polarisation_];
    }

    fdmSettings settings_;
    bool reduced_;
    int polarisation_ = 0;  // the place in kVariants
};

int EditFDMParms(wxWindow* parent, wgSolverParms& parms, bool lambdaEditable, bool reduced, ktNameSpace* nameSpace) {
    fdmSettings settings;
    // Decoded once, here, and handed to the constructor, so the dialog never opens on text that
    // could not be read.
    if (!SolverParms2FDM(parms, settings)) return RefuseText(parms);
    return wgEditFDMSolverParmsDlg(parent, parms, settings, lambdaEditable, reduced, nameSpace).EditInto(parms);
}

}  // namespace

void wgInstallSolverDialogs() {
    // Each editor is entered under its solver's id; wgEditSolverParms later calls it as EditParms
    // of the engine it looks up.
    wgCalcEngines.SetParmsEditor(solverid::kFibre, EditFibreParms);
    wgCalcEngines.SetParmsEditor(solverid::kEffectiveIndex, EditEffIdxParms);
    wgCalcEngines.SetParmsEditor(solverid::kFiniteDifference, EditFDMParms);
}

int wgEditSolverParms(wxWindow* parent, wgSolverParms& parms, bool lambdaEditable, bool reduced,
                      ktNameSpace* nameSpace) {
    const wgCalcEngineInfo& engine = wgCalcEngines.GetInfo(parms.solvid);
    // An error that is already set keeps its message, and it too keeps the dialog from opening.
    if (!error && engine.id == solverid::kNull) error.set("Unexpected mode solver id");
    return error ? kDialogCancel : engine.EditParms(parent, parms, lambdaEditable, reduced, nameSpace);
}

// Answers true both after a change and when the parameters name this engine already. The refusals
// all come before the first write, so they leave the parameters alone.
bool wgChooseSolver(wgSolverParms& parms, const wgCalcEngineInfo& engine, const WGuide* guide, bool oneDimensional) {
    if (!engine.available)
        error.set("%s solver not available", engine.longName);
    else if (!engine.AcceptsGuide(guide))
        error.set("%s solver incompatible with waveguide", engine.longName);
    // An error left from before the call ends it here as well.
    if (error) return false;
    // The keys are compared without the variant, so parameters that already belong to this engine
    // keep their polarisation and their text.
    if (solverid::EngineKey(parms.solvid) == engine.id) return true;
    if (!engine.AcceptsCurvature(parms)) return false;

    // This test has to precede the new id: afterwards GetFamily would answer the new family, and
    // the old text would never be cleared.
    if (parms.GetFamily() != solverid::Family(engine.id)) parms.buff = "";
    parms.solvid = engine.id | engine.defaultVariant;
    // Comes last because it has to judge the new id together with the guide.
    wgCheckSolverParms(parms, guide, oneDimensional);
    return true;
}

int wgSolverDimensionMode(const wgSolverParms& parms) {
    // The answer for an engine whose GetGenParms sets no dimension. The generator options are
    // fetched only because the call delivers both.
    int dimension = kWholeCrossSection;
    wgRWGGenParms unused;
    wgCalcEngines.GetInfo(parms.solvid).GetGenParms(parms, dimension, unused);
    return dimension;
}
