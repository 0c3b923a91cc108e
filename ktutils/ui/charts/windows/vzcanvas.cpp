// The widgets of a chart canvas, their picture and its commands. The mouse is in vzcanvasmouse.cpp.

#include "ui/charts/windows/vzcanvas.h"

#include <wx/dcclient.h>
#include <wx/dcmemory.h>
#include <wx/settings.h>

#include <algorithm>

#include "common/errors/kterror.h"
#include "common/text/ktstring.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/engine/vzmenu.h"
#include "ui/charts/windows/vzframe.h"
#include "ui/charts/windows/vzoverlay.h"
#include "ui/dialogs/ddialogb.h"
#include "ui/printing/export.h"
#include "ui/printing/print.h"

namespace {

// Leaves no room for an alpha channel, so the picture covers what is under it.
constexpr int kOpaqueDepth = 24;

// The comparisons are strict: places that only share an edge, such as 0 to 0.5 and 0.5 to 1, do
// not overlap.
bool Overlap(const RectT<double>& a, const RectT<double>& b) {
    return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

// The widget may have no popup menu, or one without this item; then nothing happens.
void ShowMaximiseState(vzPlotraneW& widget) {
    wxMenuItem* item = widget.GetPopupMenu() ? widget.GetPopupMenu()->FindItem(kvzCmMaximise) : nullptr;
    if (!item) return;
    item->SetItemLabel(widget.widgCon.maximised ? "&Restore size" : "&Maximise");
    if (item->IsCheckable()) item->Check(widget.widgCon.maximised);
}

}  // namespace

// clang-format off
wxBEGIN_EVENT_TABLE(vzCanvas, wxScrolledWindow)
    EVT_MENU_RANGE(1, 999999, vzCanvas::OnCommand)
    EVT_PAINT(vzCanvas::OnPaint)
    EVT_SIZE(vzCanvas::OnSize)
    EVT_MOUSE_EVENTS(vzCanvas::OnMouseEvent)
    EVT_MOUSE_CAPTURE_LOST(vzCanvas::OnCaptureLost)
    EVT_KEY_DOWN(vzCanvas::OnKeyDown)
    EVT_KEY_UP(vzCanvas::OnKeyUp)
wxEND_EVENT_TABLE();
// clang-format on

vzCanvas::vzCanvas(wxWindow* parent, int width, int height, int x, int y)
    : vzCanvas(parent, wxID_ANY, wxPoint(x, y), wxSize(width, height)) {}

vzCanvas::vzCanvas(wxPanel* panel, int width, int height, int x, int y)
    : vzCanvas(panel, wxID_ANY, wxPoint(x, y), wxSize(width, height), wxBORDER_SUNKEN) {}

vzCanvas::vzCanvas(wxWindow* parent, int id, const wxPoint& position, const wxSize& size, long style)
    : wxScrolledWindow(parent, id, position, size, style) {
    // The toolkit then does not erase the window before a paint event, which avoids flicker;
    // OnPaint must fill the whole area itself.
    SetBackgroundStyle(wxBG_STYLE_PAINT);
}

vzCanvas::~vzCanvas() {
    // Must come first: with it set, the DiscardPicture calls in RemoveWidget no longer ask for a
    // repaint, and DoPaint does nothing.
    closing_ = true;
    while (!nodes_.empty()) RemoveWidget(nodes_.front().widget);
    LetGoOfMouse();
}

// Widgets

bool vzCanvas::InsertWidget(vzPlotraneW* widget, bool owned, float x1, float y1, float x2, float y2) {
    // On false nothing has been taken over, so a widget passed as owned still belongs to the
    // caller.
    if (!widget || widget->getCanvas()) return false;
    // The newest widget goes to the front, and VisibleWidgets keeps this order for painting and
    // for the search by position.
    nodes_.insert(nodes_.begin(), {widget, std::unique_ptr<vzPlotraneW>(owned ? widget : nullptr)});
    if (!GetCurWidget()) current_ = widget;

    // An empty or reversed rectangle falls back on the container's default place.
    widget->widgCon = x1 < x2 && y1 < y2 ? vzWidgetContainer{this, x1, y1, x2, y2} : vzWidgetContainer{this};
    widget->SetMessageParent(GetParent());
    DiscardPicture();
    return true;
}

// Places 1 to 4 are the quarters, row by row. Place 3 is odd and above 2, so it starts at left 0
// and top 0.5, the lower left. Any other number means the whole canvas.
bool vzCanvas::InsertWidget(vzPlotraneW* widget, bool owned, int place) {
    if (place < 1 || place > 4) return InsertWidget(widget, owned, 0, 0, 1, 1);
    const float left = place % 2 ? 0 : 0.5f;
    const float top = place <= 2 ? 0 : 0.5f;
    return InsertWidget(widget, owned, left, top, left + 0.5f, top + 0.5f);
}

bool vzCanvas::RemoveWidget(vzPlotraneW* widget) {
    // Only the address is compared, so a widget that is already destroyed can still be taken off
    // the list.
    const auto node = std::ranges::find(nodes_, widget, &Node::widget);
    if (node == nodes_.end()) return false;

    // The tool, the maximised state and a drag all refer to the widget and must let go of it while
    // it still exists.
    if (tool_ && &tool_->GetWidget() == widget) setUiTool(nullptr);
    if (maximised_ == widget) SetMaximised(nullptr);
    if (current_ == widget) {
        AbandonDrag();
        current_ = nullptr;
    }
    if (vzPlotraneW::ValidObject(widget)) Release(*widget);

    // An owned widget is deleted when this local goes out of scope, after the node is gone and the
    // picture discarded.
    const std::unique_ptr<vzPlotraneW> owned = std::move(node->owner);
    nodes_.erase(node);
    DiscardPicture();
    return true;
}

void vzCanvas::Release(vzPlotraneW& widget) {
    // The frame must not keep a menu bar that belongs to a widget leaving the canvas.
    if (wxMenuBar* bar = widget.GetMenuBar(); bar && bar->IsAttached()) bar->GetFrame()->SetMenuBar(nullptr);
    widget.setCanvas(nullptr);
    widget.SetMessageParent(nullptr);
}

// The current widget may have been destroyed elsewhere, so callers ask here before they use
// current_.
vzPlotraneW* vzCanvas::GetCurWidget() const {
    return vzPlotraneW::ValidObject(current_) ? current_ : nullptr;
}

std::vector<vzPlotraneW*> vzCanvas::VisibleWidgets() const {
    std::vector<vzPlotraneW*> visible;
    for (const Node& node : nodes_) {
        // While a widget is maximised the others count as invisible. Destroyed widgets stay in the
        // list until they are removed, and are passed over here.
        if ((maximised_ && node.widget != maximised_) || !vzPlotraneW::ValidObject(node.widget)) continue;
        // A widget that names another canvas ends the search; the ones found before it are still
        // returned.
        if (node.widget->getCanvas() != this) {
            vzError("widget registration has been corrupted!", vzFrame::MostRecent());
            break;
        }
        visible.push_back(node.widget);
    }
    return visible;
}

// Compares fractions of the client area, with the edges left out. In a canvas 400 wide, x = 200
// gives exactly 0.5 and hits neither the left nor the right half.
vzPlotraneW* vzCanvas::GetWidget(int x, int y) const {
    const RectT<int> layout = LayoutRect();
    const double fx = static_cast<double>(x) / layout.Width(), fy = static_cast<double>(y) / layout.Height();
    for (vzPlotraneW* widget : VisibleWidgets()) {
        const vzWidgetContainer& place = widget->widgCon;
        if (place.maximised || (place.x1 < fx && fx < place.x2 && place.y1 < fy && fy < place.y2)) return widget;
    }
    return nullptr;
}

// A point outside all widgets leaves the current one as it is.
void vzCanvas::SetCurWidget(int x, int y) {
    if (vzPlotraneW* widget = GetWidget(x, y)) current_ = widget;
}

// At least one pixel each way, because the size is used as a divisor and as the size of the
// bitmap.
RectT<int> vzCanvas::LayoutRect() const {
    const wxSize size = GetClientSize();
    return {0, 0, std::max(size.x, 1), std::max(size.y, 1)};
}

PointT<int> vzCanvas::ToUnits(const vzPlotraneW& widget, const wxPoint& pixel) const {
    const RectT<int> layout = LayoutRect();
    const RectT<double> place = widget.widgCon.Fraction();
    const auto convert = [](int at, int pixels, double from, double to, int units) {
        // Measures from the widget's first whole pixel to the middle of the given one. For a
        // canvas 401 wide and a place from 0.5 to 1, pixel 200 gives 200.5 - 200 = 0.5; with 1000
        // units across 200.5 pixels that is about 2.49 before ToUnit.
        const double middleOfPixel = at + 0.5 - std::trunc(pixels * from);
        return vzPlotraneW::ToUnit(middleOfPixel * units / (pixels * (to - from)));
    };
    return {convert(pixel.x, layout.Width(), place.left, place.right, widget.UnitWidth()),
            convert(pixel.y, layout.Height(), place.top, place.bottom, widget.UnitHeight())};
}

void vzCanvas::SetMaximised(vzPlotraneW* widget) {
    // Visits the old widget, then the new one. Going from A to B clears the flag of A and sets
    // that of B; with null only A is changed.
    for (vzPlotraneW* changed : {std::exchange(maximised_, widget), widget}) {
        if (!vzPlotraneW::ValidObject(changed)) continue;
        changed->widgCon.maximised = changed == widget;
        ShowMaximiseState(*changed);
    }
    Refresh(false);
}

void vzCanvas::SetZoom(float zx, float zy) {
    // Factors below 1 are raised to 1, so 0.5 becomes 1 while 2 stays.
    zoom_ = {std::max(zx, 1.0f), std::max(zy, 1.0f)};
    Refresh(false);
}

// Painting

void vzCanvas::OnSize(wxSizeEvent& event) {
    DiscardPicture();
    event.Skip();
}

void vzCanvas::OnPaint(wxPaintEvent&) {
    wxPaintDC dc(this);
    dc.SetBackground(*wxWHITE_BRUSH);
    dc.Clear();
    RectT<int> target = LayoutRect();
    // DoPaint recognises the window by this pointer, so it is set only while the paint event's
    // context exists.
    windowDC_ = &dc;
    DoPaint(&dc, target, false);
    windowDC_ = nullptr;
}

void vzCanvas::DoPaint(wxDC* dc, RectT<int>& target, bool mono) {
    if (closing_) return;
    const bool onScreen = dc == windowDC_;
    // The window gets the stored bitmap, which saves replaying the charts at each paint event.
    // Other targets get the charts painted afresh instead of a copy of screen pixels.
    if (onScreen)
        dc->DrawBitmap(GetPicture(), 0, 0);
    else
        PaintWidgets(*dc, target, mono, false);
    PaintMarks(*dc, target, onScreen);
}

// The callback for DoPrint and DoExport. `canvas` must point to a vzCanvas, since the cast does
// not check it.
void vzCanvas::PaintOnPaper(wxDC& dc, void* canvas, RectT<int>& target, bool mono) {
    auto& drawn = *static_cast<vzCanvas*>(canvas);
    RectT<int> place = ktFitInto(target, drawn.proportions_);
    drawn.DoPaint(&dc, place, mono);
}

void vzCanvas::PaintWidgets(wxDC& dc, const RectT<int>& target, bool mono, bool onScreen) {
    const vzMappingKeeper keeper(dc);
    for (vzPlotraneW* widget : VisibleWidgets()) {
        widget->SetMonochrome(mono);
        widget->SetupDC(&dc, target, widget->widgCon.Fraction());
        widget->DrawingState().onScreen = onScreen;
        widget->DoPaint(&dc);
        // Monochrome is meant for this one painting; left on, it would also affect the next one on
        // the screen.
        widget->SetMonochrome(false);
    }
}

// Marks go over the picture and not into it, so they can change without the charts being painted
// again. The tool's overlay also goes on paper; cross-hairs and the rubber bands of a drag are for
// the screen only.
void vzCanvas::PaintMarks(wxDC& dc, const RectT<int>& target, bool onScreen) {
    const vzMappingKeeper keeper(dc);
    for (vzPlotraneW* widget : VisibleWidgets()) {
        widget->SetupDC(&dc, target, widget->widgCon.Fraction());
        if (tool_ && &tool_->GetWidget() == widget) tool_->DrawOverlay(&dc);
        if (!onScreen) continue;

        if (widget->HasAxisPanels()) widget->DrawPanelCrossHair(&dc);
        if (widget != current_ || !dragging_) continue;
        if (annotation_) annotation_->DrawRubberBand(dc, *widget);
        if (rotation_) rotation_->Update(&dc, *widget, lastPoint_, lastPoint_, false, true);
    }
}

// Forgets what the bitmap shows, which makes the next GetPicture paint all widgets again. The
// bitmap itself is kept for reuse.
void vzCanvas::DiscardPicture() {
    painted_.reset();
    if (!closing_) Refresh(false);
}

bool vzCanvas::CanContinuePicture(const std::vector<Painted>& now) const {
    const auto continues = [&](const Painted& before, const Painted& after) {
        if (before.widget != after.widget || before.place != after.place) return false;
        if (before.mark == after.mark) return true;
        // What is added to a widget must not come to lie over those that are painted after it.
        const auto covers = [&](const Painted& other) { return &other > &after && Overlap(other.place, after.place); };
        // Both elements lie in `now`, so a higher address means painted later. If A and B overlap
        // and B is painted after A, additions to B can be painted on top, but additions to A need
        // a full repaint.
        return after.widget->Instructions().Continues(before.mark) && std::ranges::none_of(now, covers);
    };
    // Lists of different length are never equal, so a widget that has come or gone also leads to a
    // full repaint.
    return painted_ && std::ranges::equal(*painted_, now, continues);
}

wxBitmap& vzCanvas::GetPicture() {
    const RectT<int> layout = LayoutRect();
    const wxSize size(layout.Width(), layout.Height());
    // The scale factor can change without the size, for instance on another monitor. A new bitmap
    // has no usable content, so the record of what was painted goes too.
    if (!picture_.IsOk() || picture_.GetLogicalSize() != size || picture_.GetScaleFactor() != GetContentScaleFactor()) {
        picture_.CreateWithDIPSize(size, GetContentScaleFactor(), kOpaqueDepth);
        painted_.reset();
    }

    std::vector<Painted> now;
    for (vzPlotraneW* widget : VisibleWidgets())
        now.push_back({widget, widget->widgCon.Fraction(), widget->Instructions().End()});

    if (CanContinuePicture(now)) {
        for (std::size_t i = 0; i < now.size(); ++i) {
            // Only widgets with a new end mark are touched, and only their instructions since the
            // old mark are painted. A long chart that grows point by point is thus not replayed
            // from its start.
            const auto& [widget, place, mark] = (*painted_)[i];
            if (mark == now[i].mark) continue;
            wxMemoryDC dc(picture_);
            widget->SetupDC(&dc, layout, place);
            widget->PaintSince(&dc, mark);
        }
    } else {
        wxMemoryDC dc(picture_);
        dc.SetBackground(now.empty() ? wxBrush(wxSystemSettings::GetColour(wxSYS_COLOUR_WINDOW)) : *wxWHITE_BRUSH);
        dc.Clear();
        PaintWidgets(dc, layout, false, true);
    }
    // Stored after either branch, as the state that the next call compares with.
    painted_ = std::move(now);
    return picture_;
}

// Commands

void vzCanvas::OnCommand(wxCommandEvent& event) {
    // An unhandled command is skipped so that the toolkit goes on looking for a handler.
    if (!RouteCommand(event.GetId())) event.Skip();
}

// The canvas comes first and the current widget second, so a widget never sees the commands listed
// in DoCommand by this route.
bool vzCanvas::RouteCommand(int id) {
    return DoCommand(id) || (GetCurWidget() && current_->DoCommand(id));
}

bool vzCanvas::DoCommand(int id) {
    switch (id) {
        case kvzCmPrint: CmVZPrint(); break;
        case kvzCmPrintSetup: CmVZPrintSetup(); break;
        case kvzCmAddText: CmVZAddText(); break;
        case kvzCmAddLine: CmVZAddLine(); break;
        case kvzCmAddArrow: CmVZAddArrow(); break;
        case kvzCmUndo: CmVZUndo(); break;
        case kvzCmDrawOptions: CmVZOptions(); break;
        case kvzCmExportImage: CmVZExport(); break;
        case kvzCmMaximise: CmVZMaximiseWidget(); break;
        default: return false;
    }
    return true;
}

// Works as a switch: if any widget is maximised it is restored, even when another one is current.
void vzCanvas::CmVZMaximiseWidget() {
    SetMaximised(maximised_ ? nullptr : GetCurWidget());
}

void vzCanvas::CmVZUndo() {
    // The undone strokes are already in the bitmap and cannot be painted away, so the picture is
    // rebuilt, but only if something was undone.
    if (GetCurWidget() && current_->Instructions().Undo()) DiscardPicture();
}

void vzCanvas::CmVZOptions() {
    if (GetCurWidget()) vzEditDrawOptions(GetParent(), *current_);
}

// Asks for the settings, and prints only when the dialog ends with OK. The overload below takes
// the same values without asking.
void vzCanvas::CmVZPrint() {
    int width = 0, height = 0, xOffset = 0, yOffset = 0, colour = 0;
    bool eject = false, stack = false;
    if (PrintDlgFunc(GetParent(), &width, &height, &xOffset, &yOffset, &colour, &eject, &stack) != kDialogOk) return;
    const ErrorSetAside earlier;
    CmVZPrint(width, height, xOffset, yOffset, colour, eject, stack);
    error.display();
}

void vzCanvas::CmVZPrint(int width, int height, int xOffset, int yOffset, int colour, bool eject, bool stack) {
    DoPrint(PaintOnPaper, this, width, height, xOffset, yOffset, colour, eject, stack);
}

void vzCanvas::CmVZExport() {
    KTString file;
    int format = 0, colour = 0, width = 0, height = 0;
    bool toFile = false;
    if (ExportDlgFunc(GetParent(), file, &format, &colour, &width, &height, &toFile) != kDialogOk) return;
    const ErrorSetAside earlier;
    CmVZExport(file, format, colour, width, height, toFile);
    error.display();
}

void vzCanvas::CmVZExport(const char* file, int format, int colour, int width, int height, bool toFile) {
    // Without a positive width in proportions_ the usual size is taken for vector formats.
    const SizeT<int> vectorSize = proportions_.width > 0 ? proportions_ : ktUsualVectorSize;
    DoExport(PaintOnPaper, this, file, format, colour, width, height, toFile, vectorSize);
}
