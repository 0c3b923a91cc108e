// The window's canvas: its layers, the views on them, and the tool that has the mouse.

#include <wx/aui/auibar.h>

#include <unordered_set>

#include "editor/constraints/ktconstraints.h"
#include "editor/frame/backgroundviews.h"
#include "editor/frame/kteditorframe.h"
#include "editor/frame/kteditorframecanvas.h"
#include "editor/history/runstatement.h"
#include "editor/placed/ktsection.h"
#include "editor/placed/kttext.h"
#include "editor/views/uiappplacedobject.h"
#include "editor/views/uiobjectfactory.h"
#include "ui/canvas/uilayer.h"
#include "ui/toolkit/busycursor.h"

namespace {

/// Shares of the document's size on each side: around the fitted view, and as far as the view can be moved.
constexpr double kFitMargin = 0.03;
// With these two shares, a document 200 wide is fitted with 6 to spare on each side and can be
// moved up to 200 past either edge.
constexpr double kScrollMargin = 1.0;

/// What is selected, in terms of the document, so that it outlasts the views.
class KeptSelection {
public:
    // Keeps nothing, so that RebuildCanvasObjects can call RestoreOn whether or not the selection
    // is to survive.
    KeptSelection() = default;
    // Must be built before ClearCanvasLayers drops the views it reads. The objects are only
    // compared by address later, but the layers are used, so none may be removed before RestoreOn
    // has run.
    explicit KeptSelection(uiCanvas& canvas) : focus_(ObjectOf(canvas.getSelectionFocus())) {
        List<UICObject*> views;
        canvas.getSelectionList(views);
        for (const UICObject* view : views) selected_.insert(view->getPrjObject());
        for (uiLayer* layer : canvas.getLayers())
            if (layer->getActiveObject()) active_.emplace_back(layer, ObjectOf(layer->getActiveObject()));
    }

    // Called for each new view once it is on the canvas. Selection, focus and active object are
    // tested separately, because an object can be one of them without being the others.
    void RestoreOn(UICObject& view, uiCanvas& canvas) const {
        const KTObject* object = view.getPrjObject();
        if (selected_.contains(object)) {
            view.Select();
            view.SelectParts();
        }
        if (object == focus_) canvas.setSelectionFocus(&view);
        for (const auto& [layer, active] : active_)
            if (object == active) layer->setActiveObject(&view);
    }

private:
    static const KTObject* ObjectOf(const UICObject* view) { return view ? view->getPrjObject() : nullptr; }

    std::unordered_set<const KTObject*> selected_;
    const KTObject* focus_ = nullptr;
    std::vector<std::pair<uiLayer*, const KTObject*>> active_;
};

bool IsInColour(const uiLayer& layer) {
    return layer.getFlags() & uiLayer::kColour;
}

}  // namespace

// Building

void ktEditorFrame::CreateCanvas() {
    // Set before anything else: ApplySnapSettings and RebuildCanvasObjects return at once while
    // canvas_ is null, and the other steps use it unchecked.
    canvas_ = NewCanvas();
    canvas_->setListener(this);
    canvas_->setSelectionEditor(CreateSelectionEditor());
    if (!IsShown()) canvas_->getRectTransform().SetDevRect({0, 0, 1000, 1000});
    canvas_->setBorderWidth(0);
    canvas_->setBackgroundUICClass(classData_);
    const auto [across, up] = GetAxisLabels();
    canvas_->setRulerLabels(across, up);
    canvas_->EnableRulers(true, true);
    canvas_->EnableScrollBars(true, true);
    ApplySnapSettings();

    CreateObjectMenus();
    SetupCanvasClassData(classData_);
    // The layers have to be there before the rebuild, because AddViewOf makes no view for a layer
    // number above getNumLayers. The background comes before the object layers, and
    // DetachLayerEditors relies on that when it starts one layer above it.
    backgroundLayer_ = AddBackgroundLayer(*canvas_);
    AddCanvasLayers(*canvas_);
    RegisterEditors();
    RebuildCanvasObjects(false);
    canvas_->SetNormalTool();
}

ktEditorFrameCanvas* ktEditorFrame::NewCanvas() {
    return new ktEditorFrameCanvas(*this);
}

std::unique_ptr<UICObjectEditor> ktEditorFrame::CreateSelectionEditor() {
    return std::make_unique<ktEditorFrameSelectionEditor>(*this);
}

void ktEditorFrame::LayoutCanvas() {
    auto* sizer = new wxBoxSizer(wxVERTICAL);
    sizer->Add(canvas_, wxSizerFlags(1).Expand());
    SetSizer(sizer);
    Layout();
}

void ktEditorFrame::RegisterEditors() {
    canvas_->RegisterEditorInstance(shapeEditor_.get());
}

void ktEditorFrame::ApplySnapSettings() {
    if (!canvas_) return;
    const ktSnapSettings& snap = device_->GetSnapSettings();
    canvas_->setSnapObjects(snap.enabled);
    // The canvas's x axis runs along the document's z and its y axis along the document's x, hence
    // the crossed names.
    canvas_->setSnapSpacingX(snap.spacingz);
    canvas_->setSnapSpacingY(snap.spacingx);
}

// Layers

int ktEditorFrame::GetNumLayerPairs() const {
    const ktObjectLayerList* layers = device_ && HasObjectLayerCanvasLayers() ? device_->GetObjectLayerList() : nullptr;
    return layers ? layers->GetNumLayers() : 0;
}

// Canvas layers count from 1, and each object layer owns two neighbours above the lower layers.
// With 2 lower layers, object layer 1 has canvas layers 3 and 4, and object layer 2 has 5 and 6.
// There is no upper check here; AddViewOf compares the result with the number of layers.
int ktEditorFrame::GetCanvasLayer(int objectLayer, bool second) const {
    return objectLayer < 1 ? -1 : GetNumLowerCanvasLayers() + 2 * objectLayer - (second ? 0 : 1);
}

// The number of the last layer of the pairs, not of the one behind it: 2 lower layers and 3 pairs
// give 8.
int ktEditorFrame::GetCanvasLayerAfterObjectLayers() const {
    return GetNumLowerCanvasLayers() + 2 * GetNumLayerPairs();
}

// The reverse of GetCanvasLayer. If the first object canvas layer is 3, layer 6 lies 3 above it,
// which gives object layer 2 and its second half. Outside the pairs the two results are left
// untouched.
bool ktEditorFrame::GetObjectLayerForCanvasLayer(int canvasLayer, int& objectLayer, bool& second) const {
    if (canvasLayer < GetFirstObjectCanvasLayer() || canvasLayer > GetCanvasLayerAfterObjectLayers()) return false;
    const int above = canvasLayer - GetFirstObjectCanvasLayer();
    objectLayer = above / 2 + 1;
    second = above % 2 == 1;
    return true;
}

// A result of -1 makes AddViewOf skip the object. Only a text follows its own object layer; the
// other kinds share one canvas layer per kind.
int ktEditorFrame::GetCanvasLayerForObject(const ktAppObject& object) const {
    if (const auto* text = dynamic_cast<const ktText*>(&object)) return GetCanvasLayer(text->GetObjectLayerIndex());
    if (object.IsKindOf("ktInstrument")) return GetInstrumentCanvasLayer();
    if (dynamic_cast<const ktConstraint*>(&object)) return GetConstraintCanvasLayer();
    return dynamic_cast<const ktSection*>(&object) ? GetSectionCanvasLayer() : -1;
}

int ktEditorFrame::GetCurrentObjectLayer() {
    return GetMainFrame()->currentObjectLayer_;
}

int ktEditorFrame::GetCurrentPhysicalLayer() {
    return GetMainFrame()->currentPhysicalLayer_;
}

bool ktEditorFrame::IsCoveredByOverlay() const {
    return device_->IsLayerVisible(ktOverlay::kStructure) || device_->IsLayerVisible(ktOverlay::kField);
}

int ktEditorFrame::GetObjectLayerCanvasFlags(int) const {
    return uiLayer::kColour;
}

// The overlay of structure or field wins over the layer's own visibility. The object layer must
// exist, as it does for 1 to GetNumLayerPairs.
int ktEditorFrame::GetPairFlags(int objectLayer) const {
    const bool visible = !IsCoveredByOverlay() && device_->GetObjectLayer(objectLayer)->IsVisible();
    return GetObjectLayerCanvasFlags(objectLayer) | (visible ? uiLayer::kVisible : 0);
}

int ktEditorFrame::AddBackgroundLayer(uiCanvas& canvas) {
    // A covered background is added hidden rather than left out, so the layer numbers stay the
    // same and SyncCanvasLayers can show it later.
    return canvas.AddLayer(IsCoveredByOverlay() ? 0 : uiLayer::kVisible);
}

void ktEditorFrame::AddCanvasLayers(uiCanvas& canvas) {
    for (int i = 1; i <= GetNumLayerPairs(); ++i) {
        canvas.AddLayer(GetPairFlags(i));
        canvas.AddLayer(GetPairFlags(i));
    }
}

// Brings the number and the flags of the layers into line with the document after either has
// changed. It moves no views; those are made anew by RebuildCanvasObjects.
void ktEditorFrame::SyncCanvasLayers() {
    if (!canvas_) return;
    // Counted afresh at each step, since inserting and removing change it. With 2 lower layers, 1
    // upper layer and pairs growing from 2 to 3, it is 6 and has to become 8: layers go in at 7
    // and 8, and the upper one moves from 7 to 9.
    const auto lastBelowUpper = [this] { return canvas_->getNumLayers() - GetNumUpperCanvasLayers(); };
    while (lastBelowUpper() < GetCanvasLayerAfterObjectLayers()) canvas_->InsertLayer(0, lastBelowUpper() + 1);
    while (lastBelowUpper() > GetCanvasLayerAfterObjectLayers()) canvas_->RemoveLayer(lastBelowUpper());

    for (int i = 1; i <= GetNumLowerCanvasLayers(); ++i) canvas_->SetLayerVisible(i, !IsCoveredByOverlay());
    // Needed for old and new pairs alike, because the layers inserted above come with no flags and
    // would stay hidden.
    for (int i = 1; i <= GetNumLayerPairs(); ++i)
        for (const bool second : {false, true}) canvas_->getLayer(GetCanvasLayer(i, second)).setFlags(GetPairFlags(i));
    canvas_->Invalidate();
}

// Views

std::unique_ptr<uiAppObject> ktEditorFrame::CreateUiObject(ktAppObject& object) {
    return uiObjectFactory::Get().CreateView(object, commandManager_);
}

// Returns null if there is no canvas, no fitting layer or no view for this kind of object; callers
// have to check. Otherwise the canvas has taken over the view, and the pointer is only for use.
UICObject* ktEditorFrame::AddViewOf(ktAppObject& object) {
    if (!canvas_) return nullptr;
    const int layer = GetCanvasLayerForObject(object);
    std::unique_ptr<uiAppObject> view =
        layer >= 1 && layer <= canvas_->getNumLayers() ? CreateUiObject(object) : nullptr;
    if (!view) return nullptr;

    view->SetCanvas(canvas_);
    if (auto* placed = dynamic_cast<uiAppPlacedObject*>(view.get())) {
        placed->SetEditorFrame(this);
        // A view that belongs to a section must not replace the one the object already knows as
        // its own.
        if (!placed->GetSection()) placed->GetPlacedObject().SetView(placed);
    }
    UICObject* added = view.get();
    canvas_->AddObject(view.release(), layer, true);
    return added;
}

void ktEditorFrame::AddBackgroundObjects() {
    canvas_->AddObject(new uiDeviceBackground(*device_, *this), backgroundLayer_, true);
    canvas_->AddObject(new uiGrid(&classData_, &device_->GetGridSettings()), backgroundLayer_, true);
}

void ktEditorFrame::ClearCanvasLayers() {
    if (!canvas_) return;
    for (uiLayer* layer : canvas_->getLayers()) {
        // The active object is let go before the views are cleared, or the layer would be left
        // pointing at a view that is gone.
        layer->setActiveObject(nullptr);
        layer->ClearObjects();
    }
    // A second pass, so that no editor is told before all layers are empty.
    for (uiLayer* layer : canvas_->getLayers())
        for (UICObjectEditor* editor : {layer->getObjectEditor(), layer->getLayerEditor()})
            if (editor) editor->OnEditeeUnset();
}

// Throws away all views and makes them again from the document. Objects are matched to the kept
// selection by address, so one that has left the document simply drops out of the selection.
void ktEditorFrame::RebuildCanvasObjects(bool keepSelection) {
    if (!canvas_ || !device_) return;
    // A drag may still be working on views that are about to go, so it ends first.
    CancelDrag();
    const KeptSelection selection = keepSelection ? KeptSelection(*canvas_) : KeptSelection();
    ClearCanvasLayers();
    FitContainer();
    AddBackgroundObjects();
    AddExtraCanvasObjects();

    const auto show = [&](const auto& objects) {
        for (const auto& object : objects)
            if (UICObject* view = AddViewOf(*object)) selection.RestoreOn(*view, *canvas_);
    };
    show(device_->GetObjects());
    show(device_->GetConstraints());
    // RestoreOn changes the views one at a time; the canvas hears of the new selection once, at
    // the end.
    canvas_->OnUnorderedSelectionChanged();
    canvas_->Invalidate();
}

// Passes on to the dependent windows, and from them to theirs, so the dependencies must not form a
// circle.
void ktEditorFrame::Refresh(bool eraseBackground, const wxRect* rect) {
    ktNodeFrame::Refresh(eraseBackground, rect);
    if (canvas_) canvas_->Invalidate();
    for (ktEditorFrame* dependent : dependentFrames_) dependent->Refresh();
}

// Rebuilds this window before those that depend on it. The closing Refresh reaches the dependent
// windows once more, but only to redraw.
void ktEditorFrame::RefreshAll() {
    RebuildCanvasObjects(true);
    for (ktEditorFrame* dependent : dependentFrames_) dependent->RefreshAll();
    Refresh();
}

void ktEditorFrame::FitContainer() {
    if (canvas_ && device_) canvas_->setContainerRect(device_->GetDeviceRect(), kFitMargin, kScrollMargin);
}

void ktEditorFrame::ZoomToFit() {
    if (canvas_) canvas_->ZoomToFit();
}

// The selection

void ktEditorFrame::SelectAll(uiCanvas& canvas) {
    OnSwitchToNormalTool();
    canvas.UnselectAll();
    // Starting at the first object layer leaves the background and the other lower layers out.
    // Layers that are hidden or not in colour are passed over as well.
    for (int i = GetFirstObjectCanvasLayer(); i <= canvas.getNumLayers(); ++i) {
        if (i == GetConstraintCanvasLayer()) continue;  // a constraint is selected alone
        if (uiLayer& layer = canvas.getLayer(i); IsInColour(layer) && layer.IsVisible()) layer.SelectAll();
    }
    canvas.OnUnorderedSelectionChanged();
    canvas.DrawTempObjects(nullptr, true);
}

// The rule behind Select All. It asks only whether a layer has objects and stops at the first that
// does, which keeps it cheap enough for idle time.
bool ktEditorFrame::HasSelectableObjects(uiCanvas& canvas) const {
    for (int i = GetFirstObjectCanvasLayer(); i <= canvas.getNumLayers(); ++i)
        if (const uiLayer& layer = canvas.getLayer(i); IsInColour(layer) && layer.IsVisible() && layer.getNumObjects())
            return true;
    return false;
}

void ktEditorFrame::DeleteSelection() {
    const BusyCursor busy;
    // Lasts until the function returns, so the statements run by the deletion fall into one batch.
    const ktStatementBatch batch(commandManager_);
    canvas_->DeleteSelection();
}

// Tools

bool ktEditorFrame::IsToolCommand(int id) const {
    return IsCanvasTool(id) || id == kCmdRotateTool || id == kCmdAlignTools || id == kCmdInstrumentTools ||
           id == kCmdConstraintTools || id == kCmdSectionTools;
}

bool ktEditorFrame::IsCanvasTool(int id) const {
    return id >= kCmdSelectTool && id <= kCmdScrollTool;
}

// Only a lasting tool becomes the current one. Zoom to Fit also passes through DoToolCommand but
// leaves the current tool and its button as they were.
void ktEditorFrame::SelectTool(int id) {
    if (IsToolCommand(id)) SetCurrentTool(id);
    DoToolCommand(id);
}

void ktEditorFrame::DoToolCommand(int id) {
    if (!canvas_) return;
    switch (id) {
        case kCmdSelectTool: canvas_->SetSelectTool(); break;
        case kCmdZoomTool: canvas_->SetZoomTool(); break;
        case kCmdScrollTool: canvas_->SetScrollTool(); break;
        case kCmdZoomToFit: return ZoomToFit();
        default: return;
    }
    FocusCanvas();
}

// Choosing the current tool again cancels nothing and keeps the selection, but still checks its
// button, which the click itself may have switched off.
void ktEditorFrame::SetCurrentTool(int id) {
    if (const int previous = std::exchange(currentTool_, id); previous != id) {
        CancelDrag();
        CheckTool(previous, false);
        if (previous == kCmdSelectTool && canvas_) canvas_->UnselectAll();
    }
    CheckTool(id, true);
}

// Button and menu item are handled apart, as a tool may have one without the other. wxWidgets does
// not allow Check on an item that is not checkable.
void ktEditorFrame::CheckTool(int id, bool checked) {
    if (toolBar_ && toolBar_->FindTool(id)) {
        toolBar_->ToggleTool(id, checked);
        toolBar_->Refresh(false);
    }
    wxMenuItem* item = GetMenuBar() ? GetMenuBar()->FindItem(id) : nullptr;
    if (item && item->IsCheckable()) item->Check(checked);
}

void ktEditorFrame::ActivateTool(int id, UICObjectEditor& tool) {
    SetCurrentTool(id);
    canvas_->UnselectAll();
    canvas_->SetNormalTool();  // or the cursor of the zoom or the scroll tool would come back
    // The layer gets a bare pointer, so the tool has to live until DetachLayerEditors or another
    // editor takes its place.
    canvas_->getActiveLayer()->setLayerEditor(&tool);
    FocusCanvas();
}

void ktEditorFrame::ResetTool() {
    DetachLayerEditors();
    OnSwitchToNormalTool();
}

void ktEditorFrame::DetachLayerEditors() {
    // Begins above the background, whose editors stay. The test for a canvas stands in the loop
    // condition, so without one nothing is touched.
    for (int i = backgroundLayer_ + 1; canvas_ && i <= canvas_->getNumLayers(); ++i) {
        canvas_->getLayer(i).setLayerEditor(nullptr);
        canvas_->getLayer(i).setObjectEditor(nullptr);
    }
}

/// Giving a window the focus activates it, which an undo in another window must not do.
void ktEditorFrame::FocusCanvas() {
    if (canvas_ && (IsActive() || !IsShown())) canvas_->SetFocus();
}

bool ktEditorFrame::IsDragging() const {
    // A drag in any window counts, not just one here, because IsReady must hold back commands that
    // could change the shared document.
    return uiEditorTool::IsAnyDragging() || (canvas_ && canvas_->HasCapture());
}

void ktEditorFrame::CancelDrag() {
    if (!canvas_) return;
    uiEditorTool::CancelDragOn(canvas_);
    // The canvas's own tools are of another family.
    const uiLayer* layer = canvas_->HasCapture() ? canvas_->getActiveLayer() : nullptr;
    // Tools of the canvas itself are ended by telling them that the mouse capture is lost, the
    // same way the system would.
    if (layer && layer->getLayerEditor()) layer->getLayerEditor()->OnCaptureLost();
}
