#include "wx/wglib/plots/crosssection.h"

#include <algorithm>
#include <cmath>

#include "wx/wglib/guides/rwguide.h"

namespace {

using Point = PointT<double>;

bool LookAlike(const wgLayer& a, const wgLayer& b) {
    const auto near = [](double p, double q) { return std::abs(p - q) <= 1e-10; };
    return a.material == b.material && near(a.nr.xx, b.nr.xx) && near(a.mx, b.mx) && near(a.my, b.my);
}

/// Walks up both stacks at once. Layer tops that all but coincide count as one.
void AddBoundary(std::vector<wgEdge>& edges, double x, const RWGuide::Stack& left, const RWGuide::Stack& right) {
    double thickness = 0;
    for (const RWGuide::StackLayer& layer : left) thickness += layer.size;
    const double tolerance = 1e-5 * thickness;

    double y = 0, leftBottom = 0, rightBottom = 0;
    for (auto l = left.begin(), r = right.begin(); l != left.end() && r != right.end();) {
        const double leftTop = leftBottom + l->size, rightTop = rightBottom + r->size;
        if (const double top = std::min(leftTop, rightTop); top - y > tolerance) {
            if (!LookAlike(*l->layer, *r->layer)) edges.push_back({{x, y}, {x, top}});
            y = top;
        }
        if (leftTop <= rightTop)
            leftBottom = leftTop, ++l;
        else
            rightBottom = rightTop, ++r;
    }
}

/// Keeps the side on which `sign` times the distance of a coordinate from the limit is not below 0.
wgPolygon Cut(const wgPolygon& polygon, double Point::*coordinate, double limit, double sign) {
    wgPolygon kept;
    for (std::size_t k = 0; k < polygon.size(); ++k) {
        const Point &a = polygon[k], &b = polygon[(k + 1) % polygon.size()];
        const double da = sign * (a.*coordinate - limit), db = sign * (b.*coordinate - limit);
        if (da >= 0) kept.push_back(a);
        if ((da >= 0) == (db >= 0)) continue;
        const double share = da / (da - db);
        kept.emplace_back(std::lerp(a.x, b.x, share), std::lerp(a.y, b.y, share));
    }
    return kept;
}

}  // namespace

std::vector<wgEdge> wgLayerTops(const RWGuide& guide) {
    std::vector<wgEdge> edges;
    double left = 0;
    for (int slice = 1; const RWGuide::Stack& stack : guide.GetStacks()) {
        const double right = left + guide.slices[slice++].width.GetValue();
        for (double y = 0; const RWGuide::StackLayer& layer : stack) {
            y += layer.size;
            edges.push_back({{left, y}, {right, y}});
        }
        left = right;
    }
    return edges;
}

std::vector<wgEdge> wgSliceBoundaries(const RWGuide& guide) {
    const std::vector<RWGuide::Stack> stacks = guide.GetStacks();
    std::vector<wgEdge> edges;
    double x = 0;
    for (int slice = 1; slice < std::ssize(stacks); ++slice) {
        x += guide.slices[slice].width.GetValue();
        AddBoundary(edges, x, stacks[slice - 1], stacks[slice]);
    }
    return edges;
}

wgPolygon wgClipPolygon(wgPolygon polygon, double xmin, double ymin, double xmax, double ymax) {
    const auto isInside = [&](const Point& p) { return p.x >= xmin && p.x <= xmax && p.y >= ymin && p.y <= ymax; };
    if (std::ranges::all_of(polygon, isInside)) return polygon;
    return Cut(Cut(Cut(Cut(polygon, &Point::x, xmin, 1), &Point::x, xmax, -1), &Point::y, ymin, 1), &Point::y, ymax,
               -1);
}
