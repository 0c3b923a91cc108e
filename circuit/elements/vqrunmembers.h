#pragma once

#include <utility>
#include <vector>

class Instrument;
class InstrumentList;
class OptoSignal;
class TDsignal;

/// A run lists its instruments group by group, in this order, and those of a list by their kinds.
enum class VqInstrumentGroup {
    kDriveCurrent,
    kDriveVoltage,
    kSourcePower,
    kSourceWavelength,
    kOfMonitors,
    kContactVoltage,
    kContactCurrent,
    kContactJunctionCurrent,
    kOfSections,
};

/// The signals and the enabled instruments of some objects of a circuit, which stay their owners.
struct VqRunMembers {
    bool operator==(const VqRunMembers&) const = default;

    bool IsEmpty() const { return driveSignals.empty() && sourceSignals.empty() && instruments.empty(); }
    void Add(VqInstrumentGroup group, Instrument& instrument) { instruments.emplace_back(group, &instrument); }
    void Add(VqInstrumentGroup group, const InstrumentList& list);

    std::vector<TDsignal*> driveSignals;
    std::vector<OptoSignal*> sourceSignals;
    std::vector<std::pair<VqInstrumentGroup, Instrument*>> instruments;
};
