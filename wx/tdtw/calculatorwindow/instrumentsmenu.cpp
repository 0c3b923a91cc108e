#include "wx/tdtw/calculatorwindow/instrumentsmenu.h"

#include <wx/control.h>

#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/resultwindows/resultcontrols.h"

InstrumentsMenu::InstrumentsMenu(std::span<const Instrument* const> instruments) {
    for (int id = kFirstId; const Instrument* instrument : instruments) {
        if (id <= kLastId) Append(id++, wxControl::EscapeMnemonics(ToWx(GetInstrumentEntry(*instrument).Str())));
    }
}
