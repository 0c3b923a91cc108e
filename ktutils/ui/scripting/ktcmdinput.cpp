#include "ui/scripting/ktcmdinput.h"

#include <wx/clipbrd.h>
#include <wx/weakref.h>

#include <algorithm>
#include <utility>

#include "common/errors/kterror.h"
#include "common/process/ktrun.h"
#include "ui/application/ktapp.h"
#include "ui/scripting/completionbox.h"
#include "ui/scripting/textview.h"

namespace {

constexpr long kMostCharacters = 32000;
constexpr long kCharactersAfterTrimming = 31000;
constexpr std::size_t kHistorySize = 21;
constexpr int kOutputMilliseconds = 50;

long LengthOf(const wxString& text) {
    return static_cast<long>(text.length());
}

bool IsEnter(int key) {
    return key == WXK_RETURN || key == WXK_NUMPAD_ENTER;
}

/// The name of the one candidate that begins with the stub; empty when there are none or several.
wxString OnlyMatch(const wxArrayString& candidates, const wxString& stub) {
    const auto matches = [&stub](const wxString& candidate) { return candidate.StartsWith(stub); };
    if (std::ranges::count_if(candidates, matches) != 1) return {};
    const wxString& match = *std::ranges::find_if(candidates, matches);
    return match.Left(ktEndOfIdentifier(match));
}

}  // namespace

void ktApplyCommandWindowStyle(wxTextCtrl& control, const ktCommandWindowStyle& style) {
    control.SetBackgroundColour(style.backgroundColour);
    control.SetForegroundColour(style.textColour);
    control.SetFont(style.font);
    ktRemoveTextStyles(control);
    ktPadText(control);
    control.Refresh();
}

KtCommandInputCtrl::KtCommandInputCtrl(wxWindow* parent, int id, const wxString& text, const wxPoint& position,
                                       const wxSize& size)
    : wxTextCtrl(parent, id, text, position, size,
                 wxTE_MULTILINE | wxTE_DONTWRAP | wxTE_PROCESS_ENTER | wxTE_PROCESS_TAB | wxWANTS_CHARS) {
    Bind(wxEVT_KEY_DOWN, &KtCommandInputCtrl::OnKeyDown, this);
    Bind(wxEVT_CHAR, &KtCommandInputCtrl::OnChar, this);
    Bind(wxEVT_TEXT_PASTE, &KtCommandInputCtrl::OnPaste, this);
    Bind(wxEVT_MIDDLE_DOWN, &KtCommandInputCtrl::OnMiddleDown, this);
    ktTypeBehindLock(*this);
    ktDrawTextAfresh(*this);
    outputTimer_.Bind(wxEVT_TIMER, &KtCommandInputCtrl::OnOutputTimer, this);
    ApplyFont();
}

void KtCommandInputCtrl::ApplyFont() {
    if (const ktApp* app = ktApp::getInstance()) ktApplyCommandWindowStyle(*this, app->commandWindowStyle);
    ktLockTextBefore(*this, PromptEnd());
}

// Output

void KtCommandInputCtrl::setPromptText(const wxString& prompt) {
    prompt_ = prompt;
    ClearOutput();
}

void KtCommandInputCtrl::ClearOutput() {
    collectedOutput_.clear();
    promptStart_ = 0;
    setInputText(prompt_);
}

void KtCommandInputCtrl::AppendOutputText(const wxString& text) {
    collectedOutput_ << text << '\n';
    if (LengthOf(collectedOutput_) > 4 * kMostCharacters)
        collectedOutput_ = collectedOutput_.Right(2 * kMostCharacters);
    if (outputTimer_.IsRunning()) return;
    FlushOutput();
    outputTimer_.StartOnce(kOutputMilliseconds);
}

void KtCommandInputCtrl::OnOutputTimer(wxTimerEvent&) {
    if (collectedOutput_.empty()) return;
    FlushOutput();
    outputTimer_.StartOnce(kOutputMilliseconds);
}

void KtCommandInputCtrl::FlushOutput() {
    if (!collectedOutput_.empty()) ShowOutput(std::exchange(collectedOutput_, {}).RemoveLast());
}

/// What is being typed moves down with the prompt. A line that runs has been typed, and goes.
void KtCommandInputCtrl::ShowOutput(wxString text) {
    const wxString typed = runningInput_ ? wxString() : GetRange(PromptEnd(), GetLastPosition());
    const long behindCaret = GetLastPosition() - GetInsertionPoint();
    Remove(promptStart_, GetLastPosition());
    const long total = GetLastPosition() + LengthOf(text);
    if (total > kMostCharacters) {
        Remove(0, std::min(total - kCharactersAfterTrimming, GetLastPosition()));
        text = text.Right(kMostCharacters);
    }
    AppendText(text + '\n');
    promptStart_ = GetLastPosition();
    setInputText(prompt_ + typed);
    if (behindCaret <= LengthOf(typed)) SetInsertionPoint(GetLastPosition() - behindCaret);
}

wxString KtCommandInputCtrl::GetValue() const {
    const_cast<KtCommandInputCtrl*>(this)->FlushOutput();
    return wxTextCtrl::GetValue();
}

// The input area

void KtCommandInputCtrl::setInputText(const wxString& text) {
    FlushOutput();
    Remove(promptStart_, GetLastPosition());
    AppendText(text);
    ktLockTextBefore(*this, PromptEnd());
    ktScrollToLineStarts(*this);  // a long line before this one may have hidden the prompt
    SetInsertionPointEnd();
    ShowPosition(GetLastPosition());
}

wxString KtCommandInputCtrl::getInputText(bool withPrompt) {
    FlushOutput();
    return GetRange(withPrompt ? promptStart_ : PromptEnd(), GetLastPosition());
}

long KtCommandInputCtrl::PromptEnd() const {
    return std::min(promptStart_ + LengthOf(prompt_), GetLastPosition());
}

KtCommandInputCtrl::PositionInfo KtCommandInputCtrl::GetPositionInfo() const {
    const long caret = GetInsertionPoint();
    PositionInfo info;
    PositionToXY(caret, &info.column, &info.line);
    info.inInput = caret >= promptStart_;
    info.onPromptLine = caret - info.column == promptStart_;
    info.editable = caret >= PromptEnd();
    return info;
}

void KtCommandInputCtrl::MoveCaretToPromptEnd(bool select) {
    if (select)
        SetSelection(PromptEnd(), GetInsertionPoint());
    else
        SetInsertionPoint(PromptEnd());
}

// Keys

void KtCommandInputCtrl::OnKeyDown(wxKeyEvent& event) {
    if (running > 0) return;
    FlushOutput();
    event.Skip(!HandleKey(event));
}

bool KtCommandInputCtrl::HandleKey(const wxKeyEvent& event) {
    const PositionInfo caret = GetPositionInfo();
    switch (event.GetKeyCode()) {
        case WXK_RETURN:
        case WXK_NUMPAD_ENTER: return OnEnterKey(event.ControlDown());
        case WXK_BACK: return GetInsertionPoint() == PromptEnd() && !HasSelection();
        case WXK_LEFT: return OnLeftKey(event);
        case WXK_TAB:
            LeaveOutput();
            CompleteWord();
            return true;
        case WXK_ESCAPE: setInputText(prompt_); return true;
        case WXK_HOME:
            if (caret.onPromptLine) MoveCaretToPromptEnd(event.ShiftDown());
            return caret.onPromptLine;
        case WXK_UP:
            if (event.ControlDown()) RecallHistory(-1);
            return event.ControlDown();
        case WXK_DOWN:
            if (event.ControlDown()) RecallHistory(+1);
            return event.ControlDown() || OnDownKey();
        default: return false;
    }
}

bool KtCommandInputCtrl::OnEnterKey(bool continueLine) {
    const PositionInfo caret = GetPositionInfo();
    if (continueLine) {
        LeaveOutput();
        if (!HasSelection()) WriteText("\n");
    } else if (caret.inInput) {
        RunInput();
    } else {
        setInputText(prompt_ + GetLineText(caret.line));
    }
    return true;
}

/// Keeps the caret out of the prompt.
bool KtCommandInputCtrl::OnLeftKey(const wxKeyEvent& event) {
    if (!event.ControlDown()) return GetInsertionPoint() == PromptEnd() && !HasSelection();

    if (!GetPositionInfo().onPromptLine) return false;
    const bool inFirstWord = !GetRange(PromptEnd(), GetInsertionPoint()).Trim().Contains(" ");
    if (inFirstWord) MoveCaretToPromptEnd(event.ShiftDown());
    return inFirstWord;
}

/// From the last line of the output the caret goes to the end of the prompt's line.
bool KtCommandInputCtrl::OnDownKey() {
    const long nextLine = GetPositionInfo().line + 1;
    if (XYToPosition(0, nextLine) != promptStart_) return false;
    SetInsertionPoint(promptStart_ + GetLineLength(nextLine));
    return true;
}

void KtCommandInputCtrl::OnChar(wxKeyEvent& event) {
    const int key = event.GetKeyCode();
    if (running > 0 || key == WXK_TAB || IsEnter(key)) return;
    event.Skip();  // the output is locked
}

void KtCommandInputCtrl::OnPaste(wxClipboardTextEvent& event) {
    LeaveOutput();
    event.Skip();
}

/// Pastes what is selected, which may be a part of the output.
void KtCommandInputCtrl::OnMiddleDown(wxMouseEvent& event) {
    long clicked = 0;
    if (HitTest(event.GetPosition(), &clicked) == wxTE_HT_UNKNOWN || clicked >= PromptEnd()) return event.Skip();
    if (running > 0) return;
    wxTextDataObject selected;
    wxTheClipboard->UsePrimarySelection(true);
    if (const wxClipboardLocker clipboard; !!clipboard) wxTheClipboard->GetData(selected);
    wxTheClipboard->UsePrimarySelection(false);
    SetInsertionPointEnd();
    WriteText(selected.GetText());
}

/// Whatever is typed or pasted belongs to the input, wherever the user has clicked.
void KtCommandInputCtrl::LeaveOutput() {
    long selectionStart = 0, selectionEnd = 0;
    GetSelection(&selectionStart, &selectionEnd);
    if (selectionStart < PromptEnd())
        SetInsertionPoint(GetPositionInfo().editable ? GetInsertionPoint() : GetLastPosition());
}

// Running and recalling lines

void KtCommandInputCtrl::RunInput() {
    const wxString line = getInputText();
    const wxWeakRef<KtCommandInputCtrl> self(this);  // the line may close the window that it was typed in
    runningInput_ = true;
    const bool accepted = !processor_ || processor_->OnTermnialTextEntered(line, this);
    error.reset();
    if (!self) return;
    if (accepted) AddToHistory(line);
    FlushOutput();
    runningInput_ = false;
}

void KtCommandInputCtrl::AddToHistory(const wxString& line) {
    if (!history_.empty() && history_.back() == line) return;
    if (history_.size() == kHistorySize) history_.pop_front();
    history_.push_back(line);
    historyPosition_ = static_cast<int>(history_.size());
}

void KtCommandInputCtrl::RecallHistory(int step) {
    const int position = historyPosition_ + step;
    if (position < 0 || position >= std::ssize(history_)) return;
    historyPosition_ = position;
    setInputText(prompt_ + history_[position]);
}

void KtCommandInputCtrl::CompleteWord() {
    error.reset();
    if (!processor_) return;

    const PositionInfo caret = GetPositionInfo();
    const long lineStart = GetInsertionPoint() - caret.column;
    const long wordEnd = lineStart + static_cast<long>(ktEndOfIdentifier(GetLineText(caret.line), caret.column));
    const wxString head = GetRange(std::max(lineStart, PromptEnd()), wordEnd);
    const wxString stub = processor_->OnTerminalGetLastCmdPart(head);
    const wxString input = getInputText();
    const long placeInInput = wordEnd - LengthOf(stub) - PromptEnd();

    const wxWeakRef<KtCommandInputCtrl> self(this);  // the search may call a function of the path
    wxArrayString candidates;
    processor_->OnTerminalCmdCompletion(head, candidates);
    if (!self || candidates.empty()) return;

    wxString completion = OnlyMatch(candidates, stub);
    if (completion.empty()) {
        completion = KtCommandCompletionBox::AskAtCaret(*this, stub, candidates);
        SetFocus();
    }
    if (completion.empty() || getInputText() != input) return;
    const long wordStart = PromptEnd() + placeInInput;  // output that came meanwhile has moved it
    Replace(wordStart, wordStart + LengthOf(stub), completion);
    SetInsertionPoint(wordStart + LengthOf(completion));
}
