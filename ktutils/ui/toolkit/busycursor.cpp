/*
 * Pairs the toolkit's begin and end calls, remembering whether a top-level window existed at
 * construction.
 */
#include "ui/toolkit/busycursor.h"

#include <wx/app.h>
#include <wx/utils.h>
#include <wx/window.h>

BusyCursor::BusyCursor() : shown_(!wxTopLevelWindows.empty()) {
    if (shown_) wxBeginBusyCursor();
}

BusyCursor::~BusyCursor() {
    if (shown_) wxEndBusyCursor();
}
