// How the mouse, the keys and the menus reach the editors, and the choice of the tool.

#include <wx/bmpbuttn.h>
#include <wx/menu.h>
#include <wx/weakref.h>

#include "common/process/ktrun.h"
#include "ui/canvas/classdata.h"
#include "ui/canvas/rulerevent.h"
#include "ui/canvas/tools.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uilayer.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/theme.h"

wxIMPLEMENT_DYNAMIC_CLASS(uiRulerEvent, wxEvent);

// clang-format off
wxBEGIN_EVENT_TABLE(uiCanvas, wxWindow)
    EVT_PAINT(uiCanvas::OnPaint)
    EVT_SIZE(uiCanvas::OnSize)
    EVT_MOUSE_EVENTS(uiCanvas::OnMouseEventBase)
    EVT_MOUSE_CAPTURE_LOST(uiCanvas::OnMouseCaptureLost)
    EVT_MENU_RANGE(kSelectId, kLastMenuId, uiCanvas::OnMenuCommand)
    EVT_COMMAND_SCROLL(kHScrollBarId, uiCanvas::OnScroll)
    EVT_COMMAND_SCROLL(kVScrollBarId, uiCanvas::OnScroll)
    EVT_BUTTON(kToolButtonId, uiCanvas::OnToolButtonClick)
    EVT_CHAR(uiCanvas::OnKey)
    EVT_KEY_DOWN(uiCanvas::OnKeyDown)
    EVT_KEY_UP(uiCanvas::OnKeyUp)
wxEND_EVENT_TABLE();
// clang-format on

namespace {

// The second of two quick right presses arrives as a double click and must open the menu too.
bool IsRightPress(const wxMouseEvent& event) {
    return event.RightDown() || event.RightDClick();
}

/// True when the editor has consumed the event.
bool Offer(UICObjectEditor& editor, wxMouseEvent& event, PointT<double>& point) {
    // wxEVT_MOTION covers moves with and without a button held, so drags also end up in OnMoving.
    // The wheel and the middle button fall through to false. The editor gets the point by
    // reference and may change it.
    if (event.GetEventType() == wxEVT_MOTION) return editor.OnMoving(event, point);
    if (event.Entering()) return editor.OnEntering(event, point);
    if (event.Leaving()) return editor.OnLeaving(event, point);
    if (event.LeftDown()) return editor.OnLeftDown(event, point);
    if (event.LeftDClick()) return editor.OnLeftDoubleClick(event, point);
    if (event.LeftUp()) return editor.OnLeftUp(event, point);
    if (IsRightPress(event)) return editor.OnRightDown(event, point);
    if (event.RightUp()) return editor.OnRightUp(event, point);
    return false;
}

// Any tool but scroll and zoom gets the arrow, just as SetTool gives it a selection editor.
wxBitmapBundle ToolPicture(int tool) {
    const char* name = tool == uiCanvas::kScrollTool ? "IDB_scroll_hand"
                       : tool == uiCanvas::kZoomTool ? "IDB_zoom_in"
                                                     : "IDB_normal_cursor";
    return ktGetBitmapBundle(name, ktCoreDLLInstanceHandle);
}

}  // namespace

// The mouse

void uiCanvas::OnMouseEventBase(wxMouseEvent& event) {
    if (running) {
        // A drag that a calculation has interrupted would miss its release, and keep the mouse from the Stop button.
        if (HasCapture() && !event.ButtonIsDown(wxMOUSE_BTN_ANY)) GTKReleaseMouseAndNotify();
        return;
    }
    dragging = event.Dragging();
    // Without the focus the canvas would get no key events.
    if (event.ButtonDown()) SetFocus();
    PointT<double> userPoint = ToUsr(event.GetPosition());
    OnMouseEvent(event, userPoint);
}

void uiCanvas::OnMouseEvent(wxMouseEvent& event, PointT<double>& userPoint) {
    // A handler may open a menu or a dialog, whose event loop delivers further mouse events while
    // the first is still being handled. Those are dropped here; only the outer call clears the
    // flag.
    if (std::exchange(inMouseEvent, true)) return;
    const wxWeakRef<uiCanvas> alive(this);  // every handler called from here may close the window

    if (event.Moving() || event.Dragging()) TrackPointer(event, userPoint);
    if (event.GetEventType() == wxEVT_MOUSEWHEEL) ZoomByWheel(event, userPoint);

    // The ruler report or the wheel zoom may already have destroyed the window, so `alive` is
    // asked before any member is touched again.
    UICObjectEditor* editor = alive ? LayerEditor() : nullptr;
    const bool consumed = editor && Offer(*editor, event, userPoint);
    // The menu is for a right press that the editor has left unused. With the left button down the
    // user may be in the middle of a drag, which a menu would cut off.
    if (alive && activeLayer && !consumed && IsRightPress(event) && !event.LeftIsDown())
        ShowMenuAt(event.GetPosition());

    if (alive) inMouseEvent = false;
}

// The marks in the rulers follow the mouse during a drag as well, but the position in user units
// is reported only for moves without a button.
void uiCanvas::TrackPointer(const wxMouseEvent& event, const PointT<double>& userPoint) {
    MoveCursors(event.GetPosition());
    if (event.Dragging()) return;
    uiRulerEvent report(event.GetId(), userPoint.x, userPoint.y);
    report.SetEventObject(this);
    ProcessWindowEvent(report);
}

// wx requires a window that captures the mouse to handle this event. The release that would have
// ended the drag will not come, so the editor is told to give up.
void uiCanvas::OnMouseCaptureLost(wxMouseCaptureLostEvent&) {
    dragging = false;
    if (UICObjectEditor* editor = LayerEditor()) editor->OnCaptureLost();
    DrawTempObjects(nullptr, true);
}

// The keys

void uiCanvas::OfferKey(wxKeyEvent& event, bool (UICObjectEditor::*handler)(wxKeyEvent&)) {
    // The three key events share these rules through the member pointer. During a run a key is
    // swallowed. Otherwise an unused key must be skipped: wx sends no character event after a
    // key-down that was handled without Skip.
    if (running) return;
    dragging = false;
    UICObjectEditor* editor = LayerEditor();
    if (!editor || !(editor->*handler)(event)) event.Skip();
}

void uiCanvas::OnKey(wxKeyEvent& event) {
    OfferKey(event, &UICObjectEditor::OnKeyEvent);
}

void uiCanvas::OnKeyDown(wxKeyEvent& event) {
    OfferKey(event, &UICObjectEditor::OnKeyDownEvent);
}

void uiCanvas::OnKeyUp(wxKeyEvent& event) {
    OfferKey(event, &UICObjectEditor::OnKeyUpEvent);
}

// Right-click menus

void uiCanvas::NoteRightClick(const uiObjRef& object, const wxPoint& point) {
    // Commands arrive after the click is over, so its place and object are kept: RunMenu opens the
    // menu at popupPoint, and OnMenuCommand takes the object from lastRightClick.
    popupPoint = point;
    msLastRightClickPosition = getPopupPointScreen();
    msLastRightClickPositionUsr = getPopupPointUsr();
    lastRightClick = object;
}

void uiCanvas::RunMenu(wxMenu* menu) {
    // An object without a menu gives null, and the click then does nothing more.
    if (!menu) return;
    const bool hasTitle = !menu->GetTitle().empty() && menu->GetMenuItemCount() > 0;
    if (hasTitle) menu->FindItemByPosition(0)->Enable(false);  // else it looks like a command
    // A click on the background leaves the object of the last click on an object in place.
    if (lastRightClick.object) mspLastRightClickObject = lastRightClick.object;
    // The former value is put back, so a menu opened from within another does not clear the flag
    // too early.
    const bool outer = std::exchange(msInRightClickMenu, true);
    PopupMenu(menu, popupPoint);
    msInRightClickMenu = outer;
}

void uiCanvas::ShowObjectMenu(const uiObjRef& object, wxMenu& menu, const wxPoint& point) {
    NoteRightClick(object, point);
    RunMenu(&menu);
}

void uiCanvas::ShowMenuAt(const wxPoint& point) {
    const PointT<double> userPoint = ToUsr(point);
    uiObjRef found;
    FindObject(found, userPoint, kAllLayers, uiLayer::kVisible);
    // Noted even when nothing was found; otherwise Properties would act on the object of an
    // earlier click.
    NoteRightClick(found, point);
    if (found.object)
        RunMenu(found.object->GetRightClickMenu(userPoint));
    else if (backgroundClassData)
        RunMenu(GetBackgroundRightClickMenu(userPoint));
}

// The menu belongs to the class data. Callers show it but must not delete it.
wxMenu* uiCanvas::GetBackgroundRightClickMenu(const PointT<double>&) {
    return backgroundClassData ? &backgroundClassData->getMenu() : nullptr;
}

// The ids must lie between kSelectId and kLastMenuId, the range of the event table, or
// OnMenuCommand will not see them. The zoom submenu passes to `menu`, which deletes it.
void uiCanvas::AddCommonMenus(wxMenu& menu, bool withAspect) {
    auto* zoom = new wxMenu;
    zoom->Append(kZoomToolId, "&Zoom tool");
    zoom->Append(kZoomPreviousId, "&Previous");
    zoom->Append(kZoomInId, "&In");
    zoom->Append(kZoomOutId, "&Out");
    zoom->Append(kZoomFitId, "&Fit window");
    if (withAspect) {
        zoom->Append(kZoomOneToOneId, "&1:1");
        zoom->Append(kZoomAspectRatioId, "&Aspect ratio...");
    }
    menu.Append(kSelectId, "&Select");
    menu.Append(kZoomMenuId, "&Zoom", zoom);
    menu.Append(kScrollId, "S&croll");
}

void uiCanvas::AddCommonObjMenus(wxMenu& menu, bool withAspect) {
    menu.Append(kPropertiesId, "&Properties");
    menu.AppendSeparator();
    AddCommonMenus(menu, withAspect);
}

void uiCanvas::OnMenuCommand(wxCommandEvent& event) {
    switch (event.GetId()) {
        case kSelectId: return SwitchToNormalTool();
        case kZoomToolId: return SwitchToZoomTool();
        case kScrollId: return SwitchToScrollTool();
        case kZoomPreviousId: return ZoomPrevious();
        // Zooms about the point where the menu was opened, not where the pointer is now, which is
        // over the menu item.
        case kZoomInId: return zoomFactor(kZoomInFactor, getPopupPointUsr());
        case kZoomOutId: return zoomFactor(kZoomOutFactor, getPopupPointUsr());
        case kZoomFitId: return ZoomToFit();
        case kZoomOneToOneId: return ZoomOneToOne();
        case kZoomAspectRatioId: return ZoomToAspectRatio();
        case kPropertiesId:
            // A reference with a layer but no object: that was removed while its menu was open.
            if (lastRightClick.object)
                OnEditProperties(popupPoint, lastRightClick);
            else if (lastRightClick.layer == 0)
                OnEditProperties(popupPoint);
            return;
        default: event.Skip();
    }
}

void uiCanvas::OnEditProperties(wxPoint& point, uiObjRef& object) {
    if (object.object) object.object->OnEditPropertiesAtPosition(ToUsr(point));
}

// Tools

void uiCanvas::CreateToolButton() {
    ktUseCompactStyle(*this);
    toolButton = new wxBitmapButton(this, kToolButtonId, ToolPicture(kNormalTool), wxDefaultPosition, wxDefaultSize,
                                    wxBORDER_NONE);
    // A click on the button leaves the focus, and so the keys, where it was. The cursor is set
    // because the button would otherwise show that of the canvas's current tool.
    toolButton->SetCanFocus(false);
    toolButton->SetCursor(*wxSTANDARD_CURSOR);
    toolButton->SetToolTip("Next tool: select, scroll, zoom");
}

void uiCanvas::SetTool(int tool) {
    // Set first, as ResetMouseCursor reads it. Without an active layer only the cursor and the
    // button change.
    currentTool = tool;
    ResetMouseCursor();
    if (toolButton) toolButton->SetBitmap(ToolPicture(tool));
    if (!activeLayer) return;

    // The layer borrows the editor; the canvas keeps the ownership, so the editors must outlive
    // their use by the layer.
    if (tool == kScrollTool)
        activeLayer->setLayerEditor(scrollHandEditor.get());
    else if (tool == kZoomTool)
        activeLayer->setLayerEditor(zoomEditor.get());
    else
        activeLayer->setLayerEditor(activeLayer->IsOrdered() ? orderedSelectionEditor.get() : selectionEditor.get());
    DrawTempObjects(nullptr, true);
}

void uiCanvas::ResetMouseCursor() {
    if (currentTool == kZoomTool)
        SetCursor(ktGetCursor("IDC_magnifier_plus", ktCoreDLLInstanceHandle));
    else
        SetCursor(wxCursor(currentTool == kScrollTool ? wxCURSOR_SIZING : wxCURSOR_ARROW));
}

void uiCanvas::SwitchToNormalTool() {
    // With a listener the canvas leaves its tool alone; it changes only if the listener calls
    // SetNormalTool. The scroll and zoom tools work alike.
    listener ? listener->OnSwitchToNormalTool() : SetNormalTool();
}

void uiCanvas::SwitchToScrollTool() {
    listener ? listener->OnSwitchToScrollTool() : SetScrollTool();
}

void uiCanvas::SwitchToZoomTool() {
    listener ? listener->OnSwitchToZoomTool() : SetZoomTool();
}

void uiCanvas::OnToolButtonClick(wxCommandEvent&) {
    // After kZoomTool the remainder is 0, which starts the cycle again. A tool outside the cycle
    // is kept. The button sets the tool directly, without asking the listener.
    const bool inCycle = currentTool >= kNormalTool && currentTool <= kZoomTool;
    SetTool(inCycle ? (currentTool + 1) % (kZoomTool + 1) : currentTool);
    SetFocus();
}
