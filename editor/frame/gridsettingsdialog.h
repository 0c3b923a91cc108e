#pragma once

#include "editor/document/ktdevice.h"
#include "ui/dialogs/ddialog.h"

/// Edits copies of a document's grid and snap settings.
class ktGridSettingsDialog : public DDialog {
public:
    ktGridSettingsDialog(wxWindow* parent, const wxPoint& position, const ktGridSettings& grid,
                         const ktSnapSettings& snap);

    const ktGridSettings& GetGridSettings() const { return grid_; }
    const ktSnapSettings& GetSnapSettings() const { return snap_; }
    double GetGridSpacingZ() const { return grid_.spacingz; }
    double GetGridSpacingX() const { return grid_.spacingx; }
    double GetSnapSpacingZ() const { return snap_.spacingz; }
    double GetSnapSpacingX() const { return snap_.spacingx; }
    /// The statements that give the document these settings; empty when it has them.
    KTString GetChangeScript(const ktDevice& device) const;

    bool CheckEntries() override;

private:
    ktGridSettings grid_;
    ktSnapSettings snap_;
};
