/*
 * Holds what the passive sections share: the mode settings, the check of their formulas and the
 * publishing of effective values. Derived classes call CopyFrom and OnPublish here before they add
 * their own members. The TE and TM groups are published by separate calls, so a derived class can
 * put its own variables between them.
 */
#include "circuit/passives/vqsection.h"

#include "common/commands/formulachecks.h"
#include "common/commands/valuelimits.h"
#include "editor/options/circuitsettings.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(VqSection, VqElement)

VqEffectiveValues::VqEffectiveValues()
    : effindexte(CircuitSettings.defaultNeff),
      effgroupindexte(CircuitSettings.defaultNgroup),
      effindextm(CircuitSettings.defaultNeff),
      effgroupindextm(CircuitSettings.defaultNgroup) {}

bool VqSection::CheckFormulas() {
    // The leading colons reach the free function; without them the name would find this member,
    // which takes no arguments.
    return ::CheckFormulas(*this, name_);
}

void VqSection::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqElement::CopyFrom(source, map);
    // The casts are unchecked, so the source must be a VqSection.
    modepol = static_cast<const VqSection&>(source).modepol;
    nummodes = static_cast<const VqSection&>(source).nummodes;
}

void VqSection::OnPublish() {
    VqElement::OnPublish();
    ktPublishInRange(*this, "modepol", modepol, {0, 2}, "mode polarisation: 0==TE-like 1==TM-like 2== Any");
    // The number of modes has a lower limit of 1 and no upper one here.
    ktPublishInRange(*this, "nummodes", nummodes, {1}, "");
}

void VqSection::PublishTEValues(VqEffectiveValues& values) {
    PublishVar("effindexte", values.effindexte, "effective phase index of TE-like mode");
    PublishVar("effgroupindexte", values.effgroupindexte, "effective group index of TE-like mode");
    PublishVar("efflosste", values.efflosste, "[1/cm] effective absorbtion of TE-like mode");
}

void VqSection::PublishTMValues(VqEffectiveValues& values) {
    PublishVar("effindextm", values.effindextm, "effective phase index of TM-like mode");
    PublishVar("effgroupindextm", values.effgroupindextm, "effective group index of TM-like mode");
    PublishVar("efflosstm", values.efflosstm, "[1/cm] effective absorbtion of TM-like mode");
}
