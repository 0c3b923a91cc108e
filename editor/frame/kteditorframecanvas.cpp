#include "editor/frame/kteditorframecanvas.h"

#include "common/process/ktrun.h"
#include "editor/frame/backgroundviews.h"
#include "editor/frame/kteditorframe.h"
#include "ui/canvas/uilayer.h"
#include "ui/toolkit/papercolours.h"

namespace {

constexpr int kPositionField = 2;

bool IsLeftByAnObject(const wxMenuItem& item) {
    return item.GetId() >= kCmdFirstObjectCommand && item.GetId() <= kCmdLastObjectCommand;
}

/// The toolkit is silent when the pointer leaves during a drag or over an open menu.
bool IsLeaving(const wxMouseEvent& event, const wxRect& canvas) {
    return event.Leaving() || event.RightDown() || (event.ButtonUp() && !canvas.Contains(event.GetPosition()));
}

}  // namespace

ktEditorFrameCanvas::ktEditorFrameCanvas(ktEditorFrame& frame)
    : uiCanvas(&frame, wxDefaultPosition, wxDefaultSize, 0, false), frame_(frame) {
    Bind(wxEVT_SYS_COLOUR_CHANGED, [this](wxSysColourChangedEvent& event) {
        event.Skip();
        if (backgroundClassData) backgroundClassData->brush = wxBrush(ktGetCanvasGroundColour());
        Refresh();
    });
}

wxMenu* ktEditorFrameCanvas::GetBackgroundRightClickMenu(const PointT<double>& point) {
    constexpr std::size_t kFirstAdded = 2;
    wxMenu* menu = uiCanvas::GetBackgroundRightClickMenu(point);
    if (!menu || std::none_of(menu->GetMenuItems().begin(), menu->GetMenuItems().end(),
                              [](const wxMenuItem* item) { return IsLeftByAnObject(*item); }))
        return menu;
    while (menu->GetMenuItemCount() > kFirstAdded) {
        wxMenuItem* item = menu->FindItemByPosition(kFirstAdded);
        if (!item->IsSeparator() && !IsLeftByAnObject(*item)) break;
        menu->Destroy(item);
    }
    return menu;
}

void ktEditorFrameCanvas::OnKeyDown(wxKeyEvent& event) {
    if (running) return;
    event.GetKeyCode() == WXK_ESCAPE ? OnEscape() : uiCanvas::OnKeyDown(event);
}

/// Each press takes back one thing: the drag, else the tool, else the selection.
void ktEditorFrameCanvas::OnEscape() {
    if (frame_.IsDragging())
        frame_.CancelDrag();
    else if (frame_.GetCurrentTool() != kCmdSelectTool)
        frame_.OnSwitchToNormalTool();
    else
        UnselectAll();
}

void ktEditorFrameCanvas::OnMouseEvent(wxMouseEvent& event, PointT<double>& userPoint) {
    if (!frame_.GetDevice()) return;  // closed, and not yet deleted
    if (event.Moving() || event.Dragging()) ShowPosition(wxString::Format("(%.3f, %.3f)", userPoint.x, userPoint.y));
    if (IsLeaving(event, GetClientRect())) ShowPosition({});
    uiCanvas::OnMouseEvent(event, userPoint);
}

void ktEditorFrameCanvas::ShowPosition(const wxString& text) {
    wxStatusBar* bar = frame_.GetStatusBar();
    if (bar && bar->GetFieldsCount() == kPositionField + 1) bar->SetStatusText(text, kPositionField);
}

void ktEditorFrameCanvas::DoPaint(wxDC* dc, RectT<int> target, bool colour, bool wholeWindow, bool noDoubleBuffer) {
    const ktPaperColours paper;
    const wxBrush onScreen = std::exchange(backgroundClassData->brush, *wxWHITE_BRUSH);
    uiCanvas::DoPaint(dc, target, colour, wholeWindow, noDoubleBuffer);
    backgroundClassData->brush = onScreen;
}

bool ktEditorFrameSelectionEditor::OnLeftDoubleClick(wxMouseEvent& event, PointT<double>& point) {
    uiObjRef found;
    if (!event.HasAnyModifiers()) getCanvas().FindObject(found, point, uiCanvas::kAllLayers, uiLayer::kVisible);
    const auto* view = dynamic_cast<uiAppPlacedObject*>(found.object);
    if (!view || !frame_.HasViewFrame(view->GetAppObject())) return uiSelectionEditor::OnLeftDoubleClick(event, point);
    frame_.ShowViewFrame(view->GetAppObject());
    return true;
}
