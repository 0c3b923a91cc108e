/*
 * Stores, copies and publishes the flags and power shares of a coupler with two ports on each
 * side. In the record they follow the matrices of VqJoinMma as two lines, flags and then shares.
 * The same two line descriptions drive writing, reading and copying, so a member added to one of
 * them takes part in all three.
 */
#include "circuit/joins/vqpowercoupler.h"

#include "circuit/joins/polarisedfields.h"
#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(VqPowerCoupler, VqJoinMma)

namespace {

using P = VqPowerCoupler;
using C = P::Coefficients;

// isgeneral is a member of VqJoinMma, but its place in the record is here.
constexpr ktRecordLine kFlags("isGeneral isLossy isReflecting", &P::isgeneral, &P::islossy, &P::isreflecting);
// The shares sit one level down, in te and tm, where a plain member pointer of the coupler cannot
// reach; kOfTE and kOfTM make that step.
constexpr ktRecordLine kShares("coupCoeffL1R2TE insLossTE reflCoeffTE coupCoeffL1R2TM insLossTM reflCoeffTM",
                               kOfTE<&C::coupcoeffl1r2>, kOfTE<&C::insloss>, kOfTE<&C::reflcoeff>,
                               kOfTM<&C::coupcoeffl1r2>, kOfTM<&C::insloss>, kOfTM<&C::reflcoeff>);
// For reading only, hence no text. It must keep matching records already saved, even if kShares
// changes.
constexpr ktRecordLine kOldShares("", kOfTE<&C::coupcoeffl1r2>, kOfTE<&C::insloss>, kOfTE<&C::reflcoeff>);

constexpr const char* kCouplingHelp = "power coupling coefficient from upper LHS port to lower RHS port, as a fraction";
constexpr const char* kLossHelp = "insertion loss, as a fraction";
constexpr const char* kReflectionHelp = "reflection coefficient, as a fraction";

}  // namespace

std::vector<const ktParameter<double>*> VqPowerCoupler::GetPowerFractions() const {
    return {&te.coupcoeffl1r2, &te.insloss, &te.reflcoeff, &tm.coupcoeffl1r2, &tm.insloss, &tm.reflcoeff};
}

void VqPowerCoupler::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqJoinMma::CopyFrom(source, map);
    CopyLines(*this, source, kFlags, kShares);
}

bool VqPowerCoupler::WriteContent(FBuff& out) {
    return VqJoinMma::WriteContent(out) && WriteLines(out, *this, kFlags, kShares);
}

bool VqPowerCoupler::ReadContent(TextBlock& in) {
    if (!VqJoinMma::ReadContent(in)) return false;
    const bool read =
        kFlags.Read(in, *this) && (HasPolarisations(in) ? kShares.Read(in, *this) : kOldShares.Read(in, *this));
    // The range is tested right after the shares are read, so the refusal quotes their line: "0.5
    // 0 0 0.5 1.2 0" fails because the TM insertion loss, 1.2, exceeds 1.
    return (read && AreFractionsInRange()) || RefuseLastLine(in);
}

void VqPowerCoupler::OnPublish() {
    VqJoinMma::OnPublish();
    PublishVar("islossy", islossy, "true if the power coupler is lossy");
    PublishVar("isreflecting", isreflecting, "true if the power coupler is reflecting");
    PublishVar("coupcoeffl1r2te", te.coupcoeffl1r2, kCouplingHelp);
    PublishVar("inslosste", te.insloss, kLossHelp);
    PublishVar("reflcoeffte", te.reflcoeff, kReflectionHelp);
    PublishVar("coupcoeffl1r2tm", tm.coupcoeffl1r2, kCouplingHelp);
    PublishVar("inslosstm", tm.insloss, kLossHelp);
    PublishVar("reflcoefftm", tm.reflcoeff, kReflectionHelp);
}
