/*
 * Turns drags of an arc's handles and sides into changes of the arc, and the outcome into script
 * commands. Points are made local first: the start is the origin, the arc leaves it along z, and
 * the centre is at (0, radius). Each move changes the arc at once, and the next one is measured
 * from the arc as it then stands. GenerateEditHandleCommand writes just what differs from start_,
 * so a handle drag has to begin with OnStartEditHandleDrag; a side move writes its values without
 * comparing.
 */
#include "structure/shapeviews/uifsarc.h"

#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "editor/tools/uieditortool.h"
#include "editor/views/viewstatement.h"
#include "structure/paths/fsarc.h"
#include "structure/shapesheets/fsshapesheets.h"

KT_IMPLEMENT_CLASS(uiFsArc, uiFsShape)

namespace {

using Point = PointT<double>;

/// The radius [um] of an arc that has been pulled straight.
constexpr double kStraightRadius = 1e9;
/// An end that is dragged past the other one stays there for so many degrees, before the arc jumps.
constexpr double kHold = 45;

}  // namespace

FsArc& uiFsArc::GetArc() const {
    return static_cast<FsArc&>(GetShape());
}

uiFsArc::Values uiFsArc::GetValues() const {
    const FsArc& arc = GetArc();
    return {arc.GetPosition(), getAngle(), arc.radius, arc.arcAngle, arc.pathWidth};
}

// The sign of the radius holds the turning sense. Multiplying by it lets one formula serve both
// senses.
double uiFsArc::GetSense() const {
    return GetArc().radius > 0 ? 1 : -1;
}

// The limit is found as a length along the present arc and then turned into an angle at the given
// radius, which DragEndFreely has not yet set on the arc. A radius of 0 would divide by zero, so
// callers rule it out.
double uiFsArc::GetLeastAngle(double radius, double direction) const {
    const double length = ktDegreesToRadians(GetArc().arcAngle) * std::abs(GetArc().radius);
    return ktRadiansToDegrees(GetLeast(kLeastSize, direction, length) / std::abs(radius));
}

// Takes the angle at the centre, counted from the start. With radius 100 the point (100, 100)
// gives the vector (0, 100), hence 90 degrees; with radius -100 the point (100, -100) gives the
// same.
double uiFsArc::GetSweptAngle(const Point& point) const {
    return ktLimitAngle(ktGetAngleDegrees({GetSense() * (GetArc().radius - point.y), point.x}), 360);
}

std::unique_ptr<ktPropertyEditor> uiFsArc::CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                                ktAppObject& copy) {
    return NewSheet<FsArcPropEditor, FsArc>(parent, position, copy);
}

// The handles

std::vector<Point> uiFsArc::GetEditHandles() const {
    const FsArc& arc = GetArc();
    const double middle = arc.arcAngle / 2, inwards = GetSense() * arc.pathWidth / 2;
    return ToAbs({GetSnapPoint(2), GetSnapPoint(1), arc.GetPointAt(middle, inwards), arc.GetPointAt(middle, -inwards),
                  arc.GetPointAt(middle, 0)});
}

KTString uiFsArc::GetEditHandleHelp(int handle) const {
    const KTString snapping = uiFsStrip::GetEditHandleHelp(handle);
    if (handle != kEnd) return snapping;
    return KTString("Alt or Ctrl+Shift: free the radius") + (snapping.Empty() ? "" : ", Ctrl: no snapping");
}

void uiFsArc::MoveEditHandle(int handle, const Point& point, bool, bool alt) {
    // The drags below divide by the radius or scale from the present size, so an arc without
    // radius or width stays as it is.
    if (GetArc().radius == 0 || GetArc().pathWidth == 0) return;
    const Point local = ToObj(point);
    if (handle == kStart)
        DragStart(local);
    else if (handle == kEnd)
        alt&& local.x > 0 ? DragEndFreely(local) : DragEnd(local);
    else
        DragMiddle(handle, local);
}

// The end stays and the start slides along the circle. An arc of 90 degrees whose start goes 30
// degrees forwards keeps 60; 10 degrees backwards makes it 100. Going 110 forwards gives -20,
// which is held at the least angle, while 140 gives -50, past kHold, and jumps to 310.
void uiFsArc::DragStart(const Point& point) {
    FsArc& arc = GetArc();
    const double before = arc.arcAngle, least = GetLeastAngle(arc.radius, GetSense() * before);
    double angle = before - std::remainder(GetSweptAngle(point), 360);
    if (angle < least)
        angle = angle > -kHold ? least : angle + 360;
    else if (angle > 360)
        angle = angle < 360 + kHold ? 360 : angle - 360;

    // Derived from the angle that was settled on and not from the pointer, so the end stays put
    // even when the angle was held. From 90 to 310 the difference of -220 becomes a shift of 140.
    const double shift = std::remainder(before - angle, 360);
    // Has to come before SetPosition, since it reads the old placement.
    const Point position = arc.GetPlacement().ToAbs(arc.GetPointAt(shift, 0));
    const ktChange change(arc);
    arc.SetPosition(position.x, position.y, getAngle() + GetSense() * shift);
    arc.SetArcAngle(angle);
}

void uiFsArc::DragEnd(const Point& point) {
    FsArc& arc = GetArc();
    double angle = GetSweptAngle(point);
    // Within kHold of the start, the present arc decides which limit applies: one of 300 degrees
    // dragged to 20 closes to 360, one of 60 dragged to 350 shrinks to the least angle.
    if (ktGetAngleDifferenceDegrees(angle, 0) < kHold) {
        if (arc.arcAngle > 180)
            angle = angle < 180 ? 360 : angle;
        else
            angle = std::max(angle > 180 ? 0 : angle, GetLeastAngle(arc.radius, 0));
    }
    arc.SetArcAngle(angle);
}

/// Onto the circle that leaves the start along z and passes through the point.
void uiFsArc::DragEndFreely(const Point& point) {
    FsArc& arc = GetArc();
    // The radius of that circle is square / (2 * rise). The point (100, 50) gives 12500 / 100 =
    // 125, and the angle of (75, 100), about 53 degrees.
    const double square = ktDot(point, point), rise = std::abs(point.y);
    // Compared as a product, so that a point on the z axis, with a rise of 0, counts as straight
    // and is never divided by.
    const bool straight = square >= 2 * rise * kStraightRadius;
    const double radius = straight ? kStraightRadius : std::max(square / (2 * rise), arc.pathWidth / 2);
    const double angle = std::max(ktGetAngleDegrees({radius - rise, point.x}), GetLeastAngle(radius, 0));
    // A long arc whose end is brought back near the start closes to a full circle and keeps its
    // old radius.
    if (angle < kHold && arc.arcAngle > 180)
        arc.SetArcAngle(360);
    else
        arc.SetRadiusArcAngle(straight || point.y > 0 ? radius : -radius, angle);
}

void uiFsArc::DragMiddle(int handle, const Point& point) {
    FsArc& arc = GetArc();
    const double radius = std::abs(arc.radius), half = arc.pathWidth / 2;
    // The direction from the centre through the middle of the arc; beyond is how far the pointer
    // lies outside the centre line along it.
    const double outwards = GetSense() * (arc.arcAngle / 2 - 90);
    const double beyond =
        ktDot(ktGetVector(arc.GetPointAt(arc.arcAngle / 2, 0), point), ktRotateDegrees({1, 0}, outwards));
    if (handle != kRadius) {
        const double wanted =
            std::max(handle == kOuterEdge ? beyond : -beyond, GetLeast(kLeastSize / 2, outwards, half));
        // A pointer 30 outside the centre line makes the width 60. Half the width is capped at the
        // radius, so the inner edge stops at the centre.
        return arc.SetPathWidth(uiWithoutRoundingError(2 * std::min(wanted, radius)));
    }

    // The start moves against the change of radius so that the centre stays: going from 100 to 120
    // puts the start at (0, -20), and -20 + 120 is again 100. The radius keeps its sign and at
    // least half the path width.
    const double wanted = GetSense() * std::max({radius + beyond, GetLeast(kLeastSize, outwards, radius), half});
    const Point position = arc.GetPlacement().ToAbs({0, arc.radius - wanted});
    const ktChange change(arc);
    arc.SetPositionZX(position.x, position.y);
    arc.SetRadius(wanted);
}

// Related values go into one command where there is one for them, and all lines run as a single
// script.
void uiFsArc::GenerateEditHandleCommand(int) {
    const Values now = GetValues();
    const auto changed = [&](double Values::*value) { return !DoublesAreEqual(start_.*value, now.*value); };
    KTString script = "";
    const auto add = [&](const char* command, auto... numbers) {
        uiAppendLine(script, uiCall(GetArc(), command, numbers...));
    };

    if (changed(&Values::angle))
        add("setposangle", now.position.x, now.position.y, now.angle);
    else if (!DPointsAreEqual_(start_.position, now.position))
        add("setposition", now.position.x, now.position.y);

    if (changed(&Values::radius) && changed(&Values::arcAngle))
        add("setradiusarcangle", now.radius, now.arcAngle);
    else if (changed(&Values::radius))
        add("setradius", now.radius);
    else if (changed(&Values::arcAngle))
        add("setarcangle", now.arcAngle);

    if (changed(&Values::pathWidth)) add("setpathwidth", now.pathWidth);
    RunScript(script);
}

// The facets as sides

Point uiFsArc::GetSnapPoint(int side) const {
    return side == 2 ? GetArc().GetPointAt(GetArc().arcAngle, 0) : Point();
}

void uiFsArc::MoveSide(int side, const Point& point) {
    // Unlike a handle drag, this allows a path width of 0.
    if (GetArc().radius == 0) return;
    side == 1 ? DragStart(ToObj(point)) : DragEnd(ToObj(point));
}

void uiFsArc::GenerateMoveSideCommand(int side, const Point&, const Point&) {
    const Values now = GetValues();
    // Moving side 1 also shifts and turns the placement, so that has to be written before the
    // angle.
    KTString script = side == 1 ? uiCall(GetArc(), "setposangle", now.position.x, now.position.y, now.angle) : "";
    uiAppendLine(script, uiCall(GetArc(), "setarcangle", now.arcAngle));
    RunScript(script);
}
