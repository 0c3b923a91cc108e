// The modes that each section carries.

#include <cmath>
#include <map>

#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/device/refuse.h"
#include "wx/tdtw/models/cltapersection.h"
#include "wx/tdtw/preparation/stages.h"
#include "wx/wglib/guides/wguide.h"

namespace {

constexpr double kUmPerCm = 1e4;

bool SelectFrom(const XSection& crossSection, CLWGSection& section) {
    return SelectModes(*crossSection.wg->evlist, section.numTEModes, section.numTMModes, section.selection);
}

void SelectTaperModes(CLTaperSection& taper) {
    if (!SelectFrom(taper.lhs, taper)) {
        error.set(
            "Could not find requested active modes for WG Refs used by taper section \"%s\".\n"
            "Please adjust numTEModes/numTMModes, or RIVEX options/active modes of the WG Refs.\n",
            taper.name.Chars());
    } else if (!AreModesCompatible(*taper.rhs.wg->evlist, taper.selection)) {
        error.set(
            "Active modes of Lhs and Rhs WG Refs used by taper section \"%s\" are not compatible with each other.\n"
            "Please adjust RIVEX options/active modes of the WG Refs.\n",
            taper.name.Chars());
    }
}

void SelectSectionModes(CLWGSection& section) {
    if (SelectFrom(section.wgRef, section)) return;
    error.set(
        "Could not find requested active modes for WG Ref used by waveguide section \"%s\".\n"
        "Please adjust numTEModes/numTMModes or check RIVEX options/Mode List of the WG Reference\n",
        section.name.Chars());
}

std::vector<XSection*> GetEnds(CLWGSection& section) {
    if (auto* taper = dynamic_cast<CLTaperSection*>(&section)) return {&taper->lhs, &taper->rhs};
    return {&section.wgRef};
}

/// Null when the port is not the end of a waveguide section.
const std::vector<ModeParams>* GetModesAt(const CLDevice& device, const CLPortRef& port) {
    if (port.endKind != CLPortRef::kSectionEnd) return nullptr;
    auto* section = dynamic_cast<CLWGSection*>(device.getSec(port.element));
    if (!section) return nullptr;
    const std::span<XSection> crossSections = section->GetXSections();
    return &(port.port <= section->GetNumLHSPorts() ? crossSections.front() : crossSections.back()).modes;
}

}  // namespace

bool CLDevice::SelectModes(double lambda) {
    std::vector<CLWGSection*> guided;
    for (const auto& each : sections)
        if (auto* section = dynamic_cast<CLWGSection*>(each.get()); section && section->hasWG)
            guided.push_back(section);

    std::map<WGuide*, WGuide*> solved;
    for (CLWGSection* section : guided) {
        for (XSection* end : GetEnds(*section)) {
            const auto [known, isNew] = solved.try_emplace(end->wg);
            if (isNew) known->second = SolveWaveguideAt(*end->wg, lambda, intWGCache);
            if (!known->second) return TD_REFUSE("\nin the waveguide of section \"%s\"\n", section->name.Chars());
            end->wg = known->second;
        }
    }
    for (CLWGSection* section : guided) {
        if (auto* taper = dynamic_cast<CLTaperSection*>(section))
            SelectTaperModes(*taper);
        else
            SelectSectionModes(*section);
    }
    return !error;
}

std::vector<ModeParams> CalcSectionModeParams(const CLWGSection& section, const XSection& crossSection, double lambda) {
    if (section.hasWG) return CalcModeParams(*crossSection.wg, section.selection, lambda, crossSection.Tsub);

    std::vector<ModeParams> modes;
    for (int m = 0; m < section.numModes; ++m) {
        if (m < section.numTEModes)
            modes.push_back({section.effGroupIndexTE, 0, section.effIndexTE, section.effLossTE / kUmPerCm});
        else
            modes.push_back({section.effGroupIndexTM, 0, section.effIndexTM, section.effLossTM / kUmPerCm});
    }
    return modes;
}

bool SetupNaturalReflections(CLDevice& device) {
    for (CLJoint& joint : device.joints) {
        if (!joint.naturalReflection) continue;
        const auto *left = GetModesAt(device, joint.ports.front()), *right = GetModesAt(device, joint.ports.back());
        if (!left || !right)
            return TD_REFUSE("Facet \"%s\" needs a waveguide section on both sides.\n", joint.name.Chars());

        const int modes = static_cast<int>(left->size());
        for (int m = 1; m <= modes; ++m) {
            const double na = (*left)[m - 1].effIndex, nb = right->at(m - 1).effIndex;
            if (!(na > 0 && nb > 0))
                return TD_REFUSE("Facet \"%s\" needs effective indices > 0 on both sides.\n", joint.name.Chars());
            const double r = (na - nb) / (na + nb);
            joint.S(m, m) = r;
            joint.S(modes + m, modes + m) = -r;
            joint.S(m, modes + m) = joint.S(modes + m, m) = std::sqrt(1 - r * r);
        }
    }
    return true;
}
