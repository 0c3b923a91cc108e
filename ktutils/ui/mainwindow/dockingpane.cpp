#include "ui/mainwindow/dockingpane.h"

#include <wx/dcclient.h>
#include <wx/image.h>
#include <wx/mdi.h>
#include <wx/settings.h>

#include <algorithm>
#include <array>

#include "ui/toolkit/theme.h"

namespace {

constexpr int kSashWidth = 5;
constexpr int kGap = 2;  ///< around the decorations
constexpr int kGhostBorder = 6;
constexpr int kSnapMargin = 2;
constexpr int kFullLength = 2000;  ///< of a pane along its side; the layout cuts it to fit
/// Neither a pane nor the room beside it becomes thinner.
constexpr int kLeastThickness = 100;

bool IsLeftOrRight(wxLayoutAlignment side) {
    return side == wxLAYOUT_LEFT || side == wxLAYOUT_RIGHT;
}

wxSashEdgePosition EdgeFacingMiddle(wxLayoutAlignment side) {
    switch (side) {
        case wxLAYOUT_TOP: return wxSASH_BOTTOM;
        case wxLAYOUT_LEFT: return wxSASH_RIGHT;
        case wxLAYOUT_RIGHT: return wxSASH_LEFT;
        default: return wxSASH_TOP;
    }
}

wxLayoutAlignment OppositeOf(wxLayoutAlignment side) {
    if (IsLeftOrRight(side)) return side == wxLAYOUT_LEFT ? wxLAYOUT_RIGHT : wxLAYOUT_LEFT;
    return side == wxLAYOUT_TOP ? wxLAYOUT_BOTTOM : wxLAYOUT_TOP;
}

/// The part of `area` that lies within `thickness` of one of its sides.
wxRect StripAlong(wxLayoutAlignment side, const wxRect& area, int thickness) {
    switch (side) {
        case wxLAYOUT_TOP: return {area.x, area.y, area.width, thickness};
        case wxLAYOUT_LEFT: return {area.x, area.y, thickness, area.height};
        case wxLAYOUT_RIGHT: return {area.x + area.width - thickness, area.y, thickness, area.height};
        default: return {area.x, area.y + area.height - thickness, area.width, thickness};
    }
}

/// How far the point lies inside `area`, seen from one of its sides; negative beyond that side.
int DepthFrom(wxLayoutAlignment side, const wxRect& area, const wxPoint& point) {
    switch (side) {
        case wxLAYOUT_TOP: return point.y - area.y;
        case wxLAYOUT_LEFT: return point.x - area.x;
        case wxLAYOUT_RIGHT: return area.GetRight() - point.x;
        default: return area.GetBottom() - point.y;
    }
}

std::array<wxRect, 4> BarsOfOutline(wxRect outline) {
    outline.Inflate(kGhostBorder / 2);
    return {StripAlong(wxLAYOUT_TOP, outline, kGhostBorder), StripAlong(wxLAYOUT_BOTTOM, outline, kGhostBorder),
            StripAlong(wxLAYOUT_LEFT, outline, kGhostBorder), StripAlong(wxLAYOUT_RIGHT, outline, kGhostBorder)};
}

/// The theme's face colour, moved towards its text colour.
wxColour Ink(double strength) {
    return ktMixColours(wxSystemSettings::GetColour(wxSYS_COLOUR_3DFACE),
                        wxSystemSettings::GetColour(wxSYS_COLOUR_BTNTEXT), strength);
}

wxBrush CheckeredBrush(const wxColour& colour) {
    constexpr int kSize = 8;
    wxImage pattern(kSize, kSize);
    pattern.InitAlpha();
    pattern.SetRGB(wxRect(0, 0, kSize, kSize), colour.Red(), colour.Green(), colour.Blue());
    for (int y = 0; y < kSize; ++y)
        for (int x = y % 2; x < kSize; x += 2) pattern.SetAlpha(x, y, wxALPHA_TRANSPARENT);
    return wxBrush(wxBitmap(pattern));
}

}  // namespace

wxIMPLEMENT_ABSTRACT_CLASS(wxNewSashLayoutWindow, wxSashLayoutWindow);

// The toolkit's own painting and dragging of sashes are not used: its guide line cannot be drawn on this platform.
wxNewSashLayoutWindow::wxNewSashLayoutWindow(wxWindow* parent, wxWindowID id, const wxPoint& position,
                                             const wxSize& size, long style, const wxString& name)
    : wxSashLayoutWindow(parent, id, position, size, style, name), style_(style) {
    using Self = wxNewSashLayoutWindow;
    Bind(wxEVT_PAINT, &Self::OnPaint, this);
    Bind(wxEVT_SIZE, &Self::OnSize, this);
    Bind(wxEVT_LEFT_DOWN, &Self::OnLeftDown, this);
    Bind(wxEVT_MOTION, &Self::OnMotion, this);
    Bind(wxEVT_LEFT_UP, &Self::OnLeftUp, this);
    Bind(wxEVT_LEAVE_WINDOW, &Self::OnLeave, this);
    Bind(wxEVT_MOUSE_CAPTURE_LOST, [this](wxMouseCaptureLostEvent&) { EndGesture(); });
    Bind(wxEVT_CALCULATE_LAYOUT, &Self::OnNoteRoom, this);
    Bind(wxEVT_QUERY_LAYOUT_INFO, &Self::OnQueryThickness, this);
}

// Layout

bool wxNewSashLayoutWindow::IsVertical() const {
    return IsLeftOrRight(GetAlignment());
}

void wxNewSashLayoutWindow::ChangeEdgePosition(wxLayoutAlignment side) {
    for (const wxSashEdgePosition edge : {wxSASH_TOP, wxSASH_RIGHT, wxSASH_BOTTOM, wxSASH_LEFT})
        SetSashVisible(edge, edge == EdgeFacingMiddle(side));
    SetAlignment(side);
    SetOrientation(IsLeftOrRight(side) ? wxLAYOUT_VERTICAL : wxLAYOUT_HORIZONTAL);
    PlaceContent();
}

void wxNewSashLayoutWindow::HandleSashDrag(wxSashEvent& event) {
    const wxRect dragged = event.GetDragRect();
    SetDefaultSize(IsVertical() ? wxSize(dragged.width, kFullLength) : wxSize(kFullLength, dragged.height));
    RelayoutParent();
}

void wxNewSashLayoutWindow::RelayoutParent() {
    wxLayoutAlgorithm layout;
    if (auto* mdiFrame = dynamic_cast<wxMDIParentFrame*>(GetParent()))
        layout.LayoutMDIFrame(mdiFrame);
    else
        layout.LayoutWindow(GetParent(), clientWindow_);
    GetParent()->Refresh();
}

void wxNewSashLayoutWindow::OnNoteRoom(wxCalculateLayoutEvent& event) {
    room_ = event.GetRect().GetSize();
    event.Skip();
}

/// The toolkit gives up the whole layout when a pane does not fit, so the pane yields; its default size stays.
void wxNewSashLayoutWindow::OnQueryThickness(wxQueryLayoutInfoEvent& event) {
    OnQueryLayoutInfo(event);
    wxSize size = event.GetSize();
    int& thickness = IsVertical() ? size.x : size.y;
    const int room = IsVertical() ? room_.x : room_.y;
    thickness = std::min(thickness, std::max(room - kLeastThickness, room / 2));
    event.SetSize(size);
}

int wxNewSashLayoutWindow::GetThickness() const {
    return IsVertical() ? GetClientSize().x : GetClientSize().y;
}

wxRect wxNewSashLayoutWindow::GetSashlessRect() const {
    const auto sash = [this](wxSashEdgePosition edge) { return GetSashVisible(edge) ? kSashWidth : 0; };
    const wxSize size = GetClientSize();
    return {sash(wxSASH_LEFT), sash(wxSASH_TOP), size.x - sash(wxSASH_LEFT) - sash(wxSASH_RIGHT),
            size.y - sash(wxSASH_TOP) - sash(wxSASH_BOTTOM)};
}

wxRect wxNewSashLayoutWindow::GetInnerRect() const {
    const int border = GetExtraBorderSize();
    return GetSashlessRect().Deflate(IsVertical() ? wxSize(border, border + kGap) : wxSize(border + kGap, border));
}

wxRect wxNewSashLayoutWindow::CalcBoxArea(const wxRect& inner) const {
    const int x = IsVertical() ? inner.x + inner.width - GetBoxSize().x - kGap : inner.x;
    return {wxPoint(x, inner.y), GetBoxSize()};
}

wxRect wxNewSashLayoutWindow::CalcDragHintArea(const wxRect& inner) const {
    const int box = HasBox() ? GetBoxSize().x + kGap : 0;
    if (IsVertical()) return {inner.x + kGap, inner.y + kGap, inner.width - box - 2 * kGap, GetDragHintWidth()};
    return {inner.x + kGap, inner.y + box + kGap, GetDragHintWidth(), inner.height - box - 2 * kGap};
}

void wxNewSashLayoutWindow::OnSize(wxSizeEvent& /*event*/) {
    PlaceContent();
}

void wxNewSashLayoutWindow::PlaceContent() {
    Refresh();
    if (GetChildren().empty()) return;

    const int strip = HasBox() || HasDragHint() ? std::max(GetBoxSize().x, GetDragHintWidth()) + kGap : 0;
    const wxSize taken = IsVertical() ? wxSize(0, strip) : wxSize(strip, 0);
    const wxRect inner = GetInnerRect();
    wxSize size = inner.GetSize() - taken;
    size.IncTo({1, 1});
    GetChildren().front()->SetSize(wxRect(inner.GetPosition() + taken, size));
}

// Painting

void wxNewSashLayoutWindow::OnPaint(wxPaintEvent& /*event*/) {
    wxPaintDC dc(this);
    DrawDecorations(dc);
}

void wxNewSashLayoutWindow::DrawDecorations(wxDC& dc) {
    // A hairline where the pane meets the middle.
    const wxRect whole(GetClientSize());
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(Ink(0.18));
    dc.DrawRectangle(StripAlong(OppositeOf(GetAlignment()), whole, 1));

    const wxRect inner = GetInnerRect();
    if (HasBox()) DrawBox(dc, CalcBoxArea(inner));
    if (HasDragHint()) DrawDragHint(dc, CalcDragHintArea(inner));
}

void wxNewSashLayoutWindow::DrawBox(wxDC& dc, const wxRect& area) {
    if (boxHighlighted_) {
        dc.SetPen(*wxTRANSPARENT_PEN);
        dc.SetBrush(Ink(gesture_ == Gesture::kPressingBox ? 0.3 : 0.15));
        dc.DrawRoundedRectangle(area.Inflate(kGap, kGap), 3);
    }
    const wxRect cross = area.Deflate(kGap, kGap);
    dc.SetPen(Ink(boxHighlighted_ ? 1 : 0.7));
    dc.DrawLine(cross.GetTopLeft(), cross.GetBottomRight());
    dc.DrawLine(cross.GetBottomLeft(), cross.GetTopRight());
}

/// Two short rows of dots in the middle of the area.
void wxNewSashLayoutWindow::DrawDragHint(wxDC& dc, const wxRect& area) {
    constexpr int kDot = 2;
    constexpr int kPitch = 4;
    constexpr int kLength = 7 * kPitch + kDot;
    const wxSize size = IsVertical() ? wxSize(kLength, kPitch + kDot) : wxSize(kPitch + kDot, kLength);
    const wxRect grip = wxRect(size).CentreIn(area).Intersect(area);

    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(Ink(0.3));
    for (int x = grip.x; x < grip.GetRight(); x += kPitch)
        for (int y = grip.y; y < grip.GetBottom(); y += kPitch) dc.DrawRectangle(x, y, kDot, kDot);
}

void wxNewSashLayoutWindow::DrawGhostRect(wxDC& dc, const wxRect& ghost, bool moved) {
    const wxColour accent = wxSystemSettings::GetColour(wxSYS_COLOUR_HIGHLIGHT);
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(moved ? wxBrush(accent) : CheckeredBrush(accent));
    for (const wxRect& bar : BarsOfOutline(ghost)) dc.DrawRectangle(bar);
}

// The mouse

bool wxNewSashLayoutWindow::IsOnBox(const wxPoint& point) const {
    return HasBox() && CalcBoxArea(GetInnerRect()).Inflate(kGap).Contains(point);
}

void wxNewSashLayoutWindow::HighlightBox(bool highlight) {
    if (std::exchange(boxHighlighted_, highlight) != highlight) Refresh();
}

void wxNewSashLayoutWindow::ShowWhatIsUnder(const wxPoint& point) {
    HighlightBox(IsOnBox(point));
    if (GetSashlessRect().Contains(point))
        SetCursor(wxNullCursor);
    else
        SetCursor(wxCursor(IsVertical() ? wxCURSOR_SIZEWE : wxCURSOR_SIZENS));
}

void wxNewSashLayoutWindow::OnLeftDown(wxMouseEvent& event) {
    if (gesture_ != Gesture::kNone) return;
    const wxPoint point = event.GetPosition();
    if (!GetSashlessRect().Contains(point)) {
        gesture_ = Gesture::kResizing;
        sashOffset_ = GetThickness() - DepthFrom(GetAlignment(), wxRect(GetClientSize()), point);
    } else if (IsOnBox(point)) {
        gesture_ = Gesture::kPressingBox;
        boxHighlighted_ = true;
        Refresh();
    } else if (CanBeDragged()) {
        gesture_ = Gesture::kDragging;
        grip_ = point;
        target_ = GetAlignment();
        ghost_ = GetRect();
        SetCursor(wxCursor(wxCURSOR_SIZING));
        ShowGhost();
    } else {
        return;
    }
    CaptureMouse();
}

void wxNewSashLayoutWindow::OnMotion(wxMouseEvent& event) {
    const wxPoint point = event.GetPosition();
    switch (gesture_) {
        case Gesture::kNone: return ShowWhatIsUnder(point);
        case Gesture::kPressingBox: return HighlightBox(IsOnBox(point));
        case Gesture::kResizing: return ResizeTo(GetPosition() + point);
        case Gesture::kDragging: return DragTo(GetPosition() + point);
    }
}

void wxNewSashLayoutWindow::OnLeftUp(wxMouseEvent& event) {
    const Gesture ended = gesture_;
    if (ended == Gesture::kResizing) ResizeTo(GetPosition() + event.GetPosition());  // the last motion may be missing
    EndGesture();
    if (ended == Gesture::kPressingBox && IsOnBox(event.GetPosition())) {
        Hide();
        RelayoutParent();
    } else if (ended == Gesture::kDragging && target_ != GetAlignment()) {
        SetDefaultSize(ghost_.GetSize());
        ChangeEdgePosition(target_);
        RelayoutParent();
    }
}

void wxNewSashLayoutWindow::OnLeave(wxMouseEvent& /*event*/) {
    if (gesture_ != Gesture::kNone) return;
    HighlightBox(false);
    SetCursor(wxNullCursor);
}

void wxNewSashLayoutWindow::EndGesture() {
    gesture_ = Gesture::kNone;
    if (HasCapture()) ReleaseMouse();
    SetCursor(wxNullCursor);
    HighlightBox(false);
    for (wxWindow* bar : std::exchange(ghostBars_, {})) bar->Destroy();
}

void wxNewSashLayoutWindow::ResizeTo(const wxPoint& mouse) {
    const int thickness = std::max(DepthFrom(GetAlignment(), GetRect(), mouse) + sashOffset_, kLeastThickness);
    wxSashEvent event(GetId(), EdgeFacingMiddle(GetAlignment()));
    event.SetEventObject(this);
    event.SetDragStatus(wxSASH_STATUS_OK);
    event.SetDragRect(StripAlong(GetAlignment(), GetRect(), thickness));
    ProcessWindowEvent(event);
}

// Docking

wxRect wxNewSashLayoutWindow::GetAlignedRect(wxLayoutAlignment side) const {
    return StripAlong(side, wxRect(GetParent()->GetClientSize()), GetThickness());
}

/// The first side over which the ghost sticks out while the mouse is where the pane would lie.
std::optional<wxLayoutAlignment> wxNewSashLayoutWindow::FindSideUnder(const wxPoint& mouse) const {
    const wxRect parent(GetParent()->GetClientSize());
    for (const wxLayoutAlignment side : {wxLAYOUT_TOP, wxLAYOUT_BOTTOM, wxLAYOUT_LEFT, wxLAYOUT_RIGHT}) {
        const int ghostDepth =
            std::min(DepthFrom(side, parent, ghost_.GetTopLeft()), DepthFrom(side, parent, ghost_.GetBottomRight()));
        if (ghostDepth < -kSnapMargin && DepthFrom(side, parent, mouse) + kSnapMargin < GetThickness()) return side;
    }
    return std::nullopt;
}

void wxNewSashLayoutWindow::DragTo(const wxPoint& mouse) {
    ghost_.SetPosition(mouse - grip_);
    if (const std::optional<wxLayoutAlignment> side = FindSideUnder(mouse); side && *side != target_) {
        target_ = *side;
        ghost_ = GetAlignedRect(target_);
        grip_ = mouse - ghost_.GetPosition();
    }
    ShowGhost();
}

/// Nothing can be drawn across other windows, so each bar of the outline is a window that shows its piece.
void wxNewSashLayoutWindow::ShowGhost() {
    const std::array<wxRect, 4> bars = BarsOfOutline(ghost_);
    while (ghostBars_.size() < bars.size()) ghostBars_.push_back(CreateGhostBar());
    for (std::size_t i = 0; i < bars.size(); ++i) {
        ghostBars_[i]->SetSize(bars[i], wxSIZE_ALLOW_MINUS_ONE);
        ghostBars_[i]->Refresh();
    }
}

wxWindow* wxNewSashLayoutWindow::CreateGhostBar() {
    auto* bar = new wxWindow(GetParent(), wxID_ANY);
    bar->Bind(wxEVT_PAINT, [this, bar](wxPaintEvent&) {
        wxPaintDC dc(bar);
        DrawGhostRect(dc, wxRect(ghost_.GetPosition() - bar->GetPosition(), ghost_.GetSize()),
                      target_ != GetAlignment());
    });
    return bar;
}
