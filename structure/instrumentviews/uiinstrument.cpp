// An instrument in the plan: how it is drawn and hit.

#include "structure/instrumentviews/uiinstrument.h"

#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "editor/frame/kteditorframe.h"
#include "structure/instruments/ktinstrument.h"
#include "ui/canvas/drawoptions.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(uiInstrument, uiAppPlacedObject)

namespace {

using Point = PointT<double>;
using Rect = RectT<double>;

// In pixels
constexpr int kHitReach = 6;
// Distance of the selection sheath from a selected line; an area's selection frame gets no such
// margin.
constexpr double kSheath = 3;

// The margin is given in pixels and converted at the present zoom, so it looks the same size on
// the screen at any scale. Negative pixels shrink the rectangle. It is passed by value, so the
// caller's own stays unchanged.
Rect GrownBy(Rect rect, const Point& pixels, const RectTransform& transform) {
    ktGrowRect(rect, transform.ToUsrDistanceX(pixels.x), transform.ToUsrDistanceY(pixels.y));
    return rect;
}

void DrawFrame(uiDrawOptions& options, const Rect& rect) {
    // Without this the present brush would fill the rectangle and cover what lies beneath. The
    // brush is not put back afterwards.
    options.getDC()->SetBrush(*wxTRANSPARENT_BRUSH);
    options.UCS_DrawRect(rect);
}

}  // namespace

ktInstrument& uiInstrument::GetInstrument() const {
    // The cast is unchecked, so this view may only be attached to a ktInstrument.
    return static_cast<ktInstrument&>(GetPlacedObject());
}

uiInstrument::Shape uiInstrument::GetShape() const {
    // Sizes are compared with a tolerance, so a remainder from rounding does not turn a line into
    // an area. With size z = 0 and size x = 2 the result is kXLine; with both nonzero it is kArea.
    const bool hasZ = !DoubleIsZero(GetInstrument().GetSizeZ()), hasX = !DoubleIsZero(GetInstrument().GetSizeX());
    if (hasZ) return hasX ? Shape::kArea : Shape::kZLine;
    return hasX ? Shape::kXLine : Shape::kPoint;
}

Point uiInstrument::ToPlan(const Point& local) const {
    return GetInstrument().GetPlacement().ToAbs(local);
}

// Drawing

void uiInstrument::DrawInstrumentLine(uiDrawOptions& options, const Point& from, const Point& to) const {
    options.UCS_DrawLine(from, to);
}

void uiInstrument::Draw(uiDrawOptions& options) {
    // The section comes first because the shapes below describe the plan, not the cut.
    if (GetSection()) return DrawInSection(options);
    options.getDC()->SetPen(GetLinePen());
    const auto [from, to] = GetEnds();
    switch (GetShape()) {
        case Shape::kPoint: return DrawPointMark(options, getPosition(), GetColour());
        // A line along z skips DrawInstrumentLine, the end ticks and the direction mark.
        case Shape::kZLine: return options.UCS_DrawLine(from, to);
        case Shape::kXLine:
            // The order matters: the ticks use the pen that is still selected after the line is
            // drawn.
            DrawInstrumentLine(options, from, to);
            if (HasEndTicks()) DrawEndTicks(options, from, to);
            // The mark expects an angle on the screen, so the instrument's angle goes through the
            // transform first.
            if (ShowsDirection())
                DrawDirectionMark(options, getPosition(), options.getRectTransform().ToDevAngle(getAngle()));
            return;
        case Shape::kArea:
            DrawFrame(options, getBoundingRect());
            // Sides count from 1. ShowsDirection stands in the loop condition, so without a
            // direction the loop ends before its first pass. Snap points are local and need
            // ToPlan.
            for (int side = 1; ShowsDirection() && side <= GetSnapEdgeCount(); ++side)
                DrawDepthMark(options, ToPlan(GetSnapPoint(side)), GetYDirection() != 0);
    }
}

void uiInstrument::DrawLayer(uiDrawOptions& options, int layer) {
    const ktDevice* document = GetInstrument().GetDevice();
    // The frame is tested before its layer is asked for, and the document before its visibility,
    // since both may be null.
    if (!GetEditorFrame() || layer != GetEditorFrame()->GetOutlineCanvasLayer() || !document ||
        !document->IsLayerVisible(ktOverlay::kInstrument))
        return;
    if (GetSection()) return DrawSectionOutline(options);
    if (GetShape() == Shape::kPoint) return DrawPointMark(options, getPosition(), GetOutlineColour(), true);
    options.getDC()->SetPen(GetOutlinePen());
    IsLine() ? options.UCS_DrawLine(GetEnds()[0], GetEnds()[1]) : DrawFrame(options, getBoundingRect());
}

void uiInstrument::DrawSelection(uiDrawOptions& options) {
    if (GetSection()) return DrawSectionSelection(options);
    if (IsLine()) return options.UCS_DrawLineSelectionSheath(GetEnds()[0], GetEnds()[1], 0, 0, kSheath);
    // A point has next to no size of its own, so its frame needs the margin; an area is framed
    // along its bounds.
    const Point margin = GetShape() == Shape::kPoint ? GetPointReach() : Point();
    options.UCS_DrawSelectionRect(GrownBy(getBoundingRect(), margin, options.getRectTransform()));
}

// Geometry

bool uiInstrument::Contains(const Point& point) const {
    // Without a canvas there is no scale to turn the reach in pixels into distances.
    if (!GetCanvas()) return false;
    if (GetSection()) return SectionContains(point);
    const RectTransform& transform = GetCanvas()->getRectTransform();
    if (IsLine()) return ktIsLineHit(point, GetEnds()[0], GetEnds()[1], transform, kHitReach);
    const Rect bounds = getBoundingRect();
    if (GetShape() == Shape::kPoint) return GrownBy(bounds, GetPointReach(), transform).Contains(point);

    // An area is hit within 6 pixels of its outline on either side, so a click further inside can
    // reach what lies there. Should the shrunken rectangle turn over, with left beyond right, no
    // point passes the comparison and a small area is hit anywhere within it.
    const Rect inside = GrownBy(bounds, {-kHitReach, -kHitReach}, transform);
    const bool isDeepInside =
        inside.left <= point.x && point.x <= inside.right && inside.bottom <= point.y && point.y <= inside.top;
    return !isDeepInside && GrownBy(bounds, {kHitReach, kHitReach}, transform).Contains(point);
}

Rect uiInstrument::getBoundingRect() const {
    if (!GetSection()) return uiAppPlacedObject::getBoundingRect();
    Rect rect;
    // The return value is not needed: an instrument that the cut misses leaves the rectangle all
    // 0.
    GetSectionRect(rect);
    return rect;
}

Rect uiInstrument::getInvalidateRect() const {
    if (!GetCanvas()) return getBoundingRect();
    // One pixel more than the furthest reach of a mark, 10 in all, so that a mark at the edge is
    // repainted whole when the instrument moves.
    return GrownBy(getBoundingRect(), {kMarkPixels + 1, kMarkPixels + 1}, GetCanvas()->getRectTransform());
}
