// How the window follows its document and the document's layers. A drag of thousands of objects brings thousands of
// events for each step, so nothing here looks at the objects unless it has to.

#include "common/numbers/ktnumeric.h"
#include "editor/frame/kteditorframe.h"
#include "editor/layers/ktmateriallayers.h"
#include "ui/canvas/uilayer.h"

namespace {

bool AreEqual(const ktPlanRect& a, const ktPlanRect& b) {
    return DoublesAreEqual(a.left, b.left) && DoublesAreEqual(a.right, b.right) && DoublesAreEqual(a.top, b.top) &&
           DoublesAreEqual(a.bottom, b.bottom);
}

bool AreEqual(const ktGridSettings& a, const ktGridSettings& b) {
    return a.shown == b.shown && a.linesshown == b.linesshown && a.linesminorshown == b.linesminorshown &&
           a.spacingz == b.spacingz && a.spacingx == b.spacingx;
}

/// 0 when there is no list, or the layer is not in it.
int IndexIn(const ktLayerList* list, const ktLayer& layer) {
    return list ? list->GetLayerIndex(&layer) : 0;
}

}  // namespace

void ktEditorFrame::ListenToDevice() {
    // What the window has shown so far. Later events compare the document with it and act only on
    // a difference, so it is taken before listening begins.
    shown_ = {device_->GetName(), device_->GetDeviceRect(), device_->GetGridSettings()};
    for (int i = 0; i < ktNumOverlays; ++i) shown_.overlays[i] = device_->IsLayerVisible(static_cast<ktOverlay>(i));
    for (const int id : {KTEVT_PROPCHANGED, KTEVT_CHANGED, KTEVT_OBJDELETING, KTEVT_CHILD_INSERTED, KTEVT_MOVED_UP,
                         KTEVT_NAME_SPACE_VARIABLE_CHANGED})
        listener_.ListenTo(device_->GetEventNode(), id);
    // Such windows hear about the layers from their parent window.
    if (device_->IsSubDevice() || (parentFrame_ && parentFrame_->device_ == device_)) return;

    const auto listenTo = [this](ktLayerList* list) {
        if (!list) return;
        listener_.ListenTo(list->GetEventNode(), KTEVT_CHILD_INSERTED);
        // Layers that come later are added by OnChildInserted.
        for (const auto& layer : list->GetLayers()) ListenToLayer(*layer);
    };
    listenTo(device_->GetPhysicalLayerList());
    listenTo(device_->GetObjectLayerList());
    // A current layer that this document does not have falls back to the first.
    if (const auto* list = device_->GetPhysicalLayerList(); list && !list->GetLayer(currentPhysicalLayer_))
        SetCurrentPhysicalLayer(1);
    if (!device_->GetObjectLayer(currentObjectLayer_)) SetCurrentObjectLayer(1);
}

void ktEditorFrame::ListenToLayer(ktLayer& layer) {
    for (const int id : {KTEVT_CHANGED, KTEVT_WILL_REMOVE, KTEVT_MOVED_UP, KTEVT_MOVED_DOWN})
        listener_.ListenTo(layer.GetEventNode(), id);
}

void ktEditorFrame::OnDeviceEvent(ktEvent& event) {
    OutdatePalettes();
    // Answered before data1 is read as an object of the document.
    if (event.id == KTEVT_NAME_SPACE_VARIABLE_CHANGED) return FollowExtent();
    auto* subject = static_cast<ktAppObject*>(event.data1);
    // A lambda, so that the cast costs nothing in the cases that do not ask for it.
    const auto layer = [subject] { return dynamic_cast<ktLayer*>(subject); };

    switch (event.id) {
        case KTEVT_PROPCHANGED:
            if (subject != device_) return;
            // The exchange stores the new name and hands back the old one, so the title is redone
            // only for a real change.
            if (parentFrame_ && std::exchange(shown_.name, device_->GetName()) != device_->GetName()) UpdateTitle();
            FollowExtent();
            return ApplySnapSettings();
        case KTEVT_CHANGED:
            if (subject != device_) return layer() ? OnLayerChanged() : void();
            FollowOverlays();
            return FollowGrid();
        case KTEVT_OBJDELETING:
            // Close(true) cannot be refused, as the document is about to go.
            if (subject == device_) Close(true);
            return;
        case KTEVT_CHILD_INSERTED:
            // A layer counts wherever it was inserted, another object only if data2 is the
            // document itself. The device is cast to its base first, because the address of the
            // base can differ.
            if (layer() || event.data2 == static_cast<ktAppObject*>(device_)) OnChildInserted(*subject);
            return;
        case KTEVT_WILL_REMOVE:
            if (layer()) OnLayerLeaving(*layer());
            return;
        case KTEVT_MOVED_UP:
        case KTEVT_MOVED_DOWN:
            // A moved object that is no layer has the canvas objects rebuilt, while a layer only
            // swaps canvas layers.
            return layer() ? OnLayerMoved(*layer(), event.id == KTEVT_MOVED_UP ? 1 : -1) : RebuildCanvasObjects(true);
    }
}

// The document's settings

void ktEditorFrame::FollowExtent() {
    const ktPlanRect extent = device_->GetDeviceRect();
    if (!AreEqual(std::exchange(shown_.extent, extent), extent)) FitContainer();
}

void ktEditorFrame::FollowOverlays() {
    // Dependent windows are told by their parent through ShowOverlayLayer.
    if (parentFrame_) return;
    for (int i = 0; i < ktNumOverlays; ++i) {
        const auto overlay = static_cast<ktOverlay>(i);
        const bool visible = device_->IsLayerVisible(overlay);
        if (visible == shown_.overlays[i]) continue;
        shown_.overlays[i] = visible;
        ShowOverlayLayer(overlay, visible);
    }
}

void ktEditorFrame::FollowGrid() {
    const ktGridSettings& grid = device_->GetGridSettings();
    // The exchange stands first, so that the settings are remembered even without a canvas.
    if (!AreEqual(std::exchange(shown_.grid, grid), grid) && canvas_) canvas_->Invalidate();
}

// Objects and layers come and go

void ktEditorFrame::OnChildInserted(ktAppObject& child) {
    auto* layer = dynamic_cast<ktLayer*>(&child);
    if (!layer) {
        // The view can be null, and then nothing is repainted or kept for a paste.
        UICObject* view = AddViewOf(child);
        if (view) canvas_->InvalidateRect(view->getInvalidateRect());
        if (view && paste_.newViews) paste_.newViews->emplace_back(view);
        return;
    }

    ListenToLayer(*layer);
    if (const int index = IndexIn(device_->GetPhysicalLayerList(), *layer)) SetCurrentPhysicalLayer(index);
    if (const int index = IndexIn(device_->GetObjectLayerList(), *layer)) {
        // The canvas layers are made before the new layer becomes current, so that its index
        // already points at them.
        if (HasObjectLayerCanvasLayers()) OnObjectLayerInserted(index);
        SetCurrentObjectLayer(index);
    }
}

void ktEditorFrame::OnLayerChanged() {
    if (canvas_ && !IsCoveredByOverlay()) {
        // All pairs are compared, but only those that differ are set, as each setting also
        // repaints and informs the dependent windows. While an overlay covers the objects, their
        // canvas layers are left alone.
        for (int i = 1; i <= GetNumLayerPairs(); ++i)
            if (const bool visible = device_->GetObjectLayer(i)->IsVisible();
                visible != canvas_->IsLayerVisible(GetCanvasLayer(i)))
                SetObjectLayerVisible(i, visible);
    }
    Refresh();
}

// Runs while the layer is still in its list, so its index can be found. A current index at or
// above it drops by one, but not below 1: with 3 current, removing 2 or 3 gives 2; with 1 current,
// removing 1 keeps 1.
void ktEditorFrame::OnLayerLeaving(const ktLayer& layer) {
    if (const int index = IndexIn(device_->GetPhysicalLayerList(), layer); index && currentPhysicalLayer_ >= index)
        SetCurrentPhysicalLayer(std::max(currentPhysicalLayer_ - 1, 1));
    if (const int index = IndexIn(device_->GetObjectLayerList(), layer)) {
        if (currentObjectLayer_ >= index) SetCurrentObjectLayer(std::max(currentObjectLayer_ - 1, 1));
        if (HasObjectLayerCanvasLayers()) OnObjectLayerRemoved(index);
    }
}

void ktEditorFrame::OnLayerMoved(const ktLayer& layer, int step) {
    const int index = IndexIn(device_->GetObjectLayerList(), layer);
    // The list has already changed: a layer that moved up to 4 came from 4 - 1 = 3, one that moved
    // down to 3 came from 3 + 1 = 4.
    if (index && HasObjectLayerCanvasLayers()) OnObjectLayersSwapped(index - step, index);
}

// The canvas layers follow

void ktEditorFrame::OnObjectLayerInserted(int index) {
    if (canvas_)
        for (const bool second : {false, true})
            canvas_->InsertLayer(GetPairFlags(index), GetCanvasLayer(index, second));
    // The dependent windows do not listen to the layers themselves, so the change is passed on,
    // even from a window without a canvas.
    for (ktEditorFrame* dependent : dependentFrames_) dependent->OnObjectLayerInserted(index);
}

void ktEditorFrame::OnObjectLayerRemoved(int index) {
    // In reverse of the order of insertion, because a removal shifts the numbers of the layers
    // behind it.
    if (canvas_)
        for (const bool second : {true, false}) canvas_->RemoveLayer(GetCanvasLayer(index, second));
    for (ktEditorFrame* dependent : dependentFrames_) dependent->OnObjectLayerRemoved(index);
}

/// The canvas layers change places, with their flags and their views.
void ktEditorFrame::OnObjectLayersSwapped(int first, int second) {
    if (canvas_) {
        for (const bool secondOfPair : {false, true})
            std::swap(canvas_->getLayers()[GetCanvasLayer(first, secondOfPair)],
                      canvas_->getLayers()[GetCanvasLayer(second, secondOfPair)]);
        canvas_->Invalidate();
    }
    for (ktEditorFrame* dependent : dependentFrames_) dependent->OnObjectLayersSwapped(first, second);
}

void ktEditorFrame::SetObjectLayerVisible(int index, bool visible) {
    if (canvas_) {
        for (const bool second : {false, true}) canvas_->SetLayerVisible(GetCanvasLayer(index, second), visible);
        canvas_->OnUnorderedSelectionChanged();
        canvas_->Invalidate();
    }
    for (ktEditorFrame* dependent : dependentFrames_) dependent->SetObjectLayerVisible(index, visible);
}

void ktEditorFrame::ShowOverlayLayer(ktOverlay overlay, bool visible) {
    // Sets one canvas layer, skipping a number that the canvas does not have. If the layer ends up
    // hidden, the tool that places objects on it is dropped; otherwise new objects would land out
    // of sight.
    const auto showKind = [&](int layer, int placementTool) {
        if (layer < 1 || layer > canvas_->getNumLayers()) return;
        canvas_->SetLayerVisible(layer, visible && !IsCoveredByOverlay());
        if (!canvas_->IsLayerVisible(layer) && currentTool_ == placementTool) ResetTool();
    };
    if (canvas_) {
        switch (overlay) {
            // wxID_NONE stands for a kind that has no placement tool here.
            case ktOverlay::kComputational: showKind(GetComputationalCanvasLayer(), wxID_NONE); break;
            case ktOverlay::kInstrument: showKind(GetInstrumentCanvasLayer(), kCmdInstrumentTools); break;
            case ktOverlay::kConstraint: showKind(GetConstraintCanvasLayer(), kCmdConstraintTools); break;
            case ktOverlay::kSection: showKind(GetSectionCanvasLayer(), kCmdSectionTools); break;
            case ktOverlay::kStructure:
            case ktOverlay::kField:
            case ktOverlay::kCarrier:
                SyncCanvasLayers();
                if (!visible) break;
                // An overlay that appears ends the running tool and the selection; one that goes
                // leaves both as they are.
                ResetTool();
                canvas_->UnselectAll();
        }
        canvas_->Invalidate();
    }
    for (ktEditorFrame* dependent : dependentFrames_) dependent->ShowOverlayLayer(overlay, visible);
}
