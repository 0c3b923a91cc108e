/*
 * Holds the settings of a spectral analysis and turns its stored spectrum into lists for scripts.
 * The range is kept as two wavelengths in um whatever the domain, and Convert translates on the
 * way in and out, so switching the domain leaves the stored ends alone. GetWavelength places the
 * sample points for both the grid and the intensity, so the spectrum has to belong to the current
 * range and numPoints. Publishing offers the commands and settings first, and the result lists
 * only once results is set.
 */
#include "structure/fdtd/ktpadetransform.h"

#include <numbers>

#include "common/commands/callchecks.h"
#include "common/numbers/constants.h"
#include "common/numbers/ktnumeric.h"
#include "editor/document/ktdevice.h"

KT_IMPLEMENT_CLASS(KtPadeTransform, ktAppObject)

namespace {

constexpr double kMetresPerMicron = 1e-6;
constexpr double kHertzPerTerahertz = 1e12;

}  // namespace

KtPadeTransform::KtPadeTransform() {
    Declare("numlambdafreq", &numPoints,
            "number of wavelengths or frequencies; depending on lambdaorfreq this is either wavelength or frequency");
    Declare("numres", &numResonances, "number of resonances to be found");
    Declare("sensorid", &sensorIndex, "index of the sensor from which the data is analysed");
    Declare("fieldcpt", &fieldComponent,
            "field component, spectrum of which is to be analysed; Ex - 1, Ey - 2, Ez - 3, Hx - 4, Hy - 5, Hz - 6");
    Declare("lambdaorfreq", &domain,
            "1 - wavelength domain, 2 - absolute frequency domain, 3 - normalised frequency domain");
    Declare("timeundersmple", &timeUndersample, "time undersample of the Pade Transform");
    Declare("startstep", &startStep, "start time step of the transformed sigal");
    Declare("stepnum", &numSteps, "number of time steps of the transformed sigal");
}

void KtPadeTransform::OnPublish() {
    // Goes straight to ktAppObject because ktParameterSet::OnPublish would publish the declared
    // values as well, and the PublishValues call below already does that.
    ktAppObject::OnPublish();
    // The unnamed parameters only give the command its signature, in the order of the help text;
    // whatever is passed, the call is refused.
    const auto run = [](int, int, double, double, int, int, int, int, int, int, int) {
        ktRefuseCall("there is no FDTD calculation to analyse");
    };
    PublishCommand("run", run,
                   "( sensorindex, fieldcomponent, minwavelength, maxwavelenght, wavelengthnumber, spectrumdomain, "
                   "padetimeundersmple, startstep, stepsnum, resonancenubmer, algorithm): calculates sensor resonance "
                   "spectrum of the field versus wavelenght/frequency from the last FDTD calculation");
    PublishCommand("getminlambdafreq", &KtPadeTransform::GetMinLambdaFreq,
                   "(): returns the minimal value of wavelengths or frequencies; depending on lmbdaorfreq this is "
                   "either wavelength or frequency");
    PublishCommand("getmaxlambdafreq", &KtPadeTransform::GetMaxLambdaFreq,
                   "(): returns the maximal value of wavelengths or frequencies; depending on lambdaorfreq this is "
                   "either wavelength or frequency");
    PublishCommand("setminlambdafreq", &KtPadeTransform::SetMinLambdaFreq,
                   "(): sets the minimal value of wavelengths or frequencies; depending on lambdaorfreq this is "
                   "either wavelength or frequency");
    PublishCommand("setmaxlambdafreq", &KtPadeTransform::SetMaxLambdaFreq,
                   "(): sets the maximal value of wavelengths or frequencies; depending on lambdaorfreq this is "
                   "either wavelength or frequency");
    PublishValues();
    if (results) PublishResults();
}

// Must run only while results is set, as OnPublish ensures, because it is dereferenced below
// without a test.
void KtPadeTransform::PublishResults() {
    // The derived lists are computed only on request, and kept in members so that they outlive
    // this call. The grid is empty for an unknown domain, a missing Bloch frequency or no points,
    // and is then not published.
    if (IsAskedFor("lambdafreq")) {
        grid_ = GetLambdaFreqArray();
        if (!grid_.empty()) PublishList("lambdafreq", grid_, "domain of the transfromed data");
    }
    if (IsAskedFor("phase")) PublishList("phase", phase_ = GetPhaseArray(), "phase of the transfromed data");
    if (IsAskedFor("intensity"))
        PublishList("intensity", intensity_ = GetIntensityArray(), "intensity of the transfromed data");
    PublishList("reslambdafreq", results->lambdaFreq, "resonant wavelength or frequency");
    PublishList("resamplitude", results->amplitude, "resonant amplitude");
    PublishList("reslinewidth", results->linewidth, "resonant linewidth");
    PublishList("resq", results->q, "resonant Q-Factor");
}

void KtPadeTransform::CopyFrom(const ktAppObject& object, ktCopyMap& map) {
    // Bypasses ktParameterSet::CopyFrom, which would also copy declared values that must stay
    // here, such as domain and numResonances. The cast below needs the source to be a
    // KtPadeTransform.
    ktAppObject::CopyFrom(object, map);
    const auto& source = static_cast<const KtPadeTransform&>(object);
    sensorIndex = source.sensorIndex;
    fieldComponent = source.fieldComponent;
    minWavelength_ = source.minWavelength_;
    maxWavelength_ = source.maxWavelength_;
    numPoints = source.numPoints;
    timeUndersample = source.timeUndersample;
    spectrum = source.spectrum;
}

// The range

/// From a wavelength to the unit of the domain, and back; 0 when that fails.
double KtPadeTransform::Convert(double value) const {
    // An unknown domain code also leaves here, with the value unconverted.
    if (!IsFrequencyDomain()) return value;
    const double bloch = GetDevice() ? GetDevice()->GetBlochFrequency() : 0;
    if (domain == kNormalisedFrequency && DoubleIsZero(bloch)) {
        error.set("Cannot scale sensor data against normalised frequency because no Bloch frequency is defined.");
        return 0;
    }
    // The formula is its own inverse, which is why one method serves both getters and setters: 1.5
    // um gives about 199.86 THz, and 199.86 put in again gives 1.5.
    return physics::kLightSpeed / (value * kMetresPerMicron) / (domain == kFrequency ? kHertzPerTerahertz : bloch);
}

double KtPadeTransform::GetMinLambdaFreq() const {
    // Frequency falls as wavelength grows, so the lowest frequency comes from the longest
    // wavelength; the other three accessors swap the ends in the same way.
    return Convert(IsFrequencyDomain() ? maxWavelength_ : minWavelength_);
}

double KtPadeTransform::GetMaxLambdaFreq() const {
    return Convert(IsFrequencyDomain() ? minWavelength_ : maxWavelength_);
}

void KtPadeTransform::SetMinLambdaFreq(double value) {
    SetEnd(IsFrequencyDomain() ? maxWavelength_ : minWavelength_, value);
}

void KtPadeTransform::SetMaxLambdaFreq(double value) {
    SetEnd(IsFrequencyDomain() ? minWavelength_ : maxWavelength_, value);
}

void KtPadeTransform::SetEnd(double& wavelength, double value) {
    if (domain != kWavelength && !IsFrequencyDomain()) return;
    // Written as a negation so that NaN is refused too.
    if (!(value > 0)) return error.set("A wavelength or frequency must be greater than 0.");
    const double converted = Convert(value);
    // Zero is Convert's sign of failure. Leaving before the ktChange is made keeps the stored end
    // as it was.
    if (converted == 0) return;
    const ktChange change(*this);
    wavelength = converted;
}

// The arrays

double KtPadeTransform::GetWavelength(std::size_t i) const {
    // Dividing by the number of points, not by one less, leaves the upper end out: a range of 1 to
    // 2 with 4 points gives 1, 1.25, 1.5 and 1.75. The lower bound of 1 prevents a division by
    // zero.
    return minWavelength_ + static_cast<double>(i) * (maxWavelength_ - minWavelength_) / std::max(numPoints, 1);
}

std::vector<float> KtPadeTransform::GetLambdaFreqArray() const {
    // Converting one end first detects a missing Bloch frequency once, before the loop would meet
    // it at each point.
    if ((domain != kWavelength && !IsFrequencyDomain()) || Convert(minWavelength_) == 0) return {};
    std::vector<float> grid(std::max(numPoints, 0));
    // The steps are even in wavelength, so in a frequency domain the list starts at the shortest
    // wavelength's frequency and is unevenly spaced.
    for (std::size_t i = 0; i < grid.size(); ++i) grid[i] = static_cast<float>(Convert(GetWavelength(i)));
    return grid;
}

std::vector<float> KtPadeTransform::GetIntensityArray() const {
    std::vector<float> intensity(spectrum.size());
    for (std::size_t i = 0; i < spectrum.size(); ++i) {
        // The spectrum is a density per Hz; here it becomes one per um or per THz.
        const double metres = GetWavelength(i) * kMetresPerMicron;
        // For wavelengths the factor is the size of the derivative of c / wavelength: at 1.5 um,
        // one um spans about 1.33e14 Hz. Both frequency domains use the THz factor.
        const double hertzPerUnit =
            domain == kWavelength ? physics::kLightSpeed / (metres * metres) * kMetresPerMicron : kHertzPerTerahertz;
        // std::norm is the squared magnitude, so the factor enters the intensity squared.
        intensity[i] = static_cast<float>(std::norm(spectrum[i] * hertzPerUnit));
    }
    return intensity;
}

std::vector<float> KtPadeTransform::GetPhaseArray() const {
    std::vector<float> phase;
    // std::arg gives the principal angle, so the phase stays within -180 to 180 degrees and is not
    // unwrapped; a sample of i gives 90.
    for (const auto& sample : spectrum) phase.push_back(static_cast<float>(std::arg(sample) * 180 / std::numbers::pi));
    return phase;
}
