#pragma once

#include <wx/textctrl.h>
#include <wx/timer.h>

#include <deque>
#include <memory>

#include "ui/scripting/inputprocessor.h"

struct ktCommandWindowStyle;

/// Gives a multi-line text control, and the text it has, the font and the colours.
void ktApplyCommandWindowStyle(wxTextCtrl& control, const ktCommandWindowStyle& style);

/// The command window: a console whose output scrolls away above the input, which follows a prompt.
/// Enter runs the input, Ctrl+Enter continues it on a new line, Ctrl+Up and Ctrl+Down recall earlier lines, Tab
/// completes a name and Escape empties the input.
class KtCommandInputCtrl : public wxTextCtrl {
public:
    KtCommandInputCtrl(wxWindow* parent, int id, const wxString& text = {}, const wxPoint& position = wxDefaultPosition,
                       const wxSize& size = wxDefaultSize);

    /// Takes font and colours from the application's options.
    void ApplyFont();
    /// The size of an "X".
    wxSize GetCharDim() const { return GetTextExtent("X"); }

    /// Also clears the output.
    void setPromptText(const wxString& prompt);
    const wxString& getPrompt() const { return prompt_; }

    void setInputProcessor(std::unique_ptr<KtTerminalInputProcessor> processor) { processor_ = std::move(processor); }
    KtTerminalInputProcessor* getInputProcessor() const { return processor_.get(); }

    /// Writes the text and a fresh prompt in place of the input. Output that comes in quick succession is collected
    /// and shown twenty times a second; only the last 32000 characters are kept.
    void AppendOutputText(const wxString& text);
    /// Shows the collected output now.
    void FlushOutput();
    void ClearOutput();

    /// Replaces prompt and input: pass the prompt followed by the new input.
    void setInputText(const wxString& text);
    wxString getInputText(bool withPrompt = false);
    /// All of the text, collected output included.
    wxString GetValue() const override;

    void OnKeyDown(wxKeyEvent& event);
    void OnChar(wxKeyEvent& event);

protected:
    struct PositionInfo {
        long column = 0;
        long line = 0;
        bool inInput = false;  ///< on the prompt's line or below
        bool onPromptLine = false;
        bool editable = false;  ///< behind the prompt
    };
    /// Where the caret is.
    PositionInfo GetPositionInfo() const;

private:
    long PromptEnd() const;
    void ShowOutput(wxString text);
    void OnOutputTimer(wxTimerEvent& event);
    void OnPaste(wxClipboardTextEvent& event);
    void OnMiddleDown(wxMouseEvent& event);
    void LeaveOutput();
    void MoveCaretToPromptEnd(bool select);

    /// Each is true when it has dealt with the key.
    bool HandleKey(const wxKeyEvent& event);
    bool OnEnterKey(bool continueLine);
    bool OnLeftKey(const wxKeyEvent& event);
    bool OnDownKey();

    void RunInput();
    void AddToHistory(const wxString& line);
    void RecallHistory(int step);
    void CompleteWord();

    wxString prompt_;
    long promptStart_ = 0;
    std::unique_ptr<KtTerminalInputProcessor> processor_;
    std::deque<wxString> history_;  ///< oldest first
    int historyPosition_ = 0;
    bool runningInput_ = false;

    wxString collectedOutput_;
    wxTimer outputTimer_;  ///< runs while output is being collected
};
