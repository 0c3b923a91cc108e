#include "ui/sheets/listeditordialog.h"

#include <wx/sizer.h>

#include "ui/grid/propertygrid.h"
#include "ui/toolkit/placement.h"

ktHomoListDialogBase::ktHomoListDialogBase(wxWindow* parent, const wxString& title, const wxPoint& position,
                                           const wxSize& size, long style)
    : wxDialog(parent, wxID_ANY, title, position, size, style), requestedPosition_(position) {
    // Bound before the editor's own handler, so it runs after the editor has stored its item.
    Bind(wxEVT_CLOSE_WINDOW, &ktHomoListDialogBase::OnClose, this);
    Bind(wxEVT_PROPEDITOR_CLOSE, [this](wxPropEditorEvent&) { Close(); });
    Bind(wxEVT_CHAR_HOOK, &ktHomoListDialogBase::OnCharHook, this);
}

bool ktHomoListDialogBase::Run(ktHomoListEditorBase& editor, bool modal) {
    editor.SetupWindow();
    wxSize size = GetClientSize();
    size.IncTo(GetSizer()->GetMinSize());
    SetClientSize(size);
    ktPlaceDialog(*this, requestedPosition_);

    modal_ = modal;
    if (!modal) {
        Show();
        return false;
    }
    loop_.Run(*this);
    return editor.getDirty();
}

void ktHomoListDialogBase::OnClose(wxCloseEvent&) {
    if (modal_)
        loop_.End();
    else
        Destroy();
}

/// Escape closes from the list and the buttons as it does from the grid.
void ktHomoListDialogBase::OnCharHook(wxKeyEvent& event) {
    if (event.GetKeyCode() == WXK_ESCAPE && !dynamic_cast<wxPropEditor*>(event.GetEventObject()))
        Close();
    else
        event.Skip();
}
