// The frame of the drawing area: rulers, scroll bars and the tool button.

#include <wx/bmpbuttn.h>
#include <wx/settings.h>

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/geometry/rectangles.h"
#include "ui/canvas/ruler.h"
#include "ui/canvas/scrollbar.h"
#include "ui/canvas/uicanvas.h"

namespace {

/// One axis of the view within the extent, in the whole units of a scroll bar.
class ScrollRange {
public:
    // The unit is the length of 16 pixels in user coordinates, so it shrinks as the user zooms in
    // and the range grows.
    static ScrollRange Horizontal(const uiCanvas& canvas) {
        const RectT<double>& extent = canvas.getUsrRect();
        const RectT<double>& view = canvas.getZoomRect();
        return {extent.left, extent.right, view.left, view.right,
                canvas.getRectTransform().ToUsrDistanceX(kUnitPixels)};
    }
    // Runs from top to bottom, whichever of the two is the larger number. The signs are kept, so
    // position 0 is the top either way.
    static ScrollRange Vertical(const uiCanvas& canvas) {
        const RectT<double>& extent = canvas.getUsrRect();
        const RectT<double>& view = canvas.getZoomRect();
        return {extent.top, extent.bottom, view.top, view.bottom,
                canvas.getRectTransform().ToUsrDistanceY(kUnitPixels)};
    }

    // Nothing can be scrolled when the view is the whole extent, is empty or is longer than the
    // extent. Lengths are compared without sign because an axis may run downwards.
    bool CanScroll() const {
        const bool isWider = std::abs(viewTo - viewFrom) > std::abs(extentTo - extentFrom);
        return (viewFrom != extentFrom || viewTo != extentTo) && viewFrom != viewTo && !isWider;
    }
    // An extent from 0 to 100 with a unit of 0.5 gives 200. The upper limit keeps a deep zoom
    // within what an int can hold.
    int Range() const { return Limited(std::abs(extentTo - extentFrom) / unit, 1, kLongestRange); }
    // In the same example a view from 20 to 45 covers a quarter of the extent, hence 50 of 200
    // units.
    int Thumb() const { return Limited(std::abs(InUnits(viewTo - viewFrom)), 1, Range()); }
    // The view starts at 20 of 100, hence position 40; the highest is 200 - 50 = 150.
    int Position() const { return Limited(InUnits(viewFrom - extentFrom), 0, Range() - Thumb()); }

    /// By how much the view has to move for the thumb to be at this position.
    double ShiftFor(int position) const {
        // At the far end the view is aligned with the extent exactly, as rounding to units could
        // leave a strip out of reach: 100 - 45 = 55. Position 0 is excepted because, with a thumb
        // as long as the range, it would count as the end.
        if (position > 0 && position >= Range() - Thumb()) return extentTo - viewTo;
        // Position 100 of 200 stands for 50 in the extent, so a view starting at 20 moves by 30.
        return extentFrom + (extentTo - extentFrom) * position / Range() - viewFrom;
    }

    /// Answers the position.
    int ShowIn(wxScrollBar& bar) const {
        constexpr double kPageShare = 0.9;
        bar.Enable(CanScroll());
        if (!CanScroll()) {
            bar.SetScrollbar(0, 1, 1, 1);
            return 0;
        }
        // A page is a little less than the view, so that some of the old picture stays visible: 45
        // units for a thumb of 50.
        bar.SetScrollbar(Position(), Thumb(), Range(), std::max(1, static_cast<int>(kPageShare * Thumb())));
        return Position();
    }

    double extentFrom, extentTo;
    double viewFrom, viewTo;
    double unit;

private:
    static constexpr int kUnitPixels = 16;
    static constexpr int kLongestRange = 1'000'000;

    static int Limited(double value, int low, int high) {
        // Limited before it is rounded, so the result fits an int. An extent of no length makes
        // InUnits divide by zero; fmax turns a NaN into `low`, and fmin turns infinity into
        // `high`.
        return static_cast<int>(std::lround(std::fmin(std::fmax(value, low), high)));
    }
    double InUnits(double length) const { return length / (extentTo - extentFrom) * Range(); }
};

}  // namespace

// Layout

void uiCanvas::OnSize(wxSizeEvent&) {
    SetClientSize(GetClientSize());
}

// Divides the given size among rulers, scroll bars and drawing area. With a width of 400, a left
// ruler of 40 and a bar of 16, the area starts at x = 40 and is 344 wide. A window too small for
// its frame gets an area of size 0.
void uiCanvas::SetClientSize(const wxSize& size) {
    // Each scroll bar lies opposite the ruler of its direction.
    const bool rulerAtTop = horizontal.rulerPosition != kRulerBottom;
    const bool rulerAtLeft = vertical.rulerPosition == kRulerLeft;
    areaRect = {rulerAtLeft ? vertical.rulerThickness : vertical.scrollBarThickness,
                rulerAtTop ? horizontal.rulerThickness : horizontal.scrollBarThickness,
                std::max(0, size.x - vertical.rulerThickness - vertical.scrollBarThickness),
                std::max(0, size.y - horizontal.rulerThickness - horizontal.scrollBarThickness)};
    const int belowArea = areaRect.y + areaRect.height;
    const int rightOfArea = areaRect.x + areaRect.width;

    horizontal.rulerBand = {areaRect.x, rulerAtTop ? 0 : belowArea, areaRect.width, horizontal.rulerThickness};
    vertical.rulerBand = {rulerAtLeft ? 0 : rightOfArea, areaRect.y, vertical.rulerThickness, areaRect.height};
    PlaceScrollBar(horizontal, kHScrollBarId, wxSB_HORIZONTAL,
                   {areaRect.x, rulerAtTop ? belowArea : 0, areaRect.width, horizontal.scrollBarThickness});
    PlaceScrollBar(vertical, kVScrollBarId, wxSB_VERTICAL,
                   {rulerAtLeft ? rightOfArea : 0, areaRect.y, vertical.scrollBarThickness, areaRect.height});
    // The button fills the corner where the two rulers meet.
    if (toolButton) toolButton->SetSize(vertical.rulerBand.x, horizontal.rulerBand.y, kVRulerWidth, kHRulerHeight);

    // At least one pixel each way, so that the scale never has a zero length to work with. This
    // must precede the steps below, which depend on the new transform.
    transform.SetDevRect({areaRect.x + borderWidth, areaRect.y + borderWidth,
                          std::max(1, areaRect.width - 2 * borderWidth),
                          std::max(1, areaRect.height - 2 * borderWidth)});
    // A fixed scale takes precedence over a kept ratio. An all-zero askedView means that there is
    // no view to restore.
    if (fixedScale)
        KeepFixedScale();
    else if (keptRatio && askedView != RectT<double>())
        ShowAskedView();
    SetScrollBars();
    RepaintPixels(wxRect(size));
}

// Scroll bars

void uiCanvas::PlaceScrollBar(Axis& axis, int id, long style, const wxRect& place) {
    constexpr int kShortestBar = 48;  // the toolkit cannot draw a shorter one
    // Created at the first layout that wants it, and kept from then on. A bar without thickness
    // has an empty place and is hidden.
    if (axis.scrollBarOn && !axis.scrollBar)
        axis.scrollBar = new ktUIScrollBar(this, id, wxDefaultPosition, wxDefaultSize, style);
    if (!axis.scrollBar) return;
    const bool fits = !place.IsEmpty() && std::max(place.width, place.height) >= kShortestBar;
    if (fits) axis.scrollBar->SetSize(place);
    axis.scrollBar->Show(fits);
}

// Only notes the wish; the bars are created by the next SetClientSize.
void uiCanvas::EnableScrollBars(bool horizontalOn, bool verticalOn) {
    horizontal.scrollBarOn = horizontalOn;
    vertical.scrollBarOn = verticalOn;
}

void uiCanvas::ShowScrollBars(bool show) {
    if (!show) horizontal.scrollBarThickness = vertical.scrollBarThickness = 0;
}

void uiCanvas::SetScrollBars() {
    // The position shown is remembered, so that OnScroll can tell a real move from a repeated
    // event.
    if (horizontal.scrollBar) horizontal.lastScrollPos = ScrollRange::Horizontal(*this).ShowIn(*horizontal.scrollBar);
    if (vertical.scrollBar) vertical.lastScrollPos = ScrollRange::Vertical(*this).ShowIn(*vertical.scrollBar);
}

void uiCanvas::OnScroll(wxScrollEvent& event) {
    const bool sideways = event.GetId() == kHScrollBarId;
    const int position = event.GetPosition();
    // The toolkit may send several events for one position; only the first moves the view and
    // redraws.
    if (std::exchange((sideways ? horizontal : vertical).lastScrollPos, position) == position) return;

    const double dx = sideways ? ScrollRange::Horizontal(*this).ShiftFor(position) : 0;
    const double dy = sideways ? 0 : ScrollRange::Vertical(*this).ShiftFor(position);
    setZoomRect(ktGetDisplacedRect(zoomRect, dx, dy));
    DrawRulers(nullptr);
    RefreshNow(true, nullptr);
}

// Rulers

void uiCanvas::ReserveRulerSpace(bool horizontalOn, bool verticalOn) {
    horizontal.rulerThickness = horizontalOn ? kHRulerHeight : 0;
    vertical.rulerThickness = verticalOn ? kVRulerWidth : 0;
    SetClientSize(GetClientSize());
}

void uiCanvas::ShowRulers(bool show) {
    if (show) return;
    // The bands are emptied together with the thickness, so the rulers vanish before the next
    // layout.
    horizontal.rulerThickness = horizontal.rulerBand.height = 0;
    vertical.rulerThickness = vertical.rulerBand.width = 0;
}

void uiCanvas::EnableRulers(bool horizontalOn, bool verticalOn) {
    horizontal.rulerOn = horizontalOn;
    vertical.rulerOn = verticalOn;
    EnableRulerCursors(horizontalOn, verticalOn);
    if ((horizontalOn && horizontal.rulerThickness == 0) || (verticalOn && vertical.rulerThickness == 0))
        CodeError("", __FILE__, __LINE__);
}

void uiCanvas::EnableRulerCursors(bool horizontalOn, bool verticalOn) {
    horizontal.cursorOn = horizontalOn;
    vertical.cursorOn = verticalOn;
}

// The new sides take effect at the next SetClientSize, which lays out the bands and the bars
// opposite them.
void uiCanvas::setRulerPosition(int horizontalPosition, int verticalPosition) {
    horizontal.rulerPosition = horizontalPosition;
    vertical.rulerPosition = verticalPosition;
}

void uiCanvas::setRulerLabels(const wxString& horizontalUnit, const wxString& verticalUnit) {
    horizontal.unit = horizontalUnit;
    vertical.unit = verticalUnit;
    uiCanvas::DrawRulers(nullptr);
}

// Tests the whole strip along the window's edge, not just the band, so the corner counts as well.
// With a left band 40 wide, x = 39 is inside and x = 40 is not.
bool uiCanvas::IsPointInRulers(const wxPoint& point) const {
    const wxRect& across = horizontal.rulerBand;
    const wxRect& upright = vertical.rulerBand;
    return (horizontal.rulerPosition == kRulerBottom ? point.y >= across.y : point.y < across.y + across.height) ||
           (vertical.rulerPosition == kRulerLeft ? point.x < upright.x + upright.width : point.x >= upright.x);
}

wxColour uiCanvas::FrameColour() const {
    const wxColour onPaper(246, 245, 244);
    // Paper gets a fixed light grey, since the system colour follows the desktop theme and may be
    // dark.
    return drawingForPaper ? onPaper : wxSystemSettings::GetColour(wxSYS_COLOUR_BTNFACE);
}

void uiCanvas::DrawRulers(wxDC* dc) {
    // Without a device context nothing is drawn: the bands are marked for repainting, and the
    // drawing follows when a context is passed.
    if (!dc) {
        RepaintPixels(horizontal.rulerBand);
        RepaintPixels(vertical.rulerBand);
        return;
    }
    // Taken from the whole area with its border, because the bands are as long as areaRect and
    // their ends must match it.
    const RectT<double> shown = transform.ToUsr(DevRect(areaRect));
    const wxColour colour = rulerColour.IsOk() ? rulerColour : FrameColour();
    if (horizontal.rulerOn)
        ktRuler{.band = horizontal.rulerBand,
                .horizontal = true,
                .beforeArea = horizontal.rulerPosition != kRulerBottom,
                .start = shown.left,
                .end = shown.right,
                .unit = horizontal.unit,
                .colour = colour}
            .Draw(*dc);
    if (vertical.rulerOn)
        ktRuler{.band = vertical.rulerBand,
                .horizontal = false,
                .beforeArea = vertical.rulerPosition == kRulerLeft,
                .start = shown.bottom,
                .end = shown.top,
                .unit = vertical.unit,
                .colour = colour}
            .Draw(*dc);
}

/// The pixels of the mark that follows the mouse in the axis's ruler; empty when there is none.
wxRect uiCanvas::CursorRect(const Axis& axis) const {
    // Leaves out the band's outer pixels. A band {40, 0, 344, 20} gives {41, 1, 342, 18}: the
    // mouse at x = 100 gets a line there, at x = 40 none.
    const wxRect inner = wxRect(axis.rulerBand).Deflate(1);
    if (!axis.cursorOn || axis.rulerBand.IsEmpty()) return {};
    // The axis is recognised by its address, so a copy of `horizontal` would be treated as
    // vertical.
    const wxRect line = &axis == &horizontal ? wxRect(mousePosition.x, inner.y, 1, inner.height)
                                             : wxRect(inner.x, mousePosition.y, inner.width, 1);
    return inner.Contains(line) ? line : wxRect();
}

void uiCanvas::MoveCursors(const wxPoint& point) {
    // Repaints the marks at the old position, which removes them, and then at the new one.
    // CursorRect reads mousePosition, so it is set before each repaint.
    for (const wxPoint position : {mousePosition, point}) {
        mousePosition = position;
        RepaintPixels(CursorRect(horizontal));
        RepaintPixels(CursorRect(vertical));
    }
}

void uiCanvas::DrawCursors(wxDC& dc) {
    // The mark is one pixel wide, so an outline would cover the brush's colour.
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(wxBrush(wxColour(0x35, 0x84, 0xe4)));
    for (const Axis* axis : {&horizontal, &vertical})
        if (const wxRect line = CursorRect(*axis); !line.IsEmpty()) dc.DrawRectangle(line);
}
