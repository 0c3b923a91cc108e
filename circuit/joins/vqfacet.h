#pragma once

#include "circuit/joins/vqjoin.h"

/// A mirror between two ports.
class VqFacet : public VqJoinMma {
    KT_DECLARE_CLASS(VqFacet)
public:
    /// The codes of `type`. The last takes the reflection from the indices on its two sides.
    enum Type : int { kLossless = 0, kLossy = 1, kDefined = 2, kNatural = 3 };

    /// For one polarisation.
    struct Coefficients {
        ktParameter<double> reflcoeff, insloss;  ///< shares of the power
        /// Of a defined facet's fields: transmission, and reflection to the left and to the right.
        ktParameter<std::complex<double>> tlr, rll, rrr;
    };

    VqFacet() : VqJoinMma(1, 1) {}

    const char* GetTypeName() const override { return "facet"; }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    int type = kLossless;
    Coefficients te, tm;

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "Facet"; }
    std::vector<const ktParameter<double>*> GetPowerFractions() const override;

private:
    bool ReadCoefficients(TextBlock& in, Coefficients& coefficients, const char* polarisation);
};
