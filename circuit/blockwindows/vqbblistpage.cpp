#include "circuit/blockwindows/vqbblistpage.h"

#include <wx/listbox.h>
#include <wx/sizer.h>

#include <algorithm>

#include "circuit/blocks/vqbb.h"
#include "common/process/ktrun.h"
#include "ui/grid/propertygrid.h"
#include "ui/sheets/propertypanel.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

namespace {

const wxSize kListSize(170, 200);
const wxSize kGridSize(400, 290);
constexpr int kNameWidth = 120;
constexpr bool kUnitsColumn = false;

}  // namespace

VqBBListPage::VqBBListPage(wxWindow* parent, VqBB& block, int listId)
    : wxPanel(parent),
      block_(&block),
      list_(new wxListBox(this, listId, wxDefaultPosition, FromDIP(kListSize), 0, nullptr, wxLB_SINGLE | wxLB_HSCROLL)),
      grid_(new PropertyEditorPnl(this, 0, 0, kUnitsColumn)) {
    list_->SetFont(ktFixedPitchFont());
    grid_->SetMinSize(FromDIP(kGridSize));
    grid_->SetNameColumnWidth(FromDIP(kNameWidth));

    auto* columns = new wxBoxSizer(wxHORIZONTAL);
    columns->Add(list_, wxSizerFlags(1).Expand().DoubleBorder(wxRIGHT));
    columns->Add(grid_, wxSizerFlags(2).Expand());
    auto* page = new wxBoxSizer(wxVERTICAL);
    page->Add(columns, wxSizerFlags(1).Expand().Border());
    SetSizer(page);

    list_->Bind(wxEVT_LISTBOX, &VqBBListPage::OnEntryClicked, this);
    grid_->GetGrid().Bind(wxEVT_PROPEDITOR_CHANGED, [this](wxPropEditorEvent& event) {
        grid_->GetData();
        if (block_) OnRowChanged(FromWx(event.GetRow()->GetName()));
    });
    grid_->GetGrid().SetEntryCheck([this](wxPropEditorRow* row, const wxPropCellValue& value) -> wxString {
        if (running) return "Wait for the end of the calculation.";
        const bool isText = value.GetName() == wxPropCellValue::kStringType;
        return isText ? ToWx(CheckEntry(FromWx(row->GetName()), FromWx(value.GetString()))) : wxString();
    });
    // The frame's, since a page that is not in front may get no idle events.
    wxGetTopLevelParent(this)->Bind(wxEVT_IDLE, [this](wxIdleEvent& event) {
        event.Skip();
        if (outOfDate_ && !grid_->GetGrid().IsEditing()) FillList();
    });
}

VqBB* VqBBListPage::GetBlock() const {
    return static_cast<VqBB*>(block_.get());
}

void VqBBListPage::FillList() {
    outOfDate_ = false;
    if (!block_) return;
    const wxString selectedText = selected_ < 0 ? wxString() : list_->GetString(selected_);
    wxArrayString entries;
    for (const KTString& entry : ListEntries()) entries.Add(ToWx(entry));
    if (entries != list_->GetStrings()) list_->Set(entries);

    const int found = entries.Index(selectedText);
    wxString rowName;
    grid_->GetSelectionName(rowName);
    Select(found != wxNOT_FOUND ? found : std::max(selected_, 0));
    for (int i = 1; i <= grid_->GetNumRows(); ++i)
        if (grid_->GetRow(i)->GetName() == rowName) grid_->SetSelection(i);
}

void VqBBListPage::Select(int index) {
    LeaveCell();
    selected_ = std::min(index, static_cast<int>(list_->GetCount()) - 1);
    list_->SetSelection(selected_);
    RebuildRows();
}

void VqBBListPage::RebuildRows() {
    grid_->Clear();
    grid_->AddHeader();
    if (block_ && selected_ >= 0) AddRows(selected_);
    grid_->Execute();
}

void VqBBListPage::OnEntryClicked(wxCommandEvent& event) {
    if (event.GetSelection() >= 0 && CloseCell())
        Select(event.GetSelection());
    else
        list_->SetSelection(selected_);
}

bool VqBBListPage::CloseCell() {
    return grid_->CloseCell();
}

void VqBBListPage::LeaveCell() {
    grid_->UnsetSelection();
}
