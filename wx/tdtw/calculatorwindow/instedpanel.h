#pragma once

#include "ui/dialogs/ddialog.h"

class TDFrame;

/// The calculator window's list of all instruments of the circuit, from which each can be edited.
class InstEdPanel : public DPanel {
public:
    InstEdPanel(wxWindow* parent, TDFrame& frame);

    void SetData() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

private:
    void EditInstrument();

    TDFrame& frame_;
    int position_ = 1;  ///< from 1; kept while the list is rebuilt
};
