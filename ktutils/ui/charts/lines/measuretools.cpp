/*
 * Lets the mouse zoom a line chart and measure positions, distances and peaks on it. The base tool
 * turns a press, moves and a release of the left button into OnPress, OnDrag and OnRelease, and
 * OnPress decides whether a drag begins at all. Each measuring tool keeps its state in members,
 * converts it in UpdateReadout to values on the scale of the current data set, and paints it in
 * DrawOverlay. With a data set index of 0 the readout is emptied and zooming does nothing.
 */
#include "ui/charts/lines/measuretools.h"

#include <algorithm>

#include "common/geometry/rectangles.h"
#include "ui/charts/lines/peakwidth.h"
#include "ui/charts/lines/vzcharttbar.h"
#include "ui/charts/lines/vzchartw.h"
#include "ui/charts/windows/vzoverlay.h"
#include "ui/toolkit/pictures.h"

namespace {

constexpr int kBarbSpread = 75, kBarbLength = 140, kStemLength = 200;
constexpr int kGrabDistance = 100;
constexpr int kLeastWidth = 8, kLeastHeight = 6;

// Each points from the tip towards the side the arrow comes from; y grows downwards, so above is
// -1.
constexpr PointT<int> kFromLeft{-1, 0}, kFromRight{1, 0}, kFromAbove{0, -1}, kFromBelow{0, 1};

// For a tip at (0, 0) and kFromLeft the barbs start at (-140, 75) and (-140, -75) and the stem at
// (-200, 0).
void DrawArrow(vzOverlay& overlay, const PointT<int>& tip, const PointT<int>& from) {
    for (const int side : {-kBarbSpread, kBarbSpread})
        overlay.Line({tip.x + kBarbLength * from.x + side * from.y, tip.y + kBarbLength * from.y + side * from.x}, tip);
    overlay.Line({tip.x + kStemLength * from.x, tip.y + kStemLength * from.y}, tip);
}

// Peak marks can lie partly or wholly outside the plot, for instance after zooming in, so lines
// are cut to it in floating point and rounded afterwards.
void DrawWithin(vzOverlay& overlay, const RectT<int>& plot, const PointT<int>& from, const PointT<int>& to) {
    PointT<double> a(from.x, from.y), b(to.x, to.y);
    if (ktLimitLineToRect(RectT<double>(plot.left, plot.bottom, plot.right, plot.top), a, b))
        overlay.Line({wxRound(a.x), wxRound(a.y)}, {wxRound(b.x), wxRound(b.y)});
}

/// The first sample beyond the value, in the direction in which x runs; else the last.
std::size_t SampleBeyond(std::span<const double> x, double value) {
    const bool rising = x.back() >= x.front();
    const auto beyond = std::ranges::find_if(x, [&](double each) { return rising ? each > value : each < value; });
    // When no sample lies beyond, the search ends at x.size() and is pulled back to the last
    // index. x must hold at least one sample.
    return std::min<std::size_t>(beyond - x.begin(), x.size() - 1);
}

}  // namespace

vzChartTool::vzChartTool(vzCanvas& canvas, vzChartW& chart) : vzCanvasUITool(canvas, chart), chart_(chart) {}

void vzChartTool::OnMouseEvent(wxMouseEvent& event) {
    const PointT<int> at = canvas_.ToUnits(chart_, event.GetPosition());
    if (event.LeftDown()) {
        dragging_ = OnPress(at, event.ShiftDown());
        if (dragging_) canvas_.HoldMouse();
    } else if (dragging_ && event.Dragging()) {
        OnDrag(at);
    } else if (dragging_ && event.LeftUp()) {
        // Cleared before the repaint below, so the zoom rectangle is no longer drawn.
        dragging_ = false;
        canvas_.LetGoOfMouse();
        OnRelease();
    } else {
        return;
    }
    canvas_.Refresh(false);
}

void vzChartTool::ShowReadout(std::optional<PointT<double>> values, std::optional<double> width) {
    if (vzChartTBar* bar = chart_.GetChartBar()) bar->ShowReadout(values, width);
}

// Zoom

ZoomUITool::ZoomUITool(vzCanvas& canvas, vzChartW& chart) : vzChartTool(canvas, chart) {
    // Key events go to the window with the focus, and the cursor can follow Shift only if the
    // canvas has it.
    canvas.SetFocusIgnoringChildren();
}

void ZoomUITool::OnKeyDown(wxKeyEvent& event) {
    if (event.ShiftDown()) canvas_.SetCursor(ktGetCursor("IDB_VZ_zoomout", ktCoreDLLInstanceHandle));
}

void ZoomUITool::OnKeyUp(wxKeyEvent& event) {
    if (!event.ShiftDown()) canvas_.SetCursor(GetCursor());
}

bool ZoomUITool::OnPress(const PointT<int>& at, bool shift) {
    anchor_ = corner_ = at;
    if (shift && chart_.getDatasetIdx() != 0) chart_.ZoomOut();
    return !shift;
}

void ZoomUITool::OnRelease() {
    // A mere click would give limits that are equal, which the axes widen far beyond the data.
    const bool hasArea = anchor_.x != corner_.x && anchor_.y != corner_.y;
    if (hasArea && chart_.getDatasetIdx() != 0) chart_.ZoomIn(anchor_, corner_);
}

void ZoomUITool::DrawOverlay(wxDC* dc) {
    if (dragging_) vzOverlay(*dc).Rectangle(anchor_, corner_);
}

// Cross-hair

bool CrosshairUITool::OnPress(const PointT<int>& at, bool) {
    OnDrag(at);
    return true;
}

void CrosshairUITool::OnDrag(const PointT<int>& to) {
    position_ = to;
    UpdateReadout();
}

void CrosshairUITool::UpdateReadout() {
    const int k = chart_.getDatasetIdx();
    ShowReadout(k ? std::optional(chart_.ToChartUserPt(position_, k)) : std::nullopt);
}

void CrosshairUITool::DrawOverlay(wxDC* dc) {
    const RectT<int>& plot = chart_.PlotRect();
    vzOverlay overlay(*dc);
    overlay.Line({plot.left, position_.y}, {plot.right, position_.y});
    overlay.Line({position_.x, plot.bottom}, {position_.x, plot.top});
}

// Distance

bool DistanceUITool::OnPress(const PointT<int>& at, bool) {
    // Relies on the x lines coming first in Line. A press at (2080, 3000) with the starting
    // positions is 80 from kX1 and at least 1500 from the others, so it takes hold of kX1.
    const auto distance = [&](Line line) { return std::abs((line <= kX2 ? at.x : at.y) - lines_[line]); };
    dragged_ = std::ranges::min({kX1, kX2, kY1, kY2}, {}, distance);
    return distance(dragged_) <= kGrabDistance;
}

void DistanceUITool::OnDrag(const PointT<int>& to) {
    // Each line stops short of its partner, so the pair never changes sides: with kX2 at 6000,
    // dragging kX1 to 5999 leaves it at 5992.
    switch (dragged_) {
        case kX1: lines_[kX1] = std::min(to.x, lines_[kX2] - kLeastWidth); break;
        case kX2: lines_[kX2] = std::max(to.x, lines_[kX1] + kLeastWidth); break;
        case kY1: lines_[kY1] = std::min(to.y, lines_[kY2] - kLeastHeight); break;
        case kY2: lines_[kY2] = std::max(to.y, lines_[kY1] + kLeastHeight); break;
    }
    UpdateReadout();
}

void DistanceUITool::UpdateReadout() {
    const int k = chart_.getDatasetIdx();
    if (k == 0) return ShowReadout(std::nullopt);
    const PointT<double> first = chart_.ToChartUserPt({lines_[kX1], lines_[kY1]}, k);
    const PointT<double> second = chart_.ToChartUserPt({lines_[kX2], lines_[kY2]}, k);
    // Widget y grows downwards, so the upper line kY1 comes first in the y difference; on an axis
    // rising upwards the height is then positive.
    ShowReadout(PointT<double>(second.x - first.x, first.y - second.y));
}

void DistanceUITool::DrawOverlay(wxDC* dc) {
    const RectT<int>& plot = chart_.PlotRect();
    const PointT<int> middle = plot.getCentre();
    vzOverlay overlay(*dc);
    for (const Line line : {kX1, kX2}) {
        overlay.Line({lines_[line], plot.bottom}, {lines_[line], plot.top});
        DrawArrow(overlay, {lines_[line], middle.y}, line == kX1 ? kFromLeft : kFromRight);
    }
    for (const Line line : {kY1, kY2}) {
        overlay.Line({plot.left, lines_[line]}, {plot.right, lines_[line]});
        DrawArrow(overlay, {middle.x, lines_[line]}, line == kY1 ? kFromAbove : kFromBelow);
    }
}

// Peak

bool PeakUITool::OnPress(const PointT<int>& at, bool) {
    if (chart_.HasData()) searchFrom_ = chart_.ToChartUserPt(at, 1).x;
    UpdateReadout();
    return false;
}

void PeakUITool::UpdateReadout() {
    // Cleared first, so that the early returns below leave no marks of an earlier peak for
    // DrawOverlay.
    summit_.reset();
    edges_.reset();
    canvas_.Refresh(false);
    const int k = chart_.getDatasetIdx();
    if (k == 0 || !searchFrom_ || chart_.XSetCount() == 0 || chart_.YValues(k).empty())
        return ShowReadout(std::nullopt);

    const std::span<const double> x = chart_.XValues(chart_.CurrentXSet()), y = chart_.YValues(k);
    const double fraction = chart_.GetChartBar() ? chart_.GetChartBar()->WidthFraction() : 0.5;
    // Starts at the first sample beyond the click, climbs from there to a local top and measures
    // the peak around it.
    const vzPeak peak = vzMeasurePeak(x, y, vzClimbToPeak(y, SampleBeyond(x, *searchFrom_)), fraction);
    if (!std::isfinite(peak.position) || !std::isfinite(peak.height)) return ShowReadout(std::nullopt);

    const PointT<double> summit(peak.position, peak.height);
    summit_ = chart_.ToChartWicPt(summit, k);
    if (!peak.edges) return ShowReadout(summit);

    edges_ = {chart_.ToChartWicPt({peak.edges->left, fraction * peak.height}, k),
              chart_.ToChartWicPt({peak.edges->right, fraction * peak.height}, k)};
    // Where x falls from sample to sample, the edge found first has the larger x; sorting keeps
    // both arrows coming from outside the peak.
    std::ranges::sort(*edges_, {}, &PointT<int>::x);
    ShowReadout(summit, peak.edges->Width());
}

void PeakUITool::DrawOverlay(wxDC* dc) {
    if (!summit_) return;
    const RectT<int>& plot = chart_.PlotRect();
    vzOverlay overlay(*dc);
    const auto [x, y] = *summit_;
    DrawWithin(overlay, plot, {x - kBarbLength, y}, {x + kBarbLength, y});
    // DrawArrow does not cut its lines, so it is called only for a tip within the plot.
    if (plot.Contains(*summit_)) DrawArrow(overlay, *summit_, kFromAbove);
    if (!edges_) return;

    const auto [left, right] = *edges_;
    DrawWithin(overlay, plot, {x, left.y}, *summit_);
    DrawWithin(overlay, plot, left, right);
    for (const auto& [end, from] : {std::pair(left, kFromLeft), std::pair(right, kFromRight)}) {
        DrawWithin(overlay, plot, {end.x, end.y - kBarbLength}, {end.x, end.y + kBarbLength});
        if (plot.Contains(end)) DrawArrow(overlay, end, from);
    }
}
