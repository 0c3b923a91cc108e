#pragma once

#include "ui/dialogs/ddialog.h"

class TDFrame;

/// The calculator window's page for how a run begins and what noise it has. It also saves the state of a run.
class TDStatePanel : public DPanel {
public:
    TDStatePanel(wxWindow* parent, TDFrame& frame);

    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;
    /// All but the button that saves a state.
    void EnableSettings(bool enable);

private:
    void SaveState();
    void BrowseForState();

    TDFrame& frame_;
};
