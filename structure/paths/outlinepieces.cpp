#include "structure/paths/outlinepieces.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "common/geometry/lines.h"
#include "common/geometry/rectangles.h"
#include "common/numbers/ktnumeric.h"
#include "common/polygons/lineintersections.h"

namespace {

constexpr double kExact = 1e-9;        // um; a chord that is this close stands for its curve
constexpr double kSameContact = 1e-5;  // um
constexpr int kMostHalvings = 22;
constexpr double kMostSteps = 10000;

/// A stretch of a curve.
struct Chord {
    ktPlanPoint start;
    ktPlanPoint end;
    double sag;  ///< how far the curve may stray from it

    ktPlanRect Reach() const {
        ktPlanRect rect = ktGetPointRect(start);
        ktAccumulatePoint(rect, end);
        ktGrowRect(rect, sag);
        return rect;
    }
};

/// Goes along the curve, halves a stretch while `matters` says so and it is not yet true to the tolerance, and hands
/// each one that is left to `visit`.
void Subdivide(const FsCurve& curve, double tolerance, auto matters, auto visit) {
    const auto walk = [&](auto& self, double from, double to, const Chord& chord, int halvings) -> void {
        if (!(chord.sag > tolerance) || halvings == kMostHalvings || !matters(chord)) return visit(chord);
        const double middle = std::midpoint(from, to);
        const ktPlanPoint point = curve.at(middle);
        self(self, from, middle, {chord.start, point, chord.sag / 4}, halvings + 1);
        self(self, middle, to, {point, chord.end, chord.sag / 4}, halvings + 1);
    };
    const double span = curve.to - curve.from;
    walk(walk, curve.from, curve.to, {curve.at(curve.from), curve.at(curve.to), curve.bend * span * span / 8}, 0);
}

}  // namespace

// FsCurve

double FsCurve::GetDistanceTo(const ktPlanPoint& point) const {
    const auto toChord = [&](const Chord& chord) { return ktGetDistanceFromLine(point, chord.start, chord.end); };
    double nearest = HUGE_VAL;
    const auto couldBeNearer = [&](const Chord& chord) {
        const double distance = toChord(chord);
        nearest = std::min(nearest, distance + chord.sag);
        return distance - chord.sag < nearest;
    };
    // A coarse pass finds the neighbourhood, so that the fine one can pass over all the rest.
    for (const double tolerance : {bend * (to - from) * (to - from) / 8192, kExact}) {
        Subdivide(*this, tolerance, couldBeNearer,
                  [&](const Chord& chord) { nearest = std::min(nearest, toChord(chord) + chord.sag); });
    }
    return nearest;
}

void FsCurve::AccumulateIn(ktPlanRect& rect) const {
    ktAccumulatePoint(rect, at(from));
    ktAccumulatePoint(rect, at(to));
    const auto couldStickOut = [&](const Chord& chord) {
        ktAccumulatePoint(rect, chord.end);
        return !ktRectIsEnclosed(chord.Reach(), rect);
    };
    for (const double tolerance : {1e-3, 1e-6, kExact})
        Subdivide(*this, tolerance, couldStickOut, [&](const Chord& chord) { ktAccumulatePoint(rect, chord.end); });
}

void FsCurve::AppendEvenly(std::vector<ktPlanPoint>& outline, double length, double step, int leastSteps) const {
    const double wanted = step > 0 && length > 0 ? std::min(std::round(length / step), kMostSteps) : 0;
    const int steps = std::max(static_cast<int>(wanted), leastSteps);
    for (int k = 0; k <= steps; ++k) outline.push_back(at(std::lerp(from, to, static_cast<double>(k) / steps)));
}

void FsCurve::AppendVisible(std::vector<ktPlanPoint>& outline, const ktPlanRect& window, double tolerance) const {
    outline.push_back(at(from));
    Subdivide(
        *this, std::max(tolerance, kExact), [&](const Chord& chord) { return ktRectsCollide(chord.Reach(), window); },
        [&](const Chord& chord) { outline.push_back(chord.end); });
}

// FsLineContacts

FsLineContacts::FsLineContacts(const ktAppPlacedObject& shape, const ktPlanPoint& point, double angle)
    : shape_(shape), point_(point), direction_(ktRotateDegrees({1, 0}, angle)) {}

double FsLineContacts::Along(const ktPlanPoint& point) const {
    return ktDot(direction_, ktGetVector(point_, point));
}

double FsLineContacts::Across(const ktPlanPoint& point) const {
    return ktCross(direction_, ktGetVector(point_, point));
}

void FsLineContacts::AddPoint(const ktPlanPoint& onLine) {
    positions_.push_back(Along(onLine));
}

void FsLineContacts::AddSide(const ktPlanPoint& start, const ktPlanPoint& end) {
    const double before = Across(start), after = Across(end);
    if (std::abs(before) <= kExact) AddPoint(start);
    if (std::abs(after) <= kExact) AddPoint(end);
    if (std::min(before, after) < -kExact && std::max(before, after) > kExact)
        positions_.push_back(std::lerp(Along(start), Along(end), before / (before - after)));
}

void FsLineContacts::AddCurve(const FsCurve& curve) {
    const auto couldCross = [&](const Chord& chord) {
        const auto [low, high] = std::minmax({Across(chord.start), Across(chord.end)});
        return low <= chord.sag && high >= -chord.sag;
    };
    Subdivide(curve, kExact, couldCross, [&](const Chord& chord) { AddSide(chord.start, chord.end); });
}

double FsLineContacts::GetNearestDistance() const {
    double nearest = -ktAppPlacedObject::kFarOutside;
    for (const double position : positions_) nearest = std::min(nearest, std::abs(position));
    return shape_.ContainsLocal(point_, -1) ? nearest : -nearest;
}

void FsLineContacts::AddStretchesTo(ktLineShapeIntersections& stretches) const {
    std::vector<double> places = positions_;
    std::erase_if(places, [](double position) { return !std::isfinite(position); });
    std::ranges::sort(places);
    const auto same = [](double a, double b) { return DoublesAreEqual(a, b, kSameContact); };
    places.erase(std::unique(places.begin(), places.end(), same), places.end());

    std::optional<double> entry;
    for (std::size_t i = 0; i < places.size(); ++i) {
        const bool inside =
            i + 1 < places.size() &&
            shape_.ContainsLocal(ktGetPointAlong(point_, direction_, std::midpoint(places[i], places[i + 1])), kExact);
        if (inside && !entry) entry = places[i];
        if (!inside && entry) stretches.Add(*std::exchange(entry, std::nullopt), places[i]);
    }
}
