#pragma once

#include "circuit/passives/vqsection.h"

/// A length of fibre. It is drawn and saved, but the engine has no section for it.
class VqFibreSection : public VqSection {
    KT_DECLARE_CLASS(VqFibreSection)
public:
    VqFibreSection() = default;

    const char* GetTypeName() const override { return "fibre section"; }
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override { return 2; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> length = 10.0;          ///< um
    ktParameter<double> neff = 1.0, ngp = 1.0;  ///< phase and group index

protected:
    void OnPublish() override;
    KTString GetNamePrefix() const override { return "FibreSection"; }
};
