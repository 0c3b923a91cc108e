#include "wx/tdtw/analysis/spectrumanalyser.h"

#include <algorithm>
#include <cmath>

#include "common/commands/valuelimits.h"
#include "common/errors/kterror.h"
#include "ktnr/fitting/peaks.h"
#include "ktnr/special/nearestmath.h"
#include "wx/tdtw/analysis/spectra.h"
#include "wx/tdtw/calculator/tdrundata.h"

namespace {

/// As many as one window can hold that begins at `tstart`, and in a series ends by `tend`.
int CountSamples(const TDSpectrumAnalyser& analyser, const TDRunData& run, bool timeResolved) {
    const double start = std::max(analyser.tstart, 0.0) / run.dt;
    if (!timeResolved) return run.doneStep - std::max(static_cast<int>(start), 1);
    const double end = std::min(analyser.tend, analyser.tmax);
    const int last = end > 0 ? static_cast<int>(1 + end / run.dt) : run.doneStep;
    return last - static_cast<int>(1 + start) - 1;
}

}  // namespace

double SpectrumSMSR(std::span<const float> xdata, std::span<const float> row, bool inDecibels) {
    constexpr int kPeaks = 3, kWindow = 3;
    float positionSlots[kPeaks], heightSlots[kPeaks];
    float *positions = positionSlots, *heights = heightSlots;
    const int count = static_cast<int>(row.size());
    if (getLargestPeaks(xdata.data(), row.data(), count, positions, heights, kPeaks, kWindow, true) < 2) return 0;

    const double highest = heights[kPeaks - 1], second = heights[kPeaks - 2];
    if (inDecibels) return highest - second;
    return second > 0 ? 10 * NearestLog10(highest / second) : 0;
}

void TDSpectrumAnalyser::Reset() {
    DiscardSpectra();
    timewindowset_ = false;
}

void TDSpectrumAnalyser::DiscardSpectra() {
    peakTracker_.ForgetData();
    data.unalloc();
    xdata.unalloc();
    tdata.unalloc();
    datadim1_ = datadim2_ = 0;
}

void TDSpectrumAnalyser::InitTimeWindow() {
    tstart = 0;
    tend = tmax = run_.doneStep > 1 ? run_.tt[run_.doneStep] : 0;
    if (run_.doneStep > 1) tref = tmax;
    smsr = 0;
    timewindowset_ = true;
}

void TDSpectrumAnalyser::ClampTimeWindow() {
    // A paused run may have gone on since the window was set.
    if (run_.doneStep > 1) tmax = run_.tt[run_.doneStep];
    tend = std::min(tend, tmax);
    if (tstart < 0 || tstart > tend) tstart = 0;
}

int TDSpectrumAnalyser::GetDFTSize(bool timeResolved) const {
    const int available = run_.doneStep - 1, chosen = timeResolved ? fftsize2D : fftsize1D;
    const int size = chosen > 0 ? std::min(chosen, available) : CountSamples(*this, run_, timeResolved);
    return std::max(size, 2) & ~1;
}

void TDSpectrumAnalyser::Build(bool timeResolved) {
    if (!timewindowset_) InitTimeWindow();
    ClampTimeWindow();
    if (error) return;

    DiscardSpectra();
    const bool isSingleOptical = !timeResolved && spectrumtype == kOpticalSpectrum;
    if (isSingleOptical) smsr = 0;
    if (spectrumtype < kRinElectricPower)
        BuildOpticalSpectra(run_, *this, !timeResolved);
    else
        BuildNoiseSpectra(run_, *this, !timeResolved);
    if (error) return DiscardSpectra();

    if (data.alloced()) peakTracker_.SetData(tdata, xdata, data);
    datadim1_ = data.rows();
    datadim2_ = data.cols();
    if (isSingleOptical) smsr = SpectrumSMSR(xdata, data[1], magnitudetype != kIntensity);
}

void TDSpectrumAnalyser::SetParam(KTCommandElt& element, const char* value, const char* path) {
    // Else the first build after a run would overwrite what is assigned here.
    const KTString& name = element.getName();
    if (!timewindowset_ && (name == "tstart" || name == "tend" || name == "tref")) InitTimeWindow();
    KTObject::SetParam(element, value, path);
}

void TDSpectrumAnalyser::OnPublish() {
    KTObject::OnPublish();
    PublishVar("tstart", tstart, "[ns] start of time-dom range; beyond tend it becomes 0");
    PublishVar("tend", tend, "[ns] end of time-dom range; for buildspectravst only");
    PublishVar("tref", tref, "[ns] time-dom ref time; no spectrum uses it");
    ktPublishInRange(*this, "tRangeAlign", tRangeAlign, {0, 2},
                     "in the window only: 0=at start 1=at end 2=from tstart");
    ktPublishInRange(*this, "monitorchoice", monitorchoice, ktNotNegative, "index of monitor, from 0");
    ktPublishInRange(*this, "referencechoice", referencechoice, ktNotNegative,
                     "index of reference monitor, or for RIN of the drive, from 1; 0=none");
    ktPublishInRange(*this, "magnitudetype", magnitudetype, {kIntensity, kPhase}, "0=intensity,1=dB,2=phase");
    PublishVar("magnitudedbrange", magnitudedbrange, "magnitude axis dB range");
    ktPublishInRange(*this, "fftsize1D", fftsize1D, ktNotNegative, "size of FFT for 1D spectra, 0=all samples");
    ktPublishInRange(*this, "fftsize2D", fftsize2D, ktNotNegative, "size of FFT for 2D spectra, 0=all samples");
    ktPublishInRange(*this, "spectrumtype", spectrumtype, {0, 5},
                     "0=Optical,1=group delay,2=dispersion,3=RIN-elec power,4=RIN-AM,5=RIN-FM");
    PublishVar("filterwidth", filterwidth, "width of spectrum filter in data points");
    ktPublishInRange(*this, "xaxistype", xaxistype, {0, 1}, "0=wavelength[nm],1=frequency[MHz]");
    PublishVar("xaxismin", xaxismin, "xAxis min val (blank for auto)");
    PublishVar("xaxismax", xaxismax, "xAxis max val (blank for auto)");
    PublishVar("smsr", smsr, "[dB] SMSR of the last spectrum", kReadOnly);
    PublishObj("data", PublishContainerArray2d(data), "spectrum data 2d array [iT][iF]", kReadOnly);
    PublishObj("xdata", PublishContainerArray1d(xdata), "x-axis data array [iF]", kReadOnly);
    PublishVar("datadim1", datadim1_, "first dimension of data array", kReadOnly);
    PublishVar("datadim2", datadim2_, "second dimension of data array", kReadOnly);
    ktPublishInRange(*this, "modeindex", modeindex, {1}, "mode of the monitor, from 1, TE before TM");
    ktPublishInRange(*this, "referencemode", referencemode, {1}, "mode of the reference monitor, from 1");
    PublishFunction("buildspectravst", &TDSpectrumAnalyser::BuildSpectraVsT, "build time resolved spectra");
    PublishFunction("buildspectrum", &TDSpectrumAnalyser::BuildSpectrum, "build one spectrum, from tstart on");
}
