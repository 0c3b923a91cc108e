#include "wx/wglib/fdm/cellmarking.h"

#include <algorithm>
#include <cmath>

namespace {

// As fractions of a step.
constexpr double kParallel = 1e-6;
/// An edge on the border between two cells lies in neither, whichever way its position was rounded.
constexpr double kBorder = 1e-9;

/// The cells whose inside meets an interval. On a periodic axis the index `cells` stands for the other half of cell 0.
fdmRange CellsBetween(double a, double b, const fdmAxis& axis, fdmNodes nodes) {
    const double low = std::min(a, b), high = std::max(a, b), margin = kBorder * axis.Step();
    const bool endsWithWindow = axis.IsPeriodic() && nodes == fdmNodes::kBetweenCorners;
    // The window's border is no interface, and what lies beyond it does not count.
    if (high < margin || (axis.IsPeriodic() && low > axis.length - margin)) return {};
    const double last = endsWithWindow ? axis.cells - 1 : axis.cells;
    return {static_cast<int>(std::clamp(std::ceil(axis.IndexAt(low, nodes) - 0.5 + kBorder), 0.0, last + 1)),
            static_cast<int>(std::clamp(std::floor(axis.IndexAt(high, nodes) + 0.5 - kBorder), -1.0, last))};
}

void AddEdge(std::vector<double>& edges, double position, double step) {
    const auto coincides = [&](double other) { return std::abs(other - position) < kParallel * step; };
    if (std::none_of(edges.begin(), edges.end(), coincides)) edges.push_back(position);
}

}  // namespace

CellMarking::Kind CellMarking::GetKind() const {
    const bool hasEdge = hasObliqueEdge || !xEdges.empty() || !yEdges.empty();
    if (isGraded) return hasEdge ? kMixed : kGraded;
    if (!hasEdge) return kUniform;
    if (!hasObliqueEdge) return xEdges.size() <= 1 && yEdges.size() <= 1 ? kAxisInterface : kThinFeature;
    if (std::all_of(features.begin(), features.end(), [](const fdmFeature* feature) { return feature->isThin; }))
        return kThinFeature;
    return features.size() == 1 ? kObliqueInterface : kMixed;
}

void CellMarkingArray::ForCells(const fdmPoint& a, const fdmPoint& b, const auto& mark) {
    const fdmRange columns = CellsBetween(a.x, b.x, mesh_.X(), lattice_.x);
    const fdmRange rows = CellsBetween(a.y, b.y, mesh_.Y(), lattice_.y);
    for (int i = columns.first; i <= columns.last; ++i) {
        for (int j = rows.first; j <= rows.last; ++j) {
            int& place = places_[cells_.Number(cells_.x.Wrap(i), cells_.y.Wrap(j))];
            if (place < 0) {
                place = static_cast<int>(markings_.size());
                markings_.emplace_back();
            }
            mark(markings_[place], fdmPoint(mesh_.X().Position(i, lattice_.x), mesh_.Y().Position(j, lattice_.y)));
        }
    }
}

CellMarkingArray::CellMarkingArray(const fdmMesh& mesh, fdmLattice lattice, const std::vector<fdmFeature>& features)
    : mesh_(mesh), lattice_(lattice), cells_(mesh.OwnCells()), places_(cells_.Count(), -1) {
    for (const fdmFeature& feature : features) {
        if (feature.isGraded) MarkGrading(feature);
        for (const fdmOutline& outline : feature.outlines)
            for (std::size_t k = 0; k < outline.size(); ++k)
                MarkEdge(outline[k], outline[(k + 1) % outline.size()], feature);
    }
    MarkSeams();
}

void CellMarkingArray::MarkEdge(const fdmPoint& a, const fdmPoint& b, const fdmFeature& feature) {
    const double dx = mesh_.X().Step(), dy = mesh_.Y().Step();
    const bool isVertical = std::abs(b.x - a.x) < kParallel * dx, isHorizontal = std::abs(b.y - a.y) < kParallel * dy;
    if (isVertical && isHorizontal) return;

    const auto mark = [&](CellMarking& cell, const fdmPoint& centre) {
        if (cell.features.empty() || cell.features.back() != &feature) cell.features.push_back(&feature);
        if (isVertical) AddEdge(cell.xEdges, a.x - centre.x, dx);
        if (isHorizontal) AddEdge(cell.yEdges, a.y - centre.y, dy);
        if (!isVertical && !isHorizontal) cell.hasObliqueEdge = true;
    };
    if (isVertical || isHorizontal) return ForCells(a, b, mark);

    // Row by row, the piece of the edge that lies in it.
    const auto pointAt = [&](double y) {
        const double t = std::clamp((y - a.y) / (b.y - a.y), 0.0, 1.0);
        return fdmPoint(std::lerp(a.x, b.x, t), std::lerp(a.y, b.y, t));
    };
    const fdmRange rows = CellsBetween(a.y, b.y, mesh_.Y(), lattice_.y);
    for (int j = rows.first; j <= rows.last; ++j) {
        const double y = mesh_.Y().Position(j, lattice_.y);
        ForCells(pointAt(y - dy / 2), pointAt(y + dy / 2), mark);
    }
}

void CellMarkingArray::MarkGrading(const fdmFeature& feature) {
    for (const fdmOutline& outline : feature.outlines) {
        if (outline.empty()) continue;
        const auto [left, right] = std::ranges::minmax(outline, {}, &fdmPoint::x);
        const auto [bottom, top] = std::ranges::minmax(outline, {}, &fdmPoint::y);
        ForCells({left.x, bottom.y}, {right.x, top.y},
                 [](CellMarking& cell, const fdmPoint&) { cell.isGraded = true; });
    }
}

/// Where the two sides of a periodic window meet, different materials may.
void CellMarkingArray::MarkSeams() {
    const fdmAxis &x = mesh_.X(), &y = mesh_.Y();
    if (x.IsPeriodic() && lattice_.x == fdmNodes::kOnCorners) {
        ForCells({x.Step() / 4, 0}, {x.Step() / 4, y.length},
                 [&](CellMarking& cell, const fdmPoint&) { AddEdge(cell.xEdges, 0, x.Step()); });
    }
    if (y.IsPeriodic() && lattice_.y == fdmNodes::kOnCorners) {
        ForCells({0, y.Step() / 4}, {x.length, y.Step() / 4},
                 [&](CellMarking& cell, const fdmPoint&) { AddEdge(cell.yEdges, 0, y.Step()); });
    }
}
