/*
 * Builds small dialogs in code rather than from a layout: messages with up to three buttons, a
 * radio choice, a text view and two kinds of entry. The button and entry dialogs start from
 * MakeMessage and pass the column on to ktFinishDialog; the entry dialogs share BuildEntryDialog,
 * which hands back the field that a getter reads later. The message without buttons and the text
 * view finish themselves, ending with ktPlaceDialog. Answers are read from the live controls, so
 * they must be fetched before the dialog is destroyed.
 */
#include "ui/dialogs/messagedialogs.h"

#include <wx/radiobut.h>
#include <wx/sizer.h>
#include <wx/stattext.h>
#include <wx/textctrl.h>

#include <algorithm>

#include "ui/dialogs/buttonrow.h"
#include "ui/toolkit/placement.h"
#include "ui/toolkit/theme.h"

namespace {

// The text is a child of the dialog, which destroys it. The returned column belongs to no window
// yet, so the caller has to hand it to the dialog or to another sizer.
wxSizer* MakeMessage(wxDialog& dialog, const wxString& message) {
    constexpr int kLongestLineInCharacters = 80;
    // Escaping doubles each ampersand, so "Save & quit" shows its "&" instead of losing it to a
    // keyboard mnemonic.
    auto* text = new wxStaticText(&dialog, wxID_ANY, wxControl::EscapeMnemonics(message));
    // The limit follows the dialog's font: with an average character width of 7 pixels, lines wrap
    // at 560 pixels.
    text->Wrap(kLongestLineInCharacters * dialog.GetCharWidth());

    auto* column = new wxBoxSizer(wxVERTICAL);
    column->Add(text);
    return column;
}

// Runs inside the member initialisers of the entry dialogs. That works because the wxDialog base
// is already constructed by then and can take children.
wxTextCtrl* BuildEntryDialog(wxDialog& dialog, const wxString& message, const wxString& text, long fieldStyle,
                             const wxPoint& position) {
    constexpr int kFieldWidth = 300;
    wxSizer* column = MakeMessage(dialog, message);
    auto* field = new wxTextCtrl(&dialog, wxID_ANY, text, wxDefaultPosition,
                                 wxSize(dialog.FromDIP(kFieldWidth), wxDefaultCoord), fieldStyle);
    column->Add(field, wxSizerFlags().Expand().Border(wxTOP));
    ktFinishDialog(dialog, column, position);
    // With the whole text selected, the first key typed replaces the default, while an arrow key
    // keeps it for editing.
    field->SetFocus();
    field->SelectAll();
    return field;
}

}  // namespace

ktOneButtonDialog::ktOneButtonDialog(wxWindow* parent, const wxString& caption, const wxString& message,
                                     const wxString& label, const wxPoint& pos, const wxSize& size, long style)
    : wxDialog(parent, wxID_ANY, caption, pos, size, style) {
    ktFinishDialog(*this, MakeMessage(*this, message), pos, {{wxID_OK, label}});
    // The toolkit would take the close box for the only button.
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) { EndDialog(wxID_CANCEL); });
}

ktTwoButtonDialog::ktTwoButtonDialog(wxWindow* parent, const wxString& caption, const wxString& message,
                                     const wxString& firstLabel, const wxString& secondLabel, const wxPoint& pos,
                                     const wxSize& size, long style)
    : wxDialog(parent, wxID_ANY, caption, pos, size, style) {
    ktFinishDialog(*this, MakeMessage(*this, message), pos, {{wxID_OK, firstLabel}, {wxID_CANCEL, secondLabel}});
}

ktThreeButtonDialog::ktThreeButtonDialog(wxWindow* parent, const wxString& caption, const wxString& message,
                                         const wxString& firstLabel, const wxString& middleLabel,
                                         const wxString& lastLabel, const wxPoint& pos, const wxSize& size, long style)
    : wxDialog(parent, wxID_ANY, caption, pos, size, style) {
    // The buttons are listed in the order first, middle, last, and each id is also what ShowModal
    // answers.
    ktFinishDialog(*this, MakeMessage(*this, message), pos,
                   {{wxID_OK, firstLabel}, {kMiddleButtonId, middleLabel}, {wxID_CANCEL, lastLabel}});
    // wxDialog ends itself for the standard OK and Cancel ids, but not for this one, so it needs a
    // handler of its own.
    Bind(wxEVT_BUTTON, &ktThreeButtonDialog::OnMiddleButton, this, kMiddleButtonId);
}

void ktThreeButtonDialog::OnMiddleButton(wxCommandEvent&) {
    EndDialog(kMiddleButtonId);
}

// The close box is masked out even when the caller's style asks for it.
ktNoButtonMessageDialog::ktNoButtonMessageDialog(wxWindow* parent, const wxString& caption, const wxString& message,
                                                 const wxPoint& pos, const wxSize& size, long style)
    : wxDialog(parent, wxID_ANY, caption, pos, size, style & ~wxCLOSE_BOX) {
    constexpr int kBorder = 20;
    auto* top = new wxBoxSizer(wxVERTICAL);
    top->Add(MakeMessage(*this, message), wxSizerFlags().Border(wxALL, FromDIP(kBorder)));
    // Fitting replaces the size given to the constructor by what the message needs, and comes
    // first so that the placement sees the final size.
    SetSizerAndFit(top);
    ktPlaceDialog(*this, pos);
    // The event is not skipped, so the default handling of a close request does not run and the
    // message stays until its creator destroys it.
    Bind(wxEVT_CLOSE_WINDOW, [](wxCloseEvent& event) { event.Veto(event.CanVeto()); });
}

ktRadioChoiceDialog::ktRadioChoiceDialog(wxWindow* parent, const wxString& caption, const wxArrayString& choices,
                                         const wxPoint& pos, const wxSize& size, long style)
    : wxDialog(parent, wxID_ANY, caption, pos, size, style) {
    constexpr int kBorder = 4;
    auto* column = new wxBoxSizer(wxVERTICAL);
    // Radio buttons created one after another form one group, so checking one clears the others.
    // They are stored in the order of the choices, which GetSelection relies on.
    for (const wxString& choice : choices) {
        buttons_.push_back(new wxRadioButton(this, wxID_ANY, choice));
        column->Add(buttons_.back(), wxSizerFlags().Border(wxALL, FromDIP(kBorder)));
    }
    // One button is checked from the start, so there is an answer even if the user only presses
    // OK. The test keeps front() away from an empty list.
    if (!buttons_.empty()) buttons_.front()->SetValue(true);
    ktFinishDialog(*this, column, pos);
}

int ktRadioChoiceDialog::GetSelection() const {
    // The distance from the first button is the index: with the second of three checked it is 1.
    const auto chosen = std::ranges::find_if(buttons_, &wxRadioButton::GetValue);
    return chosen == buttons_.end() ? wxNOT_FOUND : static_cast<int>(chosen - buttons_.begin());
}

ktTextDialog::ktTextDialog(wxWindow* parent, const wxString& caption, const wxString& text, bool fixedFont,
                           const wxPoint& pos, const wxSize& size, long style)
    : wxDialog(parent, wxID_ANY, caption, pos, size, style) {
    // Text in a fixed font has columns, which wrapping would break.
    auto* view = new wxTextCtrl(this, wxID_ANY, text, wxDefaultPosition, wxDefaultSize,
                                wxTE_MULTILINE | wxTE_READONLY | (fixedFont ? wxTE_DONTWRAP : 0));
    if (fixedFont) view->SetFont(ktFixedPitchFont());
    ktInsetText(*view);
    // Makes the dialog open at the start of the text.
    view->SetInsertionPoint(0);

    auto* top = new wxBoxSizer(wxVERTICAL);
    // The proportion of 1 gives the view all the space, also when the user resizes the dialog.
    top->Add(view, wxSizerFlags(1).Expand());
    SetSizer(top);
    SetMinSize(FromDIP(wxSize(64, 64)));
    ktPlaceDialog(*this, pos);
    ktCloseOnEscape(*this);
}

ktTextEntryDialog::ktTextEntryDialog(wxWindow* parent, const wxString& caption, const wxString& message,
                                     const wxString& defaultText, const wxPoint& pos, const wxSize& size, long style)
    : wxDialog(parent, wxID_ANY, caption, pos, size, style),
      field_(BuildEntryDialog(*this, message, defaultText, 0, pos)) {}

// Gives what is in the field whichever way the dialog was ended, so the caller must look at the
// answer of ShowModal first.
wxString ktTextEntryDialog::GetText() const {
    return field_->GetValue();
}

ktPasswordEntryDialog::ktPasswordEntryDialog(wxWindow* parent, const wxString& caption, const wxString& message,
                                             const wxPoint& pos, const wxSize& size, long style)
    : wxDialog(parent, wxID_ANY, caption, pos, size, style),
      field_(BuildEntryDialog(*this, message, {}, wxTE_PASSWORD, pos)) {}

wxString ktPasswordEntryDialog::GetPassword() const {
    return field_->GetValue();
}
