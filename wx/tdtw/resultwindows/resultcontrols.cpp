#include "wx/tdtw/resultwindows/resultcontrols.h"

#include <wx/ctrlsub.h>

#include "ui/dialogs/ddialogb.h"
#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/calculator/tdrundata.h"
#include "wx/tdtw/instruments/instrument.h"

bool TakeEntries(DDialogB& window) {
    if (!window.CheckEntries()) return false;
    window.GetData();
    return !error;
}

void FillItems(DDialogB& window, const char* control, const std::vector<KTString>& items, int selected) {
    auto& list = dynamic_cast<wxItemContainer&>(*window.FindChild(control));
    wxArrayString texts;
    for (const KTString& item : items) texts.Add(ToWx(item.Str()));
    // Filling it anew would scroll it, and spoil a double click.
    if (texts != list.GetStrings()) list.Set(texts);
    if (selected < 0 || selected >= std::ssize(items)) selected = wxNOT_FOUND;
    if (selected != list.GetSelection()) list.SetSelection(selected);
}

bool HasReadings(const Instrument& instrument) {
    return instrument.IsPrepared() && instrument.GetLastPoint() > 1;
}

KTString GetInstrumentEntry(const Instrument& instrument) {
    return ktFormat("%2s %s", HasReadings(instrument) ? "OK" : "!!", instrument.getValueName().Chars());
}

std::vector<MonitorMode> ListMonitorModes(const TDRunData& run) {
    std::vector<MonitorMode> modes;
    for (int number = 1; number <= run.monitors.size(); ++number) {
        const CLMonitorRef& monitor = run.monitors[number];
        for (int mode = 1; mode <= monitor.numModes; ++mode) {
            const KTString suffix =
                mode <= monitor.numTEModes ? ktFormat(": TE-%d", mode) : ktFormat(": TM-%d", mode - monitor.numTEModes);
            modes.push_back({number, mode, monitor.name + suffix});
        }
    }
    return modes;
}

std::vector<KTString> LabelsOf(const std::vector<MonitorMode>& modes) {
    std::vector<KTString> labels;
    for (const MonitorMode& mode : modes) labels.push_back(mode.label);
    return labels;
}
