/*
 * Extends the name dialog with a choice of variable type, placed above the name, when no initial
 * name is given. With an initial name it stays a plain name dialog and type_ stays null, so
 * GetVariableType must not be called then.
 */
#include "circuit/blockwindows/vqbbvariablenamedialog.h"

#include <wx/choice.h>
#include <wx/sizer.h>
#include <wx/stattext.h>

#include "ui/toolkit/placement.h"

VqBBVariableNameDialog::VqBBVariableNameDialog(const ktNameSpace* nameSpace, wxWindow* parent, const wxString& title,
                                               const wxString& initialName, const wxPoint& position)
    : ktVariableNameDialog(nameSpace, parent, title, initialName, position) {
    if (!initialName.empty()) return;

    // Taken before the choice is created, since the new control joins the same list of children.
    wxWindow* firstControl = GetChildren().front();
    const wxString types[] = {"integer", "real", "complex"};
    type_ = new wxChoice(this, wxID_ANY, wxDefaultPosition, wxDefaultSize, std::size(types), types);
    type_->SetSelection(0);
    type_->MoveBeforeInTabOrder(firstControl);

    auto* question = new wxBoxSizer(wxVERTICAL);
    question->Add(new wxStaticText(this, wxID_ANY, "Select a building block variable type:"),
                  wxSizerFlags().Border(wxBOTTOM));
    question->Add(type_, wxSizerFlags().Expand());
    GetSizer()->Prepend(question, wxSizerFlags().Expand().DoubleBorder(wxLEFT | wxRIGHT | wxTOP));
    // The dialog has grown by the question, so it is fitted again before it is placed by its final
    // size.
    GetSizer()->SetSizeHints(this);
    ktPlaceDialog(*this, position);
}

// The order of the strings in the constructor must follow the enumerators, which count from 1:
// "integer" at 0 gives 1 and "complex" at 2 gives 3.
VqBBVariableBase::Type VqBBVariableNameDialog::GetVariableType() const {
    return VqBBVariableBase::Type{type_->GetSelection() + 1};
}
