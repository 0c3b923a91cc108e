#pragma once

#include "ui/dialogs/ddialog.h"

class SSAnalyser;
class TDist;
class TDRunData;

/// Edits the settings of the small-signal analysis, and shows what its analyser holds.
class SmallSigDlg : public DDialog {
public:
    SmallSigDlg(wxWindow* parent, TDist& settings, TDRunData& run);

    void GetData() override;
    void SetData() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

private:
    void PlotAMResponse();

    TDist& settings_;
    SSAnalyser& analyser_;
};
