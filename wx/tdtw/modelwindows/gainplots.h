#pragma once

// The charts of the gain fitter. `t` is the index of the temperature, from 0. All give null, with the reason in
// `error`, when there is nothing to draw.

#include <memory>

class TdtwGainFitSettings;
class TdtwLorentzModel;
class vzChart;
class vzChartW;
class wxWindow;
struct GainSpectra;

/// The measured spectra as they were read.
std::unique_ptr<vzChartW> RawSpectraChart(const GainSpectra& spectra, int t);
/// The same as a fit with these settings takes them.
std::unique_ptr<vzChartW> SampledSpectraChart(const GainSpectra& spectra, int t, const TdtwGainFitSettings& settings);

enum GainPlotKind : int { kStackedGainSpectra, kMaximumGain, kGainPeakCurvature, kPeakWavelength };

/// Opens a window that compares the model with its spectra; it goes with `opener` unless it is to have a long life.
vzChart* PlotGainFit(int kind, const TdtwLorentzModel& model, const GainSpectra& spectra, int t, bool interpolated,
                     wxWindow* opener, bool longLife);
