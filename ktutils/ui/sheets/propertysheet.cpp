#include "ui/sheets/propertysheet.h"

#include <wx/msgdlg.h>

#include "common/errors/kterror.h"
#include "common/text/ktstring.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/wxtext.h"

/// The panel of a sheet: refilling it goes through the sheet's SetData.
class PropertyEditorEdPnl : public PropertyEditorPnl {
public:
    PropertyEditorEdPnl(ktPropertyEditor& sheet, bool unitsColumn)
        : PropertyEditorPnl(&sheet, 0, 0, unitsColumn), sheet_(sheet) {}

    void SetData() override { sheet_.SetData(); }

private:
    ktPropertyEditor& sheet_;
};

// Not bound, so that the tables of derived sheets come first.
// clang-format off
wxBEGIN_EVENT_TABLE(ktPropertyEditor, wxDialog)
    EVT_CLOSE(ktPropertyEditor::OnClose)
    EVT_PROPEDITOR(wxEVT_PROPEDITOR_CLOSE, ktPropertyEditor::OnPropEditorClose)
wxEND_EVENT_TABLE();
// clang-format on

// As the only child, the panel is made to fill the dialog.
ktPropertyEditor::ktPropertyEditor(wxWindow* parent, const wxString& title, const wxPoint& position, bool unitsColumn)
    : wxDialog(parent, wxID_ANY, title, position, wxDefaultSize, wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER),
      panel_(new PropertyEditorEdPnl(*this, unitsColumn)),
      requestedPosition_(position) {}

bool ktPropertyEditor::Execute(bool readOnly) {
    panel_->Execute(readOnly);
    SetMinClientSize(panel_->GetEffectiveMinSize());
    SetClientSize(panel_->GetBestSize());
    ktPlaceDialog(*this, requestedPosition_);
    panel_->SetFocus();
    loop_.Run(*this);
    return getDirty() && !givenUp_;
}

void ktPropertyEditor::GetData() {
    panel_->GetData();
}

void ktPropertyEditor::SetData() {
    panel_->PropertyEditorPnl::SetData();
}

void ktPropertyEditor::OnClose(wxCloseEvent& event) {
    if (!panel_->CloseCell() && event.CanVeto()) return event.Veto();
    panel_->UnsetSelection();
    GetData();
    givenUp_ = !IsAccepted();
    if (givenUp_ && event.CanVeto() && !AsksToGiveUp()) return event.Veto();
    error.display();
    if (loop_.IsRunning())
        loop_.End();
    else
        Hide();
}

bool ktPropertyEditor::IsAccepted() {
    if (getDirty()) ApplyRows();
    return !error && (!closeCheck_ || closeCheck_());
}

/// Shows why they are refused. Without Cancel, this question is the only way out for who cannot mend them.
bool ktPropertyEditor::AsksToGiveUp() {
    const wxString reason = ToWx(error.chars(true)).Strip(wxString::both);
    wxMessageDialog question(this, reason, GetTitle(), wxYES_NO | wxICON_EXCLAMATION);
    question.SetYesNoLabels("&Back to the Sheet", "&Discard All Changes");
    return question.ShowModal() == wxID_NO;
}

void ktPropertyEditor::OnPropEditorClose(wxPropEditorEvent&) {
    Close();
}
