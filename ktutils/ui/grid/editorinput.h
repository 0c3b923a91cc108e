#pragma once

#include <wx/event.h>
#include <wx/string.h>

class wxPropEditor;

/// Watches one editing control for its grid: takes the keys that end an edit, and opens the edit when the user goes
/// straight into the control.
class wxPropEditorEvtHandler : public wxEvtHandler {
public:
    wxPropEditorEvtHandler(wxPropEditor* grid, wxWindow* editor);

    void OnKeyDown(wxKeyEvent& event);
    /// Typing into the grid's selected row begins an edit that replaces its value. False when the key types nothing.
    static bool BeginByTyping(wxPropEditor& grid, wxKeyEvent& character);

private:
    void TypeFirst(wxKeyEvent& character);
    bool ChooseByTyping(const wxKeyEvent& event);
    void OnUse(wxEvent& event);
    void OnWheel(wxMouseEvent& event);

    wxPropEditor* grid_;
    wxWindow* editor_;
    wxString typedLabel_;
};
