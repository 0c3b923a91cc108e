#include "wx/tdtw/resultwindows/lifitpanel.h"

#include "ui/charts/lines/vzchart.h"
#include "wx/tdtw/analysis/lifit.h"
#include "wx/tdtw/calculator/tdrundata.h"
#include "wx/tdtw/resultwindows/resultcharts.h"
#include "wx/tdtw/resultwindows/resultcontrols.h"
#include "wx/wglib/plots/wgwindows.h"

LIFitPanel::LIFitPanel(wxWindow* parent, const RunList<Instrument>& instruments, TDRunData& run)
    : DPanel(parent, "IDD_LIFIT"), instruments_(instruments), fit_(run.GetLIFit()) {
    constexpr int kFirst = 1, kKeep = -1;
    fit_.ChooseDefaultInstruments(instruments[fit_.currinstidx] ? kKeep : kFirst,
                                  instruments[fit_.powrinstidx] ? kKeep : kFirst);
    DConnect(plotLife_, "IDC_PLOTLIFE");
    DConnectLimit(fit_.imin, "IDC_IMIN");
    DConnectLimit(fit_.imax, "IDC_IMAX");
    DConnect(fit_.ith, "IDC_ITH", "%.6g");
    DConnect(fit_.dqe, "IDC_DQE", "%.6g");
    DConnect(fit_.epsSat, "IDC_EPSSAT", "%.6g");
    DConnect(fit_.idelay, "IDC_DELAY", "%.6g");
    DConnect(fit_.rmsErr, "IDC_RMSERR", "%.6g");
    DConnect(status_, "IDC_STATUS");
}

void LIFitPanel::GetData() {
    fit_.currinstidx = GetRadioButtonSel("IDC_CURRINSTCHOICE") + 1;
    fit_.powrinstidx = GetRadioButtonSel("IDC_POWRINSTCHOICE") + 1;
    DPanel::GetData();
}

void LIFitPanel::SetData() {
    std::vector<KTString> names;
    for (const Instrument* instrument : instruments_) names.push_back(instrument->getValueName());
    FillItems(*this, "IDC_CURRINSTCHOICE", names, fit_.currinstidx - 1);
    FillItems(*this, "IDC_POWRINSTCHOICE", names, fit_.powrinstidx - 1);
    status_ = fit_.GetStatusText();
    DPanel::SetData();
}

void LIFitPanel::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (name == "IDC_RUNFIT")
        RunFit();
    else if (name == "IDC_PLOT")
        PlotFit();
    else
        DPanel::OnCommand(control, name, event);
    error.display();
}

void LIFitPanel::RunFit() {
    if (!TakeEntries(*this)) return;
    fit_.CollectData();
    fit_.Fit();
    SetData();
}

void LIFitPanel::PlotFit() {
    if (!TakeEntries(*this)) return;
    if (fit_.GetStatus() == LIFit::Status::none) return error.set("No fit available!\n");

    const std::vector<float> currents(fit_.GetCurrents().begin(), fit_.GetCurrents().end());
    const std::vector<float> powers(fit_.GetPowers().begin(), fit_.GetPowers().end());
    std::vector<float> fitted;
    for (const double current : fit_.GetCurrents()) fitted.push_back(static_cast<float>(fit_.FitPower(current)));

    vzChart& chart =
        NewResultChart(GetPlotParent(wxGetTopLevelParent(this), plotLife_), "LI Fit", {"input [mA]", currents},
                       {{"simulation output [mW]", powers}, {"fitted output", fitted}});
    chart.SetOneYScale(true);
    chart.Plot();
}
