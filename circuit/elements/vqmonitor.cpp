#include "circuit/elements/vqmonitor.h"

#include "circuit/elements/recordparts.h"
#include "common/commands/valuelimits.h"

KT_IMPLEMENT_CLASS(VqMonitor, ktAppPlacedObject)

namespace {

/// By which its symbol is turned from the way its port faces, to leave room for a link or a source.
constexpr double kSlant = 45;

constexpr ktRecordLine kSpectrum("enablespecmeas", &VqMonitor::enablespecmeas);

}  // namespace

VqMonitor::VqMonitor() : VqAttachment(Terminals::kPorts, 1) {
    instrumentlist.SetOwner(*this, name_);
    GetEventNode().ListenTo(instrumentlist, VQEVT_INSTRUMENT_INSERTED);
}

bool VqMonitor::IsTaken(const VqTerminal& terminal) const {
    return static_cast<const VqPort&>(terminal).GetMonitor();
}

void VqMonitor::Reposition() {
    if (const VqPort* port = GetPort())
        SetPosition(port->GetPosition().x, port->GetPosition().y,
                    port->GetFacingAngle() + (port->IsLHS() ? -kSlant : kSlant));
}

ktPlanRect VqMonitor::GetBoundingRect() const {
    return {0, kHeadSize / 2, kStemLength + kHeadSize, -kHeadSize / 2};
}

bool VqMonitor::ContainsLocal(const ktPlanPoint& point, double) const {
    const auto [along, across] = point;
    return (along >= 0 && along <= kStemLength && std::abs(across) <= kStemWidth / 2) ||
           std::hypot(along - kStemLength - kHeadSize / 2, across) <= kHeadSize / 2;
}

void VqMonitor::OnEvent(ktEvent& event, int datum) {
    if (event.id != VQEVT_INSTRUMENT_INSERTED) return VqAttachment::OnEvent(event, datum);
    if (!instrumentlist.SuitsMonitor()) return error.set("Incorrect type of instrument for the monitor!\n");
    const ktChange change(*this);
    UpdateRunMembers();
}

void VqMonitor::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqAttachment::CopyFrom(source, map);
    CopyLines(*this, source, kSpectrum);
    instrumentlist.CopyFrom(static_cast<const VqMonitor&>(source).instrumentlist);
}

bool VqMonitor::WriteContent(FBuff& out) {
    WriteName(out);
    WritePlace(out);
    AppendBlock(out, instrumentlist, &InstrumentList::WriteBlock);
    return kSpectrum.Write(out, *this);
}

bool VqMonitor::ReadContent(TextBlock& in) {
    TextBlock instruments;
    if (!ReadName(in) || !ReadPlace(in) ||
        !LoadNestedBlock(in, instruments, "Failed to load InstrumentList text block!"))
        return false;
    if (!instrumentlist.ReadBlock(instruments))
        return ktRefuseLine("Invalid InstrumentList parameter(s) of %s\n", getClassName());
    return kSpectrum.Read(in, *this) ||
           ktRefuseLine("Invalid %s parameters in line:\n   %s   required format: // enablespecmeas\n", getClassName(),
                        in.getLastLine());
}

void VqMonitor::OnPublish() {
    ktAppObject::OnPublish();
    PublishName(GetTypeName());
    PublishVar("instrumentlist", instrumentlist, "instrument list of the monitor");
    ktPublishInRange(*this, "enablespecmeas", enablespecmeas, {0, 2},
                     "0=off 1=out 2=in; enables spectrum measurement for given direction");
    PublishPlaceCommands();
}
