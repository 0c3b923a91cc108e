/*
 * Keeps an ordered list of objects, finds them by place or selection, and ties them to the canvas
 * and to two editors. objects_ and index_ run in parallel with positions from 1, so each insertion
 * or removal must change both, along with the object's own layers_. The index remembers bounds and
 * selection until told to doubt them; searches by area first check whether the scale has changed.
 * Removal ends the references held by editors and canvas before the object leaves the list, and
 * deletes it last if the layer owns it.
 */
#include "ui/canvas/uilayer.h"

#include <wx/brush.h>
#include <wx/pen.h>

#include <algorithm>

#include "common/geometry/rectangles.h"
#include "common/numbers/ktnumeric.h"
#include "ui/canvas/objecteditor.h"
#include "ui/canvas/uicanvas.h"

uiLayer::~uiLayer() {
    // Goes without EndReferencesTo, so the destructor calls neither the canvas nor the editors.
    DiscardObjects();
}

// Objects

void uiLayer::AddObject(UICObject* object, bool owned) {
    // Read before the insertion, after which the last object would be the new one. The reference
    // is weak because OnAdd runs in between and may delete the neighbour.
    const wxWeakRef<UICObject> last = objects_.empty() ? nullptr : objects_.last_cpt();
    uiLayer::InsertObject(object, objects_.size() + 1, owned);
    if (last && canvas_ && (flags_ & kPlacesBeyond)) object->MoveBeyond(*last, IsYOrdered(), *canvas_);
}

void uiLayer::InsertObject(UICObject* object, int position, bool owned) {
    uiLayer::ReinsertObject(object, position, owned);
    if (!canvas_) return;
    // OnAdd may delete the object, so it is reached afterwards only through a weak reference.
    const wxWeakRef<UICObject> added = object;
    object->OnAdd(*canvas_);
    if (added) added->ReportChange();
}

void uiLayer::ReinsertObject(UICObject* object, int position, bool owned) {
    objects_.insert(position, object);
    index_.Insert(position, *object);
    object->layers_.push_back(this);
    object->owned_ = owned;
}

bool uiLayer::RemoveObject(UICObject* object) {
    // Positions count from 1, so 0 means that the layer does not hold the object, and the result
    // converts to false.
    const int index = index_.PositionOf(object);
    if (index) RemoveObject(index);
    return index;
}

void uiLayer::RemoveObject(int index) {
    UICObject* object = objects_[index];
    // Must come before the delete: once this layer is out of layers_, the destructor does not call
    // it back.
    TakeOut(index);
    if (object->owned_) delete object;
}

bool uiLayer::DetachObject(UICObject* object) {
    const int index = index_.PositionOf(object);
    if (index) DetachObject(index);
    return index;
}

void uiLayer::DetachObject(int index) {
    // With the flag cleared, RemoveObject leaves the object alive, and deleting it is no longer
    // the layer's affair.
    objects_[index]->owned_ = false;
    RemoveObject(index);
}

bool uiLayer::Holds(const UICObject* object) const {
    return object && std::ranges::find(object->layers_, this) != object->layers_.end();
}

void uiLayer::ClearObjects() {
    for (int index = 1; index <= objects_.size(); ++index) EndReferencesTo(index);
    DiscardObjects();
}

void uiLayer::OnObjectDying(UICObject& object) {
    TakeOut(index_.PositionOf(&object));
}

void uiLayer::TakeOut(int index) {
    UICObject* object = objects_[index];
    // Comes first because it still needs the object's entry in both objects_ and index_.
    EndReferencesTo(index);
    objects_.erase(index);
    index_.Erase(index);
    object->layers_.erase(std::ranges::find(object->layers_, this));
    // Of five objects, a cursor at 5 drops to 4 when one goes; in a layer that becomes empty it is
    // 0. Smaller positions keep their number.
    cursor_ = std::min(cursor_, objects_.size());
    anchor_ = std::min(anchor_, objects_.size());
}

void uiLayer::EndReferencesTo(int index) {
    const UICObject* object = objects_[index];
    StopEditing(object);
    if (!canvas_) return;
    canvas_->ForgetObject(object);
    // Uses the remembered bounds, since this also runs from ~UICObject, where getInvalidateRect()
    // would end in the pure virtual getBoundingRect(). Without remembered bounds nothing is
    // repainted.
    if (const auto bounds = index_.LastBounds(index)) canvas_->InvalidateRect(*bounds);
}

void uiLayer::DiscardObjects() {
    // An object may delete others along with itself.
    std::vector<wxWeakRef<UICObject>> owned;
    owned.reserve(objects_.size());
    for (UICObject* object : objects_) {
        // Unlinks the objects before any is deleted, so that their destructors do not call back
        // into a layer that is being emptied.
        std::erase(object->layers_, this);
        if (object->owned_) owned.emplace_back(object);
    }
    objects_.unalloc();
    index_.Clear();
    cursor_ = anchor_ = 0;
    // If an earlier delete took this object along, the reference is null and the delete does
    // nothing.
    for (const wxWeakRef<UICObject>& object : owned) delete object.get();
}

// Finding objects

uiObjectIndex& uiLayer::IndexAtPresentScale() {
    if (!canvas_) return index_;
    // Scrolling changes the scale by rounding errors only.
    constexpr double kSameScale = 1e-6;
    // The size of one pixel in user units stands for the scale. Going from 0.5 to 0.25 exceeds the
    // tolerance and puts all bounds in doubt; a drift of 1e-10 does not.
    const SizeT<double> pixel(getRectTransform().ToUsrDistanceX(1), getRectTransform().ToUsrDistanceY(1));
    if (!DoublesAreEqual(pixel.width, indexedPixel_.width, kSameScale * pixel.width) ||
        !DoublesAreEqual(pixel.height, indexedPixel_.height, kSameScale * pixel.height)) {
        indexedPixel_ = pixel;
        index_.DoubtAll();
    }
    return index_;
}

std::vector<int> uiLayer::FindObjectsMeeting(const RectT<double>& area) {
    return IndexAtPresentScale().Meeting(ktGetNormalRect(area));
}

std::vector<int> uiLayer::FindPartSelectedMeeting(const RectT<double>& area) {
    std::vector<int> indices = IndexAtPresentScale().PartSelectedMeeting(ktGetNormalRect(area));
    // The index only narrows the choice; each object is asked again for its present state.
    std::erase_if(indices, [this](int index) { return !objects_[index]->IsPartSelected(); });
    return indices;
}

std::vector<int> uiLayer::FindObjectsNear(const PointT<double>& point) {
    RectT<double> area = ktGetPointRect(point);
    // The reach is fixed in pixels and converted to user units, so it looks the same at every
    // zoom. Without a canvas the area stays a bare point.
    if (canvas_)
        ktGrowRect(area, getRectTransform().ToUsrDistanceX(kHitReach), getRectTransform().ToUsrDistanceY(kHitReach));
    return FindObjectsMeeting(area);
}

void uiLayer::DoubtObjectsIn(const RectT<double>& area) {
    index_.Doubt(ktGetNormalRect(area));
}

// Canvas and flags

void uiLayer::InvalidateRect(const RectT<double>& rect) {
    if (canvas_) canvas_->InvalidateRect(rect);
}

void uiLayer::RefreshNow(bool all) {
    if (canvas_) canvas_->RefreshNow(all, nullptr);
}

RectTransform& uiLayer::getRectTransform() const {
    return canvas_->getRectTransform();
}

const wxPen& uiLayer::getLayerPen(const wxPen& pen) const {
    return flags_ & kColour ? pen : *wxGREY_PEN;
}

const wxBrush& uiLayer::getLayerBrush(const wxBrush& brush) const {
    return flags_ & kColour ? brush : *wxGREY_BRUSH;
}

void uiLayer::SetOrder(Flags order, bool placeBeyond) {
    // Clears the earlier order first, so that changing from X to Y does not leave both flags set.
    flags_ = (flags_ & ~(kXOrdered | kYOrdered | kPlacesBeyond)) | order;
    if (placeBeyond) flags_ |= kPlacesBeyond;
}

// Editors

void uiLayer::setActiveObject(UICObject* object) {
    if (activeObject_) {
        // Repaints the old object's place while activeObject_ still points to it.
        InvalidateRect(activeObject_->getInvalidateRect());
        if (objectEditor_ && object) InvalidateRect(objectEditor_->getInvalidateRect());
    }
    // Has to precede setObjectEditor, which takes its editee from activeObject_.
    activeObject_ = object;
    if (!object || !canvas_) return;
    if (UICObjectEditor* editor = canvas_->GetAssociatedEditor(object)) setObjectEditor(editor);
}

UICObjectEditor* uiLayer::getLayerEditor() const {
    return layerEditor_;
}

void uiLayer::setLayerEditor(UICObjectEditor* editor) {
    // An editor that has since served on another layer, which is gone, cannot reach the canvas any more.
    if (UICObjectEditor* previous = layerEditor_; previous && previous->getLayer()) {
        InvalidateRect(previous->getInvalidateRect());
        // Setting the same editor again skips this call but still runs OnEditeeUnset and
        // OnEditeeSet.
        if (previous != editor && previous->getLayer() == this) previous->OnCaptureLost();
        previous->OnEditeeUnset();
    }
    layerEditor_ = editor;
    if (!editor) return;
    // The layer is set before the calls below, which may need it to reach the canvas.
    editor->setLayer(this);
    editor->setEditee(nullptr);
    editor->OnEditeeSet();
    InvalidateRect(editor->getInvalidateRect());
}

UICObjectEditor* uiLayer::getObjectEditor() const {
    return objectEditor_;
}

void uiLayer::setObjectEditor(UICObjectEditor* editor) {
    if (objectEditor_) objectEditor_->OnEditeeUnset();
    objectEditor_ = editor;
    if (!editor) return;
    editor->setLayer(this);
    // Without an active object the editor learns its layer but gets no editee and no OnEditeeSet.
    if (!activeObject_) return;
    editor->setEditee(activeObject_);
    editor->OnEditeeSet();
}

void uiLayer::StopEditing(const UICObject* object) {
    // The object may be deleted right after this, so no editor of the layer may keep it as editee.
    if (activeObject_ == object) activeObject_.Release();
    for (UICObjectEditor* editor : {getLayerEditor(), getObjectEditor()})
        if (editor && editor->getEditee() == object) editor->setEditee(nullptr);
}

// Selection

void uiLayer::SelectAll() {
    for (UICObject* object : objects_) {
        if (!object->CanSelect()) continue;
        // Select() repaints nothing, so the place is invalidated here.
        InvalidateRect(object->getInvalidateRect());
        object->Select();
        object->SelectParts();
    }
    if (layerEditor_) layerEditor_->OnEditeeSet();
}

void uiLayer::UnselectAll() {
    // Asks every object, so that no selection can stay behind.
    for (UICObject* object : objects_) {
        if (!object->IsPartSelected()) continue;
        InvalidateRect(object->getInvalidateRect());
        object->Unselect();
        object->UnselectParts();
    }
    if (layerEditor_) layerEditor_->OnEditeeUnset();
}

std::vector<int> uiLayer::SelectedIndices() {
    std::vector<int> indices;
    // The index lists objects with anything selected. One with only some parts selected fails
    // IsSelected() and is left out here, but PartSelectedIndices keeps it.
    for (const int index : index_.PartSelected())
        if (objects_[index]->IsSelected()) indices.push_back(index);
    return indices;
}

std::vector<int> uiLayer::PartSelectedIndices() {
    std::vector<int> indices;
    for (const int index : index_.PartSelected())
        if (objects_[index]->IsPartSelected()) indices.push_back(index);
    return indices;
}

int uiLayer::GetNumSelectedObjects() {
    return static_cast<int>(SelectedIndices().size());
}

int uiLayer::GetNumPartSelectedObjects() {
    return static_cast<int>(PartSelectedIndices().size());
}

void uiLayer::AppendTo(List<UICObject*>& objects, List<uiLayer*>* layers, const std::vector<int>& indices) {
    for (const int index : indices) {
        // Appends without clearing, so a caller can gather several layers in one list. When layers
        // is given, it grows in step: entry n names the layer of object n.
        objects.append(objects_[index]);
        if (layers) layers->append(this);
    }
}

void uiLayer::getSelectionList(List<UICObject*>& objects, List<uiLayer*>* layers) {
    AppendTo(objects, layers, SelectedIndices());
}

void uiLayer::GetPartSelectionList(List<UICObject*>& objects, List<uiLayer*>* layers) {
    AppendTo(objects, layers, PartSelectedIndices());
}

void uiLayer::getSelectionList(List<uiObjRef>& references, int layerIndex) {
    // With layerIndex 2, the object at position 3 gives index 3, layer 2 and hitLayer 2.
    for (const int index : SelectedIndices()) references.append({objects_[index], index, layerIndex});
}
