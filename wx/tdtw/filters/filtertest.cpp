#include "wx/tdtw/filters/filtertest.h"

#include <algorithm>

#include "common/errors/kterror.h"
#include "common/numbers/constants.h"
#include "ktnr/matrices/ktml.h"
#include "wx/tdtw/signals/detuning.h"

namespace {

using Complex = std::complex<double>;

constexpr double kNanometresPerMicron = 1e3;
constexpr double kPicosecondsPerSecond = 1e12;
constexpr double kNanosecondsPerSecond = 1e9;

/// Over twice the length of the filter. Tap m answers after m steps.
FmSampledData FilterImpulse(const std::vector<Complex>& taps, double dt) {
    FmSampledData signal{{}, std::vector<Complex>(2 * taps.size())};
    std::ranges::copy(taps, signal.values.begin() + 1);
    for (std::size_t k = 0; k < signal.values.size(); ++k) signal.x.push_back(k * dt * kPicosecondsPerSecond);
    return signal;
}

/// At the frequencies of FilterFrequencies, which begin at -pi/dt: hence the alternating sign.
std::vector<Complex> ToSpectrum(std::vector<Complex> signal) {
    for (std::size_t k = 1; k < signal.size(); k += 2) signal[k] = -signal[k];
    ComplexFFT(signal, -1);
    return signal;
}

/// Every `stride`th point of a spectrum, by rising wavelength.
FmSampledData ByWavelength(const std::vector<Complex>& spectrum, int stride, double dt, double lambda0) {
    const int count = static_cast<int>(spectrum.size());
    const std::vector<double> frequencies = FilterFrequencies(count, dt);
    FmSampledData data;
    for (int j = count - stride; j >= 0; j -= stride) {
        data.x.push_back((WavelengthAt(frequencies[j], lambda0) - lambda0) * kNanometresPerMicron);
        data.values.push_back(spectrum[j]);
    }
    return data;
}

}  // namespace

std::vector<double> FmSampledData::Powers() const {
    std::vector<double> powers;
    for (const Complex& value : values) powers.push_back(std::norm(value));
    return powers;
}

std::vector<double> FmSampledData::Phases() const {
    std::vector<double> phases;
    for (const Complex& value : values) phases.push_back(std::arg(value) * 180 / physics::kPi);
    return phases;
}

FmFilterTest::FmFilterTest(int firLength, double tailWidth, int tailType, double dt, double lambda0,
                           const SmatSpectrum& spectrum)
    : firLength(firLength),
      tailWidth(tailWidth),
      tailType(tailType),
      extrapolate(spectrum.extrapolate),
      dt(dt),
      lambda0(lambda0),
      spectrum(&spectrum) {}

double FmFilterTest::GetLamRange() const {
    return lambda0 * lambda0 * 1e-3 / (dt * physics::kLightSpeed);
}

bool FmFilterTest::Calculate() {
    const int index = spectrum->GetSpectrumIndex(portIndex1, modeIndex1, portIndex2, modeIndex2);
    if (index == 0) {
        error.append("SMatrix spectrum not found for specified port and mode numbers.\n");
        return false;
    }
    const std::span<const Complex> amplitudes = spectrum->GetSpectrum(index);
    // With all elements at once, as a run makes them: what they amplify together has a part in each.
    SmatSpectrum given = *spectrum;
    given.extrapolate = extrapolate;
    FirFilterBank bank;
    if (!bank.Build(given, {firLength, tailWidth, tailType}, dt * kNanosecondsPerSecond, lambda0)) return false;
    const SmatSpectrum::Element element{portIndex1, modeIndex1, portIndex2, modeIndex2};
    const auto made = std::ranges::find(bank.filters, element, &FirFilterBank::Filter::element);
    const std::vector<Complex> taps = made == bank.filters.end() ? std::vector<Complex>(firLength) : made->taps;

    imported = {{}, {amplitudes.begin(), amplitudes.end()}};
    for (const double lambda : spectrum->GetLambdas()) imported.x.push_back((lambda - lambda0) * kNanometresPerMicron);
    filtered = FilterImpulse(taps, dt);
    const std::vector<Complex> transmission = ToSpectrum(filtered.values);
    response = ByWavelength(transmission, 1, dt, lambda0);
    sampled = ByWavelength(transmission, 2, dt, lambda0);
    return true;
}
