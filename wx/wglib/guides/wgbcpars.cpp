/*
 * Holds the condition of one wall and converts it between a text line, an int array, a check sum
 * and a description. Items names the three members once, so CopyFrom, GetItems and ReadItems keep
 * to one order. Modes use the other path: GetData packs the evaluated numbers, and SetFromData
 * restores them wholly or only as far as the type.
 */
#include "wx/wglib/guides/wgbcpars.h"

#include <cstring>

#include "common/commands/valuelimits.h"
#include "wx/wglib/guides/wgrecord.h"

KT_IMPLEMENT_CLASS(wgBCpars, KTObject)

namespace {

// The tie holds references, so the same list can read a const source and fill the wall it is
// copied to.
auto Items(auto& wall) {
    return std::tie(wall.type, wall.par, wall.pml);
}

}  // namespace

void wgBCpars::CopyFrom(ktNameSpace* ns, const wgBCpars& source) {
    wgRecord::CopyItems(Items(*this), Items(source), ns);
}

// The doubles begin at an odd int offset and may be misaligned there, hence memcpy. With 4-byte
// ints and 8-byte doubles the size is 1 + 2 * 2 = 5 ints.
void wgBCpars::GetData(int* data) const {
    const double values[] = {par.GetValue(), pml.GetValue()};
    static_assert(sizeof values == (kDataSize - 1) * sizeof(int));
    data[0] = type;
    std::memcpy(data + 1, values, sizeof values);
}

// kTypeOnly leaves par and pml as they were, and any mode but the two named changes nothing.
void wgBCpars::SetFromData(const int* data, int mode) {
    if (mode == kTypeOnly || mode == kAllData) type = data[0];
    if (mode != kAllData) return;
    double values[2];
    std::memcpy(values, data + 1, sizeof values);
    par = values[0];
    pml = values[1];
}

CheckSum wgBCpars::getCheckSum() const {
    CheckSum sum;
    sum.Append(type);
    sum.Append(par.GetValue());
    sum.Append(pml.GetValue());
    return sum;
}

KTString wgBCpars::GetDescription() const {
    switch (type) {
        case kMetal: return ktFormat("METAL; pml=%g", pml.GetValue());
        case kMagWall: return ktFormat("MAGNETIC; pml=%g", pml.GetValue());
        case kPeriodic: return "PERIODIC";
        case kTransparent: return "TRANSPARENT";
        case kImpedance: return ktFormat("IMPEDANCE; par=%g", par.GetValue());
        default: return "";
    }
}

// A par that does not evaluate is an error only on an impedance wall. A blank pml passes as zero.
bool wgBCpars::CheckFormulas(TextView owner) const {
    return (type != kImpedance || par.CheckEvaluates("par", owner)) &&
           wgRecord::CheckItems(std::tie(pml), "pml", owner, wgRecord::kZero);
}

KTString wgBCpars::GetItems() const {
    return wgRecord::ItemsText(Items(*this));
}

// On failure the items ahead of the bad one have already been replaced.
bool wgBCpars::ReadItems(ktNameSpace* ns, KTString& line) {
    return wgRecord::TakeItems(Items(*this), line, ns);
}

void wgBCpars::OnPublish() {
    KTObject::OnPublish();
    ktPublishInRange(*this, "type", type, {1, 5}, "1=METAL,2=MAGWALL,3=PERIODIC,4=TRANSPARENT,5=IMPEDANCE");
    PublishVar("par", par, "impedance parameter");
    PublishVar("pml", pml, "[um] thickness of the absorbing layer");
}
