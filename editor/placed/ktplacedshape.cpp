#include "editor/placed/ktplacedshape.h"

#include "common/geometry/lines.h"
#include "common/geometry/polygonshapes.h"
#include "common/geometry/rectangles.h"
#include "common/geometry/simpleshapes.h"
#include "common/geometry/vectors.h"
#include "common/numbers/constants.h"
#include "common/numbers/ktnumeric.h"
#include "common/parameters/changevalue.h"
#include "common/polygons/outline.h"
#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(ktAppPlacedShapeObject, ktAppPlacedObject)
KT_IMPLEMENT_CLASS(ktEditablePolygon, ktAppPlacedShapeObject)

namespace {

struct ShapeSnapshot : ktPlacedSnapshot {
    std::unique_ptr<KTShape> shape;
};

/// The vertex list of a polygon, if it has the place i or, with `extra`, one behind its end.
CMDPointList* VerticesHolding(KTShape* shape, int i, int extra = 0) {
    auto* polygon = dynamic_cast<KTPolygon*>(shape);
    return polygon && i >= 1 && i <= polygon->plist.size() + extra ? &polygon->plist : nullptr;
}

}  // namespace

// ktAppShapeObject

void ktAppShapeObject::SetShape(std::unique_ptr<KTShape> shape) {
    shape_ = std::move(shape);
    shape_->SetParent(&owner_);
}

std::vector<ktPlanPoint> ktAppShapeObject::GetVertices() const {
    if (const auto* polygon = dynamic_cast<const KTPolygon*>(shape_.get())) return polygon->GetVertices();
    if (shape_->type != KTShape::kRectangle) return {};
    const ktPlanRect r = shape_->getBoundingRect();
    return {{r.left, r.bottom}, {r.right, r.bottom}, {r.right, r.top}, {r.left, r.top}};
}

ktPlanPoint ktAppShapeObject::GetVertex(int i) const {
    const std::vector<ktPlanPoint> vertices = GetVertices();
    return i >= 1 && i <= std::ssize(vertices) ? vertices[i - 1] : ktPlanPoint();
}

void ktAppShapeObject::SetVertex(int i, const ktPlanPoint& point) {
    if (CMDPointList* vertices = VerticesHolding(shape_.get(), i)) {
        const ktChange change(owner_);
        ktChangeValue((*vertices)[i].x, point.x);
        ktChangeValue((*vertices)[i].y, point.y);
    }
}

void ktAppShapeObject::InsertVertex(int i, const ktPlanPoint& point) {
    if (CMDPointList* vertices = VerticesHolding(shape_.get(), i, 1)) {
        const ktChange change(owner_);
        vertices->insert(i, point);
    }
}

void ktAppShapeObject::RemoveVertex(int i) {
    if (CMDPointList* vertices = VerticesHolding(shape_.get(), i)) {
        const ktChange change(owner_);
        vertices->erase(i);
    }
}

// Outlines

bool ktIsOutlineValid(std::span<const ktPlanPoint> vertices) {
    ktOutline outline;
    for (const ktPlanPoint& vertex : vertices) outline.append(vertex);
    return vertices.size() >= 3 && !ktCheckPolygonEdgesIntersect(outline);
}

std::optional<std::array<ktPlanPoint, 2>> ktSlideSide(std::vector<ktPlanPoint> vertices, int side,
                                                      const ktPlanPoint& point, double angle) {
    const auto vertex = [&](int k) -> ktPlanPoint& {
        return vertices[(side - 1 + k + vertices.size()) % vertices.size()];
    };
    std::array<ktPlanPoint, 2> ends;
    const double radians = ktDegreesToRadians(angle);
    if (!ktIntersectLines(point, radians, vertex(0), ktGetAngleRadians(vertex(-1), vertex(0)), ends[0]) ||
        !ktIntersectLines(point, radians, vertex(1), ktGetAngleRadians(vertex(1), vertex(2)), ends[1]))
        return std::nullopt;
    // A side that is pushed past the far end of a neighbour turns the outline inside out.
    if (ktDot(ktGetVector(vertex(-1), ends[0]), ktGetVector(vertex(-1), vertex(0))) <= 0 ||
        ktDot(ktGetVector(vertex(2), ends[1]), ktGetVector(vertex(2), vertex(1))) <= 0)
        return std::nullopt;
    vertex(0) = ends[0];
    vertex(1) = ends[1];
    return ktIsOutlineValid(vertices) ? std::optional(ends) : std::nullopt;
}

// ktAppPlacedShapeObject

ktAppPlacedShapeObject::ktAppPlacedShapeObject() {
    shape_.SetShape(std::make_unique<KTRectangle>());
}

ktEditablePolygon::ktEditablePolygon() {
    GetShapeObject().SetShape(std::make_unique<KTPolygon>());
}

double ktAppPlacedShapeObject::GetSizeZ() const {
    return GetBoundingRect().Width();
}

double ktAppPlacedShapeObject::GetSizeX() const {
    return GetBoundingRect().Height();
}

void ktAppPlacedShapeObject::SetSize2D(double sizeZ, double sizeX) {
    // The shape scales about its origin, and measures itself without it.
    double width = 0, height = 0;
    Shape().getSize(width, height);
    const auto scaled = [](double own, double present, double wanted) {
        return std::abs(wanted) == ktUnchanged ? own : present > 0 ? wanted * (own / present) : wanted;
    };
    const ktChange change(*this);
    Shape().setSize(scaled(width, GetSizeZ(), sizeZ), scaled(height, GetSizeX(), sizeX));
}

ktPlanRect ktAppPlacedShapeObject::GetBoundingRect() const {
    ktPlanRect rect = Shape().getBoundingRect();
    ktAccumulatePoint(rect, {});
    return rect;
}

ktPlanRect ktAppPlacedShapeObject::GetBoundingRectAt(const KTPlacement& placement) const {
    return Shape().getBoundingRectWithPlacement(placement);
}

ktPlanRect ktAppPlacedShapeObject::GetOutlineRectAt(const KTPlacement& placement) const {
    const std::vector<ktPlanPoint> vertices = shape_.GetVertices();
    if (vertices.empty()) return GetBoundingRectAt(placement);
    ktPlanRect rect = ktGetPointRect(placement.ToAbs(vertices.front()));
    for (const ktPlanPoint& vertex : vertices) ktAccumulatePoint(rect, placement.ToAbs(vertex));
    return rect;
}

std::vector<ktPlanPoint> ktAppPlacedShapeObject::GetOutline(double step) const {
    if (const auto* regular = dynamic_cast<const KTRegularPolygon*>(&Shape())) return regular->GetVertices();
    if (Shape().type != KTShape::kEllipse) return shape_.GetVertices();
    const double perimeter = physics::kTwoPi * GetBoundingRadius();
    KTRegularPolygon outline(
        std::clamp(step > 0 ? ktRoundDoubleUpToInt(perimeter / step, 0) : 0, 8, KTRegularPolygon::kMostVertices));
    outline.width = GetSizeZ();
    outline.height = GetSizeX();
    return outline.GetVertices();
}

std::unique_ptr<KTShape> ktAppPlacedShapeObject::NewCoreShape(double) const {
    std::unique_ptr<KTShape> values = Shape().newCopy(kNoNameSpace);
    values->SetParent(nullptr);
    return values;
}

bool ktAppPlacedShapeObject::MoveSide(int side, const ktPlanPoint& point, double leastSizeZ, double leastSizeX) {
    if (side < 1 || side > GetNumCorners()) return false;
    if (!IsPolygon()) return MoveRectangleSide(side, placement_.ToObj(point), leastSizeZ, leastSizeX), true;
    const double angle = ktGetAngleDegrees(GetCorner(side), GetCorner(side % GetNumCorners() + 1));
    return MoveSideOntoEdge(side, point, angle + placement_.angle, leastSizeZ, leastSizeX);
}

void ktAppPlacedShapeObject::MoveRectangleSide(int side, const ktPlanPoint& localPoint, double leastSizeZ,
                                               double leastSizeX) {
    ktPlanRect r = GetBoundingRect();
    switch (side) {
        case 1: r.bottom = std::min(localPoint.y, r.top - leastSizeX); break;
        case 2: r.right = std::max(localPoint.x, r.left + leastSizeZ); break;
        case 3: r.top = std::max(localPoint.y, r.bottom + leastSizeX); break;
        default: r.left = std::min(localPoint.x, r.right - leastSizeZ);
    }
    const ktPlanPoint centre = placement_.ToAbs(r.getCentre());
    SetRotBounds(r.Width(), r.Height(), centre.x, centre.y);
}

bool ktAppPlacedShapeObject::MoveSideOntoEdge(int side, const ktPlanPoint& point, double edgeAngle, double, double) {
    if (side < 1 || side > GetNumVertices()) return false;
    const auto ends = ktSlideSide(shape_.GetVertices(), side, placement_.ToObj(point), edgeAngle - placement_.angle);
    if (!ends) return false;
    const ktChange change(*this);
    shape_.SetVertex(side, (*ends)[0]);
    shape_.SetVertex(side % GetNumVertices() + 1, (*ends)[1]);
    return true;
}

void ktAppPlacedShapeObject::SetOrigin(double z, double x) {
    if (!IsPolygon()) return;
    const ktChange change(*this);
    const KTPlacement before = placement_;
    SetPositionZX(z, x);
    int i = 0;
    for (const ktPlanPoint& vertex : shape_.GetVertices())
        shape_.SetVertex(++i, placement_.ToObj(before.ToAbs(vertex)));
}

bool ktAppPlacedShapeObject::IsGeometryValid() const {
    double width = 0, height = 0;
    Shape().getSize(width, height);
    return IsPolygon() ? ktIsOutlineValid(shape_.GetVertices()) : width > 0 && height > 0;
}

bool ktAppPlacedShapeObject::IsExpressionFree() const {
    return ktAppPlacedObject::IsExpressionFree() && Shape().AreAllParametersValues();
}

std::unique_ptr<ktPlacementSnapshot> ktAppPlacedShapeObject::SavePlacementSnapshot() {
    auto snapshot = std::make_unique<ShapeSnapshot>();
    FillSnapshot(*snapshot);
    snapshot->shape = Shape().newCopy(GetNameSpace());
    return snapshot;
}

void ktAppPlacedShapeObject::RestorePlacementSnapshot(const ktPlacementSnapshot& snapshot) {
    const KTShape& saved = *static_cast<const ShapeSnapshot&>(snapshot).shape;
    NotifyWillChange(true);
    ktAppPlacedObject::RestorePlacementSnapshot(snapshot);
    const KTString replaced = Shape().getDefString();
    shape_.SetShape(saved.newCopy(GetNameSpace()));
    NameReplaced(replaced);
    NotifyChanged(true);
}

void ktAppPlacedShapeObject::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppPlacedObject::CopyFrom(source, map);
    ktNameSpace* scope = GetNameSpace();
    shape_.SetShape(static_cast<const ktAppPlacedShapeObject&>(source).Shape().newCopy(scope ? scope : kNoNameSpace));
}

bool ktAppPlacedShapeObject::WriteContent(FBuff& out) {
    if (!ktAppPlacedObject::WriteContent(out)) return false;
    out.Append(Shape().getDefString() + " // " + Shape().getDefStringComment() + "\n");
    return true;
}

bool ktAppPlacedShapeObject::ReadContent(TextBlock& in) {
    if (!ktAppPlacedObject::ReadContent(in)) return false;
    std::unique_ptr<KTShape> shape = KTShape::ParseShape(GetNameSpace(), in.gets());
    if (!shape) return ktRefuseLine("Invalid shape: %s", in.getLastLine());
    shape_.SetShape(std::move(shape));
    if (!IsGeometryValid()) wlprintf("Invalid shape: %s", in.getLastLine());  // kept, for the user to mend
    return true;
}

void ktAppPlacedShapeObject::OnPublish() {
    ktAppPlacedObject::OnPublish();
    PublishEdit(
        "setvertex",
        [this](int i, double z, double x) {
            shape_.SetVertex(i, {z, x});
        },
        "( index, z, x ): move a vertex of a polygon");
    PublishEdit(
        "insertvertex",
        [this](int i, double z, double x) {
            shape_.InsertVertex(i, {z, x});
        },
        "( index, z, x ): insert a vertex into a polygon");
    PublishEdit(
        "removevertex", [this](int i) { shape_.RemoveVertex(i); }, "( index ): remove a vertex of a polygon");
}
