/*
 * Draws links and wires and decides whether a point hits them. Both follow a route of four points:
 * an end, two bends and the other end. The base class marks and tests the three segments, while
 * GetMiddleReach and GetUnhitEnds let the wire widen its middle for the resistor and leave its
 * ends to the terminals. Nothing is drawn while the connection is not attached.
 */
#include "circuit/views/connectionviews.h"

#include <wx/menu.h>

#include <algorithm>

#include "circuit/elements/vqlink.h"
#include "circuit/elements/vqwire.h"
#include "circuit/sheets/attachmentsheets.h"
#include "circuit/views/symbolpainter.h"
#include "common/geometry/vectors.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicanvas.h"

VQ_IMPLEMENT_VIEW(VqLink, uiAppPlacedObject)
VQ_IMPLEMENT_VIEW(VqWire, uiAppPlacedObject)

namespace {

using Point = PointT<double>;

/// A tooth of the resistor is this high, and twice as long.
constexpr double kToothHeight = 0.04;
constexpr int kMostTeethEachWay = 4;

/// At that distance from `from`, but not beyond `to`.
Point Towards(const Point& from, const Point& to, double distance) {
    // Two equal points give a length of 0 and so return `to`, which also keeps the division from
    // meeting a zero.
    const double length = ktGetDistance(from, to);
    return length > distance ? ktGetPointAlong(from, ktGetVector(from, to), distance / length) : to;
}

/// The route with as many teeth as fit on its middle segment.
std::vector<Point> WithResistor(const VqConnection::Route& route) {
    const double length = ktGetDistance(route[1], route[2]);
    // A tooth each way takes 4 * 0.04 = 0.16 of the length. A segment of 0.5 gives 3.125, so 3;
    // one of 1 gives 6.25, cut to 4; one below 0.16 gives 0 and stays a plain line.
    const int teeth = static_cast<int>(std::min<double>(kMostTeethEachWay, length / (4 * kToothHeight)));
    std::vector<Point> points{route[0], route[1]};
    if (teeth > 0) {
        constexpr double kSwing[] = {0, 1, 0, -1};
        const Point middle = ktGetMidpoint(route[1], route[2]);
        // Used as a vector, one tooth height long; `across` is the same vector turned by a right
        // angle.
        const Point along = ktGetPointAlong({}, ktGetVector(route[1], route[2]), kToothHeight / length);
        const Point across(-along.y, along.x);
        // The mask also works for negative steps: -1 & 3 is 3. Both limits are even, where the
        // swing is 0, so the zigzag starts and ends on the line.
        for (int step = -2 * teeth; step <= 2 * teeth; ++step)
            points.push_back(ktGetPointAlong(ktGetPointAlong(middle, along, step), across, kSwing[step & 3]));
    }
    points.insert(points.end(), {route[2], route[3]});
    return points;
}

}  // namespace

// uiVqConnection

const VqConnection& uiVqConnection::GetConnection() const {
    return static_cast<const VqConnection&>(GetObject());
}

void uiVqConnection::DrawSelection(uiDrawOptions& options) {
    const VqConnection::Route& route = GetConnection().GetRoute();
    options.UCS_DrawLineSelectionSheath(route[0], route[1], 0, 0, kReach);
    options.UCS_DrawLineSelectionSheath(route[1], route[2], 0, 0, GetMiddleReach(options.getRectTransform()));
    options.UCS_DrawLineSelectionSheath(route[2], route[3], 0, 0, kReach);
}

bool uiVqConnection::Contains(const PointT<double>& point) const {
    // Without a canvas there is no scale to turn the reach in pixels into a distance.
    if (!GetCanvas()) return false;
    const RectTransform& transform = GetCanvas()->getRectTransform();
    const VqConnection::Route& route = GetConnection().GetRoute();
    const auto hitsStub = [&](const Point& end, const Point& bend) {
        // The pixels are converted along the stub's own direction. Where the stub is shorter than
        // that, Towards stops at the bend.
        const double unhit = transform.ToUsrDistanceRadians(GetUnhitEnds(), ktGetAngleRadians(end, bend));
        return ktIsLineHit(point, Towards(end, bend, unhit), bend, transform, kReach);
    };
    return hitsStub(route[0], route[1]) || hitsStub(route[3], route[2]) ||
           ktIsLineHit(point, route[1], route[2], transform, static_cast<int>(GetMiddleReach(transform)));
}

// uiVqLink

void uiVqLink::Draw(uiDrawOptions& options) {
    if (!GetConnection().IsAttached()) return;
    // It ends inside the rims of the ports, and leaves the mark of a first port free.
    VqConnection::Route route = GetConnection().GetRoute();
    // Only this copy is shortened; Contains and DrawSelection go by the full route.
    route[0] = Towards(route[0], route[1], VqSymbolPainter::kPortClearance);
    route[3] = Towards(route[3], route[2], VqSymbolPainter::kPortClearance);

    VqSymbolPainter painter(options);
    painter.SetLine(VqColours::Ink(), VqSymbolPainter::kOutlineThickness);
    painter.DrawRoute(route);
}

std::unique_ptr<wxMenu> uiVqLink::NewContextMenu() {
    return std::make_unique<wxMenu>("Link");
}

// uiVqWire

void uiVqWire::Draw(uiDrawOptions& options) {
    if (!GetConnection().IsAttached()) return;
    VqSymbolPainter painter(options);
    painter.SetLine(VqColours::kElectrical, VqSymbolPainter::kOutlineThickness);
    // Teeth lower than one pixel would not show, so the plain route is drawn.
    if (painter.ToPixels(kToothHeight) < 1)
        painter.DrawRoute(GetConnection().GetRoute());
    else
        painter.DrawRoute(WithResistor(GetConnection().GetRoute()));
}

double uiVqWire::GetMiddleReach(const RectTransform& transform) const {
    const VqConnection::Route& route = GetConnection().GetRoute();
    const double across = ktGetAngleDegrees(route[1], route[2]) + 90;
    // The height of the teeth is measured at a right angle to the segment. At 200 pixels a unit it
    // is 8 pixels, which wins; at 100 it is 4, and kReach holds.
    return std::max(kReach, transform.ToDevDistanceDegrees(kToothHeight, across));
}
