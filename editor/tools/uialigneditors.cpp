/*
 * Aligns objects by a snap point on one of their sides. A press on a snap point records the
 * object's state in start_ and begins a drag; a press elsewhere on the canvas picks the object
 * whose points are then shown. During the drag the pointer's travel since the press is added to
 * the snap point's old place, and the derived editors hand that target to the view, which moves
 * the side or the whole object. Their commands take the old values from start_, so it has to stay
 * unchanged until the command is built.
 */
#include "editor/tools/uialigneditors.h"

#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "editor/placed/ktappplacedobject.h"
#include "editor/views/uiappplacedobject.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/handles.h"
#include "ui/canvas/uicanvas.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiAlignEditorBase, uiViewDragEditor)
KT_IMPLEMENT_CLASS_NO_FACTORY(uiResizeAlignEditor, uiAlignEditorBase)
KT_IMPLEMENT_CLASS_NO_FACTORY(uiRotateAlignEditor, uiAlignEditorBase)

namespace {

using Point = PointT<double>;

constexpr double kSnapPointReach = 6;  // pixels

Point SnapPointOf(const uiAppPlacedObject& view, int side) {
    return view.GetPlacedObject().GetPlacement().ToAbs(view.GetSnapPoint(side));
}

}  // namespace

// uiAlignEditorBase

std::optional<int> uiAlignEditorBase::HitSnapPoint(const wxPoint& pixel) const {
    const uiAppPlacedObject* view = GetView();
    std::optional<int> nearest;
    double reach = kSnapPointReach;
    // Sides count from 1. Without a view the loop does not run, and nothing is hit.
    for (int side = 1; view && side <= view->GetSnapEdgeCount(); ++side) {
        const double distance = ktGetDistance(pixel, wxPoint(getRectTransform().ToDev(SnapPointOf(*view, side))));
        // The reach shrinks to the best distance so far: with points 5 and 3 pixels away it goes
        // from 6 to 5 to 3, and the second wins. At equal distances the lower side stays, and a
        // point exactly 6 pixels away is missed.
        if (distance < reach) nearest = side, reach = distance;
    }
    return nearest;
}

bool uiAlignEditorBase::OnLeftDown(wxMouseEvent& event, Point& point) {
    if (IsDragging() || !getCanvas().IsPointOnCanvas(event.GetPosition())) return false;
    if (const std::optional<int> side = HitSnapPoint(event.GetPosition())) {
        const uiAppPlacedObject& view = *GetView();
        // Recorded before any drag step changes the view. The last two points start empty and are
        // for GetSnapEdge to fill.
        start_ = {*side, point, SnapPointOf(view, *side), view.getPosition(), view.getAngle(), {}, {}};
        view.GetSnapEdge(*side, start_.sideStart, start_.sideEnd);
        StartDrag(event);
    } else if (uiAppPlacedObject* view = FindViewAt(point); view && view->GetSnapEdgeCount() > 0) {
        setEditee(view);
        getCanvas().DrawTempObjects(nullptr, true);
    }
    return true;
}

Point uiAlignEditorBase::GetTarget(const Point& pointer) const {
    // Works with the travel and not with the pointer's own place, so the point does not jump at a
    // press slightly off it. Pressed at (10.2, 10) for a snap point at (10, 10), a pointer at
    // (15.2, 12) gives (15, 12).
    const Point target = ktGetPointAlong(start_.snapPoint, ktGetVector(start_.pointer, pointer), 1);
    return {uiWithoutRoundingError(target.x), uiWithoutRoundingError(target.y)};
}

void uiAlignEditorBase::UpdateCursor(const wxPoint& pixel) {
    uiCanvas& canvas = getCanvas();
    if (IsDragging() || HitSnapPoint(pixel))
        canvas.SetCursor(GetNamedCursor("IDC_circle"));
    else
        canvas.SetCursor(canvas.IsPointOnCanvas(pixel) ? GetNamedCursor(cursor_) : *wxSTANDARD_CURSOR);
}

RectT<double> uiAlignEditorBase::getInvalidateRect() const {
    if (!editee) return {};
    RectT<double> rect = editee->getBoundingRect();
    // The reach is in pixels, so its size in user units depends on the current transform.
    ktGrowRect(rect, getRectTransform().ToUsrDistanceX(kSnapPointReach),
               getRectTransform().ToUsrDistanceY(kSnapPointReach));
    return rect;
}

void uiAlignEditorBase::Draw(uiDrawOptions& options) {
    const uiAppPlacedObject* view = GetView();
    for (int side = 1; view && side <= view->GetSnapEdgeCount(); ++side)
        DrawSnapPoint(*options.getDC(), options.getRectTransform().ToDev(SnapPointOf(*view, side)));
}

// uiResizeAlignEditor

void uiResizeAlignEditor::DragTo(uiAppPlacedObject& view, const wxMouseEvent&, const Point& point) {
    view.MoveSide(GetStart().side, GetTarget(point));
}

void uiResizeAlignEditor::GenerateCommand(uiAppPlacedObject& view) {
    // The side has already moved during the drag, so the command gets its old ends from the press.
    view.GenerateMoveSideCommand(GetStart().side, GetStart().sideStart, GetStart().sideEnd);
}

void uiResizeAlignEditor::DrawSnapPoint(wxDC& dc, const wxPoint& pixel) const {
    ktDrawDeformHandle(&dc, pixel);
}

// uiRotateAlignEditor

void uiRotateAlignEditor::DragTo(uiAppPlacedObject& view, const wxMouseEvent&, const Point& point) {
    view.MoveSnapPoint(GetStart().side, GetTarget(point));
}

void uiRotateAlignEditor::GenerateCommand(uiAppPlacedObject& view) {
    // The drag has changed both values in the view; only the recorded ones still tell where it
    // stood.
    view.GenerateMoveRotateCommand(GetStart().position, GetStart().angle);
}

void uiRotateAlignEditor::DrawSnapPoint(wxDC& dc, const wxPoint& pixel) const {
    ktDrawRotationCentre(&dc, pixel);
}
