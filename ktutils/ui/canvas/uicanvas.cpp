// The canvas's life, its layers, the selection and the hit tests.

#include "ui/canvas/uicanvas.h"

#include <wx/weakref.h>

#include <ranges>

#include "common/geometry/rectangles.h"
#include "ui/canvas/tools.h"
#include "ui/canvas/uilayer.h"
#include "ui/printing/videocapture.h"

// The window is made in two steps: the base is default-constructed and Create runs in the body.
// Editors and video capture therefore exist before any event that Create may send. Painting is
// enabled only after the rulers are laid out.
uiCanvas::uiCanvas(wxWindow* parent, const wxPoint& pos, const wxSize& size, long style, bool withToolButton)
    : orderedSelectionEditor(std::make_unique<uiOrderedSelectionEditor>()),
      scrollHandEditor(std::make_unique<uiScrollHandEditor>()),
      zoomEditor(std::make_unique<uiZoomEditor>()),
      videoCapture(std::make_unique<KtVideoCapture>()) {
    // Both rectangles start one unit wide and high, so the transform has an area to map even
    // before the first layout.
    transform.SetUsrRect({0, 1, 1, 0});
    transform.SetDevRect({0, 0, 1, 1});
    SetBackgroundStyle(wxBG_STYLE_PAINT);
    Create(parent, wxID_ANY, pos, size, style | wxWANTS_CHARS);
    if (withToolButton) CreateToolButton();
    ReserveRulerSpace(true, true);
    paintEnabled = true;
    SetTool(kNormalTool);
}

uiCanvas::~uiCanvas() {
    paintEnabled = false;
    while (HasCapture()) ReleaseMouse();
    // This pointer is shared by all canvases, so it is cleared only if the object is held here.
    // The check searches the layers and so must come before they are deleted.
    if (getObjectLayer(mspLastRightClickObject)) mspLastRightClickObject = nullptr;

    // The owner's editors may be gone by now, so the layers go without a word to them.
    activeLayer = nullptr;
    while (!layers.empty()) {
        // The pointer takes ownership first. The layer is then deleted at the end of the pass,
        // when the list no longer contains it.
        const std::unique_ptr<uiLayer> layer(layers.last_cpt());
        layers.erase(layers.size());
    }
}

// Layers

void uiCanvas::AdoptLayer(std::unique_ptr<uiLayer> layer, int pos) {
    // The list holds raw pointers. From here on the canvas must delete the layer, which
    // RemoveLayer and the destructor do.
    layer->setCanvas(this);
    layers.insert(pos, layer.release());
}

int uiCanvas::AddLayer(int flags) {
    return AddLayer(std::make_unique<uiLayer>(flags));
}

int uiCanvas::AddLayer(std::unique_ptr<uiLayer> layer) {
    // The address is read before the move below, which leaves the parameter empty.
    if (!activeLayer) activeLayer = layer.get();
    AdoptLayer(std::move(layer), layers.size() + 1);
    return layers.size();
}

void uiCanvas::InsertLayer(int flags, int pos) {
    InsertLayer(std::make_unique<uiLayer>(flags), pos);
}

// Layers from this position upwards move up by one index. The active layer is kept as a pointer,
// so it stays the same, but indexes that callers have stored may not.
void uiCanvas::InsertLayer(std::unique_ptr<uiLayer> layer, int pos) {
    AdoptLayer(std::move(layer), pos);
}

void uiCanvas::RemoveLayer(int index) {
    if (index < 1 || index > layers.size()) return;
    // Ownership is taken now, but the layer stays in the list until its editors are uninstalled
    // and its objects cleared. It is deleted on return.
    const std::unique_ptr<uiLayer> layer(layers[index]);

    // An editor that has since been installed elsewhere is none of this layer's business.
    const auto worksHere = [&](const UICObjectEditor* editor) { return editor && editor->getLayer() == layer.get(); };
    if (worksHere(layer->getLayerEditor())) layer->setLayerEditor(nullptr);
    if (worksHere(layer->getObjectEditor())) layer->setObjectEditor(nullptr);
    layer->ClearObjects();

    // The position is looked up again, so the right entry goes even if the list changed while the
    // objects were cleared.
    layers.erase(IndexInList(layers, layer.get()));
    // No other layer takes over. The next AddLayer or setActiveLayer has to supply one.
    if (activeLayer == layer.get()) activeLayer = nullptr;
    Invalidate();
}

void uiCanvas::RemoveLayer(uiLayer* layer) {
    RemoveLayer(IndexInList(layers, layer));
}

// The target counts in the list after the removal: moving 1 to 3 in A, B, C gives B, C, A.
void uiCanvas::MoveLayer(int from, int to) {
    uiLayer* layer = layers[from];
    layers.erase(from);
    layers.insert(to, layer);
}

void uiCanvas::CreateDefaultLayers() {
    AddLayer(uiLayer::kDefaultFlags);
    // This is the bottom layer, not necessarily the one just added. SetTool comes after it because
    // the tool's editor goes to the active layer.
    setActiveLayer(1);
    SetTool(kNormalTool);
}

void uiCanvas::ClearObjects() {
    while (!layers.empty()) RemoveLayer(layers.size());
}

bool uiCanvas::IsLayerVisible(int index) const {
    return getLayer(index).IsVisible();
}

void uiCanvas::SetLayerVisible(int index, bool visible) {
    uiLayer& layer = getLayer(index);
    layer.setFlags(visible ? layer.getFlags() | uiLayer::kVisible : layer.getFlags() & ~uiLayer::kVisible);
    // The selection lists and DeleteSelection do not check visibility, so a hidden layer must not
    // keep selected objects. Showing the layer again does not restore the selection.
    if (!visible) layer.UnselectAll();
}

uiLayer* uiCanvas::getObjectLayer(const UICObject* object) const {
    if (!object) return nullptr;
    for (uiLayer* layer : layers)
        if (layer->Holds(object)) return layer;
    return nullptr;
}

// Objects

void uiCanvas::AddObject(UICObject* object, int layer, bool owned) {
    getLayer(layer).AddObject(object, owned);
}

void uiCanvas::RemoveObject(int index, int layer) {
    getLayer(layer).RemoveObject(index);
}

void uiCanvas::RemoveObject(UICObject* object, int layer) {
    getLayer(layer).RemoveObject(object);
}

// The search ends at the first layer that removes the object. An owned object is deleted by then,
// so its pointer must not be used again.
void uiCanvas::RemoveObject(UICObject* object) {
    for (uiLayer* layer : layers)
        if (layer->RemoveObject(object)) return;
}

void uiCanvas::DetachObject(int index, int layer) {
    getLayer(layer).DetachObject(index);
}

void uiCanvas::DetachObject(UICObject* object, int layer) {
    getLayer(layer).DetachObject(object);
}

void uiCanvas::DetachObject(UICObject* object) {
    for (uiLayer* layer : layers)
        if (layer->DetachObject(object)) return;
}

void uiCanvas::DettachObject(UICObject* object, int layer) {
    getLayer(layer).DettachObject(object);
}

void uiCanvas::ForgetObject(const UICObject* object) {
    if (selectionFocus == object) selectionFocus = nullptr;
    if (lastRightClick.object == object) lastRightClick.object = nullptr;
    if (mspLastRightClickObject == object) mspLastRightClickObject = nullptr;
    for (uiLayer* layer : layers) layer->StopEditing(object);
}

// Editors

UICObjectEditor* uiCanvas::LayerEditor() const {
    return activeLayer ? activeLayer->getLayerEditor() : nullptr;
}

UICObjectEditor* uiCanvas::ObjectEditor() const {
    return activeLayer ? activeLayer->getObjectEditor() : nullptr;
}

void uiCanvas::AssociateEditor(UICObjectEditor* editor, const ktClassInfo* objectClass) {
    editorTable[objectClass] = editor;
}

// The lookup uses the exact class info and does not try base classes. Null means that no editor
// was associated.
UICObjectEditor* uiCanvas::GetAssociatedEditor(const UICObject* object) const {
    if (!object) return nullptr;
    const auto found = editorTable.find(object->getClassInfo());
    return found == editorTable.end() ? nullptr : found->second;
}

void uiCanvas::setSelectionEditor(std::unique_ptr<UICObjectEditor> editor) {
    selectionEditor = std::move(editor);
}

// Selection

void uiCanvas::UnselectAll() {
    for (uiLayer* layer : layers) layer->UnselectAll();
    selectionFocus = nullptr;
    if (activeLayer) activeLayer->setActiveObject(nullptr);
    if (const UICObjectEditor* editor = ObjectEditor()) InvalidateRect(editor->getInvalidateRect());
    DrawTempObjects(nullptr, true);
    RefreshNow(false, nullptr);
}

// UnselectAll refreshes before the new objects are selected, so their rectangles are only noted
// here. An empty list just clears the selection.
void uiCanvas::setSelectionList(const List<UICObject*>& objects) {
    UnselectAll();
    for (UICObject* object : objects) {
        object->Select();
        InvalidateRect(object->getInvalidateRect());
    }
    if (!objects.empty()) selectionFocus = objects[1];
}

// Layers append in turn, bottom first, so both lists are emptied once, before the loop.
void uiCanvas::getSelectionList(List<UICObject*>& objects, List<uiLayer*>* objectLayers) const {
    objects.unalloc();
    if (objectLayers) objectLayers->unalloc();
    for (uiLayer* layer : layers) layer->getSelectionList(objects, objectLayers);
}

void uiCanvas::GetPartSelectionList(List<UICObject*>& objects, List<uiLayer*>* objectLayers) const {
    objects.unalloc();
    if (objectLayers) objectLayers->unalloc();
    for (uiLayer* layer : layers) layer->GetPartSelectionList(objects, objectLayers);
}

void uiCanvas::getSelectionList(List<uiObjRef>& references) const {
    references.unalloc();
    for (int i = 1; i <= layers.size(); ++i) getLayer(i).getSelectionList(references, i);
}

int uiCanvas::GetNumSelectedObjects() const {
    int count = 0;
    for (uiLayer* layer : layers) count += layer->GetNumSelectedObjects();
    return count;
}

int uiCanvas::GetNumPartSelectedObjects() const {
    int count = 0;
    for (uiLayer* layer : layers) count += layer->GetNumPartSelectedObjects();
    return count;
}

void uiCanvas::OnUnorderedSelectionChanged() {
    if (selectionEditor) selectionEditor->OnEditeeUpdated();
}

void uiCanvas::StopEditingSelection(const List<UICObject*>& selection) {
    if (UICObjectEditor* editor = ObjectEditor(); editor && editor->getEditee()) {
        // The rectangle is asked for while the editor still has its object, so that the area of
        // its outline gets repainted.
        InvalidateRect(editor->getInvalidateRect());
        editor->setEditee(nullptr);
    }
    if (selection.size() != 1) return;
    for (uiLayer* layer : layers)
        if (layer->getActiveObject() == selection[1]) layer->setActiveObject(nullptr);
}

void uiCanvas::DeleteSelection() {
    List<UICObject*> selection;
    GetPartSelectionList(selection);
    StopEditingSelection(selection);

    // Weak, because the removal of one object may take others along.
    std::vector<wxWeakRef<UICObject>> doomed;
    doomed.reserve(selection.size());
    for (UICObject* object : selection) {
        const UICObject* parent = object->getParentUi();
        // A selected object under a selected parent is left to the parent's removal. A child with
        // only some parts selected stays in the list.
        const bool goesWithParent = object->IsSelected() && parent && parent->IsSelected();
        if (!goesWithParent) doomed.emplace_back(object);
    }

    for (const wxWeakRef<UICObject>& object : doomed | std::views::reverse) {
        // A reference whose object was destroyed has become null, and getObjectLayer answers null
        // for that as well as for an object that has left the canvas.
        if (!getObjectLayer(object)) continue;
        if (object->IsSelected())
            object->OnRemove(*this);
        else
            object->RemoveSelectedParts();
    }

    if (UICObjectEditor* editor = LayerEditor()) editor->OnEditeeUnset();
    UnselectAll();
}

// Hit tests

bool uiCanvas::LayerMatches(int index, int layer, int flags) const {
    return (layer == kAllLayers || layer == index) &&
           (flags == kAnyLayerFlags || (getLayer(index).getFlags() & flags) == flags);
}

// Without `after` the first hit ends the search. Otherwise the topmost hit is kept as a fallback
// until `after` has been passed. With hits A, B, C from the top, `after` B first keeps A, then
// replaces it with C; `after` C finds nothing further and leaves A.
bool uiCanvas::FindObject(uiObjRef& found, const PointT<double>& point, int layer, int flags, bool selectedOnly,
                          const UICObject* after, int afterLayer) const {
    found = {};
    bool takeNextHit = !after;

    const auto appearsInOthers = [&](int index) { return getLayer(index).getFlags() & uiLayer::kAppearsInOthers; };
    // Looks at the objects of layer `own` as they show in layer `shownIn`; true when the search is over.
    const auto search = [&](int own, int shownIn) {
        const std::vector<int> candidates = getLayer(own).FindObjectsNear(point);
        // Higher indexes are tried first, and the candidates near the point still have to pass the
        // exact test below.
        for (const int index : candidates | std::views::reverse) {
            UICObject* object = getLayer(own).getObject(index);
            if (selectedOnly && !object->IsSelected()) continue;
            if (!(appearsInOthers(own) ? object->ContainsInLayer(point, shownIn) : object->Contains(point))) continue;
            if (takeNextHit || !found.object) {
                found = {object, index, own};
                found.hitLayer = shownIn;
            }
            if (takeNextHit) return true;
            // This comes after the return, so `after` itself is passed over. The layer is compared
            // too, because one object can be hit once for each layer it shows in; callers should
            // pass hitLayer.
            takeNextHit = object == after && shownIn == afterLayer;
        }
        return false;
    };

    // The filter applies to the layer shown in, not to the one that lends its objects. With three
    // layers and only layer 1 appearing in others, the order is 3, 1 in 3, 2, 1 in 2, 1.
    for (int i = layers.size(); i >= 1; --i) {
        if (!LayerMatches(i, layer, flags)) continue;
        if (search(i, i)) return true;
        for (int other = layers.size(); other >= 1; --other)
            if (other != i && appearsInOthers(other) && search(other, i)) return true;
    }
    return found.object != nullptr;
}

void uiCanvas::FindObjectsInRect(List<UICObject*>& out, const RectT<double>& rect, bool enclosedOnly, int layer,
                                 int flags) const {
    for (int i = layers.size(); i >= 1; --i) {
        if (!LayerMatches(i, layer, flags)) continue;
        for (UICObject* object : getLayer(i).getObjects()) {
            // Only bounding rectangles count, so an object can match although its shape misses
            // `rect`. Objects are looked for in their own layer only, and `out` keeps what it
            // already had.
            const RectT<double> bounds = object->getBoundingRect();
            if (enclosedOnly ? ktRectIsEnclosed(bounds, rect) : ktRectsCollide(bounds, rect)) out.append(object);
        }
    }
}
