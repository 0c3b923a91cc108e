/*
 * Shows the active layers at one position along a section as a table, and plots density, current
 * or temperature across the chosen layer. SetData fills the table, and the index of the chosen row
 * is the layer number that PlotProfile uses. A button's command sets the quantity and its scale;
 * failures on the way are left in error and displayed at the end of OnCommand.
 */
#include "circuit/results/vqinspectzeltdlg.h"

#include "common/errors/kterror.h"
#include "ui/charts/lines/vzchart.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/resultwindows/resultcharts.h"
#include "wx/tdtw/resultwindows/resultcontrols.h"
#include "wx/wglib/plots/wgwindows.h"

// The dialog keeps a reference to the device, which must outlive it.
VqInspectZEltDlg::VqInspectZEltDlg(wxWindow* parent, const CLDevice& device, int section, double zFraction)
    : DDialog(parent, "IDD_EDXSEC"), device_(device), section_(section), zFraction_(zFraction) {
    SetTitle(GetTitle() + ": " + ToWx(device.getSec(section)->name));
    DConnect(zFraction_, "IDC_ZFRAC", "%.7g");
    DConnect(plotLife_, "IDC_PLOTLIFE");
    // The columns are padded with spaces, so they line up only in a fixed-pitch font.
    FindChild("IDC_ACTIVELAYERS")->SetFont(ktFixedPitchFont());
}

/// Row 0 of the table is its heading, so that row k is layer k.
void VqInspectZEltDlg::SetData() {
    std::vector<KTString> rows;
    if (const std::optional<ZElt> zCell = device_.GetZEltStateAt(section_, zFraction_)) {
        rows.push_back(ktFormat("%-2s %8s %8s %8s %8s", "N", "x1", "x2", "y", "dy"));
        for (int i = 1; const ALDscr& layer : zCell->dscr.layers)
            rows.push_back(
                ktFormat("%-2d %8.5g %8.5g %8.5g %8.5g", i++, layer.xStart, layer.xEnd, layer.y, layer.thickness));
    }
    FillItems(*this, "IDC_ACTIVELAYERS", rows, 1);
    DDialog::SetData();
}

void VqInspectZEltDlg::OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) {
    // One per µm³ is 1e12 per cm³, so 1e-6 turns a density of 2e6 per µm³ into 2 on an axis in
    // 1e18/cm3. In the same way, A/µm² times 1e8 is A/cm².
    if (name == "IDC_NEPROFILE")
        PlotProfile(LayerQuantity::carrierDensity, 1e-6f, "carrier density (1e18/cm3)");
    else if (name == "IDC_IPROFILE")
        PlotProfile(LayerQuantity::currentDensity, 1e8f, "current density (A/cm2)");
    else if (name == "IDC_TPROFILE")
        PlotProfile(LayerQuantity::temperature, 1, "temperature (Celsius)");
    else
        DDialog::OnCommand(control, name, event);
    error.display();
}

void VqInspectZEltDlg::PlotProfile(LayerQuantity quantity, float scale, const char* title) {
    const int layer = GetRadioButtonSel("IDC_ACTIVELAYERS");
    // Row 0 is the heading and names no layer.
    if (layer < 1) return error.set("Please select an active layer.\n");
    std::vector<float> x, y;
    // The entries are taken first, so that the profile is computed for the fraction now typed in.
    if (!TakeEntries(*this) || !GetZEltLayerProfile(x, y, quantity, section_, zFraction_, layer, device_, scale))
        return;

    // From the middle of the guide, as in the table.
    const double leftEdge = device_.GetZEltStateAt(section_, zFraction_)->dscr.layers[layer - 1].xStart;
    // With a left edge at -1, a position of 0.25 becomes -0.75.
    for (float& position : x) position += static_cast<float>(leftEdge);
    NewResultChart(GetPlotParent(this, plotLife_), "X Section: " + device_.getSec(section_)->name,
                   {"x-position (µm)", x}, {{title, y}})
        .Plot();
}
