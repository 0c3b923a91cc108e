#pragma once

// The curves by which a gain fit is judged. Wavelengths are in um, gains in 1/um and carrier densities in 1/um3; the
// temperature `t` is an index, from 0, into the spectra and the model alike.

#include <span>
#include <vector>

class TdtwGainFitSettings;
class TdtwLorentzModel;
struct GainSpectra;

/// One free spectral range of the simulation, in the number of samples of the settings; rising.
std::vector<double> SimulationWavelengths(const TdtwGainFitSettings& settings);

/// The measured spectrum of the common density `n` on those wavelengths, shifted and scaled as the fit takes it.
/// No number where nothing was measured. Empty, with the reason in `error`, when the shift is too large.
std::vector<double> SampledGain(const GainSpectra& spectra, int t, int n, const TdtwGainFitSettings& settings);
/// The model on those wavelengths.
std::vector<double> FittedGain(const TdtwLorentzModel& model, int t, double density);

/// The first common density [1/cm3] at which some wavelength has no loss; 0 when there is none.
double FirstTransparentDensity(const GainSpectra& spectra, int t);
/// The densities with evenly spaced ones between them, up to `most` in all.
std::vector<double> InterpolatedDensities(std::span<const double> densities, int most);

struct GainPeak {
    double value = 0;
    double curvature = 0;  ///< 1/um per um2, positive at a maximum
    double wavelength = 0;
};

/// The first, from 0, of the four samples around the largest. There must be four.
int FindPeakWindow(std::span<const double> values);
/// Between the vertices of the two parabolas through that window. Samples that are no number may lie at either end;
/// all is no number when fewer than four remain.
GainPeak InterpolatePeak(std::span<const double> wavelengths, std::span<const double> values);

/// One property of the gain peak against the carrier density, where there is gain.
struct PeakCurve {
    std::vector<double> densities;
    std::vector<double> fitted;
    std::vector<double> sampled;  ///< no number outside the measured densities
};

PeakCurve ComparePeaks(const TdtwLorentzModel& model, const GainSpectra& spectra, int t, double GainPeak::*property,
                       bool interpolated);
