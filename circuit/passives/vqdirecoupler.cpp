/*
 * Saves, loads, copies and publishes the values of a directional coupler. A single record line,
 * kValues, drives both copying and writing, so a value added to the class must join it to be
 * copied and saved here. Loading lets VqSection take its lines first and then chooses the layout
 * of the coupler's own line by the version of the text, filling in the kappas that older layouts
 * lack.
 */
#include "circuit/passives/vqdirecoupler.h"

#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(VqDireCoupler, VqSection)

namespace {

using D = VqDireCoupler;

// The losses are per cm, whatever the comment says.
constexpr ktRecordLine kValues(
    "modepol length effIndexTE effGroupIndexTE effLossTE[1/um] kappaTE[1/um] effIndexTM effGroupIndexTM "
    "effLossTM[1/um] kappaTM[1/um]",
    &D::modepol, &D::length, &D::effindexte, &D::effgroupindexte, &D::efflosste, &D::coeffkappate, &D::effindextm,
    &D::effgroupindextm, &D::efflosstm, &D::coeffkappatm);
// One kappa, placed second, serves both modes here; ReadByVersion hands it on to the TM-like one.
constexpr ktRecordLine kValues13("", &D::modepol, &D::coeffkappate, &D::length, &D::effindexte, &D::effgroupindexte,
                                 &D::efflosste, &D::effindextm, &D::effgroupindextm, &D::efflosstm);
// This layout has no modepol, so the coupler keeps the one it had.
constexpr ktRecordLine kValues12("", &D::length, &D::effindexte, &D::effgroupindexte, &D::efflosste, &D::coeffkappate);

bool ReadByVersion(TextBlock& in, VqDireCoupler& coupler) {
    if (in.VersionAtLeast(1, 4)) return kValues.Read(in, coupler);
    if (in.IsVersion(1, 3) && kValues13.Read(in, coupler)) {
        coupler.coeffkappatm = coupler.coeffkappate;
        return true;
    }
    // A fifth value of 3, say, passes through coeffkappate and is then replaced, which leaves both
    // kappas at 0.5.
    if (in.IsVersion(1, 2) && kValues12.Read(in, coupler)) {
        coupler.coeffkappate = coupler.coeffkappatm = D::kDefaultKappa;  // its fifth value meant something else
        return true;
    }
    // Text from before 1.2 ends up here too, and ReadContent refuses it.
    return false;
}

}  // namespace

void VqDireCoupler::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqSection::CopyFrom(source, map);
    CopyLines(*this, source, kValues);
}

bool VqDireCoupler::WriteContent(FBuff& out) {
    return VqSection::WriteContent(out) && kValues.Write(out, *this);
}

bool VqDireCoupler::ReadContent(TextBlock& in) {
    return VqSection::ReadContent(in) && (ReadByVersion(in, *this) || RefuseLastLine(in, "waveguide parameters"));
}

void VqDireCoupler::OnPublish() {
    VqSection::OnPublish();
    PublishVar("length", length, "physical length of the directional coupler");
    PublishTEValues(*this);
    PublishVar("coeffkappate", coeffkappate, "coefficient kappa in TE-like mode");
    PublishTMValues(*this);
    PublishVar("coeffkappatm", coeffkappatm, "coefficient kappa of TM-like mode");
}
