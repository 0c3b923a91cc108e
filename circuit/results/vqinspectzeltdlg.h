#pragma once

#include "ui/dialogs/ddialog.h"
#include "wx/tdtw/states/zprofiles.h"

/// Lists the active layers of one cross-section of a computed section, and plots the state across one of them.
class VqInspectZEltDlg : public DDialog {
public:
    /// The section counts from 1 in the device; the fraction is of its length.
    VqInspectZEltDlg(wxWindow* parent, const CLDevice& device, int section, double zFraction);

    void SetData() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

private:
    void PlotProfile(LayerQuantity quantity, float scale, const char* title);

    const CLDevice& device_;
    int section_;
    double zFraction_;
    bool plotLife_ = false;
};
