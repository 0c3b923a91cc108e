#include "wx/tdtw/models/taperdivision.h"

#include <algorithm>
#include <cmath>

#include "common/numbers/constants.h"
#include "ktnr/functions/ktspline.h"

namespace {

/// The group index is smooth, so that this many steps integrate it to about 1e-8.
constexpr int kIntegrationSteps = 2000;
constexpr double kMaxTimeSteps = 1e9;

/// The integral of the group index from the left end (x) against the position reached (y1), both in um.
std::vector<CSplineData> IntegrateGroupLength(std::span<const double> groupIndices, double length) {
    std::vector<CSplineData> samples;
    for (std::size_t u = 0; u < groupIndices.size(); ++u)
        samples.push_back({static_cast<double>(u) / (groupIndices.size() - 1), groupIndices[u]});
    const CSpline groupIndex(samples.data(), static_cast<int>(samples.size()), "ng vs weight", false);

    const double dz = length / kIntegrationSteps;
    std::vector<CSplineData> table(1);
    for (int s = 1; s <= kIntegrationSteps; ++s)
        table.push_back({table.back().x + groupIndex.CalcY1((s - 0.5) / kIntegrationSteps) * dz, s * dz});
    return table;
}

}  // namespace

std::vector<TaperPiece> DivideTaper(std::span<const double> groupIndices, double length, int wanted, double dt,
                                    double tolerance) {
    const std::vector<CSplineData> table = IntegrateGroupLength(groupIndices, length);
    const double groupLength = table.back().x;
    const double exactSteps = groupLength / (physics::kLightSpeedUmPerNs * dt);
    if (!(exactSteps > 0 && exactSteps < kMaxTimeSteps)) return {};
    const int totalSteps = std::max(1, static_cast<int>(exactSteps + 0.5));
    if (std::abs(exactSteps / totalSteps - 1) > tolerance) return {};

    const CSpline position(table.data(), static_cast<int>(table.size()), "z vs groupLen", false);
    const int count = std::min(totalSteps, wanted);
    std::vector<TaperPiece> pieces;
    int stepsSoFar = 0;
    double start = 0;
    for (int i = 0; i < count; ++i) {
        const int steps = totalSteps / count + (i < totalSteps % count ? 1 : 0);
        stepsSoFar += steps;
        const double end = i + 1 < count ? position.CalcY1(groupLength * stepsSoFar / totalSteps) : length;
        pieces.push_back({steps, end - start, (start + end) / (2 * length)});
        start = end;
    }
    return pieces;
}
