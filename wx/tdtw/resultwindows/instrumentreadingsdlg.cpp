#include "wx/tdtw/resultwindows/instrumentreadingsdlg.h"

#include "ui/charts/lines/vzchart.h"
#include "ui/toolkit/savedialog.h"
#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/calculator/tdrundata.h"
#include "wx/tdtw/instruments/instrument.h"
#include "wx/tdtw/resultwindows/resultcharts.h"
#include "wx/tdtw/resultwindows/resultcontrols.h"
#include "wx/wglib/plots/wgwindows.h"

InstrumentReadingsDlg::InstrumentReadingsDlg(wxWindow* parent, const RunList<Instrument>& instruments,
                                             const TDRunData& run, int selected)
    : DPanel(parent, "IDD_INSTRUMENTREADINGS"), instruments_(instruments), run_(run), selected_(std::max(selected, 1)) {
    DConnect(plotLife_, "IDC_PLOTLIFE");
    DConnect(xText_, "IDC_XCHOICESTRING");
    DConnect(rawMonitor_, "IDC_RAWMONITOR");
    DConnect(rawForm_, "IDC_RAWFORM");
}

void InstrumentReadingsDlg::GetData() {
    DPanel::GetData();
    selected_ = GetRadioButtonSel("IDC_INSTRUMENTLIST") + 1;
}

void InstrumentReadingsDlg::SetData() {
    std::vector<KTString> entries;
    for (const Instrument* instrument : instruments_) entries.push_back(GetInstrumentEntry(*instrument));
    FillItems(*this, "IDC_INSTRUMENTLIST", entries, selected_ - 1);
    xText_ = instruments_[xChoice_] ? instruments_[xChoice_]->getValueName() : KTString("time/ns");

    const std::vector<MonitorMode> modes = ListMonitorModes(run_);
    FillItems(*this, "IDC_RAWMONITOR", LabelsOf(modes), rawMonitor_);
    DPanel::SetData();
}

void InstrumentReadingsDlg::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (name == "IDC_PLOT" || event.GetEventType() == wxEVT_LISTBOX_DCLICK)
        PlotInstrument();
    else if (name == "IDC_EXPORTRAWDATA")
        ExportRawMonitor();
    else if (name == "IDC_XTOTIME")
        ChooseX(0);
    else if (name == "IDC_XTOCHOICE")
        ChooseX(GetRadioButtonSel("IDC_INSTRUMENTLIST") + 1);
    else
        DPanel::OnCommand(control, name, event);
    error.display();
}

void InstrumentReadingsDlg::ChooseX(int position) {
    GetData();
    xChoice_ = position;
    SetData();
}

void InstrumentReadingsDlg::PlotInstrument() {
    GetData();
    const Instrument* y = instruments_[selected_];
    const Instrument* x = instruments_[xChoice_];
    if (instruments_.empty())
        return error.set("The circuit has no instruments. Please add one to a monitor, section or drive.\n");
    if (!y) return error.set("Please select an instrument.\n");
    for (const Instrument* each : {y, x}) {
        if (each && !HasReadings(*each))
            return error.set("\"%s\" has no readings. Please check its settings, the warnings and the output step.\n",
                             each->getValueName().Chars());
    }
    NewResultChart(GetPlotParent(wxGetTopLevelParent(this), plotLife_), "Instrument Data",
                   {xText_, x ? x->GetValues() : y->GetTimes()}, {{y->getValueName(), y->GetValues()}})
        .Plot();
}

void InstrumentReadingsDlg::ExportRawMonitor() {
    GetData();
    const std::vector<MonitorMode> modes = ListMonitorModes(run_);
    if (modes.empty()) return error.set("No field was recorded. Please enable spectral measurements in a monitor.\n");
    const auto file = ktAskSaveFile(this, {.title = "Enter export filename"});
    if (!file) return;
    const MonitorMode& chosen = modes.at(rawMonitor_);
    run_.WriteMonitorRecord(chosen.monitor, chosen.mode,
                            rawForm_ == 1 ? MonitorFormat::magnitudeAndPhase : MonitorFormat::realAndImaginary,
                            FromWx(file->path).c_str());
}
