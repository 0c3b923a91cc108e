#include "wx/tdtw/resultwindows/spectralplotpnl.h"

#include <algorithm>
#include <optional>

#include "common/numbers/constants.h"
#include "common/process/ktrun.h"
#include "common/text/numbertext.h"
#include "ui/application/warningskept.h"
#include "ui/charts/lines/vzchart.h"
#include "ui/charts/maps/vzarray.h"
#include "wx/tdtw/analysis/spectrumanalyser.h"
#include "wx/tdtw/calculator/tdrundata.h"
#include "wx/tdtw/calculator/tdsettings.h"
#include "wx/tdtw/peaktrack/peaktracker.h"
#include "wx/tdtw/resultwindows/peaktrackerdlg.h"
#include "wx/tdtw/resultwindows/resultcharts.h"
#include "wx/wglib/plots/wgwindows.h"

namespace {

enum Dimension : int { kOneSpectrum = 0, kMap = 1 };
enum Alignment : int { kAtStart = 0, kAtEnd = 1, kFromStartTime = 2 };

constexpr char kAllSamples[] = "(all)";
constexpr int kPeaksToTrack = 5;

// Shared by all such pages
int dimension = kOneSpectrum;
bool plotLife = false;

constexpr double kMHzPerGHz = 1e3;

KTString Scaled(const KTString& limit, double factor, int digits = 9) {
    const std::optional<double> value = vzLimitValue(limit.Str());
    return value ? ktFormat("%.*g", digits, *value * factor) : limit;
}

std::string FindDFTSizeFault(const std::string& text) {
    if (text == kAllSamples || KTString(Trimmed(text)).IsNumber()) return {};
    return '"' + text + "\" is no number of samples. Type one, such as 1024, or choose \"(all)\".";
}

/// The size of the step in wavelength [nm] for one of 1 MHz.
double NmPerMHz(double wavelength) {
    return wavelength * wavelength / physics::kLightSpeed * 1e3;
}

}  // namespace

struct SpectralPlotPnl::XAxis {
    Array1d<float> values;
    const char* label = "wavelength (nm)";
};

SpectralPlotPnl::SpectralPlotPnl(wxWindow* parent, const TDist& settings, TDRunData& run, const KTString& monitorName)
    : DPanel(parent, "IDD_SPECTRALPLOT"),
      settings_(settings),
      run_(run),
      analyser_(run.GetSpectrumAnalyser()),
      modes_(ListMonitorModes(run)),
      otherAxis_{IsNoiseSpectrum() ? kWavelengthOffset : kFrequencyOffset} {
    analyser_.InitTimeWindow();
    for (int i = 0; i < run.monitors.size(); ++i) {
        if (run.monitors[i + 1].name != monitorName || i == analyser_.monitorchoice) continue;
        analyser_.monitorchoice = i;
        analyser_.modeindex = 1;
    }

    DConnect(dftSize_, "IDC_DFTSIZE", FindDFTSizeFault);
    DConnect(dimension, "IDC_DIMENSION");
    DConnect(plotLife, "IDC_PLOTLIFE");
    DConnect(analyser_.spectrumtype, "IDC_SPECTRUMTYPE");
    DConnect(analyser_.xaxistype, "IDC_XCHOICE");
    DConnectLimit(xMin_, "IDC_XMIN");
    DConnectLimit(xMax_, "IDC_XMAX");
    DConnect(analyser_.tstart, "IDC_TSTART", "%.5g");
    DConnect(analyser_.tend, "IDC_TEND", "%.5g");
    DConnect(analyser_.tref, "IDC_TREF", "%.5g");
    DConnect(analyser_.tRangeAlign, "IDC_TRANGE_ALIGN");
    DConnect(analyser_.magnitudetype, "IDC_MAGTYPE");
    DConnect(analyser_.filterwidth, "IDC_FFILTER");
    DConnect(analyser_.magnitudedbrange, "IDC_DBRANGE", "%.5g");
    DConnect(analyser_.smsr, "IDC_SMSR", "%.5g");
}

bool SpectralPlotPnl::IsNoiseSpectrum() const {
    return analyser_.spectrumtype >= kRinElectricPower;
}

int& SpectralPlotPnl::FFTSize() const {
    return dimension == kMap ? analyser_.fftsize2D : analyser_.fftsize1D;
}

/// From 0; -1 when the run has no such mode.
int SpectralPlotPnl::FindEntry(int monitor, int mode) const {
    const auto found = std::ranges::find_if(
        modes_, [&](const MonitorMode& each) { return each.monitor == monitor && each.mode == mode; });
    return found == modes_.end() ? -1 : static_cast<int>(found - modes_.begin());
}

// From the analyser to the controls

void SpectralPlotPnl::SetData() {
    const int type = analyser_.spectrumtype;
    const bool hasMagnitude = type != kGroupDelay && type != kDispersion && type != kRinFM;
    if (!hasMagnitude) analyser_.magnitudetype = kIntensity;
    if (IsNoiseSpectrum()) analyser_.xaxistype = kFrequencyOffset;
    dftSize_ = FFTSize() == 0 ? KTString(kAllSamples) : numtoA(FFTSize());
    xMin_ = ShownLimit(analyser_.xaxismin, analyser_.xaxistype);
    xMax_ = ShownLimit(analyser_.xaxismax, analyser_.xaxistype);
    LimitTimes();
    ShowChoices();
    ShowResolutions();

    const bool isMap = dimension == kMap;
    FindChild("IDC_TSTART")->Enable(isMap || analyser_.tRangeAlign == kFromStartTime);
    FindChild("IDC_TEND")->Enable(isMap);
    FindChild("IDC_TREF")->Enable(isMap);
    FindChild("IDC_TRANGE_ALIGN")->Enable(!isMap);
    FindChild("IDC_XCHOICE")->Enable(!IsNoiseSpectrum());
    FindChild("IDC_MAGTYPE")->Enable(hasMagnitude);
    DPanel::SetData();
}

void SpectralPlotPnl::LimitTimes() {
    const double halfWindow = analyser_.GetDFTSize(dimension == kMap) * run_.dt / 2;
    const double last = analyser_.tmax;
    analyser_.tend = last < analyser_.tstart ? last : std::min(analyser_.tend, last);
    analyser_.tref = std::min(std::max(analyser_.tref, halfWindow), last - halfWindow);
}

void SpectralPlotPnl::ShowChoices() {
    const std::vector<KTString> monitors = LabelsOf(modes_);
    FillItems(*this, "IDC_MONITORCHOICE", monitors,
              std::max(FindEntry(analyser_.monitorchoice + 1, analyser_.modeindex), 0));

    std::vector<KTString> references{"(none)"};
    int selected = analyser_.referencechoice;
    if (IsNoiseSpectrum()) {
        for (const TDsignal* signal : settings_.signals) references.emplace_back(signal->OwnerText());
    } else {
        references.insert(references.end(), monitors.begin(), monitors.end());
        selected = FindEntry(analyser_.referencechoice, analyser_.referencemode) + 1;
    }
    FillItems(*this, "IDC_REFERENCECHOICE", references,
              selected >= 0 && selected < std::ssize(references) ? selected : 0);
}

void SpectralPlotPnl::ShowResolutions() {
    const auto show = [this](const char* control, double value) { SetDlgItemText(control, ktFormat("%.4g", value)); };
    const int size = analyser_.GetDFTSize(dimension == kMap);
    const double window = size * run_.dt;
    const double binWidth = 1e3 / window;  // MHz
    show("IDC_WINDOWW", window);
    show("IDC_TRES", window / 2);
    show("IDC_FRES", binWidth);
    show("IDC_FRANGE", size * binWidth / 1e3);
    show("IDC_LAMRES", binWidth * NmPerMHz(run_.lambda0));
    show("IDC_LAMRANGE", size * binWidth * NmPerMHz(run_.lambda0));

    const bool byFrequency = analyser_.xaxistype == kFrequencyOffset;
    const double centre = byFrequency ? physics::kLightSpeed / run_.lambda0 * 1e-6 : run_.lambda0;
    SetDlgItemText("IDC_XCENTRE", ktFormat("%.5f", centre));
    SetDlgItemText("IDC_UNIT1", byFrequency ? "GHz" : "nm");
    SetDlgItemText("IDC_UNIT2", byFrequency ? "GHz" : "nm");
    SetDlgItemText("IDC_UNIT3", byFrequency ? "THz" : "µm");
}

// From the controls to the analyser

void SpectralPlotPnl::GetData() {
    const int axisBefore = analyser_.xaxistype;
    const bool wasNoiseSpectrum = IsNoiseSpectrum();
    int& sizeShown = FFTSize();
    DPanel::GetData();
    sizeShown = std::max(atoI(dftSize_), 0);
    AlignTimeWindow();

    TakeXLimits(axisBefore);
    if (analyser_.xaxistype != axisBefore) ConvertXLimits();
    if (IsNoiseSpectrum() != wasNoiseSpectrum) {
        // Neither means the same for the other kind of spectrum.
        CheckRadioButton("IDC_REFERENCECHOICE", 0);
        ExchangeAxes();
    }
    TakeChoices();
}

void SpectralPlotPnl::AlignTimeWindow() {
    analyser_.tend = std::min(analyser_.tend, analyser_.tmax);
    if (dimension == kMap) return analyser_.ClampTimeWindow();

    // First the start time, since a window of all samples begins there.
    const bool hasStartTime = analyser_.tRangeAlign == kFromStartTime;
    analyser_.tstart = hasStartTime ? std::clamp(analyser_.tstart, 0.0, analyser_.tmax) : 0;
    const double window = analyser_.GetDFTSize(false) * run_.dt;
    if (analyser_.tRangeAlign == kAtEnd) analyser_.tstart = run_.doneStep * run_.dt - window;
    if (!hasStartTime) analyser_.tref = 0;
    analyser_.tend = analyser_.tstart + window;
}

/// In the unit of the charts.
KTString SpectralPlotPnl::ShownLimit(const KTString& limit, int axis) const {
    return axis == kFrequencyOffset ? Scaled(limit, 1 / kMHzPerGHz) : limit;
}

/// What was not changed keeps all its digits.
void SpectralPlotPnl::TakeXLimits(int axis) {
    for (const auto& [shown, limit] : {std::pair(&xMin_, &analyser_.xaxismin), {&xMax_, &analyser_.xaxismax}})
        if (*shown != ShownLimit(*limit, axis)) *limit = axis == kFrequencyOffset ? Scaled(*shown, kMHzPerGHz) : *shown;
}

/// The longest wavelength has the lowest frequency.
void SpectralPlotPnl::ConvertXLimits() {
    constexpr int kWavelengthDigits = 7;  // fewer than the frequency has, so that the way back gives the same number
    const double factor = -NmPerMHz(run_.lambda0);
    for (KTString* limit : {&analyser_.xaxismin, &analyser_.xaxismax})
        *limit = analyser_.xaxistype == kFrequencyOffset ? Scaled(*limit, 1 / factor)
                                                         : Scaled(*limit, factor, kWavelengthDigits);
    std::swap(analyser_.xaxismin, analyser_.xaxismax);
}

void SpectralPlotPnl::ExchangeAxes() {
    std::swap(analyser_.xaxistype, otherAxis_.type);
    std::swap(analyser_.xaxismin, otherAxis_.minimum);
    std::swap(analyser_.xaxismax, otherAxis_.maximum);
}

void SpectralPlotPnl::TakeChoices() {
    if (modes_.empty()) return;
    const MonitorMode& chosen = modes_.at(std::max(GetRadioButtonSel("IDC_MONITORCHOICE"), 0));
    analyser_.monitorchoice = chosen.monitor - 1;
    analyser_.modeindex = chosen.mode;

    const int reference = std::max(GetRadioButtonSel("IDC_REFERENCECHOICE"), 0);
    const MonitorMode* monitor = reference > 0 && !IsNoiseSpectrum() ? &modes_.at(reference - 1) : nullptr;
    analyser_.referencechoice = monitor ? monitor->monitor : reference;
    analyser_.referencemode = monitor ? monitor->mode : 1;
}

// Commands

void SpectralPlotPnl::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    const bool changesOthers = name == "IDC_TRANGE_ALIGN" || name == "IDC_DIMENSION" || name == "IDC_XCHOICE" ||
                               name == "IDC_SPECTRUMTYPE" ||
                               (name == "IDC_DFTSIZE" && event.GetEventType() != wxEVT_TEXT);
    if (changesOthers) {
        GetData();
        SetData();
    } else if (name != "IDC_PLOT" && name != "IDC_PEAKTRACK") {
        DPanel::OnCommand(control, name, event);
    } else if (TakeEntries(*this) && CheckCanPlot()) {
        if (name == "IDC_PEAKTRACK")
            TrackPeaks();
        else
            dimension == kMap ? PlotMap() : PlotSpectrum();
        SetData();
    }
    error.display();
}

bool SpectralPlotPnl::CheckCanPlot() const {
    if (modes_.empty())
        error.set("%s", kNothingToPlot);
    else if (analyser_.spectrumtype != kOpticalSpectrum && analyser_.magnitudetype == kPhase)
        error.set("Cannot plot a phase spectrum for RIN spectra");
    return !error;
}

SpectralPlotPnl::XAxis SpectralPlotPnl::GetXAxis() const {
    XAxis axis{.values = analyser_.xdata};
    if (analyser_.xaxistype != kFrequencyOffset) return axis;
    axis.label = "frequency (GHz)";
    for (float& value : axis.values) value = static_cast<float>(value / kMHzPerGHz);
    return axis;
}

const char* SpectralPlotPnl::GetValueLabel() const {
    const bool inDecibels = analyser_.magnitudetype == kDecibels;
    if (analyser_.magnitudetype == kPhase) return "phase (deg)";
    if (analyser_.spectrumtype == kGroupDelay) return "Group delay (ps)";
    if (analyser_.spectrumtype == kDispersion) return "Dispersion (ps/nm)";
    if (!IsNoiseSpectrum()) return inDecibels ? "intensity (dB)" : "intensity (a.u.)";

    const TDsignal* drive = settings_.signals[analyser_.referencechoice];
    const bool byCurrent = drive && drive->srctype == kCurrentSource;
    if (analyser_.spectrumtype == kRinFM) {
        if (!drive) return "frequency response (GHz/MHz)";
        return byCurrent ? "frequency response (GHz/mA)" : "frequency response (GHz/V)";
    }
    if (inDecibels) return "intensity response (dB)";
    if (!drive) return "intensity response (W/MHz)";
    return byCurrent ? "intensity response (W/mA)" : "intensity response (W/V)";
}

void SpectralPlotPnl::PlotSpectrum() {
    {
        const ktWarningsKept warnings;  // those of the run
        const RunSignal signal;
        analyser_.BuildSpectrum();
    }
    if (error) return;
    const XAxis x = GetXAxis();
    vzChart& chart = NewResultChart(GetPlotParent(wxGetTopLevelParent(this), plotLife), "Spectrum", {x.label, x.values},
                                    {{GetValueLabel(), analyser_.data[1]}});
    chart.XAxis(1).SetLimits(xMin_.Str(), xMax_.Str());
    chart.Plot();
}

bool SpectralPlotPnl::BuildMap() {
    const ktWarningsKept warnings;  // those of the run
    const RunSignal signal;
    analyser_.BuildSpectraVsT();
    if (!error && analyser_.tdata.get_dim() < 2)
        error.set("There is only one spectrum in this time. Choose a smaller DFT size or a longer time.\n");
    return !error;
}

void SpectralPlotPnl::PlotMap() {
    if (!BuildMap()) return;
    // Wavelengths fall along a spectrum, but the axis of the map is to rise.
    Array2d<float> values = analyser_.data;
    XAxis offsets = GetXAxis();
    const bool falling = *offsets.values.begin() > *(offsets.values.end() - 1);
    if (falling) std::ranges::reverse(offsets.values);
    std::vector<float*> rows;
    for (int window = 1; window <= values.rows(); ++window) {
        if (falling) std::ranges::reverse(values[window]);
        rows.push_back(values[window].begin());
    }

    auto& map = *new vzArray(GetPlotParent(wxGetTopLevelParent(this), plotLife), "Spectrum");
    map.SetData(rows.data(), 0, values.rows() - 1, 0, values.cols() - 1);
    map.SetXData(analyser_.tdata.begin(), "time/ns");
    map.SetYData(offsets.values.begin(), offsets.label);
    map.SetGraphTitle(GetValueLabel());
    map.SetZTitle(GetValueLabel());
    map.CmPlot(1, kvzPlotColourMap, true);
}

void SpectralPlotPnl::TrackPeaks() {
    if (!BuildMap()) return;
    const XAxis offsets = GetXAxis();
    ktPeakTracker tracker;
    tracker.SetNPeaks(kPeaksToTrack);
    tracker.SetData(analyser_.tdata, offsets.values, analyser_.data);
    tracker.xlabel = "time (ns)";
    tracker.ylabel = offsets.label;
    const bool isUsual = analyser_.spectrumtype == kOpticalSpectrum && analyser_.magnitudetype == kDecibels;
    tracker.dlabel = isUsual ? "Intensity (dB)" : GetValueLabel();
    ktPeakTrackerDlg(this, tracker).DoExecute();
}
