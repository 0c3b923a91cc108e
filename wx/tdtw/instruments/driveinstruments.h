#pragma once

// The instruments that drives, contacts and optical sources carry with them.

#include "common/parameters/ktparameter.h"
#include "wx/tdtw/instruments/instrument.h"

/// The voltage [V] or the current [mA] of a drive.
class DrvNodeInstrument : public Instrument {
    KT_DECLARE_CLASS(DrvNodeInstrument)

public:
    enum Quantity : int { kVoltage = 0, kCurrent = 1 };

    explicit DrvNodeInstrument(Quantity quantity = kCurrent) : VorI(quantity) {}
    const char* GetQuantityName() const override;

    int VorI;
    int contactNumber = -1;  ///< in the engine, from 1; set by the launcher

protected:
    std::span<const RunSetting> GetSettings() const override;
    KTString DefaultValueName(const char* owner) const override;
    KTString WriteSettings() const override;
    void ReadSettings(const char* text, int version) override;
    bool Start(const CLDevice& device, const TDRunData& run) override;
    double Measure(const CLDevice& device, const TDRunData& run) override;
};

/// The voltage [V] or a current [mA] at one place along a contact.
class ContactInstrument : public Instrument {
    KT_DECLARE_CLASS(ContactInstrument)

public:
    enum Quantity : int { kVoltage = 0, kLongitudinalCurrent = 1, kJunctionCurrent = 2 };

    explicit ContactInstrument(Quantity quantity = kVoltage) : what(quantity) {}
    const char* GetQuantityName() const override;

    int what;
    ktParameter<double> zFrac = 0.5;  ///< of the contact's length; beyond 0 or 1 the nearest end
    int contactNumber = -1;           ///< in the engine, from 1; set by the launcher

protected:
    std::span<const RunSetting> GetSettings() const override;
    KTString DefaultValueName(const char* owner) const override;
    KTString WriteSettings() const override;
    void ReadSettings(const char* text, int version) override;
    bool Start(const CLDevice& device, const TDRunData& run) override;
    double Measure(const CLDevice& device, const TDRunData& run) override;

private:
    int cell_ = 0;
};

/// The value of the first drive signal.
class ElecSignalInstrument : public Instrument {
    KT_DECLARE_CLASS(ElecSignalInstrument)

protected:
    KTString DefaultValueName(const char*) const override { return ""; }
    KTString WriteSettings() const override;
    void ReadSettings(const char*, int) override {}
    bool Start(const CLDevice&, const TDRunData&) override { return true; }
    double Measure(const CLDevice& device, const TDRunData& run) override;
};

/// The power [mW] or the wavelength offset [nm] of an optical source.
class OptoSignalInstrument : public Instrument {
    KT_DECLARE_CLASS(OptoSignalInstrument)

public:
    enum Quantity : int { kPower = 1, kWavelength = 2 };

    explicit OptoSignalInstrument(Quantity quantity = kPower) : PorLam(quantity) {}
    const char* GetQuantityName() const override;

    int PorLam;
    int sourceNumber = -1;  ///< among the run's optical signals, from 1; set by the launcher

protected:
    std::span<const RunSetting> GetSettings() const override;
    KTString DefaultValueName(const char* owner) const override;
    KTString WriteSettings() const override;
    void ReadSettings(const char* text, int version) override;
    bool Start(const CLDevice& device, const TDRunData& run) override;
    double Measure(const CLDevice& device, const TDRunData& run) override;
};
