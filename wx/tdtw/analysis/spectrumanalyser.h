#pragma once

#include <span>

#include "common/containers/arrays.h"
#include "common/objects/ktobject.h"
#include "common/text/ktstring.h"
#include "wx/tdtw/peaktrack/peaktracker.h"

class TDRunData;

enum SpectrumType : int {
    kOpticalSpectrum = 0,
    kGroupDelay = 1,        ///< ps; needs a reference monitor
    kDispersion = 2,        ///< ps/nm; needs a reference monitor
    kRinElectricPower = 3,  ///< the square of the next
    kRinAM = 4,             ///< the spectrum of the optical power
    kRinFM = 5,             ///< the spectrum of the momentary frequency
};

enum MagnitudeType : int { kIntensity = 0, kDecibels = 1, kPhase = 2 };
enum XAxisType : int { kWavelengthOffset = 0, kFrequencyOffset = 1 };

/// Turns the field that a run recorded at a monitor into one spectrum, or into a series of them along the run.
class TDSpectrumAnalyser : public KTObject {
public:
    explicit TDSpectrumAnalyser(const TDRunData& run) : run_(run) {}

    /// Discards the spectra; the next build takes the whole run.
    void Reset();
    /// Takes the whole run.
    void InitTimeWindow();
    void ClampTimeWindow();
    /// Even, and no more than the run has.
    int GetDFTSize(bool timeResolved) const;

    /// From `tstart` on. Failures of both are in `error`, and leave no spectrum.
    void BuildSpectrum() { Build(false); }
    /// From `tstart` to `tend`, in windows that overlap by half.
    void BuildSpectraVsT() { Build(true); }

    /// Works on the last spectra.
    ktPeakTracker& GetPeakTracker() { return peakTracker_; }

    void SetParam(KTCommandElt& element, const char* value, const char* path) override;

    // What to build. Times are in ns.

    int spectrumtype = kOpticalSpectrum;
    int magnitudetype = kDecibels;
    double magnitudedbrange = 180;
    int monitorchoice = 0;  ///< among the run's monitors, from 0
    int modeindex = 1;      ///< from 1
    /// From 1: a monitor, or for the noise spectra a drive signal; 0 for none.
    int referencechoice = 0;
    int referencemode = 1;
    double tstart = -1;
    double tend = -1;
    int fftsize1D = 0;    ///< 0 for all samples from `tstart` on
    int fftsize2D = 256;  ///< 0 for all from `tstart` to `tend`
    int filterwidth = 1;  ///< half the width of the smoothing, in points
    int xaxistype = kWavelengthOffset;
    KTString xaxismax;  ///< for the noise spectra also the highest frequency to compute, MHz

    // Kept for the plot.

    double tref = -1;
    double tmax = 0;
    int tRangeAlign = 0;
    KTString xaxismin;

    // Results, indexed from 1.

    Array2d<float> data;   ///< [window][point]
    Array1d<float> xdata;  ///< [point]: nm or MHz
    Array1d<float> tdata;  ///< [window]: its centre, ns
    double smsr = 0;       ///< dB, of the last single optical spectrum

protected:
    void OnPublish() override;

private:
    void Build(bool timeResolved);
    void DiscardSpectra();

    const TDRunData& run_;
    ktPeakTracker peakTracker_;
    bool timewindowset_ = false;
    int datadim1_ = 0;
    int datadim2_ = 0;
};

/// The ratio in dB of the two highest peaks; 0 when there are not two.
double SpectrumSMSR(std::span<const float> xdata, std::span<const float> row, bool inDecibels);
