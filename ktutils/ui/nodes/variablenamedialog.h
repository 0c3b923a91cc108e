#pragma once

#include <wx/dialog.h>

class ktNameSpace;
class wxStaticText;
class wxTextCtrl;

/// Asks for the name of a variable. It ends with wxID_OK only for a well-formed name that is free in the name space
/// and its parents, and with wxID_CANCEL for the initial one.
class ktVariableNameDialog : public wxDialog {
public:
    ktVariableNameDialog(const ktNameSpace* nameSpace, wxWindow* parent, const wxString& caption,
                         const wxString& initialName, const wxPoint& position = wxDefaultPosition);

    wxString GetVariableName() const;
    /// Why the name was refused; empty before that.
    wxString GetMessage() const;

    void OnOK(wxCommandEvent& event);

private:
    void AskAgain(const wxString& prompt, const wxString& message);

    const ktNameSpace* nameSpace_;
    wxString initialName_;
    wxStaticText* prompt_;
    wxTextCtrl* field_;
    wxStaticText* message_;
};
