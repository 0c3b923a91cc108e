#include "ui/nodes/paramlisteditor.h"

#include <wx/button.h>
#include <wx/sizer.h>

#include <algorithm>

#include "common/text/numbertext.h"
#include "ui/dialogs/buttonrow.h"
#include "ui/grid/propertygrid.h"
#include "ui/sheets/propertypanel.h"
#include "ui/toolkit/placement.h"

namespace {

KTString EndingInBlank(const KTString& prefix) {
    return prefix.Empty() || prefix.Lastchar() == ' ' ? prefix : prefix + ' ';
}

}  // namespace

template <class T>
ktParamListEditor<T>::ktParamListEditor(wxWindow* parent, const wxString& title, const wxPoint& position, List<T>* list,
                                        const T& defaultValue, const KTString& labelPrefix, const KTString& namePrefix,
                                        const KTString& units)
    : wxDialog(parent, wxID_ANY, title, position, wxDefaultSize, wxDEFAULT_DIALOG_STYLE | wxRESIZE_BORDER),
      position_(position),
      panel_(new PropertyEditorPnl(this, 0, 0, !units.Empty())),
      list_(*list),
      defaultValue_(defaultValue),
      labelPrefix_(EndingInBlank(labelPrefix)),
      namePrefix_(EndingInBlank(namePrefix)),
      units_(units) {
    Bind(wxEVT_BUTTON, &ktParamListEditor::OnNew, this, kIdNew);
    Bind(wxEVT_BUTTON, &ktParamListEditor::OnDelete, this, kIdDelete);
    const auto needsRow = [this](wxUpdateUIEvent& event) { event.Enable(panel_->GetSelection()); };
    Bind(wxEVT_UPDATE_UI, needsRow, kIdDelete);
    Bind(wxEVT_CLOSE_WINDOW, &ktParamListEditor::OnClose, this);
    // Escape comes here when the grid has no use for it, and from the buttons.
    ktCloseOnEscape(*this);
}

template <class T>
bool ktParamListEditor<T>::EditList() {
    FillRows();
    LayOut();
    ktPlaceDialog(*this, position_);
    panel_->SetFocus();
    loop_.Run(*this);
    return modified_ || panel_->getDirty();
}

template <class T>
void ktParamListEditor<T>::FillRows() {
    panel_->Clear();
    panel_->AddHeader();
    for (int i = 1; i <= list_.size(); ++i)
        panel_->AddProp(labelPrefix_ + int_to_str(i), namePrefix_ + int_to_str(i), list_[i], units_);
    panel_->Execute();
}

template <class T>
void ktParamListEditor<T>::LayOut() {
    auto* buttons = new wxBoxSizer(wxHORIZONTAL);
    buttons->Add(new wxButton(this, kIdNew, "&New"), wxSizerFlags().Border());
    buttons->Add(new wxButton(this, kIdDelete, "&Delete"), wxSizerFlags().Border());
    auto* top = new wxBoxSizer(wxVERTICAL);
    top->Add(panel_, wxSizerFlags(1).Expand());
    top->Add(buttons, wxSizerFlags().Centre().Border());
    SetSizerAndFit(top);
}

/// False while the open cell holds a wrong entry.
template <class T>
bool ktParamListEditor<T>::ReadPanel() {
    if (!panel_->CloseCell()) return false;
    panel_->GetData();
    return true;
}

template <class T>
void ktParamListEditor<T>::OnNew(wxCommandEvent&) {
    if (!ReadPanel()) return;
    list_.append(defaultValue_);
    modified_ = true;
    FillRows();
    panel_->SetSelection(list_.size());
    panel_->GetGrid().StartEdit();
}

template <class T>
void ktParamListEditor<T>::OnDelete(wxCommandEvent&) {
    const int index = panel_->GetRowIndex(panel_->GetSelection());
    if (index < 0 || !ReadPanel()) return;
    panel_->Clear();  // its rows are bound to the elements
    list_.erase(index);
    modified_ = true;
    FillRows();
    if (!list_.empty()) panel_->SetSelection(std::min(index, list_.size()));
}

template <class T>
void ktParamListEditor<T>::OnClose(wxCloseEvent& event) {
    if (!ReadPanel() && event.CanVeto()) return event.Veto();
    loop_.End();
}

template class ktParamListEditor<KTString>;
