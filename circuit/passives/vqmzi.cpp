/*
 * Saves, loads, copies and publishes the arm lengths and effective values of a Mach-Zehnder
 * interferometer. Copying and writing share kValues, so they cover the same members in the same
 * order. Loading goes through ReadValues of VqSection, which picks the line by the version of the
 * text.
 */
#include "circuit/passives/vqmzi.h"

#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(VqMZI, VqSection)

namespace {

using M = VqMZI;

// The losses are per cm, whatever the comment says.
constexpr ktRecordLine kValues(
    "modepol arm1length deltalength effIndexTE effGroupIndexTE effLossTE[1/um] effIndexTM effGroupIndexTM "
    "effLossTM[1/um]",
    &M::modepol, &M::arm1length, &M::deltalength, &M::effindexte, &M::effgroupindexte, &M::efflosste, &M::effindextm,
    &M::effgroupindextm, &M::efflosstm);
// Neither modepol nor the TM-like values are in this line, so those members keep what they had.
constexpr ktRecordLine kValues12("", &M::arm1length, &M::deltalength, &M::effindexte, &M::effgroupindexte,
                                 &M::efflosste);

}  // namespace

void VqMZI::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqSection::CopyFrom(source, map);
    CopyLines(*this, source, kValues);
}

bool VqMZI::WriteContent(FBuff& out) {
    return VqSection::WriteContent(out) && kValues.Write(out, *this);
}

bool VqMZI::ReadContent(TextBlock& in) {
    // Text from 1.3 on is read with kValues and that of 1.2 with kValues12. For still older text
    // no line is read here, and that counts as success.
    return VqSection::ReadContent(in) && ReadValues(in, *this, kValues, kValues12);
}

void VqMZI::OnPublish() {
    VqSection::OnPublish();
    PublishVar("arm1length", arm1length, "physical length of upper arm of the Mach-Zehnder interferometer");
    PublishVar("deltalength", deltalength,
               "physical length difference between upper arm and lower arm of the Mach-Zehnder interferometer; a run "
               "rounds each arm to whole cells, so make small differences with dispersive sections");
    PublishTEValues(*this);
    PublishTMValues(*this);
}
