#include "wx/tdtw/launcher/parameterchecks.h"

#include <algorithm>

#include "circuit/elements/vqcontact.h"
#include "circuit/elements/vqelement.h"
#include "circuit/sections/vqwgsection.h"
#include "common/errors/kterror.h"
#include "editor/options/circuitsettings.h"

bool CheckShares(const VqElement& element, std::initializer_list<double> shares) {
    if (std::ranges::all_of(shares, [](double share) { return share >= 0 && share <= 1; })) return true;
    error.set("The coefficients of %s \"%s\" are shares of the power, and must lie between 0 and 1.\n",
              element.GetTypeName(), element.GetName().Chars());
    return false;
}

std::vector<std::string_view> GetUnusedNumbers(const VqContact& contact) {
    const bool takesIndex = contact.twmodel == VqContact::kFromIndexAndImpedance;
    std::vector<std::string_view> unused{"depth", takesIndex ? "l" : "neff", takesIndex ? "c" : "z"};
    if (!contact.twmenable) unused.insert(unused.end(), {"r", "driveposn", "termposn"});
    return unused;
}

void WarnOfIdleSettings(const VqContact& contact) {
    const VqContact fresh;
    const auto isSet = [&](ktParameter<double> VqContact::*setting) { return contact.*setting != fresh.*setting; };
    const auto warnIf = [&](bool idle, const char* what) {
        if (idle) wlprintf("Contact \"%s\": %s.\n", contact.GetName().Chars(), what);
    };
    if (!contact.twmenable) {
        warnIf(isSet(&VqContact::termr), "termR has no effect while the travelling wave electrode model is off");
        warnIf(isSet(&VqContact::r), "R has no effect while the travelling wave electrode model is off");
        warnIf(contact.enablecurrinst, "the current along it reads 0 while the travelling wave electrode model is off");
        return;
    }
    const bool hasIndex = isSet(&VqContact::neff) || isSet(&VqContact::z);
    const bool hasInductance = isSet(&VqContact::l) || isSet(&VqContact::c);
    const bool takesIndex = contact.twmodel == VqContact::kFromIndexAndImpedance;
    warnIf(takesIndex && hasInductance && !hasIndex, "L and C have no effect while twemModel takes neff and Z");
    warnIf(!takesIndex && hasIndex && !hasInductance, "neff and Z have no effect while twemModel takes L and C");
}

/// Whoever enters an index of his own knows what the section runs with.
void WarnOfIdleSettings(const VqWGSection& section) {
    if (section.IsDefinedByWaveguide() || section.wgnodepath.Empty()) return;
    const double index = section.GetNumTEModes() > 0 ? section.effindexte : section.effindextm;
    if (index != 1 && index != CircuitSettings.defaultNeff) return;
    wlprintf("Section \"%s\": the waveguide \"%s\" has no effect while wgdef is 1; it runs with an index of %g.\n",
             section.GetName().Chars(), section.wgnodepath.Chars(), index);
}
