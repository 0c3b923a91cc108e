/*
 * Saves, loads, copies and publishes the coupling share, length and effective values of a
 * y-junction. Copying and writing both run over kValues, and loading passes it to ReadValues of
 * VqSection together with the shorter line of version 1.2.
 */
#include "circuit/passives/vqyjunction.h"

#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(VqYJunction, VqSection)

namespace {

using Y = VqYJunction;

// The losses are per cm, whatever the comment says.
constexpr ktRecordLine kValues(
    "modepol couplingeff11 length effIndexTE effGroupIndexTE effLossTE[1/um] effIndexTM effGroupIndexTM "
    "effLossTM[1/um]",
    &Y::modepol, &Y::couplingcoeff11, &Y::length, &Y::effindexte, &Y::effgroupindexte, &Y::efflosste, &Y::effindextm,
    &Y::effgroupindextm, &Y::efflosstm);
// The members that this line leaves out, modepol and the TM-like values, are not touched by
// reading it.
constexpr ktRecordLine kValues12("", &Y::couplingcoeff11, &Y::length, &Y::effindexte, &Y::effgroupindexte,
                                 &Y::efflosste);

}  // namespace

void VqYJunction::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqSection::CopyFrom(source, map);
    CopyLines(*this, source, kValues);
}

bool VqYJunction::WriteContent(FBuff& out) {
    return VqSection::WriteContent(out) && kValues.Write(out, *this);
}

bool VqYJunction::ReadContent(TextBlock& in) {
    // The base lines must be read first, as ReadValues takes the line that follows them.
    return VqSection::ReadContent(in) && ReadValues(in, *this, kValues, kValues12);
}

void VqYJunction::OnPublish() {
    VqSection::OnPublish();
    PublishVar("couplingcoeff11", couplingcoeff11,
               "coupling efficient of the y-junction from upper LHS port to RHS port");
    PublishVar("length", length, "physical length of the y-junction");
    PublishTEValues(*this);
    PublishTMValues(*this);
}
