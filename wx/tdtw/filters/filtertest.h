#pragma once

#include <complex>
#include <vector>

#include "wx/tdtw/filters/firfilter.h"

/// Complex values against a rising x.
struct FmSampledData {
    std::vector<double> Powers() const;
    /// In degrees.
    std::vector<double> Phases() const;

    std::vector<double> x;
    std::vector<std::complex<double>> values;
};

/// A test bench that shows what filter the settings of a section make of one element of its scattering matrix.
struct FmFilterTest {
    /// The time step is in seconds and the centre wavelength in um. The spectrum must outlive the bench.
    FmFilterTest(int firLength, double tailWidth, int tailType, double dt, double lambda0,
                 const SmatSpectrum& spectrum);

    /// False, with the reason in `error`, leaves the results as they were.
    bool Calculate();
    /// The span of wavelengths that the time step covers, in nm.
    double GetLamRange() const;

    int firLength;
    double tailWidth;
    int tailType;
    bool extrapolate;
    double dt;
    double lambda0;
    const SmatSpectrum* spectrum;
    // The element that is tested, from 1 to 2
    int portIndex1 = 1, modeIndex1 = 1;
    int portIndex2 = 2, modeIndex2 = 1;
    bool accepted = false;  ///< the user wants the settings for the section

    // The results. The three spectra stand against the offset from the centre wavelength in nm.
    FmSampledData filtered;  ///< what becomes of a unit impulse, against the time in ps
    FmSampledData imported;  ///< the element as it is given
    FmSampledData sampled;   ///< the filter at the frequencies at which it was designed
    FmSampledData response;  ///< the filter at those and between them
};
