/*
 * Opens the toolkit's colour dialog on a colour and keeps the dialog's data between calls.
 */
#include "ui/charts/engine/vzcolouredit.h"

#include <wx/colordlg.h>

#include <optional>

bool vzColourEdit(wxWindow* parent, vzColour& colour) {
    static std::optional<wxColourData> remembered;
    const wxColour given(colour.red, colour.green, colour.blue);
    // The colour of the first call alone enters custom slot 0.
    if (!remembered) remembered.emplace().SetCustomColour(0, given);
    remembered->SetColour(given);

    wxColourDialog dialog(parent, &*remembered);
    const bool accepted = dialog.ShowModal() == wxID_OK;
    // Copied before the result is looked at, so custom colours that the dialog holds are kept
    // after Cancel too.
    remembered = dialog.GetColourData();
    if (!accepted) return false;
    const wxColour& chosen = remembered->GetColour();
    colour = {chosen.Red(), chosen.Green(), chosen.Blue(), colour.transparent != 0};
    return true;
}
