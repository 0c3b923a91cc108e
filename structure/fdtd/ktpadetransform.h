#pragma once

#include <complex>
#include <optional>
#include <vector>

#include "structure/fdtd/ktparameterset.h"

/// Describes a Pade analysis of the field that one sensor has recorded, and presents its results. The transform itself
/// belongs to an FDTD engine, which this program does not have.
class KtPadeTransform : public ktParameterSet {
    KT_DECLARE_CLASS(KtPadeTransform)
public:
    enum Domain : int { kWavelength = 1, kFrequency = 2, kNormalisedFrequency = 3 };

    struct Resonances {
        std::vector<float> lambdaFreq, amplitude, linewidth, q;
    };

    KtPadeTransform();

    const char* GetTypeName() const override { return "pade transfrom"; }

    /// The ends of the range: in um, in THz or in Bloch frequencies, as `domain` says. A value that is not positive is
    /// refused in `error`, and so is the third domain without a Bloch frequency; the getters then answer 0.
    double GetMinLambdaFreq() const;
    double GetMaxLambdaFreq() const;
    void SetMinLambdaFreq(double value);
    void SetMaxLambdaFreq(double value);

    /// Evenly spaced in wavelength, without the longest. Empty where there is no such grid.
    std::vector<float> GetLambdaFreqArray() const;
    /// Of each sample of the spectrum; the phase in degrees.
    std::vector<float> GetIntensityArray() const;
    std::vector<float> GetPhaseArray() const;

    /// Takes the signal, the range, the grid and the spectrum; the rest stays.
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;

    int sensorIndex = 0;
    int fieldComponent = 0;
    int numPoints = 1;
    int domain = kWavelength;
    int timeUndersample = 4;
    int startStep = 0;
    int numSteps = 0;
    int numResonances = 1;
    std::vector<std::complex<double>> spectrum;  ///< a sample for each point of the grid
    std::optional<Resonances> results;

protected:
    void OnPublish() override;

private:
    bool IsFrequencyDomain() const { return domain == kFrequency || domain == kNormalisedFrequency; }
    double Convert(double value) const;
    void SetEnd(double& wavelength, double value);
    double GetWavelength(std::size_t i) const;
    void PublishResults();

    double minWavelength_ = 1, maxWavelength_ = 1;  ///< um
    std::vector<float> grid_, phase_, intensity_;   ///< as they were published last
};
