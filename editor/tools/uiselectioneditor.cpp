/*
 * Selects objects by clicks and rubber bands and routes mouse and key events to the active
 * object's editor or to this tool's own handling. A press tries the handles first, then the object
 * under the pointer; where there is none, a rubber band begins. What is known of the selection is
 * computed on demand into selection_ and dropped by RebuildFromSelection, so code that changes the
 * selection has to call that before it asks again. Until the release, pendingClick_, rubberBand_
 * or a running drag decides what a motion means.
 */
#include "editor/tools/uiselectioneditor.h"

#include <algorithm>

#include "common/geometry/rectangles.h"
#include "editor/document/ktdevice.h"
#include "editor/views/uiappplacedobject.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uilayer.h"

KT_IMPLEMENT_CLASS(uiSelectionEditor, uiShapeEditorBase)

namespace {

using Point = PointT<double>;
using Rect = RectT<double>;

/// What is grey or hidden cannot be selected.
constexpr int kSelectableLayers = uiLayer::kColour | uiLayer::kVisible;
// The second field, as wx counts them from 0.
constexpr int kObjectNumberField = 1;

/// A selected view may look different.
void Repaint(uiCanvas& canvas, UICObject& view) {
    view.ReportChange();
    canvas.InvalidateRect(view.getInvalidateRect());
}

/// In the window of a section, an object that cannot be seen there has an empty rectangle at the origin.
bool IsMissedByCut(const UICObject& view) {
    const auto* placed = dynamic_cast<const uiAppPlacedObject*>(&view);
    return placed && placed->GetSection() && view.getBoundingRect() == RectT<double>();
}

}  // namespace

/// Of the views that are wholly or partly selected.
struct uiSelectionEditor::Selection {
    bool IsGroup() const { return count > 1; }

    std::size_t count = 0;
    // Null for none or several, and also once the view is deleted, even if the rest of the
    // selection has not been computed again.
    wxWeakRef<UICObject> sole;
    // True when at least one of the views has only some of its parts selected.
    bool partial = false;
    bool canMove = false;
    bool canResize = false;
};

uiSelectionEditor::uiSelectionEditor() = default;
uiSelectionEditor::~uiSelectionEditor() = default;

// What is selected

std::vector<UICObject*> uiSelectionEditor::GetEditees() const {
    List<UICObject*> views;
    if (layer) getCanvas().GetPartSelectionList(views);
    return {views.begin(), views.end()};
}

const uiSelectionEditor::Selection& uiSelectionEditor::GetSelection() const {
    // The answer is kept until RebuildFromSelection, since drawing and each mouse event ask for it
    // again.
    if (selection_) return *selection_;
    const std::vector<UICObject*> views = GetEditees();
    const auto canBeResized = [&](const UICObject* view) {
        // A turned view can be resized only alone: two views of which one stands at 30 degrees
        // cannot be resized together.
        return view->CanResize() && (views.size() == 1 || view->getAngle() == 0);
    };
    // all_of is true for an empty list, so moving and resizing need their own test for an empty
    // selection.
    selection_ = std::make_unique<Selection>(Selection{
        .count = views.size(),
        .sole = views.size() == 1 ? views.front() : nullptr,
        .partial = !std::ranges::all_of(views, &UICObject::IsSelected),
        .canMove = !views.empty() && std::ranges::all_of(views, &UICObject::CanMove),
        .canResize = !views.empty() && std::ranges::all_of(views, canBeResized),
    });
    return *selection_;
}

void uiSelectionEditor::RebuildFromSelection() {
    // Draw fills the cache, so an empty one means that nothing was drawn from it since the last
    // call. Several changes in a row therefore ask for one redraw.
    const bool wasKnown = std::exchange(selection_, nullptr) != nullptr;
    if (!layer) return;
    if (wasKnown) getCanvas().DrawTempObjects(nullptr, true);
    // One call is enough for all changes made before it runs, because it looks at the selection
    // only then.
    if (std::exchange(objectNumberDue_, true)) return;
    // The tool may be deleted before the call runs, hence the weak reference.
    getCanvas().CallAfter([self = wxWeakRef<uiSelectionEditor>(this)] {
        if (self) self->ShowObjectNumber();
    });
}

void uiSelectionEditor::ShowObjectNumber() {
    // Reset before anything else, so that the next change can order a new call.
    objectNumberDue_ = false;
    const auto* view = dynamic_cast<uiAppObject*>(GetSoleEditee());
    const ktDevice* document = view ? view->GetAppObject().GetDevice() : nullptr;
    const int number = document ? document->GetObjectIndex(&view->GetAppObject()) : 0;
    // Without a sole object in a document the number is 0, and the text of the former selection is
    // wiped.
    ShowStatus(number > 0 ? ktFormat("Object %d", number) : KTString(""), kObjectNumberField);
}

void uiSelectionEditor::OnEditeeUnset() {
    // A press that still waits must not turn into a click or a drag once the tool has lost its
    // views.
    pendingClick_.reset();
    uiShapeEditorBase::OnEditeeUnset();
    RebuildFromSelection();
}

UICObject* uiSelectionEditor::GetSoleEditee() const {
    return GetSelection().sole;
}

bool uiSelectionEditor::CanMoveEditee() const {
    // A single view may be moved by a selected part, but a group only when its views are wholly
    // selected.
    return GetSelection().canMove && !(GetSelection().IsGroup() && GetSelection().partial);
}

bool uiSelectionEditor::CanResizeEditee() const {
    return GetSelection().canResize && !GetSelection().partial;
}

Rect uiSelectionEditor::UniteRects(const std::function<Rect(const UICObject&)>& rectOf) const {
    std::optional<Rect> all;
    for (const UICObject* view : GetEditees()) {
        const Rect own = ktGetNormalRect(rectOf(*view));
        // The first rectangle starts the union. Starting from an empty one would stretch the
        // result to the origin: a view from 5 to 9 would yield 0 to 9.
        ktAccumulateRectBasic(all ? *all : all.emplace(own), own);
    }
    return all.value_or(Rect());
}

Rect uiSelectionEditor::GetEditeeBoundingRect() const {
    return UniteRects(&UICObject::getBoundingRect);
}

Rect uiSelectionEditor::GetEditeeResizeRect() const {
    return UniteRects(ResizeRectOf);
}

Rect uiSelectionEditor::GetEditeeInvalidateRect() const {
    return UniteRects(&UICObject::getInvalidateRect);
}

Point uiSelectionEditor::GetEditeePosition() const {
    if (const UICObject* sole = GetSoleEditee()) return sole->getPosition();
    const Rect bounds = GetEditeeBoundingRect();
    // Several views have no common position, so the top left corner of their union stands for it.
    return {bounds.left, bounds.top};
}

/// Null without an active view, or when its class has no editor.
UICObjectEditor* uiSelectionEditor::GetActiveEditor() const {
    UICObject* active = layer->getActiveObject();
    UICObjectEditor* editor = layer->getObjectEditor();
    // A command such as Select All may have added to the selection since.
    if (!active || !editor || GetSoleEditee() != active || getCanvas().GetAssociatedEditor(active) != editor)
        return nullptr;
    // The editor is attached to the active view at each request, so callers can use it at once.
    editor->setEditee(active);
    return editor;
}

void uiSelectionEditor::Draw(uiDrawOptions& options) {
    // Asked for even under a rubber band. This fills the cache, and with it RebuildFromSelection
    // knows that a redraw is due.
    const bool isSelected = GetSelection().count > 0;
    if (rubberBand_) {
        const auto [from, to] = *rubberBand_;
        options.Painter().DrawRectangle(Point(from.x, from.y), Point(to.x, to.y));
    } else if (isSelected && !GetActiveEditor()) {
        uiShapeEditorBase::Draw(options);
    }
}

// The press

uiSelectionEditor::Hit uiSelectionEditor::FindAt(const Point& point, bool beneathLastHit) const {
    uiObjRef found;
    // With Alt the search gets the last hit to start beneath. As Click records each hit, repeated
    // presses go down through a pile of objects.
    getCanvas().FindObject(found, point, uiCanvas::kAllLayers, kSelectableLayers, false,
                           beneathLastHit ? lastHit_.object.get() : nullptr, lastHit_.layer);
    return {found.object, found.hitLayer};
}

bool uiSelectionEditor::IsEditeeHit(const Point& point) {
    const Hit hit = FindAt(point, false);
    return hit.object && hit.object->IsSelectedAtPosition(point);
}

bool uiSelectionEditor::OnLeftDown(wxMouseEvent& event, Point& point) {
    pendingClick_.reset();
    // Asks about the drags of all tools, since an object editor may be dragging while this tool is
    // idle.
    if (IsAnyDragging() || !getCanvas().IsPointOnCanvas(event.GetPosition())) return false;
    // Handles come before objects, or a press on a handle that lies over another object would
    // select that object.
    if (PressHandle(event, point)) return true;

    const uiModifiers keys(event);
    const Hit hit = FindAt(point, keys.alt);
    if (uiObjRef selected; hit.object && keys.ctrl &&
                           getCanvas().FindObject(selected, point, uiCanvas::kAllLayers, kSelectableLayers, true)) {
        // With Ctrl over something selected, the press alone does not tell what is meant. A motion
        // will drag the selection, and a release on the spot will click the object that was hit.
        pendingClick_ = {event, point, hit};
        return true;
    }
    return Click(event, point, hit);
}

bool uiSelectionEditor::PressHandle(wxMouseEvent& event, Point& point) {
    // When there is an active editor, only its handles count; this tool's own are not tried after
    // it.
    if (UICObjectEditor* editor = GetActiveEditor())
        return editor->IsEditeeHandleEnabled(event.GetPosition()) && editor->OnLeftDown(event, point);
    return IsEditeeHandleEnabled(event.GetPosition()) && uiShapeEditorBase::OnLeftDown(event, point);
}

void uiSelectionEditor::PressEditee(wxMouseEvent& event, Point& point) {
    UICObjectEditor* editor = GetActiveEditor();
    if (!editor) editor = this;
    // The topmost object at the point must be selected there, or the drag would move something the
    // user did not press.
    if (editor->IsEditeeHit(point)) editor->OnStartDrag(event, point);
}

bool uiSelectionEditor::Click(wxMouseEvent& event, Point& point, const Hit& hit) {
    const bool extends = uiModifiers(event).shift;
    // Recorded also when nothing was hit, so that the next press with Alt starts from the top
    // again.
    lastHit_ = hit;
    if (!hit.object) {
        StartRubberBand(event.GetPosition(), extends);
        return false;
    }

    UICObject& object = *hit.object;
    // Read before the selection changes, because the branches below depend on the state at the
    // press.
    const bool wasSelected = object.IsSelectedAtPosition(point);
    if (object.CanSelect() && extends && wasSelected) {
        RemoveFromSelection(object, point);
        return true;
    }
    // A plain click on something selected leaves the selection as it is, so that a whole group can
    // be dragged by one of its members.
    if (object.CanSelect() && !wasSelected) extends ? AddToSelection(object, point) : SelectAlone(object, point);

    // A view that was found beneath others is dragged too.
    if (!GetActiveEditor() && GetSoleEditee() == &object)
        OnStartDrag(event, point);
    else
        PressEditee(event, point);
    return true;
}

void uiSelectionEditor::SelectAlone(UICObject& object, const Point& point) {
    getCanvas().UnselectAll();
    object.SelectAtPosition(point);
    Repaint(getCanvas(), object);
    getCanvas().setSelectionFocus(&object);
    OnSelectionMade();
    // Has to follow OnSelectionMade, which leaves no active object when the selection is partial.
    layer->setActiveObject(&object);  // also when only a part of it is selected
}

void uiSelectionEditor::AddToSelection(UICObject& object, const Point& point) {
    const UICObject* sole = GetSoleEditee();
    // A sole view that refuses company is replaced by the new one. In the other case, a new view
    // that refuses it, the selection stays and the click adds nothing.
    if (GetSelection().count == 0 || (sole && sole != &object && !sole->CanMultiSelect()))
        return SelectAlone(object, point);
    if (!object.CanMultiSelect()) return;
    object.SelectAtPosition(point);
    Repaint(getCanvas(), object);
    OnSelectionMade();
}

void uiSelectionEditor::RemoveFromSelection(UICObject& object, const Point& point) {
    // Before the change, while the rectangle still covers what is drawn for the selected state.
    Repaint(getCanvas(), object);
    object.UnselectAtPosition(point);
    object.ReportChange();
    // The focus also goes when some parts remain selected, as the view then no longer counts as
    // wholly selected.
    if (!object.IsSelected() && getCanvas().getSelectionFocus() == &object) getCanvas().setSelectionFocus(nullptr);
    OnSelectionMade();
}

void uiSelectionEditor::OnSelectionMade() {
    // The cache must go first, or the next line would choose the active object from the old
    // selection.
    RebuildFromSelection();
    layer->setActiveObject(GetSelection().partial ? nullptr : GetSoleEditee());
    getCanvas().DrawTempObjects(nullptr, true);
}

// The motion and the release

bool uiSelectionEditor::OnMoving(wxMouseEvent& event, Point& point) {
    if (pendingClick_) {
        // A motion event can arrive without a change of place; it must not turn the click into a
        // drag.
        if (event.GetPosition() == pendingClick_->event.GetPosition()) return true;
        PendingClick press = *std::exchange(pendingClick_, std::nullopt);
        // If the button is up by now, the press is dropped. Otherwise the drag begins at the old
        // point, and this same event goes on to it below.
        if (event.LeftIsDown()) PressEditee(press.event, press.point);
    }
    if (rubberBand_) {
        rubberBand_->back() = event.GetPosition();
        getCanvas().DrawTempObjects(nullptr, true);
        return false;
    }
    UICObjectEditor* editor = GetReceiver();
    return editor ? editor->OnMoving(event, point) : uiShapeEditorBase::OnMoving(event, point);
}

bool uiSelectionEditor::OnLeftUp(wxMouseEvent& event, Point& point) {
    // The drag that this press may begin ends with this same release.
    if (std::optional<PendingClick> press = std::exchange(pendingClick_, std::nullopt))
        Click(press->event, press->point, press->hit);

    // The delayed click above cannot begin a band, since only presses that hit an object are
    // delayed.
    if (rubberBand_) {
        rubberBand_->back() = event.GetPosition();
        FinishRubberBand();
        return true;
    }
    UICObjectEditor* editor = GetReceiver();
    return editor ? editor->OnLeftUp(event, point) : uiShapeEditorBase::OnLeftUp(event, point);
}

/// The object editor that an event is for; null when it is for this tool. One that drags gets its events also when its
/// view has gone, so that it can end the drag.
UICObjectEditor* uiSelectionEditor::GetReceiver() const {
    // While this tool itself drags, no object editor gets the events, even if one is active.
    if (IsDragging()) return nullptr;
    auto* editor = dynamic_cast<uiEditorTool*>(layer->getObjectEditor());
    return editor && editor->IsDragging() ? editor : GetActiveEditor();
}

bool uiSelectionEditor::OnKeyEvent(wxKeyEvent& event) {
    // Keys are left unhandled during a band, so they cannot start another action on the selection.
    if (rubberBand_) return false;
    UICObjectEditor* editor = GetReceiver();
    return editor ? editor->OnKeyEvent(event) : uiShapeEditorBase::OnKeyEvent(event);
}

bool uiSelectionEditor::OnKeyUpEvent(wxKeyEvent& event) {
    if (rubberBand_) return false;
    UICObjectEditor* editor = GetReceiver();
    return editor ? editor->OnKeyUpEvent(event) : uiShapeEditorBase::OnKeyUpEvent(event);
}

// The rubber band

void uiSelectionEditor::StartRubberBand(const wxPoint& pixel, bool keepSelection) {
    if (!keepSelection) getCanvas().UnselectAll();
    BeginGesture();
    // Set after BeginGesture, which may cancel a gesture of this tool and would then reset the
    // band through OnDragCancelled.
    rubberBand_ = {pixel, pixel};
    getCanvas().DrawTempObjects(nullptr, true);
}

void uiSelectionEditor::FinishRubberBand() {
    uiCanvas& canvas = getCanvas();
    const auto [from, to] = *std::exchange(rubberBand_, std::nullopt);
    EndGesture();
    // The rectangle grows from the first corner to the second, so a band drawn up or to the left
    // works as well. The corners are kept in pixels and converted only here.
    Rect band = ktGetPointRect(canvas.ToUsr(from));
    ktAccumulatePoint(band, canvas.ToUsr(to));

    List<UICObject*> touched;
    // A press without motion touches nothing. Unless Shift was held, the selection was already
    // cleared when the band began.
    if (from != to) canvas.FindObjectsInRect(touched, band, false, uiCanvas::kAllLayers, kSelectableLayers);
    canvas.setSelectionFocus(nullptr);
    for (UICObject* view : touched) {
        if (!view->CanSelect() || !view->CanMultiSelect()) continue;
        // Without this, a band drawn over the origin would select objects that the section does
        // not show.
        if (IsMissedByCut(*view)) continue;
        // A view that lies wholly within the band is selected with all its parts; one that is only
        // touched gets just the parts in the band, which may be none.
        if (ktRectIsEnclosed(view->getBoundingRect(), band)) {
            view->Select();
            view->SelectParts();
        } else {
            view->SelectPartsInRect(band);
        }
        if (view->IsPartSelected()) Repaint(canvas, *view);
    }
    // Comes once after the loop, so that the active object is chosen from the finished selection.
    OnSelectionMade();
    canvas.RefreshNow();
}

void uiSelectionEditor::OnDragCancelled() {
    rubberBand_.reset();
    // The cancelled gesture may have been a drag of the base class and not a band, so the base has
    // to take back its changes too.
    uiShapeEditorBase::OnDragCancelled();
}
