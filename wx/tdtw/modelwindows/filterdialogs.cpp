/*
 * Lets the user change the settings of a filter bench, recalculates it on request and draws the
 * outcome as four charts. Entries travel from the fields through GetData into the bench, Calculate
 * works on them, and ShowResults reads the bench's sampled data back. The dispersion variant first
 * brings its model up to date and hands the resulting spectrum to the bench before the common plot
 * step runs. While that update runs, the Plot button and the closing of the window only ask it to
 * stop. Closing after certain edits asks whether the settings are accepted, and that answer is
 * left in the bench for the caller.
 */
#include "wx/tdtw/modelwindows/filterdialogs.h"

#include <wx/msgdlg.h>

#include "common/process/ktrun.h"
#include "ui/charts/lines/vzchartw.h"
#include "ui/dialogs/ddialog.h"
#include "ui/toolkit/stopbutton.h"
#include "wx/tdtw/filters/dispmodel.h"
#include "wx/tdtw/filters/filtertest.h"
#include "wx/tdtw/modelwindows/chartpane.h"

namespace {

constexpr char kWavelengthTitle[] = "lambda, nm";
constexpr char kPowerTitle[] = "norm";
constexpr char kPhaseTitle[] = "phase (deg)";
constexpr double kHeadroom = 1.2;
/// Each of the four charts has a quarter of the canvas.
constexpr float kTextScale = 1.25f;

// Refers to the bench's data instead of copying it, so a curve is good for one drawing only and
// must not be kept over the next Calculate.
struct Curve {
    const FmSampledData& data;
    const char* name;
    int colour;  ///< of the charts' palette
    int lineStyle;
    bool shown;
};

// The data must hold at least one sample, as the maximum of an empty range is undefined.
double LargestPower(const FmSampledData& data) {
    return std::ranges::max(data.Powers());
}

std::unique_ptr<vzPlotraneW> PowerAndPhaseChart(const FmSampledData& data, const char* title, const char* xTitle) {
    auto chart = std::make_unique<vzChartW>(0, static_cast<int>(data.x.size()) - 1);
    chart->SetGraphFont(chart->Font(), kTextScale * chart->TextSize());
    chart->SetGraphTitle(title);
    chart->SetXData(data.x.data(), xTitle);
    chart->SetYData(data.Powers().data(), kPowerTitle);
    chart->SetYData(data.Phases().data(), kPhaseTitle);
    // A largest power of 0.5 gives a top of 0.6. A signal that is zero throughout would give an
    // axis from 0 to 0, so the chart then keeps its own limits.
    if (const double top = kHeadroom * LargestPower(data); top > 0)
        chart->YAxis(1).SetLimits("0", ktFormat("%.5g", top));
    chart->YAxis(2).SetLimits("-180", "180");
    chart->YAxis(2).annotations = 4;
    chart->YAxis(2).lineStyle = vzChartAxis::kDotted;
    chart->Plot();
    return chart;
}

/// Draws curves that each have wavelengths of their own, which a line chart cannot.
class Comparison : public vzPlotraneW {
public:
    Comparison(const char* title, double first, double last) : first_(first), last_(last) {
        SetGraphFont(Font(), kTextScale * TextSize());
        OpenGraph(kvzLayoutBordered | kvzGraphNoRightNumbers);
        SetGraphTitle(1, kvzAlignCentre, title);
        SetAxisPen(kvzY, kvzDefaultPen);
        SetXAxis(first, last, -4, kWavelengthTitle, 0, 0);
    }

    // The quantity is a member function of the data, so one loop serves both phase and power. It
    // is evaluated for shown curves only.
    void DrawCurves(std::span<const Curve> curves, std::vector<double> (FmSampledData::*quantity)() const) {
        for (const Curve& curve : curves)
            if (curve.shown) DrawCurve(curve, (curve.data.*quantity)());
    }

    // Gives each curve a slot of equal width with its name in the middle: 300 pixels and three
    // curves put the names at 50, 150 and 250. A hidden curve still uses up its slot, so the other
    // names stay where they are when it is switched off.
    void DrawKey(std::span<const Curve> curves) {
        TextAlign(kvzAlignCentre, kvzAlignTop);
        const int room = PlotRect().Width() / static_cast<int>(curves.size());
        for (int x = PlotRect().left + room / 2; const Curve& curve : curves) {
            SetPenStyle(kvzScratchPen, curve.colour, kvzSolid, 1);
            SelectPen(kvzScratchPen);
            if (curve.shown) OutTextXY(x, PlotRect().top + TextGap(), curve.name);
            x += room;
        }
    }

private:
    void DrawCurve(const Curve& curve, const std::vector<double>& values) {
        SetPenStyle(kvzScratchPen, curve.colour, curve.lineStyle, 1);
        SelectPen(kvzScratchPen);
        KeepPenFor(0);
        // Points outside the axis range are skipped. The first one inside only moves the pen
        // there, as a line from wherever the pen was would be false; the later ones draw.
        bool begun = false;
        for (std::size_t i = 0; i < values.size(); ++i) {
            const double x = curve.data.x[i];
            if (x >= first_ && x <= last_) std::exchange(begun, true) ? Draw(x, values[i], 0) : Move(x, values[i], 0);
        }
    }

    double first_, last_;
};

class FmMainDialog : public DDialog {
public:
    FmMainDialog(FmFilterTest& test, wxWindow* parent, const wxString& title);

    void SetupWindow() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;
    void CloseWindow(int code) override;

protected:
    virtual void OnPlot();

    FmFilterTest& test_;

private:
    void ShowResults();
    bool AskWhetherToSave();

    ChartPane charts_;
    // These use `test_`, which is declared above them and so is initialised first. The time step
    // is scaled for its field: a `dt` of 1e-14 is shown as 0.01.
    double tStep_ = test_.dt * 1e12, lamRange_ = test_.GetLamRange(), dLambda_ = 0;
    int extrapolate_ = test_.extrapolate;
    bool showImported_ = true, showSampled_ = true, showResponse_ = true;
    bool modified_ = false;
};

FmMainDialog::FmMainDialog(FmFilterTest& test, wxWindow* parent, const wxString& title)
    : DDialog(parent, "IDD_FIRFILTER"), test_(test), charts_(*FindChild("IDC_CANVASDUMMY")) {
    SetTitle(title);
    // Fields tied to `test` go straight into the bench at GetData. Those tied to members of the
    // dialog do not; of these, `extrapolate_` is copied over by hand wherever GetData is followed
    // by a use of the bench.
    DConnect(test.portIndex1, "IDC_PORT1");
    DConnect(test.portIndex2, "IDC_PORT2");
    DConnect(test.modeIndex1, "IDC_MODE1");
    DConnect(test.modeIndex2, "IDC_MODE2");
    DConnect(showImported_, "IDC_IMPORTED");
    DConnect(showSampled_, "IDC_SAMPLED");
    DConnect(showResponse_, "IDC_RESPONSE");
    DConnect(test.firLength, "IDC_FIRLENGTH");
    DConnect(test.tailWidth, "IDC_TAILWIDTH", "%.5g");
    DConnect(test.tailType, "IDC_TAILTYPE");
    DConnect(extrapolate_, "IDC_EXTRAPOLATE");
    DConnect(tStep_, "IDC_TSTEP", "%.5g");
    DConnect(test.lambda0, "IDC_LAMBDACENTRE", "%.5g");
    DConnect(lamRange_, "IDC_LAMRANGE", "%.5g");
    DConnect(dLambda_, "IDC_DLAMBDA", "%.3g");
}

/// Opens with the present filter. Why there is none is told when the user asks for the plot.
void FmMainDialog::SetupWindow() {
    DDialog::SetupWindow();
    const ErrorSetAside pendingError;
    if (test_.Calculate()) ShowResults();
    error.reset();
}

void FmMainDialog::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (name == "IDC_PLOT") {
        OnPlot();
        error.display();
    } else if (name == "IDC_CLOSE") {
        Close();
    } else if (name == "IDC_IMPORTED" || name == "IDC_SAMPLED" || name == "IDC_RESPONSE") {
        (name == "IDC_IMPORTED"  ? showImported_
         : name == "IDC_SAMPLED" ? showSampled_
                                 : showResponse_) = event.IsChecked();
        // Switching a curve on or off redraws the data already there without a new calculation.
        // Until one has succeeded there is nothing to draw.
        if (!test_.filtered.x.empty()) ShowResults();
    } else {
        // Only these four fields make closing ask about saving.
        modified_ |=
            name == "IDC_FIRLENGTH" || name == "IDC_TAILWIDTH" || name == "IDC_TAILTYPE" || name == "IDC_EXTRAPOLATE";
        DDialog::OnCommand(control, name, event);
    }
}

// Entries are checked before GetData, so a faulty one leaves the bench as it was. If the
// calculation fails the previous charts stay, and OnCommand displays the error.
void FmMainDialog::OnPlot() {
    if (!CheckEntries()) return;
    GetData();
    test_.extrapolate = extrapolate_;
    if (test_.Calculate()) ShowResults();
}

// Needs a successful Calculate, since it takes the first and last wavelength of the response
// without testing for an empty one. These ends set the axis of both comparisons, and the other
// curves are cut to them.
void FmMainDialog::ShowResults() {
    constexpr int kBlue = 2, kGreen = 3, kRed = 4;
    const Curve curves[] = {{test_.response, "FIR filter", kRed, kvzSolid, showResponse_},
                            {test_.sampled, "sampled", kGreen, kvzSolid, showSampled_},
                            {test_.imported, "imported", kBlue, kvzShortDash, showImported_}};
    const double first = test_.response.x.front(), last = test_.response.x.back();

    auto phase = std::make_unique<Comparison>("Phase", first, last);
    phase->SetYAxis(-180, 180, 90, kPhaseTitle, 0, 0);
    phase->DrawCurves(curves, &FmSampledData::Phases);
    phase->End();

    const double largest = std::max(LargestPower(test_.response), LargestPower(test_.imported));
    auto power = std::make_unique<Comparison>("Absolute value", first, last);
    // With no power at all the axis runs to 1, because equal limits would leave it without a
    // range.
    power->SetYAxis(0, largest > 0 ? kHeadroom * largest : 1, -4, kPowerTitle, 0, 0);
    power->DrawCurves(curves, &FmSampledData::Powers);
    power->DrawKey(curves);
    power->End();

    ChartPane::Charts charts;
    // Two columns filled row by row: the time signal and the phase on top, the input spectra and
    // the absolute value below.
    charts.push_back(PowerAndPhaseChart(test_.filtered, "Filtered signal in time domain", "time, ps"));
    charts.push_back(std::move(phase));
    charts.push_back(PowerAndPhaseChart(test_.imported, "Input spectra", kWavelengthTitle));
    charts.push_back(std::move(power));
    charts_.Show(std::move(charts), 2);
    // The range divided by the number of samples: 100 over 50 samples gives 2.
    dLambda_ = test_.GetLamRange() / static_cast<double>(test_.sampled.x.size());
    SetDlgItemText("IDC_DLAMBDA", ktFormat("%.3g", dLambda_));
}

void FmMainDialog::CloseWindow(int code) {
    if (!modified_ || AskWhetherToSave()) DDialog::CloseWindow(code);
}

/// False when the dialog is to stay.
bool FmMainDialog::AskWhetherToSave() {
    const int answer =
        wxMessageBox("Do you want to save the parameters?", "Save changes dialog", wxYES_NO | wxCANCEL, this);
    // "No" lets the dialog close with `accepted` untouched, while Cancel keeps it open. "Yes" with
    // a faulty entry keeps it open too, so that the entry can be corrected.
    if (answer != wxYES) return answer == wxNO;
    if (!CheckEntries()) return false;
    GetData();
    test_.extrapolate = extrapolate_;
    return test_.accepted = true;
}

/// Its spectrum is computed for the filter, with a mode search at each of its wavelengths.
class DispFilterMainDialog : public FmMainDialog {
public:
    DispFilterMainDialog(FmFilterTest& test, DispModel& model, wxWindow* parent, const wxString& title)
        : FmMainDialog(test, parent, title), model_(model) {
        FindChild("IDC_EXTRAPOLATE")->Disable();
    }

    // UpdateModel is still on the call stack while busy, so the window must outlive it; the user
    // closes again once it has stopped.
    void CloseWindow(int code) override { busy_ ? Stop() : FmMainDialog::CloseWindow(code); }

private:
    void OnPlot() override;
    void UpdateModel();
    static void Stop() {
        error.append("Killed");
        error.code = kErrorUserAbort;
    }
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override {
        // The request must stay pending until the calculation sees it.
        busy_&& name == "IDC_PLOT" ? Stop() : FmMainDialog::OnCommand(control, name, event);
    }

    DispModel& model_;
    bool busy_ = false;
};

void DispFilterMainDialog::OnPlot() {
    if (!CheckEntries()) return;
    GetData();
    // GetData has already put the typed length into the bench. After a "No" the model keeps its
    // old length, so the two still differ and the next plot asks again.
    if (test_.firLength != model_.firlength) {
        if (wxMessageBox("Changing the number of FIR coefficients of the dispersion filter may require the "
                         "transmission to be computed at new wavelengths. Do you wish to continue?",
                         "Number of FIR coefficients", wxYES_NO, this) != wxYES)
            return;
        model_.firlength = test_.firLength;
    }
    UpdateModel();
    // A stop by the user ends here as well, as it is an error like others; the old charts remain.
    if (error) return;
    // The bench gets a pointer into the model, not a copy, so the model must live as long as the
    // bench uses the spectrum.
    test_.spectrum = &model_.GetSpectrum();
    FmMainDialog::OnPlot();
}

// Clicks are still handled while the model updates, which is how Stop can arrive. `busy_` must
// therefore be set before Update begins, or a second click on the button would start another plot
// inside the first.
void DispFilterMainDialog::UpdateModel() {
    const auto setBusy = [this](bool busy) {
        busy_ = busy;
        FindChild("IDC_PAGES")->Enable(!busy);
        SetDlgItemText("IDC_PLOT", busy ? "Stop" : "Plot");
    };
    const RunSignal calculation;
    FindChild("IDC_PLOT")->SetFocus();  // a field that is disabled would take the keyboard with it
    setBusy(true);
    ktShowStopButton(*FindChild("IDC_PLOT"));
    model_.Update();
    setBusy(false);
}

}  // namespace

// The dialog sets `accepted` but does not clear it, so the caller must bring it in as false for
// the answer to be about this session.
bool InspectFIRFilter(wxWindow* parent, FmFilterTest& test) {
    FmMainDialog(test, parent, "Inspect FIR filter").DoExecute();
    return test.accepted;
}

bool InspectDispersionFilter(wxWindow* parent, FmFilterTest& test, DispModel& model) {
    DispFilterMainDialog(test, model, parent, "Inspect dispersion filter").DoExecute();
    return test.accepted;
}
