#pragma once

#include "circuit/sections/vqgainwgsection.h"
#include "circuit/sections/vqtapersection.h"
#include "wx/tdtw/models/eamodel.h"
#include "wx/tdtw/models/smmodel.h"

/// Makes an electro-absorption modulator-detector of a gain section, straight or tapered. New contacts start as
/// travelling-wave electrodes.
template <class GainSection>
class VqAbsorbing : public GainSection {
public:
    SectionKind GetSectionKind() const override { return kEAModulatorSection; }
    using GainSection::GetEAModel;
    EAModelA* GetEAModel() override { return &eamodel; }

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    EAModelA eamodel;

protected:
    VqAbsorbing();

    void OnPublish() override;
    std::unique_ptr<VqContactBase> NewContact() override;
};

extern template class VqAbsorbing<VqGainWGSection>;
extern template class VqAbsorbing<VqGainTaperSection>;

class VqEAModulator : public VqAbsorbing<VqGainWGSection> {
    KT_DECLARE_CLASS(VqEAModulator)

public:
    const char* GetTypeName() const override { return "E-A modulator-detector"; }

protected:
    KTString GetNamePrefix() const override { return "EAModulator"; }
};

class VqTaperEAModulator : public VqAbsorbing<VqGainTaperSection> {
    KT_DECLARE_CLASS(VqTaperEAModulator)

public:
    const char* GetTypeName() const override { return "taper E-A modulator-detector"; }

protected:
    KTString GetNamePrefix() const override { return "TaperEAModulator"; }
};

/// A modulator-detector given by tables of index and loss against its bias. It has one contact, and does not use the
/// active region of its base.
class VqSimpleModulator : public VqGainWGSection {
    KT_DECLARE_CLASS(VqSimpleModulator)

public:
    VqSimpleModulator() { wgdef = kByEffectiveValues; }

    const char* GetTypeName() const override { return "simple modulator-detector"; }
    SectionKind GetSectionKind() const override { return kSimpleModulatorSection; }

    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    int GetVersionMinor() const override { return 1; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> resistance = 1e50;  ///< ohm
    SMModelA smmodel;

protected:
    KTString GetNamePrefix() const override { return "SimpleModulator"; }
    void OnPublish() override;

private:
    bool ReadOnlyContact(TextBlock& in);
};
