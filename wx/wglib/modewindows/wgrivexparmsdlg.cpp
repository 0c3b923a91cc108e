/*
 * Edits copies of the solver parameters and the search options in one dialog, and gives the result
 * as values or as assignment statements. The constructor fits the copies to the guide and the
 * engine, then records their statements, against which HasChanges compares later. The solver
 * controls share one cycle: read the controls, act on parms_, write the controls again through
 * SetData. The results are meant to be fetched after Run has answered true, since its last steps
 * fit the options to the dimension of the chosen solver.
 */
#include "wx/wglib/modewindows/wgrivexparmsdlg.h"

#include <wx/choice.h>

#include <algorithm>
#include <cmath>

#include "common/commands/statement.h"
#include "common/errors/kterror.h"
#include "ui/dialogs/controls.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/guides/wguide.h"
#include "wx/wglib/modewindows/solverparmsdialogs.h"
#include "wx/wglib/modewindows/wgmodewindows.h"

namespace {

bool IsCylindrical(const wgCalcEngineInfo& engine) {
    // Cylindrical means that the engine takes neither rectangular nor general guides. An empty
    // list of kinds counts as cylindrical too, because none_of is true for it.
    return std::ranges::none_of(engine.guideKinds,
                                [](int kind) { return kind == WGuide::kRectangular || kind == WGuide::kGeneral; });
}

/// Empty for `open`.
KTString TextOf(const wgWindowEnd& end, double open, double lambda) {
    // Dividing by `open` lets one test serve both directions. If `open` were 100, a bound of 250
    // would give 2.5 and show as empty, while 40 would give 0.4 and show as text; with -100, a
    // bound of -250 gives 2.5 again.
    return end.bound.GetValue() / open >= 1 ? KTString("") : end.GetShown(lambda).GetExactText();
}

/// Only when they differ: a choice that is emptied loses the focus.
wxChoice& SetItems(wxWindow& control, const wxArrayString& items) {
    auto& choice = DDTrapClass<wxChoice>(control);
    if (choice.GetStrings() != items) choice.Set(items);
    return choice;
}

KTString Assignments(TextView path, std::initializer_list<std::pair<const char*, StatementValue>> values) {
    KTString text;
    // The statements keep the order of the list, on which GetSolverStatements relies.
    for (const auto& [member, value] : values) text += Assign(path, member, value) + ";";
    return text;
}

}  // namespace

wgRivexParmsDlg::wgRivexParmsDlg(wxWindow* parent, const WGuide* guide, const wgSolverParms& parms,
                                 const wgRivexParms& options, int flags, ktNameSpace* nameSpace)
    : wgModeDialog(parent, "IDD_RIVEXPARMS", nameSpace),
      guide_(guide),
      flags_(flags),
      parms_(parms),
      options_(options) {
    // The copies are adjusted before anything is recorded below, so these adjustments do not count
    // as changes by the user.
    wgCheckSolverParms(parms_, guide);
    GetEngine().AdoptOptions(parms_, options_);
    // Has to be stored before the statements are built: GetOptionStatements leaves out a bound
    // that equals the stored one, so the recorded text holds neither bound, and a changed one
    // makes the texts differ.
    evstartBefore_ = options_.evstart;
    evendBefore_ = options_.evend;
    statementsBefore_ = GetSolverStatements("") + GetOptionStatements("");
    // The pairs that FitOptionsToDimension writes add up to 200 for TE and 0 for the other
    // polarisation. The full range from 0 to 100 gives 100 and so counts as TE.
    isTE_ = options_.mintefrac.GetValue() + options_.maxtefrac.GetValue() > 99;

    DConnect(isComplex_, "IDC_ISCOMPLEXSOLVER");
    DConnect(isCylindrical_, "IDC_RECCYLCOOR");
    DConnect(options_.speed, "IDC_RIVEXPAR");
    DConnect(options_.maxnmodes, "IDC_MAXNMODES");
    DConnect(evstartText_, "IDC_XSTART");
    DConnect(evendText_, "IDC_XEND");
    DConnect(options_.mintefrac, "IDC_MINTEFRAC");
    DConnect(options_.maxtefrac, "IDC_MAXTEFRAC");
    DConnect(isTE_, "IDC_ISTE");
    DConnect(options_.nx, "IDC_NX");
    DConnect(options_.ny, "IDC_NY");
    DConnect(options_.autorun, "IDC_AUTORUN");

    OnSolverControl("IDC_SOLVERTYPE", &wgRivexParmsDlg::ChooseListedSolver);
    OnSolverControl("IDC_ISCOMPLEXSOLVER", &wgRivexParmsDlg::SwitchComplex);
    OnSolverControl("IDC_RECCYLCOOR", &wgRivexParmsDlg::SwitchCoordinates);
    OnSolverControl("IDC_EDITSOLVERPARMS", &wgRivexParmsDlg::EditSolverParms);

    EnableControls({"IDC_SOLVERTYPE", "IDC_ISCOMPLEXSOLVER", "IDC_RECCYLCOOR"}, flags & kRivexSolver);
    // With kRivexReduced alone, NX can be edited and NY cannot; with kRivexGrid alone, both can.
    EnableControls({"IDC_NX"}, flags & (kRivexGrid | kRivexReduced));
    EnableControls({"IDC_NY"}, (flags & kRivexGrid) && !IsReduced());
    EnableControls({"IDC_AUTORUN"}, flags & kRivexAutorun);
    for (const char* bound : {"IDC_XSTART", "IDC_XEND"})
        FindChild(bound)->SetBackgroundColour(ktExpressionFieldColour());
    SetDlgItemText("IDC_RANGEBOX",
                   WgSolverSettings.evaltype ? "Range of effective indices" : "Range of propagation constants [1/µm]");
}

bool wgRivexParmsDlg::Run() {
    // An error left by the constructor keeps the dialog from opening.
    if (error || DoExecute() != kDialogOk) return false;
    // Comes before AdoptOptions, so that the engine gets the final fractions and grid.
    FitOptionsToDimension();
    GetEngine().AdoptOptions(parms_, options_);

    const int lowest = options_.mintefrac, highest = options_.maxtefrac;
    if (lowest < 0 || highest > 100 || highest < lowest) warnfn("invalid TEfrac range.n");
    return true;
}

bool wgRivexParmsDlg::HasChanges() const {
    // What Run itself changed in the options after the confirmation counts as a difference too.
    return GetSolverStatements("") + GetOptionStatements("") != statementsBefore_;
}

KTString wgRivexParmsDlg::GetSolverStatements(TextView path) const {
    // The text last: a new solver id brings that solver's default text.
    return Assignments(path, {{"lambda", parms_.lambda},
                              {"hcurv", parms_.hCurv},
                              {"solvid", parms_.solvid},
                              {"hsymmetry", parms_.hsymmetry},
                              {"vsymmetry", parms_.vsymmetry},
                              {"buff", parms_.buff}});
}

KTString wgRivexParmsDlg::GetOptionStatements(TextView path) const {
    KTString text = Assignments(path, {{"autorun", options_.autorun ? 1 : 0},
                                       {"speed", options_.speed},
                                       {"mintefrac", options_.mintefrac},
                                       {"maxtefrac", options_.maxtefrac},
                                       {"maxnmodes", options_.maxnmodes},
                                       {"nx", options_.nx},
                                       {"ny", options_.ny}});
    // One that was entered in the other unit would lose its expression.
    if (options_.evstart != evstartBefore_) text += Assignments(path, {{"evstart", options_.evstart.bound}});
    if (options_.evend != evendBefore_) text += Assignments(path, {{"evend", options_.evend.bound}});
    return text;
}

bool wgRivexParmsDlg::IsReduced() const {
    return flags_ & kRivexReduced;
}

// The solver

std::vector<const wgCalcEngineInfo*> wgRivexParmsDlg::ListEngines() const {
    // FillChoices shows this list and ChooseListedSolver uses its places, so both must get the
    // same engines in the same order. The result depends on isComplex_ and isCylindrical_ as well
    // as on the flags, so those have to be up to date before a call.
    std::vector<const wgCalcEngineInfo*> engines =
        wgCalcEngines.ListEngines(flags_ & (kRivexShortList | kRivexReduced));
    std::erase_if(engines, [this](const wgCalcEngineInfo* engine) {
        return solverid::IsComplex(engine->id) != isComplex_ || IsCylindrical(*engine) != isCylindrical_;
    });
    return engines;
}

/// Writing the controls also takes back a choice that was refused.
void wgRivexParmsDlg::OnSolverControl(const char* name, void (wgRivexParmsDlg::*action)()) {
    OnControl(name, [this, action] {
        // The action runs only on controls that could be read. Otherwise GetData still takes over
        // what the fields hold, so that SetData does not put older values in their place.
        if (ReadControls())
            (this->*action)();
        else
            GetData();
        // Lives until the end of the handler, so that the error of a refused action does not get
        // in the way while the controls are written.
        const ErrorSetAside refusal;
        SetData();
    });
}

void wgRivexParmsDlg::ChooseListedSolver() {
    const std::vector<const wgCalcEngineInfo*> engines = ListEngines();
    // A place outside the list, such as a negative one for no selection, changes nothing.
    if (const int chosen = GetRadioButtonSel("IDC_SOLVERTYPE"); chosen >= 0 && chosen < std::ssize(engines))
        wgChooseSolver(parms_, *engines[chosen], guide_, IsReduced());
}

void wgRivexParmsDlg::SwitchComplex() {
    // The exclusive or flips only the complex bit, so this finds the counterpart of the current
    // engine in either direction.
    const wgCalcEngineInfo& other = wgCalcEngines.GetInfo(parms_.solvid ^ solverid::kComplex);
    if (other.available)
        wgChooseSolver(parms_, other, guide_, IsReduced());
    else if (parms_.IsComplex())
        error.set("%s solver does not have real version", GetEngine().longName);
    else
        error.set("%s complex solver is not available", GetEngine().longName);
}

void wgRivexParmsDlg::SwitchCoordinates() {
    // The controls have just been read, so isCylindrical_ already holds the new coordinates and
    // the list is the one for them. Its first engine is chosen.
    const std::vector<const wgCalcEngineInfo*> engines = ListEngines();
    if (engines.empty()) return error.set("%s solver not available", isCylindrical_ ? "cylindrical" : "rectangular");
    wgChooseSolver(parms_, *engines.front(), guide_, IsReduced());
}

void wgRivexParmsDlg::EditSolverParms() {
    // Writes straight into parms_, which is a copy itself, and only when the inner dialog is
    // confirmed. The caller's parameters are not touched.
    wgEditSolverParms(this, parms_, flags_ & kRivexLambda, IsReduced(), GetNameSpace());
}

// The controls

void wgRivexParmsDlg::SetData() {
    // The order matters: FillChoices needs both switches to list the engines, the base call needs
    // the filled choices to select in, and ShowForDimension then lays out the result.
    isComplex_ = parms_.IsComplex();
    // When the engine is not available, the guide decides instead: a fibre means cylindrical, and
    // no guide means rectangular.
    isCylindrical_ = GetEngine().available ? IsCylindrical(GetEngine()) : guide_ && guide_->GetKind() == WGuide::kFibre;
    // The two ends are open in opposite directions, hence the opposite signs, here and in GetData.
    evstartText_ = TextOf(options_.evstart, wgWindowEnd::kOpen, parms_.lambda);
    evendText_ = TextOf(options_.evend, -wgWindowEnd::kOpen, parms_.lambda);
    FillChoices();
    wgModeDialog::SetData();
    ShowForDimension();
}

void wgRivexParmsDlg::FillChoices() {
    wxArrayString solvers, methods;
    for (const wgCalcEngineInfo* engine : ListEngines()) solvers.Add(ToWx(engine->longName));
    SetItems(*FindChild("IDC_SOLVERTYPE"), solvers).SetStringSelection(ToWx(GetEngine().longName));

    for (const char* name : GetEngine().optionNames) methods.Add(ToWx(name));
    // Must come before "none" is added, which would make the list look as if the engine had
    // options.
    EnableControls({"IDC_RIVEXPAR"}, !methods.empty());
    if (methods.empty()) methods.Add("none");
    SetItems(*FindChild("IDC_RIVEXPAR"), methods);
}

void wgRivexParmsDlg::ShowForDimension() {
    const int dimension = wgSolverDimensionMode(parms_);
    ShowControls({"IDC_TEFRACBOX", "IDC_CALCTEFRACS", "IDC_MINTEFRAC", "IDC_MAXTEFRAC", "IDC_MINTEFRACLABEL",
                  "IDC_MAXTEFRACLABEL"},
                 dimension == kWholeCrossSection && !IsReduced());
    // Takes the place of the fraction limits: a one-dimensional solver needs only the choice of
    // one polarisation.
    ShowControls({"IDC_ISTE"}, dimension != kWholeCrossSection);
    // A grid count is hidden when FitOptionsToDimension will set it to 1: NX for a solver along y,
    // and NY for one along x.
    ShowControls({"IDC_NX", "IDC_NXLABEL"}, dimension != kAlongYOnly);
    ShowControls({"IDC_NY", "IDC_NYLABEL", "IDC_RECCYLCOOR"}, dimension != kAlongXOnly);
    ShowControls({"IDC_RIVEXPAR", "IDC_RIVEXPARLABEL"}, !IsReduced());
    FitToControls();
}

void wgRivexParmsDlg::GetData() {
    wgModeDialog::GetData();
    // The base call has just filled the two texts, which become bounds here.
    SetBound(options_.evstart, evstartText_, wgWindowEnd::kOpen);
    SetBound(options_.evend, evendText_, -wgWindowEnd::kOpen);
}

void wgRivexParmsDlg::SetBound(wgWindowEnd& end, const KTString& text, double open) {
    // An untouched field ends here, so its bound is not rebuilt from the displayed text and still
    // equals the one stored in the constructor.
    if (text == TextOf(end, open, parms_.lambda)) return;
    // Blank text means an open end, so this value stands unless something was typed.
    ktParameter<double> shown = open;
    if (!Trimmed(text).empty()) shown.SetValueOrExpression(GetNameSpace(), text);
    end.SetShown(shown);
}

bool wgRivexParmsDlg::CheckBound(const char* control) {
    // An empty field has no value to test, so it is let through before the test for a number.
    const bool isEmpty = Trimmed(GetEntryText(*FindChild(control)).value_or("")).empty();
    return Require(isEmpty || !std::isnan(TypedValue(control)), control,
                   "A bound is a number or an expression. Leave it empty for an open end.");
}

bool wgRivexParmsDlg::CheckEntries() {
    constexpr char kNoGrid[] = "The grid needs at least one segment each way.";
    // The chain stops at the first entry that fails, so the user is told about one at a time.
    return wgModeDialog::CheckEntries() && CheckBound("IDC_XSTART") && CheckBound("IDC_XEND") &&
           Require(TypedValue("IDC_NX") >= 1, "IDC_NX", kNoGrid) &&
           Require(TypedValue("IDC_NY") >= 1, "IDC_NY", kNoGrid);
}

/// A one-dimensional solver finds one polarisation, and has one segment across.
void wgRivexParmsDlg::FitOptionsToDimension() {
    const int dimension = wgSolverDimensionMode(parms_);
    if (dimension == kWholeCrossSection) return;
    // Both limits become 100 for TE or 0 for the other polarisation, the pairs from which the
    // constructor sets isTE_ again.
    options_.mintefrac = options_.maxtefrac = isTE_ ? 100 : 0;

    // For a solver along x, nx is the count to keep and ny becomes 1; along y it is the other way
    // round.
    ktParameter<int>& along = dimension == kAlongXOnly ? options_.nx : options_.ny;
    ktParameter<int>& across = dimension == kAlongXOnly ? options_.ny : options_.nx;
    across = 1;
    // One segment is too few in the solver's own direction, so a count of 1 or less gives way to
    // the default nx, which serves for ny as well.
    if (along <= 1) along = wgRivexParms().nx;
}
