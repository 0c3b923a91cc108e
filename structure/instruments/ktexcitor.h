#pragma once

#include "structure/instruments/ktinstrument.h"

/// An instrument that launches light: its wavelength, power and phase, and how they go with time.
class ktExcitor : public ktInstrument {
    KT_DECLARE_CLASS(ktExcitor)
public:
    enum Envelope : int {
        kContinuous = 1,
        kSinusoidalRise,
        kSinusoidalPulse,
        kRectangularRise,
        kRectangularPulse,
        kUserEnvelope
    };
    enum WidthSpec : int { kTimeSteps = 1, kFemtoseconds, kTerahertz, kMicrons };
    enum Chirp : int { kNoChirp = 1, kLinearChirp, kUserPhase };

    /// From ktIdentity, and not saved. A copy has the same, until it is pasted.
    int GetId() const { return id_; }

    bool IsExpressionFree() const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    void OnPaste(ktDevice& document) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override { return ReadExcitor(in, {}); }

    ktParameter<double> wavelength = 1.55;  ///< um
    int timeEnvShape = kSinusoidalPulse;
    int timeEnvWidthSpec = kFemtoseconds;
    ktParameter<double> timeEnvWidth = kDefaultWidth;  ///< in the unit of timeEnvWidthSpec, like the delay
    ktParameter<double> timeEnvDelay;
    KTString timeEnvExpr = "";  ///< of t in fs
    int chirpSwitch = kNoChirp;
    ktParameter<double> power = 1.0;    ///< W
    ktParameter<double> phase;          ///< degrees
    ktParameter<double> endWavelength;  ///< um; of a linear chirp
    KTString phaseExpr = "";            ///< of t in fs

protected:
    /// The excitor's own lines in a record. The first records had none.
    enum class WaveForm { kAbsent, kOldest, kSecond, kCurrent };
    struct Form {
        RecordForm instrument = RecordForm::kCurrent;
        WaveForm wave = WaveForm::kCurrent;
    };

    using ktInstrument::ktInstrument;

    ktParameter<double>* GetWavelength() override { return &wavelength; }

    bool ReadExcitor(TextBlock& in, Form form);
    /// How all old records give the width of the envelope.
    void SetWidthInTimeSteps(int steps);
    void OnPublish() override;

private:
    static constexpr double kDefaultWidth = 20;

    bool ReadWave(TextBlock& in, WaveForm form);
    bool ReadCurrentWave(TextBlock& in);
    bool ReadSecondWave(TextBlock& in);
    bool ReadOldestWave(TextBlock& in);
    void CheckWidthSpec(const TextBlock& in);

    int id_ = ktIdentity::Next();
};
