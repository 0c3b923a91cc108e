#pragma once

#include "circuit/passives/vqsection.h"

/// A guide that forks: one port on the left, two on the right.
class VqYJunction : public VqSection, public VqEffectiveValues {
    KT_DECLARE_CLASS(VqYJunction)
public:
    VqYJunction() : VqSection(1, 2) {}

    const char* GetTypeName() const override { return "y-junction"; }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override { return 3; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> couplingcoeff11 = 0.5;  ///< the share of the power that goes to the upper right port
    ktParameter<double> length = 10.0;          ///< um

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "YJunction"; }
};
