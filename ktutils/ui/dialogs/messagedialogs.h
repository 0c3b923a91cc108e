/*
 * Declares wxDialog classes that take their whole content in the constructor. A caller constructs
 * one, runs ShowModal, and on wxID_OK asks the getter, if there is one, while the object still
 * exists. The message without buttons differs: nothing in it ends it, so its lifetime is that of
 * the work it announces. Pointers to controls are kept only where a getter needs them, and the
 * dialog owns those controls as its children.
 */
#pragma once

// Small dialogs that need no layout. ShowModal answers wxID_OK for the first button and wxID_CANCEL for the last.

#include <wx/dialog.h>

#include <vector>

#include "ui/toolkit/windowdisabler.h"

class wxRadioButton;
class wxTextCtrl;

// Closing the window answers wxID_CANCEL, so the caller can tell it from a press of the button.
class ktOneButtonDialog : public wxDialog {
public:
    ktOneButtonDialog(wxWindow* parent, const wxString& caption, const wxString& message, const wxString& label,
                      const wxPoint& pos = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                      long style = wxDEFAULT_DIALOG_STYLE);
};

class ktTwoButtonDialog : public wxDialog {
public:
    ktTwoButtonDialog(wxWindow* parent, const wxString& caption, const wxString& message, const wxString& firstLabel,
                      const wxString& secondLabel, const wxPoint& pos = wxDefaultPosition,
                      const wxSize& size = wxDefaultSize, long style = wxDEFAULT_DIALOG_STYLE);
};

class ktThreeButtonDialog : public wxDialog {
public:
    // Both the id of the middle button and the answer of ShowModal when it is pressed, so it must
    // differ from wxID_OK and wxID_CANCEL.
    static constexpr int kMiddleButtonId = 100;

    ktThreeButtonDialog(wxWindow* parent, const wxString& caption, const wxString& message, const wxString& firstLabel,
                        const wxString& middleLabel, const wxString& lastLabel, const wxPoint& pos = wxDefaultPosition,
                        const wxSize& size = wxDefaultSize, long style = wxDEFAULT_DIALOG_STYLE);

    void OnMiddleButton(wxCommandEvent& event);
};

/// A message to show while work goes on. The other windows are disabled for as long as it exists.
class ktNoButtonMessageDialog : public wxDialog {
public:
    ktNoButtonMessageDialog(wxWindow* parent, const wxString& caption, const wxString& message,
                            const wxPoint& pos = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                            long style = wxDEFAULT_DIALOG_STYLE);

private:
    // As a member it is constructed after the wxDialog base and destroyed before it, so the
    // disabling ends while this window still exists.
    ktWindowDisabler disabler_;
};

// The first choice is checked when the dialog opens.
class ktRadioChoiceDialog : public wxDialog {
public:
    ktRadioChoiceDialog(wxWindow* parent, const wxString& caption, const wxArrayString& choices,
                        const wxPoint& pos = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                        long style = wxDEFAULT_DIALOG_STYLE);

    /// Counts from 0; -1 when there are no choices.
    int GetSelection() const;

private:
    // In the order of the choices, so a position here is the number that GetSelection answers.
    std::vector<wxRadioButton*> buttons_;
};

/// Shows a long text that cannot be edited.
class ktTextDialog : public wxDialog {
public:
    ktTextDialog(wxWindow* parent, const wxString& caption, const wxString& text, bool fixedFont,
                 const wxPoint& pos = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                 long style = wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER);
};

class ktTextEntryDialog : public wxDialog {
public:
    // The default text is shown selected, ready to be typed over.
    ktTextEntryDialog(wxWindow* parent, const wxString& caption, const wxString& message, const wxString& defaultText,
                      const wxPoint& pos = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                      long style = wxDEFAULT_DIALOG_STYLE);

    wxString GetText() const;

private:
    wxTextCtrl* field_;
};

// Works like ktTextEntryDialog, but the field starts empty and hides what is typed.
class ktPasswordEntryDialog : public wxDialog {
public:
    ktPasswordEntryDialog(wxWindow* parent, const wxString& caption, const wxString& message,
                          const wxPoint& pos = wxDefaultPosition, const wxSize& size = wxDefaultSize,
                          long style = wxDEFAULT_DIALOG_STYLE);

    wxString GetPassword() const;

private:
    wxTextCtrl* field_;
};
