#include "wx/wglib/modes/wgrivexparms.h"

#include <cmath>

#include "common/commands/valuelimits.h"
#include "wx/wglib/guides/wgrecord.h"

KT_IMPLEMENT_CLASS(wgRivexParms, KTObject)

namespace {

auto Items(auto& o) {
    return std::tie(o.maxnmodes, o.evstart, o.evend, o.speed, o.mintefrac, o.maxtefrac, o.nx, o.ny, o.autorun);
}
constexpr std::string_view kItemNames = "maxnmodes evstart evend speed mintefrac maxtefrac nx ny autorun";

bool IsOpen(double bound) {
    return std::abs(bound) >= wgRivexParms::kOpenEnd;
}

double SignedSquare(double bound) {
    return std::copysign(IsOpen(bound) ? wgRivexParms::kOpenEnd : bound * bound, bound);
}

double SignedRoot(double bound) {
    return std::copysign(IsOpen(bound) ? wgRivexParms::kOpenEnd : std::sqrt(std::abs(bound)), bound);
}

}  // namespace

void wgRivexParms::CopyFrom(ktNameSpace* ns, const wgRivexParms& source) {
    wgRecord::CopyItems(Items(*this), Items(source), ns);
}

bool wgRivexParms::CheckFormulas() const {
    return wgRecord::CheckItems(Items(*this), kItemNames, "rvp");
}

void wgRivexParms::GetEvRange(double& hi, double& lo) const {
    hi = SignedSquare(evstart);
    lo = SignedSquare(evend);
}

void wgRivexParms::SetEvRange(double hi, double lo) {
    evstart = SignedRoot(hi);
    evend = SignedRoot(lo);
}

void wgRivexParms::OnPublish() {
    KTObject::OnPublish();
    PublishVar("maxnmodes", maxnmodes, "max num. of ev's found");
    PublishVar("evstart", evstart, "upper bound on ev's found");
    PublishVar("evend", evend, "lower bound on ev's found");
    ktPublishInRange(*this, "speed", speed, {0, 1}, "rivex behaviour, val: 0=best,1=fast");
    ktPublishInRange(*this, "mintefrac", mintefrac, {0, 100}, "min TE frac of ev's found");
    ktPublishInRange(*this, "maxtefrac", maxtefrac, {0, 100}, "max TE frac of ev's found");
    PublishVar("nx", nx, "X resolution of profiles");
    PublishVar("ny", ny, "Y resolution of profiles");
    PublishVar("autorun", autorun, "run autobuilder automatically, val: 1 or 0");
}

bool wgRivexParmsDiffer(const wgRivexParms& a, const wgRivexParms& b) {
    return Items(a) != Items(b);
}
