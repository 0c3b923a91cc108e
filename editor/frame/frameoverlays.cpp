// The overlays of calculated values, and their commands.

#include "editor/frame/kteditorframe.h"
#include "editor/overlays/uioverlay.h"
#include "ui/canvas/uilayer.h"

namespace {

/// The right-click menu of all overlays of the kind; null for those that let the click through to the canvas.
UICClassData* GetClassData(ktOverlay kind) {
    // Static, so all windows share these two menus. A carrier overlay takes the field menu, which
    // fits because GetOverlayCanvasLayer puts both kinds on the field layer, where the plot
    // command finds them together.
    static UICClassData structure, field;
    const bool isField = kind == ktOverlay::kField || kind == ktOverlay::kCarrier;
    if (!isField && kind != ktOverlay::kStructure) return nullptr;
    UICClassData& data = isField ? field : structure;
    // Filled on the first request only; without this test each new overlay would append the same
    // items again.
    if (wxMenu& menu = data.getMenu(); menu.GetMenuItemCount() == 0) {
        menu.Append(isField ? kCmdPlotField : kCmdPlotStructure, isField ? "&Plot Field" : "&Plot Structure");
        menu.Append(isField ? kCmdHideField : kCmdHideStructure, isField ? "&Hide Field" : "&Hide Structure");
        menu.AppendSeparator();
        uiCanvas::AddCommonMenus(menu, true);
    }
    return &data;
}

// Returns a separate list of pointers, so ClearOverlays can remove objects from the layer while it
// walks the result.
std::vector<uiOverlay*> FindOverlays(uiCanvas& canvas, int layer) {
    std::vector<uiOverlay*> overlays;
    // Layers count from 1: with three layers, 1 to 3 are searched, while 0 or 4 give an empty
    // list.
    if (layer >= 1 && layer <= canvas.getNumLayers())
        for (UICObject* object : canvas.getLayer(layer).getObjects())
            if (auto* overlay = dynamic_cast<uiOverlay*>(object)) overlays.push_back(overlay);
    return overlays;
}

}  // namespace

void ktEditorFrame::BindOverlayCommands() {
    const auto bind = [this](ktOverlay kind, int plotId, int hideId) {
        // The layer and its overlays are looked up when a command runs, not when it is bound, so
        // overlays added later are found too.
        const auto find = [this, kind] { return FindOverlays(*canvas_, GetOverlayCanvasLayer(kind)); };
        const auto plot = [this, find] {
            for (uiOverlay* overlay : find()) overlay->Plot(GetAxisLabels().first, GetAxisLabels().second);
        };
        // With no overlay on the layer, any_of yields false.
        BindCommand(plotId, plot, [find] { return std::ranges::any_of(find(), &uiOverlay::CanPlot); });
        BindCommand(hideId, [this, kind] { GetMainFrame()->ToggleOverlayLayer(kind); });
    };
    bind(ktOverlay::kStructure, kCmdPlotStructure, kCmdHideStructure);
    bind(ktOverlay::kField, kCmdPlotField, kCmdHideField);
}

int ktEditorFrame::GetOverlayCanvasLayer(ktOverlay kind) const {
    switch (kind) {
        case ktOverlay::kComputational: return GetComputationalCanvasLayer();
        case ktOverlay::kStructure: return GetStructureCanvasLayer();
        default: return GetFieldCanvasLayer();
    }
}

uiOverlay& ktEditorFrame::AddOverlay(ktOverlay kind) {
    // Needs both device_ and canvas_, unlike ClearOverlays, which can be called before there is a
    // canvas.
    auto* overlay = new uiOverlay(kind, *device_, GetClassData(kind));
    canvas_->AddObject(overlay, GetOverlayCanvasLayer(kind), true);
    return *overlay;
}

void ktEditorFrame::ClearOverlays(std::initializer_list<ktOverlay> kinds) {
    if (!canvas_) return;
    for (const ktOverlay kind : kinds) {
        const int layer = GetOverlayCanvasLayer(kind);
        for (uiOverlay* overlay : FindOverlays(*canvas_, layer)) canvas_->getLayer(layer).RemoveObject(overlay);
    }
    // One repaint is requested after all the kinds are done, not one per removed overlay.
    canvas_->Invalidate();
}

void ktEditorFrame::ClearFieldPlots() {
    ClearOverlays({ktOverlay::kField});
}

void ktEditorFrame::ClearStructureOverlayLayer() {
    ClearOverlays({ktOverlay::kStructure, ktOverlay::kComputational});
}
