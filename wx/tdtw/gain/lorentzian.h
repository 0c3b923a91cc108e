#pragma once

// The multiple-Lorentzian gain function. It is periodic in the normalised frequency x, the phase that light of that
// frequency gains on the centre wavelength in one time step: one free spectral range is -pi to pi.

#include <array>
#include <span>

/// For a small gain, peak * C^2 / (C^2 + width^2 * S^2) with C and S the cosine and sine of (x - offset) / 2.
struct Lorentzian {
    double peak = 0;
    double width = 0;   ///< 1 / tan of half the half-width in x, so that a larger one is narrower
    double offset = 0;  ///< the centre in x
};

/// The right flank, the left flank and the top of a spectrum.
inline constexpr int kNumLorentzians = 3;

/// A spectrum as a flat background and the Lorentzians on it.
struct LorentzSpectrum {
    double background = 0;
    std::array<Lorentzian, kNumLorentzians> terms{};
};

enum GainPolarisation : int { kGainTE = 1, kGainTM = 2 };

/// Wavelengths in um, the time step in ns.
double NormalisedFrequency(double lambda, double lambdaCentre, double tStep);
/// In um.
double FreeSpectralRange(double lambdaCentre, double tStep);

/// The gain at x of filters that run side by side over the length r, with their outputs averaged.
double LorentzSumGain(std::span<const Lorentzian> terms, double x, double r);
/// Its second derivative by x, for a small gain.
double LorentzSumCurvature(std::span<const Lorentzian> terms, double x);
