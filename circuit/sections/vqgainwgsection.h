#pragma once

#include "circuit/sections/vqactiveregion.h"
#include "circuit/sections/vqwgsection.h"

/// A guide with an active region, which is pumped through its contacts.
class VqGainWGSection : public VqWGSection, public VqActiveRegion {
    KT_DECLARE_CLASS(VqGainWGSection)

public:
    VqGainWGSection();

    const char* GetTypeName() const override { return "gain waveguide section"; }
    SectionKind GetSectionKind() const override { return kGainSection; }
    bool IsActive() const override { return true; }
    int GetMinContacts() const override { return 1; }

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override { return 0; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    KTString GetNamePrefix() const override { return "GainWGSection"; }
    void OnPublish() override;
};
