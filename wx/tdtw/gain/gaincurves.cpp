#include "wx/tdtw/gain/gaincurves.h"

#include <algorithm>
#include <cmath>

#include "common/numbers/constants.h"
#include "wx/tdtw/filters/firfilter.h"
#include "wx/tdtw/gain/gainspectra.h"
#include "wx/tdtw/gain/lorentzmodel.h"
#include "wx/tdtw/gain/stagefit.h"
#include "wx/tdtw/signals/detuning.h"

namespace {

constexpr double kMicronsPerCm = 1e4;
constexpr int kPeakWindow = 4;
constexpr int kMostPeakPoints = 128;

/// The natural spline through the points at each of `places`; no number beyond the points.
std::vector<double> Resampled(const std::vector<CSplineData>& points, std::span<const double> places) {
    std::vector<double> values(places.size(), NAN);
    if (points.empty()) return values;
    CSpline spline;
    if (points.size() > 1) spline.Load(points.data(), static_cast<int>(points.size()), "Sampled Gain Spectra", false);
    const auto& [firstX, firstY, unused] = points.front();
    const auto& [lastX, lastY, unusedToo] = points.back();
    constexpr double kRounding = 1e-12;
    for (std::size_t i = 0; i < places.size(); ++i)
        if (places[i] >= firstX * (1 - kRounding) && places[i] <= lastX * (1 + kRounding))
            values[i] = spline.IsReady() ? spline.CalcY1(places[i]) : firstY;
    return values;
}

/// The vertex of the parabola through three samples; of a straight line, its middle.
GainPeak VertexOf(std::span<const double, 3> x, std::span<const double, 3> y) {
    const Parabola3 parabola = Parabola3::FitThroughPoints(x, y);
    GainPeak peak{.value = y[1], .curvature = -2 * parabola.a, .wavelength = x[1]};
    parabola.Vertex(peak.wavelength, peak.value);
    return peak;
}

}  // namespace

std::vector<double> SimulationWavelengths(const TdtwGainFitSettings& settings) {
    std::vector<double> wavelengths;
    for (const double x : EvenlySpaced(physics::kPi, -physics::kPi, settings.numLambdaSamples))
        wavelengths.push_back(WavelengthAt(x / (settings.tStep * 1e-9), settings.lambdaCentre));
    return wavelengths;
}

std::vector<double> SampledGain(const GainSpectra& spectra, int t, int n, const TdtwGainFitSettings& settings) {
    if (spectra.wavelengths.front() + settings.lambdaShift < 0) {
        error.set("Wavelength shift too large - minLambda shifted to below zero.\n");
        return {};
    }
    std::vector<CSplineData> points;
    for (std::size_t l = 0; l < spectra.wavelengths.size(); ++l)
        points.push_back({spectra.wavelengths[l] + settings.lambdaShift,
                          settings.gainScale * spectra.gainData[t][n][l] / kMicronsPerCm});
    return Resampled(points, SimulationWavelengths(settings));
}

std::vector<double> FittedGain(const TdtwLorentzModel& model, int t, double density) {
    const TdtwGainFitSettings& settings = model.GetFitSettings();
    const LorentzSpectrum spectrum = model.SpectrumAt(model.GetTable().temperatures[t], density);
    std::vector<double> gains;
    for (const double lambda : SimulationWavelengths(settings)) {
        const double x = NormalisedFrequency(lambda, settings.lambdaCentre, settings.tStep);
        gains.push_back(spectrum.background + LorentzSumGain(spectrum.terms, x, LorentzTable::kFitGainUnit));
    }
    return gains;
}

double FirstTransparentDensity(const GainSpectra& spectra, int t) {
    for (std::size_t n = 0; n < spectra.commonN.size(); ++n)
        if (std::ranges::max(spectra.gainData[t][n]) >= 0) return spectra.commonN[n];
    return 0;
}

std::vector<double> InterpolatedDensities(std::span<const double> densities, int most) {
    if (densities.empty()) return {};
    const int steps = std::max(1, most / static_cast<int>(densities.size()) - 1);
    std::vector<double> all;
    for (std::size_t k = 0; k + 1 < densities.size(); ++k)
        for (int j = 0; j < steps; ++j) all.push_back(std::lerp(densities[k], densities[k + 1], 1.0 * j / steps));
    all.push_back(densities.back());
    return all;
}

int FindPeakWindow(std::span<const double> values) {
    const int last = static_cast<int>(values.size()) - kPeakWindow;
    const int top = static_cast<int>(std::ranges::max_element(values) - values.begin());
    if (top > last + 1) return last;
    if (top < 2) return 0;
    return values[top + 2] < values[top - 2] ? top - 2 : top - 1;
}

GainPeak InterpolatePeak(std::span<const double> wavelengths, std::span<const double> values) {
    while (!values.empty() && std::isnan(values.back())) values = values.first(values.size() - 1);
    while (!values.empty() && std::isnan(values.front()))
        values = values.subspan(1), wavelengths = wavelengths.subspan(1);
    if (values.size() < kPeakWindow) return {NAN, NAN, NAN};

    const int start = FindPeakWindow(values);
    const auto x = wavelengths.subspan(start).first<kPeakWindow>(), y = values.subspan(start).first<kPeakWindow>();
    const GainPeak a = VertexOf(x.first<3>(), y.first<3>()), b = VertexOf(x.last<3>(), y.last<3>());
    // Each counts the more, the nearer the peak lies to its middle sample.
    const double shareOfA = ((a.wavelength + b.wavelength) / 2 - x[2]) / (x[1] - x[2]);
    return {std::lerp(b.value, a.value, shareOfA), std::lerp(b.curvature, a.curvature, shareOfA),
            std::lerp(b.wavelength, a.wavelength, shareOfA)};
}

PeakCurve ComparePeaks(const TdtwLorentzModel& model, const GainSpectra& spectra, int t, double GainPeak::*property,
                       bool interpolated) {
    const TdtwGainFitSettings& settings = model.GetFitSettings();
    const LorentzTable& table = model.GetTable();
    const std::vector<double> wavelengths = SimulationWavelengths(settings);

    PeakCurve curve;
    for (const double density :
         interpolated ? InterpolatedDensities(table.densities, kMostPeakPoints) : table.densities) {
        if (model.BackgroundGain(table.temperatures[t], density) <= 0) continue;
        curve.densities.push_back(density);
        curve.fitted.push_back(InterpolatePeak(wavelengths, FittedGain(model, t, density)).*property);
    }

    std::vector<CSplineData> measured;
    for (int n = 0; n < std::ssize(spectra.commonN); ++n) {
        const GainPeak peak = InterpolatePeak(wavelengths, SampledGain(spectra, t, n, settings));
        if (peak.value > 0)
            measured.push_back({spectra.commonN[n] * settings.NScale / kCubicMicronsPerCubicCm, peak.*property});
    }
    curve.sampled = Resampled(measured, curve.densities);
    return curve;
}
