#include "ui/grid/editorinput.h"

#include <wx/choice.h>
#include <wx/textctrl.h>

#include <algorithm>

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

/// Takes the next label that begins with what was typed; what no label begins with starts anew with the last letter.
/// False when the key types nothing into a choice.
bool wxPropEditorEvtHandler::ChooseByTyping(const wxKeyEvent& event) {
    auto* choice = dynamic_cast<wxChoice*>(editor_);
    const wxChar letter = event.GetUnicodeKey();
    if (!choice || choice->IsEmpty() || letter <= WXK_SPACE || letter == WXK_DELETE || event.HasModifiers())
        return false;

    const int count = static_cast<int>(choice->GetCount()), chosen = std::max(choice->GetSelection(), 0);
    const wxString longer = typedLabel_ + letter;
    for (const wxString& typed : {longer, wxString(letter)}) {
        for (int step = typed.length() > 1 ? 0 : 1; step <= count; ++step) {
            const int item = (chosen + step) % count;
            if (!choice->GetString(item).Lower().StartsWith(typed.Lower())) continue;
            typedLabel_ = typed;
            choice->SetSelection(item);
            return true;
        }
    }
    return true;
}

void wxPropEditorEvtHandler::OnKeyDown(wxKeyEvent& event) {
    const int key = event.GetKeyCode();
    if (key == WXK_ESCAPE) {
        grid_->EndEdit(true);
    } else if (key == WXK_RETURN || key == WXK_NUMPAD_ENTER) {
        grid_->EndEdit();
    } else if (LeavesRow(event)) {
        if (grid_->EndEdit() && grid_->GetSelection()) grid_->ProcessKey(event);
    } else if (!ChooseByTyping(event)) {
        event.Skip();
    }
}

bool wxPropEditorEvtHandler::BeginByTyping(wxPropEditor& grid, wxKeyEvent& character) {
    const wxChar typed = character.GetUnicodeKey();
    const wxPropEditorRow* row = grid.GetSelection();
    if (typed <= WXK_SPACE || typed == WXK_DELETE || character.HasModifiers() || !row || row->IsReadOnly())
        return false;
    if (!grid.GetEditorControl()) grid.ShowEditor();
    if (!grid.StartEdit()) return false;
    grid.FindDataType(row->GetValue()->GetName())->controlInput->TypeFirst(character);
    return true;
}

void wxPropEditorEvtHandler::TypeFirst(wxKeyEvent& character) {
    if (auto* field = dynamic_cast<wxTextCtrl*>(editor_)) {
        field->SetValue(wxString(character.GetUnicodeKey()));
        field->SetInsertionPointEnd();
    } else if (!ChooseByTyping(character)) {
        editor_->ProcessWindowEvent(character);
    }
}

void wxPropEditorEvtHandler::OnUse(wxEvent& event) {
    typedLabel_.clear();
    // The windows above hear of entries through the grid's events, not through the control's commands.
    event.Skip(!event.IsCommandEvent());
    if (grid_->GetEditorControl() == editor_ && !grid_->BeginEdit()) grid_->TakeFocusFromEditor();
}

/// A choice that passes under the pointer while the grid scrolls would otherwise change its value.
void wxPropEditorEvtHandler::OnWheel(wxMouseEvent& event) {
    if (event.GetWheelAxis() != wxMOUSE_WHEEL_VERTICAL || event.GetWheelDelta() == 0) return;
    grid_->ScrollLines(-event.GetWheelRotation() * event.GetLinesPerAction() / event.GetWheelDelta());
}
