#include "wx/wglib/modewindows/wgrootscannerdlg.h"

#include <wx/display.h>
#include <wx/sizer.h>

#include <algorithm>
#include <cmath>

#include "ui/application/warningskept.h"
#include "ui/toolkit/placement.h"
#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/modewindows/solverparmsdialogs.h"
#include "wx/wglib/modewindows/wgmodefindersettings.h"
#include "wx/wglib/roots/rootfinder.h"

namespace {

constexpr std::size_t kMostScans = 10;
constexpr int kMostSteps = 50'000;

bool CanScan(const wgSolverParms& parms) {
    const wgCalcEngineInfo& engine = wgCalcEngines.GetInfo(parms.solvid);
    return engine.refinable && !engine.directSolver;
}

/// Chooses the solver of the finder, and how roots are found in a scan. It edits copies.
class wgRootScannerOptionsDlg : public wgModeDialog {
public:
    wgRootScannerOptionsDlg(wxWindow* parent, const WGuide& guide, const wgSolverParms& parms, ktNameSpace* nameSpace)
        : wgModeDialog(parent, "IDD_SCANNEROPTIONS", nameSpace), parms_(parms) {
        std::vector<std::string> names;
        for (const wgCalcEngineInfo* engine : engines_) names.emplace_back(engine->longName);
        DConnect(solver_, "IDC_SOLVERTYPE", names);
        DConnect(scansFirst_, "IDC_BUILDMETHOD");
        DConnect(homing_, "IDC_HOROPTIMISATION");

        OnControlAfterReading("IDC_SOLVERTYPE", [this, &guide] {
            wgChooseSolver(parms_, *engines_[solver_], &guide);
            SetData();
        });
        OnControl("IDC_EDITSOLVERPARMS", [this] { wgEditSolverParms(this, parms_, true, false, GetNameSpace()); });
        OnControl("IDC_STARTBUILD", [this] {
            startBuild_ = true;
            CloseWindow(kDialogOk);
        });
    }

    /// True when it was confirmed, also by the button that starts a build.
    bool EditInto(wgSolverParms& parms) {
        if (DoExecute() != kDialogOk) return false;
        parms = parms_;
        lastScansFirst_ = scansFirst_;
        WgSolverSettings.homer_opt = homing_;
        return true;
    }
    bool StartsBuild() const { return startBuild_; }
    bool ScansFirst() const { return scansFirst_; }

    void SetData() override {
        const auto current = std::ranges::find(engines_, &wgCalcEngines.GetInfo(parms_.solvid));
        solver_ = current == engines_.end() ? 0 : static_cast<int>(current - engines_.begin());
        EnableControls({"IDC_BUILDMETHOD", "IDC_HOROPTIMISATION", "IDC_STARTBUILD"}, CanScan(parms_));
        wgModeDialog::SetData();
    }

private:
    static inline int lastScansFirst_ = 0;

    const std::vector<const wgCalcEngineInfo*> engines_ = wgCalcEngines.ListEngines(false);
    wgSolverParms parms_;
    int solver_ = 0;
    int scansFirst_ = lastScansFirst_;
    int homing_ = WgSolverSettings.homer_opt;
    bool startBuild_ = false;
};

}  // namespace

wgRootScannerDlg::wgRootScannerDlg(wxWindow* parent, wgModeFinderSettings* settings, WGuide* guide, bool allowLambda,
                                   bool listEditable, ktNameSpace* nameSpace)
    : wgSolverDlg(parent, settings, guide, "IDD_GWGSOLVER", allowLambda, listEditable, nameSpace) {
    wxWindow* frame = FindChild("IDC_PLOTFRAME");
    plot_ = new ScanPlot(frame, std::bind_front(&wgRootScannerDlg::OnPlotGesture, this));
    frame->SetSizer(new wxBoxSizer(wxVERTICAL));
    frame->GetSizer()->Add(plot_, wxSizerFlags(1).Expand());

    const auto connect = [this](std::complex<double>& value, const char* real, const char* imaginary,
                                const char* format) {
        auto& parts = reinterpret_cast<double(&)[2]>(value);  // the standard guarantees this layout
        DConnect(parts[0], real, format);
        DConnect(parts[1], imaginary, "%.7g");
    };
    connect(settings_.start, "IDC_START", "IDC_ISTART", "%.10g");
    connect(settings_.end, "IDC_END", "IDC_IEND", "%.10g");
    connect(guess_, "IDC_RGUESS", "IDC_IGUESS", "%.12g");
    DConnect(indexBound_, "IDC_MAXEV", "%.7g");
    DConnect(settings_.nSteps, "IDC_NSTEP");
    DConnect(settings_.scanImag, "IDC_SCANIMAG");
    DConnect(settings_.showScanner, "IDC_SHOWSCANNER");

    OnControlAfterReading("IDC_SCAN", [this] { Scan(false); });
    OnControlAfterReading("IDC_2NSTEP", [this] { Scan(true); });
    OnControlAfterReading("IDC_HOME", [this] { HomeOnRoot(); });
    OnControlAfterReading("IDC_TO_ROOTLIST", [this] { AddCurrentMode(); });
    OnControlAfterReading("IDC_SCANNEROPTIONS", [this] { ScannerOptions(); });
    OnControl("IDC_ENGINEINFO", [this] { EngineInfo(); });
    OnControl("IDC_STARTSET", [this] { pick_ = Pick::kStart; });
    OnControl("IDC_ENDSET", [this] { pick_ = Pick::kEnd; });
    OnControl("IDC_PREVIOUS", [this] { GoToScan(curScan_ - 1); });
    OnControl("IDC_NEXT", [this] { GoToScan(curScan_ + 1); });
    OnControl("IDC_SHOWSCANNER", [this] {
        settings_.showScanner = IsDlgButtonChecked("IDC_SHOWSCANNER");
        ShowScanner();
    });

    if (!error) GetEngine(GetSolverParms());
}

void wgRootScannerDlg::SetupWindow() {
    wgSolverDlg::SetupWindow();
    ShowScanner();
    CentreOnParent();
}

void wgRootScannerDlg::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    pick_ = Pick::kGuess;
    wgSolverDlg::OnCommand(control, name, event);
}

// The controls

/// The rest of the window keeps its size, as far as the screen allows.
void wgRootScannerDlg::ShowScanner() {
    constexpr int kFirstSpareHeight = 85, kTitleAndBorders = 45;
    const int width = GetClientSize().x;
    const int spareHeight = IsShown() ? GetClientSize().y - GetSizer()->GetMinSize().y : FromDIP(kFirstSpareHeight);
    FindChild("IDC_SCANNER")->Show(settings_.showScanner);

    const wxSize least = GetSizer()->GetMinSize();
    const int room = wxDisplay(this).GetClientArea().height - FromDIP(kTitleAndBorders) - least.y;
    SetMinClientSize(least);
    SetClientSize(std::max(width, least.x), least.y + std::max(std::min(spareHeight, room), 0));
    Layout();
    if (IsShown()) ktCheckWindowOnScreen(this);
}

void wgRootScannerDlg::OnSolverChanged() {
    wgSolverDlg::OnSolverChanged();
    if (const wgRCalcEngine* engine = GetEngine(settings_.parms))
        indexBound_ =
            std::copysign(wgBetaToShown(std::sqrt(std::abs(engine->evmax)), settings_.parms.lambda), engine->evmax);
    if (settings_.start == 0.0 && settings_.end == 0.0) settings_.start = indexBound_;
}

void wgRootScannerDlg::UpdateControls() {
    const wgCalcEngineInfo& engine = wgCalcEngines.GetInfo(settings_.parms.solvid);
    const bool canScan = CanScan(settings_.parms);
    EnableControls({"IDC_IGUESS", "IDC_ISTART", "IDC_IEND", "IDC_SCANIMAG"}, canScan && settings_.parms.IsComplex());
    EnableControls({"IDC_START", "IDC_END", "IDC_RGUESS", "IDC_STARTSET", "IDC_ENDSET", "IDC_HOME", "IDC_NSTEP",
                    "IDC_2NSTEP", "IDC_SCAN"},
                   canScan);
    EnableControls({"IDC_SCANNEROPTIONS"}, !engine.directSolver);
    EnableControls({"IDC_TO_ROOTLIST"}, canAdd_);
    EnableControls({"IDC_PREVIOUS"}, curScan_ > 0);
    EnableControls({"IDC_NEXT"}, curScan_ + 1 < history_.size());
    ShowControls({"IDC_ENGINEINFO"},
                 engine.EditEngineOptions != wgCalcEngines.GetInfo(solverid::kNull).EditEngineOptions);

    plot_->SetScan(&GetScan());
    plot_->SetCursorAt(GetScan().scanImag ? guess_.imag() : guess_.real());
    wgSolverDlg::UpdateControls();
}

void wgRootScannerDlg::ShowMode(const wgEval& mode) {
    canAdd_ = false;
    if (!mode.IsEmpty()) guess_ = mode.svp.IsComplex() ? wgWithoutRounding(mode.eval()) : mode.ShownIndex();
    wgSolverDlg::ShowMode(mode);
}

// The engine

wgRCalcEngine* wgRootScannerDlg::GetEngine(const wgSolverParms& parms) {
    if (error) return nullptr;
    const ktWarningsKept warnings;
    const RunSignal run;
    wgCalcEngine* engine = engines_.GetEngine(parms.solvid);
    if (!error) engine->SetCalcParms(parms);
    if (!error) engine->Evaluate();
    return error ? nullptr : dynamic_cast<wgRCalcEngine*>(engine);
}

void wgRootScannerDlg::EngineInfo() {
    if (wgCalcEngine* engine = GetEngine(settings_.parms))
        wgCalcEngines.GetInfo(settings_.parms.solvid).EditEngineOptions(this, engine, &curMode_);
}

// Scanning

void wgRootScannerDlg::Scan(bool refine) {
    if (MMScanData& scan = history_[curScan_]; refine && scan.GetCount() > 2) {
        if (2 * scan.nSteps - 1 > kMostSteps) return error.set("a scan has at most %d steps", kMostSteps);
        scan.nSteps = 2 * scan.nSteps - 1;
    } else if (!StartNewScan()) {
        return;
    }
    UpdateControls();
    if (!GetScan().parms.IsComplex()) SampleScan();
}

bool wgRootScannerDlg::StartNewScan() {
    const bool isImaginary = settings_.scanImag;
    const double start = isImaginary ? settings_.start.imag() : settings_.start.real();
    const double end = isImaginary ? settings_.end.imag() : settings_.end.real();
    if (settings_.nSteps < 2 || settings_.nSteps > kMostSteps)
        error.set("a scan needs from 2 to %d steps", kMostSteps);
    else if (start == end)
        error.set("xstart equals xend !");
    if (error) return false;

    if (history_.back().GetCount() > 0) history_.emplace_back();
    if (history_.size() > kMostScans) history_.pop_front();
    curScan_ = history_.size() - 1;

    MMScanData& scan = history_.back();
    scan.Reset(start, end, settings_.nSteps, GetSolverParms());
    scan.scanImag = isImaginary;
    scan.fixedPart = scan.parms.IsComplex() || guess_.real() > 0 ? guess_ : std::complex(0.0, -guess_.real());
    return true;
}

void wgRootScannerDlg::SampleScan() {
    Calculation calculation(*this, "Scanning…");
    MMScanData& scan = history_[curScan_];
    wgRCalcEngine* engine = GetEngine(scan.parms);
    for (int step = 0; engine && step < scan.nSteps && !error; ++step) {
        const double position = scan.PositionOf(step);
        if (scan.HasSampleAt(position)) continue;
        const wgBigReal det = engine->GetW(wgSignedSquare(position));
        if (!error) scan.Insert(position, det);
        plot_->Refresh();
        calculation.Progress((step + 1.0) / scan.nSteps);
    }
}

void wgRootScannerDlg::GoToScan(std::size_t index) {
    if (index >= history_.size()) return;
    curScan_ = index;
    const MMScanData& scan = GetScan();
    if (scan.scanImag) {
        settings_.start.imag(scan.start);
        settings_.end.imag(scan.end);
    } else {
        settings_.start.real(scan.start);
        settings_.end.real(scan.end);
    }
    UpdateControls();
}

// Homing

wgEval wgRootScannerDlg::Refine(const wgEval& guess, wgRCalcEngine& engine) {
    wgEval mode;
    if (!guess.IsEmpty() && !error) engine.FindRoot(mode, guess, WgSolverSettings.maxRootIterations, false);
    if (mode.IsEmpty()) return mode;
    mode.profile.nx = options_.nx;
    mode.profile.ny = options_.ny;
    mode.modedata.Evaluate(&engine, wgModeData::kEngineData);
    return error ? wgEval() : mode;
}

wgEval wgRootScannerDlg::HomeOnPeak(int index, wgRCalcEngine& engine) {
    const auto trial = [&](int offset) { return wgSignedSquare(GetScan().GetSamples()[index + offset].position); };
    wgEval start;
    if (WgSolverSettings.homer_opt)
        wgHomeOnRoot(start, trial(-1), trial(0), trial(1), engine);
    else
        wgHomeOnW(start, trial(0), engine);
    return Refine(start, engine);
}

void wgRootScannerDlg::ShowRoot(const wgEval& mode) {
    ShowMode(mode);
    curMode_.profile.engineCache = &engines_;
    canAdd_ = list_->FindEV(curMode_) == 0 && !error;
    curMode_.profile.UseEngine(nullptr);
    UpdateControls();
}

void wgRootScannerDlg::HomeOnRoot() {
    wgEval mode;
    if (const Calculation calculation(*this, "Homing on a root…");
        wgRCalcEngine* engine = GetEngine(GetSolverParms())) {
        wgEval guess;
        guess.SetEv(settings_.parms.IsComplex() ? guess_ * guess_ : wgSignedSquare(guess_.real()), settings_.parms);
        mode = Refine(guess, *engine);
    }
    if (!mode.IsEmpty())
        ShowRoot(mode);
    else if (!error)
        Tell("Home on root failed", "Mode Finder");
}

void wgRootScannerDlg::OnPlotGesture(ScanPlot::Gesture gesture, double position) {
    const Pick pick = gesture == ScanPlot::Gesture::kPick ? std::exchange(pick_, Pick::kGuess) : Pick::kGuess;
    if (settings_.parms.IsComplex() || !ReadControls()) return;

    if (pick == Pick::kStart)
        settings_.start.real(position);
    else if (pick == Pick::kEnd)
        settings_.end.real(position);
    else
        guess_ = position;
    UpdateControls();
    if (gesture == ScanPlot::Gesture::kHome) InspectPeakNear(position);
    error.display();
}

void wgRootScannerDlg::InspectPeakNear(double position) {
    const std::optional<int> peak = GetScan().FindPeak(position);
    if (!peak) return error.set("Could not find peak");

    wgEval mode;
    if (const Calculation calculation(*this, "Homing on a root…"); wgRCalcEngine* engine = GetEngine(GetScan().parms))
        mode = HomeOnPeak(*peak, *engine);
    if (error) return;
    if (mode.IsEmpty()) return error.set("Failed to converge on root");
    ShowRoot(mode);
    InspectMode();
    ShowRoot(curMode_);
}

// The list from a scan

void wgRootScannerDlg::ScannerOptions() {
    wgRootScannerOptionsDlg dialog(this, guide_, settings_.parms, GetNameSpace());
    if (!dialog.EditInto(settings_.parms)) return;
    OnSolverChanged();
    SetData();
    if (error || !dialog.StartsBuild() || !ConfirmSettings()) return;

    if (dialog.ScansFirst()) Scan(false);
    if (error) return;
    // Before the list is given up for nothing.
    if (GetScan().GetCount() <= 2) return error.set("there is no scan whose peaks could be refined");
    if (!OfferToClearList()) return;
    AddScanRoots();
    ShowNewestEntry();
}

void wgRootScannerDlg::AddScanRoots() {
    Calculation calculation(*this, "Refining the peaks…");
    const MMScanData& scan = GetScan();
    const int count = scan.GetCount();
    for (int step = 1; step < count - 1 && !error; ++step) {
        const int index = scan.start < scan.end ? step : count - 1 - step;
        if (!scan.IsPeak(index)) continue;
        // Anew for each peak: showing a mode loads that into the engine.
        wgRCalcEngine* engine = GetEngine(GetSolverParms());
        if (!engine) return;

        const wgEval mode = HomeOnPeak(index, *engine);
        if (!mode.IsEmpty()) AddRoot(mode, *engine);
        calculation.Progress(static_cast<double>(step) / count);
        if (error && !RunSignal::IsStopRequested()) wlprintf("WARNING: %s\n", error.chars(true));
    }
}

void wgRootScannerDlg::AddRoot(const wgEval& root, wgRCalcEngine& engine) {
    wgEval mode = root;
    mode.profile.UseEngine(&engine);
    const int position = list_->InsertInOrder(mode, true, false);
    if (position < 0) lprintf("eval already in list\n");
    if (position > 0) ShowProgress();
}
