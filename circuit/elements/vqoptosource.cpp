/*
 * Places a light source on one port and keeps its symbol, its record, its copies and what it gives
 * a run. Reposition takes place and angle from the port, and the hit test then works in the
 * symbol's own coordinates. kSettings names the plain fields once for copying, writing and
 * reading, as kMeters does for the instruments and the flags that enable them. ReadContent has to
 * take the parts in the order in which WriteContent puts them.
 */
#include "circuit/elements/vqoptosource.h"

#include "circuit/elements/recordparts.h"
#include "circuit/elements/vqmeters.h"
#include "common/commands/valuelimits.h"

KT_IMPLEMENT_CLASS(VqOptoSource, ktAppPlacedObject)

namespace {

using S = VqOptoSource;
// The line of minor version 3, the one that is written. A further field needs a new version, with
// this line kept for the records that have it.
constexpr ktRecordLine kSettings("enableoptopinst enableoptolinst modepol modeIdx", &S::enableoptopinst,
                                 &S::enableoptolinst, &S::modepol, &S::modeindex);
constexpr ktRecordLine kSettings12("", &S::enableoptopinst, &S::enableoptolinst, &S::modepol);
constexpr ktRecordLine kSettings11("", &S::enableoptopinst, &S::enableoptolinst);

constexpr VqMeter<S, OptoSignalInstrument> kMeters[] = {
    {&S::powerinst, &S::enableoptopinst, VqInstrumentGroup::kSourcePower, "OptoPInstrument"},
    {&S::lambdainst, &S::enableoptolinst, VqInstrumentGroup::kSourceWavelength, "OptoLInstrument"},
};

// Version 1 holds the two flags, 2 adds modepol, and 3 adds modeindex. What an older record lacks
// keeps its value, which in a new object is 0 for modepol and 1 for modeindex.
bool ReadSettings(TextBlock& in, VqOptoSource& source) {
    switch (in.getMinorVer()) {
        case 0: return false;
        case 1: return kSettings11.Read(in, source);
        case 2: return kSettings12.Read(in, source);
        default: return kSettings.Read(in, source);
    }
}

}  // namespace

VqOptoSource::VqOptoSource() : VqAttachment(Terminals::kPorts, 1) {
    optosig.SetOwner(*this, name_);
    optosig.SetDefaults();
    AdoptMeters(*this, name_, kMeters);
}

// The cast holds because the constructor asks for ports as terminals.
bool VqOptoSource::IsTaken(const VqTerminal& terminal) const {
    return static_cast<const VqPort&>(terminal).GetOptoSource();
}

// Without a port it stays where it is. The facing angle turns the stem away from the element.
void VqOptoSource::Reposition() {
    if (const VqPort* port = GetPort())
        SetPosition(port->GetPosition().x, port->GetPosition().y, port->GetFacingAngle());
}

ktPlanRect VqOptoSource::GetBoundingRect() const {
    return {0, kHeadSize / 2, kStemLength + kHeadSize, -kHeadSize / 2};
}

bool VqOptoSource::ContainsLocal(const ktPlanPoint& point, double) const {
    const auto [along, across] = point;
    // Half widths are 0.02 on the stem and 0.3 on the head: a point 0.05 across misses at 0.1
    // along, and hits at 0.5.
    return along >= 0 && along <= kStemLength + kHeadSize &&
           std::abs(across) <= (along < kStemLength ? kStemWidth : kHeadSize) / 2;
}

void VqOptoSource::CollectRunMembers(VqRunMembers& members) {
    members.sourceSignals.push_back(&optosig);
    CollectMeters(members, *this, kMeters);
}

void VqOptoSource::CopyFrom(const ktAppObject& object, ktCopyMap& map) {
    const auto& source = static_cast<const VqOptoSource&>(object);
    VqAttachment::CopyFrom(source, map);
    CopyLines(*this, source, kSettings);
    optosig.CopyFrom(source.optosig);
    CopyMeters(*this, source, kMeters);
}

bool VqOptoSource::WriteContent(FBuff& out) {
    WriteName(out);
    WritePlace(out);
    AppendBlock(out, optosig, &OptoSignal::Write);
    kSettings.Write(out, *this);
    WriteMeters(out, *this, kMeters);
    return true;
}

bool VqOptoSource::ReadContent(TextBlock& in) {
    TextBlock signal;
    // The signal's block is taken out whole before it is parsed, so the settings line is next in
    // `in`.
    if (!ReadName(in) || !ReadPlace(in) || !LoadNestedBlock(in, signal, "Failed to load OptoSignal text block!"))
        return false;
    if (!optosig.Read(signal)) return ktRefuseLine("Invalid OptoSignal parameter(s)\n   of %s", getClassName());
    if (!ReadSettings(in, *this)) return RefuseLastLine(in, "parameters : enableOptoPInst,   enableOptoLInst");
    return ReadMeters(in, *this, kMeters, &OptoSignalInstrument::PorLam, "Incorrect value of PorLam");
}

void VqOptoSource::OnPublish() {
    ktAppObject::OnPublish();
    PublishName(GetTypeName());
    PublishVar("optosig", optosig, "optical signal of the optical source");
    PublishVar("enableoptopinst", enableoptopinst, "enable/disable optical power instrument");
    PublishVar("enableoptolinst", enableoptolinst, "enable/disable optical wavelength instrument");
    PublishVar("powerinst", powerinst, "optical power instrument");
    PublishVar("lambdainst", lambdainst, "optical wavelength instrument");
    ktPublishInRange(*this, "modepol", modepol, {0, 1}, "0==TE, 1==TM");
    ktPublishInRange(*this, "modeindex", modeindex, {1}, "mode index");
    PublishPlaceCommands();
}
