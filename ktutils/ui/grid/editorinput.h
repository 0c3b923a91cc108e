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

private:
    bool ChooseByTyping(const wxKeyEvent& event);
    void OnUse(wxEvent& event);
    void OnWheel(wxMouseEvent& event);

    wxPropEditor* grid_;
    wxWindow* editor_;
    wxString typedLabel_;
};
