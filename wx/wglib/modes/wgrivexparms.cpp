#include "wx/wglib/modes/wgrivexparms.h"

#include <cmath>

#include "common/commands/valuelimits.h"
#include "common/numbers/constants.h"
#include "wx/wglib/guides/wgrecord.h"
#include "wx/wglib/modes/shownvalues.h"

KT_IMPLEMENT_CLASS(wgRivexParms, KTObject)

namespace {

auto Items(auto& o) {
    return std::tie(o.maxnmodes, o.evstart.bound, o.evend.bound, o.evstart.isIndex, o.evend.isIndex, o.speed,
                    o.mintefrac, o.maxtefrac, o.nx, o.ny, o.autorun);
}
constexpr std::string_view kItemNames = "maxnmodes evstart evend - - speed mintefrac maxtefrac nx ny autorun";

}  // namespace

// The ends of the window

double wgWindowEnd::GetEigenvalue(double lambda) const {
    const double value = bound;
    if (IsOpen()) return std::copysign(kOpen, value);
    const double unit = isIndex && lambda > 0 ? physics::kTwoPi / lambda : 1;
    return std::copysign(value * value * (unit * unit), value);
}

void wgWindowEnd::SetEigenvalue(double betaSquared) {
    const bool opens = std::abs(betaSquared) >= kOpen;
    bound = std::copysign(opens ? kOpen : std::sqrt(std::abs(betaSquared)), betaSquared);
    isIndex = false;
}

ktParameter<double> wgWindowEnd::GetShown(double lambda) const {
    if (isIndex == wgShowsIndices() || IsOpen()) return bound;
    return isIndex ? wgNeffToShown(bound, lambda) : wgBetaToShown(bound, lambda);
}

void wgWindowEnd::SetShown(const ktParameter<double>& shown) {
    bound = shown;
    isIndex = wgShowsIndices() && !(bound.IsValue() && IsOpen());
}

// The options

void wgRivexParms::CopyFrom(ktNameSpace* ns, const wgRivexParms& source) {
    wgRecord::CopyItems(Items(*this), Items(source), ns);
}

bool wgRivexParms::CheckFormulas() const {
    return wgRecord::CheckItems(Items(*this), kItemNames, "rvp");
}

bool wgRivexParms::CheckGrid() const {
    if (nx < 1 || ny < 1)
        error.set("a mode search needs a grid of 1 x 1 cells at least, not %d x %d\n", nx.GetValue(), ny.GetValue());
    return !error;
}

bool wgRivexParms::CheckWindow(double lambda) const {
    double hi, lo;
    GetEvRange(hi, lo, lambda);
    if (!(lo < hi)) error.set("bad eff-index range in RIVEX options\n");
    return !error;
}

void wgRivexParms::GetEvRange(double& hi, double& lo, double lambda) const {
    hi = evstart.GetEigenvalue(lambda);
    lo = evend.GetEigenvalue(lambda);
}

void wgRivexParms::SetEvRange(double hi, double lo) {
    evstart.SetEigenvalue(hi);
    evend.SetEigenvalue(lo);
}

void wgRivexParms::SetParam(KTCommandElt& element, const char* value, const char* path) {
    KTObject::SetParam(element, value, path);
    if (!error && element.getScalarPtr() == &shownStart_) evstart.SetShown(shownStart_);
    if (!error && element.getScalarPtr() == &shownEnd_) evend.SetShown(shownEnd_);
    AnnounceChange();
}

void wgRivexParms::OnPublish() {
    KTObject::OnPublish();
    const double lambda = lambda_ ? lambda_->GetValue() : 0;
    shownStart_ = evstart.GetShown(lambda);
    shownEnd_ = evend.GetShown(lambda);
    PublishVar("maxnmodes", maxnmodes, "max num. of ev's found");
    ktPublishInRange(*this, "evstart", shownStart_, {.blank = wgWindowEnd::kOpen},
                     "upper bound on ev's found: beta [1/um], or the index with app.evaltype=1");
    ktPublishInRange(*this, "evend", shownEnd_, {.blank = -wgWindowEnd::kOpen},
                     "lower bound on ev's found, like evstart");
    ktPublishInRange(*this, "speed", speed, {0, 1}, "rivex behaviour, val: 0=best,1=fast");
    ktPublishInRange(*this, "mintefrac", mintefrac, {0, 100}, "min TE frac of ev's found");
    ktPublishInRange(*this, "maxtefrac", maxtefrac, {0, 100}, "max TE frac of ev's found");
    ktPublishInRange(*this, "nx", nx, {1}, "X resolution of profiles");
    ktPublishInRange(*this, "ny", ny, {1}, "Y resolution of profiles");
    PublishVar("autorun", autorun, "run autobuilder automatically, val: 1 or 0");
}

bool wgRivexParmsDiffer(const wgRivexParms& a, const wgRivexParms& b) {
    return Items(a) != Items(b);
}
