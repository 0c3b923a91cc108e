#include "structure/paths/fspath.h"

#include <cmath>
#include <numbers>

#include "common/commands/callchecks.h"
#include "common/geometry/lines.h"
#include "common/geometry/rectangles.h"
#include "common/numbers/ktnumeric.h"
#include "common/parameters/changevalue.h"
#include "common/records/recordline.h"
#include "structure/paths/outlinepieces.h"
#include "wx/wglib/roots/zbrent.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(FsPath, FsShape)
KT_IMPLEMENT_CLASS(FsLinearPath, FsPath)
KT_IMPLEMENT_CLASS(FsSinusoidalPath, FsPath)
KT_IMPLEMENT_CLASS(FsParabolicPath, FsPath)

namespace {

constexpr ktRecordLine kDimensions("length offset width1 width2 facet1angle facet2angle", &FsPath::length,
                                   &FsPath::offset, &FsPath::width1, &FsPath::width2, &FsPath::facet1Angle,
                                   &FsPath::facet2Angle);

/// An angle that is in range already keeps every digit.
double ReducedFacetAngle(double angle) {
    return angle >= -90 && angle < 90 ? angle : ktLimitAngle(angle + 90, 180) - 90;
}

/// At right angles to the facet, from end 1 towards end 2. An assignment may have left any angle.
ktPlanPoint NormalOfFacet(double angle) {
    return ktRotateDegrees({1, 0}, std::remainder(angle, 180));
}

}  // namespace

FsPath::FsPath() {
    AdoptDimensions({{&length, "Length"},
                     {&offset, "Offset"},
                     {&width1, "Width1"},
                     {&width2, "Width2"},
                     {&facet1Angle, "Facet1Angle"},
                     {&facet2Angle, "Facet2Angle"}});
}

// Setters

void FsPath::SetLengthOffset(double newLength, double newOffset) {
    Edit([&] { ktChangeValue(length, std::max(newLength, kLeastSize)), ktChangeValue(offset, newOffset); });
}

void FsPath::SetLengthOffsetFacet2Angle(double newLength, double newOffset, double angle) {
    Edit([&] { SetLengthOffset(newLength, newOffset), SetFacet2Angle(angle); });
}

void FsPath::SetPosLengthOffset(double z, double x, double newLength, double newOffset) {
    Edit([&] { SetPositionZX(z, x), SetLengthOffset(newLength, newOffset); });
}

void FsPath::SetPosLengthOffsetFacet1Angle(double z, double x, double newLength, double newOffset, double angle) {
    Edit([&] { SetPosLengthOffset(z, x, newLength, newOffset), SetFacet1Angle(angle); });
}

void FsPath::SetWidths(double atEnd1, double atEnd2) {
    Edit([&] { SetWidth1(atEnd1), SetWidth2(atEnd2); });
}

void FsPath::SetWidth1(double width) {
    Edit([&] { ktChangeValue(width1, std::max(width, kLeastSize)); });
}

void FsPath::SetWidth2(double width) {
    Edit([&] { ktChangeValue(width2, std::max(width, kLeastSize)); });
}

void FsPath::SetFacet1Angle(double angle) {
    Edit([&] { ktChangeValue(facet1Angle, ReducedFacetAngle(angle)); });
}

void FsPath::SetFacet2Angle(double angle) {
    Edit([&] { ktChangeValue(facet2Angle, ReducedFacetAngle(angle)); });
}

// Edges and corners

double FsSinusoidalPath::GetRise(double fraction) const {
    return (1 - std::cos(std::numbers::pi * fraction)) / 2;
}

double FsSinusoidalPath::GetLargestBend() const {
    return std::numbers::pi * std::numbers::pi / 2;
}

double FsPath::GetCentreY(double z) const {
    return DoubleIsZero(length) ? 1 : offset * GetRise(z / length);
}

double FsPath::GetWidthAt(double z) const {
    return DoubleIsZero(length) ? 1 : width1 + (width2 - width1) * z / length;
}

// Goes from the middle of the end along the facet, in growing steps, until the edge lies behind.
std::optional<ktPlanPoint> FsPath::FindCorner(double endZ, double facetAngle, Edge edge) const {
    constexpr int kMostSteps = 32;
    constexpr double kMostOverhang = 100;  // lengths; a curve is not followed further beyond its end
    const double side = static_cast<int>(edge);
    const ktPlanPoint normal = NormalOfFacet(facetAngle), outwards(-side * normal.y, side * normal.x);
    const auto pointAt = [&](double distance) { return ktGetPointAlong({endZ, GetCentreY(endZ)}, outwards, distance); };
    const auto gapAt = [&](double distance) {
        const ktPlanPoint point = pointAt(distance);
        return side * (GetEdgeAt(edge, point.x) - point.y);
    };

    FunctionSample inside{0, gapAt(0)};
    double reach = inside.f / 4;
    for (int step = 0; step < kMostSteps && inside.f > 0; ++step, reach *= 2) {
        const FunctionSample next{reach, gapAt(reach)};
        if (next.f <= 0 && std::isfinite(next.f)) {
            const double z = pointAt(zbrent(gapAt, inside, next, 0).value_or(reach)).x;
            if (GetLargestBend() * offset != 0 && std::abs(z - endZ) > kMostOverhang * length) break;
            return ktPlanPoint(z, GetEdgeAt(edge, z));
        }
        inside = next;
    }
    return std::nullopt;
}

FsPath::Layout& FsPath::GetLayout() const {
    const std::array<double, 6> values{length, offset, width1, width2, facet1Angle, facet2Angle};
    if (!layout_ || layout_->values != values) {
        layout_ = Layout{values,
                         FindCorner(0, facet1Angle, kLower),
                         FindCorner(length, facet2Angle, kLower),
                         FindCorner(length, facet2Angle, kUpper),
                         FindCorner(0, facet1Angle, kUpper),
                         std::nullopt};
    }
    return *layout_;
}

bool FsPath::GetFacet1Corners(ktPlanPoint& upper, ktPlanPoint& lower) const {
    const Layout& layout = GetLayout();
    upper = layout.upper1.value_or(ktPlanPoint());
    lower = layout.lower1.value_or(ktPlanPoint());
    return layout.upper1 && layout.lower1;
}

bool FsPath::GetFacet2Corners(ktPlanPoint& lower, ktPlanPoint& upper) const {
    const Layout& layout = GetLayout();
    lower = layout.lower2.value_or(ktPlanPoint());
    upper = layout.upper2.value_or(ktPlanPoint());
    return layout.lower2 && layout.upper2;
}

std::array<FsCurve, 2> FsPath::GetEdges() const {
    const Layout& layout = GetLayout();
    const double squaredLength = length * length;
    const double bend = squaredLength > 0 ? GetLargestBend() * std::abs(offset) / squaredLength : 0;
    const auto curve = [&](Edge edge, const ktPlanPoint& from, const ktPlanPoint& to) {
        return FsCurve{[=, this](double z) { return ktPlanPoint(z, GetEdgeAt(edge, z)); }, from.x, to.x, bend};
    };
    return {curve(kLower, *layout.lower1, *layout.lower2), curve(kUpper, *layout.upper2, *layout.upper1)};
}

bool FsPath::IsGeometryValid() const {
    for (const double size : {length.GetValue(), width1.GetValue(), width2.GetValue()})
        if (!(size > kNoSize && size < kFsFarthest)) return false;
    // No facet may lean beyond the line between the two ends.
    const double direction = ktGetAngleDegrees({length, offset});
    for (const double angle : {std::remainder(facet1Angle, 180), std::remainder(facet2Angle, 180)})
        if (!(std::abs(angle - direction) <= 90)) return false;
    const Layout& layout = GetLayout();
    return layout.IsComplete() && DoubleIsLessOrEqual(layout.lower1->x, layout.lower2->x) &&
           DoubleIsLessOrEqual(layout.upper1->x, layout.upper2->x);
}

// Bounds

ktPlanRect FsPath::GetBoundingRect() const {
    Layout& layout = GetLayout();
    if (!layout.IsComplete()) return {};
    if (!layout.bounds) {
        layout.bounds = ktGetPointRect(*layout.lower1);
        for (const ktPlanPoint& corner : {*layout.lower2, *layout.upper2, *layout.upper1})
            ktAccumulatePoint(*layout.bounds, corner);
        for (const FsCurve& edge : GetEdges()) edge.AccumulateIn(*layout.bounds);
    }
    return *layout.bounds;
}

ktPlanRect FsLinearPath::GetBoundingRectAt(const KTPlacement& placement) const {
    ktPlanRect rect = ktGetPointRect(placement.GetPlanePosition());
    for (const ktPlanPoint& corner : GetOutline(0)) ktAccumulatePoint(rect, placement.ToAbs(corner));
    return rect;
}

double FsPath::GetBoundingRadius() const {
    return std::hypot(length.GetValue(), offset.GetValue());
}

// Outline

bool FsPath::ContainsLocal(const ktPlanPoint& point, double tolerance) const {
    const double margin = std::max(tolerance, 0.0);
    const Layout& layout = GetLayout();
    if (!layout.IsComplete()) return false;
    if (!(point.y <= GetEdgeAt(kUpper, point.x) + margin && point.y >= GetEdgeAt(kLower, point.x) - margin))
        return false;

    // A facet decides only between its corners: further away, a curved strip may cross its line again.
    constexpr double kRounding = 1e-9;  // um
    const double reach = margin + kRounding;
    const auto [start1, end1] = std::minmax(layout.lower1->x, layout.upper1->x);
    const auto [start2, end2] = std::minmax(layout.lower2->x, layout.upper2->x);
    return point.x >= start1 - reach && point.x <= end2 + reach &&
           (point.x > end1 || ktDot(ktGetVector({-margin, 0}, point), NormalOfFacet(facet1Angle)) >= 0) &&
           (point.x < start2 || ktDot(ktGetVector({length + margin, offset}, point), NormalOfFacet(facet2Angle)) <= 0);
}

double FsPath::GetSignedDistance(const ktPlanPoint& point) const {
    const Layout& layout = GetLayout();
    if (!layout.IsComplete()) return kFarOutside;
    double nearest = std::min(ktGetDistanceFromLine(point, *layout.upper1, *layout.lower1),
                              ktGetDistanceFromLine(point, *layout.lower2, *layout.upper2));
    for (const FsCurve& edge : GetEdges()) nearest = std::min(nearest, edge.GetDistanceTo(point));
    return ContainsLocal(point, -1) ? nearest : -nearest;
}

FsLineContacts FsPath::GetContacts(const ktPlanPoint& point, double angle) const {
    FsLineContacts contacts(*this, point, angle);
    const Layout& layout = GetLayout();
    contacts.AddSide(*layout.upper1, *layout.lower1);
    contacts.AddSide(*layout.lower2, *layout.upper2);
    for (const FsCurve& edge : GetEdges()) contacts.AddCurve(edge);
    return contacts;
}

double FsPath::GetDistanceAlong(const ktPlanPoint& point, double angle) const {
    return GetLayout().IsComplete() ? GetContacts(point, angle).GetNearestDistance() : kFarOutside;
}

void FsPath::IntersectLine(ktLineShapeIntersections& stretches, const ktPlanPoint& point, double angle) const {
    if (GetLayout().IsComplete()) GetContacts(point, angle).AddStretchesTo(stretches);
}

std::vector<ktPlanPoint> FsPath::GetOutline(double step) const {
    std::vector<ktPlanPoint> outline;
    if (GetLayout().IsComplete())
        for (const FsCurve& edge : GetEdges()) edge.AppendEvenly(outline, std::abs(edge.to - edge.from), step, 1);
    return outline;
}

std::vector<ktPlanPoint> FsPath::GetVisibleOutline(const ktPlanRect& window, double tolerance) const {
    std::vector<ktPlanPoint> outline;
    if (GetLayout().IsComplete())
        for (const FsCurve& edge : GetEdges()) edge.AppendVisible(outline, window, tolerance);
    return outline;
}

// Record and commands

bool FsPath::WriteContent(FBuff& out) {
    return FsShape::WriteContent(out) && kDimensions.Write(out, *this);
}

bool FsPath::ReadContent(TextBlock& in) {
    return FsShape::ReadContent(in) && kDimensions.Read(in, *this, "path") && WarnOfInvalidGeometry(GetTypeName(), in);
}

void FsPath::OnPublish() {
    FsShape::OnPublish();
    const KTString inMicrons = KTString(" in ") + ktMicronsString;
    PublishVar("length", length, "length of the path" + inMicrons);
    PublishVar("offset", offset, "offset of end 2 of the path from end 1" + inMicrons);
    PublishVar("width1", width1, "width of the path at end 1" + inMicrons);
    PublishVar("width2", width2, "width of the path at end 2" + inMicrons);
    PublishVar("facet1angle", facet1Angle, "angle of facet 1 of the path in degrees");
    PublishVar("facet2angle", facet2Angle, "angle of facet 2 of the path in degrees");

    PublishCommand("setlengthoffset", &FsPath::SetLengthOffset,
                   "( length, offset ): set the path length and offset of end 2 from end 1" + inMicrons);
    PublishCommand(
        "setlengthoffsetfacet2angle", &FsPath::SetLengthOffsetFacet2Angle,
        "( length, offset, facet2angle ): set the path length, offset of end 2 from end 1 and angle of facet 2");
    PublishCommand(
        "setposlengthoffset", &FsPath::SetPosLengthOffset,
        "( z, x, length, offset ): set the path position, length and offset of end 2 from end 1" + inMicrons);
    PublishCommand("setposlengthoffsetfacet1angle", &FsPath::SetPosLengthOffsetFacet1Angle,
                   "( z, x, length, offset, facet1angle ): set the path position, length, offset of end 2 from end 1 "
                   "and angle of facet 1");
    const auto setWidth = [this](KTCommandArgList& call) {
        if (!ktCheckCount(call, 1, 2)) return;
        const double atEnd1 = call[1], atEnd2 = call[call.nargs()];
        if (!ktCheckArgument("width1", atEnd1, ktPositive) || !ktCheckArgument("width2", atEnd2, ktPositive)) return;
        SetWidths(atEnd1, atEnd2);
        if (WasChangeRejected())
            ktRefuseCall(ktFormat("widths of %g and %g um would leave the geometry invalid", atEnd1, atEnd2));
    };
    PublishFunction("setwidth", setWidth, "( width1, width2 ): set the width of the path" + inMicrons);
    PublishCommand("setwidth1", &FsPath::SetWidth1, "( width1 ): set the width of the path at end 1" + inMicrons);
    PublishCommand("setwidth2", &FsPath::SetWidth2, "( width2 ): set the width of the path at end 2" + inMicrons);
    PublishCommand("setfacet1angle", &FsPath::SetFacet1Angle,
                   "( facet1angle ): set the angle of facet 1 of the path in degrees");
    PublishCommand("setfacet2angle", &FsPath::SetFacet2Angle,
                   "( facet2angle ): set the angle of facet 2 of the path in degrees");
}
