#include "wx/tdtw/gratings/devicegratings.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "common/parameters/ktnamedvariable.h"
#include "ktnr/special/nearestmath.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/device/clwgsection.h"
#include "wx/tdtw/device/refuse.h"
#include "wx/tdtw/gratings/gratingcoupling.h"
#include "wx/tdtw/gratings/gratingdefnode.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/modes/wgevlist.h"

namespace {

/// The grating layers of the waveguides met so far.
using KnownGratings = std::map<const WGuide*, std::vector<CouplingLayer>>;

bool CalcGuideGratings(RWGuide& guide, const std::vector<GratingReference>& references, const ktProjectNode* start,
                       ktNameSpace* nameSpace, std::vector<CouplingLayer>& all) {
    for (const GratingReference& reference : references) {
        const KTString text = ktFormat("%s:%d", reference.setName.Chars(), reference.profile);
        GratingDef* profile = FindGratingProfile(text, start);
        if (!profile) return TD_REFUSE("Did not find grating profile \"%s\"", text.Chars());

        std::vector<CouplingLayer> layers;
        if (!CalcGratingCoupling(guide, *guide.evlist->getActiveEV(1), *profile, reference, layers, nameSpace))
            return false;
        all.insert(all.end(), layers.begin(), layers.end());
    }
    return true;
}

/// From 1; 0 when the grating lies in no active layer.
int FindActiveLayer(const ZEltDscr& group, const CouplingLayer& grating) {
    for (int number = 1; const ALDscr& layer : group.foundLayers) {
        const double tolerance = 1e-4 * layer.thickness;
        if (std::abs(layer.y - grating.bottom) < tolerance &&
            std::abs(layer.y + layer.thickness - grating.top) < tolerance)
            return number;
        ++number;
    }
    return 0;
}

ModeKappas WithSteadyDigits(const ModeKappas& kappas) {
    const auto steady = [](std::complex<double> z) {
        return std::complex(SteadyDigits(z.real()), SteadyDigits(z.imag()));
    };
    return {steady(kappas.realKappa), steady(kappas.lossKappa), steady(kappas.gainKappa)};
}

void WarnOfUnlikeGratings(const CLWGSection& section, const std::vector<CouplingLayer>& layers) {
    const auto isUnlike = [&](const CouplingLayer& layer) {
        return layer.parms.AsksForOtherGrating(layers.front().parms);
    };
    if (std::ranges::any_of(layers, isUnlike))
        wlprintf(
            "The gratings of section \"%s\" differ in order, period or functions: all run with those of the first.\n",
            section.name.Chars());
}

/// The first set takes all index and loss coupling; a further one is needed only for another layer's gain.
void AddCoupling(std::vector<CouplingParms>& sets, CouplingParms set) {
    if (sets.empty()) return sets.push_back(set);

    CouplingParms& first = sets.front();
    first.Kappas().realKappa += std::exchange(set.Kappas().realKappa, 0);
    first.Kappas().lossKappa += std::exchange(set.Kappas().lossKappa, 0);
    if (set.alGainKappa == 0) return;
    if (first.alGainKappa != 0) return sets.push_back(set);
    first.Kappas().gainKappa = set.Kappas().gainKappa;
    first.gainVolFrac = set.gainVolFrac;
    first.alGainKappa = set.alGainKappa;
}

bool AssignGroupGratings(const CLWGSection& section, int number, const ZEltDscr& group, KnownGratings& known) {
    XSection& crossSection = *group.crossSection;
    const std::vector<GratingReference> references = GetGratingReferences(crossSection.wg);
    if (references.empty()) return true;
    if (std::ranges::any_of(crossSection.couplings, &CouplingParms::userDefined))
        return TD_REFUSE(
            "The waveguide of section %d has a grating profile but the section also\n"
            "has user-defined CouplingParms - please delete the CouplingParms\n",
            number);

    ktNameSpace* withZ = section.zVar ? section.zVar->GetNameSpace() : nullptr;
    const auto [entry, isNew] = known.try_emplace(crossSection.wg);
    if (isNew) {
        if (!CalcGuideGratings(static_cast<RWGuide&>(*crossSection.wg), references,
                               section.lookupNode ? section.lookupNode : section.device->node, withZ, entry->second))
            return false;
        WarnOfUnlikeGratings(section, entry->second);
    }

    crossSection.couplings.clear();
    for (const CouplingLayer& layer : entry->second) {
        CouplingParms set;
        set.CopyFrom(withZ, layer.parms);
        set.Kappas() = WithSteadyDigits(set.Kappas());
        set.gainVolFrac = SteadyDigits(set.gainVolFrac);
        set.userDefined = false;
        set.alGainKappa = FindActiveLayer(group, layer);
        AddCoupling(crossSection.couplings, set);
    }
    return true;
}

}  // namespace

void AssignDeviceGratings(CLDevice& device) {
    KnownGratings known;
    for (int number = 1; number <= device.GetNumSections(); ++number) {
        const auto* section = dynamic_cast<const CLWGSection*>(device.getSec(number));
        if (!section || !section->hasWG) continue;
        for (const ZEltDscr& group : device.stateDscrs[number - 1].zEltDscrs)
            if (!AssignGroupGratings(*section, number, group, known))
                return error.set("\nin section \"%s\"\n", section->name.Chars());
    }
}
