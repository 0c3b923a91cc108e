#pragma once

#include "circuit/passives/vqsection.h"

/// Two guides side by side: cos(kappa L) of the field goes straight on, and -i sin(kappa L) across.
class VqDireCoupler : public VqSection, public VqEffectiveValues {
    KT_DECLARE_CLASS(VqDireCoupler)
public:
    static constexpr double kDefaultKappa = 0.5;

    VqDireCoupler() : VqSection(2, 2) {}

    const char* GetTypeName() const override { return "directional coupler"; }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override { return 4; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> length = 10.0;                                               ///< um
    ktParameter<double> coeffkappate = kDefaultKappa, coeffkappatm = kDefaultKappa;  ///< 1/um

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "DirCoupler"; }
};
