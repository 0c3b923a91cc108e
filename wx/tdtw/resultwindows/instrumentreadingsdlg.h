#pragma once

#include "common/text/ktstring.h"
#include "ui/dialogs/ddialog.h"
#include "wx/tdtw/signals/runmember.h"

class Instrument;
class TDRunData;

/// The page that plots an instrument against time or another instrument, and exports the fields at the monitors.
class InstrumentReadingsDlg : public DPanel {
public:
    /// `selected` counts from 1; 0 takes the first instrument.
    InstrumentReadingsDlg(wxWindow* parent, const RunList<Instrument>& instruments, const TDRunData& run, int selected);

    void GetData() override;
    void SetData() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

private:
    void PlotInstrument();
    void ChooseX(int position);
    void ExportRawMonitor();

    const RunList<Instrument>& instruments_;
    const TDRunData& run_;
    int selected_;
    int xChoice_ = 0;  ///< an instrument, from 1; 0 for the time
    KTString xText_;
    int rawMonitor_ = 0;
    int rawForm_ = 0;
    bool plotLife_ = false;
};
