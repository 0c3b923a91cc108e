#pragma once

// Filters that come near a scattering matrix and amplify nowhere, whichever ports light enters together.
//
// A delay is seldom a whole number of time steps. Then the phases at the two edges of the band do not meet, and taps
// that are right at the frequencies of their grid swing far beyond the spectrum between them.

#include <complex>
#include <span>
#include <vector>

/// An element of a scattering matrix: its amplitudes at rising frequencies, or its taps.
struct ScatteringElement {
    int input, output;  ///< from 0
    std::vector<std::complex<double>> values;
};

/// By how much light in all inputs together is amplified at most, in amplitude. The spectra are equally long.
double LargestGain(std::span<const ScatteringElement> spectra);

/// Warns of a scattering matrix, known to the user by that name, whose largest gain is above 1.
void WarnOfGain(const char* name, double largestGain);

/// The largest gain of filters, also between the frequencies of their grid.
double LargestGainOfTaps(std::span<const ScatteringElement> taps);

/// The number of frequencies over the band on which no peak of such a filter is missed.
int FineGridSize(int firLength);

/// The taps of each element, which together amplify by `largest` at most. The spectra are given on the fine grid.
std::vector<ScatteringElement> FitWithoutGain(std::vector<ScatteringElement> spectra, int firLength, double largest);
