#include "editor/frame/gridsettingsdialog.h"

#include <cmath>

#include "common/commands/statement.h"
#include "ui/toolkit/placement.h"

ktGridSettingsDialog::ktGridSettingsDialog(wxWindow* parent, const wxPoint& position, const ktGridSettings& grid,
                                           const ktSnapSettings& snap)
    : DDialog(parent, "IDD_GRIDSETTINGS"), grid_(grid), snap_(snap) {
    DConnect(grid_.shown, "IDC_SHOWGRID");
    DConnect(grid_.linesshown, "IDC_SHOWGRIDLINES");
    DConnect(grid_.linesminorshown, "IDC_SHOWMINORLINES");
    DConnect(grid_.spacingz, "IDC_GRIDSPACINGZ");
    DConnect(grid_.spacingx, "IDC_GRIDSPACINGX");
    DConnect(snap_.enabled, "IDC_SNAPOBJECTS");
    DConnect(snap_.spacingz, "IDC_SNAPSPACINGZ");
    DConnect(snap_.spacingx, "IDC_SNAPSPACINGX");
    FindChild("IDC_SHOWGRID")->SetFocus();
    ktPlaceDialog(*this, position);
}

void ktGridSettingsDialog::GetData() {
    const std::pair<double&, double> spacings[] = {{grid_.spacingz, grid_.spacingz},
                                                   {grid_.spacingx, grid_.spacingx},
                                                   {snap_.spacingz, snap_.spacingz},
                                                   {snap_.spacingx, snap_.spacingx}};
    DDialog::GetData();
    for (const auto& [spacing, before] : spacings)
        if (!(spacing > 0 && std::isfinite(spacing))) spacing = before;
}

KTString ktGridSettingsDialog::GetChangeScript(const ktDevice& device) const {
    const KTString path = device.GetPath();
    const auto setGrid = [&](const ktGridSettings& grid) {
        return Call(path, "setgrid", int{grid.shown}, int{grid.linesshown}, int{grid.linesminorshown}, grid.spacingz,
                    grid.spacingx);
    };
    const auto setSnap = [&](const ktSnapSettings& snap) {
        return Call(path, "setsnap", int{snap.enabled}, snap.spacingz, snap.spacingx);
    };

    KTString script = "";
    if (setGrid(grid_) != setGrid(device.GetGridSettings())) script += setGrid(grid_) + "\n";
    if (setSnap(snap_) != setSnap(device.GetSnapSettings())) script += setSnap(snap_) + "\n";
    return script;
}
