/*
 * Lays out the sub-documents of a document as a scrolling grid of cells, each a picture with a
 * name beneath, and turns clicks and keys into a current item. Items are fetched by number from
 * the editor window's document on each use, so no pointer to one is kept in this class.
 * RebuildRows matches the cells to the items; ShowSelection only recolours them. cells_ runs
 * parallel to the items: item i is at cells_[i - 1].
 */
#include "editor/palettes/ktsubdevicepalette.h"

#include <wx/sizer.h>

#include "editor/frame/kteditorframe.h"
#include "editor/palettes/subdevicecells.h"
#include "ui/grid/gridcolours.h"

namespace {

constexpr int kItemsPerRow = 3;
constexpr int kMargin = 8;
constexpr int kGapBetweenCells = 12;
constexpr int kGapAboveName = 4;
constexpr int kSheetOffset = 16;

}  // namespace

ktSubDevicePalette::ktSubDevicePalette(ktEditorFrame& frame, const wxString& title, const wxPoint& position)
    : ktPalette(frame, title, position),
      itemWindow_(new wxScrolledWindow(this, wxID_ANY, wxDefaultPosition, wxDefaultSize, wxVSCROLL | wxWANTS_CHARS)),
      grid_(new wxGridSizer(1, FromDIP(wxSize(kGapBetweenCells, kGapBetweenCells)))) {
    itemWindow_->SetBackgroundColour(ktGridColours().ground);
    itemWindow_->SetSizer(new wxBoxSizer(wxVERTICAL));
    itemWindow_->GetSizer()->Add(grid_, wxSizerFlags().Border(wxALL, FromDIP(kMargin)));
    itemWindow_->SetScrollRate(0, FromDIP(kGapBetweenCells));
    // Arrow keys have to move the current item, not the view, so the window's own key scrolling is
    // off and the keys go to OnPaletteKey.
    itemWindow_->DisableKeyboardScrolling();
    itemWindow_->Bind(wxEVT_KEY_DOWN, &ktPalette::OnPaletteKey, this);
}

void ktSubDevicePalette::CreateControls() {
    ktPalette::CreateControls({kUndo, kRedo, kAdd, kRemove, kDuplicate, kProperties, kEdit}, *itemWindow_);
}

// Items

ktDevice* ktSubDevicePalette::GetItem(int i) const {
    const ktDevice* device = GetEditorFrame().GetDevice();
    return device ? device->GetSubDevice(device->getClassInfo(), i) : nullptr;
}

int ktSubDevicePalette::GetItemCount() const {
    // Probes 1, 2, 3 and so on until GetItem gives null, so the numbers must have no gaps. Without
    // a document the first probe fails and the count is 0.
    int count = 0;
    while (GetItem(count + 1)) ++count;
    return count;
}

void ktSubDevicePalette::SelectItem(int row) {
    SetCurrentIndex(row);
    // Moves the mark at once instead of leaving it until the program is idle.
    CatchUp();
}

void ktSubDevicePalette::EditItemProperties(int row) {
    if (ktDevice* item = IsReady() ? GetItem(row) : nullptr)
        GetEditorFrame().EditDeviceProperties(*item, GetPosition() + FromDIP(wxPoint(kSheetOffset, kSheetOffset)));
}

void ktSubDevicePalette::EditCurrentItem() {
    if (ktDevice* item = IsReady() ? GetItem(GetCurrentItem()) : nullptr) OpenItem(*item);
}

int ktSubDevicePalette::GetRowForKey(int keyCode) const {
    const int count = GetItemCount(), current = GetCurrentItem();
    if (count == 0) return 0;
    const auto step = [&](int by) {
        if (current < 1) return by < 0 ? 1 : count;
        // A step that would leave the range is dropped, not shortened: of 7 items, Down from 6
        // would reach 9 and so stays at 6, while Up from 5 leads to 2.
        return current + by >= 1 && current + by <= count ? current + by : current;
    };
    switch (keyCode) {
        case WXK_HOME: return 1;
        case WXK_END: return count;
        case WXK_LEFT: return step(-1);
        case WXK_RIGHT: return step(1);
        case WXK_UP: return step(-kItemsPerRow);
        case WXK_DOWN: return step(kItemsPerRow);
        default: return 0;
    }
}

// Cells. Those that are still needed stay: a click in one of them may be what has changed the document.

void ktSubDevicePalette::RebuildRows() {
    const int count = GetItemCount();
    // Must be worked out before cells are added, since it compares the new count with the old
    // number of cells.
    const bool oneWasAdded = IsShown() && count == std::ssize(cells_) + 1;
    while (std::ssize(cells_) < count) AddItemRow();
    for (; std::ssize(cells_) > count; cells_.pop_back()) {
        cells_.back().thumbnail->Destroy();
        cells_.back().name->Destroy();
        // Destroying the two windows has already taken them out of their column, so this deletes
        // an empty column. The index is still that of the last cell, because pop_back runs after
        // the body.
        grid_->Remove(static_cast<int>(cells_.size()) - 1);
    }
    for (int i = 1; i <= count; ++i) {
        ktDevice& item = *GetItem(i);
        cells_[i - 1].thumbnail->ShowItem(item, CreateItemReference(item));
        cells_[i - 1].name->ShowName(item.GetName());
    }
    // With 3 cells and 4 items in a visible palette, item 4 becomes current. If 5 was current and
    // 4 are left, 4 becomes current; with none left it is -1.
    if (oneWasAdded || GetCurrentItem() > count) SetCurrentIndex(count > 0 ? count : -1);

    // Two items get two columns, so that no empty third one takes up width.
    grid_->SetCols(std::clamp(count, 1, kItemsPerRow));
    // Keeps room for one picture even when there are no items.
    grid_->SetMinSize(FromDIP(ktSubDevicePaletteThumbnail::GetPictureSize()));
    FitToRows(itemWindow_->GetSizer()->GetMinSize());
    itemWindow_->FitInside();
    itemWindow_->Layout();
}

void ktSubDevicePalette::AddItemRow() {
    // The cell keeps this row for life, which works because cells are added and removed only at
    // the end.
    const int row = static_cast<int>(cells_.size()) + 1;
    auto* thumbnail = new ktSubDevicePaletteThumbnail(*itemWindow_, *this, row);
    auto* name = new ktPaletteName(*itemWindow_, *this, row, thumbnail->GetMinWidth());
    auto* column = new wxBoxSizer(wxVERTICAL);
    column->Add(thumbnail);
    column->Add(name, wxSizerFlags().Border(wxTOP, FromDIP(kGapAboveName)));
    grid_->Add(column);
    cells_.push_back({thumbnail, name});
}

void ktSubDevicePalette::ShowSelection(int row) {
    for (int i = 1; i <= std::ssize(cells_); ++i) {
        cells_[i - 1].thumbnail->ShowSelected(i == row);
        cells_[i - 1].name->ShowSelected(i == row);
    }
}
