/*
 * Derives the holes, core and outlines of a holey fibre from a few numbers, and copies, checks,
 * sums and stores those numbers. The geometry is computed anew on request: LatticePoints gives the
 * regular lattice, GetLayout applies overrides and corner rounding in the fibre's own coordinates,
 * and the outlines and the hit test carry the result into the window through the placement. A
 * hole's number is its place in the lattice's order, which overrides, sub-shapes and searches
 * share, so another order would hand stored overrides to other holes.
 */
#include "wx/wglib/shapes/mwgholeyfibre.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "common/commands/ktcommand.h"
#include "common/commands/valuelimits.h"
#include "common/numbers/constants.h"
#include "wx/wglib/guides/wgrecord.h"

KT_IMPLEMENT_CLASS(MWGHoleOverride, KTObject)
KT_IMPLEMENT_CLASS(MWGHoleyFibre, MWGShape)

namespace {

using Point = PointT<double>;
using Outline = MWGShape::Outline;

constexpr double kSilicaIndex = 1.45;
// Relates a hexagon's half width between flat sides to the distance of its corners, and the
// lattice's period to the distance between its rows.
constexpr double kCos30 = std::numbers::sqrt3 / 2;
/// 120,600 holes.
constexpr int kMostRings = 200;

// Takes a const or a mutable fibre, so one list serves writing, reading, copying and checking. The
// order is that of the numbers on the record's line and of the names in CheckFormulas; a member
// put in between shifts those after it.
auto HoleMaterialItems(auto& f) {
    return std::tie(f.holerix.xx, f.holerix.yy, f.holerix.zz, f.holealpha.xx, f.holealpha.yy, f.holealpha.zz);
}
auto LatticeItems(auto& f) {
    return std::tie(f.holeradius, f.latticeperiod, f.numrings, f.claddingradius, f.boundarydistance);
}
auto CornerItems(auto& f) {
    return std::tie(f.holepolygonresolution, f.cornerrounding, f.roundingresolution, f.roundingdiameter,
                    f.hollowcorewallthickness, f.hollowcoreroundingdiameter);
}
auto OverrideItems(auto& o) {
    return std::tie(o.holeindex, o.holeremoved, o.holeradius, o.holeoffsetx, o.holeoffsety);
}

// The conversion to double lets parameters, integers and flags go through the same call.
void AppendValues(CheckSum& sum, const auto& items) {
    std::apply([&](const auto&... item) { (sum.Append(static_cast<double>(item)), ...); }, items);
}

/// A regular polygon with a corner on the +x axis, whose corners are arcs of the radius `rounding` in `steps` steps.
Outline RoundedPolygon(const Point& centre, int corners, double radius, double rounding, int steps) {
    // Callers pass at least 3 corners. The two limits together keep corners * (steps + 1) within
    // kMostSegments; with the full number of corners the quotient is 1, which leaves no steps and
    // so sharp corners.
    corners = std::min(corners, MWGShape::kMostSegments);
    const double half = physics::kPi / corners;
    // An arc can't be larger than the circle that touches the sides from within. At that limit the
    // arcs' centres meet in the middle and the polygon becomes that circle.
    rounding = std::max(0.0, std::min(rounding, radius * std::cos(half)));
    steps = rounding > 0 ? std::clamp(steps, 0, MWGShape::kMostSegments / corners - 1) : 0;
    // Puts the arc's centre where the arc touches both sides. For a hexagon of radius 1 and a
    // rounding of 0.2 this is 1 - 0.2 / 0.866 = 0.769, whose distance across the flats, 0.666,
    // plus 0.2 is again 0.866. Without steps the rounding cancels out and the point is the sharp
    // corner.
    const double distance = steps > 0 ? radius - rounding / std::cos(half) : radius - rounding;

    Outline outline;
    for (int corner = 0; corner < corners; ++corner) {
        const double direction = 2 * half * corner;
        for (int step = 0; step <= steps; ++step) {
            // An arc runs from the normal of one side to that of the next, so the straight pieces
            // between arcs lie on the polygon's sides. The case without steps also avoids a
            // division by zero.
            const double angle = steps > 0 ? direction - half + 2 * half * step / steps : direction;
            outline.emplace_back(centre.x + distance * std::cos(direction) + rounding * std::cos(angle),
                                 centre.y + distance * std::sin(direction) + rounding * std::sin(angle));
        }
    }
    return outline;
}

/// The points of the rings outside the core, in the order of their numbers.
std::vector<Point> LatticePoints(int rings, double period, double coreHalfWidth) {
    // Steps along i and j, whose axes stand at 0 and 60 degrees. From the corner (ring, 0) they
    // lead once around anticlockwise, with `ring` points to a side; ring 1 gives (1,0), (0,1),
    // (-1,1), (-1,0), (0,-1), (1,-1).
    constexpr int kSides[6][2] = {{-1, 1}, {-1, 0}, {0, -1}, {1, -1}, {1, 0}, {0, 1}};
    // Lets a ring whose sides coincide with the core's count as inside, even if rounding puts it
    // slightly further out.
    constexpr double kRounding = 1e-9;
    std::vector<Point> points;
    // A ring inside the core uses up no numbers. With a period of 2 and a core half width of 2,
    // ring 1 has its sides at 1.73 and is skipped, ring 2 has them at 3.46, and hole 1 is
    // therefore at (4, 0).
    for (int ring = 1; ring <= std::min(rings, kMostRings); ++ring) {
        // A ring is a hexagon like the core, so it lies inside that whole or not at all.
        if (coreHalfWidth > 0 && ring * period * kCos30 <= coreHalfWidth * (1 + kRounding)) continue;
        int i = ring, j = 0;
        for (const auto& [di, dj] : kSides)
            for (int step = 0; step < ring; ++step, i += di, j += dj)
                points.emplace_back(period * (i + j / 2.0), period * j * kCos30);
    }
    return points;
}

// Fills the place of a sub-shape that has no outline, so that those after it keep their numbers.
Outline Nothing(const Point& at) {
    return {at, at, at};
}

}  // namespace

CheckSum MWGHoleOverride::getCheckSum() const {
    CheckSum sum;
    AppendValues(sum, OverrideItems(*this));
    return sum;
}

void MWGHoleOverride::OnPublish() {
    KTObject::OnPublish();
    PublishVar("holeindex", holeindex, "number of the hole");
    PublishVar("holeremoved", holeremoved, "the hole is filled");
    PublishVar("holeradius", holeradius, "[um] radius (0: that of all holes)");
    PublishVar("holeoffsetx", holeoffsetx, "[um] horizontal offset from the lattice");
    PublishVar("holeoffsety", holeoffsety, "[um] vertical offset from the lattice");
}

MWGHoleyFibre::MWGHoleyFibre() {
    nr = kSilicaIndex;
}

std::unique_ptr<MWGShape> MWGHoleyFibre::Clone(ktNameSpace* ns) const {
    auto clone = std::make_unique<MWGHoleyFibre>();
    clone->CopyFrom(*this, ns);
    return clone;
}

void MWGHoleyFibre::CopyFrom(const MWGShape& source, ktNameSpace* ns) {
    // Without this, emptying the overrides below would empty the source too. The source must be a
    // holey fibre, as the cast is unchecked.
    if (this == &source) return;
    MWGShape::CopyFrom(source, ns);
    // The base class has set the namespace by now; the members below are copied into that one.
    ns = GetNameSpace();
    const auto& fibre = static_cast<const MWGHoleyFibre&>(source);
    wgRecord::CopyItems(HoleMaterialItems(*this), HoleMaterialItems(fibre), ns);
    wgRecord::CopyItems(LatticeItems(*this), LatticeItems(fibre), ns);
    wgRecord::CopyItems(CornerItems(*this), CornerItems(fibre), ns);
    holeoverrides.unalloc();
    for (const MWGHoleOverride& original : fibre.holeoverrides) {
        holeoverrides.append(MWGHoleOverride());
        wgRecord::CopyItems(OverrideItems(holeoverrides.last_cpt()), OverrideItems(original), ns);
    }
    selectedSub = fibre.selectedSub;
}

// Geometry

wgHoleLayout MWGHoleyFibre::GetLayout() const {
    wgHoleLayout layout;
    layout.claddingRadius = claddingradius;
    for (const Point& point : LatticePoints(numrings, latticeperiod, boundarydistance)) {
        wgHoleLayout::Hole hole{point, point, holeradius, false, {}};
        const int number = static_cast<int>(layout.holes.size()) + 1;
        // The first override with the hole's number wins and later ones for the same hole have no
        // effect. The initial index of -1 matches no hole, as numbers start at 1. An override
        // shifts `centre` while `latticeCentre` keeps the regular position.
        const auto change = std::ranges::find_if(holeoverrides, [&](auto& each) { return each.holeindex == number; });
        if (change != holeoverrides.end()) {
            hole.centre = {point.x + change->holeoffsetx, point.y + change->holeoffsety};
            hole.removed = change->holeremoved;
            if (change->holeradius != 0) hole.radius = change->holeradius;
        }
        // The hole's radius is here the distance to the polygon's corners, so a polygonal hole is
        // smaller than the round one of the same radius.
        if (holepolygonresolution >= 3) {
            hole.polygon = RoundedPolygon(hole.centre, holepolygonresolution, hole.radius,
                                          cornerrounding ? roundingdiameter / 2 : 0, roundingresolution);
        }
        layout.holes.push_back(std::move(hole));
    }

    // Converts the distance of the flat sides into that of the corners: a half width of 1.732
    // gives a radius of 2. The corner on the +x axis matches the rings' hexagons, on which
    // LatticePoints relies when it leaves out whole rings.
    const auto hexagon = [this](double halfWidth) {
        if (!(halfWidth > 0)) return Outline();
        return RoundedPolygon({}, 6, halfWidth / kCos30, hollowcoreroundingdiameter / 2, roundingresolution);
    };
    layout.wall = hexagon(boundarydistance);
    // The wall grows inwards: a boundary distance of 5 and a wall of 1 leave a core with a half
    // width of 4. A wall at least as thick as the boundary distance leaves an empty core.
    layout.core = hexagon(boundarydistance - std::max(0.0, hollowcorewallthickness.GetValue()));
    layout.coreRadius = std::max(0.0, boundarydistance / kCos30);
    return layout;
}

wgRegion MWGHoleyFibre::GetHoleRegion() const {
    wgRegion holes;
    holes.nr.CopyFrom(nullptr, holerix);
    holes.alphaCM.CopyFrom(nullptr, holealpha);
    return holes;
}

void MWGHoleyFibre::SetSize(double, double) {
    error.set("MWGHoleyFibre::SetSize: Holey fibres can't be resized");
}

double MWGHoleyFibre::GetArea() const {
    // The whole disc; the holes and the core are not subtracted.
    return physics::kPi * claddingradius * claddingradius;
}

RectT<double> MWGHoleyFibre::GetOwnBox() const {
    const double radius = std::abs(claddingradius.GetValue());
    return {-radius, radius, radius, -radius};
}

bool MWGHoleyFibre::Contains(const Point& point) const {
    // The point is relative to the fibre's position. A circle looks the same at any angle, so it
    // needs no turning back, and a point within a hole counts as contained.
    return std::hypot(point.x, point.y) <= claddingradius;
}

int MWGHoleyFibre::GetNumSubShapes() const {
    const int holes = static_cast<int>(LatticePoints(numrings, latticeperiod, boundarydistance).size());
    // Must agree with the number of outlines from GetOutlines. Three rings around a solid core
    // have 6 + 12 + 18 = 36 holes, which makes 1 + 36 + 1 = 38 sub-shapes.
    return 1 + holes + (hollowcorewallthickness > 0 ? 2 : 1);
}

std::vector<Outline> MWGHoleyFibre::GetOutlines(int segments) const {
    const wgHoleLayout layout = GetLayout();
    // The order defines the sub-shape numbers: the cladding is 1, hole n is n + 1, and the core
    // follows the last hole.
    std::vector<Outline> outlines{wgEllipseOutline({}, layout.claddingRadius, layout.claddingRadius, segments)};
    for (const wgHoleLayout::Hole& hole : layout.holes) {
        if (hole.removed)
            outlines.push_back(Nothing(hole.centre));
        else if (hole.polygon.empty())
            outlines.push_back(wgEllipseOutline(hole.centre, hole.radius, hole.radius, segments));
        else
            outlines.push_back(hole.polygon);
    }
    outlines.push_back(layout.wall.empty() ? Nothing({}) : layout.wall);
    if (hollowcorewallthickness > 0) outlines.push_back(layout.core.empty() ? Nothing({}) : layout.core);

    for (Outline& outline : outlines) outline = ToWindow(std::move(outline));
    return outlines;
}

int MWGHoleyFibre::FindHoleAt(const Point& point, double toleranceX, double toleranceY) const {
    int number = 0;
    for (const wgHoleLayout::Hole& hole : GetLayout().holes) {
        ++number;
        const Point centre = placement.ToAbs(hole.centre);
        // A polygonal hole is tested by the circle through its corners, widened by a tolerance for
        // each axis. With a radius of 0.5 and tolerances of 0.1, a point 0.55 away gives 0.55 /
        // 0.6 = 0.92 and hits. Where holes overlap, the lowest number is returned.
        const double rx = hole.radius + toleranceX, ry = hole.radius + toleranceY;
        if (rx > 0 && ry > 0 && std::hypot((point.x - centre.x) / rx, (point.y - centre.y) / ry) <= 1) return number;
    }
    return 0;
}

bool MWGHoleyFibre::GetHoleCentrePosition(int n, Point& point) const {
    const std::vector<Point> lattice = LatticePoints(numrings, latticeperiod, boundarydistance);
    // Numbers start at 1; for others `point` stays as it was.
    if (n < 1 || n > std::ssize(lattice)) return false;
    point = placement.ToAbs(lattice[n - 1]);
    return true;
}

// Checks

CheckSum MWGHoleyFibre::getCheckSum(int kind) const {
    CheckSum sum = MWGShape::getCheckSum(kind);
    GetHoleRegion().AppendCheckSum(sum, kind);
    AppendValues(sum, LatticeItems(*this));
    AppendValues(sum, CornerItems(*this));
    for (const MWGHoleOverride& change : holeoverrides) sum.Append(change.getCheckSum());
    return sum;
}

bool MWGHoleyFibre::CheckFormulas(TextView owner) const {
    const auto overrideEvaluates = [&](const MWGHoleOverride& change) {
        // The names must stand in the order of the tied members, here and in the lists below. The
        // checks stop at the first failure.
        return wgRecord::CheckItems(OverrideItems(change), "holeindex holeremoved holeradius holeoffsetx holeoffsety",
                                    owner);
    };
    return MWGShape::CheckFormulas(owner) &&
           wgRecord::CheckItems(HoleMaterialItems(*this),
                                "holerix11 holerix22 holerix33 holealpha11 holealpha22 holealpha33", owner) &&
           wgRecord::CheckItems(LatticeItems(*this),
                                "holeradius latticeperiod numrings claddingradius boundarydistance", owner) &&
           wgRecord::CheckItems(CornerItems(*this),
                                "holepolygonresolution cornerrounding roundingresolution roundingdiameter "
                                "hollowcorewallthickness hollowcoreroundingdiameter",
                                owner) &&
           std::ranges::all_of(holeoverrides, overrideEvaluates);
}

bool MWGHoleyFibre::HasValidSizes() const {
    // NaN fails the comparison and infinity the second test. The number of rings passes through
    // here as well, which rules out negative ones. More than kMostRings are refused here because
    // LatticePoints would silently stop at that number.
    const auto isSize = [](double size) { return size >= 0 && std::isfinite(size); };
    return numrings <= kMostRings &&
           std::apply([&](const auto&... size) { return (isSize(size) && ...); }, LatticeItems(*this));
}

// The record and statements

void MWGHoleyFibre::WriteOwnLines(TextBlock& block) const {
    wgRecord::WriteLine(block, HoleMaterialItems(*this));
    wgRecord::WriteLine(block, LatticeItems(*this));
    wgRecord::WriteLine(block, CornerItems(*this));
    // No count is written: the overrides take up the rest of the block, and ReadOwnLines reads for
    // as long as there are lines. Anything new must therefore come before them.
    for (const MWGHoleOverride& change : holeoverrides) wgRecord::WriteLine(block, OverrideItems(change));
}

void MWGHoleyFibre::ReadOwnLines(TextBlock& block) {
    ktNameSpace* ns = GetNameSpace();
    wgRecord::ReadLine(block, HoleMaterialItems(*this), ns);
    wgRecord::ReadLine(block, LatticeItems(*this), ns);
    wgRecord::ReadLine(block, CornerItems(*this), ns);
    while (wgRecord::HasOwnLine(block)) {
        // Appends to the list without emptying it, which suits the newly made shape that FromTB
        // passes.
        holeoverrides.append(MWGHoleOverride());
        wgRecord::ReadLine(block, OverrideItems(holeoverrides.last_cpt()), ns);
    }
}

void MWGHoleyFibre::OnPublish() {
    MWGShape::OnPublish();
    PublishVar("holerix11", holerix.xx, "refractive index of the holes, xx");
    PublishVar("holerix22", holerix.yy, "refractive index of the holes, yy");
    PublishVar("holerix33", holerix.zz, "refractive index of the holes, zz");
    PublishVar("holealpha11", holealpha.xx, "[1/cm] loss of the holes, xx");
    PublishVar("holealpha22", holealpha.yy, "[1/cm] loss of the holes, yy");
    PublishVar("holealpha33", holealpha.zz, "[1/cm] loss of the holes, zz");
    PublishVar("holeradius", holeradius, "[um] radius of the holes");
    PublishVar("latticeperiod", latticeperiod, "[um] distance between neighbouring holes");
    ktPublishInRange(*this, "numrings", numrings, ktNotNegative, "number of rings of holes");
    PublishVar("claddingradius", claddingradius, "[um] radius of the cladding");
    PublishVar("boundarydistance", boundarydistance, "[um] from the centre to the sides of the hollow core (0: solid)");
    PublishVar("holepolygonresolution", holepolygonresolution, "corners of a hole (below 3: a circle)");
    PublishVar("cornerrounding", cornerrounding, "round the corners of the holes");
    ktPublishInRange(*this, "roundingresolution", roundingresolution, ktNotNegative, "steps of a rounded corner");
    PublishVar("roundingdiameter", roundingdiameter, "[um] diameter of the holes' rounded corners");
    PublishVar("hollowcorewallthickness", hollowcorewallthickness, "[um] thickness of the hollow core's wall");
    PublishVar("hollowcorerounding diameter", hollowcoreroundingdiameter,
               "[um] diameter of the core's rounded corners");
    // CopyFrom and ReadOwnLines add overrides without tying them to this object, so it happens
    // here, before the list is published.
    for (MWGHoleOverride& change : holeoverrides) change.JoinDocumentOf(*this);
    PublishList("holeoverrides", holeoverrides, "holes that differ from the others");
}
