/*
 * Implements two shapes: one that stores its vertices in a list, and one that computes them from a
 * count, an angle and a size. Both hand their vertices as a range to the same templates for
 * containment, greatest distance and placed bounds, so these work alike on stored and computed
 * outlines. Vertices are in the object's own coordinates, and a placement is applied only for
 * placed bounds. A regular polygon becomes a general one when a turn cannot be expressed by its
 * own parameters. The vertex list counts from 1, while the vectors used for calculation count from
 * 0.
 */
#include "common/geometry/polygonshapes.h"

#include <array>
#include <numbers>
#include <ranges>

#include "common/commands/callchecks.h"
#include "common/commands/ktcommand.h"
#include "common/commands/valuelimits.h"
#include "common/geometry/lines.h"
#include "common/geometry/shapedetails.h"
#include "common/geometry/vectors.h"
#include "common/parameters/changevalue.h"

KT_IMPLEMENT_CLASS(KTPolygon, KTShape)
KT_IMPLEMENT_CLASS(KTRegularPolygon, KTShape)

using namespace shape_details;

namespace {

using Point = PointT<double>;

// Fewer points enclose no area. Parsing a polygon and the containment tests of regular polygons
// hold to this.
constexpr int kFewestVertices = 3;
constexpr std::array<Point, 4> kDefaultVertices{{{0, -1}, {0, 1}, {2, 0.5}, {2, -0.5}}};

void ReportIncompatibleShapes() {
    error.set("Cannot create weighted shape  - incompatible geometry\n");
}

/// Computed as they are visited.
auto VerticesOf(const KTRegularPolygon& polygon) {
    // A negative count would give an invalid range, and the upper limit bounds the work for an
    // absurd one. With 0 the range is empty, so the division by n below is never reached.
    const int n = std::clamp(polygon.getNumVertices(), 0, KTRegularPolygon::kMostVertices);
    const double start = ktDegreesToRadians(polygon.angle);
    const Point half(polygon.width / 2, polygon.height / 2);
    // Everything is captured by value, so the range does not refer to the polygon. The size is
    // applied after the angle, which puts the vertices on an upright ellipse: 4 vertices at angle
    // 0 with width 4 and height 2 are (2, 0), (0, 1), (-2, 0) and (0, -1).
    return std::views::iota(0, n) | std::views::transform([=](int k) {
               const double direction = start + 2 * std::numbers::pi * k / n;
               return Point(half.x * std::cos(direction), half.y * std::sin(direction));
           });
}

enum class Side { outside, edge, inside };

/// Counts how often the outline winds around p, unless `touches(from, to)` holds for one of them.
Side Locate(const Point& p, const auto& vertices, auto touches) {
    // Without this the step back to the last vertex below would leave the range.
    if (vertices.empty()) return Side::outside;
    int winding = 0;
    // Starting from the last vertex makes the closing edge the first one visited, so the vertices
    // need not repeat the first at the end.
    Point from = *(vertices.begin() + (vertices.size() - 1));
    for (const Point to : vertices) {
        if (touches(from, to)) return Side::edge;
        winding += ktGetWindingOfEdge(p, from, to);
        from = to;
    }
    // Both directions of winding count as inside, and so does a part that the outline winds around
    // twice.
    return winding != 0 ? Side::inside : Side::outside;
}

bool OutlineContains(const auto& vertices, const Point& p) {
    // Each vertex is `from` once, so a point equal to a vertex is always contained. Other points
    // on an edge are left to the winding rule.
    return Locate(p, vertices, [&](const Point& from, const Point&) { return from == p; }) != Side::outside;
}

// Points within tol of an edge count as contained, also when they lie just outside; onEdge tells
// them apart.
bool OutlineContains(const auto& vertices, const Point& p, double tol, bool& onEdge) {
    const Side side = Locate(p, vertices, [&](const Point& from, const Point& to) {
        return DoubleIsZero(ktGetDistanceFromLine(p, from, to), tol);
    });
    onEdge = side == Side::edge;
    return side != Side::outside;
}

// Measured from the origin of the object's coordinates, not from the middle of the outline. It is
// 0 without vertices.
double GreatestDistance(const auto& vertices) {
    double greatest = 0;
    for (const Point vertex : vertices) greatest = std::max(greatest, ktGetDistance(vertex));
    return greatest;
}

/// For each vertex, the unit vector towards the nearest one in the direction `step` (1 or -1) that does not coincide
/// with it; (0, 0) when all do.
std::vector<Point> DirectionsToNeighbours(const std::vector<Point>& vertices, int step) {
    const int n = static_cast<int>(vertices.size());
    // Scaled to the size of the outline, so that vertices that differ by mere rounding count as
    // coinciding at any scale.
    const double rounding = kDoubleTolerance * GreatestDistance(vertices);
    std::vector<Point> directions(n);
    Point direction;
    // Against the step, so that a doubled vertex inherits from its twin; twice round, since twins may span the start.
    for (int count = 0; count < 2 * n; ++count) {
        // For step 1 and three vertices the order is 2, 1, 0, 2, 1, 0, so the neighbour in the
        // direction of the step has been handled just before.
        const int i = step > 0 ? n - 1 - count % n : count % n;
        // Adding n keeps the index from going negative: from vertex 0 of 4, step -1 leads to 3.
        const Point edge = ktGetVector(vertices[i], vertices[(i + n + step) % n]);
        const double length = ktGetDistance(edge);
        if (length > rounding) direction = {edge.x / length, edge.y / length};
        directions[i] = direction;
    }
    return directions;
}

/// How a vertex moves when both its edges move by 1 to their right.
Point MitreShift(const Point& toPrevious, const Point& toNext) {
    // Both normals point to the right of the direction of travel. toPrevious runs against it,
    // hence the opposite signs.
    const Point normalBefore(-toPrevious.y, toPrevious.x);
    const Point normalAfter(toNext.y, -toNext.x);
    const Point sum = ktGetPointAlong(normalBefore, normalAfter, 1);
    // Equals 1 plus the cosine of the turn. On a straight run the normals agree, the divisor is 2
    // and the shift is the normal itself. At a right angle with normals (1, 0) and (0, 1) it is 1
    // and the shift (1, 1). The sharper the turn, the longer the shift.
    const double divisor = ktDot(sum, sum) / 2;
    // Where the outline runs back on itself the moved edges never meet.
    if (divisor < kDoubleTolerance) return normalBefore;
    return {sum.x / divisor, sum.y / divisor};
}

/// The one argument of a call, if it lies in 1..last.
std::optional<int> PositionArgument(const KTCommandArgList& call, int last) {
    if (!ktCheckCount(call, 1)) return std::nullopt;
    const int position = call[1].to_int();
    // The conversion may have raised `error`, so that is looked at before the number is used.
    return !error && CheckRange(1, last, position) ? std::optional(position) : std::nullopt;
}

}  // namespace

// KTPolygon

KTPolygon::KTPolygon() : KTPolygon(kDefaultVertices) {}

KTPolygon::KTPolygon(std::span<const Point> vertices) : KTShape(kPolygon) {
    for (const Point& vertex : vertices) AddVertex().SetPoint(vertex);
}

// Returns the element in the list and not the temporary, so that callers fill in the stored
// vertex.
CMDPoint& KTPolygon::AddVertex() {
    plist.List::append(CMDPoint());
    return plist.last_cpt();
}

void KTPolygon::CopyFrom(ktNameSpace* ns, const KTPolygon& other) {
    ::SetNameSpace(this, ns);
    while (plist.size() > other.plist.size()) plist.erase(1);
    while (plist.size() < other.plist.size()) AddVertex();
    // Each remaining vertex is overwritten here, so it made no difference which ones were erased
    // to match the sizes.
    for (int i = 1; i <= plist.size(); ++i) plist[i].CopyFrom(ns, other.plist[i]);
}

void KTPolygon::SetParent(KTObject* newParent) {
    KTShape::SetParent(newParent);
    // The vertices hold parameters of their own, so the list has to learn of the new parent too.
    plist.SetParent(newParent);
}

// The type is checked before the cast that depends on it. Lists of different length are unequal,
// and so is the same outline listed from another starting vertex.
bool KTPolygon::operator==(const KTShape& other) const {
    if (other.type != type) return false;
    const CMDPointList& others = static_cast<const KTPolygon&>(other).plist;
    return std::equal(plist.begin(), plist.end(), others.begin(), others.end(), std::mem_fn(&CMDPoint::EqualsTo));
}

// Uses the current values, so an expression and a plain number with the same value give the same
// sum.
CheckSum KTPolygon::GetCheckSum() const {
    CheckSum sum = StartCheckSum();
    for (const CMDPoint& vertex : plist) {
        sum.Append(vertex.x.GetValue());
        sum.Append(vertex.y.GetValue());
    }
    return sum;
}

KTString KTPolygon::getDefString() const {
    KTString text = KTString(kKeyword) + '(';
    for (const CMDPoint& vertex : plist) text += vertex.x.Write() + ',' + vertex.y.Write() + ',';
    // Drops the comma after the last pair. Without vertices there is none, and the opening bracket
    // must stay.
    if (!plist.empty()) text.RemoveLast();
    return text + ')';
}

bool KTPolygon::ParseString(const char* arguments) {
    // The old vertices are gone even if the new text turns out to be unreadable; after a failure
    // the polygon is empty.
    plist.unalloc();
    bool readable = true;
    for (ArgumentReader reader(GetNameSpace(), arguments); readable && !reader.AtEnd();) {
        // Added before it is read, so a failed read leaves an unfinished vertex behind, which the
        // clean-up at the end removes.
        CMDPoint& vertex = AddVertex();
        readable = reader.Read(vertex.x, vertex.y);
    }
    if (readable && plist.size() >= kFewestVertices) return true;

    if (readable)
        SyntaxErr("Invalid polygon parameters: %s\n   polygons must have at least three points\n", arguments);
    else
        SyntaxErr("Invalid polygon parameters: %s\n   required format: %s\n", arguments, getDefStringComment().Chars());
    plist.unalloc();
    return false;
}

void KTPolygon::SetToWeighted(const KTShape& a, const KTShape& b, const WeightType& w) {
    if (a.type != type || b.type != type) return ReportIncompatibleShapes();
    const CMDPointList& first = static_cast<const KTPolygon&>(a).plist;
    const CMDPointList& last = static_cast<const KTPolygon&>(b).plist;
    // This polygon must already have the same number of vertices as both others. All checks come
    // before the first change, so a refused call leaves it as it was.
    if (first.size() != plist.size() || last.size() != plist.size()) return ReportIncompatibleShapes();
    for (int i = 1; i <= plist.size(); ++i) {
        const Point from = first[i];
        const Point to = last[i];
        plist[i].SetPoint({weightedVal(from.x, to.x, w.x), weightedVal(from.y, to.y, w.y)});
    }
}

bool KTPolygon::Contains(const Point& p, double tol, bool& onEdge) const {
    // Set here because the box test may skip the outline test, which would otherwise set it.
    onEdge = false;
    return ktIsPointInRect(getBoundingRect(), p, tol) && OutlineContains(plist, p, tol, onEdge);
}

bool KTPolygon::Contains(const Point& p, double tol) const {
    bool onEdge;
    // A negative tolerance asks for the exact test, in which only vertices are sure to count as
    // contained.
    return tol < 0 ? Contains(p) : Contains(p, tol, onEdge);
}

bool KTPolygon::Contains(const Point& p) const {
    return ktIsPointInRect(getBoundingRect(), p) && OutlineContains(plist, p);
}

void KTPolygon::getSize(double& width, double& height) const {
    const RectT<double> box = getBoundingRect();
    width = box.Width();
    height = box.Height();
}

RectT<double> KTPolygon::getBoundingRect() const {
    if (plist.empty()) return {};
    // Started from a vertex rather than an empty box, which would draw the origin into the result.
    RectT<double> box = ktGetPointRect(*plist.begin());
    for (const CMDPoint& vertex : plist) ktAccumulatePoint(box, vertex);
    return box;
}

RectT<double> KTPolygon::getBoundingRectWithPlacement(const KTPlacement& placement) const {
    return PlacedBounds(placement, plist);
}

double KTPolygon::getBoundingCircle() const {
    return GreatestDistance(plist);
}

void KTPolygon::setSize(double width, double height) {
    const RectT<double> box = getBoundingRect();
    // A polygon without extent in one direction cannot be scaled to a size there, and keeps its
    // coordinates instead of dividing by zero.
    const double xScale = DoublesAreEqual(box.left, box.right) ? 1 : width / box.Width();
    const double yScale = DoublesAreEqual(box.bottom, box.top) ? 1 : height / box.Height();
    // Scales about the origin, so an outline that is not centred there also shifts. The default
    // one is 2 by 2 with its left edge at x = 0; for a width of 4 that edge stays and the right
    // one moves from 2 to 4.
    for (CMDPoint& vertex : plist) {
        ktChangeValue(vertex.x, vertex.x * xScale);
        ktChangeValue(vertex.y, vertex.y * yScale);
    }
}

void KTPolygon::Expand(double d) {
    // The shifts are all derived from this copy, since a vertex that has moved would spoil the
    // directions of its neighbours. In the anticlockwise square (0, 0), (2, 0), (2, 2), (0, 2)
    // with d = 1, the vertex (2, 0) goes to (3, -1). Edges move to the right of their direction,
    // so the order of the vertices decides which way is out.
    const std::vector<Point> vertices = GetVertices();
    const std::vector<Point> toPrevious = DirectionsToNeighbours(vertices, -1);
    const std::vector<Point> toNext = DirectionsToNeighbours(vertices, 1);
    for (int i = 0; i < plist.size(); ++i)
        plist[i + 1].SetPoint(ktGetPointAlong(vertices[i], MitreShift(toPrevious[i], toNext[i]), d));
}

std::unique_ptr<KTShape> KTPolygon::CreateRotatedShape(double angle) const {
    // Recognises whole turns. Adding 180 moves them away from the point where angles wrap round,
    // so a tiny error on either side of 0 or 360 still compares as equal: 360 gives 540, which
    // wraps to 180.
    if (DoublesAreEqual(ktLimitAngle(angle + 180, 360), 180))
        return newCopy(parent ? parent->GetNameSpace() : nameSpace);
    const ktTransformMatrix turn(angle, 0, 0);
    std::vector<Point> vertices = GetVertices();
    for (Point& vertex : vertices) vertex = turn.Multiply(vertex);
    // Built from turned points, so the result holds plain numbers and no expressions.
    return std::make_unique<KTPolygon>(vertices);
}

// True for a polygon without vertices.
bool KTPolygon::AreAllParametersValues() const {
    return std::all_of(plist.begin(), plist.end(), [](const CMDPoint& p) { return p.x.IsValue() && p.y.IsValue(); });
}

void KTPolygon::OnPublish() {
    KTShape::OnPublish();
    // The last two names refer to the functions published below, so both places must change
    // together.
    PublishList("plist", plist, "list of vertex coords", kWritable, "insertpoint", "removepoint");
    const auto count = [this] { return plist.size(); };
    PublishFunction("npoints", count, "number of vertices");
    PublishFunction("insertpoint", &KTPolygon::InsertPointCommand,
                    "(at): insert point into the polygon at given position");
    PublishFunction("removepoint", &KTPolygon::RemovePointCommand,
                    "(at): remove point from the polygon at given position");
}

CMDPoint* KTPolygon::InsertPointCommand(KTCommandArgList& call) {
    // One past the end is allowed and appends: with 4 vertices, 5 is valid. The caller gets the
    // stored vertex to fill in, or null when the argument was refused.
    const std::optional<int> position = PositionArgument(call, plist.size() + 1);
    if (!position) return nullptr;
    plist.insert(*position, CMDPoint());
    return &plist[*position];
}

void KTPolygon::RemovePointCommand(KTCommandArgList& call) {
    // On an empty list the range is 1 to 0, which no position satisfies.
    if (const std::optional<int> position = PositionArgument(call, plist.size())) plist.erase(*position);
}

// KTRegularPolygon

void KTRegularPolygon::CopyFrom(ktNameSpace* ns, const KTRegularPolygon& other) {
    ::SetNameSpace(this, ns);
    numvertices.CopyFrom(ns, other.numvertices);
    angle.CopyFrom(ns, other.angle);
    width.CopyFrom(ns, other.width);
    height.CopyFrom(ns, other.height);
}

std::vector<Point> KTRegularPolygon::GetVertices() const {
    const auto vertices = VerticesOf(*this);
    return {vertices.begin(), vertices.end()};
}

// Compares the expressions, where GetCheckSum takes their values. Two polygons can therefore have
// the same sum and still be unequal.
bool KTRegularPolygon::operator==(const KTShape& other) const {
    if (other.type != type) return false;
    const auto& same = static_cast<const KTRegularPolygon&>(other);
    return numvertices.ExpressionEquals(same.numvertices) && angle.ExpressionEquals(same.angle) &&
           width.ExpressionEquals(same.width) && height.ExpressionEquals(same.height);
}

CheckSum KTRegularPolygon::GetCheckSum() const {
    CheckSum sum = StartCheckSum();
    sum.Append(numvertices.GetValue());
    sum.Append(angle.GetValue());
    sum.Append(width.GetValue());
    sum.Append(height.GetValue());
    return sum;
}

KTString KTRegularPolygon::getDefString() const {
    return KTString(kKeyword) + '(' + numvertices.Write() + ',' + angle.Write() + ',' + width.Write() + ',' +
           height.Write() + ')';
}

bool KTRegularPolygon::ParseString(const char* arguments) {
    if (ArgumentReader(GetNameSpace(), arguments).Read(numvertices, angle, width, height)) return true;
    SyntaxErr("Invalid regular polygon parameters: %s\n   required format: %s\n", arguments,
              getDefStringComment().Chars());
    return false;
}

void KTRegularPolygon::SetToWeighted(const KTShape& a, const KTShape& b, const WeightType& w) {
    if (a.type != type || b.type != type) return ReportIncompatibleShapes();
    const auto& first = static_cast<const KTRegularPolygon&>(a);
    const auto& last = static_cast<const KTRegularPolygon&>(b);
    // The number of vertices is not blended: this polygon keeps its own. The angle follows w.d,
    // and width and height follow w.x and w.y.
    setAngle(weightedVal(first.getAngle(), last.getAngle(), w.d));
    setSize(weightedVal(first.width.GetValue(), last.width.GetValue(), w.x),
            weightedVal(first.height.GetValue(), last.height.GetValue(), w.y));
}

bool KTRegularPolygon::Contains(const Point& p, double tol, bool& onEdge) const {
    onEdge = false;
    // With fewer than three vertices nothing is contained, not even a point on a vertex, and
    // onEdge stays false.
    return getNumVertices() >= kFewestVertices && OutlineContains(VerticesOf(*this), p, tol, onEdge);
}

bool KTRegularPolygon::Contains(const Point& p, double tol) const {
    bool onEdge;
    return Contains(p, tol, onEdge);
}

bool KTRegularPolygon::Contains(const Point& p) const {
    return getNumVertices() >= kFewestVertices && OutlineContains(VerticesOf(*this), p);
}

void KTRegularPolygon::getSize(double& w, double& h) const {
    w = width;
    h = height;
}

// Taken from the vertices, so it can be smaller than width by height. A triangle at angle 0 with
// width 2 reaches from x = -0.5 to 1 and is 1.5 wide.
RectT<double> KTRegularPolygon::getBoundingRect() const {
    return getBoundingRectWithPlacement(KTPlacement());
}

RectT<double> KTRegularPolygon::getBoundingRectWithPlacement(const KTPlacement& placement) const {
    return PlacedBounds(placement, VerticesOf(*this));
}

double KTRegularPolygon::getBoundingCircle() const {
    return GreatestDistance(VerticesOf(*this));
}

double KTRegularPolygon::GetMinLinearDimension() const {
    return std::min(width.GetValue(), height.GetValue());
}

void KTRegularPolygon::setSize(double w, double h) {
    ktChangeValue(width, w);
    ktChangeValue(height, h);
}

// Moves the ellipse through the vertices outwards by d on each side. The edges move less: for 4
// vertices with width and height 2 and d = 1, the vertices go from 1 to 2 from the centre, but the
// edges only from 0.71 to 1.41.
void KTRegularPolygon::Expand(double d) {
    setSize(width + 2 * d, height + 2 * d);
}

std::unique_ptr<KTShape> KTRegularPolygon::CreateRotatedShape(double turn) const {
    // With equal width and height the vertices lie on a circle, and any turn just adds to the
    // angle. Otherwise the turn must keep or exchange the axes, or the result is no longer an
    // upright ellipse and needs a general polygon.
    const std::optional<Axes> axes = DoublesAreEqual(width, height) ? Axes::kept : AxesAfterTurn(turn);
    if (!axes) return KTPolygon(GetVertices()).CreateRotatedShape(turn);

    auto turned = std::make_unique<KTRegularPolygon>(getNumVertices());
    turned->setAngle(getAngle() + turn);
    turned->setSize(width, height);
    // With width 4, height 2 and angle 0, a quarter turn gives width 2, height 4 and angle 90,
    // which takes the first vertex from (2, 0) to (0, 2).
    if (axes == Axes::exchanged) std::swap(turned->width, turned->height);
    return turned;
}

bool KTRegularPolygon::AreAllParametersValues() const {
    return numvertices.IsValue() && angle.IsValue() && width.IsValue() && height.IsValue();
}

void KTRegularPolygon::OnPublish() {
    KTShape::OnPublish();
    ktPublishInRange(*this, "numvertices", numvertices, ktNotNegative, "number of vertices in regular polygon");
    PublishVar("angle", angle,
               "angle of first vertex of regular polygon from positive object-coordinates x-axis in degrees");
    PublishVar("width", width, "width of regular polygon in " + ktMicronsString);
    PublishVar("height", height, "height of regular polygon in " + ktMicronsString);
    const auto setCount = [this](KTCommandArgList& call) {
        if (!ktCheckCount(call, 1)) return;
        const int n = call[1].to_int();
        if (!error && n < 0) ktRefuseCall("n must be at least 0");
        // Looks at `error` again, since the conversion or the refusal above may have raised it,
        // and the count must then stay as it is.
        if (!error) setNumVertices(n);
    };
    PublishFunction("setnumvertices", setCount, "( n ): set number of verticies");
}
