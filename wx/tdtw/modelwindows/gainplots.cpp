/*
 * Turns a fitted Lorentz gain model and the measured spectra behind it into line charts. Curves
 * over one shared x axis are first gathered in a Family, which is checked and then drawn on a
 * chart for the caller or in a window of its own. Steps that fail leave their reason in the global
 * error and carry on. Family::IsDrawable looks at it before drawing, so nothing is drawn once an
 * error is set, even one left there before the call.
 */
#include "wx/tdtw/modelwindows/gainplots.h"

#include "common/errors/kterror.h"
#include "ui/charts/lines/vzchart.h"
#include "wx/tdtw/gain/gaincurves.h"
#include "wx/tdtw/gain/gainspectra.h"
#include "wx/tdtw/gain/lorentzmodel.h"
#include "wx/wglib/plots/wgwindows.h"

namespace {

constexpr char kWavelengthTitle[] = "Wavelength (µm)";
constexpr char kGainTitle[] = "Gain (1/µm)";
// Raw gains are divided by this to go from 1/cm to the 1/µm of the axis: 50 becomes 0.005.
constexpr double kMicronsPerCm = 1e4;
constexpr int kBlack = 1, kBlue = 2, kGreen = 3, kGrey = 9;

struct Curve {
    std::vector<double> values;
    const char* title;
    int colour;
    int lineStyle = vzChartAxis::kSolid;
};

/// Curves on one scale, which the first of them labels.
struct Family {
    // Answers from the global error and not only from the count, so a fault met while the curves
    // were computed also ends in no chart.
    bool IsDrawable() const {
        if (curves.size() > vzChartW::kMaxYSets)
            error.set("Too many spectra to plot - limited to 128 (imported + fitted)");
        return !error;
    }
    int GetLastIndex() const { return static_cast<int>(x.size()) - 1; }
    void PlotOn(vzChartW& chart) const {
        chart.SetGraphTitle(title);
        chart.SetOneYScale(true);
        chart.SetXData(x.data(), xTitle);
        for (const Curve& curve : curves) {
            chart.SetYData(curve.values.data(), curve.title);
            // Sets count from 1, so YSetCount() is the number of the one just added. Its style has
            // to be set before the next SetYData.
            chart.YAxis(chart.YSetCount()).colour = curve.colour;
            chart.YAxis(chart.YSetCount()).lineStyle = curve.lineStyle;
        }
        chart.Plot();
    }

    const char* title;
    const char* xTitle;
    std::vector<double> x;
    std::vector<Curve> curves{};
};

std::unique_ptr<vzChartW> ChartOf(const Family& family) {
    if (!family.IsDrawable()) return nullptr;
    auto chart = std::make_unique<vzChartW>(0, family.GetLastIndex());
    family.PlotOn(*chart);
    return chart;
}

// The model keeps densities per cubic micron and the settings per cubic centimetre, a factor of
// 1e12: 1e6 becomes 1e18. A density equal to extrapDownStartN counts as extrapolated, one equal to
// mExtrapUpStartN does not.
bool IsExtrapolated(double density, const TdtwGainFitSettings& settings) {
    const double perCubicCm = density * kCubicMicronsPerCubicCm;
    return perCubicCm <= settings.extrapDownStartN || (settings.extrapUp && perCubicCm > settings.mExtrapUpStartN);
}

Family StackedSpectra(const TdtwLorentzModel& model, const GainSpectra& spectra, int t, bool interpolated) {
    const TdtwGainFitSettings& settings = model.GetFitSettings();
    const std::vector<double>& grid = model.GetTable().densities;
    Family family{"Stacked gain spectra", kWavelengthTitle, SimulationWavelengths(settings)};
    // A line of zeros goes first, because the title of the first curve labels the common scale.
    family.curves.push_back({std::vector<double>(family.x.size()), "Fitted Gain (1/µm)", kBlack});
    for (const double density : interpolated ? InterpolatedDensities(grid, vzChartW::kMaxYSets) : grid) {
        const bool extrapolated = IsExtrapolated(density, settings);
        family.curves.push_back(
            {FittedGain(model, t, density), extrapolated ? "extrapolated" : "fitted", extrapolated ? kGrey : kBlue});
    }
    // Imported samples are drawn only beside the densities of the model's own table. Those scaled
    // beyond endN are skipped: with an NScale of 2, a sample at 3e18 is left out when endN is
    // 5e18.
    for (int n = 0; !interpolated && n < std::ssize(spectra.commonN); ++n)
        if (spectra.commonN[n] * settings.NScale <= settings.endN)
            family.curves.push_back({SampledGain(spectra, t, n, settings), "imported", kGreen, vzChartAxis::kDotted});
    return family;
}

Family PeakProperty(int kind, const TdtwLorentzModel& model, const GainSpectra& spectra, int t, bool interpolated) {
    constexpr struct {
        double GainPeak::*property;
        const char *title, *fitted, *sampled;
    } kPlots[] = {
        {&GainPeak::value, "Maximum Gain", "Fitted Maximum Gain (1/µm)", "Sample Maximum Gain (1/µm)"},
        {&GainPeak::curvature, "Gain Peak Curvature", "Fitted Peak Curvature (1/µm²)", "Sample Peak Curvature (1/µm²)"},
        {&GainPeak::wavelength, "Peak Wavelength", "Fitted Peak Wavelength (µm)", "Sample Peak Wavelength (µm)"},
    };
    // The table follows the order of GainPlotKind: kPeakWavelength is 3, less 1 for kMaximumGain,
    // which gives row 2. A new peak kind needs its row at the matching place.
    const auto& plot = kPlots[kind - kMaximumGain];
    PeakCurve curve = ComparePeaks(model, spectra, t, plot.property, interpolated);
    // There is no return here: the family is still built, and IsDrawable in PlotGainFit turns it
    // down because error is set.
    if (curve.densities.empty()) error.set("The model has no gain at this temperature.");
    for (double& density : curve.densities) density *= kCubicMicronsPerCubicCm / 1e18;
    return {plot.title,
            "Carrier Density (1e18 cm-3)",
            curve.densities,
            {{curve.fitted, plot.fitted, kBlue}, {curve.sampled, plot.sampled, kGreen, vzChartAxis::kDashed}}};
}

/// Stacked curves leave no corner free.
void MakeRoomForKey(vzChartW& chart) {
    vzChartAxis& axis = chart.YAxis(1);
    // Adds 35 % of the span on top: limits of -0.01 and 0.03 give a new maximum of 0.03 + 0.35 *
    // 0.04 = 0.044.
    axis.SetLimits("", ktFormat("%.3g", axis.max + 0.35 * (axis.max - axis.min)));
    chart.Redraw();
}

}  // namespace

std::unique_ptr<vzChartW> RawSpectraChart(const GainSpectra& spectra, int t) {
    Family family{"Raw Spectra", kWavelengthTitle, spectra.wavelengths};
    // Taken by value, since the gains are rescaled and the spectra are const.
    for (std::vector<double> gains : spectra.gainData[t]) {
        for (double& gain : gains) gain /= kMicronsPerCm;
        family.curves.push_back({std::move(gains), kGainTitle, kGreen});
    }
    return ChartOf(family);
}

std::unique_ptr<vzChartW> SampledSpectraChart(const GainSpectra& spectra, int t, const TdtwGainFitSettings& settings) {
    // The settings are checked before SimulationWavelengths and SampledGain compute with them.
    if (KTString faults; !settings.Validate(faults)) return error.set("%s", faults.Chars()), nullptr;
    Family family{"Sampled Spectra", kWavelengthTitle, SimulationWavelengths(settings)};
    for (int n = 0; !error && n < std::ssize(spectra.commonN); ++n)
        family.curves.push_back({SampledGain(spectra, t, n, settings), kGainTitle, kGreen});
    return ChartOf(family);
}

vzChart* PlotGainFit(int kind, const TdtwLorentzModel& model, const GainSpectra& spectra, int t, bool interpolated,
                     wxWindow* opener, bool longLife) {
    const Family family = kind == kStackedGainSpectra ? StackedSpectra(model, spectra, t, interpolated)
                                                      : PeakProperty(kind, model, spectra, t, interpolated);
    // Checked before the window is created, so that a failure opens no empty window.
    if (!family.IsDrawable()) return nullptr;
    auto* window = new vzChart(GetPlotParent(opener, longLife), family.title, 0, family.GetLastIndex(), 680, 560);
    family.PlotOn(*window);
    if (kind == kStackedGainSpectra) MakeRoomForKey(*window);
    return window;
}
