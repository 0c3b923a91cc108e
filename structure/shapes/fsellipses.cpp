/*
 * Implements the ellipse and the ellipsoids over it, whole or cut off by a plane across z or y.
 * Points are mostly divided by the half axes, so that containment and height reduce to the unit
 * circle; footprints and heights of the cut lenses are those of the whole body, limited by the
 * cut. A size asked for in the plan means the extent of what is left after the cut, and is reached
 * by scaling the full sizes. As in the other shapes, a plan point's x runs along z and its y along
 * x.
 */
#include "structure/shapes/fsellipses.h"

#include <cmath>

#include "common/geometry/ellipses.h"
#include "common/geometry/lines.h"
#include "common/geometry/rectangles.h"
#include "common/geometry/simpleshapes.h"
#include "common/numbers/constants.h"
#include "common/numbers/ktnumeric.h"
#include "common/parameters/changevalue.h"
#include "common/records/recordline.h"

KT_IMPLEMENT_CLASS(FsEllipse, FsShape)
KT_IMPLEMENT_CLASS(FsEllipsoid, FsEllipse)
KT_IMPLEMENT_CLASS(FsTruncatedEllipsoidZX, FsEllipsoid)
KT_IMPLEMENT_CLASS(FsTruncatedEllipsoidY, FsEllipsoid)

namespace {

constexpr ktRecordLine kCutAcrossZ("truncationz", &FsTruncatedEllipsoidZX::truncationZ);
constexpr ktRecordLine kCutAcrossY("upward truncationy", &FsTruncatedEllipsoidY::upward,
                                   &FsTruncatedEllipsoidY::truncationY);

constexpr double kTolerance = 1e-5;  // um
constexpr double kFewestSteps = 6;
/// With so many, the chords of a circle of 1 mm radius stay within 0.02 nm of it: no zoom needs more.
constexpr double kMostSteps = 20'000;

/// Points from one eccentric angle to the other, both included, about `step` apart.
std::vector<ktPlanPoint> ArcPoints(const ktPlanPoint& halfAxes, double from, double to, double step) {
    // The length of the diagonal of the half axes times the angle is never less than the true arc,
    // so the points come out somewhat closer than `step`. Half axes 3 and 4 give 5 * 6.28 = 31.4
    // for a full turn, hence 31 steps at a step of 1.
    const double length = ktGetDistance(halfAxes) * (to - from);
    // A step of 0 or less, or one far too fine, ends in the upper limit. Comparing before the
    // division keeps the quotient small enough to convert to int.
    const double wanted = length < step * kMostSteps && step > 0 ? std::round(length / step) : kMostSteps;
    const int numSteps = static_cast<int>(std::max(wanted, kFewestSteps));
    std::vector<ktPlanPoint> points;
    points.reserve(numSteps + 1);
    for (int i = 0; i <= numSteps; ++i) {
        const double angle = from + (to - from) * i / numSteps;
        points.emplace_back(halfAxes.x * std::cos(angle), halfAxes.y * std::sin(angle));
    }
    return points;
}

/// How large the cross-section of an ellipsoid is at an offset from its centre, as a part of that through the centre.
double ScaleOfSection(double offset, double size) {
    // An offset at or beyond the end, or a size of 0, leaves no section; this also protects the
    // division and the root below. For an offset of 3 in a size of 10, part is 0.6 and the result
    // 0.8.
    if (!(2 * std::abs(offset) < size)) return 0;
    const double part = 2 * offset / size;
    return std::sqrt(1 - part * part);
}

// A cut at either end is refused, as it would leave the whole body or nothing of it.
bool CutsThrough(double offset, double size) {
    return DoubleIsMore(offset, -size / 2, kTolerance) && DoubleIsLess(offset, size / 2, kTolerance);
}

/// The factors that bring a lens to the extents; nothing when it has none to scale.
std::optional<ktPlanPoint> FactorsFor(const FsEllipsoid& lens, double extentZ, double extentX) {
    if (DoubleIsZero(lens.GetExtentZ()) || DoubleIsZero(lens.GetExtentX())) return std::nullopt;
    const auto factor = [](double wanted, double present) {
        // The marker ktUnchanged keeps a direction as it is. Otherwise the sign is dropped: -6
        // wanted where 4 is present gives 1.5.
        return std::abs(wanted) == ktUnchanged ? 1 : std::abs(wanted) / present;
    };
    return ktPlanPoint(factor(extentZ, lens.GetExtentZ()), factor(extentX, lens.GetExtentX()));
}

/// The point where the ellipse is the unit circle.
std::optional<ktPlanPoint> OnUnitScale(const ktPlanPoint& point, const ktPlanPoint& halfAxes) {
    // An ellipse with a vanishing half axis has no such scale; the callers then treat every point
    // as outside.
    if (DoubleIsZero(halfAxes.x) || DoubleIsZero(halfAxes.y)) return std::nullopt;
    return ktPlanPoint(point.x / halfAxes.x, point.y / halfAxes.y);
}

}  // namespace

// FsEllipse

ktPlanRect FsEllipse::GetBoundingRectAt(const KTPlacement& placement) const {
    // turn holds the cosine and sine of the angle, from which the exact half extents of the turned
    // ellipse follow. At 90 degrees the two half axes change places; at 45 degrees, 3 and 4 give
    // about 3.54 both ways, less than the turned bounding box would.
    const ktPlanPoint half = GetHalfAxes(), turn = ktRotateDegrees({1, 0}, placement.angle);
    ktPlanRect rect = ktGetPointRect(placement.GetPlanePosition());
    ktGrowRect(rect, std::hypot(half.x * turn.x, half.y * turn.y), std::hypot(half.x * turn.y, half.y * turn.x));
    return rect;
}

double FsEllipse::GetBoundingRadius() const {
    return std::max(GetSizeZ(), GetSizeX()) / 2;
}

bool FsEllipse::IsInFootprint(const ktPlanPoint& point) const {
    const std::optional<ktPlanPoint> scaled = OnUnitScale(point, GetHalfAxes());
    return scaled && ktDot(*scaled, *scaled) <= 1;
}

bool FsEllipse::ContainsLocal(const ktPlanPoint& point, double tolerance) const {
    // The tolerance is tried by shifting the point by that much both ways along each axis; one
    // shifted point inside is enough. With a tolerance of 0 or less only the point itself counts.
    const auto isInAt = [&](double dz, double dx) { return IsInFootprint({point.x + dz, point.y + dx}); };
    return IsInFootprint(point) || (tolerance > 0 && (isInAt(tolerance, 0) || isInAt(-tolerance, 0) ||
                                                      isInAt(0, tolerance) || isInAt(0, -tolerance)));
}

double FsEllipse::GetSignedDistance(const ktPlanPoint& point) const {
    const ktPlanPoint half = GetHalfAxes();
    return ktGetDistanceFromEllipsePerimeter(point, half.x, half.y, kTolerance);
}

std::optional<FsSizedShape::Chord> FsEllipse::GetChord(const ktPlanPoint& point, const ktPlanPoint& direction) const {
    const ktPlanPoint half = GetHalfAxes();
    const double angle = ktGetAngleRadians(direction);
    ktPlanPoint farther, nearer;
    const int numCrossings = ktIntersectLineEllipse(point, angle, {}, half.x, half.y, farther, nearer);
    if (numCrossings == 0) return std::nullopt;
    // The ends are measured from the point along the direction, negative behind it. They are true
    // distances only if the direction has length 1.
    const auto distanceTo = [&](const ktPlanPoint& crossing) { return ktDot(ktGetVector(point, crossing), direction); };
    // A line that only touches has one crossing, which serves as both ends and makes a chord of
    // length 0.
    return Chord{distanceTo(numCrossings == 2 ? nearer : farther), distanceTo(farther)};
}

std::vector<ktPlanPoint> FsEllipse::GetOutline(double step) const {
    std::vector<ktPlanPoint> points = ArcPoints(GetHalfAxes(), 0, physics::kTwoPi, step);
    // After a full turn the last point falls on the first, so it is dropped; the outline closes by
    // itself.
    points.pop_back();
    return points;
}

std::unique_ptr<KTShape> FsEllipse::NewCoreShape(double) const {
    return std::make_unique<KTEllipse>(GetExtentZ(), GetExtentX());
}

void FsEllipse::ConvertFromObsolete(ktAppPlacedShapeObject& obsolete) {
    FsShape::ConvertFromObsolete(obsolete);
    TakeSizesOf(obsolete, KTShape::kEllipse);
}

// FsEllipsoid

bool FsEllipsoid::GetBottomY(const ktPlanPoint& point, double& y) const {
    // The qualified call skips overrides in derived classes, so what is mirrored is always the top
    // of the whole ellipsoid, never a truncated one.
    if (!FsEllipsoid::GetTopY(point, y)) return false;
    y = -y;
    return true;
}

bool FsEllipsoid::GetTopY(const ktPlanPoint& point, double& y) const {
    const std::optional<ktPlanPoint> scaled = OnUnitScale(point, FsEllipse::GetHalfAxes());
    if (!scaled || ktDot(*scaled, *scaled) > 1) return false;
    // With half axes of 5 and sizeY = 4, the point (3, 0) gives 2 * sqrt(1 - 0.36) = 1.6. The test
    // above keeps the root real.
    y = GetSizeY() / 2 * std::sqrt(1 - ktDot(*scaled, *scaled));
    return true;
}

// FsTruncatedEllipsoidZX

FsTruncatedEllipsoidZX::FsTruncatedEllipsoidZX() {
    AdoptDimensions({{&truncationZ, "TruncationZ"}});
}

void FsTruncatedEllipsoidZX::SetTruncationZ(double z) {
    const ktChange change(*this);
    ktChangeValue(truncationZ, z);
}

double FsTruncatedEllipsoidZX::GetExtentZ() const {
    // What is left reaches from the cut to the far end: sizeZ = 10 cut at -2 leaves 5 + 2 = 7.
    return GetSizeZ() / 2 - truncationZ.GetValue();
}

double FsTruncatedEllipsoidZX::GetExtentX() const {
    // While the cut is at or before the centre, the widest section is still there. Beyond it the
    // flat face is the widest part: sizeZ = 10 cut at 3 leaves 0.8 of sizeX.
    return GetSizeX() * (truncationZ.GetValue() <= 0 ? 1 : ScaleOfSection(truncationZ, sizeZ));
}

void FsTruncatedEllipsoidZX::SetSize2D(double z, double x) {
    const std::optional<ktPlanPoint> factors = FactorsFor(*this, z, x);
    if (!factors) return;
    const ktChange change(*this);
    // The cut scales with the size, so the lens keeps its proportions and ends at the wanted
    // extent. With sizeZ = 10 and a cut at 3 the extent is 2; asking for 4 doubles both, and 20 /
    // 2 - 6 = 4.
    sizeZ *= factors->x;
    truncationZ *= factors->x;
    sizeX *= factors->y;
}

ktPlanRect FsTruncatedEllipsoidZX::GetBoundingRect() const {
    const double halfWidth = GetExtentX() / 2;
    return {truncationZ, halfWidth, GetSizeZ() / 2, -halfWidth};
}

ktPlanRect FsTruncatedEllipsoidZX::GetBoundingRectAt(const KTPlacement& placement) const {
    // The ellipse's own formula holds for a whole ellipse centred on the position, which the cut
    // lens is not.
    return FsShape::GetBoundingRectAt(placement);
}

bool FsTruncatedEllipsoidZX::IsInFootprint(const ktPlanPoint& point) const {
    return point.x >= truncationZ.GetValue() && FsEllipsoid::IsInFootprint(point);
}

double FsTruncatedEllipsoidZX::GetSignedDistance(const ktPlanPoint& point) const {
    const double cut = truncationZ, toCurve = FsEllipsoid::GetSignedDistance(point);
    // Inside, the nearer of curve and flat face counts, and both distances are positive.
    if (IsInFootprint(point)) return std::min(toCurve, point.x - cut);

    // Outside, the normal at the rim parts what is nearest to the curve from what is nearest to the flat face.
    const ktPlanPoint half = GetHalfAxes(), rim(cut, half.y * ScaleOfSection(cut, sizeZ));
    // The tangent to the ellipse at the rim, pointing towards larger z. A positive product with it
    // puts the point beyond the normal there; the absolute value of y lets the upper rim stand for
    // both.
    const ktPlanPoint tangent(half.x * half.x * rim.y, -half.y * half.y * rim.x);
    const bool pastNormal = ktDot(ktGetVector(rim, {point.x, std::abs(point.y)}), tangent) > 0;
    // Cut before the centre, the curve also serves points behind the cut plane that lie past the
    // normal. Cut beyond it, a point must be both past the normal and in front of the plane. With
    // half axes of 5 and a cut at 3, (2, 0) is past the normal but behind the plane, so it is 1
    // from the flat face and the result is -1.
    const bool facesCurve = cut < 0 ? pastNormal || point.x >= cut : pastNormal && point.x >= cut;
    return facesCurve ? toCurve : -ktGetDistanceFromLine(point, rim, ktPlanPoint(rim.x, -rim.y));
}

std::optional<FsSizedShape::Chord> FsTruncatedEllipsoidZX::GetChord(const ktPlanPoint& point,
                                                                    const ktPlanPoint& direction) const {
    // Of the whole ellipse's chord, only the part with z at or above the cut is kept.
    return Clip(FsEllipsoid::GetChord(point, direction), truncationZ.GetValue() - point.x, -direction.x);
}

std::vector<ktPlanPoint> FsTruncatedEllipsoidZX::GetOutline(double step) const {
    const ktPlanPoint half = GetHalfAxes();
    if (DoubleIsZero(half.x)) return {};
    // The eccentric angle of the rim: a half axis of 5 cut at 3 gives acos(0.6), about 53 degrees.
    // The clamp keeps acos defined when the cut lies outside the ellipse.
    const double rim = std::acos(std::clamp(truncationZ.GetValue() / half.x, -1.0, 1.0));
    // Both ends are kept here, unlike for the whole ellipse: the line that closes the outline
    // between them is the flat face.
    return ArcPoints(half, -rim, rim, step);
}

std::unique_ptr<KTShape> FsTruncatedEllipsoidZX::NewCoreShape(double step) const {
    // The ellipse's own core shape would lack the flat face.
    return FsShape::NewCoreShape(step);
}

bool FsTruncatedEllipsoidZX::GetBottomY(const ktPlanPoint& point, double& y) const {
    return point.x >= truncationZ.GetValue() && FsEllipsoid::GetBottomY(point, y);
}

bool FsTruncatedEllipsoidZX::GetTopY(const ktPlanPoint& point, double& y) const {
    return point.x >= truncationZ.GetValue() && FsEllipsoid::GetTopY(point, y);
}

bool FsTruncatedEllipsoidZX::IsGeometryValid() const {
    return FsEllipsoid::IsGeometryValid() && CutsThrough(truncationZ, sizeZ);
}

bool FsTruncatedEllipsoidZX::WriteContent(FBuff& out) {
    return FsEllipsoid::WriteContent(out) && kCutAcrossZ.Write(out, *this);
}

bool FsTruncatedEllipsoidZX::ReadContent(TextBlock& in) {
    return FsEllipsoid::ReadContent(in) && kCutAcrossZ.Read(in, *this, GetTypeName()) &&
           (!FsEllipsoid::IsGeometryValid() || WarnOfInvalidGeometry(GetTypeName(), in));
}

void FsTruncatedEllipsoidZX::OnPublish() {
    FsEllipsoid::OnPublish();
    PublishVar(
        "truncationz", truncationZ,
        "position in the object-coordinates z-direction at which the ellipsoid is truncated in " + ktMicronsString);
}

// FsTruncatedEllipsoidY

FsTruncatedEllipsoidY::FsTruncatedEllipsoidY() {
    AdoptDimensions({{&truncationY, "TruncationY"}});
    AdoptFlag(upward);
}

void FsTruncatedEllipsoidY::SetUpward(bool up) {
    const ktChange change(*this);
    upward = up;
}

void FsTruncatedEllipsoidY::SetTruncationY(double y) {
    const ktChange change(*this);
    ktChangeValue(truncationY, y);
}

double FsTruncatedEllipsoidY::GetFootprintScale() const {
    const double cut = truncationY;
    // As long as the kept part includes the widest section at y = 0, the footprint is whole;
    // otherwise it shrinks to the cut face. With sizeY = 10 and a cut at 3 the scale is 0.8 upward
    // and 1 downward.
    return (upward ? cut <= 0 : cut >= 0) ? 1 : ScaleOfSection(cut, sizeY);
}

void FsTruncatedEllipsoidY::SetSize2D(double z, double x) {
    const std::optional<ktPlanPoint> factors = FactorsFor(*this, z, x);
    if (!factors) return;
    const ktChange change(*this);
    // Unlike the cut across z, this one lies along y, so scaling the plan leaves it alone.
    sizeZ *= factors->x;
    sizeX *= factors->y;
}

ktPlanRect FsTruncatedEllipsoidY::GetBoundingRectAt(const KTPlacement& placement) const {
    return FsShape::GetBoundingRectAt(placement);
}

bool FsTruncatedEllipsoidY::GetYRange(double& bottom, double& top) const {
    FsEllipsoid::GetYRange(bottom, top);
    // Upward keeps the part above the cut, downward the part below it.
    if (upward)
        bottom = std::max(bottom, truncationY.GetValue());
    else
        top = std::min(top, truncationY.GetValue());
    return true;
}

bool FsTruncatedEllipsoidY::GetHeights(const ktPlanPoint& point, double& bottom, double& top) const {
    double reach = 0, lowest = 0, highest = 0;
    if (!FsEllipsoid::GetTopY(point, reach)) return false;
    GetYRange(lowest, highest);
    // The column through the whole ellipsoid, from -reach to reach, is limited to the range the
    // cut leaves. Upward with a cut at 0.5, a reach of 1.6 gives 0.5 to 1.6, while a reach of 0.3
    // falls short of the cut and gives nothing.
    lowest = std::max(lowest, -reach);
    highest = std::min(highest, reach);
    if (lowest > highest) return false;
    // The results are written only on success, so a caller's values survive a miss.
    bottom = lowest;
    top = highest;
    return true;
}

bool FsTruncatedEllipsoidY::GetBottomY(const ktPlanPoint& point, double& y) const {
    double top = 0;
    return GetHeights(point, y, top);
}

bool FsTruncatedEllipsoidY::GetTopY(const ktPlanPoint& point, double& y) const {
    double bottom = 0;
    return GetHeights(point, bottom, y);
}

bool FsTruncatedEllipsoidY::IsGeometryValid() const {
    return FsEllipsoid::IsGeometryValid() && CutsThrough(truncationY, sizeY);
}

bool FsTruncatedEllipsoidY::WriteContent(FBuff& out) {
    return FsEllipsoid::WriteContent(out) && kCutAcrossY.Write(out, *this);
}

bool FsTruncatedEllipsoidY::ReadContent(TextBlock& in) {
    // The cut's line follows the ellipsoid's content, in the order in which WriteContent puts them
    // out.
    return FsEllipsoid::ReadContent(in) && kCutAcrossY.Read(in, *this, GetTypeName()) &&
           (!FsEllipsoid::IsGeometryValid() || WarnOfInvalidGeometry(GetTypeName(), in));
}

void FsTruncatedEllipsoidY::OnPublish() {
    FsEllipsoid::OnPublish();
    PublishVar("upward", upward,
               "1 if the truncated ellipsoid lens is in the positive y-direction or 0 if it is in the negative "
               "y-direction");
    PublishVar(
        "truncationy", truncationY,
        "position in the object-coordinates y-direction at which the ellipsoid is truncated in " + ktMicronsString);
}
