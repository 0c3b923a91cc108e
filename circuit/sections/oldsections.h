#pragma once

// Old files have one record for all waveguide sections and one for all tapers, with a number for the kind. These
// classes read them, and are replaced at once.

#include "circuit/sections/vqactiveregion.h"
#include "circuit/sections/vqwgsection.h"
#include "wx/tdtw/filters/dispmodel.h"
#include "wx/tdtw/models/eamodel.h"

/// Reads "VqWGSection" up to version 1.5.
class OldVqWGSection : public VqWGSection, protected VqActiveRegion {
    KT_DECLARE_CLASS(OldVqWGSection)

public:
    OldVqWGSection() { ncellw = 0; }

    const char* GetTypeName() const override { return "waveguide section"; }
    int GetVersionMinor() const override { return 5; }
    bool ReadContent(TextBlock& in) override;
    /// The section of today's class, with the same parent. Null with the reason in `error`.
    std::unique_ptr<ktAppPlacedObject> CreateReplacement() override;

protected:
    /// The contacts, the instruments, and the line with the kind.
    bool ReadElectrodesAndKind(TextBlock& in, SectionKind lastKind);
    /// All remaining blocks, in any order.
    bool ReadModels(TextBlock& in);
    /// Gives the new section all that its class can hold. False with the reason in `error`.
    bool HandOverTo(VqWGSection& section, const char* oldClassName);

    int kind_ = kPassiveSection;

private:
    bool ReadCrossSection(TextBlock& in);

    EAModelA eamodel_;
    DispModel dispmodel_;
};

/// Reads "VqTaperSection" up to version 1.1.
class OldVqTaperSection : public OldVqWGSection {
    KT_DECLARE_CLASS(OldVqTaperSection)

public:
    OldVqTaperSection() { wgdef = kByWaveguide; }

    const char* GetTypeName() const override { return "taper section"; }
    int GetVersionMinor() const override { return 1; }
    bool ReadContent(TextBlock& in) override;
    std::unique_ptr<ktAppPlacedObject> CreateReplacement() override;

private:
    KTString lhsPath_;
    KTString rhsPath_;
    ktParameter<int> numSubSections_;
};
