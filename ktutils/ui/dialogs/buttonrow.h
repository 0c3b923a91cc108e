#pragma once

#include <wx/dialog.h>

#include <vector>

struct ktDialogButton {
    int id;
    wxString label;
};

/// Completes a dialog that is built in code: puts the buttons in a row under `content`, the first as the default, then
/// sizes the dialog and places it (see ktPlaceDialog).
void ktFinishDialog(wxDialog& dialog, wxSizer* content, const wxPoint& position,
                    const std::vector<ktDialogButton>& buttons = {{wxID_OK, "OK"}, {wxID_CANCEL, "Cancel"}});

/// For a dialog without a Cancel button, which the toolkit does not close on Escape.
void ktCloseOnEscape(wxDialog& dialog);
