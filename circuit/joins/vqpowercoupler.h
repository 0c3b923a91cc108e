#pragma once

#include "circuit/joins/vqjoin.h"

/// Couples two ports on the left to two on the right.
class VqPowerCoupler : public VqJoinMma {
    KT_DECLARE_CLASS(VqPowerCoupler)
public:
    /// For one polarisation; all are shares of the power.
    struct Coefficients {
        ktParameter<double> coupcoeffl1r2 = 0.5;  ///< from the upper left port to the lower right one
        ktParameter<double> insloss, reflcoeff;
    };

    VqPowerCoupler() : VqJoinMma(2, 2) {}

    const char* GetTypeName() const override { return "power coupler"; }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    bool islossy = false, isreflecting = false;
    Coefficients te, tm;

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "PowerCoupler"; }
    std::vector<const ktParameter<double>*> GetPowerFractions() const override;
};
