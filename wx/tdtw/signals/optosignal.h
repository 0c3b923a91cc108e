#pragma once

#include <complex>
#include <limits>

#include "wx/tdtw/signals/tdsignal.h"

/// What an optical source sends: a power and a wavelength offset in time, and the field that follows from the two.
class OptoSignal : public RunMember {
    KT_DECLARE_CLASS(OptoSignal)

public:
    OptoSignal() = default;
    OptoSignal(const OptoSignal& other) : RunMember() { CopyFrom(other); }
    OptoSignal& operator=(const OptoSignal&) = delete;

    /// Also the owner of its two signals.
    void SetOwner(KTObject& owner, const KTString& name) override;
    /// One impulse at the centre wavelength, which holds all frequencies.
    void SetDefaults();
    void ClearElements();
    /// The owner stays.
    OptoSignal& CopyFrom(const OptoSignal& other);
    std::unique_ptr<KTObject> Clone() const override;
    bool EqualsTo(const KTObject& other) const override;
    bool Read(TextBlock& block);
    void Write(TextBlock& block) const;

    void prepare(RunRandom& runRandom, double endOfRun = std::numeric_limits<double>::infinity());
    KTString GetCarriedLines() override;
    void GoOnFrom(KTString& carriedLines) override;
    /// In the root of W, at t in ns. Times grow from 0, as for a TDsignal.
    std::complex<double> GetFieldAmplitude(double t);
    /// Those of the last evaluation, in W and nm.
    double GetLastPower() const { return power_; }
    double GetLastWavelengthOffset() const { return offset_; }

    TDsignal powerSignal{kPowerSource};        ///< mW
    TDsignal lambdaSignal{kWavelengthSource};  ///< nm away from lambda0
    double lambda0 = 0;                        ///< um; 0 switches the source off
    int modeIndex = 0;                         ///< the mode of its port that it feeds, from 1; set by the launcher

protected:
    std::vector<double*> GetCarriedValues() override { return {&phase_}; }
    void OnPublish() override;

private:
    double power_ = 0;
    double offset_ = 0;
    double phase_ = 0;
    double time_ = 0;
};
