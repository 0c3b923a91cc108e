#include "wx/tdtw/calculator/scriptnames.h"

#include "circuit/document/vqdevice.h"
#include "circuit/elements/vqcontact.h"
#include "circuit/elements/vqelecdrive.h"
#include "circuit/elements/vqmonitor.h"
#include "circuit/elements/vqoptosource.h"
#include "circuit/sections/vqwgsection.h"

namespace {

KTString Fault(const char* builder, const char* reason) {
    CodeError(ktFormat("::%s : %s", builder, reason), __FILE__, __LINE__);
    return "";
}

constexpr char kNotFound[] = "object can not be found";
constexpr char kWrongKind[] = "Incorrect type of object found";

/// By identity, since names need not be unique.
const VqObject* FindHolder(const VqDevice& circuit, const RunMember& member) {
    const auto* holder = dynamic_cast<const VqObject*>(member.GetOwner());
    return holder && holder->GetCircuit() == &circuit ? holder : nullptr;
}

const InstrumentList* FindListOf(const VqObject& holder) {
    if (const auto* monitor = dynamic_cast<const VqMonitor*>(&holder)) return &monitor->instrumentlist;
    if (const auto* section = dynamic_cast<const VqWGSection*>(&holder)) return &section->instrumentlist;
    return nullptr;
}

/// The name under which the holder publishes one of its fixed instruments; null for any other.
const char* FindMemberName(const VqObject& holder, const Instrument* instrument) {
    if (const auto* contact = dynamic_cast<const VqContact*>(&holder)) {
        if (instrument == &contact->voltinst) return "voltinst";
        if (instrument == &contact->currinst) return "currinst";
        if (instrument == &contact->junciinst) return "junciinst";
    } else if (const auto* drive = dynamic_cast<const VqElecDrive*>(&holder)) {
        if (instrument == &drive->voltinst) return "voltinst";
        if (instrument == &drive->currinst) return "currinst";
    } else if (const auto* source = dynamic_cast<const VqOptoSource*>(&holder)) {
        if (instrument == &source->powerinst) return "powerinst";
        if (instrument == &source->lambdainst) return "lambdainst";
    }
    return nullptr;
}

}  // namespace

KTString GetSigCmdLineName(const VqDevice& circuit, const TDsignal& signal) {
    const VqObject* holder = FindHolder(circuit, signal);
    if (dynamic_cast<const VqElecDrive*>(holder)) return holder->GetPath() + ".elecsig";
    if (dynamic_cast<const VqOptoSource*>(holder)) return holder->GetPath() + ".optosig";
    return Fault("GetSigCmdLineName", holder ? kWrongKind : kNotFound);
}

KTString GetOptoSigCmdLineName(const VqDevice& circuit, const OptoSignal& signal) {
    return GetSigCmdLineName(circuit, signal.powerSignal);
}

KTString GetInstCmdLineName(const VqDevice& circuit, const Instrument& instrument) {
    const VqObject* holder = FindHolder(circuit, instrument);
    if (!holder) return Fault("GetInstCmdLineName", kNotFound);
    if (const char* name = FindMemberName(*holder, &instrument)) return holder->GetPath() + "." + name;

    const InstrumentList* list = FindListOf(*holder);
    if (!list) return Fault("GetInstCmdLineName", kWrongKind);
    const int position = list->GetIndex(&instrument);
    return position > 0 ? holder->GetPath() + ktFormat(".instrumentlist.list[%d]", position) : KTString("");
}

KTString GetObjCmdLineName(const VqDevice& circuit, const Instrument& instrument) {
    const VqObject* holder = FindHolder(circuit, instrument);
    return holder ? holder->GetPath() : Fault("GetObjCmdLineName", kNotFound);
}
