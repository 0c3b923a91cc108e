#pragma once

#include "wx/wglib/panels/wgpanels.h"
#include "wx/wglib/shapes/mwgholeyfibre.h"

class MWGuide;
class PolygonPanel;
class RixProfilePanel;
class wxNotebook;

std::vector<std::string> GetAlignmentTexts();

/// The four pages of one shape: position, outline, index profile and mesh hints.
class MWGShapePanel : public WGPanel {
public:
    /// The guide is a dialog's working copy, and `shape` one of its shapes or null; it is read anew at each transfer.
    MWGShapePanel(wxWindow* parent, MWGuide& guide, MWGShape* const& shape);

    void SetupWindow() override;
    void SetData() override;
    void GetData() override;
    bool CheckEntries() override;

    /// See RixProfilePanel.
    void SetTemperature(double temperature);

private:
    void ConnectHoleyFibre();
    DPanel& GetGeometryPanel() const;
    void LoadGeometry();
    void StoreGeometry();

    MWGShape* const& shape_;

    // What the controls are bound to: one copy serves for all that shapes have in common and for a fibre's lattice.
    MWGHoleyFibre copy_;
    ktParameter<double> width_, height_;

    wxNotebook* pages_;
    WGPanel* sizePanel_;
    PolygonPanel* polygonPanel_;
    WGPanel* fibrePanel_;
    RixProfilePanel* profilePanel_;
};
