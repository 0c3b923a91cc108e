#pragma once

// The instruments that every contact, drive or source has, each with a switch. Its class lists them once, in a table,
// from which their owner, their place in a run, their copies and their lines in records follow.

#include "circuit/elements/vqrunmembers.h"
#include "common/files/textblock.h"
#include "common/records/recordline.h"
#include "wx/tdtw/instruments/instrument.h"

template <class Owner, class Kind>
struct VqMeter {
    Kind Owner::*instrument;
    bool Owner::*enabled;
    VqInstrumentGroup group;
    const char* label;  ///< in the record
};

/// For the constructor; `name` is the owner's own member.
void AdoptMeters(auto& owner, const KTString& name, const auto& meters) {
    for (const auto& meter : meters) (owner.*meter.instrument).SetOwner(owner, name);
}

void CollectMeters(VqRunMembers& members, auto& owner, const auto& meters) {
    for (const auto& meter : meters)
        if (owner.*meter.enabled) members.Add(meter.group, owner.*meter.instrument);
}

template <class Owner>
void CopyMeters(Owner& to, const Owner& from, const auto& meters) {
    for (const auto& meter : meters) (to.*meter.instrument).CopyFrom(from.*meter.instrument);
}

/// The lines "label: settings".
void WriteMeters(FBuff& out, const auto& owner, const auto& meters) {
    for (const auto& meter : meters)
        out.Append(KTString(meter.label) + ": " + (owner.*meter.instrument).WriteLine() + "\n");
}

/// Refuses a line with another quantity than the instrument has. The complaint goes before " of <label>".
template <class Kind>
bool ReadMeters(TextBlock& in, auto& owner, const auto& meters, int Kind::*quantity, const char* complaint) {
    for (const auto& meter : meters) {
        Kind& instrument = owner.*meter.instrument;
        const int own = instrument.*quantity;
        const KTString line = in.EOB() ? "" : Trimmed(in.gets());
        const bool isRead = line.Contains(' ') && instrument.ReadLine(KTString(line.After(' ')));
        if (!isRead || instrument.*quantity != own)
            return ktRefuseLine("%s of %s\n   of %s in line:\n   %s", complaint, meter.label, owner.getClassName(),
                                in.getLastLine());
    }
    return true;
}
