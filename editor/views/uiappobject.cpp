/*
 * Ties a view to its document object, its canvas and its child views. One listener brings the
 * object's changes to OnEvent, a second one watches for its deletion; both can end in RemoveSelf,
 * which may delete the view. Child views are owned by their parent and pass their repaints up to
 * it. Edits of properties are made on a copy and reach the document as a statement.
 */
#include "editor/views/uiappobject.h"

#include <wx/msgdlg.h>

#include <algorithm>

#include "editor/document/ktdevice.h"
#include "editor/history/runstatement.h"
#include "editor/objects/ktcopymap.h"
#include "editor/sheets/ktobjectsheets.h"
#include "editor/sheets/runsheet.h"
#include "editor/views/uiobjectfactory.h"
#include "ui/canvas/uicanvas.h"
#include "ui/toolkit/wxtext.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiAppObject, UICObject)

double uiGetHitTolerance(const RectTransform& transform) {
    constexpr double kPixels = 4;
    // The stricter axis decides: if 4 pixels are 0.4 units across and 0.2 units down, the
    // tolerance is 0.2.
    return std::min(transform.ToUsrDistanceX(kPixels), transform.ToUsrDistanceY(kPixels));
}

wxPoint uiGetDialogPosition() {
    return uiCanvas::IsInRightClickMenu() ? uiCanvas::GetLastRightClickPosition() : wxDefaultPosition;
}

uiAppObject::uiAppObject() {
    listener_.setEventHandler(*this);
}

uiAppObject::~uiAppObject() = default;

// Following the object

void uiAppObject::setPrjObject(KTObject* object) {
    UICObject::setPrjObject(object);
    // The former object is let go first, so its deletion can no longer take along a view that now
    // shows another one. A null object merely ends the watch.
    objectWatch_.RemoveAllSources();
    if (object) objectWatch_.ListenTo(GetAppObject().GetEventNode(), KTEVT_DELETING);
}

ktAppObject& uiAppObject::GetAppObject() const {
    // The cast is unchecked, so this may only be called while the view has an object.
    return *static_cast<ktAppObject*>(prjObject);
}

void uiAppObject::ObjectWatch::OnEvent(ktEvent&, int) {
    // Cleared first, so that the removal and the destructors do not reach into an object that is
    // being deleted.
    view.prjObject = nullptr;
    view.RemoveSelf();
}

void uiAppObject::SetCanvas(uiCanvas* canvas) {
    canvas_ = canvas;
    for (const auto& child : childViews_) child->SetCanvas(canvas);
}

void uiAppObject::OnAdd(uiCanvas& canvas) {
    SetCanvas(&canvas);
    // A view that changes its layer is added a second time.
    if (childViews_.empty()) CreateChildViews();
    // A view on a layer hears of all four events. A child view asks only for its removal, in
    // SetParentUi.
    for (const int id : {KTEVT_WILL_CHANGE, KTEVT_CHANGED, KTEVT_CHILD_INSERTED, KTEVT_WILL_REMOVE})
        listener_.ListenTo(GetAppObject().GetEventNode(), id);
    Invalidate();
}

void uiAppObject::OnEvent(ktEvent& event, int) {
    if (!canvas_) return;
    switch (event.id) {
        // Repaints the area that the object is about to leave; KTEVT_CHANGED then does the same
        // for the new one.
        case KTEVT_WILL_CHANGE: return Invalidate();
        case KTEVT_CHANGED:
            Invalidate();
            if (IsSelected()) canvas_->OnUnorderedSelectionChanged();
            return;
        case KTEVT_CHILD_INSERTED:
            if (event.data1) CreateChildView(*static_cast<ktAppObject*>(event.data1));
            return Invalidate();
        // Nothing may follow RemoveSelf, as the view may be gone, so the repaint is requested
        // before it.
        case KTEVT_WILL_REMOVE: Invalidate(); return RemoveSelf();
        default: return;
    }
}

void uiAppObject::Invalidate() {
    // A child view measures in its parent's coordinates.
    if (parentView_)
        parentView_->Invalidate();
    else if (canvas_)
        canvas_->InvalidateRect(getInvalidateRect());
}

void uiAppObject::RemoveSelf() {
    // Kept in locals because the removal may delete this view; after it no member may be read.
    uiCanvas* const canvas = canvas_;
    const bool wasSelected = IsSelected();
    if (parentView_)
        parentView_->RemoveChildView(*this);
    else if (canvas)
        canvas->RemoveObject(this);
    if (canvas && wasSelected) canvas->OnUnorderedSelectionChanged();
}

// Child views

void uiAppObject::SetParentUi(uiAppObject& parent) {
    parentView_ = &parent;
    SetCanvas(parent.canvas_);
    listener_.ListenTo(GetAppObject().GetEventNode(), KTEVT_WILL_REMOVE);
}

void uiAppObject::CreateChildView(ktAppObject& child) {
    // The factory may have no view for a child, which then simply stays without one.
    if (auto view = uiObjectFactory::Get().CreateView(child, commands_)) AdoptChildView(std::move(view));
}

uiAppObject& uiAppObject::AdoptChildView(std::unique_ptr<uiAppObject> view) {
    view->SetParentUi(*this);
    // The reference is to the view itself, not to its place in the vector, so it stays valid when
    // more children are added.
    return *childViews_.emplace_back(std::move(view));
}

void uiAppObject::CreateChildViews() {
    const ktAppObject& object = GetAppObject();
    // Children count from 1.
    for (int i = 1; i <= object.GetNumChildren(); ++i) CreateChildView(*object.GetChild(i));
}

void uiAppObject::RemoveChildView(uiAppObject& child) {
    // Erasing the pointer deletes the child. A view that is not in the list is left alone.
    std::erase_if(childViews_, [&](const auto& each) { return each.get() == &child; });
}

bool uiAppObject::AddSelectionDescription(List<KTString>& phrases) const {
    if (!IsSelected()) return false;
    phrases.append(KTString("the ") + GetAppObject().GetTypeName());
    return true;
}

// Dragging

void uiAppObject::SaveDragStart() {
    dragStart_ = GetAppObject().SavePlacementSnapshot();
}

void uiAppObject::RestoreDragStart() {
    // Without a saved start nothing happens. A restored one is kept, so it can be restored again
    // until ForgetDragStart.
    if (!dragStart_) return;
    const ktChange change(GetAppObject());
    GetAppObject().RestorePlacementSnapshot(*dragStart_);
}

void uiAppObject::ForgetDragStart() {
    dragStart_.reset();
}

KTString uiAppObject::GetEditHandleHelp(int) const {
    const ktDevice* document = GetAppObject().GetDevice();
    return document && document->GetSnapSettings().enabled ? kSnappingHelp : "";
}

wxBitmap uiAppObject::GetEditHandleBitmap(int) const {
    return {};
}

// Properties

std::unique_ptr<ktPropertyEditor> uiAppObject::CreatePropertyEditor(wxWindow*, const wxPoint&, ktAppObject&) {
    return nullptr;
}

std::unique_ptr<ktPropertyAdder> uiAppObject::CreatePropertyAdder(ktAppObject&) {
    return nullptr;
}

void uiAppObject::OnEditProperties() {
    // The view may be deleted while the sheet is open, so it is looked at again through this
    // reference before each use.
    const wxWeakRef<UICObject> alive(this);
    KTString script = "";
    {
        // The block ends the sheet, the copy and the map before the statement runs. The sheet is
        // declared after the copy and so is destroyed before the copy that it edits.
        ktCopyMap map;
        const std::unique_ptr<ktAppObject> copy = GetAppObject().Copy(map);
        const std::unique_ptr<ktPropertyEditor> sheet = CreatePropertyEditor(canvas_, uiGetDialogPosition(), *copy);
        if (!sheet) return;
        // The script is the difference between the object and its edited copy. It is empty if the
        // view has gone by the time it is asked for.
        script = ktRunSheet(*sheet, GetAppObject(),
                            [&]() -> KTString { return alive ? GetAppObject().GetChangeScript(*copy, map) : ""; });
    }
    if (alive && !script.Empty()) RunStatement(script);
}

bool uiAppObject::RunStatement(const KTString& statement) {
    return ktRunStatement(commands_, statement);
}
