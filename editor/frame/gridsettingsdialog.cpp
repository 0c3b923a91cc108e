/*
 * Connects eight dialog controls to private copies of the grid and snap settings, rejects spacings
 * that are not positive, and expresses what differs from a document as script statements.
 * CheckEntries reads the controls into the copies before it tests them, so the getters and
 * GetChangeScript reflect the entries after it has run. Nothing here changes the document: the
 * caller receives the statements as text.
 */
#include "editor/frame/gridsettingsdialog.h"

#include "common/commands/statement.h"
#include "ui/dialogs/controls.h"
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

bool ktGridSettingsDialog::CheckEntries() {
    if (!DDialog::CheckEntries()) return false;
    // Has to precede the table, which copies the four numbers rather than referring to them.
    GetData();
    const std::pair<double, const char*> spacings[] = {{grid_.spacingz, "IDC_GRIDSPACINGZ"},
                                                       {grid_.spacingx, "IDC_GRIDSPACINGX"},
                                                       {snap_.spacingz, "IDC_SNAPSPACINGZ"},
                                                       {snap_.spacingx, "IDC_SNAPSPACINGX"}};
    // Written as a negated comparison so that NaN is refused too; the first bad spacing in table
    // order ends the check.
    for (const auto& [spacing, control] : spacings)
        if (!(spacing > 0)) return RefuseEntry(*FindChild(control), "A spacing must be greater than 0.");
    return true;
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
    // Comparing finished statements means that only a difference visible in the script counts. If
    // just a snap spacing was edited, the script is a single setsnap line.
    if (setGrid(grid_) != setGrid(device.GetGridSettings())) script += setGrid(grid_) + "\n";
    if (setSnap(snap_) != setSnap(device.GetSnapSettings())) script += setSnap(snap_) + "\n";
    return script;
}
