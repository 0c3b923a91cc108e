/*
 * Places new objects, with a live preview between press and release. The simple base class only
 * sets the cursor; the shape editor snaps the press point, puts a preview into the document and
 * reshapes it with each move. On release it reads the add statement from the preview, removes the
 * preview and then runs the statement. preview_ does not own its object, which the document holds,
 * so a move first checks that it is still there.
 */
#include "editor/tools/uiplacementeditor.h"

#include <algorithm>
#include <cmath>

#include "common/geometry/vectors.h"
#include "editor/frame/kteditorframe.h"
#include "editor/history/previewchange.h"
#include "editor/history/runstatement.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiPlacementEditor, uiEditorTool)
KT_IMPLEMENT_CLASS_NO_FACTORY(uiShapePlacementEditor, uiPlacementEditor)

namespace {

/// Objects refuse a size of 0.
constexpr double kLeastPreviewSize = 1e-12;

}  // namespace

// uiPlacementEditor

bool uiPlacementEditor::OnMoving(wxMouseEvent& event, PointT<double>&) {
    UpdatePlacementCursor(event.GetPosition());
    return false;
}

void uiPlacementEditor::UpdatePlacementCursor(const wxPoint& pixel) {
    uiCanvas& canvas = getCanvas();
    canvas.SetCursor(!canvas.IsPointOnCanvas(pixel) ? *wxSTANDARD_CURSOR : cursor_.IsOk() ? cursor_ : *wxCROSS_CURSOR);
}

// uiShapePlacementEditor

bool uiShapePlacementEditor::OnLeftDown(wxMouseEvent& event, PointT<double>& point) {
    if (IsDragging() || !getCanvas().IsPointOnCanvas(event.GetPosition())) return false;
    return OnStartDrag(event, point);
}

bool uiShapePlacementEditor::OnStartDrag(wxMouseEvent& event, PointT<double>& point) {
    // Comes first, because it cancels any other gesture, and that tool can take back its changes
    // before this preview enters the document.
    BeginGesture();
    startPoint_ = point;
    getCanvas().Snap(startPoint_);

    const ktPreviewChange notForGood;
    std::unique_ptr<ktAppPlacedObject> preview = CreatePreview();
    preview_ = preview.get();
    // Start and end are the same point here, so the preview enters the document with the least
    // size and not with 0.
    UpdatePreview(startPoint_, uiModifiers(event).ctrl);
    GetFrame().GetDevice()->AddObject(std::move(preview));

    UpdatePlacementCursor(event.GetPosition());
    ShowStatus(GetPlacementHelp());
    return OnMoving(event, point);
}

bool uiShapePlacementEditor::OnMoving(wxMouseEvent& event, PointT<double>& point) {
    if (!IsDragging()) {
        ShowStatus(GetPlacementHelp());
        return uiPlacementEditor::OnMoving(event, point);
    }
    // The document may have dropped the object since the last move. The check comes before DragTo,
    // which follows the pointer.
    if (GetFrame().GetDevice()->GetObjectIndex(preview_) > 0)
        DragTo(event, point);
    else
        CancelDrag();
    return true;
}

bool uiShapePlacementEditor::OnLeftUp(wxMouseEvent& event, PointT<double>& point) {
    if (!IsDragging()) return false;
    // Brings the preview to the point of release. This may cancel the drag, hence the second test
    // of IsDragging before the placement is finished.
    OnMoving(event, point);
    UpdatePlacementCursor(event.GetPosition());
    if (IsDragging()) FinishPlacement(event);
    return true;
}

void uiShapePlacementEditor::DragTo(const wxMouseEvent& event, PointT<double> point) {
    // The point is a copy, so snapping does not change the caller's.
    getCanvas().Snap(point);
    const ktPreviewChange notForGood;
    UpdatePreview(point, uiModifiers(event).ctrl);
    getCanvas().RefreshNow();
}

void uiShapePlacementEditor::UpdatePreview(const PointT<double>& point, bool) {
    // The absolute values below make the direction of the drag irrelevant: from (4, 1) to (1, 3)
    // the preview is 3 by 2 around (2.5, 2).
    const PointT<double> centre = ktGetMidpoint(startPoint_, point), diagonal = ktGetVector(startPoint_, point);
    preview_->SetRotBounds(std::max(std::abs(diagonal.x), kLeastPreviewSize),
                           std::max(std::abs(diagonal.y), kLeastPreviewSize), centre.x, centre.y);
}

bool uiShapePlacementEditor::IsPreviewDegenerate() const {
    // A side that was held at the least size lies under this limit, so a click without motion or a
    // drag straight along an axis adds nothing.
    return std::min(preview_->GetSizeZ(), preview_->GetSizeX()) < 2 * kLeastPreviewSize;
}

KTString uiShapePlacementEditor::GetPlacementHelp() const {
    return "";
}

void uiShapePlacementEditor::FinishPlacement(const wxMouseEvent&) {
    EndGesture();
    // The statement is read while the preview still exists, and the preview leaves the document
    // before the statement runs, so the two objects are not there together. Nothing may touch the
    // tool after that run.
    const KTString statement = IsPreviewDegenerate() ? "" : GetAddCommand();
    RemovePreview();
    if (!statement.Empty()) ktRunStatement(GetFrame().GetCommandManager(), statement);
}

void uiShapePlacementEditor::OnDragCancelled() {
    RemovePreview();
}

void uiShapePlacementEditor::RemovePreview() {
    const ktPreviewChange notForGood;
    const ktAppPlacedObject* preview = std::exchange(preview_, nullptr);
    // By its index, which it has only as long as it exists.
    if (ktDevice* document = GetFrame().GetDevice()) document->RemoveObjectAt(document->GetObjectIndex(preview));
}
