/*
 * Lets a path be reshaped by its handles and its two end facets, and writes the result as script
 * commands. In local coordinates end 1 is the origin and end 2 is (length, offset). MoveEditHandle
 * makes the point local and passes it to the drag for that kind of handle, which changes the path
 * at once. GenerateEditHandleCommand then compares the path with start_, taken when the drag
 * began. Aligning a facet goes through MoveSide instead, which shares MoveEnd with the end
 * handles.
 */
#include "structure/shapeviews/uifspath.h"

#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "editor/tools/uieditortool.h"
#include "editor/views/snapedges.h"
#include "editor/views/viewstatement.h"
#include "structure/paths/fspath.h"
#include "structure/shapesheets/fsshapesheets.h"

KT_IMPLEMENT_CLASS(uiFsPath, uiFsShape)

namespace {

using Point = PointT<double>;

/// A facet that is dragged to within so many degrees of square becomes square.
constexpr double kTiltSnap = 5;

/// Of a facet that runs in that direction, either way.
double FacetAngleOf(double direction) {
    // A facet square to the path runs at 90 or 270 degrees and gets 0; one at 100 or 280 gets 10.
    return ktLimitAngle(direction, 180) - 90;
}

}  // namespace

FsPath& uiFsPath::GetPath() const {
    return static_cast<FsPath&>(GetShape());
}

uiFsPath::Values uiFsPath::GetValues() const {
    const FsPath& path = GetPath();
    return {path.GetPosition(), path.length, path.offset, path.width1, path.width2, path.facet1Angle, path.facet2Angle};
}

std::unique_ptr<ktPropertyEditor> uiFsPath::CreatePropertyEditor(wxWindow* parent, const wxPoint& position,
                                                                 ktAppObject& copy) {
    return NewSheet<FsPathPropEditor, FsPath>(parent, position, copy);
}

// The handles

std::vector<Point> uiFsPath::GetLocalHandles() const {
    const FsPath& path = GetPath();
    const Point end1 = GetSnapPoint(1), end2 = GetSnapPoint(2);
    Point upper1, lower1, lower2, upper2;
    // The second edge is read from its lower to its upper corner, the reverse of the first.
    GetSnapEdge(1, upper1, lower1);
    GetSnapEdge(2, lower2, upper2);
    const double middle = end2.x / 2, centre = path.GetCentreY(middle), half = path.GetWidthAt(middle) / 2;

    // The order has to match Handle, whose values count from 1: DragCorner looks its corner up at
    // handle - 1.
    std::vector<Point> handles{end1, end2, {middle, centre + half}, {middle, centre - half}};
    handles.insert(handles.end(), {upper1, lower1, upper2, lower2});
    handles.insert(handles.end(), {ktGetMidpoint(end1, upper1), ktGetMidpoint(end1, lower1),
                                   ktGetMidpoint(end2, upper2), ktGetMidpoint(end2, lower2)});
    return handles;
}

void uiFsPath::MoveEditHandle(int handle, const Point& point, bool ctrl, bool) {
    // The ranges depend on the order of the values in Handle.
    if (handle <= kEnd2)
        MoveEnd(handle, ToObj(point), !ctrl);
    else if (handle <= kLowerMiddle)
        DragBothWidths(handle, ToObj(point));
    else if (handle <= kLowerCorner2)
        DragCorner(handle, ToObj(point), !ctrl);
    else
        DragTilt(handle <= kLowerTilt1 ? 1 : 2, ToObj(point), !ctrl);
}

// Works on the span from end 1 to end 2, whichever end is dragged. With end 2 at (100, 0),
// dragging end 1 to (20, 5) asks for a span of (80, -5); if 5 is within reach of straight, it
// becomes (80, 0).
bool uiFsPath::MoveEnd(int end, const Point& point, bool straighten, std::optional<double> facetAngle) {
    FsPath& path = GetPath();
    const Point end2 = GetSnapPoint(2), wanted = end == 1 ? ktGetVector(point, end2) : point;
    const bool straight = straighten && std::abs(wanted.y) < PixelsToDistance(uiSnapEdges::kReach, 90);
    // The least length keeps an end from being dragged past the other one.
    const Point span(uiWithoutRoundingError(std::max(wanted.x, GetLeast(kLeastSize, 0, end2.x))),
                     straight ? 0 : uiWithoutRoundingError(wanted.y));

    // Worked back from the limited and rounded span, not from the pointer, so that end 2 stays: a
    // span of (80, 0) with end 2 at (100, 0) puts end 1 at (20, 0).
    const Point exact = path.GetPlacement().ToAbs(ktGetVector(span, end2));
    const Point position(uiWithoutRoundingError(exact.x), uiWithoutRoundingError(exact.y));
    // One setter takes all the values of a case, so the answer below covers the move and the facet
    // angle together.
    if (end == 1 && facetAngle)
        path.SetPosLengthOffsetFacet1Angle(position.x, position.y, span.x, span.y, *facetAngle);
    else if (end == 1)
        path.SetPosLengthOffset(position.x, position.y, span.x, span.y);
    else if (facetAngle)
        path.SetLengthOffsetFacet2Angle(span.x, span.y, *facetAngle);
    else
        path.SetLengthOffset(span.x, span.y);
    return !path.WasChangeRejected();
}

// Scales both widths by the same factor, which keeps their ratio. If the middle is 15 wide and its
// handle is pulled to 15 from the centre line, the factor is 15 / 7.5 = 2, and widths of 10 and 20
// become 20 and 40.
void uiFsPath::DragBothWidths(int handle, const Point& point) {
    FsPath& path = GetPath();
    const double middle = path.length / 2, half = path.GetWidthAt(middle) / 2;
    // Nothing can be scaled up from a width of 0, and the factor would divide by it.
    if (half == 0) return;
    const double wanted = (point.y - path.GetCentreY(middle)) * (handle == kUpperMiddle ? 1 : -1);
    const double factor = std::max(wanted, GetLeast(kLeastSize / 2, 90, half)) / half;
    path.SetWidths(uiWithoutRoundingError(path.width1 * factor), uiWithoutRoundingError(path.width2 * factor));
}

void uiFsPath::DragCorner(int handle, const Point& point, bool snap) {
    FsPath& path = GetPath();
    const bool first = handle <= kLowerCorner1, upper = handle == kUpperCorner1 || handle == kUpperCorner2;
    const Point end = GetSnapPoint(first ? 1 : 2);
    // A facet angle of 0 is square to the path, so its upper corner lies at 90 degrees and its
    // lower one at -90.
    const double outwards = (first ? path.facet1Angle : path.facet2Angle) + (upper ? 90 : -90);
    // Reads the path anew on each call, so it gives the corner's distance for the width set last.
    const auto reach = [&] { return ktGetDistance(end, GetLocalHandles()[handle - 1]); };
    const auto setWidth = [&](double width) { first ? path.SetWidth1(width) : path.SetWidth2(width); };

    const double present = reach();
    if (present == 0) return;
    const double wanted = std::max(ktDot(ktGetVector(end, point), ktRotateDegrees({1, 0}, outwards)),
                                   GetLeast(kLeastSize / 2, outwards, present));
    const double before = first ? path.width1 : path.width2;
    // Tries the other end's width on the path itself and keeps it if the corner lands near the
    // pointer. Otherwise the old width goes back before the wanted one is set.
    if (snap) {
        setWidth(first ? path.width2 : path.width1);
        if (!path.WasChangeRejected() && std::abs(reach() - wanted) < PixelsToDistance(uiSnapEdges::kReach, outwards))
            return;
        setWidth(before);
    }
    // The corner's distance is taken to grow in proportion to the width: with a width of 40 and
    // the corner at 25, a wanted distance of 50 gives 80.
    setWidth(uiWithoutRoundingError(before * wanted / present));
}

void uiFsPath::DragTilt(int end, const Point& point, bool snap) {
    // Upper and lower tilt handles need no distinction, because opposite directions give the same
    // facet angle. A pointer at 93 degrees from the end gives 3, which snaps to 0; 97 gives 7,
    // which stays.
    double angle = FacetAngleOf(ktGetAngleDegrees(GetSnapPoint(end), point));
    if (snap && std::abs(angle) < kTiltSnap) angle = 0;
    end == 1 ? GetPath().SetFacet1Angle(angle) : GetPath().SetFacet2Angle(angle);
}

void uiFsPath::GenerateEditHandleCommand(int) {
    const Values now = GetValues();
    const auto changed = [&](double Values::*value) { return !DoublesAreEqual(start_.*value, now.*value); };
    KTString script = "";
    const auto add = [&](const char* command, auto... numbers) {
        uiAppendLine(script, uiCall(GetPath(), command, numbers...));
    };

    // The position differs only when end 1 was moved, and then length and offset are written along
    // with it.
    if (!DPointsAreEqual_(start_.position, now.position))
        add("setposlengthoffset", now.position.x, now.position.y, now.length, now.offset);
    else if (changed(&Values::length) || changed(&Values::offset))
        add("setlengthoffset", now.length, now.offset);

    if (changed(&Values::width1) && changed(&Values::width2))
        DoublesAreEqual(now.width1, now.width2) ? add("setwidth", now.width1) : add("setwidth", now.width1, now.width2);
    else if (changed(&Values::width1))
        add("setwidth1", now.width1);
    else if (changed(&Values::width2))
        add("setwidth2", now.width2);

    if (changed(&Values::facet1Angle)) add("setfacet1angle", now.facet1Angle);
    if (changed(&Values::facet2Angle)) add("setfacet2angle", now.facet2Angle);
    RunScript(script);
}

// The facets as sides

Point uiFsPath::GetSnapPoint(int side) const {
    return side == 2 ? Point(GetPath().length, GetPath().offset) : Point();
}

void uiFsPath::MoveSide(int side, const Point& point) {
    // Aligns the facet with the nearest edge, whose direction is made relative to the path: an
    // edge at 120 degrees and a path at 30 give 90, a square facet. Without an edge, or if the
    // path rejects that change, the end just goes to the point.
    const std::optional<uiEdgePoint> edge = GetEdgesToSnapTo().FindNearest(point);
    if (edge &&
        MoveEnd(side, ToObj(edge->point), false, FacetAngleOf(ktGetAngleDegrees(edge->start, edge->end) - getAngle())))
        return;
    MoveEnd(side, ToObj(point), false);
}

void uiFsPath::GenerateMoveSideCommand(int side, const Point& start, const Point& end) {
    constexpr double kSameAngle = 1e-5;
    const FsPath& path = GetPath();
    const Values now = GetValues();
    const auto [z, x] = now.position;
    const double facetAngle = side == 1 ? now.facet1Angle : now.facet2Angle;
    // The remainder by 180 makes a line and its reverse equal: a facet angle of 10 against a
    // direction of 280 gives -180, hence 0, and the angle is left out of the command.
    const bool turned = std::abs(std::remainder(facetAngle + 90 - ktGetAngleDegrees(start, end), 180)) > kSameAngle;
    if (side == 1)
        RunStatement(turned ? uiCall(path, "setposlengthoffsetfacet1angle", z, x, now.length, now.offset, facetAngle)
                            : uiCall(path, "setposlengthoffset", z, x, now.length, now.offset));
    else
        RunStatement(turned ? uiCall(path, "setlengthoffsetfacet2angle", now.length, now.offset, facetAngle)
                            : uiCall(path, "setlengthoffset", now.length, now.offset));
}
