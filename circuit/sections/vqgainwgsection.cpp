#include "circuit/sections/vqgainwgsection.h"

#include "circuit/elements/vqcontact.h"
#include "circuit/sections/sectionlines.h"

KT_IMPLEMENT_CLASS(VqGainWGSection, VqWGSection)

using namespace section_lines;

VqGainWGSection::VqGainWGSection() {
    wgdef = kByWaveguide;
    numcontacts = 1;
    RefreshContacts();
}

void VqGainWGSection::OnPublish() {
    VqSection::OnPublish();
    PublishModesAndLength();
    PublishGrating();
    PublishWGRef();
    PublishActiveRegion(*this);
}

void VqGainWGSection::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqWGSection::CopyFrom(source, map);
    CopyRegionFrom(GetNameSpace(), static_cast<const VqGainWGSection&>(source));
}

bool VqGainWGSection::WriteContent(FBuff& out) {
    return VqSection::WriteContent(out) && WriteLines(out, *this, kLength, kModeCounts, kPath, kPhaseShift) &&
           WriteCouplings(out) && WriteActiveRegion(out, *this);
}

bool VqGainWGSection::ReadContent(TextBlock& in) {
    return VqSection::ReadContent(in) && ReadLine(in, kLength, *this, kPhysical) &&
           ReadLine(in, kModeCounts, *this, kWaveguide) && ReadPath(in, wgnodepath) &&
           ReadLine(in, kPhaseShift, *this, kPhysical) && ReadCouplings(in) && ReadActiveRegion(in, *this);
}
