#pragma once

#include "circuit/sections/vqwgsection.h"
#include "wx/tdtw/filters/dispmodel.h"

/// A passive guide whose dispersion a run models with a filter.
class VqDispWGSection : public VqWGSection, private DispModel::Section {
    KT_DECLARE_CLASS(VqDispWGSection)

public:
    VqDispWGSection();

    const char* GetTypeName() const override { return "dispersive waveguide section"; }
    SectionKind GetSectionKind() const override { return kDispersiveSection; }
    /// A copy of `dispmodel` that computes its spectrum for this section, which must outlive it.
    std::unique_ptr<DispModel> CopyDispModel();

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override { return 0; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    DispModel dispmodel;

protected:
    KTString GetNamePrefix() const override { return "DispWGSection"; }
    void OnPublish() override;

private:
    std::optional<DispModel::Inputs> GetDispersionInputs() override;
};
