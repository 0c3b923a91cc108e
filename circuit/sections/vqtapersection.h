#pragma once

#include "circuit/sections/vqactiveregion.h"
#include "circuit/sections/vqwgsection.h"

/// A passive guide that changes evenly from one rectangular waveguide of the project to another. It does not use the
/// single path of its base.
class VqTaperSection : public VqWGSection {
    KT_DECLARE_CLASS(VqTaperSection)

public:
    VqTaperSection() { wgdef = kByWaveguide; }

    const char* GetTypeName() const override { return "passive taper section"; }

    void SetLhsWGNodePath(ktProjectNode& node);
    void SetRhsWGNodePath(ktProjectNode& node);
    WGuide* FindLhsWaveguide() const override { return FindWaveguideAt(wglhsnodepath, true); }
    WGuide* FindRhsWaveguide() const { return FindWaveguideAt(wgrhsnodepath, true); }
    /// The guide that the last run used at this fraction of the length. Null with the reason in `error`.
    WGuide* GetWGAtZ(double z) const;
    bool HasGrating() const override;

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override { return 2; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    KTString wglhsnodepath = "";
    KTString wgrhsnodepath = "";
    ktParameter<int> numsubsecs;  ///< the straight pieces that a run is to make of it

protected:
    std::vector<KTString*> GetNodePaths() override { return {&wglhsnodepath, &wgrhsnodepath}; }
    KTString GetNamePrefix() const override { return "TaperSection"; }
    void OnPublish() override;
};

/// A taper with an active region.
class VqGainTaperSection : public VqTaperSection, public VqActiveRegion {
    KT_DECLARE_CLASS(VqGainTaperSection)

public:
    VqGainTaperSection();

    const char* GetTypeName() const override { return "gain taper section"; }
    SectionKind GetSectionKind() const override { return kGainSection; }
    bool IsActive() const override { return true; }
    int GetMinContacts() const override { return 1; }

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    KTString GetNamePrefix() const override { return "GainTaperSection"; }
    void OnPublish() override;
};
