#pragma once

#include "circuit/joins/vqjoin.h"

/// Shares the power of one port on the left between two on the right.
class VqPowerSplitter : public VqJoinMma {
    KT_DECLARE_CLASS(VqPowerSplitter)
public:
    /// For one polarisation; all are shares of the power.
    struct Coefficients {
        ktParameter<double> couplingcoeffl1r1 = 0.5;  ///< to the upper right port
        ktParameter<double> insloss, reflcoeff;
        ktParameter<double> reflcoupcoeff = 1.0;
    };

    VqPowerSplitter() : VqJoinMma(1, 2) {}

    const char* GetTypeName() const override { return "power splitter"; }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    bool issymmetric = true, islossy = false, isreflecting = false;
    Coefficients te, tm;

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "PowerSplitter"; }
    std::vector<const ktParameter<double>*> GetPowerFractions() const override;
};
