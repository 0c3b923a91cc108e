#include "wx/tdtw/resultwindows/oscopepanel.h"

#include <wx/sizer.h>

#include <algorithm>

#include "wx/tdtw/calculator/tdsettings.h"
#include "wx/tdtw/instruments/portinstruments.h"
#include "wx/tdtw/resultwindows/resultcontrols.h"
#include "wx/tdtw/resultwindows/scopeplotpanel.h"

OScopePanel::OScopePanel(wxWindow* parent, const TDist& settings, const TDRunData& run, OScopeSettings& scope)
    : DPanel(parent, "IDD_EYEDIAGRAM"), settings_(settings), run_(run), scope_(scope) {
    for (const Instrument* instrument : settings.instruments) {
        if (dynamic_cast<const FacetPInstrument*>(instrument)) powers_.push_back(instrument);
    }
    wxWindow* place = FindChild("IDC_PLOTRECT");
    screen_ = new ScopePlotPanel(this);
    screen_->SetMinSize(place->GetMinSize());
    GetSizer()->Replace(place, screen_, true);
    place->Destroy();

    DConnect(plotChoice_, "IDC_PLOTCHOICE");
    DConnect(scope.instrument, "IDC_INSTRUMENTCHOICE");
    DConnect(scope.trigger, "IDC_SYNCTRIGGER");
    DConnect(scope.phaseShift, "IDC_PHASESHIFT", "%.7g");
    DConnect(scope.period, "IDC_PERIOD", "%.7g");
    DConnectLimit(scope.xMin, "IDC_GRAPHMINX");
    DConnectLimit(scope.xMax, "IDC_GRAPHMAXX");
    DConnectLimit(scope.yMin, "IDC_GRAPHMINY");
    DConnectLimit(scope.yMax, "IDC_GRAPHMAXY");
    DConnectLimit(scope.startTime, "IDC_MINT");
    DConnectLimit(scope.endTime, "IDC_MAXT");
    DConnectLimit(scope.switchLevel, "IDC_SWITCHLEVEL");
    DConnect(scope.numBins, "IDC_NUMBINS");
}

void OScopePanel::SetData() {
    const auto fill = [this](const char* control, const std::vector<KTString>& items, int& selected) {
        selected = std::max(std::min(selected, static_cast<int>(items.size()) - 1), 0);
        FillItems(*this, control, items, selected);
    };
    std::vector<KTString> instruments;
    for (const Instrument* instrument : powers_) instruments.push_back(instrument->getValueName());
    fill("IDC_INSTRUMENTCHOICE", instruments, scope_.instrument);
    std::vector<KTString> triggers{"None (Single Scan)", "Display Instrument", "Manual Period"};
    for (const TDsignal* signal : settings_.signals) triggers.emplace_back(signal->OwnerText());
    fill("IDC_SYNCTRIGGER", triggers, scope_.trigger);

    FindChild("IDC_PERIOD")->Enable(scope_.trigger == kManualPeriod);
    for (const char* control : {"IDC_PHASESHIFT", "IDC_SWITCHLEVEL", "IDC_NUMBINS", "IDC_PLOTCHOICE"})
        FindChild(control)->Enable(scope_.trigger != kSingleScan);
    DPanel::SetData();
}

void OScopePanel::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    if (name == "IDC_PLOT" || name == "IDC_PLOTCHOICE" || name == "IDC_INSTRUMENTCHOICE" || name == "IDC_SYNCTRIGGER")
        Plot();
    else if (name == "IDC_STATISTICS")
        ShowStatistics();
    else
        DPanel::OnCommand(control, name, event);
    error.display();
}

/// By what the controls hold now.
std::optional<OScopeAnalyser> OScopePanel::Analyse() {
    if (!TakeEntries(*this)) return {};
    if (scope_.trigger == kSingleScan) plotChoice_ = 0;

    std::optional<OScopeAnalyser> analysis;
    if (powers_.empty())
        error.set("No Facet-Power Instruments found!\n");
    else
        analysis = OScopeAnalyser::Analyse(ScopeTrace::Of(*powers_.at(scope_.instrument), run_), scope_, settings_);
    SetData();
    return analysis;
}

void OScopePanel::Plot() {
    const std::optional<OScopeAnalyser> analysis = Analyse();
    std::optional<PulseQuantity> histogram;
    if (plotChoice_ > 0) histogram = static_cast<PulseQuantity>(plotChoice_ - 1);
    if (const auto range = analysis ? analysis->GetPlotRange(histogram, scope_) : std::nullopt)
        screen_->Replot(*analysis, histogram, *range);
    else
        screen_->Clear();  // else the last plot would pass for that of the present settings
}

void OScopePanel::ShowStatistics() {
    if (const std::optional<OScopeAnalyser> analysis = Analyse()) OScopeAnalResultsDlg(this, *analysis).DoExecute();
}

OScopeAnalResultsDlg::OScopeAnalResultsDlg(wxWindow* parent, const OScopeAnalyser& analysis)
    : DDialog(parent, "IDD_PULSEANALYSIS") {
    constexpr std::pair<PulseQuantity, const char*> kRows[] = {
        {kTurnOnTime, "IDC_TON"}, {kTurnOffTime, "IDC_TOFF"},   {kOnLevel, "IDC_PON"},      {kOffLevel, "IDC_POFF"},
        {kPulseWidth, "IDC_TW"},  {kPulseEnergy, "IDC_EPULSE"}, {kPeakPower, "IDC_PKPULSE"}};
    for (const auto& [quantity, control] : kRows) {
        const PulseHistogram& histogram = analysis.GetHistogram(quantity);
        const auto text = [&](double value) {
            return histogram.GetNumSamples() > 0 ? ktFormat("%.7g", value) : KTString("none");
        };
        SetDlgItemText(std::string(control) + "VALUE", text(histogram.GetMean()));
        SetDlgItemText(std::string(control) + "RMS", text(histogram.GetRms()));
    }
}
