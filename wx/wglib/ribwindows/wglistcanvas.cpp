#include "wx/wglib/ribwindows/wglistcanvas.h"

#include <wx/msgdlg.h>
#include <wx/scopeguard.h>
#include <wx/settings.h>

#include "common/commands/statement.h"
#include "common/process/ktrun.h"
#include "ui/canvas/classdata.h"
#include "ui/canvas/uilayer.h"
#include "ui/toolkit/wxtext.h"
#include "wx/wglib/frames/wgframes.h"

namespace {

/// A stack has no width to speak of, so its menus offer no aspect ratio.
UICClassData& BackgroundStyle(bool isStack) {
    static UICClassData styles[2];
    UICClassData& style = styles[isStack];
    style.brush = wxBrush(wxSystemSettings::GetColour(wxSYS_COLOUR_LISTBOX));
    if (style.getMenu().GetMenuItemCount() == 0) uiCanvas::AddCommonMenus(style.getMenu(), !isStack);
    return style;
}

}  // namespace

wgListCanvas::wgListCanvas(wgNodeFrame& frame, const Kind& kind)
    : uiCanvas(&frame, wxDefaultPosition, wxDefaultSize, 0, false), frame_(frame), kind_(kind) {
    setBackgroundUICClass(BackgroundStyle(kind.isStack));
    setRulerLabels(wxString::FromUTF8("µm"), wxString::FromUTF8("µm"));
    EnableRulers(!kind.isStack, true);
    EnableScrollBars(!kind.isStack, true);
    setNoXScale(kind.isStack);

    CreateDefaultLayers();
    if (kind.isStack)
        GetItemLayer().setYOrdered(false);
    else
        GetItemLayer().setXOrdered(false);
    SetSelectTool();
}

// The picture

void wgListCanvas::ShowItems(std::vector<std::unique_ptr<UICObject>> items, double width, double height) {
    uiLayer& layer = GetItemLayer();
    const int cursor = layer.getCursorPosn();
    PlaceCursor(0, 0);
    layer.ClearObjects();

    if (width > 0 && height > 0 && std::isfinite(width) && std::isfinite(height)) {
        for (std::unique_ptr<UICObject>& item : items) layer.AddObject(item.release(), true);
        setUsrRect({0, height, width, 0});
    }
    PlaceCursor(cursor, cursor);
    Refresh();
}

void wgListCanvas::PlaceCursor(int anchor, int cursor) {
    isPlacingCursor_ = true;
    GetItemLayer().SetObjListCursors(anchor, cursor);
    isPlacingCursor_ = false;
}

void wgListCanvas::DrawTempObjects(wxDC* dc, bool withSelections) {
    uiCanvas::DrawTempObjects(dc, withSelections);
    if (!dc || !IsListEmpty()) return;
    const wxDCFontChanger font(*dc, GetFont());
    const wxDCTextColourChanger grey(*dc, wxSystemSettings::GetColour(wxSYS_COLOUR_GRAYTEXT));
    dc->DrawLabel(ToWx(ktFormat("No %ss yet.\nClick here and press Ctrl+N.", kind_.item)), areaRect, wxALIGN_CENTRE);
}

void wgListCanvas::DoPaint(wxDC* dc, RectT<int> target, bool colour, bool wholeWindow, bool noDoubleBuffer) {
    wxON_BLOCK_EXIT_SET(backgroundClassData, backgroundClassData);
    backgroundClassData = nullptr;
    uiCanvas::DoPaint(dc, target, colour, wholeWindow, noDoubleBuffer);
}

// Edits

std::vector<int> wgListCanvas::GetSelectedItems() const {
    std::vector<int> positions;
    for (int position = 1; position <= GetItemLayer().getNumObjects(); ++position)
        if (GetItemLayer().getObject(position)->IsSelected()) positions.push_back(position);
    return positions;
}

/// Such as "path.copyslices(2,3)". False without positions.
bool wgListCanvas::RunOnItems(const char* verb, const std::vector<int>& positions) {
    const KTString path = GetListPath();
    if (path.Empty() || positions.empty()) return false;
    KTString list = "";
    for (const int position : positions) list += ktFormat(list.Empty() ? "%d" : ",%d", position);
    return wgNodeFrame::Run(Call(path, ktFormat("%s%ss", verb, kind_.item), Verbatim(list)));
}

/// The cursor goes behind what was added.
void wgListCanvas::FinishEdit(int position, int added) {
    frame_.RefreshNow();
    PlaceCursor(position - 1 + added, position - 1 + added);
    OnItemsEdited(position);
}

void wgListCanvas::InsertItem() {
    const KTString path = GetListPath();
    const int position = GetItemLayer().getInsertPosn();
    if (!path.Empty() && wgNodeFrame::Run(Call(path, ktFormat("insert%s", kind_.item), position)))
        FinishEdit(position, 1);
}

void wgListCanvas::CopyItems() {
    RunOnItems("copy", GetSelectedItems());
}

void wgListCanvas::CutItems() {
    RemoveSelectedItems("cut");
}

void wgListCanvas::DeleteItems() {
    if (GetSelectedItems().empty()) return;
    const wxWeakRef<wxWindow> alive(this);
    const int answer = wxMessageBox(kind_.deleteQuestion, "SOLVARIX", wxOK | wxCANCEL | wxICON_QUESTION, &frame_);
    if (alive && answer == wxOK) RemoveSelectedItems("delete");
}

void wgListCanvas::RemoveSelectedItems(const char* verb) {
    const std::vector<int> selected = GetSelectedItems();
    if (RunOnItems(verb, selected)) FinishEdit(selected.front(), 0);
}

void wgListCanvas::PasteItems() {
    const int count = CountClipboardItems();
    std::vector<int> replaced = GetSelectedItems();
    const int position = replaced.empty() ? GetItemLayer().getInsertPosn() : replaced.front();
    if (count == 0 || !RunOnItems("paste", {position})) return;

    for (int& moved : replaced) moved += count;
    RunOnItems("delete", replaced);
    if (!error) FinishEdit(position, count);
}

// Input

void wgListCanvas::RunEdit(const std::function<void()>& edit) {
    if (running || !frame_.getProjectNode()) return;
    frame_.RefreshNow();  // no position may count in a list that has changed since
    edit();
    error.display();
}

void wgListCanvas::OnKey(wxKeyEvent& event) {
    switch (event.GetKeyCode()) {
        case WXK_CONTROL_N: return RunEdit([this] { InsertItem(); });
        case WXK_CONTROL_C: return RunEdit([this] { CopyItems(); });
        case WXK_CONTROL_X: return RunEdit([this] { CutItems(); });
        case WXK_CONTROL_V: return RunEdit([this] { PasteItems(); });
        case WXK_CONTROL_D:
        case WXK_DELETE: return RunEdit([this] { DeleteItems(); });
        default: return uiCanvas::OnKey(event);
    }
}

void wgListCanvas::OnMouseEvent(wxMouseEvent& event, PointT<double>& userPoint) {
    if (!(event.RightDown() && error)) uiCanvas::OnMouseEvent(event, userPoint);
}
