#pragma once

#include <complex>
#include <vector>

/// The taps that pass light as a spectrum does, which is given from -pi to pi radians per time step, on a grid that is
/// several times finer than that of the taps. A spectrum without zeros keeps its amplitudes over the whole band, and
/// its phases in the middle; any other fades out at the edges. Between the edges the filter may still amplify.
std::vector<std::complex<double>> FitChannel(std::vector<std::complex<double>> spectrum, int firLength);
