/*
 * Stores, copies and publishes a splitter's four flags and, for each polarisation, four power
 * shares. ReadContent lets VqJoinMma take the modes and matrices first, then reads the flags and
 * the shares, and checks the range last. A new share has to be entered in kShares to be saved and
 * copied, in GetPowerFractions to be checked, and in OnPublish to be reachable by name.
 */
#include "circuit/joins/vqpowersplitter.h"

#include "circuit/joins/polarisedfields.h"
#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(VqPowerSplitter, VqJoinMma)

namespace {

using S = VqPowerSplitter;
using C = S::Coefficients;

constexpr ktRecordLine kFlags("isGeneral isSymmetric isLossy isReflecting", &S::isgeneral, &S::issymmetric, &S::islossy,
                              &S::isreflecting);
// The names in the text and the accessors below must stay in step: eight of each, first the four
// for TE and then the four for TM.
constexpr ktRecordLine kShares(
    "coupCoeffL1R1_TE insLoss_TE reflCoeff_TE reflCoupCoeff_TE coupCoeffL1R1_TM insLoss_TM reflCoeff_TM "
    "reflCoupCoeff_TM",
    kOfTE<&C::couplingcoeffl1r1>, kOfTE<&C::insloss>, kOfTE<&C::reflcoeff>, kOfTE<&C::reflcoupcoeff>,
    kOfTM<&C::couplingcoeffl1r1>, kOfTM<&C::insloss>, kOfTM<&C::reflcoeff>, kOfTM<&C::reflcoupcoeff>);
// The first half of kShares, in the same order, for records that know TE-like modes only; the TM
// shares then stay as they were.
constexpr ktRecordLine kOldShares("", kOfTE<&C::couplingcoeffl1r1>, kOfTE<&C::insloss>, kOfTE<&C::reflcoeff>,
                                  kOfTE<&C::reflcoupcoeff>);

}  // namespace

std::vector<const ktParameter<double>*> VqPowerSplitter::GetPowerFractions() const {
    // The pointers lead into this object, so the list must not be kept longer than the splitter.
    return {&te.couplingcoeffl1r1, &te.insloss, &te.reflcoeff, &te.reflcoupcoeff,
            &tm.couplingcoeffl1r1, &tm.insloss, &tm.reflcoeff, &tm.reflcoupcoeff};
}

void VqPowerSplitter::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqJoinMma::CopyFrom(source, map);
    CopyLines(*this, source, kFlags, kShares);
}

bool VqPowerSplitter::WriteContent(FBuff& out) {
    return VqJoinMma::WriteContent(out) && WriteLines(out, *this, kFlags, kShares);
}

bool VqPowerSplitter::ReadContent(TextBlock& in) {
    if (!VqJoinMma::ReadContent(in)) return false;
    // The version of the record selects the layout, not the count of numbers found on the line.
    const bool read =
        kFlags.Read(in, *this) && (HasPolarisations(in) ? kShares.Read(in, *this) : kOldShares.Read(in, *this));
    // The values are already in the members when they are tested, so a refused record does not
    // leave the splitter as it was.
    return (read && AreFractionsInRange()) || RefuseLastLine(in);
}

void VqPowerSplitter::OnPublish() {
    // The base publishes the modes, the matrix commands and isgeneral, which is why that flag is
    // missing below.
    VqJoinMma::OnPublish();
    PublishVar("issymmetric", issymmetric, "true if the power splitter is symmetric");
    PublishVar("islossy", islossy, "true if the power splitter is lossy");
    PublishVar("isreflecting", isreflecting, "true if the power splitter is reflecting");
    PublishVar("couplingcoeffl1r1te", te.couplingcoeffl1r1,
               "power coupling coefficient from LHS port to upper RHS port for TE-like modes");
    PublishVar("reflcoeffte", te.reflcoeff, "power reflection coefficient for TE-like modes");
    PublishVar("reflcoupcoeffte", te.reflcoupcoeff, "power reflection coupling coefficient for TE-like modes");
    PublishVar("inslosste", te.insloss, "insertion loss for TE-like modes");
    PublishVar("couplingcoeffl1r1tm", tm.couplingcoeffl1r1,
               "power coupling coefficient from LHS port to upper RHS port for TM-like modes");
    PublishVar("reflcoefftm", tm.reflcoeff, "power reflection coefficient for TM-like modes");
    PublishVar("reflcoupcoefftm", tm.reflcoupcoeff, "power reflection coupling coefficient for TM-like modes");
    PublishVar("inslosstm", tm.insloss, "insertion loss for TM-like modes");
}
