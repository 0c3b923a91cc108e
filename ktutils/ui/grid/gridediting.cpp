// The grid's selection and the life of an edit. Any event that is sent from here may clear the grid.

#include <gtk/gtk.h>

#include "ui/grid/cellhandlers.h"
#include "ui/grid/propertygrid.h"

namespace {

/// The list that drops down from a choice takes the keyboard, so that the grid's own window seems to be left.
bool IsListOpen(const wxWindow* editor) {
    if (!editor || !GTK_IS_COMBO_BOX(editor->GetHandle())) return false;
    gboolean shown = FALSE;
    g_object_get(editor->GetHandle(), "popup-shown", &shown, nullptr);
    return shown;
}

}  // namespace

wxPropEditor::EventResult wxPropEditor::SendEvent(wxEventType type, Row* row) {
    const unsigned generation = generation_;
    wxPropEditorEvent event(type, GetId(), row);
    event.SetEventObject(this);
    ProcessWindowEvent(event);
    return {.allowed = event.IsAllowed(), .rowsSurvived = generation == generation_};
}

void wxPropEditor::ReportStatus() const {
    if (statusListener_) statusListener_();
}

// Selection

void wxPropEditor::SetSelection(Row* row) {
    if (!SelectItem(row)) return;
    if (!editing_) ShowEditor();
    if (HasFlag(wxPROPEDITOR_EDIT_ON_SELECT)) StartEdit();
}

void wxPropEditor::UnsetSelection() {
    if (IsInDialog() || IsListOpen(editor_)) return;
    if (!EndEdit()) EndEdit(true);
    HideEditor();
    RefreshRow(std::exchange(selection_, nullptr));
    ReportStatus();
}

bool wxPropEditor::GetSelectionName(wxString& name) const {
    if (selection_) name = selection_->GetName();
    return selection_;
}

/// True when the selection may now be edited: it is the row, or the move was vetoed.
bool wxPropEditor::SelectItem(Row* row) {
    if (!row || !row->IsSelectable() || IsInDialog()) return false;
    if (row == selection_) return true;

    const unsigned generation = generation_;
    if (const EventResult changing = SendEvent(wxEVT_PROPEDITOR_SEL_CHANGING, row); !changing)
        return changing.rowsSurvived;
    if (!EndEdit() || generation != generation_) return false;

    HideEditor();
    RefreshRow(std::exchange(selection_, nullptr));
    for (Row* above = row->GetParent(); above; above = above->GetParent()) ExpandRow(above);
    selection_ = row;
    EnsureVisible(row);
    RefreshRow(row);
    ReportStatus();
    return SendEvent(wxEVT_PROPEDITOR_SEL_CHANGED, row).rowsSurvived;
}

void wxPropEditor::SelectItemByPos(const wxPoint& point) {
    Row* row = HitTestRow(point);
    if (!row) {
        if (EndEdit()) UnsetSelection();
        return;
    }
    if (!row->IsSelectable()) {
        EndEdit();
        return;
    }
    const unsigned generation = generation_;
    SelectItem(row);
    const bool refilled = generation != generation_;
    if (refilled) SelectItem(HitTestRow(point));
}

// The editing control

void wxPropEditor::ShowEditor() {
    HideEditor();
    if (!selection_ || !SendEvent(wxEVT_PROPEDITOR_SHOW_EDITOR, selection_).rowsSurvived || !selection_) return;

    DataType* type = FindDataType(selection_->GetValue()->GetName());
    if (!type || !PrepareControl(*type, *selection_->GetValue())) return;
    activeHandler_ = type->handler.get();
    editor_ = type->control;
    LoadEditor();
    StyleEditor();
    PlaceEditor();
    editor_->Show();
}

void wxPropEditor::LoadEditor() {
    activeHandler_->GetEditor(*selection_->GetValue(), this);
    if (auto* field = dynamic_cast<wxTextCtrl*>(editor_); field && !editing_) field->SetInsertionPoint(0);
}

void wxPropEditor::PlaceEditor() {
    if (!editor_) return;
    constexpr int kSmallestWidth = 40;
    wxRect rect = GetControlRect(GetCellRect(GetRowRect(selection_), kValueColumn));
    rect.width = std::max(rect.width, kSmallestWidth);
    editor_->SetSize(rect, wxSIZE_ALLOW_MINUS_ONE);
}

/// Drops an open edit.
void wxPropEditor::HideEditor() {
    if (!editor_) return;
    TakeFocusFromEditor();
    std::exchange(editor_, nullptr)->Hide();
    activeHandler_ = nullptr;
    editing_ = false;
    wrongEntry_.clear();
    RefreshRow(selection_);
}

// The focus is asked of and given through GTK where the window may be inactive: the toolkit knows no focus there, and
// its SetFocus would pull the window to the front.

bool wxPropEditor::EditorHasFocus() const {
    return editor_ && gtk_container_get_focus_child(GTK_CONTAINER(m_wxwindow)) == editor_->GetHandle();
}

void wxPropEditor::TakeFocusFromEditor() {
    if (EditorHasFocus()) gtk_widget_grab_focus(m_wxwindow);
}

void wxPropEditor::FocusEditor() {
    if (!editor_ || EditorHasFocus()) return;
    if (editor_->IsThisEnabled())
        editor_->SetFocus();
    else
        SetFocus();
}

// Editing

bool wxPropEditor::StartEdit() {
    if (!BeginEdit()) return false;
    FocusEditor();
    return true;
}

/// Opens the edit unless it is open.
bool wxPropEditor::BeginEdit() {
    if (!editor_) return false;
    if (!editing_) editing_ = SendEvent(wxEVT_PROPEDITOR_START_EDIT, selection_) && editor_;
    return editing_;
}

bool wxPropEditor::IsInDialog() const {
    return activeHandler_ && activeHandler_->IsInDialog();
}

bool wxPropEditor::EndEdit(bool cancel) {
    if (!editing_ || IsInDialog()) return true;
    if (!cancel && !AcceptEntry()) {
        EnsureVisible(selection_);
        FocusEditor();
        return false;
    }

    // The edit is over before anyone hears of it, so handlers are free to end edits and to move the selection.
    Row* row = selection_;
    editing_ = false;
    TakeFocusFromEditor();
    SetWrongEntry({});
    LoadEditor();
    Refresh();  // handlers lock and change other rows directly
    if (cancel || SendEvent(wxEVT_PROPEDITOR_CHANGED, row).rowsSurvived) SendEvent(wxEVT_PROPEDITOR_END_EDIT, row);
    if (editor_ && !editing_) SetRowValue(selection_, GetRowValue(selection_));  // they may change this row as well
    return true;
}

bool wxPropEditor::AcceptEntry() {
    if (!activeHandler_->IsModified()) return true;

    wxPropCellValue value = *selection_->GetValue();
    wxString fault;
    if (!activeHandler_->AcceptChanges(&value))
        fault = activeHandler_->DescribeWrongEntry();
    else if (entryCheck_)
        fault = entryCheck_(selection_, value);

    if (fault.empty()) selection_->SetValue(value);
    SetWrongEntry(fault);
    return fault.empty();
}

void wxPropEditor::SetWrongEntry(const wxString& message) {
    if (message == wrongEntry_) return;
    wrongEntry_ = message;
    StyleEditor();
    ReportStatus();
}

void wxPropEditor::NotifyChanged() {
    if (!editing_) return;
    Refresh();
    SendEvent(wxEVT_PROPEDITOR_CHANGED, selection_);
}
