/*
 * Describes the optical properties of a region, and of a layer, which adds a thickness.
 * SetWavelength is the central step: it finds the material in the database, takes index and loss
 * from it, and derives alpha and eps for that wavelength. Without a material, the index and loss
 * given directly are used. Check sums read these results, so SetWavelength has to come before sums
 * that involve index or loss. The item list fixes the order in a record line, with the flags
 * behind it and a layer's size in front.
 */
#include "wx/wglib/guides/wgregion.h"

#include <cmath>
#include <cstring>

#include "common/commands/ktcommand.h"
#include "common/commands/valuelimits.h"
#include "common/materials/materbase.h"
#include "common/numbers/constants.h"
#include "common/text/utf8.h"
#include "wx/wglib/guides/wgrecord.h"

KT_IMPLEMENT_CLASS(wgRegion, KTObject)
KT_IMPLEMENT_CLASS(wgLayer, wgRegion)

namespace {

// Dividing a loss in 1/cm by this gives 1/um: 50 becomes 0.005.
constexpr double kMicronsPerCentimetre = 1e4;

/// Re eps = n^2 - kappa^2. From this extinction coefficient on, as in a metal, a loss lowers the index that a real
/// solver sees by more than 1e-6.
constexpr double kStrongExtinction = 3e-3;

/// The line's last item, `flags`, follows these.
auto Items(auto& r) {
    return std::tie(r.material, r.mx, r.my, r.nr.xx, r.nr.yy, r.nr.zz, r.alphaCM.xx, r.alphaCM.yy, r.alphaCM.zz,
                    r.cfseg, r.cornerp, r.T, r.ex, r.ey);
}

void Append(CheckSum& sum, const DStensor& tensor) {
    for (int i = 1; i <= 3; ++i) sum.Append(tensor[i].GetValue());
}

DStensor IndexAt(double lambda, const MaterB& material, double mx, double my, double T, double dispersionCentre) {
    if (dispersionCentre == 0 || !material.HasGroupIndex()) return material.nrani(mx, my, lambda, T);
    // The index over lambda rises with 1 / lambda by the group index.
    DStensor index = material.nrani(mx, my, dispersionCentre, T);
    const double groupIndex = material.ng(mx, my, 2 / (1 / lambda + 1 / dispersionCentre), T);
    for (int i = 1; i <= 3; ++i) index[i] = std::lerp(groupIndex, index[i].GetValue(), lambda / dispersionCentre);
    return index;
}

// The difference n^2 - Re eps is kappa^2, so eps must have been computed from this nr. At 1.55 um
// the limit of 3e-3 corresponds to a loss of about 243/cm.
bool HasStrongLoss(const CStensor& eps, const DStensor& nr) {
    const auto isStrong = [&](int i) {
        const double n = nr[i].GetValue();
        return n * n - eps[i].real() > kStrongExtinction * kStrongExtinction;
    };
    return isStrong(1) || isStrong(2) || isStrong(3);
}

}  // namespace

// This is (n + i kappa)^2. Alpha and lambda must use the same unit of length: n = 3, alpha =
// 0.01/um and lambda = 1.55 um give kappa of about 0.00123 and an imaginary part of about 0.0074.
std::complex<double> wgPermittivity(double n, double alpha, double lambda) {
    const double kappa = alpha * lambda / (4 * physics::kPi);
    return {n * n - kappa * kappa, 2 * n * kappa};
}

void wgRegion::CopyFrom(ktNameSpace* ns, const wgRegion& source) {
    if (this == &source) return;
    ::SetNameSpace(this, ns);
    wgRecord::CopyItems(Items(*this), Items(source), ns);
    std::memcpy(flags, source.flags, sizeof flags);
    // The derived values and the material handle come along, so the copy has them without another
    // SetWavelength.
    alpha = source.alpha;
    eps = source.eps;
    materbase = source.materbase;
    mater = source.mater;
}

void wgRegion::SetMaterbase(Materbase* database) {
    materbase = database;
    // The old handle is dropped first, so that no failure below leaves one from the former
    // database. A region without a material needs no database.
    mater = nullptr;
    if (material.Empty()) return;
    if (!database) return error.set("undefined material database\n");
    mater = database->MaterHandle(material, true);
}

// Does nothing while an error is pending, and reports its own failures through `error`.
void wgRegion::SetWavelength(double lambda, Materbase* database, double temperature, double dispersionCentre) {
    if (error) return;
    // Written as a negation so that NaN is refused too.
    if (!(lambda > 0)) return error.set("wavelength was <=0");
    SetMaterbase(database);
    if (error) return;

    if (mater) {
        // A composition has to evaluate only if this material uses it.
        if ((mater->UsesMx() && !mx.CheckEvaluates("mx", material)) ||
            (mater->UsesMy() && !my.CheckEvaluates("my", material)))
            return;
        // The region's own temperature, if set, overrides the one passed in.
        if (T.GetValue() != kTemperatureNotSet) temperature = T.GetValue();
        const DStensor index = IndexAt(lambda, *mater, mx, my, temperature, dispersionCentre);
        const DStensor loss = mater->alphaani(mx, my, lambda, temperature);
        // Index and loss are both looked up before either is stored, so a failed lookup leaves nr
        // and alphaCM unchanged.
        if (error) return;
        nr = index;
        for (int i = 1; i <= 3; ++i) alphaCM[i] = loss[i].GetValue() * kMicronsPerCentimetre;
    }
    // Regions with and without a material share this step; the material's loss was converted to
    // 1/cm above so that alphaCM holds it in both cases.
    for (int i = 1; i <= 3; ++i) {
        alpha[i] = alphaCM[i].GetValue() / kMicronsPerCentimetre;
        eps[i] = wgPermittivity(nr[i], alpha[i], lambda);
    }
}

bool wgRegion::IsIsotropic() const {
    return ::IsIsotropic(nr) && ::IsIsotropic(alphaCM);
}

// Compares exactly, so a negative loss, that is gain, does not count as lossless either.
bool wgRegion::IsLossless() const {
    return alphaCM.xx == 0 && alphaCM.yy == 0 && alphaCM.zz == 0;
}

KTString wgRegion::GetMaterialText() const {
    if (my == 0) return ktFormat("%s(%g)", material.Chars(), mx.GetValue());
    return ktFormat("%s(%g,%g)", material.Chars(), mx.GetValue(), my.GetValue());
}

void wgRegion::AppendCheckSum(CheckSum& sum, int kind) const {
    // Marks and texts stay out of the kinds that modes remember.
    if (kind == kSumDesign) {
        sum.Append(cfseg);
        for (const ktParameter<double>* value : {&T, &ex, &ey, &mx, &my}) sum.Append(value->GetValue());
        if (!material.Empty()) return sum.Append(material.Chars());
    }
    Append(sum, nr);
    if (kind != kSumReal || HasStrongLoss(eps, nr)) Append(sum, alphaCM);
}

bool wgRegion::CheckFormulas(TextView owner) const {
    // Whether a material has a composition is known once its database is (SetWavelength).
    if (!material.Empty()) return T.CheckEvaluates("T", owner);
    return wgRecord::CheckItems(std::tie(nr.xx, nr.yy, nr.zz), "nr11 nr22 nr33", owner) &&
           wgRecord::CheckItems(std::tie(alphaCM.xx, alphaCM.yy, alphaCM.zz), "alphaCM11 alphaCM22 alphaCM33", owner,
                                wgRecord::kZero);
}

KTString wgRegion::GetItems() const {
    return wgRecord::ItemsText(Items(*this)) + wgRecord::Text(KTString(flags)) + " ";
}

// The flags are taken through a KTString because the member is a fixed buffer. If an item is
// missing, those ahead of it are already replaced, while the flags stay.
bool wgRegion::ReadItems(ktNameSpace* ns, KTString& line) {
    KTString text;
    if (!wgRecord::TakeItems(Items(*this), line, ns) || !wgReadQuoted(line, text)) return false;
    CopyToBuffer(flags, kFlagsSize, text.View());
    wgRecord::SettleTemperature(T);
    return true;
}

void wgRegion::OnPublish() {
    KTObject::OnPublish();
    PublishVar("material", material, "material name (empty: index and loss are given directly)");
    PublishVar("mx", mx, "composition x");
    PublishVar("my", my, "composition y");
    PublishVar("nr11", nr.xx, "refractive index, xx");
    PublishVar("nr22", nr.yy, "refractive index, yy");
    PublishVar("nr33", nr.zz, "refractive index, zz");
    PublishVar("alphaCM11", alphaCM.xx, "[1/cm] loss, xx");
    PublishVar("alphaCM22", alphaCM.yy, "[1/cm] loss, yy");
    PublishVar("alphaCM33", alphaCM.zz, "[1/cm] loss, zz");
    // Read-only because SetWavelength derives these from alphaCM and would overwrite an
    // assignment.
    PublishVar("alpha11", alpha.xx, "[1/um] loss, xx", kReadOnly);
    PublishVar("alpha22", alpha.yy, "[1/um] loss, yy", kReadOnly);
    PublishVar("alpha33", alpha.zz, "[1/um] loss, zz", kReadOnly);
    ktPublishInRange(*this, "cfseg", cfseg, ktSwitch, "counts as active in the confinement factor");
    ktPublishInRange(*this, "cornerp", cornerp, ktSwitch, "corner point of a spline fibre");
    PublishVar("flags", flags, kFlagsSize, "free text; name:n names a grating profile");
    wgPublishTemperature(*this, "T", T);
    PublishVar("ex", ex, "field component x");
    PublishVar("ey", ey, "field component y");
}

// A blank entry stands for kTemperatureNotSet, with which SetWavelength keeps the temperature it
// is given.
void wgPublishTemperature(KTObject& object, const char* name, ktParameter<double>& temperature) {
    ktPublishInRange(object, name, temperature, {.blank = kTemperatureNotSet}, "[deg] temperature (-1000=default)");
}

// Layers

void wgLayer::CopyFrom(ktNameSpace* ns, const wgLayer& source) {
    ::SetNameSpace(this, ns);
    wgRegion::CopyFrom(ns, source);
    // The size is not in the region's item list, so it has to be copied here.
    size.CopyFrom(ns, source.size);
}

bool wgLayer::CheckFormulas(TextView owner) const {
    // The size is needed with or without a material, and a fault in it is reported before those of
    // the region.
    return size.CheckEvaluates("size", owner) && wgRegion::CheckFormulas(owner);
}

KTString wgLayer::GetItems() const {
    return wgParmText(size) + " " + wgRegion::GetItems();
}

bool wgLayer::ReadItems(ktNameSpace* ns, KTString& line) {
    // The size must be taken first, as GetItems puts it at the front of the line.
    return wgRecord::Take(size, line, ns) && wgRegion::ReadItems(ns, line);
}

void wgLayer::OnPublish() {
    wgRegion::OnPublish();
    PublishVar("size", size, "[um] thickness");
}
