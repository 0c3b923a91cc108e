#include "circuit/sections/oldsections.h"

#include "circuit/elements/vqcontact.h"
#include "circuit/sections/sectionlines.h"
#include "circuit/sections/vqdispwgsection.h"
#include "circuit/sections/vqmodulators.h"
#include "editor/objects/ktcopymap.h"

KT_IMPLEMENT_CLASS(OldVqWGSection, VqSection)
KT_IMPLEMENT_CLASS(OldVqTaperSection, OldVqWGSection)

using namespace section_lines;

namespace {

constexpr ktRecordLine kCrossSectionOf13("", &S::wgdef, &S::modepol, &S::effindexte, &S::effgroupindexte, &S::efflosste,
                                         &S::effindextm, &S::effgroupindextm, &S::efflosstm);
constexpr ktRecordLine kCrossSectionOf12("", &S::wgdef, &S::effindexte, &S::effgroupindexte, &S::efflosste);

/// Reads one line into the parameters.
bool TakeLine(TextBlock& in, ktNameSpace* nameSpace, auto&... parameters) {
    KTString line = in.gets();
    return (ktRecordField::Take(parameters, line, nameSpace) && ...);
}

std::unique_ptr<VqWGSection> NewStraightSection(int kind) {
    switch (kind) {
        case kGainSection: return std::make_unique<VqGainWGSection>();
        case kEAModulatorSection: return std::make_unique<VqEAModulator>();
        case kDispersiveSection: return std::make_unique<VqDispWGSection>();
        default: return std::make_unique<VqWGSection>();
    }
}

std::unique_ptr<VqTaperSection> NewTaper(int kind) {
    switch (kind) {
        case kGainSection: return std::make_unique<VqGainTaperSection>();
        case kEAModulatorSection: return std::make_unique<VqTaperEAModulator>();
        default: return std::make_unique<VqTaperSection>();
    }
}

}  // namespace

bool OldVqWGSection::ReadContent(TextBlock& in) {
    if (!VqSection::ReadContent(in) || !ReadCrossSection(in) || !ReadElectrodesAndKind(in, kDispersiveSection))
        return false;
    if (!TakeLine(in, GetNameSpace(), length, sponbetana, gratphaseshift, ncellw, tsub))
        return RefuseLastLine(in, kPhysical);
    return ReadPath(in, wgnodepath) && ReadModels(in);
}

bool OldVqWGSection::ReadCrossSection(TextBlock& in) {
    if (in.VersionAtLeast(1, 4)) return ReadLine(in, kCrossSection, *this, kWaveguide);
    if (in.VersionAtLeast(1, 3)) return ReadLine(in, kCrossSectionOf13, *this, kWaveguide);
    if (in.VersionAtLeast(1, 2)) return ReadLine(in, kCrossSectionOf12, *this, kWaveguide);
    in.NextLine();
    return true;
}

bool OldVqWGSection::ReadElectrodesAndKind(TextBlock& in, SectionKind lastKind) {
    if (!ReadContactsList(in) || !ReadInstruments(in)) return false;
    return (TakeLine(in, nullptr, kind_) && kind_ >= kPassiveSection && kind_ <= lastKind) ||
           RefuseLastLine(in, "parameter : sectionModel");
}

bool OldVqWGSection::ReadModels(TextBlock& in) {
    const bool hasDispersion = in.VersionAtLeast(1, 5);
    const ktOlderRecord old(true);  // each reader passes over the blocks of the others
    for (TextBlock block; !in.EOB() && !error;) {
        if (!block.LoadBlock(in)) continue;  // so old a record may have lines that nobody reads any more
        if (!ReadCoupling(block) || !ReadIfOfType(block, csmodel, "CurrentFlowModel") ||
            !ReadIfOfType(block, eamodel_, "ElectroAborptionModel") ||
            !ReadIfOfType(block, thermmodel, "ThermalModel") ||
            (hasDispersion && !ReadIfOfType(block, dispmodel_, "dispersion model")))
            return false;
    }
    return !error;
}

std::unique_ptr<ktAppPlacedObject> OldVqWGSection::CreateReplacement() {
    const int kind = wgdef == kByEffectiveValues ? kPassiveSection : kind_;
    if (kind != kPassiveSection && wgdef != kByWaveguide) error.set("Invalid wgDef %d\n", wgdef);
    std::unique_ptr<VqWGSection> section = NewStraightSection(kind);
    return HandOverTo(*section, "VqWGSection") ? std::move(section) : nullptr;
}

bool OldVqWGSection::HandOverTo(VqWGSection& section, const char* oldClassName) {
    // The new record must be readable again: a passive one holds no instruments, and an active one needs a contact.
    // DropUnusedContacts follows when the whole circuit has been read.
    if (!section.IsActive()) instrumentlist.DeleteAll();
    ktCopyMap map;
    section.SetParent(GetParent());
    section.VqWGSection::CopyFrom(*this, map);
    if (section.GetNumContacts() < section.GetMinContacts()) {
        section.numcontacts = section.GetMinContacts();
        section.RefreshContacts();
    }
    section.UpdateGeometry();

    if (auto* region = dynamic_cast<VqActiveRegion*>(&section)) region->CopyRegionFrom(GetNameSpace(), *this);
    if (EAModelA* model = section.GetEAModel()) *model = eamodel_;
    if (auto* dispersive = dynamic_cast<VqDispWGSection*>(&section))
        dispersive->dispmodel.CopyFrom(GetNameSpace(), dispmodel_);
    if (error) error.set("Could not convert old %s.\n", oldClassName);
    return !error;
}

bool OldVqTaperSection::ReadContent(TextBlock& in) {
    if (!VqSection::ReadContent(in) || !ReadLine(in, kModeCounts, *this, kWaveguide) ||
        !ReadElectrodesAndKind(in, kEAModulatorSection))
        return false;
    if (!TakeLine(in, GetNameSpace(), length, numSubSections_, sponbetana, gratphaseshift, ncellw, tsub))
        return RefuseLastLine(in, kPhysical);
    return ReadPath(in, lhsPath_) && ReadPath(in, rhsPath_) && ReadModels(in);
}

std::unique_ptr<ktAppPlacedObject> OldVqTaperSection::CreateReplacement() {
    std::unique_ptr<VqTaperSection> taper = NewTaper(kind_);
    if (!HandOverTo(*taper, "VqTaperSection")) return nullptr;
    taper->wglhsnodepath = lhsPath_;
    taper->wgrhsnodepath = rhsPath_;
    taper->numsubsecs.CopyFrom(GetNameSpace(), numSubSections_);
    return taper;
}
