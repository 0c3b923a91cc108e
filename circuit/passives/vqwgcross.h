#pragma once

#include "circuit/sections/vqwgsection.h"

/// Two guides that cross. Of a waveguide section it uses the cross-section and the modes only.
class VqWGCross : public VqWGSection {
    KT_DECLARE_CLASS(VqWGCross)
public:
    VqWGCross() : VqWGSection(2, 2) {}

    const char* GetTypeName() const override { return "waveguide cross"; }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override { return 1; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> armlength = 10.0;  ///< um; light passes two arms
    // Shares of the power: reflected at each port, and passed from the upper left port to the lower right one
    ktParameter<double> reflCoeffTE, coupcoeffl1r2TE = 1.0;
    ktParameter<double> reflCoeffTM, coupcoeffl1r2TM = 1.0;

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "WGCross"; }
};
