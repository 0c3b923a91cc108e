/*
 * Draws the flat shapes and lets the sides of the rectangle and the triangle be aligned with other
 * edges. uiSide works out where a side lies from the shape as it is now. MoveSide changes the
 * triangle directly, and GenerateMoveSideCommand afterwards runs a statement with the resulting
 * values, so the shape has to be in its new state by then. A triangle is handled in local
 * coordinates, with the right angle at the origin and the legs along the axes.
 */
#include "structure/shapeviews/flatviews.h"

#include "common/geometry/vectors.h"
#include "editor/views/sides.h"
#include "editor/views/snapedges.h"
#include "editor/views/viewstatement.h"
#include "structure/shapes/fsboxes.h"
#include "structure/shapes/fsellipses.h"
#include "structure/shapesheets/fsshapesheets.h"
#include "ui/canvas/drawoptions.h"

// uiFsSidedShape declares no class of its own, so its two derived views name uiFsShape as parent.
KT_IMPLEMENT_CLASS(uiFsRectangle, uiFsShape)
KT_IMPLEMENT_CLASS(uiFsRightTriangle, uiFsShape)
KT_IMPLEMENT_CLASS(uiFsEllipse, uiFsShape)

namespace {

using Point = PointT<double>;
using Sheet = std::unique_ptr<ktPropertyEditor>;

// Sides count from 1, as in uiSide, so the values can be compared with side numbers directly.
enum TriangleSide { kLegAlongZ = 1, kHypotenuse, kLegAlongX };

}  // namespace

// uiFsSidedShape

Point uiFsSidedShape::GetSnapPoint(int side) const {
    return uiSide(GetShape(), GetSnapEdgeCount(), side).GetGrip();
}

void uiFsSidedShape::GetSnapEdge(int side, Point& start, Point& end) const {
    const uiSide ends(GetShape(), GetSnapEdgeCount(), side);
    start = ends.GetStart();
    end = ends.GetEnd();
}

void uiFsSidedShape::GenerateMoveSideCommand(int side, const Point& start, const Point& end) {
    // A side that still lies between the given points has not moved, and no statement is run.
    if (!uiSide(GetShape(), GetSnapEdgeCount(), side).LiesAt(start, end)) RunStatement(GetSideScript(side));
}

KTString uiFsSidedShape::GetSideScript(int) const {
    // The side does not matter here: position and both sizes are stated together, which covers a
    // move of any side.
    const FsShape& shape = GetShape();
    return uiCall(shape, "setpossize", getPosition().x, getPosition().y, shape.GetSizeZ(), shape.GetSizeX());
}

// uiFsRectangle

Sheet uiFsRectangle::CreatePropertyEditor(wxWindow* parent, const wxPoint& position, ktAppObject& copy) {
    return NewSheet<FsRectanglePropEditor, FsRectangle>(parent, position, copy);
}

uiSnapMode uiFsRectangle::GetSnapMode() const {
    // A rectangle at another angle is aligned by its position, not by its edges.
    return uiIsUpright(getAngle()) ? uiSnapMode::kEdges : uiSnapMode::kPosition;
}

void uiFsRectangle::DrawFigure(uiDrawOptions& options) {
    options.UCS_DrawRect(GetShape().GetBoundingRect());
}

// uiFsRightTriangle

Sheet uiFsRightTriangle::CreatePropertyEditor(wxWindow* parent, const wxPoint& position, ktAppObject& copy) {
    return NewSheet<FsRightTrianglePropEditor, FsRightTriangle>(parent, position, copy);
}

void uiFsRightTriangle::DrawFigure(uiDrawOptions& options) {
    DrawLocalPolygon(options, {GetShape().GetCorner(1), GetShape().GetCorner(2), GetShape().GetCorner(3)}, false);
}

void uiFsRightTriangle::MoveSide(int side, const Point& point) {
    auto& triangle = static_cast<FsRightTriangle&>(GetShape());
    const Point size(triangle.GetSizeZ(), triangle.GetSizeX());
    // The sizes are divisors below.
    if (side < kLegAlongZ || side > kLegAlongX || size.x == 0 || size.y == 0) return;
    const KTPlacement& placement = triangle.GetPlacement();
    Point target = uiSide(triangle, 3, side).ProjectOnWay(placement.ToObj(point));

    std::optional<double> direction;
    // A leg keeps its direction, so it takes only edges parallel to it. The hypotenuse may turn,
    // so it searches without a direction.
    if (side != kHypotenuse) direction = getAngle() + (side == kLegAlongZ ? 0 : 90);
    if (const auto edge = GetEdgesToSnapTo().FindNearest(placement.ToAbs(target), direction)) {
        target = placement.ToObj(edge->point);
        // If the hypotenuse cannot lie along the edge, it keeps its direction and is scaled to
        // pass through the target.
        if (side == kHypotenuse && LayHypotenuseOn(target, ktGetAngleDegrees(edge->start, edge->end) - getAngle()))
            return;
    }

    // The corner opposite the side stays.
    const Point share(target.x / size.x, target.y / size.y);
    const double scale = LimitScale(side == kHypotenuse  ? share.x + share.y
                                    : side == kLegAlongZ ? 1 - share.y
                                                         : 1 - share.x);
    // The right angle is at the position, so a change of size alone keeps it in place.
    if (side == kHypotenuse) return triangle.SetSize2D(scale * size.x, scale * size.y);
    const Point position =
        placement.ToAbs(ktGetPointAlong({}, triangle.GetCorner(side == kLegAlongZ ? 3 : 2), 1 - scale));
    triangle.SetPositionAndSize(position.x, position.y, scale * size.x, scale * size.y);
}

bool uiFsRightTriangle::LayHypotenuseOn(const Point& localPoint, double localAngle) {
    constexpr double kAlongAnAxis = 1e-5;
    const Point direction = ktRotateDegrees({1, 0}, localAngle);
    // A line along an axis does not meet both legs, and the slope would be 0 or infinite.
    if (std::abs(direction.x) < kAlongAnAxis || std::abs(direction.y) < kAlongAnAxis) return false;
    const double slope = direction.y / direction.x;
    // The points where the line meets the two axes. Through (1, 1.5) with slope -1.5 they are 2
    // and 3. A rising line gives values of opposite signs or 0, which the next test refuses,
    // leaving the triangle as it was.
    const Point size(localPoint.x - localPoint.y / slope, localPoint.y - slope * localPoint.x);
    if (!(size.x > PixelsToDistance(kLeastSize, 0) && size.y > PixelsToDistance(kLeastSize, 90))) return false;
    GetShape().SetSize2D(size.x, size.y);
    return true;
}

double uiFsRightTriangle::LimitScale(double factor) const {
    // The side that would become too small first decides. The limit of 1 below keeps a triangle
    // that is already too small from being forced to grow. Neither size may be 0, which MoveSide
    // has checked.
    const double least = std::max(PixelsToDistance(kLeastSize, 0) / GetShape().GetSizeZ(),
                                  PixelsToDistance(kLeastSize, 90) / GetShape().GetSizeX());
    return std::max(factor, std::min(least, 1.0));
}

KTString uiFsRightTriangle::GetSideScript(int side) const {
    // Moving the hypotenuse leaves the position alone, so the sizes are enough; moving a leg
    // shifts it too.
    return side == kHypotenuse ? uiCall(GetShape(), "setsize", GetShape().GetSizeZ(), GetShape().GetSizeX())
                               : uiFsSidedShape::GetSideScript(side);
}

// uiFsEllipse

Sheet uiFsEllipse::CreatePropertyEditor(wxWindow* parent, const wxPoint& position, ktAppObject& copy) {
    return NewSheet<FsEllipsePropEditor, FsEllipse>(parent, position, copy);
}

void uiFsEllipse::DrawFigure(uiDrawOptions& options) {
    // The ellipsoid and the lens cut in height inherit this drawing; the other lens replaces it.
    options.UCS_DrawEllipse(GetShape().GetBoundingRect());
}
