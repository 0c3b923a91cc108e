// What a chart canvas does with the mouse and the keys: tools, annotations, turning a 3D view, the pop-up menu.

#include <wx/event.h>
#include <wx/weakref.h>

#include <array>
#include <tuple>

#include "common/text/utf8.h"
#include "ui/charts/engine/vzmenu.h"
#include "ui/charts/windows/vzcanvas.h"
#include "ui/charts/windows/vzframe.h"
#include "ui/toolkit/pictures.h"

namespace {

// Counts chars without the terminating null, so the input buffer in CmVZAddText holds 51.
constexpr int kLongestAnnotation = 50;

/// Null unless the widget shows a view that can be turned.
vzRotatable* Turnable(vzPlotraneW* widget) {
    // A dynamic_cast of null gives null, so callers may pass the current widget without checking
    // that there is one.
    auto* rotatable = dynamic_cast<vzRotatable*>(widget);
    return rotatable && rotatable->Shows3DView() ? rotatable : nullptr;
}

}  // namespace

void vzCanvas::setUiTool(std::unique_ptr<vzCanvasUITool> tool) {
    // Goes first because it drops a pending annotation or turn and may set the old tool's cursor,
    // which the lines below then replace.
    AbandonDrag();
    tool_ = std::move(tool);
    if (closing_) return;
    // ShowPointer skips a pointer that it believes is shown already. Since the cursor is set
    // directly here, pointer_ has to be brought in line by hand; kOther stands for a tool's own
    // cursor.
    pointer_ = tool_ ? Pointer::kOther : Pointer::kStandard;
    SetCursor(tool_ ? tool_->GetCursor() : wxNullCursor);
    Refresh(false);
}

void vzCanvas::HoldMouse() {
    if (!HasCapture() && IsShownOnScreen()) CaptureMouse();
}

void vzCanvas::LetGoOfMouse() {
    if (HasCapture()) ReleaseMouse();
}

void vzCanvas::ShowPointer(Pointer pointer) {
    // The exchange stores the new pointer and yields the old one, so the stream of mouse moves
    // sets a cursor only when the kind changes.
    if (std::exchange(pointer_, pointer) == pointer) return;
    switch (pointer) {
        case Pointer::kAnnotate: SetCursor(wxCursor(wxCURSOR_CROSS)); break;
        case Pointer::kRotateXY: SetCursor(ktGetCursor("IDB_VZ_rotatexycur", ktCoreDLLInstanceHandle)); break;
        case Pointer::kRotateZ: SetCursor(ktGetCursor("IDB_VZ_rotatezcur", ktCoreDLLInstanceHandle)); break;
        default: SetCursor(wxNullCursor);
    }
}

void vzCanvas::ShowPointerFor(vzPlotraneW* widget, bool shift) {
    // The cross stays until the annotation is placed or given up, and between widgets the pointer
    // stays as it was.
    if (annotation_ || !widget) return;
    ShowPointer(!Turnable(widget) ? Pointer::kStandard : shift ? Pointer::kRotateZ : Pointer::kRotateXY);
}

void vzCanvas::OnMouseEvent(wxMouseEvent& event) {
    // Left to the toolkit as well, a click brings the keyboard focus and the wheel reaches the windows around.
    if (event.LeftDown() || event.GetWheelRotation() != 0) event.Skip();
    if (!GetCurWidget()) return;
    // A pending annotation takes precedence over the tool: the canvas handles the mouse itself
    // until the annotation is placed or abandoned, and then the tool gets the events again.
    if (tool_ && !annotation_) return tool_->OnMouseEvent(event);

    const wxPoint pixel = event.GetPosition();
    // During a drag the pointer follows the widget being turned, not the one under the mouse, so
    // that is left to OnDrag.
    if (!event.Dragging()) ShowPointerFor(GetWidget(pixel.x, pixel.y), event.ShiftDown());

    // Moving means that no button is down. The branches for drag and release ask for dragging_ as
    // well, so a release whose press began no annotation or turn here has no effect.
    if (event.Moving() && current_->HasAxisPanels())
        current_->MovePanelCrossHair(ToUnits(*current_, pixel));
    else if (event.RightDown() && !dragging_)
        ShowPopupMenu(pixel);
    else if (event.LeftDown())
        OnLeftDown(event);
    else if (event.Dragging() && dragging_)
        OnDrag(pixel, event.ShiftDown());
    else if (event.LeftUp() && dragging_)
        OnLeftUp(pixel);
}

void vzCanvas::ChooseWidgetAt(const wxPoint& pixel) {
    SetCurWidget(pixel.x, pixel.y);
    // The canvas may also sit in a panel or another window, in which case there is no menu bar to
    // switch.
    if (auto* frame = dynamic_cast<vzFrame*>(GetParent())) frame->ShowMenuBarOf(*current_);
}

void vzCanvas::ShowPopupMenu(const wxPoint& pixel) {
    ChooseWidgetAt(pixel);
    current_->CreateMenus();
    if (!current_->GetPopupMenu()) return;

    // The command chosen from the menu may destroy the canvas before PopupMenu returns. The weak
    // reference turns null then, and popupPoint_ must not be touched.
    const wxWeakRef<wxWindow> alive(this);
    // Set before the menu opens, since commands read it through GetPopupPoint while PopupMenu is
    // still running.
    popupPoint_ = ToUnits(*current_, pixel);
    PopupMenu(current_->GetPopupMenu(), pixel);
    if (alive) popupPoint_.reset();
}

std::optional<PointT<int>> vzCanvas::GetPopupPoint(const vzPlotraneW& widget) const {
    return &widget == current_ ? popupPoint_ : std::nullopt;
}

void vzCanvas::OnLeftDown(const wxMouseEvent& event) {
    const vzPlotraneW* before = current_;
    ChooseWidgetAt(event.GetPosition());
    // With an annotation pending, a click on another widget only makes that one current. The
    // annotation stays pending, and the next click there sets its anchor.
    if (annotation_ && current_ != before) return;

    // Converted after the choice of widget, because the units are those of the widget that is
    // current now.
    lastPoint_ = ToUnits(*current_, event.GetPosition());
    if (annotation_)
        annotation_->anchor = annotation_->end = lastPoint_;
    else if (Turnable(current_))
        rotation_.emplace(current_->Viewpoint());
    else
        return current_->OnLeftDown(lastPoint_);

    // Reached only for an annotation or a turn; other clicks were handed to the widget above and
    // leave dragging_ false.
    dragging_ = true;
    HoldMouse();
    Refresh(false);
}

void vzCanvas::OnDrag(const wxPoint& pixel, bool shift) {
    const PointT<int> point = ToUnits(*current_, pixel);
    if (annotation_) annotation_->end = point;
    if (rotation_) {
        // The tracker gets the step from the previous point to this one, so lastPoint_ may move on
        // only afterwards. The canvas writes the angles into the viewpoint in OnLeftUp, so Escape
        // can still drop the turn.
        rotation_->Update(nullptr, *current_, lastPoint_, point, shift, false);
        ShowPointerFor(current_, shift);
    }
    lastPoint_ = point;
    Refresh(false);
}

void vzCanvas::OnLeftUp(const wxPoint& pixel) {
    // Both are copied because AbandonDrag clears them. It runs before the result is applied, so
    // the capture and the drag state are gone by the time Record or OnViewRotated is called.
    std::optional<vzAnnotation> annotation = annotation_;
    const std::optional<vzRotationTracker> rotation = rotation_;
    AbandonDrag();

    if (annotation) {
        annotation->end = ToUnits(*current_, pixel);
        annotation->Record(*current_);
    } else if (vzRotatable* view = Turnable(current_); view && rotation) {
        vzViewpoint& viewpoint = current_->Viewpoint();
        // std::tie needs a tuple to assign from, and tuple_cat makes one from what Angles returns,
        // in the order x, y, z.
        std::tie(viewpoint.thetax, viewpoint.thetay, viewpoint.thetaz) = std::tuple_cat(rotation->Angles());
        view->OnViewRotated();
    }
}

// Also ends an annotation that still waits for its first click. It may be called in any state:
// with nothing in progress it changes neither pointer nor picture.
void vzCanvas::AbandonDrag() {
    LetGoOfMouse();
    // Must be read before the resets below, which would make it false.
    const bool wasBusy = annotation_ || rotation_;
    dragging_ = false;
    annotation_.reset();
    rotation_.reset();
    if (!wasBusy || closing_) return;

    ShowPointer(Pointer::kStandard);
    // ShowPointer knows nothing of a tool's cursor and has just set the standard one.
    if (tool_) SetCursor(tool_->GetCursor());
    Refresh(false);
}

void vzCanvas::OnCaptureLost(wxMouseCaptureLostEvent&) {
    // The tool may have a drag of its own, which AbandonDrag does not know of.
    if (tool_) tool_->OnCaptureLost();
    AbandonDrag();
}

void vzCanvas::OnKeyDown(wxKeyEvent& event) {
    // Escape is used up here only while there is something to abandon; otherwise it goes on like
    // other keys through Skip.
    if (event.GetKeyCode() == WXK_ESCAPE && (annotation_ || rotation_)) return AbandonDrag();
    tool_ ? tool_->OnKeyDown(event) : OnShiftRotate(event);
    event.Skip();
}

void vzCanvas::OnKeyUp(wxKeyEvent& event) {
    tool_ ? tool_->OnKeyUp(event) : OnShiftRotate(event);
    event.Skip();
}

void vzCanvas::OnShiftRotate(wxKeyEvent& event) {
    // A drag asks for the key at each move, so only the pointer has to change here.
    if (Turnable(GetCurWidget())) ShowPointerFor(current_, event.ShiftDown());
}

void vzCanvas::BeginAnnotation(vzAnnotation annotation) {
    if (!GetCurWidget()) return;
    // Has to come before the assignment, as it would clear the new annotation too. The anchor is
    // set later, by OnLeftDown.
    AbandonDrag();
    annotation_ = std::move(annotation);
    ShowPointer(Pointer::kAnnotate);
}

void vzCanvas::CmVZAddLine() {
    BeginAnnotation({vzAnnotation::Kind::kLine});
}

void vzCanvas::CmVZAddArrow() {
    BeginAnnotation({vzAnnotation::Kind::kArrow});
}

void vzCanvas::CmVZAddText() {
    if (!GetCurWidget()) return;
    std::array<char, kLongestAnnotation + 1> text{};
    // Offers the text entered last time again. Cancelling the box leaves both that text and a
    // pending annotation alone.
    CopyToBuffer(text.data(), text.size(), annotationText_);
    if (!vzInputBox(GetParent(), "Plotrane", "\n\n\nEnter your text", text.data(), text.size())) return;
    annotationText_ = text.data();
    BeginAnnotation({vzAnnotation::Kind::kText, annotationText_});
}
