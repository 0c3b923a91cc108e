#pragma once

#include <wx/dialog.h>
#include <wx/textctrl.h>

#include <vector>

class KtCommandCompletionBox;
class wxListBox;

/// The position of the first character from `start` on that is no ASCII letter, digit or "_".
std::size_t ktEndOfIdentifier(const wxString& text, std::size_t start = 0);

/// The text line of the completion box; its keys steer the box.
class CompletionBoxLineCtrl : public wxTextCtrl {
public:
    CompletionBoxLineCtrl(wxWindow* parent, int id, const wxString& text, KtCommandCompletionBox* box);

    void OnKeyDown(wxKeyEvent& event);
    void OnChar(wxKeyEvent& event);

private:
    KtCommandCompletionBox* box_;
};

/// The pop-up in which the user picks one of several completions. ShowModal answers wxID_OK when one was picked.
class KtCommandCompletionBox : public wxDialog {
public:
    static constexpr int kListId = 100;
    static constexpr int kLineId = 101;

    /// Each candidate is a name followed by its details. A box `above` the input has its text line at the bottom.
    KtCommandCompletionBox(wxWindow* parent, const wxString& title, const wxString& initialText, const wxFont& font,
                           const wxArrayString& candidates, const wxPoint& position, const wxSize& size, bool above);

    /// Runs a box at the caret of the control; empty when the user cancels.
    static wxString AskAtCaret(wxTextCtrl& control, const wxString& stub, const wxArrayString& candidates);

    wxString getCompletedCommand() const { return line_->GetValue(); }
    void SetCommandText(const wxString& text);

    void OnMoveToEnd(bool toEnd);
    void OnMoveSelection(bool up);
    /// Ends with the selected name or, once a "(" or "[" was typed, with the typed text.
    void OnEnter(wxCommandEvent& event);
    /// Ends with the selected name followed by the character.
    void OnEnterPressed(char c);
    void OnEscape() { EndDialog(wxID_CANCEL); }
    void OnListBox(wxCommandEvent& event);
    void OnListBoxDblClick(wxCommandEvent& event);
    void OnText(wxCommandEvent&) { OnLineTextChanged(); }
    void OnLineTextChanged() { FindClosestMatch(); }

protected:
    /// Selects the first name that has the longest beginning in common with the typed text, ignoring case.
    void FindClosestMatch();

private:
    void Fill(const wxArrayString& candidates);
    void Arrange(bool above);
    void SelectRow(int row);
    void TakeSelectedName();
    void ShowDetails();

    CompletionBoxLineCtrl* line_;
    wxListBox* names_;
    std::vector<wxString> details_;
    wxTextCtrl* detailsView_;
};
