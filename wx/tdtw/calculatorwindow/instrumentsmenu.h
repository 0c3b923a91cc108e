#pragma once

#include <wx/menu.h>

#include <span>

class Instrument;

/// One item for each instrument, marked by whether it has readings.
class InstrumentsMenu : public wxMenu {
public:
    /// The ids of the items; instruments beyond the last are left out.
    static constexpr int kFirstId = 1001;
    static constexpr int kLastId = 1101;

    explicit InstrumentsMenu(std::span<const Instrument* const> instruments);
};
