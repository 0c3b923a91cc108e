#pragma once

#include "structure/instruments/ktinstrument.h"

/// A box into which a current flows that may change with time. Currents are in mA, times in fs.
class ktElectricalSource : public ktInstrument {
    KT_DECLARE_CLASS(ktElectricalSource)
public:
    enum Signal : int { kConstant = 1, kModulatedRamp, kGenericFunction };

    ktElectricalSource() : ktInstrument(Footprint::kRectangle, Height::kRange) {}

    const char* GetTypeName() const override { return "electrical source"; }
    /// From ktIdentity, and not saved. A copy has the same, until it is pasted.
    int GetId() const { return id_; }

    bool IsExpressionFree() const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    void OnPaste(ktDevice& document) override;
    bool AcceptsVersion(int major, int minor) const override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    int signalSpec = kModulatedRamp;
    ktParameter<double> startBias = 1.0, endBias = 1.0;
    ktParameter<double> modulationAmplitude, modulationPeriod = 1000.0;
    ktParameter<double> durationPeriod = 100000.0;
    KTString genericFunction = "sin(t)";

protected:
    void OnPublish() override;

private:
    int id_ = ktIdentity::Next();
};
