#pragma once

#include <vector>

#include "ui/dialogs/ddialog.h"
#include "wx/tdtw/gratings/gratingcoupling.h"

class GratingDefFrame;

/// The page that computes what the selected profile couples in a rectangular guide, layer by layer.
class GratingCalcPanel : public DPanel {
public:
    GratingCalcPanel(wxWindow* parent, GratingDefFrame& frame);

    /// They belong to the set as it was.
    void DropResults() { layers_.clear(); }
    /// Gives the node the waveguide's name.
    void GetData() override;
    void SetData() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

private:
    void Calculate();
    void ShowWaveguide();
    void ShowLayer(const CouplingLayer& layer);

    GratingDefFrame& frame_;
    KTString rwgName_;
    std::vector<CouplingLayer> layers_;
    int shownLayer_ = 1;  ///< from 1
    int shownProfile_ = 0;
    bool polar_ = false;
};
