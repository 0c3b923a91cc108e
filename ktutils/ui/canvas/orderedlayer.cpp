// What a uiLayer does when its objects form a row or a stack: the two cursors and the insertion mark.

#include <wx/dc.h>

#include <algorithm>
#include <cmath>

#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uilayer.h"
#include "ui/drawing/pixelpainter.h"

namespace {

using Point = PointT<double>;

constexpr double kTickLength = 8;
constexpr int kCursorWidth = 4;

/// An object in pixels, seen in the direction of the order: left to right, or bottom to top.
struct Extent {
    // In pixels leading may be the larger number: in a stack it comes from the object's bottom,
    // and pixel y grows downwards. Users of these fields must go by signs and absolute distances.
    double leading, trailing;
    double oneSide, otherSide;
};

Extent ExtentOf(const UICObject& object, const RectTransform& transform, bool vertical) {
    const RectT<double> rect = object.getBoundingRect();
    const DevPoint first = transform.ToDev(rect.left, rect.bottom);
    const DevPoint last = transform.ToDev(rect.right, rect.top);
    const Point p(first.x, first.y), q(last.x, last.y);
    return vertical ? Extent{p.y, q.y, p.x, q.x} : Extent{p.x, q.x, p.y, q.y};
}

/// A bar across the order, with a tick along the order at each end.
struct InsertionMark {
    double position;
    double from, to;
    double tickBack, tickForward;
};

// The bar stands halfway across the gap, on a whole pixel: edges 101 and 106 give 103. It joins a
// side of one object to the opposite side of the other, whichever way is longer. With sides 10 and
// 50 for a, and 30 and 80 for b, the spans are 70 and 20, so it runs from 10 to 80.
InsertionMark MarkBetween(const Extent& a, const Extent& b) {
    InsertionMark mark{std::trunc((a.trailing + b.leading) / 2), a.oneSide, b.otherSide, kTickLength, kTickLength};
    if (std::abs(a.oneSide - b.otherSide) < std::abs(a.otherSide - b.oneSide)) {
        mark.from = a.otherSide;
        mark.to = b.oneSide;
    }
    return mark;
}

/// The ticks point into the object.
InsertionMark MarkAtEdge(const Extent& object, double edge, double oppositeEdge) {
    // The sign finds the inward direction whichever way pixels run: edge 20 with opposite edge 90
    // gives +8, the reverse gives -8.
    return {edge, object.oneSide, object.otherSide, 0, std::copysign(kTickLength, oppositeEdge - edge)};
}

void Draw(ktPixelPainter painter, const InsertionMark& mark, bool vertical) {
    const auto at = [&](double along, double across) { return vertical ? Point(across, along) : Point(along, across); };
    painter.DrawLine(at(mark.position, mark.from), at(mark.position, mark.to));
    for (const double end : {mark.from, mark.to})
        painter.DrawLine(at(mark.position - mark.tickBack, end), at(mark.position + mark.tickForward, end));
}

}  // namespace

void uiLayer::DrawInsertCursor(wxDC& dc, UICObject*, UICObject*) {
    if (objects_.empty() || !canvas_) return;
    const auto extent = [this](int index) { return ExtentOf(*objects_[index], getRectTransform(), IsYOrdered()); };
    // cursor_ counts the objects before the mark, while positions start at 1. At 0 the first
    // object stands in, and the mark goes to its leading edge; at 2 of 5 it goes between objects 2
    // and 3.
    const Extent before = extent(std::max(cursor_, 1));
    const InsertionMark mark = cursor_ == 0                 ? MarkAtEdge(before, before.leading, before.trailing)
                               : cursor_ == objects_.size() ? MarkAtEdge(before, before.trailing, before.leading)
                                                            : MarkBetween(before, extent(cursor_ + 1));

    // A black core in a white rim shows on every ground.
    for (const wxPen& pen : {wxPen(*wxWHITE, kCursorWidth), wxPen(*wxBLACK, kCursorWidth / 2)}) {
        const wxDCPenChanger restorePen(dc, pen);
        Draw({dc, getRectTransform().GetDevRect()}, mark, IsYOrdered());
    }
}

void uiLayer::DrawInsertCursor(wxDC& dc) {
    if (cursor_ == anchor_) DrawInsertCursor(dc, nullptr, nullptr);
}

void uiLayer::UpdateOrderedSelections(int anchor, int cursor) {
    anchor = std::clamp(anchor, 0, objects_.size());
    cursor = std::clamp(cursor, 0, objects_.size());
    // A pair covers the objects after its smaller position up to its larger one: 1 and 3 cover
    // objects 2 and 3, equal values none. Clearing the old range first leaves objects that are in
    // both selected.
    for (int index = std::min(anchor_, cursor_) + 1; index <= std::max(anchor_, cursor_); ++index)
        objects_[index]->Unselect();
    for (int index = std::min(anchor, cursor) + 1; index <= std::max(anchor, cursor); ++index)
        objects_[index]->Select();

    // Compared before the members change; they change before the canvas is called, so that it sees
    // the new pair.
    const bool moved = anchor != anchor_ || cursor != cursor_;
    anchor_ = anchor;
    cursor_ = cursor;
    if (!canvas_) return;
    canvas_->DrawTempObjects(nullptr, true);
    if (moved) canvas_->OnMoveObjListCursors(anchor_, cursor_);
}

void uiLayer::GetObjListCursors(int& anchor, int& cursor) const {
    anchor = anchor_;
    cursor = cursor_;
}

// The whole part counts the objects passed, the fraction how far the point is into the next. A gap
// belongs to the object before it. With left edges 0, 10 and 30 and a right end of 40, x = 15
// gives 1 + 5/20 = 1.25.
double uiLayer::getSelectedObjClickPosn(const wxPoint& point) const {
    if (!IsOrdered() || objects_.empty()) return kNoClickPosn;
    const auto leadingEdge = [this](int index) {
        const RectT<double> rect = objects_[index]->getBoundingRect();
        return IsYOrdered() ? rect.bottom : rect.left;
    };
    const RectT<double> last = objects_.last_cpt()->getBoundingRect();
    const double end = IsYOrdered() ? last.top : last.right;
    const Point user = getRectTransform().ToUsr(point);
    const double position = IsYOrdered() ? user.y : user.x;

    double from = leadingEdge(1);
    if (position <= from) return 0;
    for (int index = 1; index <= objects_.size(); ++index) {
        const double to = index < objects_.size() ? leadingEdge(index + 1) : end;
        // True when position lies between the two edges, whichever is larger. Equal edges cannot
        // pass, so the divisor is never zero.
        if ((position < from) != (position < to)) return index - 1 + (position - from) / (to - from);
        from = to;
    }
    return objects_.size();
}
