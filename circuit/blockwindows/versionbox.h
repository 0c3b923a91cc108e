#pragma once

#include <wx/panel.h>

#include "ui/mainwindow/useractions.h"

class wxTextCtrl;

/// The field and the "Set" button for the version number of a building block or of a library.
class VqVersionBox : public wxPanel {
public:
    /// `node` is a VqBB or a VqBBLibProject.
    VqVersionBox(wxWindow* parent, const wxString& title, ktProjectNode& node, int fieldId, int buttonId);

    /// Puts the node's version into the field.
    void ShowVersion();
    /// For typing that no "Set" has followed. Without any, shows what a script may have changed.
    void TakeEntry();

private:
    double GetVersion() const;
    void SetVersion();

    WatchedNode node_;
    wxTextCtrl* field_;
};
