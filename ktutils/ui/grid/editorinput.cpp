#include "ui/grid/editorinput.h"

#include <wx/choice.h>
#include <wx/textctrl.h>

#include "ui/grid/propertygrid.h"

namespace {

/// Shift+Home and Shift+End select text and Alt+Down opens a choice: those stay with the control.
bool LeavesRow(const wxKeyEvent& event) {
    if (event.GetKeyCode() == WXK_TAB) return !event.HasModifiers();
    return !event.HasAnyModifiers() && event.IsKeyInCategory(WXK_CATEGORY_NAVIGATION) &&
           event.GetKeyCode() != WXK_LEFT && event.GetKeyCode() != WXK_NUMPAD_LEFT && event.GetKeyCode() != WXK_RIGHT &&
           event.GetKeyCode() != WXK_NUMPAD_RIGHT;
}

}  // namespace

wxPropEditorEvtHandler::wxPropEditorEvtHandler(wxPropEditor* grid, wxWindow* editor) : grid_(grid), editor_(editor) {
    editor->Bind(wxEVT_CHAR_HOOK, &wxPropEditorEvtHandler::OnKeyDown, this);
    editor->Bind(wxEVT_SET_FOCUS, &wxPropEditorEvtHandler::OnUse, this);
    editor->Bind(wxEVT_TEXT, &wxPropEditorEvtHandler::OnUse, this);
    editor->Bind(wxEVT_CHOICE, [this](wxCommandEvent& event) {
        OnUse(event);
        // A label that was picked is a whole entry: the rows that depend on it follow at once.
        if (grid_->GetEditorControl() == editor_) grid_->EndEdit();
    });
    editor->Bind(wxEVT_MOUSEWHEEL, &wxPropEditorEvtHandler::OnWheel, this);
}

void wxPropEditorEvtHandler::OnKeyDown(wxKeyEvent& event) {
    const int key = event.GetKeyCode();
    if (key == WXK_ESCAPE) {
        grid_->EndEdit(true);
    } else if (key == WXK_RETURN || key == WXK_NUMPAD_ENTER) {
        grid_->EndEdit();
    } else if (LeavesRow(event)) {
        if (grid_->EndEdit() && grid_->GetSelection()) grid_->ProcessKey(event);
    } else {
        event.Skip();
    }
}

void wxPropEditorEvtHandler::OnUse(wxEvent& event) {
    // The windows above hear of entries through the grid's events, not through the control's commands.
    event.Skip(!event.IsCommandEvent());
    if (grid_->GetEditorControl() == editor_ && !grid_->BeginEdit()) grid_->TakeFocusFromEditor();
}

/// A choice that passes under the pointer while the grid scrolls would otherwise change its value.
void wxPropEditorEvtHandler::OnWheel(wxMouseEvent& event) {
    if (event.GetWheelAxis() != wxMOUSE_WHEEL_VERTICAL || event.GetWheelDelta() == 0) return;
    grid_->ScrollLines(-event.GetWheelRotation() * event.GetLinesPerAction() / event.GetWheelDelta());
}
