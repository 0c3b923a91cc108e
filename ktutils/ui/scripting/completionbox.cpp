#include "ui/scripting/completionbox.h"

#include <wx/display.h>
#include <wx/listbox.h>
#include <wx/sizer.h>

#include <algorithm>

#include "common/process/ktrun.h"
#include "common/text/ascii.h"
#include "ui/scripting/textview.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/theme.h"

namespace {

constexpr int kBorder = 5;
constexpr double kRimContrast = 0.15;
constexpr int kWidthInCharacters = 64;
constexpr int kHeightInLines = 15;

bool IsIdentifierCharacter(wxUniChar character) {
    if (!character.IsAscii()) return false;
    const char c = character;
    return IsAsciiLetter(c) || IsAsciiDigit(c) || c == '_';
}

std::ptrdiff_t LengthOfCommonBeginning(const wxString& a, const wxString& b) {
    return std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin();
}

}  // namespace

std::size_t ktEndOfIdentifier(const wxString& text, std::size_t start) {
    while (start < text.length() && IsIdentifierCharacter(text[start])) ++start;
    return start;
}

CompletionBoxLineCtrl::CompletionBoxLineCtrl(wxWindow* parent, int id, const wxString& text,
                                             KtCommandCompletionBox* box)
    : wxTextCtrl(parent, id, text, wxDefaultPosition, wxDefaultSize,
                 wxTE_PROCESS_ENTER | wxTE_PROCESS_TAB | wxWANTS_CHARS),
      box_(box) {
    Bind(wxEVT_KEY_DOWN, &CompletionBoxLineCtrl::OnKeyDown, this);
    Bind(wxEVT_CHAR, &CompletionBoxLineCtrl::OnChar, this);
}

void CompletionBoxLineCtrl::OnKeyDown(wxKeyEvent& event) {
    if (running > 0) return;
    wxCommandEvent enter(wxEVT_TEXT_ENTER, GetId());
    switch (event.GetKeyCode()) {
        case WXK_ESCAPE: return box_->OnEscape();
        case WXK_END: return box_->OnMoveToEnd(true);
        case WXK_HOME: return box_->OnMoveToEnd(false);
        case WXK_UP: return box_->OnMoveSelection(true);
        case WXK_DOWN: return box_->OnMoveSelection(false);
        case WXK_TAB: return box_->OnEnter(enter);
        default: return event.Skip();
    }
}

void CompletionBoxLineCtrl::OnChar(wxKeyEvent& event) {
    if (running > 0) return;
    if (event.GetKeyCode() == '`')
        box_->OnEscape();
    else
        event.Skip();
}

KtCommandCompletionBox::KtCommandCompletionBox(wxWindow* parent, const wxString& title, const wxString& initialText,
                                               const wxFont& font, const wxArrayString& candidates,
                                               const wxPoint& position, const wxSize& size, bool above)
    : wxDialog(parent, wxID_ANY, title, position, size, wxBORDER_NONE),
      line_(new CompletionBoxLineCtrl(this, kLineId, initialText, this)),
      names_(new wxListBox(this, kListId)),
      detailsView_(new wxTextCtrl(this, wxID_ANY, {}, wxDefaultPosition, wxDefaultSize,
                                  wxTE_MULTILINE | wxTE_READONLY | wxTE_WORDWRAP)) {
    ktUseCompactStyle(*this);
    for (wxWindow* control : GetChildren()) control->SetFont(font);
    // The box has no border, and must stand out from light and dark windows alike.
    SetOwnBackgroundColour(ktMixColours(GetBackgroundColour(), GetForegroundColour(), kRimContrast));
    ktPadText(*detailsView_);
    Fill(candidates);
    Arrange(above);
    ktPlaceDialog(*this, position);

    Bind(wxEVT_LISTBOX, &KtCommandCompletionBox::OnListBox, this, kListId);
    Bind(wxEVT_LISTBOX_DCLICK, &KtCommandCompletionBox::OnListBoxDblClick, this, kListId);
    Bind(wxEVT_TEXT_ENTER, &KtCommandCompletionBox::OnEnter, this, kLineId);
    Bind(wxEVT_TEXT, &KtCommandCompletionBox::OnText, this, kLineId);

    line_->SetFocus();
    line_->SetInsertionPointEnd();
    if (!initialText.empty()) FindClosestMatch();
}

wxString KtCommandCompletionBox::AskAtCaret(wxTextCtrl& control, const wxString& stub,
                                            const wxArrayString& candidates) {
    const int lineHeight = control.GetCharHeight();
    const wxSize size(kWidthInCharacters * control.GetCharWidth(), kHeightInLines * lineHeight);

    wxPoint caret = control.PositionToCoords(control.GetInsertionPoint());
    caret.x = std::max(0, std::min(caret.x, control.GetClientSize().x));
    caret.y = std::max(0, std::min(caret.y, control.GetClientSize().y - lineHeight));
    caret = control.ClientToScreen(caret);

    const wxRect desktop = wxDisplay(&control).GetClientArea();
    const bool above = caret.y + lineHeight + size.y > desktop.GetBottom();
    const wxPoint position(std::min(caret.x, desktop.GetRight() - size.x),
                           above ? caret.y - size.y : caret.y + lineHeight);

    KtCommandCompletionBox box(&control, "Complete", stub, control.GetFont(), candidates, position, size, above);
    return box.ShowModal() == wxID_OK ? box.getCompletedCommand() : wxString();
}

void KtCommandCompletionBox::Fill(const wxArrayString& candidates) {
    for (const wxString& candidate : candidates) {
        const auto nameEnd = std::find_if_not(candidate.begin(), candidate.end(), IsIdentifierCharacter);
        names_->Append(wxString(candidate.begin(), nameEnd));
        details_.emplace_back(std::find_if(nameEnd, candidate.end(), IsIdentifierCharacter), candidate.end());
    }
}

void KtCommandCompletionBox::Arrange(bool above) {
    names_->SetMinSize({names_->GetBestSize().x, 0});
    detailsView_->SetMinSize({0, 0});
    auto* row = new wxBoxSizer(wxHORIZONTAL);
    row->Add(names_, wxSizerFlags().Expand().Border(wxRIGHT, kBorder));
    row->Add(detailsView_, wxSizerFlags(1).Expand());

    auto* column = new wxBoxSizer(wxVERTICAL);
    column->Add(row, wxSizerFlags(1).Expand().Border(wxALL, kBorder));
    column->Insert(above ? 1 : 0, line_,
                   wxSizerFlags().Expand().Border(wxLEFT | wxRIGHT | (above ? wxBOTTOM : wxTOP), kBorder));
    SetSizer(column);
    Layout();
}

void KtCommandCompletionBox::SetCommandText(const wxString& text) {
    ShowDetails();
    line_->ChangeValue(text);
    line_->SetInsertionPointEnd();
}

void KtCommandCompletionBox::ShowDetails() {
    if (const int row = names_->GetSelection(); row != wxNOT_FOUND) detailsView_->ChangeValue(details_[row]);
}

/// Without a selection the typed text stays.
void KtCommandCompletionBox::TakeSelectedName() {
    if (names_->GetSelection() != wxNOT_FOUND) SetCommandText(names_->GetStringSelection());
}

void KtCommandCompletionBox::SelectRow(int row) {
    if (names_->IsEmpty()) return;
    names_->SetSelection(std::clamp(row, 0, static_cast<int>(names_->GetCount()) - 1));
    TakeSelectedName();
}

void KtCommandCompletionBox::FindClosestMatch() {
    if (names_->IsEmpty()) return;
    const wxString typed = line_->GetValue().Lower();
    const wxArrayString names = names_->GetStrings();
    const auto closest = std::ranges::max_element(
        names, {}, [&typed](const wxString& name) { return LengthOfCommonBeginning(typed, name.Lower()); });
    names_->SetSelection(static_cast<int>(closest - names.begin()));
    ShowDetails();
}

void KtCommandCompletionBox::OnMoveToEnd(bool toEnd) {
    SelectRow(toEnd ? static_cast<int>(names_->GetCount()) - 1 : 0);
}

void KtCommandCompletionBox::OnMoveSelection(bool up) {
    const int row = names_->GetSelection();
    if (row != wxNOT_FOUND)
        SelectRow(up ? row - 1 : row + 1);
    else if (!up)
        SelectRow(0);
}

void KtCommandCompletionBox::OnEnter(wxCommandEvent&) {
    if (line_->GetValue().find_first_of("([") == wxString::npos) TakeSelectedName();
    EndDialog(wxID_OK);
}

void KtCommandCompletionBox::OnEnterPressed(char c) {
    TakeSelectedName();
    SetCommandText(line_->GetValue() + c);
    EndDialog(wxID_OK);
}

void KtCommandCompletionBox::OnListBox(wxCommandEvent&) {
    TakeSelectedName();
    // So that Enter and Tab still end the box.
    line_->SetFocus();
    line_->SetInsertionPointEnd();
}

void KtCommandCompletionBox::OnListBoxDblClick(wxCommandEvent&) {
    TakeSelectedName();
    EndDialog(wxID_OK);
}
