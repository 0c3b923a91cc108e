/*
 * Implements a text control with its own undo and a frame that edits one text of a source. Each
 * text event leads to RecordEdit, which compares the control with recordedText_ and files the
 * difference in undoSteps_; Undo and Redo play steps back through Apply and move them between the
 * two stacks. The frame loads on the first idle event, passes tool commands to the control, and
 * stores through the virtual OnSaveTextToSrc. The control's modified flag decides whether there is
 * something to store.
 */
#include "ui/dialogs/textedframe.h"

#include <wx/scopeguard.h>
#include <wx/toolbar.h>

#include <algorithm>
#include <cwctype>
#include <ranges>

#include "common/errors/kterror.h"
#include "common/text/ktstring.h"
#include "common/text/utf8.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/windowowner.h"
#include "ui/toolkit/wxtext.h"

TextEdCtrl::TextEdCtrl(wxWindow* parent)
    : wxTextCtrl(parent, wxID_ANY, {}, wxDefaultPosition, wxDefaultSize, wxTE_MULTILINE | wxHSCROLL) {
    SetFont(ktFixedPitchFont());
    ktInsetText(*this);
    Bind(wxEVT_KEY_DOWN, &TextEdCtrl::OnKeyDown, this);
    Bind(wxEVT_TEXT, [this](wxCommandEvent& event) {
        RecordEdit();
        event.Skip();
    });
}

// ChangeValue sends no text event, so loading is not recorded as an edit. The text is read back
// from the control because later comparisons are made with what GetValue gives.
void TextEdCtrl::Load(const wxString& text) {
    ChangeValue(text);
    recordedText_ = GetValue();
    undoSteps_.clear();
    redoSteps_.clear();
    DiscardEdits();
    SetInsertionPoint(0);
}

// Strips the common start and then the common end; what remains is one replacement. From "cat" to
// "cart" the head is 2 and the tail 1, giving position 2, nothing removed and "r" inserted. The
// tail search stops at the head, so repeated letters are not counted twice.
TextEdCtrl::Edit TextEdCtrl::Difference(const wxString& before, const wxString& after) {
    const std::wstring_view a(before.wc_str(), before.length());
    const std::wstring_view b(after.wc_str(), after.length());
    const std::size_t head = std::ranges::mismatch(a, b).in1 - a.begin();
    const std::size_t tail = std::mismatch(a.rbegin(), a.rend() - head, b.rbegin(), b.rend() - head).first - a.rbegin();
    return {head, before.substr(head, a.size() - head - tail), after.substr(head, b.size() - head - tail)};
}

// White space ends a word and is never joined by this rule: typing "ab c" without a pause in
// position makes the steps "ab", " " and "c".
bool TextEdCtrl::ContinuesWord(const Edit& last, const Edit& next) {
    const auto isTypedLetter = [](const Edit& edit) {
        return edit.removed.empty() && edit.inserted.length() == 1 && !std::iswspace(edit.inserted[0].GetValue());
    };
    return isTypedLetter(last) && isTypedLetter(next) && next.position == last.position + 1;
}

void TextEdCtrl::RecordEdit() {
    if (!recording_) return;
    wxString text = GetValue();
    // Some events leave the text as it was recorded; they must not make an empty step or clear the
    // redo steps.
    if (text == recordedText_) return;
    Edit edit = Difference(recordedText_, text);
    recordedText_.swap(text);

    // CanUndo comes first because back() needs a step to look at. After an undo, CanRedo is true
    // and the edit starts a new step instead of growing an older one.
    const bool joins = CanUndo() && !CanRedo() && (stepIsOpen_ || ContinuesWord(undoSteps_.back().back(), edit));
    if (!joins) undoSteps_.emplace_back();
    undoSteps_.back().push_back(std::move(edit));
    // The undone steps hold positions in a text that no longer exists once a new edit is made.
    redoSteps_.clear();

    // Typing over a selection arrives as two edits; what arrives before the next event is one step.
    if (!std::exchange(stepIsOpen_, true)) CallAfter([this] { stepIsOpen_ = false; });
}

// Expects `present` to stand at `position`. Undo passes the inserted text as present and the
// removed text as wanted; Redo passes them the other way round.
void TextEdCtrl::Apply(std::size_t position, const wxString& present, const wxString& wanted) {
    // Replace sends a text event, which would otherwise be recorded as a new edit and clear the
    // redo steps.
    recording_ = false;
    wxON_BLOCK_EXIT_SET(recording_, true);
    const long from = static_cast<long>(position);
    Replace(from, from + static_cast<long>(present.length()), wanted);
    // Keeps the record equal to the control, so that the next difference contains only the next
    // edit.
    recordedText_.replace(position, present.length(), wanted);
    SetInsertionPoint(from + static_cast<long>(wanted.length()));
    MarkDirty();
}

void TextEdCtrl::Undo() {
    RecordEdit();  // a change that sent no event
    if (!CanUndo()) return;
    // Positions count in the text as the earlier edits of the step left it, so the last edit is
    // taken back first. After typing "x" over "ab", the "x" goes and then "ab" returns.
    for (const Edit& edit : undoSteps_.back() | std::views::reverse) Apply(edit.position, edit.inserted, edit.removed);
    redoSteps_.push_back(std::move(undoSteps_.back()));
    undoSteps_.pop_back();
}

void TextEdCtrl::Redo() {
    // A change not yet recorded becomes a step here and clears the redo steps, so nothing is then
    // redone over it.
    RecordEdit();
    if (!CanRedo()) return;
    for (const Edit& edit : redoSteps_.back()) Apply(edit.position, edit.removed, edit.inserted);
    undoSteps_.push_back(std::move(redoSteps_.back()));
    redoSteps_.pop_back();
}

bool TextEdCtrl::CanDo(int commandId) const {
    switch (commandId) {
        case wxID_CUT: return CanCut();
        case wxID_COPY: return CanCopy();
        case wxID_PASTE: return CanPaste();
        case wxID_UNDO: return CanUndo();
        case wxID_REDO: return CanRedo();
        default: return false;
    }
}

void TextEdCtrl::Do(int commandId) {
    if (!CanDo(commandId)) return;
    switch (commandId) {
        case wxID_CUT: return Cut();
        case wxID_COPY: return Copy();
        case wxID_PASTE: return Paste();
        case wxID_UNDO: return Undo();
        case wxID_REDO: return Redo();
    }
}

// Handled keys are not skipped, so the toolkit's own undo does not act on them as well. The
// modifiers must match exactly.
void TextEdCtrl::OnKeyDown(wxKeyEvent& event) {
    const auto is = [&](int modifiers, int key) {
        return event.GetModifiers() == modifiers && event.GetKeyCode() == key;
    };
    if (is(wxMOD_CONTROL, 'Z'))
        Undo();
    else if (is(wxMOD_CONTROL, 'Y') || is(wxMOD_CONTROL | wxMOD_SHIFT, 'Z'))
        Redo();
    else
        event.Skip();
}

// clang-format off
wxBEGIN_EVENT_TABLE(ktTextEdFrame, wxFrame)
    EVT_MENU(wxID_APPLY, ktTextEdFrame::OnApply)
    EVT_MENU(wxID_REVERT, ktTextEdFrame::OnRevert)
    EVT_MENU_RANGE(wxID_CUT, wxID_PASTE, ktTextEdFrame::OnEditCommand)
    EVT_MENU_RANGE(wxID_UNDO, wxID_REDO, ktTextEdFrame::OnEditCommand)
    EVT_UPDATE_UI(wxID_APPLY, ktTextEdFrame::OnUpdateCommand)
    EVT_UPDATE_UI(wxID_REVERT, ktTextEdFrame::OnUpdateCommand)
    EVT_UPDATE_UI_RANGE(wxID_CUT, wxID_PASTE, ktTextEdFrame::OnUpdateCommand)
    EVT_UPDATE_UI_RANGE(wxID_UNDO, wxID_REDO, ktTextEdFrame::OnUpdateCommand)
    EVT_CLOSE(ktTextEdFrame::OnCloseWindow)
    EVT_IDLE(ktTextEdFrame::OnIdle)
wxEND_EVENT_TABLE();
// clang-format on

ktTextEdFrame::ktTextEdFrame(wxWindow* parent, const char* title)
    : wxFrame(parent, wxID_ANY, ToWx(title), wxDefaultPosition, wxDefaultSize, ktFrameStyle(parent), "ktTextEdFrame"),
      text_(new TextEdCtrl(this)) {
    SetExtraStyle(GetExtraStyle() | wxWS_EX_BLOCK_EVENTS);  // else Escape would cancel the dialog that opened it
    CreateTools();
    SetSize(FromDIP(wxSize(450, 250)));
    text_->SetFocus();
}

void ktTextEdFrame::CreateTools() {
    wxToolBar* bar = CreateToolBar(wxTB_FLAT | wxTB_HORIZONTAL | wxBORDER_NONE);
    const auto add = [bar](int id, const char* picture, const char* help) {
        ktAddTool(bar, id, picture, help, ktCoreDLLInstanceHandle);
    };
    add(wxID_APPLY, "apply", "Commit changes");
    add(wxID_REVERT, "revert", "Revert (discard changes)");
    bar->AddSeparator();
    add(wxID_COPY, "copy", "Copy");
    add(wxID_CUT, "cut", "Cut");
    add(wxID_PASTE, "paste", "Paste");
    bar->AddSeparator();
    add(wxID_UNDO, "undo", "Undo last command");
    add(wxID_REDO, "redo", "Redo last command");
    bar->Realize();
}

// Succeeds without touching the string; derived classes override this to supply the text.
bool ktTextEdFrame::OnLoadTextFromSrc(KTString&) {
    return true;
}

bool ktTextEdFrame::OnSaveTextToSrc(KTString&) {
    return true;
}

void ktTextEdFrame::ReadFromSrc() {
    // Set before the source is asked, so that a failed load is not repeated at every idle event.
    loaded_ = true;
    KTString text;
    if (OnLoadTextFromSrc(text)) text_->Load(ToWx(ToUtf8(text.Str())));
}

bool ktTextEdFrame::WriteToSrc() {
    // An unmodified text counts as stored, and the source is not called.
    if (!text_->IsModified()) return true;
    KTString text = FromWx(text_->GetValue());
    if (!OnSaveTextToSrc(text)) return false;
    // Only after success: a refused text stays modified, which keeps Apply and Revert enabled and
    // lets a close try again.
    text_->DiscardEdits();
    return true;
}

void ktTextEdFrame::OnApply(wxCommandEvent&) {
    WriteToSrc();
}

void ktTextEdFrame::OnRevert(wxCommandEvent&) {
    ReadFromSrc();
    error.display();
}

void ktTextEdFrame::OnEditCommand(wxCommandEvent& event) {
    text_->Do(event.GetId());
}

void ktTextEdFrame::OnUpdateCommand(wxUpdateUIEvent& event) {
    const int id = event.GetId();
    event.Enable(id == wxID_APPLY || id == wxID_REVERT ? text_->IsModified() : text_->CanDo(id));
}

// Skipping lets the default handler destroy the frame. A close that cannot be vetoed goes ahead
// even when the source refuses the text.
void ktTextEdFrame::OnCloseWindow(wxCloseEvent& event) {
    if (!WriteToSrc() && event.CanVeto())
        event.Veto();
    else
        event.Skip();
}

void ktTextEdFrame::OnIdle(wxIdleEvent& event) {
    if (!loaded_) ReadFromSrc();
    event.Skip();
}
