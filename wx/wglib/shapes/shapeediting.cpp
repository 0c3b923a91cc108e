#include "wx/wglib/shapes/shapeediting.h"

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/geometry/polygonshapes.h"
#include "common/geometry/simpleshapes.h"
#include "common/text/numbertext.h"
#include "wx/wglib/shapes/mwgholeyfibre.h"

namespace {

using Point = PointT<double>;

constexpr double kGripShare = 0.1;

KTShape* OutlineOf(const MWGShape& shape) {
    const auto* simple = dynamic_cast<const MWGSimpleShape*>(&shape);
    return simple ? &simple->GetShape() : nullptr;
}

int VertexAt(const KTPolygon& polygon, const Point& point, double reach) {
    int nearest = kGripWhole;
    for (int number = 1; const Point& vertex : polygon.GetVertices()) {
        const double distance = std::hypot(vertex.x - point.x, vertex.y - point.y);
        if (nearest ? distance < reach : distance <= reach) nearest = number, reach = distance;
        ++number;
    }
    return nearest;
}

int EdgesAt(const Point& point, double width, double height) {
    const auto isNear = [](double coordinate, double edge, double size) {
        return std::abs(coordinate - edge) < kGripShare * size;
    };
    return (isNear(point.x, -width / 2, width) ? kGripLeft : 0) | (isNear(point.x, width / 2, width) ? kGripRight : 0) |
           (isNear(point.y, -height / 2, height) ? kGripBottom : 0) |
           (isNear(point.y, height / 2, height) ? kGripTop : 0);
}

void ShiftPlacement(MWGShape& shape, const Point& by) {
    shape.placement.x += by.x;
    shape.placement.y += by.y;
}

/// A coordinate that does not move keeps its expression.
void MoveWhole(MWGShape& shape, const Point& displacement, const wgSnapGrid& grid) {
    const Point from(shape.xposn, shape.yposn), to = grid.Move(from, displacement);
    ShiftPlacement(shape, wgDisplacement(from, to));
    if (to.x != from.x) shape.xposn = to.x;
    if (to.y != from.y) shape.yposn = to.y;
}

/// Along the shape's own axis, with the opposite edge in its place. `outwards` is the edge's unit normal there.
void MoveEdge(MWGShape& shape, ktParameter<double>& size, const Point& outwards, const Point& displacement,
              const wgSnapGrid& grid) {
    const auto atDistance = [&](double distance) {
        return shape.placement.ToAbs({outwards.x * distance, outwards.y * distance});
    };
    const Point target = shape.placement.ToObj(grid.Move(atDistance(size / 2), displacement));
    const double newSize = wgTidied(size / 2 + target.x * outwards.x + target.y * outwards.y);
    if (!(newSize > 0) || newSize == wgTidied(size)) return;
    ShiftPlacement(shape, wgDisplacement(atDistance(0), atDistance((newSize - size) / 2)));
    size = newSize;
}

void MoveEdges(MWGShape& shape, KTCentredShape& outline, const Point& displacement, int grip, const wgSnapGrid& grid) {
    if (grip & (kGripLeft | kGripRight))
        MoveEdge(shape, outline.width, {grip & kGripLeft ? -1.0 : 1.0, 0}, displacement, grid);
    if (grip & (kGripBottom | kGripTop))
        MoveEdge(shape, outline.height, {0, grip & kGripBottom ? -1.0 : 1.0}, displacement, grid);
}

void MoveVertex(const KTPlacement& placement, CMDPoint& vertex, const Point& displacement, const wgSnapGrid& grid) {
    const Point from = placement.ToAbs(vertex), to = grid.Move(from, displacement);
    if (to == from) return;
    const Point own = placement.ToObj(to);
    vertex.SetPoint({wgTidied(own.x), wgTidied(own.y)});
}

auto OverrideItems(auto& o) {
    return std::tie(o.holeremoved, o.holeradius, o.holeoffsetx, o.holeoffsety);
}

int FindOverride(const MWGHoleyFibre& fibre, int hole) {
    for (int n = 1; n <= fibre.holeoverrides.size(); ++n)
        if (fibre.holeoverrides[n].holeindex == hole) return n;
    return 0;
}

}  // namespace

double wgTidied(double length) {
    constexpr double kNothing = 1e-13;
    return std::abs(length) < kNothing ? 0 : atoD(ktFormat("%.13g", length));
}

double wgSnapGrid::SnapMove(double coordinate, double displacement, double spacing) {
    if (displacement == 0) return coordinate;
    const double free = coordinate + displacement;
    if (!(spacing > 0)) return free;
    const double line = wgTidied(spacing * (displacement > 0 ? std::floor(free / spacing) : std::ceil(free / spacing)));
    return displacement > 0 ? std::max(line, coordinate) : std::min(line, coordinate);
}

int GripAt(const MWGShape& shape, const Point& point) {
    const KTShape* outline = OutlineOf(shape);
    if (!outline) return kGripWhole;
    double width, height;
    shape.GetSize(width, height);
    const Point own = shape.placement.ToObj(point);
    const auto* polygon = dynamic_cast<const KTPolygon*>(outline);
    return polygon ? VertexAt(*polygon, own, kGripShare * std::hypot(width, height)) : EdgesAt(own, width, height);
}

void Deform(MWGShape& shape, const Point& displacement, int grip, const wgSnapGrid& grid) {
    if (grip == kGripWhole)
        MoveWhole(shape, displacement, grid);
    else if (auto* centred = dynamic_cast<KTCentredShape*>(OutlineOf(shape)))
        MoveEdges(shape, *centred, displacement, grip, grid);
    else if (auto* polygon = dynamic_cast<KTPolygon*>(OutlineOf(shape)))
        MoveVertex(shape.placement, polygon->plist[grip], displacement, grid);
    else
        CodeError("MwgCanvas::Deform: Holey fibres cannot be deformed", __FILE__, __LINE__);
}

void CopyGeometry(MWGShape& shape, const MWGShape& source) {
    shape.xposn = source.xposn;
    shape.yposn = source.yposn;
    shape.xalign = source.xalign;
    shape.yalign = source.yalign;
    shape.placement = source.placement;
    shape.placement.angle = source.placement.angle;
    if (auto* simple = dynamic_cast<MWGSimpleShape*>(&shape)) simple->SetOutline(*OutlineOf(source));
}

bool HaveSameGeometry(const MWGShape& a, const MWGShape& b) {
    const auto position = [](const MWGShape& s) {
        return std::tie(s.xposn, s.yposn, s.xalign, s.yalign, s.placement.angle);
    };
    return a.GetShapeType() == b.GetShapeType() && position(a) == position(b) &&
           (!OutlineOf(a) || *OutlineOf(a) == *OutlineOf(b));
}

MWGShape::Outline GetDragOutline(const MWGShape& shape) {
    const auto* fibre = dynamic_cast<const MWGHoleyFibre*>(&shape);
    if (!fibre) return shape.GetOutlines().front();
    return wgEllipseOutline(shape.placement.GetPlanePosition(), fibre->claddingradius, fibre->claddingradius,
                            MWGShape::kDefaultSegments);
}

MWGShape::Outline GetHandlePoints(const MWGShape& shape) {
    if (shape.GetShapeType() == MWGShape::kHoleyFibre) return {shape.placement.GetPlanePosition()};
    constexpr int kEndsOfAnEllipsesAxes = 4;
    return shape.GetOutlines(kEndsOfAnEllipsesAxes).front();
}

MWGHoleOverride GetHoleOverride(const MWGHoleyFibre& fibre, int hole) {
    if (const int n = FindOverride(fibre, hole)) return fibre.holeoverrides[n];
    MWGHoleOverride none;
    none.holeindex = hole;
    return none;
}

bool SetHoleOverride(MWGHoleyFibre& fibre, const MWGHoleOverride& edited) {
    const MWGHoleOverride present = GetHoleOverride(fibre, edited.holeindex), none;
    if (OverrideItems(present) == OverrideItems(edited)) return false;
    const int n = FindOverride(fibre, edited.holeindex);
    if (n == 0)
        fibre.holeoverrides.append(edited);
    else if (OverrideItems(edited) == OverrideItems(none))
        fibre.holeoverrides.erase(n);
    else
        OverrideItems(fibre.holeoverrides[n]) = OverrideItems(edited);
    return true;
}
