#include "editor/palettes/ktlayerpalette.h"

#include "editor/frame/kteditorframe.h"
#include "editor/palettes/layerpalettewindow.h"

ktLayerPalette::ktLayerPalette(ktEditorFrame& frame, const wxString& title, const wxPoint& position,
                               const Operations& operations)
    : ktPalette(frame, title, position), operations_(operations), window_(new ktLayerPaletteWindow(*this)) {}

void ktLayerPalette::CreateControls(wxWindow* note) {
    ktPalette::CreateControls({kUndo, kRedo, kAdd, kRemove, kDuplicate, kProperties, kRaise, kLower}, *window_, note);
}

// Rows

int ktLayerPalette::GetNumLayers() const {
    ktDevice* device = GetEditorFrame().GetDevice();
    const ktLayerList* layers = device ? GetLayers(*device) : nullptr;
    return layers ? layers->GetNumLayers() : 0;
}

int ktLayerPalette::GetCurrentItem() const {
    const int index = (GetEditorFrame().*operations_.getCurrent)();
    return index >= 1 && index <= GetNumLayers() ? Reversed(index) : -1;
}

void ktLayerPalette::SelectItem(int row) {
    if (row >= 1 && row <= GetNumLayers()) (GetEditorFrame().*operations_.setCurrent)(Reversed(row));
    CatchUp();
}

void ktLayerPalette::EditItemProperties(int row) {
    if (!IsReady() || row < 1 || row > GetItemCount()) return;
    const wxRect band = window_->GetRowRect(row);
    const wxPoint position = window_->ClientToScreen(band.GetTopLeft() + wxPoint(band.height / 2, band.height / 2));
    EditProperties(row <= GetNumLayers() ? GetLayers(*GetEditorFrame().GetDevice())->GetLayer(Reversed(row)) : nullptr,
                   position);
}

void ktLayerPalette::RebuildRows() {
    ktDevice* device = GetEditorFrame().GetDevice();
    if (window_->SetRows(device ? ListRows(*device) : std::vector<ktLayerRow>())) FitToRows(window_->GetContentSize());
}

void ktLayerPalette::ShowSelection(int row) {
    window_->MarkRow(row);
}

// Commands and keys

int ktLayerPalette::GetRowForKey(int keyCode) const {
    const int last = GetNumLayers();
    if (last == 0) return 0;
    switch (keyCode) {
        case WXK_HOME: return 1;
        case WXK_END: return last;
        case WXK_UP: return std::max(GetCurrentItem() - 1, 1);
        case WXK_DOWN: return std::clamp(GetCurrentItem() + 1, 1, last);
        default: return 0;
    }
}

bool ktLayerPalette::IsCommandEnabled(Command command) const {
    const int row = GetCurrentItem();
    switch (command) {
        case kRemove: return row >= 1 && GetNumLayers() > 1;
        case kRaise: return row > 1;
        case kLower: return row >= 1 && row < GetNumLayers();
        default: return ktPalette::IsCommandEnabled(command);
    }
}

void ktLayerPalette::DoCommand(Command command) {
    ktEditorFrame& frame = GetEditorFrame();
    const int row = GetCurrentItem(), index = Reversed(row);
    switch (command) {
        case kAdd: return AddLayer();
        case kRemove: return (frame.*operations_.remove)(index);
        case kDuplicate: return (frame.*operations_.duplicate)(index);
        case kRaise: (frame.*operations_.raise)(index); return SelectItem(row - 1);
        case kLower: (frame.*operations_.lower)(index); return SelectItem(row + 1);
        default: return ktPalette::DoCommand(command);
    }
}
