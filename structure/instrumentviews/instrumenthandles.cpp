// The handles of an instrument, and the statements that end their drags. Odd handles lie on the negative side of their
// axis, even ones on the positive side.

#include <algorithm>

#include "common/geometry/lines.h"
#include "common/numbers/ktnumeric.h"
#include "editor/tools/uieditortool.h"
#include "editor/views/snapedges.h"
#include "editor/views/viewstatement.h"
#include "structure/instruments/ktinstrument.h"
#include "structure/instrumentviews/uiinstrument.h"

namespace {

using Point = PointT<double>;

double SignOf(int side) {
    return side % 2 ? -1 : 1;
}

}  // namespace

// The second element is a size packed into a Point: its x is the size along Z and its y the size
// along X. StretchTo and RunSizeStatement unpack it in that order.
std::array<Point, 2> uiInstrument::GetFootprint() const {
    return {getPosition(), Point(GetInstrument().GetSizeZ(), GetInstrument().GetSizeX())};
}

// The stored footprint serves twice: StretchTo takes its least size from it, and RunSizeStatement
// compares with it to see whether the drag changed anything.
void uiInstrument::SaveDragStart() {
    uiAppPlacedObject::SaveDragStart();
    startFootprint_ = GetFootprint();
}

// Where they lie

int uiInstrument::GetSnapEdgeCount() const {
    if (GetSection()) return 0;
    return IsLine() ? 2 : GetShape() == Shape::kArea ? 4 : 1;
}

// Sides 1 and 2 lie on the Z axis and 3 and 4 on the X axis, except that both ends of an X line
// lie on X.
bool uiInstrument::MovesAlongX(int side) const {
    return GetShape() == Shape::kXLine || side > 2;
}

// In the instrument's own coordinates, before its rotation. An area of 4 along Z and 2 along X
// gives (-2, 0), (2, 0), (0, -1) and (0, 1) for sides 1 to 4. A side out of range gives the
// origin.
Point uiInstrument::GetSnapPoint(int side) const {
    if (side < 1 || side > GetSnapEdgeCount()) return {};
    const ktInstrument& instrument = GetInstrument();
    return MovesAlongX(side) ? Point(0, SignOf(side) * instrument.GetSizeX() / 2)
                             : Point(SignOf(side) * instrument.GetSizeZ() / 2, 0);
}

void uiInstrument::GetSnapEdge(int side, Point& start, Point& end) const {
    start = end = GetSnapPoint(side);
}

std::vector<Point> uiInstrument::GetEditHandles() const {
    if (GetSection() || !IsLine()) return {};
    return {GetEnds()[0], GetEnds()[1]};
}

// Dragging

void uiInstrument::StretchTo(int side, const Point& point) {
    // The opposite end stays where it is. With size 10 and side 2 dragged to 7 on the instrument's
    // own axis, the new size is 5 + 7 = 12 and the centre shifts by 1, so the span goes from -5..5
    // to -5..7.
    ktInstrument& instrument = GetInstrument();
    const bool alongX = MovesAlongX(side);
    const auto along = [alongX](const Point& p) { return alongX ? p.y : p.x; };
    const double size = along(GetFootprint()[1]);
    // An instrument that was already smaller than kLeastSize pixels when the drag began keeps its
    // own size as the limit, so touching it does not blow it up. Dragging past the opposite end
    // makes the wanted size negative and ends at this limit too.
    const double leastSize = std::min(PixelsToDistance(kLeastSize, alongX ? 90 : 0), along(startFootprint_[1]));
    const double wanted = size / 2 + SignOf(side) * along(instrument.GetPlacement().ToObj(point));
    const double newSize = uiWithoutRoundingError(std::max(wanted, leastSize));
    const double shift = SignOf(side) * (newSize - size) / 2;
    // The shift counts from the old centre, so this has to be worked out before the position is
    // set.
    const Point centre = ToPlan(alongX ? Point(0, shift) : Point(shift, 0));

    const ktChange change(instrument);
    instrument.SetPositionZX(uiWithoutRoundingError(centre.x), uiWithoutRoundingError(centre.y));
    alongX ? instrument.SetSizeX(newSize) : instrument.SetSizeZ(newSize);
}

void uiInstrument::MoveEditHandle(int handle, const Point& point, bool, bool) {
    if (handle >= 1 && handle <= std::ssize(GetEditHandles())) StretchTo(handle, point);
}

void uiInstrument::MoveSide(int side, const Point& point) {
    if (side < 1 || side > GetSnapEdgeCount()) return;
    // A point has no side to stretch, so the whole instrument moves, onto the nearest snap edge if
    // one is found.
    if (GetShape() == Shape::kPoint) {
        const std::optional<uiEdgePoint> edge = GetEdgesToSnapTo().FindNearest(point);
        return Move(edge ? edge->point : point);
    }

    // A side can move just along its own axis, so the mouse position is first projected onto the
    // line through the centre in that direction.
    const double axis = ktDegreesToRadians(getAngle() + (MovesAlongX(side) ? 90 : 0));
    Point target =
        ktGetPointAlong(getPosition(), ktPolarToCartesian(1, axis), ktGetDistanceAlongLine(point, getPosition(), axis));
    // Where that axis crosses the snap edge is the place at which the side touches the edge.
    // Without a crossing the projected point stands.
    if (const std::optional<uiEdgePoint> edge = GetEdgesToSnapTo().FindNearest(target)) {
        Point crossing;
        if (ktIntersectLines(edge->point, ktGetAngleRadians(edge->start, edge->end), getPosition(), axis, crossing))
            target = crossing;
    }
    StretchTo(side, target);
}

// The statements

void uiInstrument::RunSizeStatement() {
    // A drag that ends where it began, or a mere click, leaves no statement behind.
    if (GetFootprint() == startFootprint_) return;
    const auto [position, size] = GetFootprint();
    const ktInstrument& instrument = GetInstrument();
    // A line passes its length alone, which is the size along X.
    RunStatement(instrument.IsLine() ? uiCall(instrument, "setpossize", position.x, position.y, size.y)
                                     : uiCall(instrument, "setpossize", position.x, position.y, size.x, size.y));
}

void uiInstrument::GenerateEditHandleCommand(int) {
    RunSizeStatement();
}

void uiInstrument::GenerateMoveSideCommand(int, const Point&, const Point&) {
    GetShape() == Shape::kPoint ? GenerateMoveCommand(startFootprint_[0]) : RunSizeStatement();
}
