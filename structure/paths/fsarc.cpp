/*
 * Works out the geometry of an arc in local coordinates, where it starts at the origin along z and
 * turns about (0, radius). GetPointAt turns degrees swept and an offset across into a point, and
 * GetSweptAngle finds the degrees for a point; bounds, hit tests, line contacts and outlines are
 * built on these two. The sign of the radius gives the sense of turning, so sizes use its absolute
 * value and directions use GetSense. The setters keep the dimensions in range, while
 * IsGeometryValid tests values that arrive by another way, such as a record.
 */
#include "structure/paths/fsarc.h"

#include <cmath>

#include "common/geometry/ellipses.h"
#include "common/geometry/lines.h"
#include "common/geometry/rectangles.h"
#include "common/parameters/changevalue.h"
#include "common/records/recordline.h"
#include "structure/paths/outlinepieces.h"

KT_IMPLEMENT_CLASS(FsArc, FsShape)

namespace {

// One table serves WriteContent and ReadContent, so the names and members must stay in the same
// order.
constexpr ktRecordLine kDimensions("radius arcangle pathwidth", &FsArc::radius, &FsArc::arcAngle, &FsArc::pathWidth);

}  // namespace

FsArc::FsArc() {
    AdoptDimensions({{&radius, "Radius"}, {&arcAngle, "ArcAngle"}, {&pathWidth, "PathWidth"}});
}

// Setters

void FsArc::SetRadius(double newRadius) {
    // A radius too close to 0 becomes +kLeastSize, even if it was negative, so such an arc turns
    // anticlockwise. A radius of -3 is kept and turns clockwise.
    Edit([&] { ktChangeValue(radius, std::abs(newRadius) < kLeastSize ? kLeastSize : newRadius); });
}

void FsArc::SetArcAngle(double angle) {
    Edit([&] { ktChangeValue(arcAngle, std::clamp(angle, 0.0, 360.0)); });
}

void FsArc::SetRadiusArcAngle(double newRadius, double angle) {
    // Both setters open an Edit of their own inside this one, so Edit has to allow nesting.
    Edit([&] { SetRadius(newRadius), SetArcAngle(angle); });
}

void FsArc::SetPathWidth(double width) {
    // The lower limit is applied last and wins if the two conflict. With radius 2 a width of 5
    // becomes 4, which brings the inner radius to 0.
    Edit([&] { ktChangeValue(pathWidth, std::max(std::min(width, 2 * std::abs(radius)), kLeastSize)); });
}

bool FsArc::IsGeometryValid() const {
    // The limits have a small tolerance, so a width equal to the diameter, with inner radius 0,
    // still passes after rounding.
    return std::abs(radius) > kNoSize && std::abs(radius) < kFsFarthest && arcAngle >= -kNoSize &&
           arcAngle <= 360 + kNoSize && pathWidth > kNoSize && GetInnerRadius() >= -kNoSize;
}

// Points and angles

// With 2 sin^2(a/2) for 1 - cos(a), an arc that is pulled all but straight keeps its digits.
ktPlanPoint FsArc::GetPointAt(double swept, double across) const {
    // With radius 2, across 0 and 90 degrees, halfSine squared is 0.5 and the point is (2, 2).
    // With radius -2 it is (2, -2): GetSense keeps the start heading towards +z in both cases.
    const double angle = ktDegreesToRadians(swept), halfSine = std::sin(angle / 2);
    return {GetSense() * (radius - across) * std::sin(angle), across + 2 * (radius - across) * halfSine * halfSine};
}

double FsArc::GetSweptAngle(const ktPlanPoint& point) const {
    constexpr double kRounding = 1e-9;  // um; so little before the first facet is on it, and not a full turn further
    // The angle about the centre, counted from the start of the arc. GetSense makes it grow along
    // the arc for either sense of turning. For radius 2 the point (2, 2) gives atan2(2, 0), which
    // is 90 degrees.
    const double angle = ktRadiansToDegrees(std::atan2(point.x, GetSense() * (radius - point.y)));
    if (angle >= 0) return angle;
    // A point at x = -1e-12 beside the start would otherwise come out near 360 and fall outside a
    // 90 degree arc. The test for more than -90 limits this to the start's side of the centre; on
    // the far side the same x rightly gives about 180.
    return angle > -90 && point.x > -kRounding ? 0 : angle + 360;
}

bool FsArc::GetFacet1Corners(ktPlanPoint& upper, ktPlanPoint& lower) const {
    // Upper before lower here, and lower before upper at facet 2, so the four corners follow each
    // other round the shape.
    upper = {0, pathWidth / 2};
    lower = {0, -pathWidth / 2};
    return true;
}

bool FsArc::GetFacet2Corners(ktPlanPoint& lower, ktPlanPoint& upper) const {
    lower = GetPointAt(arcAngle, -pathWidth / 2);
    upper = GetPointAt(arcAngle, pathWidth / 2);
    return true;
}

double FsArc::GetAngleAt(double z, double x) const {
    // The direction turns with the arc: after 90 degrees swept it is the placement's angle plus
    // 90, or minus 90 for a negative radius.
    return placement_.angle + GetSense() * GetSweptAngle(placement_.ToObj({z, x}));
}

// Bounds

ktPlanRect FsArc::GetBoundingRectAt(const KTPlacement& placement) const {
    // The origin is the middle of the first facet, so starting from it cannot make the bounds too
    // large.
    ktPlanRect rect = ktGetPointRect(placement.GetPlanePosition());
    // The outer edge lies to the right of an anticlockwise arc and to the left of a clockwise one,
    // hence the sign.
    const double outerEdge = -GetSense() * pathWidth / 2;
    for (const double swept : {0.0, arcAngle.GetValue()})
        for (const double across : {outerEdge, -outerEdge})
            ktAccumulatePoint(rect, placement.ToAbs(GetPointAt(swept, across)));
    // In between, the outer edge reaches furthest wherever it runs along an axis.
    const double first = ktLimitAngle(-GetSense() * placement.angle, 90);
    // The edge is parallel to an axis where placement angle and swept angle add up to a multiple
    // of 90. Placed at 30 degrees, an anticlockwise arc gets there at 60, 150, 240 and 330; if it
    // sweeps 90 degrees, just the 60 counts.
    for (const double swept : {first, first + 90, first + 180, first + 270})
        if (swept < arcAngle) ktAccumulatePoint(rect, placement.ToAbs(GetPointAt(swept, outerEdge)));
    return rect;
}

double FsArc::GetBoundingRadius() const {
    // Past 180 degrees the arc runs through the point opposite its origin: with radius 2 and width
    // 1 that is 2 + 2.5 = 4.5 away. A shorter arc is furthest away at a corner of its second
    // facet.
    if (arcAngle > 180) return std::abs(radius) + GetOuterRadius();
    ktPlanPoint lower, upper;
    GetFacet2Corners(lower, upper);
    return std::max(ktGetDistance(lower), ktGetDistance(upper));
}

// Outline

bool FsArc::ContainsLocal(const ktPlanPoint& point, double tolerance) const {
    const double margin = std::max(tolerance, 0.0), fromCentre = ktGetDistance(point, {0, radius});
    // Written as a negated "within" test so that a distance that is not a number is refused too.
    if (!(fromCentre >= GetInnerRadius() - margin && fromCentre <= GetOuterRadius() + margin)) return false;
    // At the centre the swept angle has no meaning, so a point within the tolerance of it counts
    // without the angle test. It gets this far only if the inner radius is no larger than the
    // margin.
    return DoubleIsZero(fromCentre, tolerance) || GetSweptAngle(point) <= arcAngle + margin;
}

double FsArc::GetSignedDistance(const ktPlanPoint& point) const {
    double nearest = HUGE_VAL;
    // The circles count only where the arc sweeps past the point; beyond its ends the nearest edge
    // is a facet.
    if (IsRing() || GetSweptAngle(point) <= arcAngle) {
        const double fromCentre = ktGetDistance(point, {0, radius});
        nearest = std::min(std::abs(fromCentre - GetInnerRadius()), std::abs(fromCentre - GetOuterRadius()));
    }
    if (!IsRing()) {
        for (const double swept : {0.0, arcAngle.GetValue()})
            nearest = std::min(nearest, ktGetDistanceFromLine(point, GetPointAt(swept, -pathWidth / 2),
                                                              GetPointAt(swept, pathWidth / 2)));
    }
    // Positive inside, negative outside. The tolerance of -1 gives a margin of 0, so the sign
    // changes at the edge itself. For radius 2 and width 1 the centre gives -1.5.
    return ContainsLocal(point, -1) ? nearest : -nearest;
}

FsLineContacts FsArc::GetContacts(const ktPlanPoint& point, double angle) const {
    FsLineContacts contacts(*this, point, angle);
    for (const double circle : {GetInnerRadius(), GetOuterRadius()}) {
        std::array<ktPlanPoint, 2> crossings;
        // The line is cut with the full circles, and crossings outside the swept part are dropped.
        // This function takes radians, while FsLineContacts was given degrees.
        const int count =
            ktIntersectLineCircle(point, ktDegreesToRadians(angle), {0, radius}, circle, crossings[0], crossings[1]);
        for (int i = 0; i < count; ++i)
            if (IsRing() || GetSweptAngle(crossings[i]) <= arcAngle) contacts.AddPoint(crossings[i]);
    }
    // A full ring has no facets that a line could cross.
    if (!IsRing()) {
        for (const double swept : {0.0, arcAngle.GetValue()})
            contacts.AddSide(GetPointAt(swept, -pathWidth / 2), GetPointAt(swept, pathWidth / 2));
    }
    return contacts;
}

double FsArc::GetDistanceAlong(const ktPlanPoint& point, double angle) const {
    return GetContacts(point, angle).GetNearestDistance();
}

void FsArc::IntersectLine(ktLineShapeIntersections& stretches, const ktPlanPoint& point, double angle) const {
    GetContacts(point, angle).AddStretchesTo(stretches);
}

std::array<FsCurve, 2> FsArc::GetEdges() const {
    const auto curve = [this](double across, double from, double to) {
        // The curve holds a pointer to this arc and reads its radius when called, so it must not
        // outlive the arc or be kept across a change. The last value is the radius of that edge.
        return FsCurve{[=, this](double angle) { return GetPointAt(ktRadiansToDegrees(angle), across); }, from, to,
                       std::abs(radius - across)};
    };
    const double end = ktDegreesToRadians(std::min(arcAngle.GetValue(), 360.0));  // a formula may ask for more turns
    // The lower edge runs forwards and the upper one back, so joined in this order they go once
    // round the shape.
    return {curve(-pathWidth / 2, 0, end), curve(pathWidth / 2, end, 0)};
}

std::vector<ktPlanPoint> FsArc::GetOutline(double step) const {
    constexpr int kLeastSteps = 6;
    std::vector<ktPlanPoint> outline;
    for (const FsCurve& edge : GetEdges()) {
        const double edgeRadius = edge.bend;
        // When the width equals the diameter, one edge shrinks to the centre, and a single point
        // stands for it instead of several equal ones.
        if (edgeRadius == 0)
            outline.push_back(edge.at(0));
        else
            edge.AppendEvenly(outline, edgeRadius * std::abs(edge.to - edge.from), step, kLeastSteps);
    }
    return outline;
}

std::vector<ktPlanPoint> FsArc::GetVisibleOutline(const ktPlanRect& window, double tolerance) const {
    std::vector<ktPlanPoint> outline;
    // The edges must be added in the order of GetEdges, or the outline would cross itself.
    for (const FsCurve& edge : GetEdges()) edge.AppendVisible(outline, window, tolerance);
    return outline;
}

// Record and commands

bool FsArc::WriteContent(FBuff& out) {
    return FsShape::WriteContent(out) && kDimensions.Write(out, *this);
}

bool FsArc::ReadContent(TextBlock& in) {
    // Each part is read only if the one before succeeded, so the geometry is checked once the
    // dimensions are in. The base's content comes first, as in WriteContent.
    return FsShape::ReadContent(in) && kDimensions.Read(in, *this, "arc") && WarnOfInvalidGeometry("arc", in);
}

void FsArc::OnPublish() {
    FsShape::OnPublish();
    const KTString inMicrons = KTString(" in ") + ktMicronsString;
    PublishVar("radius", radius, "radius of the arc" + inMicrons);
    PublishVar("arcangle", arcAngle, "angle of the arc in degrees");
    PublishVar("pathwidth", pathWidth, "path width of the arc" + inMicrons);
    PublishCommand("setradius", &FsArc::SetRadius, "( radius ): set the radius of the arc" + inMicrons);
    PublishCommand("setarcangle", &FsArc::SetArcAngle, "( arcangle ): set the angle of the arc in degrees");
    // Sets both values in one command, radius first.
    PublishCommand("setradiusarcangle", &FsArc::SetRadiusArcAngle,
                   "( radius, arcangle ): set the radius and angle of the arc");
    PublishCommand("setpathwidth", &FsArc::SetPathWidth, "( pathwidth ): set the path width of the arc" + inMicrons);
}
