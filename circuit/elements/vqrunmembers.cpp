#include "circuit/elements/vqrunmembers.h"

#include <optional>

#include "wx/tdtw/instruments/instrumentlist.h"

namespace {

/// Nothing for the kinds that no list accepts.
std::optional<VqInstrumentGroup> GroupOf(InstrumentType type) {
    using enum VqInstrumentGroup;
    switch (type) {
        case InstrumentType::facetPower: return kPortPower;
        case InstrumentType::facetWavelength: return kPortWavelength;
        case InstrumentType::smsr: return kSideModeSuppression;
        case InstrumentType::quantumEfficiency: return kQuantumEfficiency;
        case InstrumentType::junctionN: return kCarrierDensity;
        case InstrumentType::junctionG: return kGain;
        case InstrumentType::junctionT: return kTemperature;
        case InstrumentType::junctionI: return kJunctionCurrent;
        case InstrumentType::junctionJ: return kJunctionCurrentDensity;
        case InstrumentType::junctionV: return kJunctionVoltage;
        default: return std::nullopt;
    }
}

}  // namespace

void VqRunMembers::Add(const InstrumentList& list) {
    for (const auto& instrument : list)
        if (const auto group = GroupOf(instrument->GetType())) Add(*group, *instrument);
}
