/*
 * Builds a property sheet out of groups of rows for materials, y-positions and mask boundaries,
 * and keeps the groups in step while the sheet is open. The constructor stores the specs but adds
 * no rows; a derived class or the caller then adds the groups it wants, and a null spec gets none.
 * In an editable sheet an accepted edit goes first to the material rows, then to the height rows
 * and last to the OnRowChanged hook. ApplyRows carries the cells back into the specs.
 */
#include "editor/layersheets/ktspecsheet.h"

#include "editor/layers/ktyspec.h"
#include "editor/layersheets/heightrows.h"
#include "editor/layersheets/materialrows.h"
#include "ui/grid/propertygrid.h"

namespace {

using SpecSheet = ktMaterialYTopBottomSpecPropEditor;

constexpr int kValueWidthForLayerNames = 200;

const char* GetLowerHeading(bool etchStop) {
    return etchStop ? "Etch Stop" : "Bottom Boundary";
}

}  // namespace

// The specs are kept as plain pointers and not owned, so they have to outlive the sheet.
// etchStopMode counts only together with an etch stop spec; without one the mode is false.
SpecSheet::ktMaterialYTopBottomSpecPropEditor(wxWindow* parent, const wxString& title, const wxPoint& position,
                                              KTString kind, ktDevice& device, ktMaterialSpec* material0,
                                              ktMaterialSpec* material1, ktYSpec* y0, ktYSpec* y1, ktTopSpec* top,
                                              ktBottomSpec* bottom, ktEtchStopSpec* etchStop, bool etchStopMode)
    : ktPropertyEditor(parent, title, position),
      kind_(std::move(kind)),
      device_(device),
      materials_{material0, material1},
      ys_{y0, y1},
      top_(top),
      bottom_(bottom),
      etchStop_(etchStop),
      etchStopMode_(etchStopMode && etchStop) {
    if (ys_[0] || ys_[1] || top_ || bottom_ || etchStop_) SetValueColumnWidth(kValueWidthForLayerNames);
    Bind(wxEVT_PROPEDITOR_CHANGED, &SpecSheet::UpdateRowStates, this);
}

// Defaulted here because the header only declares the row classes, and unique_ptr cannot delete an
// incomplete type.
SpecSheet::~ktMaterialYTopBottomSpecPropEditor() = default;

// Rows

void SpecSheet::AddMaterialSpecRows(int index, const KTString& prefix, const KTString& description) {
    // at() throws for an index other than 0 or 1, which also covers the unchecked accesses in the
    // next line.
    if (!materials_.at(index)) return;
    materialRows_[index] = std::make_unique<ktMaterialRows>(*this, *materials_[index], prefix, description);
}

void SpecSheet::AddYSpecRows(int index, const KTString& prefix, const KTString& description) {
    if (!ys_.at(index)) return;
    yRows_[index] =
        std::make_unique<ktHeightRows>(*this, device_, *ys_[index], ktHeightRows::OfYPosition(prefix, description));
}

void SpecSheet::AddTopBoundaryRows() {
    if (!top_) return;
    AddSubheader("Top Boundary");
    topRows_ = std::make_unique<ktHeightRows>(*this, device_, *top_, ktHeightRows::OfTop(kind_));
}

void SpecSheet::AddBottomBoundaryRows() {
    // The bottom spec is needed even while the etch stop is shown, since SwitchBottomMode can turn
    // the same rows to it.
    if (!bottom_) return;
    lowerHeader_ = AddSubheader(GetLowerHeading(etchStopMode_));
    lowerRows_ = etchStopMode_
                     ? std::make_unique<ktHeightRows>(*this, device_, *etchStop_, ktHeightRows::OfEtchStop(kind_))
                     : std::make_unique<ktHeightRows>(*this, device_, *bottom_, ktHeightRows::OfBottom(kind_));
}

std::array<ktHeightRows*, 4> SpecSheet::GetHeightRows() const {
    // Groups that were not added are null here, so callers test each entry.
    return {yRows_[0].get(), yRows_[1].get(), topRows_.get(), lowerRows_.get()};
}

// While it is open

bool SpecSheet::Execute(bool readOnly) {
    // Has to be set before the sheet opens, because UpdateRowStates reads it on every change.
    readOnly_ = readOnly;
    return ktPropertyEditor::Execute(readOnly);
}

void SpecSheet::ApplyRows() {
    for (const auto& rows : materialRows_)
        if (rows) rows->Apply();
    for (ktHeightRows* rows : GetHeightRows())
        if (rows) rows->Apply();
}

void SpecSheet::UpdateRowStates(wxPropEditorEvent& event) {
    // Lets other handlers of the event run too, also in a read-only sheet.
    event.Skip();
    if (readOnly_) return;
    for (const auto& rows : materialRows_)
        if (rows) rows->Follow();
    for (ktHeightRows* rows : GetHeightRows())
        if (rows) rows->UpdateRowStates();
    OnRowChanged(event.GetRow());
}

void SpecSheet::ApplyBoundarySpec(int index) {
    if (yRows_.at(index)) yRows_[index]->Apply();
}

void SpecSheet::SwitchBottomMode(bool etchStop) {
    // Returning on an unchanged mode lets a derived class call this after every edit without
    // reloading the rows.
    if (!lowerRows_ || !etchStop_ || etchStop == etchStopMode_) return;
    etchStopMode_ = etchStop;
    GetPanel().GetGrid().SetRowName(lowerHeader_, GetLowerHeading(etchStop));
    if (etchStop)
        lowerRows_->SwitchTo(*etchStop_, ktHeightRows::OfEtchStop(kind_));
    else
        lowerRows_->SwitchTo(*bottom_, ktHeightRows::OfBottom(kind_));
}

void SpecSheet::SetMaterialSpecLocked(int index, bool locked) {
    if (materialRows_.at(index)) materialRows_[index]->SetLocked(locked);
}

void SpecSheet::SetGradedAbsolutely(bool absolutely) {
    for (const auto& rows : materialRows_)
        if (rows) rows->SetNumbersLocked(absolutely);
}
