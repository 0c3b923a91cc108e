/*
 * Carries one drag of the editee from the press to the release. StartDrag saves the object's
 * state, OnMoving changes the object live through DragTo, and OnLeftUp has the derived tool write
 * its command before PutBack restores what was saved. A cancelled drag goes back the same way
 * without a command. All of these steps share moved_, which tells whether there is anything to
 * write or to restore.
 */
#include "editor/tools/uiviewdrageditor.h"

#include "editor/document/ktdevice.h"
#include "editor/history/previewchange.h"
#include "editor/history/runstatement.h"
#include "editor/views/uiappplacedobject.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uilayer.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiViewDragEditor, uiEditorTool)

uiAppPlacedObject* uiViewDragEditor::GetView() const {
    return dynamic_cast<uiAppPlacedObject*>(getEditee());
}

uiAppPlacedObject* uiViewDragEditor::FindViewAt(const PointT<double>& point) const {
    uiObjRef found;
    getCanvas().FindObject(found, point, uiCanvas::kAllLayers, uiLayer::kDefaultFlags);
    return dynamic_cast<uiAppPlacedObject*>(found.object);
}

void uiViewDragEditor::StartDrag(const wxMouseEvent& event) {
    BeginGesture();
    pressPixel_ = event.GetPosition();
    moved_ = false;
    // Saved before any live change, since PutBack can only return to this state.
    GetView()->SaveDragStart();
    GetView()->OnStartEdit();
    UpdateCursor(pressPixel_);
    getCanvas().DrawTempObjects(nullptr, true);
}

bool uiViewDragEditor::OnMoving(wxMouseEvent& event, PointT<double>& point) {
    // The view may have gone in the middle of the drag. OnDragCancelled copes with a null view.
    if (!GetView()) CancelDrag();
    if (!IsDragging()) {
        UpdateCursor(event.GetPosition());
        return false;
    }
    // Once set, it stays set: a pointer that goes from pixel 100 to 103 and back to 100 still
    // drags the object back with it.
    moved_ |= event.GetPosition() != pressPixel_;
    if (!moved_) return true;

    const ktPreviewChange preview;
    DragTo(*GetView(), event, point);
    getCanvas().DrawTempObjects(nullptr, true);
    getCanvas().RefreshNow();
    return true;
}

bool uiViewDragEditor::OnLeftUp(wxMouseEvent& event, PointT<double>& point) {
    // The last move is made at the release point itself, so the command is written from the final
    // position.
    if (!IsDragging() || !OnMoving(event, point)) return false;
    EndGesture();
    UpdateCursor(event.GetPosition());
    getCanvas().DrawTempObjects(nullptr, true);

    uiAppPlacedObject& view = *GetView();
    view.OnFinishEdit();
    OnDragEnded(view);
    // The batch is declared before the command is written and lives until after PutBack, so it
    // spans both.
    const ktStatementBatch step(view.GetCommandManager());
    if (moved_) GenerateCommand(view);
    PutBack(view);
    return true;
}

void uiViewDragEditor::OnDragCancelled() {
    uiAppPlacedObject* view = GetView();
    if (!view) return;
    view->OnFinishEdit();
    OnDragEnded(*view);
    PutBack(*view);
}

void uiViewDragEditor::PutBack(uiAppPlacedObject& view) const {
    // After a mere click the object is unchanged, and only the saved state is dropped.
    if (moved_) {
        // As one change of the document, so that its constraints see no state in between.
        const ktPreviewChange preview;
        const ktChange change(*view.GetAppObject().GetDevice());
        view.RestoreDragStart();
    }
    view.ForgetDragStart();
}
