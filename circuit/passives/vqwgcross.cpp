/*
 * Saves, loads, copies and publishes a waveguide crossing. Its record holds the lines of
 * VqSection, then the cross-section, the crossing's own values and the path of a waveguide node,
 * in that order. Writing, reading and publishing call VqSection directly and pass over
 * VqWGSection, while copying goes through VqWGSection.
 */
#include "circuit/passives/vqwgcross.h"

#include "circuit/sections/sectionlines.h"
#include "common/commands/valuelimits.h"
#include "wx/wglib/nodes/wguidenode.h"

KT_IMPLEMENT_CLASS(VqWGCross, VqWGSection)

namespace {

using section_lines::kCrossSection;
using section_lines::kPath;

using X = VqWGCross;
constexpr ktRecordLine kCrossing("armLength ReflCoeff_TE CoupCoeffL1R2_TE ReflCoeff_TM CoupCoeffL1R2_TM", &X::armlength,
                                 &X::reflCoeffTE, &X::coupcoeffl1r2TE, &X::reflCoeffTM, &X::coupcoeffl1r2TM);

}  // namespace

void VqWGCross::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    // VqWGSection is not skipped here, so the members inherited from it are copied by its own
    // method; only the values of the crossing remain to be added.
    VqWGSection::CopyFrom(source, map);
    CopyLines(*this, source, kCrossing);
}

bool VqWGCross::WriteContent(FBuff& out) {
    // The order of the three lines must match the one in ReadContent.
    return VqSection::WriteContent(out) && WriteLines(out, *this, kCrossSection, kCrossing, kPath);
}

bool VqWGCross::ReadContent(TextBlock& in) {
    if (!VqSection::ReadContent(in)) return false;
    if (!kCrossSection.Read(in, *this) || !kCrossing.Read(in, *this))
        return RefuseLastLine(in, "waveguide cross parameters");
    // The path may be absent: a block that ends after the crossing's values is accepted, and the
    // path stays as it was. A line that is there but cannot be read is refused.
    return in.EOB() || kPath.Read(in, *this) || RefuseLastLine(in, "parameter : wgnodepath");
}

void VqWGCross::OnPublish() {
    // Because VqWGSection is passed over, the inherited cross-section and mode variables that a
    // crossing needs are published one by one below.
    VqSection::OnPublish();
    const auto paste = [this] {
        // With no waveguide node on the clipboard the pointer is null and the present reference
        // stays.
        if (ktProjectNode* node = GetNodeFromClipboard(WGuideNode::cinfo_WGuideNode)) SetWGNodePath(*node);
    };
    PublishVar("armlength", armlength, "physical length of the waveguide crossarms");
    ktPublishInRange(*this, "wgdef", wgdef, {0, 1},
                     "cross-section definition: 0==by waveguide node 1==by effective values");
    ktPublishInRange(*this, "nummodeste", nummodeste, ktNotNegative, "number of TE-like modes");
    ktPublishInRange(*this, "nummodestm", nummodestm, ktNotNegative, "number of TM-like modes");
    PublishTEValues(*this);
    PublishVar("reflCoeffTE", reflCoeffTE, "TE power reflection coefficient (for all ports)");
    PublishVar("coupcoeffl1r2TE", coupcoeffl1r2TE,
               "TE power coupling coefficient from upper LHS port to lower RHS port");
    PublishTMValues(*this);
    PublishVar("reflCoeffTM", reflCoeffTM, "TM power reflection coefficient (for all ports)");
    PublishVar("coupcoeffl1r2TM", coupcoeffl1r2TM,
               "TM power coupling coefficient from upper LHS port to lower RHS port");
    PublishFunction("pastewgref", paste,
                    "(): paste waveguide node reference on the clipboard to the waveguide section");
    PublishRivexOptions();
}
