#pragma once

#include <memory>
#include <vector>

#include "wx/tdtw/instruments/instrument.h"

/// A class of instruments. instrumentkinds.cpp has a line for each.
struct InstrumentKind {
    /// The list that takes such instruments; the others are members of drives, contacts and sources.
    enum class Home { kMember, kSection, kMonitor };

    const ktClassInfo* (*classInfo)();
    std::unique_ptr<Instrument> (*create)();
    Home home;
    const char* keyword;  ///< in records and statements
    const char* name;     ///< "Junction Carrier Density"; null for a kind without a sheet
    const char* label;    ///< where a kind is chosen
    const char* help;     ///< the settings in a record
};

/// In the order in which they are offered, and listed in a run.
std::vector<const InstrumentKind*> GetInstrumentKinds(InstrumentKind::Home home);
/// The kind whose keyword, in any case, is the first word of the text; else null.
std::unique_ptr<Instrument> CreateInstrumentByName(const char* text);
