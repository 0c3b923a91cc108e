/*
 * Answers geometric questions about a single polygon: whether it contains a point, which way it
 * runs, whether its edges cross, and where a line passes through it. The line queries share
 * MeasuredLine, which turns contacts with the outline into pairs of entry and exit by testing the
 * middle of each gap with ktPolygonContains. Their results are distances from the line's origin,
 * so its direction must have length 1.
 */
#include "common/polygons/outline.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "common/geometry/lines.h"
#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"
#include "common/polygons/lineintersections.h"

using Point = PointT<double>;

namespace {

const Point& After(const ktOutline& poly, int vertex) {
    // Vertices count from 1, and the last is followed by the first: of 4 vertices, 3 leads to 4
    // and 4 to 1.
    return poly[vertex % poly.size() + 1];
}

struct Edge {
    Point from, to;
    RectT<double> bounds;
    int number;
};

/// Without those of no length, so that the edges on both sides of a doubled vertex are neighbours.
std::vector<Edge> ProperEdges(const ktOutline& poly) {
    std::vector<Edge> edges;
    for (int i = 1; i <= poly.size(); ++i) {
        const Point &from = poly[i], &to = After(poly, i);
        // An x that is NaN must not get through, because the edges are later sorted by their left
        // bounds.
        if (DPointsAreEqual(from, to, -1) || std::isnan(from.x + to.x)) continue;
        RectT<double> bounds(from.x, from.y, from.x, from.y);
        ktAccumulatePoint(bounds, to);
        edges.push_back({from, to, bounds, int(edges.size())});
    }
    return edges;
}

bool MeetInOnePoint(const Edge& a, const Edge& b) {
    const auto straddles = [](const Edge& edge, const Edge& line) {
        const double from = ktGetSideOfLine(edge.from, line.from, line.to),
                     to = ktGetSideOfLine(edge.to, line.from, line.to);
        // Unequal sides rule out parallel edges, including those that overlap on one line. Zero
        // counts for both signs, so an edge that ends on the other one meets it.
        return from != to && std::min(from, to) <= 0 && std::max(from, to) >= 0;
    };
    return ktRectsCollide(a.bounds, b.bounds) && straddles(a, b) && straddles(b, a);
}

/// An endless line along which positions are measured from its origin.
class MeasuredLine {
public:
    MeasuredLine(const Point& origin, const Point& unitDirection) : origin_(origin), direction_(unitDirection) {}

    Point At(double position) const {
        return {origin_.x + position * direction_.x, origin_.y + position * direction_.y};
    }

    /// Ascending, and in pairs: where the line enters the polygon and where it leaves.
    std::vector<double> Crossings(const ktOutline& poly, double tol) const {
        const std::vector<double> contacts = Contacts(poly, tol);
        std::vector<double> crossings;
        for (std::size_t i = 0; i < contacts.size(); ++i) {
            const bool wasInside = crossings.size() % 2 == 1;
            // The last contact has no gap behind it and counts as leaving, which keeps the
            // crossings paired. With contacts at 0, 4 and 10 and both gaps inside, the result is 0
            // and 10; a vertex that only touches the line from outside adds nothing.
            const bool isInside =
                i + 1 < contacts.size() && ktPolygonContains(poly, At(std::midpoint(contacts[i], contacts[i + 1])));
            if (isInside != wasInside) crossings.push_back(contacts[i]);
        }
        return crossings;
    }

private:
    double Along(const Point& p) const { return (p.x - origin_.x) * direction_.x + (p.y - origin_.y) * direction_.y; }
    double Across(const Point& p) const { return (p.y - origin_.y) * direction_.x - (p.x - origin_.x) * direction_.y; }

    /// Where the outline crosses or only touches the line, ascending and each place once.
    std::vector<double> Contacts(const ktOutline& poly, double tol) const {
        std::vector<double> contacts;
        for (int i = 1; i <= poly.size(); ++i) {
            const Point &from = poly[i], &to = After(poly, i);
            const double before = Across(from), after = Across(to);
            // A vertex on the line is recorded only by the edge that starts there; the edge that
            // ends there skips it. Otherwise the sides give the crossing: from -1 to 3 it lies at
            // -1 / -4, a quarter of the way along.
            if (DoubleIsZero(before, tol))
                contacts.push_back(Along(from));
            else if (!DoubleIsZero(after, tol) && (before < 0) != (after < 0))
                contacts.push_back(std::lerp(Along(from), Along(to), before / (before - after)));
        }
        // Must come before sorting, since NaN has no place in an order.
        std::erase_if(contacts, [](double position) { return !std::isfinite(position); });
        std::ranges::sort(contacts);
        const auto same = [tol](double a, double b) { return DoublesAreEqual(a, b, tol); };
        contacts.erase(std::unique(contacts.begin(), contacts.end(), same), contacts.end());
        return contacts;
    }

    Point origin_, direction_;
};

MeasuredLine LineThrough(const Point& p1, const Point& p2) {
    const double length = ktGetDistance(p1, p2);
    return {p1, {(p2.x - p1.x) / length, (p2.y - p1.y) / length}};
}

}  // namespace

bool ktPolygonContains(const ktOutline& poly, const Point& p) {
    if (poly.empty()) return false;
    // Any winding other than zero is inside, so the polygon may run either way.
    int winding = 0;
    const Point* from = &poly.last_cpt();
    for (const Point& to : poly) {
        if (to == p) return true;
        winding += ktGetWindingOfEdge(p, *from, to);
        from = &to;
    }
    return winding != 0;
}

bool ktPolygonContains(const ktOutline& poly, const Point& p, double tol) {
    bool onVertex = false, onEdge = false;
    return ktPolygonContains(poly, p, tol, onVertex, onEdge);
}

bool ktPolygonContains(const ktOutline& poly, const Point& p, double tol, bool& onVertex, bool& onEdge) {
    onVertex = std::ranges::any_of(poly, [&](const Point& v) { return DoubleIsZero(ktGetDistance(p, v), tol); });
    onEdge = false;
    // Skipped once a vertex matches, so at most one of the two flags is set.
    for (int i = 1; i <= poly.size() && !onVertex && !onEdge; ++i)
        onEdge = DoubleIsZero(ktGetDistanceFromLine(p, poly[i], After(poly, i)), tol);
    return onVertex || onEdge || ktPolygonContains(poly, p);
}

bool ktCheckPolygonVerticesAntiClockwise(const ktOutline& poly) {
    double twiceTheArea = 0;
    // Adds up the triangles fanned out from the first vertex, two of them for four vertices. In a
    // concave polygon some have the opposite sign and cancel the excess. Fewer than three vertices
    // give zero and thus false.
    for (int i = 2; i < poly.size(); ++i) twiceTheArea += ktGetSideOfLine(poly[i + 1], poly[1], poly[i]);
    return twiceTheArea > 0;
}

bool ktCheckPolygonEdgesIntersect(const ktOutline& poly) {
    std::vector<Edge> edges = ProperEdges(poly);
    // Neighbours share a vertex and would always seem to meet. The numbers date from before the
    // sorting, and a difference of `last` marks the first and the last edge.
    const auto areNeighbours = [last = int(edges.size()) - 1](const Edge& a, const Edge& b) {
        const int apart = std::abs(a.number - b.number);
        return apart == 1 || apart == last;
    };

    std::ranges::sort(edges, {}, [](const Edge& edge) { return edge.bounds.left; });
    // Sorted by left bound, an edge needs comparing only with those that begin before it ends; the
    // first one beyond its right bound ends the search.
    for (auto a = edges.begin(); a != edges.end(); ++a)
        for (auto b = a + 1; b != edges.end() && b->bounds.left <= a->bounds.right; ++b)
            if (!areNeighbours(*a, *b) && MeetInOnePoint(*a, *b)) return true;
    return false;
}

int ktIntersectLinePolygon(List<double>& out, const Point& p1, const Point& p2, const ktOutline& poly, double tol) {
    out.unalloc();
    const double length = ktGetDistance(p1, p2);
    // Without a length there is no direction, and LineThrough would divide by zero.
    if (DoubleIsZero(length)) return 0;
    // The crossings are those of the endless line, so after this selection they need not be
    // paired: a segment that starts inside and leaves once yields one position.
    for (const double position : LineThrough(p1, p2).Crossings(poly, tol))
        if (DoubleIsMoreOrEqual(position, 0, tol) && DoubleIsLessOrEqual(position, length, tol))
            out.append(std::clamp(position, 0.0, length));
    return out.size();
}

int ktIntersectLinePolygon(List<Point>& out, const Point& p1, const Point& p2, const ktOutline& poly, double tol) {
    List<double> distances;
    ktIntersectLinePolygon(distances, p1, p2, poly, tol);
    // Filled apart from `out`, so p1 and p2 may be elements of that list. LineThrough is reached
    // only if there are distances, hence only for a segment with a length.
    List<Point> points;
    for (const double distance : distances) points.append(LineThrough(p1, p2).At(distance));
    out = std::move(points);
    return out.size();
}

void ktGetLinePolygonIntersections(const Point& p, double angle, const ktOutline& poly, double tol,
                                   ktLineShapeIntersections& out) {
    const MeasuredLine line(p, {std::cos(angle), std::sin(angle)});
    // Covers the endless line, so positions behind p are negative. `out` is not cleared, and its
    // order holds only if what it already contains lies before these crossings.
    for (const double position : line.Crossings(poly, tol)) out.Append(position);
}
