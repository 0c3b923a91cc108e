/*
 * Manages the single gesture that may be under way among all tools. BeginGesture creates the
 * Gesture with its canvas and enters the tool in draggingTool; EndGesture clears both and frees
 * the mouse. Because the two are set and cleared together, the static functions can find and
 * cancel the drag of a tool they do not know. A cancel is an end followed by OnDragCancelled,
 * where a derived tool takes back its changes.
 */
#include "editor/tools/uieditortool.h"

#include <wx/frame.h>
#include <wx/kbdstate.h>

#include <cmath>

#include "common/text/ktstring.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uilayer.h"
#include "ui/scripting/ktcommandobjectgui.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/wxtext.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiEditorTool, UICObjectEditor)

namespace {

uiEditorTool* draggingTool = nullptr;

}  // namespace

uiModifiers::uiModifiers(const wxKeyboardState& keys) {
    const bool both = keys.ControlDown() && keys.ShiftDown();
    ctrl = keys.ControlDown() && !both;
    shift = keys.ShiftDown() && !both;
    alt = keys.AltDown() || both;
}

double uiWithoutRoundingError(double coordinate) {
    // A number with more real digits is left alone: 0.1234567 would become 0.123457, a shift of
    // 3e-7, far above the largest error.
    constexpr double kDecimals = 1e6, kLargestError = 1e-12;
    const double rounded = std::round(coordinate * kDecimals) / kDecimals + 0.0;  // the sum turns -0 into 0
    return std::abs(rounded - coordinate) < kLargestError ? rounded : coordinate;
}

struct uiEditorTool::Gesture {
    // Weak, since the window can go while the gesture lasts; the users of this field test it
    // first.
    wxWeakRef<uiCanvas> canvas;
    CommandTimer::Hold remoteLinesWait;
};

uiEditorTool::uiEditorTool() = default;

uiEditorTool::~uiEditorTool() {
    // Does not call OnDragCancelled: from a base destructor the call would no longer reach the
    // derived tool.
    EndGesture();
}

bool uiEditorTool::IsAnyDragging() {
    return draggingTool != nullptr;
}

bool uiEditorTool::CancelAnyDrag() {
    if (!draggingTool) return false;
    draggingTool->CancelDrag();
    return true;
}

void uiEditorTool::CancelDragOn(const uiCanvas* canvas) {
    if (draggingTool && draggingTool->gesture_->canvas == canvas) draggingTool->CancelDrag();
}

bool uiEditorTool::IsDragging() const {
    return gesture_ != nullptr;
}

void uiEditorTool::CancelDrag() {
    if (!gesture_) return;
    // Copied because EndGesture destroys the Gesture. Ending first also means that OnDragCancelled
    // sees no drag, and a nested CancelDrag does nothing.
    const wxWeakRef<uiCanvas> canvas = gesture_->canvas;
    EndGesture();
    OnDragCancelled();
    if (!canvas) return;
    canvas->ResetMouseCursor();
    canvas->DrawTempObjects(nullptr, true);
}

void uiEditorTool::OnCaptureLost() {
    CancelDrag();
    if (layer) CancelDragOn(layer->getCanvas());
}

void uiEditorTool::OnEditeeUnset() {
    OnCaptureLost();
    UICObjectEditor::OnEditeeUnset();
}

void uiEditorTool::BeginGesture(Mouse mouse) {
    CancelAnyDrag();
    gesture_ = std::make_unique<Gesture>();
    gesture_->canvas = &getCanvas();
    draggingTool = this;
    if (mouse == Mouse::kCaptured && !getCanvas().HasCapture()) getCanvas().CaptureMouse();
}

void uiEditorTool::EndGesture() {
    const std::unique_ptr<Gesture> ended = std::move(gesture_);
    // An idle tool returns here, so its destructor does not clear the entry of another tool that
    // is dragging.
    if (!ended) return;
    draggingTool = nullptr;
    // The capture may have been lost already, and wx does not allow a release without it.
    if (ended->canvas && ended->canvas->HasCapture()) ended->canvas->ReleaseMouse();
}

void uiEditorTool::ShowStatus(const KTString& text, int field) const {
    const auto* frame = layer ? dynamic_cast<wxFrame*>(getCanvas().GetParent()) : nullptr;
    wxStatusBar* bar = frame ? frame->GetStatusBar() : nullptr;
    if (bar && field < bar->GetFieldsCount()) bar->SetStatusText(ToWx(text), field);
}

const wxCursor& uiEditorTool::GetNamedCursor(std::string_view name) const {
    // Loads each picture once. The map keeps only a view of the name, so the characters must
    // outlive the tool.
    const auto [entry, isNew] = cursors_.try_emplace(name);
    if (isNew) entry->second = ktGetCursor(name, nullptr);
    return entry->second;
}
