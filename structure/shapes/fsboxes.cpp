/*
 * Implements the shapes with a rectangular or right-triangular footprint, and the bodies that
 * stand on a rectangle. In local plan points x runs along z and y along x, so sizeZ goes with
 * point.x and sizeX with point.y. The bodies add a bottom and a top height at each point of the
 * footprint: the cuboid and cylinder mirror their top, while the pointed ones derive both from
 * GetRise and the upward flag. Signed distances are positive inside and negative outside.
 */
#include "structure/shapes/fsboxes.h"

#include <cmath>
#include <limits>

#include "common/geometry/lines.h"
#include "common/geometry/rectangles.h"
#include "common/geometry/simpleshapes.h"
#include "common/numbers/ktnumeric.h"
#include "common/parameters/changevalue.h"
#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(FsRectangle, FsShape)
KT_IMPLEMENT_CLASS(FsCuboid, FsRectangle)
KT_IMPLEMENT_CLASS(FsCylinder, FsRectangle)
KT_IMPLEMENT_CLASS(FsRightPrism, FsRectangle)
KT_IMPLEMENT_CLASS(FsPyramid, FsRectangle)
KT_IMPLEMENT_CLASS(FsRightTriangle, FsShape)

namespace {

constexpr ktRecordLine kHeightAndSense("sizey upward", &FsPointedBox::sizeY, &FsPointedBox::upward);
// An unclipped chord reaches this far both ways; clipping then brings its ends in.
constexpr double kEndless = std::numeric_limits<double>::max();

/// The bottom of a body that is the mirror image of its top.
bool GetMirroredTop(const FsShape& body, const ktPlanPoint& point, double& y) {
    // Works only for bodies symmetric about y = 0. When the point is off the body, y is left as
    // the top query left it.
    if (!body.GetTopY(point, y)) return false;
    y = -y;
    return true;
}

}  // namespace

// FsRectangle

bool FsRectangle::ContainsLocal(const ktPlanPoint& point, double tolerance) const {
    return DoubleIsLessOrEqual(std::abs(point.x), GetSizeZ() / 2, tolerance) &&
           DoubleIsLessOrEqual(std::abs(point.y), GetSizeX() / 2, tolerance);
}

double FsRectangle::GetSignedDistance(const ktPlanPoint& point) const {
    const double beyondZ = std::abs(point.x) - GetSizeZ() / 2, beyondX = std::abs(point.y) - GetSizeX() / 2;
    // Off a corner, both excesses are positive and the corner itself is nearest; elsewhere the
    // larger excess decides. With sizes 4 and 2, the point (1, 0) gives 1, and (5, 5) gives
    // -hypot(3, 4) = -5.
    return beyondZ > 0 && beyondX > 0 ? -std::hypot(beyondZ, beyondX) : -std::max(beyondZ, beyondX);
}

std::optional<FsSizedShape::Chord> FsRectangle::GetChord(const ktPlanPoint& point, const ktPlanPoint& direction) const {
    std::optional<Chord> chord = Chord{-kEndless, kEndless};
    // Each Clip takes how far the point lies beyond one side and how fast that grows along the
    // direction. For sizeZ = 4, a point at z = 1 and a direction along z, the two z sides leave
    // the chord from -3 to 1.
    for (const double sign : {-1, 1}) {
        chord = Clip(chord, sign * point.x - GetSizeZ() / 2, sign * direction.x);
        chord = Clip(chord, sign * point.y - GetSizeX() / 2, sign * direction.y);
    }
    return chord;
}

ktPlanPoint FsRectangle::GetCorner(int i) const {
    if (i < 1 || i > 4) return {};
    // With sizes 4 and 2 the corners 1 to 4 are (-2, -1), (2, -1), (2, 1) and (-2, 1). Any other
    // number gives the origin.
    return {GetSizeZ() * (i == 2 || i == 3 ? 0.5 : -0.5), GetSizeX() * (i >= 3 ? 0.5 : -0.5)};
}

/// The opposite side stays where it is.
bool FsRectangle::MoveSide(int side, const ktPlanPoint& point, double leastSizeZ, double leastSizeX) {
    if (side < 1 || side > 4) return false;
    // The outward normals of sides 1 to 4, where side 1 joins corners 1 and 2, and so on round.
    const ktPlanPoint outwards[] = {{0, -1}, {1, 0}, {0, 1}, {-1, 0}};
    const ktPlanPoint& outward = outwards[side - 1];
    ktParameter<double>& size = outward.x != 0 ? sizeZ : sizeX;
    const double before = size;
    // The new size is the distance from the opposite side to the dragged point. With sizeZ = 4 and
    // side 2 dragged to z = 3 it is 2 + 3 = 5; the centre then moves by 0.5, which leaves the
    // opposite side at -2.
    const double after =
        std::max(before / 2 + ktDot(placement_.ToObj(point), outward), outward.x != 0 ? leastSizeZ : leastSizeX);
    if (!(after > 0)) return false;

    // The shift is made in object coordinates and then converted, so it follows the side of a
    // turned rectangle too.
    const ktPlanPoint centre = placement_.ToAbs(ktGetPointAlong({}, outward, (after - before) / 2));
    const ktChange change(*this);
    ktChangeValue(size, after);
    SetPositionZX(centre.x, centre.y);
    return true;
}

std::vector<ktPlanPoint> FsRectangle::GetOutline(double) const {
    return {GetCorner(1), GetCorner(2), GetCorner(3), GetCorner(4)};
}

std::unique_ptr<KTShape> FsRectangle::NewCoreShape(double) const {
    return std::make_unique<KTRectangle>(GetSizeZ(), GetSizeX());
}

void FsRectangle::ConvertFromObsolete(ktAppPlacedShapeObject& obsolete) {
    FsShape::ConvertFromObsolete(obsolete);
    TakeSizesOf(obsolete, KTShape::kRectangle);
}

// Bodies over a rectangle

bool FsCuboid::GetBottomY(const ktPlanPoint& point, double& y) const {
    return GetMirroredTop(*this, point, y);
}

bool FsCuboid::GetTopY(const ktPlanPoint& point, double& y) const {
    if (!ContainsLocal(point, -1)) return false;
    y = GetSizeY() / 2;
    return true;
}

bool FsCylinder::GetBottomY(const ktPlanPoint& point, double& y) const {
    return GetMirroredTop(*this, point, y);
}

bool FsCylinder::GetTopY(const ktPlanPoint& point, double& y) const {
    // HasArea comes first because the next line divides by the size in x.
    if (!HasArea() || !ContainsLocal(point, -1)) return false;
    const double across = 2 * point.y / GetSizeX();
    // Half an ellipse across x: with sizeX = 4, sizeY = 2 and point.y = 1, across is 0.5 and y
    // about 0.87. The lower limit of 0 keeps the root real for points that count as inside but lie
    // a trace beyond the edge.
    y = GetSizeY() / 2 * std::sqrt(std::max(1 - across * across, 0.0));
    return true;
}

void FsPointedBox::SetUpward(bool up) {
    const ktChange change(*this);
    upward = up;
}

bool FsPointedBox::GetBottomY(const ktPlanPoint& point, double& y) const {
    if (!HasArea() || !ContainsLocal(point, -1)) return false;
    // Pointing up, the flat face is at the bottom; pointing down, the slope is. With sizeY = 4 and
    // a rise of 0.25 the body reaches from -2 to -1 when upward and from 1 to 2 when downward.
    y = GetSizeY() * (upward ? -0.5 : 0.5 - GetRise(point));
    return true;
}

bool FsPointedBox::GetTopY(const ktPlanPoint& point, double& y) const {
    if (!HasArea() || !ContainsLocal(point, -1)) return false;
    y = GetSizeY() * (upward ? GetRise(point) - 0.5 : 0.5);
    return true;
}

bool FsPointedBox::WriteHeight(FBuff& out) const {
    return kHeightAndSense.Write(out, *this);
}

bool FsPointedBox::ReadHeight(TextBlock& in) {
    return kHeightAndSense.Read(in, *this, GetBodyName());
}

void FsPointedBox::OnPublish() {
    FsRectangle::OnPublish();
    if (!IsAskedFor("upward")) return;
    PublishVar(
        "upward", upward,
        ktFormat("1 if the apex of the %s is in the positive y-direction or 0 if it is in the negative y-direction",
                 GetNameOfPointedPart()));
}

double FsRightPrism::GetRise(const ktPlanPoint& point) const {
    // Runs from 0 at the side of least x to 1 at that of largest x. The callers have checked
    // HasArea, so the divisor is not 0; the same goes for the pyramid.
    return 0.5 + point.y / GetSizeX();
}

double FsPyramid::GetRise(const ktPlanPoint& point) const {
    // The side that is relatively nearest sets the height. For sizes 4 and 2, the point (1, 0.25)
    // gives 1 - 2 * max(0.25, 0.125) = 0.5.
    return 1 - 2 * std::max(std::abs(point.x) / GetSizeZ(), std::abs(point.y) / GetSizeX());
}

// FsRightTriangle

ktPlanPoint FsRightTriangle::GetCorner(int i) const {
    return {i == 2 ? GetSizeZ() : 0, i == 3 ? GetSizeX() : 0};
}

std::vector<ktPlanPoint> FsRightTriangle::GetOutline(double) const {
    return {GetCorner(1), GetCorner(2), GetCorner(3)};
}

ktPlanRect FsRightTriangle::GetBoundingRectAt(const KTPlacement& placement) const {
    // Corner 1 is the position itself, so only the other two have to be turned with the placement.
    ktPlanRect rect = ktGetPointRect(placement.GetPlanePosition());
    for (const int corner : {2, 3}) ktAccumulatePoint(rect, placement.ToAbs(GetCorner(corner)));
    return rect;
}

double FsRightTriangle::GetBoundingRadius() const {
    // The circle is centred on the right angle, from which the end of the longer leg is farthest.
    return std::max(GetSizeZ(), GetSizeX());
}

bool FsRightTriangle::ContainsLocal(const ktPlanPoint& point, double tolerance) const {
    const double margin = std::max(tolerance, 0.0), z = sizeZ, x = sizeX;
    // Without a margin, the last condition is the hypotenuse: for sizes 4 and 2 the point (2, 1)
    // gives 8 <= 8 and lies on it. A negative tolerance counts as 0.
    return point.x >= -margin && point.y >= -margin && x * point.x + z * point.y <= (z + margin) * (x + margin);
}

double FsRightTriangle::GetSignedDistance(const ktPlanPoint& point) const {
    // i % 3 + 1 is the next corner, so side 3 leads back to corner 1.
    const auto toSide = [&](int i) { return ktGetDistanceFromLine(point, GetCorner(i), GetCorner(i % 3 + 1)); };
    const double distance = std::min({toSide(1), toSide(2), toSide(3)});
    return ContainsLocal(point, -1) ? distance : -distance;
}

std::optional<FsSizedShape::Chord> FsRightTriangle::GetChord(const ktPlanPoint& point,
                                                             const ktPlanPoint& direction) const {
    if (!HasArea()) return std::nullopt;
    const double hypotenuse = std::hypot(GetSizeZ(), GetSizeX());
    // The unit normal of the hypotenuse: for sizeZ = 4 and sizeX = 3 it is (0.6, 0.8). The legs
    // only demand that neither coordinate be negative; the hypotenuse is then measured from corner
    // 2, which lies on it.
    const ktPlanPoint outward(GetSizeX() / hypotenuse, GetSizeZ() / hypotenuse);
    const std::optional<Chord> betweenLegs =
        Clip(Clip(Chord{-kEndless, kEndless}, -point.x, -direction.x), -point.y, -direction.y);
    return Clip(betweenLegs, ktDot(ktGetVector(GetCorner(2), point), outward), ktDot(direction, outward));
}
