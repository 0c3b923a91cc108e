/*
 * Turns mouse and key events on a canvas into cursor moves, zooming and scrolling. The three tools
 * share one course for a drag: the press calls BeginDrag, which stores the point and captures the
 * mouse, moves act while IsDragging holds, and the release calls EndDrag. A lost capture or a
 * change of layer ends the drag too. The press point outlives EndDrag, and the release handlers
 * rely on that.
 */
#include "ui/canvas/tools.h"

#include <wx/cursor.h>
#include <wx/event.h>

#include <algorithm>
#include <cmath>

#include "common/geometry/rectangles.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uilayer.h"
#include "ui/toolkit/pictures.h"

// uiDraggingEditor

void uiDraggingEditor::BeginDrag(const wxMouseEvent& press) {
    dragging_ = true;
    press_ = press.GetPosition();
    // wxWidgets expects captures and releases to pair up, hence the test here and in EndDrag.
    if (!getCanvas().HasCapture()) getCanvas().CaptureMouse();
}

void uiDraggingEditor::EndDrag() {
    dragging_ = false;
    if (layer && getCanvas().HasCapture()) getCanvas().ReleaseMouse();
}

void uiDraggingEditor::OnCaptureLost() {
    if (dragging_) EndDrag();
}

void uiDraggingEditor::setLayer(uiLayer* newLayer) {
    // Worked out before the base class takes the new layer, as it needs the old one.
    const bool leavesLayer = dragging_ && newLayer != layer;
    UICObjectEditor::setLayer(newLayer);
    if (leavesLayer) EndDrag();
}

// uiOrderedSelectionEditor

void uiOrderedSelectionEditor::Draw(uiDrawOptions& options) {
    layer->DrawInsertCursor(*options.getDC());
}

bool uiOrderedSelectionEditor::OnLeftDown(wxMouseEvent& event, PointT<double>&) {
    if (IsDragging()) return false;
    BeginDrag(event);
    // A plain click moves anchor and cursor together; with Shift the anchor stays and the
    // selection stretches to the click.
    MoveCursor(CursorAt(event), event.ShiftDown());
    return true;
}

bool uiOrderedSelectionEditor::OnMoving(wxMouseEvent& event, PointT<double>&) {
    if (!IsDragging()) return false;
    MoveCursor(CursorAt(event), true);
    return true;
}

bool uiOrderedSelectionEditor::OnLeftUp(wxMouseEvent& event, PointT<double>&) {
    if (!IsDragging()) return false;
    // The capture is given back before MoveCursor, whose callback may close the canvas.
    EndDrag();
    MoveCursor(CursorAt(event), true);
    return true;
}

bool uiOrderedSelectionEditor::OnKeyEvent(wxKeyEvent& event) {
    if (!layer->IsOrdered() || layer->getNumObjects() == 0) return false;
    switch (event.GetKeyCode()) {
        case WXK_LEFT:
        // At position 0 this asks for -1, which the layer clamps back to 0.
        case WXK_DOWN: MoveCursor(layer->getCursorPosn() - 1, event.ShiftDown()); return true;
        case WXK_RIGHT:
        case WXK_UP: MoveCursor(layer->getCursorPosn() + 1, event.ShiftDown()); return true;
        case WXK_RETURN: PopUpMenuOfSelection(); return false;
        default: return false;
    }
}

int uiOrderedSelectionEditor::CursorAt(const wxMouseEvent& event) const {
    // Rounds to the nearer end of the object's stretch: 1.25 gives cursor 1, 1.5 gives 2.
    return static_cast<int>(std::lround(layer->getSelectedObjClickPosn(event.GetPosition())));
}

/// The layer keeps both within its objects. Its owner is told last, and may close the canvas.
void uiOrderedSelectionEditor::MoveCursor(int cursor, bool keepAnchor) {
    int anchor = 0;
    int previous = 0;
    layer->GetObjListCursors(anchor, previous);
    // With anchor 1, moving to 4 and keeping the anchor selects objects 2 to 4. Otherwise both are
    // equal, nothing is selected and the insertion mark shows.
    layer->UpdateOrderedSelections(keepAnchor ? anchor : cursor, cursor);
}

void uiOrderedSelectionEditor::PopUpMenuOfSelection() {
    List<uiObjRef> selection;
    getCanvas().getSelectionList(selection);
    if (selection.size() != 1) return;
    const UICObject& object = *selection[1].object;
    wxMenu* menu = object.getMenu();
    if (!menu) return;

    // An object that is scrolled out of sight has its menu at the nearest edge.
    const wxPoint centre = getRectTransform().ToDev(object.getBoundingRect().getCentre());
    const wxRect& area = getCanvas().getAreaRect();
    const wxPoint place(std::max(area.GetLeft(), std::min(centre.x, area.GetRight())),
                        std::max(area.GetTop(), std::min(centre.y, area.GetBottom())));
    getCanvas().ShowObjectMenu(selection[1], *menu, place);
}

// uiZoomEditor

void uiZoomEditor::Draw(uiDrawOptions& options) {
    // OnLeftDown empties the box, so nothing is drawn until the pointer moves.
    if (!IsDragging() || zoomBox_ == RectT<double>()) return;
    const RectTransform& transform = options.getRectTransform();
    options.Painter().DrawRectangle(transform.ToDevAccurate(zoomBox_.left, zoomBox_.top),
                                    transform.ToDevAccurate(zoomBox_.right, zoomBox_.bottom));
}

bool uiZoomEditor::OnLeftDown(wxMouseEvent& event, PointT<double>&) {
    if (IsDragging() || !getCanvas().IsPointOnCanvas(event.GetPosition())) return false;
    BeginDrag(event);
    zoomBox_ = {};
    return true;
}

bool uiZoomEditor::OnMoving(wxMouseEvent& event, PointT<double>&) {
    // Comes before the test for a drag, so that the cursor is right while merely hovering.
    SetCursor(event.GetPosition(), event.ShiftDown());
    if (!IsDragging()) return false;
    const wxPoint from = PressPosition();
    const wxPoint to = event.GetPosition();
    // Sorting the corners lets the drag go any way: from (80, 60) to (20, 90) gives the corners
    // (20, 60) and (80, 90).
    const PointT<double> topLeft = getRectTransform().ToUsr(std::min(from.x, to.x), std::min(from.y, to.y));
    const PointT<double> bottomRight = getRectTransform().ToUsr(std::max(from.x, to.x), std::max(from.y, to.y));
    zoomBox_ = {topLeft.x, topLeft.y, bottomRight.x, bottomRight.y};
    getCanvas().DrawTempObjects(nullptr, true);
    return true;
}

bool uiZoomEditor::OnLeftUp(wxMouseEvent& event, PointT<double>& point) {
    if (!IsDragging()) return false;
    // Brings the box up to the release point. It must precede EndDrag, since OnMoving leaves the
    // box alone without a drag. A release on the very pixel of the press counts as a click.
    OnMoving(event, point);
    EndDrag();
    if (event.GetPosition() == PressPosition())
        getCanvas().zoomFactor(event.ShiftDown() ? uiCanvas::kZoomOutFactor : uiCanvas::kZoomInFactor, point);
    else
        ZoomToBox();
    return true;
}

bool uiZoomEditor::OnKeyDownEvent(wxKeyEvent& event) {
    if (event.GetKeyCode() == WXK_SHIFT) SetCursor(event.GetPosition(), true);
    return false;
}

bool uiZoomEditor::OnKeyUpEvent(wxKeyEvent& event) {
    if (event.GetKeyCode() == WXK_SHIFT) SetCursor(event.GetPosition(), false);
    return false;
}

void uiZoomEditor::OnCaptureLost() {
    if (!IsDragging()) return;
    EndDrag();
    // The drag is over by now, so this redraw leaves the box out.
    if (layer) getCanvas().DrawTempObjects(nullptr, true);
}

void uiZoomEditor::SetCursor(wxPoint point, bool shift) {
    // Both cursors are loaded together at first use, so testing one is enough.
    if (!zoomInCursor_.IsOk()) {
        zoomInCursor_ = ktGetCursor("IDC_magnifier_plus", ktCoreDLLInstanceHandle);
        zoomOutCursor_ = ktGetCursor("IDC_magnifier_minus", ktCoreDLLInstanceHandle);
    }
    uiCanvas& canvas = getCanvas();
    canvas.SetCursor(!canvas.IsPointOnCanvas(point) ? *wxSTANDARD_CURSOR : shift ? zoomOutCursor_ : zoomInCursor_);
}

void uiZoomEditor::ZoomToBox() {
    uiCanvas& canvas = getCanvas();
    canvas.setZoomRect(canvas.WithUnscaledAxis(zoomBox_));
    canvas.Refresh();
    // Zooming to a box ends the use of this tool; the click branch makes no such switch.
    canvas.SwitchToNormalTool();
}

// uiScrollHandEditor

bool uiScrollHandEditor::OnLeftDown(wxMouseEvent& event, PointT<double>&) {
    if (IsDragging() || !getCanvas().IsPointOnCanvas(event.GetPosition())) return false;
    // Kept for the whole drag as the fixed view that ScrollTo measures from.
    startView_ = getCanvas().getZoomRect();
    BeginDrag(event);
    return true;
}

bool uiScrollHandEditor::OnMoving(wxMouseEvent& event, PointT<double>& point) {
    uiCanvas& canvas = getCanvas();
    if (!moveCursor_.IsOk()) moveCursor_ = wxCursor(wxCURSOR_SIZING);
    canvas.SetCursor(canvas.IsPointOnCanvas(event.GetPosition()) ? moveCursor_ : *wxSTANDARD_CURSOR);
    if (!IsDragging()) return false;
    ScrollTo(event, point);
    canvas.RefreshNow(true, nullptr);
    canvas.DrawRulers(nullptr);
    return true;
}

bool uiScrollHandEditor::OnLeftUp(wxMouseEvent& event, PointT<double>& point) {
    if (!IsDragging()) return false;
    EndDrag();
    ScrollTo(event, point);
    getCanvas().Refresh();
    return true;
}

// Both points are converted with the view as it was at the press, not the current one, which moves
// during the drag; shifts therefore do not add up from event to event. Pressed at x = 30 and now
// at 50, the view moves by -20: 0 to 100 becomes -20 to 80, and 30 lies under the pointer again.
bool uiScrollHandEditor::ScrollTo(wxMouseEvent& event, PointT<double>&) {
    RectTransform atPress = getRectTransform();
    atPress.SetUsrRect(startView_);
    const PointT<double> pressed = atPress.ToUsr(PressPosition());
    const PointT<double> reached = atPress.ToUsr(event.GetPosition());
    getCanvas().setZoomRect(ktGetDisplacedRect(startView_, pressed.x - reached.x, pressed.y - reached.y));
    return true;
}
