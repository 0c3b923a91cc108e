/*
 * Turns an object by the angle through which the pointer travels around its rotation centre. The
 * press stores the centre, the radius, the pointer's direction and the object's angle. Each move
 * computes the new angle afresh from these values, so rounding errors do not add up during the
 * drag. The stored start angle also goes into the command, and the circle on the canvas is drawn
 * from the stored centre and radius.
 */
#include "editor/tools/uirotationeditor.h"

#include <cmath>

#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "editor/placed/ktappplacedobject.h"
#include "editor/views/uiappplacedobject.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/handles.h"
#include "ui/canvas/uicanvas.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiRotationEditor, uiViewDragEditor)

double uiSnapToAxes(double angle) {
    constexpr double kReach = 5;
    const double axis = std::round(angle / 90) * 90 + 0.0;  // the sum turns -0 into 0
    // 87 becomes 90, while 85 stays, as its distance is not below 5. The result is not brought
    // into one turn: 358 becomes 360 and not 0.
    return std::abs(angle - axis) < kReach ? axis : angle;
}

double uiRotationEditor::DirectionOf(const PointT<double>& point) const {
    return ktLimitAngle(ktGetAngleDegrees(centre_, point), 360);
}

bool uiRotationEditor::OnLeftDown(wxMouseEvent& event, PointT<double>& point) {
    if (IsDragging() || !getCanvas().IsPointOnCanvas(event.GetPosition())) return false;
    uiAppPlacedObject* view = FindViewAt(point);
    if (!view || !view->CanRotate()) return false;

    setEditee(view);
    // Read once, so that the centre stays fixed even while the view turns.
    centre_ = view->getRotationCentre();
    radius_ = view->GetPlacedObject().GetBoundingRadius();
    pressDirection_ = DirectionOf(point);
    startAngle_ = view->getAngle();
    StartDrag(event);
    view->OnStartRotate();
    return true;
}

void uiRotationEditor::DragTo(uiAppPlacedObject& view, const wxMouseEvent& event, const PointT<double>& point) {
    // The remainder takes the short way round: pressed at 350 degrees with the pointer now at 10,
    // the difference of -340 becomes 20, and an object that stood at 30 goes to 50.
    double angle = startAngle_ + std::remainder(DirectionOf(point) - pressDirection_, 360);
    if (!uiModifiers(event).ctrl) angle = uiSnapToAxes(angle);
    const bool isBackAtStart = std::remainder(angle - startAngle_, 360) == 0;
    // Back at the start, the view gets its exact old angle, which rounding could change in the
    // last digits.
    view.Rotate(isBackAtStart ? startAngle_ : uiWithoutRoundingError(angle));
}

void uiRotationEditor::GenerateCommand(uiAppPlacedObject& view) {
    view.GenerateRotateCommand(startAngle_);
}

void uiRotationEditor::OnDragEnded(uiAppPlacedObject& view) {
    view.OnFinishRotate();
}

void uiRotationEditor::UpdateCursor(const wxPoint& pixel) {
    uiCanvas& canvas = getCanvas();
    if (IsDragging())
        canvas.SetCursor(GetNamedCursor("IDC_rotate"));
    else
        canvas.SetCursor(canvas.IsPointOnCanvas(pixel) ? GetNamedCursor("IDC_rotate_select") : *wxSTANDARD_CURSOR);
    ShowStatus(kAxisSnappingHelp);
}

RectT<double> uiRotationEditor::getBoundingRect() const {
    if (!IsDragging()) return {};
    // The order is left, top, right, bottom, with y growing upwards, so the top is the centre plus
    // the radius.
    return {centre_.x - radius_, centre_.y + radius_, centre_.x + radius_, centre_.y - radius_};
}

void uiRotationEditor::Draw(uiDrawOptions& options) {
    if (!IsDragging()) return;
    options.UCS_DrawEllipseAbs(getBoundingRect());
    ktDrawRotationCentre(options.getDC(), options.getRectTransform().ToDev(centre_));
}
