#include "wx/wglib/generalwindows/mwgshapetool.h"

#include "ui/canvas/drawoptions.h"
#include "ui/toolkit/pictures.h"
#include "wx/wglib/generalwindows/mwgcanvas.h"
#include "wx/wglib/shapes/mwguide.h"
#include "wx/wglib/shapes/shapeediting.h"

namespace {

/// The arrow that stands upright on the gripped edge or corner of a turned shape.
wxCursor EdgeCursor(int grip, double rotation) {
    constexpr int kDirections[] = {90, 117, 135, 153, 0, 27, 45, 63};
    const bool sideways = grip & (kGripLeft | kGripRight), upright = grip & (kGripBottom | kGripTop);
    const bool rising = grip == (kGripLeft | kGripBottom) || grip == (kGripRight | kGripTop);
    const int unturned = !sideways ? 0 : !upright ? 4 : rising ? 6 : 2;
    const int turns = static_cast<int>(std::lround(std::remainder(rotation, 180) / 22.5));
    return ktGetCursor(ktFormat("IDC_WGdouble_arrow_%d", kDirections[(unturned + turns + 8) % 8]), nullptr);
}

}  // namespace

MwgShapeTool::MwgShapeTool(MwgCanvas& canvas) : canvas_(canvas) {}
MwgShapeTool::~MwgShapeTool() = default;

void MwgShapeTool::Draw(uiDrawOptions& options) {
    if (!dragged_) return;
    List<PointT<double>> outline;
    for (const PointT<double>& point : GetDragOutline(*dragged_)) outline.append(point);
    options.UCS_DrawPolygonAbs(outline);
}

bool MwgShapeTool::OnLeftDown(wxMouseEvent& event, PointT<double>& point) {
    OnCaptureLost();
    MWGuide* guide = canvas_.GetGuide();
    if (!guide) return false;
    grabbed_ = guide->FindShapeAt(point);
    if (!grabbed_) return canvas_.SelectOnly(nullptr), true;

    atPress_ = grabbed_->Clone(guide->GetNameSpace());
    grip_ = GripAt(*grabbed_, point);
    pressPoint_ = point;
    BeginDrag(event);
    return true;
}

bool MwgShapeTool::OnMoving(wxMouseEvent& event, PointT<double>& point) {
    if (!IsDragging()) return ShowCursorAt(point), false;
    if (!dragged_ && event.GetPosition() == PressPosition()) return true;
    dragged_ = atPress_->Clone(atPress_->GetNameSpace());
    Deform(*dragged_, wgDisplacement(pressPoint_, point), grip_, canvas_.GetSnapGrid());
    canvas_.DrawTempObjects(nullptr, true);
    return true;
}

bool MwgShapeTool::OnLeftUp(wxMouseEvent& event, PointT<double>& point) {
    if (!IsDragging()) return false;
    OnMoving(event, point);
    MWGShape* shape = canvas_.FindUnchanged(grabbed_, *atPress_);
    const std::unique_ptr<MWGShape> result = std::move(dragged_);
    OnCaptureLost();
    if (shape && result)
        canvas_.ApplyDrag(*shape, *result, grip_);
    else if (shape)
        canvas_.SelectOnly(shape->selected ? nullptr : shape);
    return true;
}

bool MwgShapeTool::OnKeyDownEvent(wxKeyEvent& event) {
    if (!IsDragging()) return false;
    if (event.GetKeyCode() == WXK_ESCAPE) OnCaptureLost();
    return true;
}

void MwgShapeTool::OnCaptureLost() {
    if (IsDragging()) EndDrag();
    atPress_.reset();
    dragged_.reset();
    canvas_.DrawTempObjects(nullptr, true);
}

void MwgShapeTool::ShowCursorAt(const PointT<double>& point) {
    const MWGShape* shape = canvas_.GetGuide() ? canvas_.GetGuide()->FindShapeAt(point) : nullptr;
    const int grip = shape ? GripAt(*shape, point) : kGripWhole;
    if (grip == kGripWhole)
        canvas_.SetCursor(shape ? wxCURSOR_HAND : wxCURSOR_ARROW);
    else if (shape->GetShapeType() == MWGShape::kPolygon)
        canvas_.SetCursor(wxCURSOR_SIZING);
    else
        canvas_.SetCursor(EdgeCursor(grip, shape->placement.angle));
}
