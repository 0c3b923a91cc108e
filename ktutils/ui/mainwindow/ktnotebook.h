#pragma once

#include <wx/notebook.h>

/// The notebook of the project pane. Where its tabs do not fit, only the selected one shows its title beside its icon.
class ktNotebook : public wxNotebook {
public:
    ktNotebook(wxWindow* parent, wxWindowID id, const wxPoint& position = wxDefaultPosition,
               const wxSize& size = wxDefaultSize, long style = 0, const wxString& name = "notebook");

private:
    void FitTabs();

    wxDECLARE_ABSTRACT_CLASS(ktNotebook);
};
