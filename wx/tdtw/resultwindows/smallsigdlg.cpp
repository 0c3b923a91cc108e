#include "wx/tdtw/resultwindows/smallsigdlg.h"

#include "ui/charts/lines/vzchart.h"
#include "wx/tdtw/analysis/ssanalyser.h"
#include "wx/tdtw/calculator/tdrundata.h"
#include "wx/tdtw/calculator/tdsettings.h"
#include "wx/tdtw/resultwindows/resultcharts.h"
#include "wx/tdtw/resultwindows/resultcontrols.h"

SmallSigDlg::SmallSigDlg(wxWindow* parent, TDist& settings, TDRunData& run)
    : DDialog(parent, "IDD_SSIGPANEL"), settings_(settings), analyser_(run.GetSSAnalyser()) {
    DConnect(analyser_.linewidth, "IDC_LINEWIDTH", "%.6g");
    DConnect(analyser_.amlresponse, "IDC_AMLHSRESP", "%.6g");
    DConnect(analyser_.amrresponse, "IDC_AMRHSRESP", "%.6g");
    DConnect(analyser_.fmresponse, "IDC_FMRESP", "%.6g");
    DConnect(analyser_.message, "IDC_MSGBOX");

    SSist& sweep = settings.smallSignal;
    DConnect(sweep.fStart, "IDC_FSTART", "%.6g");
    DConnect(sweep.fEnd, "IDC_FEND", "%.6g");
    DConnect(sweep.nfStep, "IDC_FSTEP");
    DConnect(sweep.logarithmicStep, "IDC_LOGSTEP");
    DConnect(sweep.nsponMode, "IDC_NSPONMODE");
    DConnect(sweep.settleTime, "IDC_SETTLETIME", "%.6g");
    DConnect(sweep.settleTol, "IDC_SETTLETOL", "%.6g");
    DConnect(sweep.fdFac, "IDC_FDFAC", "%.6g");
}

void SmallSigDlg::GetData() {
    DDialog::GetData();
    if (const int chosen = GetRadioButtonSel("IDC_SIGNALCHOICE"); chosen >= 0)
        settings_.smallSignal.modulatedSignal = chosen + 1;
}

void SmallSigDlg::SetData() {
    std::vector<KTString> signals;
    for (int i = 1; i <= settings_.signals.size(); ++i) signals.push_back(ktFormat("signal%d", i));
    FillItems(*this, "IDC_SIGNALCHOICE", signals, settings_.smallSignal.modulatedSignal - 1);
    DDialog::SetData();
}

void SmallSigDlg::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (!name.StartsWith("IDC_CALC")) {
        DDialog::OnCommand(control, name, event);
    } else if (TakeEntries(*this)) {
        if (name == "IDC_CALCLF") analyser_.Run();
        if (name == "IDC_CALCAM") PlotAMResponse();
        SetData();
    }
    error.display();
}

void SmallSigDlg::PlotAMResponse() {
    std::vector<float> megahertz;
    for (const double frequency : analyser_.frequencies) megahertz.push_back(static_cast<float>(frequency / 1e6));
    const std::vector<float> response(analyser_.amResponse.begin(), analyser_.amResponse.end());
    NewResultChart(this, "AM Response", {"mod freq (MHz)", megahertz}, {{"AM response (W/A)", response}}).Plot();
}
