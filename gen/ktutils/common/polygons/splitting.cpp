#include "common/polygons/splitting.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <optional>
#include <vector>

#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"

using Point = PointT<double>;

namespace {

struct Pieces {
    ktOutline first, second;

    int Larger() const { return std::max(first.size(), second.size()); }
};

/// Looks for a cut through a vertex of one polygon, in one direction. Vertices count from 0 and wrap round.
class Cutter {
public:
    Cutter(const ktOutline& poly, ktSplitDirection direction, double tol)
        : poly_(poly),
          count_(poly.size()),
          along_(direction == ktSplitDirection::Horizontal ? &Point::x : &Point::y),
          across_(direction == ktSplitDirection::Horizontal ? &Point::y : &Point::x),
          onLine_(1e-6 * std::max(tol, 0.0)) {}

    std::optional<Pieces> CutNearTheMiddle() const {
        for (const int vertex : VerticesFromTheMiddle()) {
            if (!OutlineCrossesLineAt(vertex)) continue;
            for (const double heading : {1.0, -1.0})
                if (auto pieces = CutFrom(vertex, heading); pieces && pieces->Larger() < count_) return pieces;
        }
        return std::nullopt;
    }

private:
    /// Where a cut meets the outline: at a vertex, or on the edge that begins there.
    struct Landing {
        Point point;
        int vertex;
    };

    const Point& Vertex(int i) const { return poly_[(i + count_) % count_ + 1]; }

    /// -1, 0 or 1: where vertex i lies from the line through the vertex `line`.
    int Side(int i, int line) const {
        const double offset = Vertex(i).*across_ - Vertex(line).*across_;
        return (offset > onLine_) - (offset < -onLine_);
    }

    std::vector<int> VerticesFromTheMiddle() const {
        const auto [low, high] = std::ranges::minmax(poly_, {}, across_);
        const double middle = std::midpoint(low.*across_, high.*across_);
        std::vector<int> vertices(count_);
        std::iota(vertices.begin(), vertices.end(), 0);
        std::ranges::stable_sort(vertices, {}, [&](int i) { return std::abs(Vertex(i).*across_ - middle); });
        return vertices;
    }

    bool OutlineCrossesLineAt(int vertex) const {
        const auto firstSide = [&](int step) {
            for (int distance = 1; distance < count_; ++distance)
                if (const int side = Side(vertex + step * distance, vertex)) return side;
            return 0;
        };
        return firstSide(-1) * firstSide(1) < 0;
    }

    std::optional<Landing> NearestLanding(int vertex, double heading) const {
        const Point& start = Vertex(vertex);
        const auto distanceTo = [&](const Point& p) { return heading * (p.*along_ - start.*along_); };

        std::optional<Landing> nearest;
        for (int i = vertex + 1; i < vertex + count_; ++i) {
            const int side = Side(i, vertex);
            if (side != 0 && side != -Side(i + 1, vertex)) continue;
            const Point point = side == 0 ? Vertex(i) : CrossingOfEdge(i, start.*across_);
            if (distanceTo(point) > 0 && (!nearest || distanceTo(point) < distanceTo(nearest->point)))
                nearest = {point, i};
        }
        return nearest;
    }

    Point CrossingOfEdge(int i, double level) const {
        const Point &from = Vertex(i), &to = Vertex(i + 1);
        Point point;
        point.*across_ = level;
        point.*along_ = std::lerp(from.*along_, to.*along_, (level - from.*across_) / (to.*across_ - from.*across_));
        return point;
    }

    std::optional<Pieces> CutFrom(int vertex, double heading) const {
        const std::optional<Landing> landing = NearestLanding(vertex, heading);
        if (!landing || !ktPolygonContains(poly_, ktGetMidpoint(Vertex(vertex), landing->point))) return std::nullopt;

        Pieces pieces{{Vertex(vertex), landing->point}, {landing->point}};
        for (int i = landing->vertex + 1; i < vertex + count_; ++i) pieces.first.append(Vertex(i));
        for (int i = vertex; i <= landing->vertex; ++i)
            if (Vertex(i) != landing->point) pieces.second.append(Vertex(i));
        return pieces;
    }

    const ktOutline& poly_;
    int count_;
    double Point::*along_;
    double Point::*across_;
    double onLine_;
};

/// Of two possible cuts takes the one across the longer side, unless the other is much more even.
std::optional<Pieces> BestCut(const ktOutline& poly, ktSplitDirection direction, double tol) {
    using enum ktSplitDirection;
    if (direction != Either) return Cutter(poly, direction, tol).CutNearTheMiddle();

    const RectT<double> bounds = ktGetPolygonBoundingRect(poly);
    const bool wide = bounds.Width() > bounds.Height();
    std::optional<Pieces> preferred = BestCut(poly, wide ? Vertical : Horizontal, tol);
    std::optional<Pieces> other = BestCut(poly, wide ? Horizontal : Vertical, tol);
    if (!preferred || (other && other->Larger() * std::numbers::sqrt2 < preferred->Larger())) return other;
    return preferred;
}

}  // namespace

bool ktSplitPolygons(ktOutlineSet& set, int maxVertices, ktSplitDirection dir, double tol) {
    bool allSmall = true;
    for (int place = 1; place <= set.size(); ++place) {
        while (set[place].size() > std::max(maxVertices, 0)) {
            std::optional<Pieces> pieces = BestCut(set[place], dir, tol);
            if (!pieces) {
                allSmall = false;
                break;
            }
            set[place] = std::move(pieces->first);
            set.insert(place + 1, std::move(pieces->second));
        }
    }
    return allSmall;
}
