// Which part of the plane the canvas shows, and the snap grid.

#include <wx/msgdlg.h>

#include <cmath>

#include "common/numbers/ktnumeric.h"
#include "ui/canvas/aspectratiodialog.h"
#include "ui/canvas/uicanvas.h"

namespace {

using Rect = RectT<double>;

// Compares edge by edge within rounding, so the same rectangle with swapped edges counts as
// different.
bool AreEqual(const Rect& a, const Rect& b) {
    return DoublesAreEqual(a.left, b.left) && DoublesAreEqual(a.top, b.top) && DoublesAreEqual(a.right, b.right) &&
           DoublesAreEqual(a.bottom, b.bottom);
}

// Either direction of an axis is accepted. Refused are spans of no length and those that are
// infinite or NaN, which would make the transform useless.
bool CanBeShown(const Rect& view) {
    return std::isfinite(view.Width()) && std::isfinite(view.Height()) && !DoublesAreEqual(view.left, view.right) &&
           !DoublesAreEqual(view.top, view.bottom);
}

/// Shifts the range from `from` to `to` into the extent, or cuts it to that. An extent of no length sets no limit.
void Confine(double& from, double& to, double extentFrom, double extentTo) {
    if (DoublesAreEqual(extentFrom, extentTo)) return;
    const double span = to - from;
    // The sign lets the same comparisons serve rising and falling axes. Range and extent must run
    // the same way, or the range becomes the whole extent.
    const double direction = std::copysign(1.0, span);
    // In an extent from 0 to 100, a range from 90 to 120 moves to 70 to 100, while one from -10 to
    // 140 is cut to 0 to 100.
    if (direction * (extentTo - extentFrom) < std::abs(span)) {
        from = extentFrom;
        to = extentTo;
    } else if (direction * (from - extentFrom) < 0) {
        from = extentFrom;
        to = from + span;
    } else if (direction * (to - extentTo) > 0) {
        to = extentTo;
        from = to - span;
    }
}

/// Keeps the centre and the direction.
void SetSpan(double& from, double& to, double span) {
    const double centre = (from + to) / 2;
    // The half takes the sign of the old range: 10 to 0 with a span of 20 becomes 15 to -5.
    const double half = std::copysign(span / 2, to - from);
    from = centre - half;
    to = centre + half;
}

// The margin is a fraction of the size and is added on each side: 0 to 200 with 0.1 becomes -20 to
// 220. The signed differences make it work for falling axes too.
Rect WithMargin(const Rect& content, double margin) {
    const double dx = (content.right - content.left) * margin;
    const double dy = (content.top - content.bottom) * margin;
    return {content.left - dx, content.top + dy, content.right + dx, content.bottom - dy};
}

/// Whether doubles still tell the pixels of this range apart, with digits to spare.
bool IsResolved(double from, double to) {
    constexpr double kSmallestRelativeSpan = 4e-10;
    // Around 1e6 the span must exceed 4e-4. The 1.0 keeps a lower limit for ranges close to zero.
    return std::abs(to - from) > kSmallestRelativeSpan * std::max({1.0, std::abs(from), std::abs(to)});
}

/// The number of whole steps at or below x. A value that is on a grid line but for rounding counts as on it.
double StepsBelow(double x, double step) {
    const double steps = x / step;
    // 0.3 / 0.1 comes out just below 3, and floor alone would give 2.
    return DoublesAreEqual(steps, std::round(steps)) ? std::round(steps) : std::floor(steps);
}

void SnapDown(double& x, double step) {
    if (step > 0) x = StepsBelow(x, step) * step;
}

void SnapUp(double& x, double step) {
    // A value already on a line goes on to the next one: 20 with step 10 becomes 30, whereas
    // SnapDown leaves it at 20.
    if (step > 0) x = (StepsBelow(x, step) + 1) * step;
}

/// Halfway goes to the lower line.
void SnapToNearest(double& x, double step) {
    if (!(step > 0)) return;
    const double steps = std::floor(x / step);
    // With step 10, 15 goes to 10 and 15.1 to 20; -5 goes to -10.
    x = (steps * step + step / 2 < x ? steps + 1 : steps) * step;
}

/// Moves both edges by the way of the one that is nearer to its place; on a tie that is `first`.
void MoveByShorterWay(double& first, double& second, double snappedFirst, double snappedSecond) {
    // For edges 23 and 4 with snapped places 20 and 0, the ways are 3 and 4, so both move by -3 to
    // 20 and 1. The other edge must move first, because the way is measured from the old value.
    if (std::abs(snappedFirst - first) > std::abs(snappedSecond - second)) {
        first += snappedSecond - second;
        second = snappedSecond;
    } else {
        second += snappedFirst - first;
        first = snappedFirst;
    }
}

}  // namespace

// The view

void uiCanvas::setUsrRect(const Rect& rect) {
    if (AreEqual(rect, usrRect) || !CanBeShown(rect)) return;
    // The new rectangle is limit, fit and view at once, so no earlier zoom survives. It needs no
    // confining to itself, hence ShowAskedView instead of setZoomRect.
    usrRect = fitRect = containerRect = askedView = previousZoomRect = rect;
    ShowAskedView();
    SetScrollBars();
}

void uiCanvas::SetContainerRect(const Rect& content, double fitMargin, double limitMargin) {
    if (AreEqual(content, containerRect)) return;
    containerRect = content;
    fitRect = WithMargin(containerRect, fitMargin);
    // The limit must be in place before setZoomRect, which confines the view to it.
    usrRect = WithMargin(containerRect, limitMargin);
    setZoomRect(fitRect);
    // setZoomRect has just stored the view of the old content here; ZoomPrevious must not lead
    // back to that.
    previousZoomRect = zoomRect;
}

void uiCanvas::setContainerRect(const Rect& content, double fitMargin, double limitMargin) {
    SetContainerRect(content, fitMargin, limitMargin);
    Refresh();
}

// Takes a copy, since Confine changes it and ZoomPrevious passes the very member that is
// overwritten below. A refused view leaves all state as it was. Callers repaint.
void uiCanvas::setZoomRect(Rect view) {
    if (!CanBeShown(view)) return;
    Confine(view.left, view.right, usrRect.left, usrRect.right);
    Confine(view.bottom, view.top, usrRect.bottom, usrRect.top);
    // Moving a tiny span to large coordinates can round it away: 1e15 + 1e-5 is 1e15 again.
    if (!CanBeShown(view)) return;

    previousZoomRect = zoomRect;
    askedView = view;
    ShowAskedView();
    // Reads the transform, so it has to follow ShowAskedView.
    if (fixedScale) recordedScale = PresentScale();
    SetScrollBars();
}

// Derives zoomRect from askedView afresh, so repeated calls don't widen the view further. With a
// kept ratio one axis is widened about its centre and neither is cut: 100 by 100 units on 800 by
// 400 pixels at ratio 1 become 200 by 100. This comes after confining, so the result may reach
// beyond usrRect.
void uiCanvas::ShowAskedView() {
    zoomRect = askedView;
    if (const DevRect& pixels = transform.GetDevRect(); keptRatio && !areaRect.IsEmpty()) {
        const double widthPerHeight = *keptRatio * pixels.width / pixels.height;
        const double width = std::abs(zoomRect.Width()), height = std::abs(zoomRect.Height());
        if (width < height * widthPerHeight)
            SetSpan(zoomRect.left, zoomRect.right, height * widthPerHeight);
        else
            SetSpan(zoomRect.bottom, zoomRect.top, width / widthPerHeight);
    }
    transform.SetUsrRect(zoomRect);
}

void uiCanvas::KeepProportions() {
    keptRatio = 1;
    setZoomRect(zoomRect);
}

// The axis that is not scaled gets the full extent; noYScale is looked at first.
Rect uiCanvas::WithUnscaledAxis(Rect view) const {
    if (noYScale) return {view.left, usrRect.top, view.right, usrRect.bottom};
    if (noXScale) return {usrRect.left, view.top, usrRect.right, view.bottom};
    return view;
}

// Factors below 1 zoom in: 0.5 turns a width of 100 into 50. Near the limits the view is shifted,
// and `centre` is then no longer its middle.
void uiCanvas::zoomFactor(double factor, const PointT<double>& centre) {
    if (!(factor > 0)) return;
    const double dx = factor * (zoomRect.right - zoomRect.left) / 2;
    const double dy = factor * (zoomRect.top - zoomRect.bottom) / 2;
    setZoomRect(WithUnscaledAxis({centre.x - dx, centre.y + dy, centre.x + dx, centre.y - dy}));
    Refresh();
}

/// What is under the pointer stays there.
void uiCanvas::ZoomByWheel(const wxMouseEvent& event, const PointT<double>& userPoint) {
    constexpr double kFactorPerNotch = 0.8;
    if (event.GetWheelAxis() != wxMOUSE_WHEEL_VERTICAL || event.GetWheelDelta() == 0) return;
    if (HasCapture() || !IsPointOnCanvas(event.GetPosition())) return;

    // Fine wheels report parts of a notch. Two halves multiply to the same factor as one whole,
    // 0.8.
    const double notches = static_cast<double>(event.GetWheelRotation()) / event.GetWheelDelta();
    const double factor = std::pow(kFactorPerNotch, notches);
    // With the pointer at 25 in a view from 0 to 100, one notch gives 5 to 85, and 25 is still a
    // quarter of the way across.
    const auto scaled = [factor](double edge, double fixed) { return fixed + factor * (edge - fixed); };
    const Rect view = WithUnscaledAxis({scaled(zoomRect.left, userPoint.x), scaled(zoomRect.top, userPoint.y),
                                        scaled(zoomRect.right, userPoint.x), scaled(zoomRect.bottom, userPoint.y)});
    // Only zooming in is refused, so there is a way back out of any depth.
    if (factor < 1 && !(IsResolved(view.left, view.right) && IsResolved(view.bottom, view.top))) return;
    setZoomRect(view);
    Refresh();
}

void uiCanvas::ZoomIn() {
    zoomFactor(kZoomInFactor, zoomRect.getCentre());
}

void uiCanvas::ZoomOut() {
    zoomFactor(kZoomOutFactor, zoomRect.getCentre());
}

void uiCanvas::ZoomToFit() {
    setZoomRect(fitRect);
    Refresh();
}

// setZoomRect stores the view being left, so calling this twice returns to where it began.
void uiCanvas::ZoomPrevious() {
    setZoomRect(previousZoomRect);
    Refresh();
}

void uiCanvas::ZoomOneToOne() {
    ZoomToRatio(1);
}

void uiCanvas::ZoomToAspectRatio() {
    ktZoomToAspectRatioDialog dialog(this, IsInRightClickMenu() ? GetLastRightClickPosition() : wxDefaultPosition);
    if (dialog.ShowModal() != wxID_OK) return;
    if (const double ratio = dialog.GetAspectRatio(); ratio > 0)
        ZoomToRatio(ratio);
    else
        wxMessageBox("Invalid aspect ratio.", dialog.GetTitle(), wxOK | wxICON_ERROR, this);
}

/// A pixel becomes `ratio` times as many units wide as it is high. The axis with the smaller span keeps it.
void uiCanvas::ZoomToRatio(double ratio) {
    if (areaRect.IsEmpty()) return;
    // Replaced only if proportions are being kept already; otherwise the ratio holds for this one
    // zoom. Left at its old value, it would make ShowAskedView undo the new ratio.
    if (keptRatio) keptRatio = ratio;
    const DevRect& pixels = transform.GetDevRect();
    const double widthPerHeight = ratio * pixels.width / pixels.height;

    Rect view = transform.GetUsrRect();
    const double width = std::abs(view.Width());
    // On 800 by 400 pixels at ratio 1, a view 300 wide and 100 high becomes 200 wide, which is
    // 0.25 units per pixel both ways.
    if (ratio * view.Height() < width)
        SetSpan(view.left, view.right, view.Height() * widthPerHeight);
    else
        SetSpan(view.bottom, view.top, width / widthPerHeight);
    setZoomRect(view);
    Refresh();
}

SizeT<double> uiCanvas::PresentScale() const {
    return {transform.ToUsrDistanceX(1), transform.ToUsrDistanceY(1)};
}

/// After a layout: the view keeps its top left corner and the recorded scale.
void uiCanvas::KeepFixedScale() {
    if (!recordedScale) {
        recordedScale = PresentScale();
        return;
    }
    // setZoomRect may confine the view and record the scale that results. The copy is put back at
    // the end, so a temporary squeeze doesn't change the scale that later layouts aim for.
    const SizeT<double> scale = *recordedScale;
    const DevRect& pixels = transform.GetDevRect();
    Rect view = transform.GetUsrRect();
    // 800 pixels at 0.5 units each make 400 units, laid off in the direction the axis already has.
    view.right = view.left + std::copysign(pixels.width * scale.width, view.right - view.left);
    view.bottom = view.top + std::copysign(pixels.height * scale.height, view.bottom - view.top);
    setZoomRect(view);
    recordedScale = scale;
}

// Snapping

void uiCanvas::SnapX(double& x) const {
    if (snapObjects) SnapToNearest(x, snapSpacingX);
}

void uiCanvas::SnapY(double& y) const {
    if (snapObjects) SnapToNearest(y, snapSpacingY);
}

void uiCanvas::Snap(PointT<double>& point) const {
    SnapX(point.x);
    SnapY(point.y);
}

// With `keepSize`, one edge of each axis is sure to land on the grid, the right or top one on a
// tie. Without it both edges snap, and a narrow rectangle can collapse: 11 to 13 with spacing 10
// becomes 10 to 10.
void uiCanvas::Snap(Rect& rect, bool keepSize) const {
    Rect snapped = rect;
    SnapX(snapped.left);
    SnapX(snapped.right);
    SnapY(snapped.top);
    SnapY(snapped.bottom);
    if (keepSize) {
        MoveByShorterWay(rect.right, rect.left, snapped.right, snapped.left);
        MoveByShorterWay(rect.top, rect.bottom, snapped.top, snapped.bottom);
    } else {
        rect = snapped;
    }
}

// `factor` scales the spacing: with spacing 10 and factor 0.5, 13 goes to 10 here and to 15 in
// SnapRightwards. A factor of 0 changes nothing.
void uiCanvas::SnapLeftwards(double& x, double factor) const {
    if (snapObjects) SnapDown(x, snapSpacingX * factor);
}

void uiCanvas::SnapDownwards(double& y, double factor) const {
    if (snapObjects) SnapDown(y, snapSpacingY * factor);
}

void uiCanvas::SnapRightwards(double& x, double factor) const {
    if (snapObjects) SnapUp(x, snapSpacingX * factor);
}

// Upwards means towards greater y in user coordinates, whichever way the axis runs on the screen.
void uiCanvas::SnapUpwards(double& y, double factor) const {
    if (snapObjects) SnapUp(y, snapSpacingY * factor);
}
