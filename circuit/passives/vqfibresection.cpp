/*
 * Saves, loads, copies and publishes the length and the two indices of a fibre section. In both
 * directions the base class handles its own lines first and the one line defined here follows, so
 * writing and reading must keep the same order.
 */
#include "circuit/passives/vqfibresection.h"

#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(VqFibreSection, VqSection)

namespace {

using F = VqFibreSection;
constexpr ktRecordLine kValues("modepol length neff ngp", &F::modepol, &F::length, &F::neff, &F::ngp);

}  // namespace

void VqFibreSection::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqSection::CopyFrom(source, map);
    CopyLines(*this, source, kValues);
}

bool VqFibreSection::WriteContent(FBuff& out) {
    return VqSection::WriteContent(out) && kValues.Write(out, *this);
}

bool VqFibreSection::ReadContent(TextBlock& in) {
    // The refusal is reached only when the base lines were read and this one was not.
    return VqSection::ReadContent(in) && (kValues.Read(in, *this) || RefuseLastLine(in, "physical parameters"));
}

void VqFibreSection::OnPublish() {
    VqSection::OnPublish();
    PublishVar("length", length, "physical length of the fibre section");
    PublishVar("neff", neff, "effective refractive index of the fibre section");
    PublishVar("ngp", ngp, "group refractive index of the fibre section");
}
