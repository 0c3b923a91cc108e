#pragma once

#include "circuit/passives/vqsection.h"

/// A Mach-Zehnder interferometer with one port on each side.
class VqMZI : public VqSection, public VqEffectiveValues {
    KT_DECLARE_CLASS(VqMZI)
public:
    VqMZI() = default;

    const char* GetTypeName() const override { return "Mach-Zehnder interferometer"; }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override { return 3; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> arm1length = 10.0;  ///< of the upper arm, um
    ktParameter<double> deltalength = 1.0;  ///< by which the lower one is longer

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "MZI"; }
};
