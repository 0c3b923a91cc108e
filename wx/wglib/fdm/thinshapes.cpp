#include "wx/wglib/fdm/thinshapes.h"

#include <cmath>

namespace {

/// The part of an outline where `depth`, a linear function of the point, is not negative.
fdmOutline Cut(const fdmOutline& outline, const auto& depth) {
    fdmOutline kept;
    for (std::size_t k = 0; k < outline.size(); ++k) {
        const fdmPoint &a = outline[k], &b = outline[(k + 1) % outline.size()];
        const double depthA = depth(a), depthB = depth(b);
        if (depthA >= 0) kept.push_back(a);
        if (depthA * depthB < 0) {
            const double t = depthA / (depthA - depthB);
            kept.emplace_back(std::lerp(a.x, b.x, t), std::lerp(a.y, b.y, t));
        }
    }
    return kept;
}

fdmPoint MeanOf(const fdmOutline& outline) {
    fdmPoint sum;
    for (const fdmPoint& point : outline) sum = {sum.x + point.x, sum.y + point.y};
    return {sum.x / outline.size(), sum.y / outline.size()};
}

}  // namespace

double fdmAreaOf(const fdmOutline& outline) {
    double twice = 0;
    for (std::size_t k = 1; k + 1 < outline.size(); ++k) {
        const fdmPoint &origin = outline[0], &a = outline[k], &b = outline[k + 1];
        twice += (a.x - origin.x) * (b.y - origin.y) - (b.x - origin.x) * (a.y - origin.y);
    }
    return std::abs(twice) / 2;
}

std::vector<ThinShape> ClipOutlinesToCell(const std::vector<const fdmFeature*>& features, const fdmPoint& low,
                                          const fdmPoint& high) {
    std::vector<ThinShape> pieces;
    for (const fdmFeature* feature : features) {
        for (fdmOutline piece : feature->outlines) {
            piece = Cut(piece, [&](const fdmPoint& p) { return p.x - low.x; });
            piece = Cut(piece, [&](const fdmPoint& p) { return high.x - p.x; });
            piece = Cut(piece, [&](const fdmPoint& p) { return p.y - low.y; });
            piece = Cut(piece, [&](const fdmPoint& p) { return high.y - p.y; });
            if (const double area = fdmAreaOf(piece); area > 0) pieces.push_back({MeanOf(piece), area});
        }
    }
    return pieces;
}
