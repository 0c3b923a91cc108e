#pragma once

// The instruments of a monitor. Response times are in ns.

#include <complex>

#include "common/parameters/ktparameter.h"
#include "wx/tdtw/calculator/portplace.h"
#include "wx/tdtw/instruments/instrument.h"

/// Watches the light at a port.
class PortInstrument : public Instrument {
public:
    PortPlace place;  ///< set by the launcher

protected:
    /// The share of its value that a filter with this response time keeps over one step. False, with a warning under
    /// that name, for a time too short.
    static bool FindRetention(double responseTime, const TDRunData& run, const char* name, double& retention);
};

/// Watches one mode at a port.
class ModeInstrument : public PortInstrument {
public:
    int modepol = 0;               ///< 0 TE-like, 1 TM-like
    ktParameter<int> modeIdx = 1;  ///< among the modes of that polarisation, from 1
    int modePosition = 0;          ///< among all modes of the port, from 1; set by the launcher

protected:
    /// Old lines name no mode: then it is the first TE-like one.
    void SetModeAsRead(int polarisation, const ktParameter<int>& index);
    /// Such as "TE-1".
    KTString ModeText() const;
    /// For Start. From then on GetField gives the present amplitude of the mode, in the root of W.
    bool WatchMode(const CLDevice& device, int dirn);
    std::complex<double> GetField() const { return *watched_; }

private:
    const std::complex<double>* watched_ = nullptr;
};

/// Power [mW]. With dlambda it is that within a band around this wavelength offset.
class FacetPInstrument : public ModeInstrument {
    KT_DECLARE_CLASS(FacetPInstrument)

public:
    void OnScanStep(const CLDevice& device, double t) override;

    int dirn = kLeavingField;
    ktParameter<double> responseTime = 0.001;
    ktParameter<double> dlambda;  ///< nm

protected:
    std::span<const RunSetting> GetSettings() const override;
    KTString DefaultValueName(const char* owner) const override;
    KTString WriteSettings() const override;
    void ReadSettings(const char* text, int version) override;
    std::vector<double*> GetCarriedValues() override;
    bool Start(const CLDevice& device, const TDRunData& run) override;
    double Measure(const CLDevice& device, const TDRunData& run) override;

private:
    bool selective_ = false;
    double retention_ = 0;
    std::complex<double> turn_;  ///< of the light at dlambda in one step
    std::complex<double> field_;
    double power_ = 0;  ///< W
};

/// The momentary wavelength, as an offset [nm] from the centre wavelength.
class FacetLInstrument : public ModeInstrument {
    KT_DECLARE_CLASS(FacetLInstrument)

public:
    void OnScanStep(const CLDevice& device, double t) override;

    int dirn = kLeavingField;
    ktParameter<double> responseTime = 0.001;

protected:
    std::span<const RunSetting> GetSettings() const override;
    KTString DefaultValueName(const char* owner) const override;
    KTString WriteSettings() const override;
    void ReadSettings(const char* text, int version) override;
    std::vector<double*> GetCarriedValues() override;
    bool Start(const CLDevice& device, const TDRunData& run) override;
    double Measure(const CLDevice& device, const TDRunData& run) override;

private:
    double retention_ = 0;
    std::complex<double> previousField_;
    double turn_ = 0;  ///< of the field in one step
    double kept_ = 0;  ///< the share of it that the next step keeps
};

/// Photons that leave the port, in per cent of all electrons and photons that drives and sources put in.
class QuantumEfficInstrument : public PortInstrument {
    KT_DECLARE_CLASS(QuantumEfficInstrument)

public:
    void OnScanStep(const CLDevice& device, double t) override;

    ktParameter<double> responseTime = 0.001;

protected:
    std::span<const RunSetting> GetSettings() const override;
    KTString DefaultValueName(const char* owner) const override;
    KTString WriteSettings() const override;
    void ReadSettings(const char* text, int version) override;
    std::vector<double*> GetCarriedValues() override;
    bool Start(const CLDevice& device, const TDRunData& run) override;
    double Measure(const CLDevice& device, const TDRunData& run) override;

private:
    struct Rates {
        double out = 0, in = 0;  ///< 1/s
    };
    Rates FindRates(const CLDevice& device) const;

    std::span<const std::complex<double>> modes_;
    const TDRunData* run_ = nullptr;
    double retention_ = 0;
    double photonEnergy_ = 0;  ///< J
    Rates rates_;
};

/// The side-mode suppression ratio [dB] in the last fftSize steps. Its monitor must measure the spectrum.
class SMSRInstrument : public ModeInstrument {
    KT_DECLARE_CLASS(SMSRInstrument)

public:
    ktParameter<int> fftSize = 2048;
    ktParameter<int> filterWidth = 11;
    ktParameter<int> skipStep = 10;  ///< only every so many readings are new
    int monitorPosition = 0;         ///< in the run's list of monitors, from 1; set by the launcher

protected:
    std::span<const RunSetting> GetSettings() const override;
    KTString DefaultValueName(const char* owner) const override;
    KTString WriteSettings() const override;
    void ReadSettings(const char* text, int version) override;
    std::vector<double*> GetCarriedValues() override;
    bool Start(const CLDevice& device, const TDRunData& run) override;
    double Measure(const CLDevice& device, const TDRunData& run) override;

private:
    int fftSize_ = 0;
    int filterWidth_ = 0;
    int skipStep_ = 0;
    int readingsSinceSpectrum_ = 0;
    double ratio_ = 0;
};
