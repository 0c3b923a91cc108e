#pragma once

#include <optional>
#include <vector>

#include "ui/dialogs/ddialog.h"
#include "wx/tdtw/analysis/oscopeanalyser.h"

class ScopePlotPanel;

/// The page that shows a facet power as a trace, as an eye diagram or as histograms of its pulses.
class OScopePanel : public DPanel {
public:
    OScopePanel(wxWindow* parent, const TDist& settings, const TDRunData& run, OScopeSettings& scope);

    void SetData() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

private:
    std::optional<OScopeAnalyser> Analyse();
    void Plot();
    void ShowStatistics();

    const TDist& settings_;
    const TDRunData& run_;
    OScopeSettings& scope_;
    std::vector<const Instrument*> powers_;
    int plotChoice_ = 0;  ///< 0 for trace or eye; else a PulseQuantity, from 1
    ScopePlotPanel* screen_;
};

/// Mean and spread of each quantity of an analysis.
class OScopeAnalResultsDlg : public DDialog {
public:
    OScopeAnalResultsDlg(wxWindow* parent, const OScopeAnalyser& analysis);
};
