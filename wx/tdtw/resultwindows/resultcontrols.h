#pragma once

// What the calculator window and the result windows share in filling and reading their controls.

#include <vector>

#include "common/text/ktstring.h"

class DDialogB;
class Instrument;
class TDRunData;

/// Reads the controls back, unless one holds a wrong entry: the user is then told so.
bool TakeEntries(DDialogB& window);

/// Gives a list box or a choice these items, and selects one of them (from 0), or none for one that it lacks.
void FillItems(DDialogB& window, const char* control, const std::vector<KTString>& items, int selected);

bool HasReadings(const Instrument& instrument);
/// Its name behind a mark that tells whether it has readings.
KTString GetInstrumentEntry(const Instrument& instrument);

/// One mode of a port whose field a run has recorded. Both numbers count from 1.
struct MonitorMode {
    int monitor;
    int mode;
    KTString label;
};

std::vector<MonitorMode> ListMonitorModes(const TDRunData& run);
std::vector<KTString> LabelsOf(const std::vector<MonitorMode>& modes);
