#include "wx/wglib/effidx/effidxfield.h"

#include <cmath>

#include "common/numbers/constants.h"

namespace {

constexpr double kZ0 = physics::kVacuumImpedance;
/// Of the guide's size: what rounding may put a point on its border outside it.
constexpr double kBorder = 1e-10;

}  // namespace

struct EffIdxField::Factors {
    double ex = 0, ey = 0, ez = 0, hx = 0, hy = 0, hz = 0;
};

EffIdxField::EffIdxField(const SliceModes& slices, const EffIdxSolution& solution)
    : slices_(slices),
      family_(solution.family),
      order_(solution.verticalOrder),
      lateralPlaneWave_(solution.dimension == kEffIdx2DYZ),
      leftMargin_(solution.walls.left.pml),
      rightMargin_(solution.walls.right.pml) {
    const SlabStack slab = slices.BuildLateralSlab(family_, order_, solution.walls);
    k0_ = slab.k0;
    makeSWGModeRecord(lateral_, LateralPolarisation(family_), slab, solution.lateral, lateralPlaneWave_);
}

double EffIdxField::MainWavenumberSquared(int slice) const {
    return lateral_.layers[slice].eps1 * k0_ * k0_ + lateral_.betaSquared - slices_.BetaSquared(slice, family_, order_);
}

std::optional<double> EffIdxField::GetPower() const {
    if (lateralPlaneWave_ || lateral_.betaSquared <= 0) return std::nullopt;
    double sum = 0;
    for (int slice = 0; const wgSwgModeR::Layer& layer : lateral_.layers)
        sum += MainWavenumberSquared(slice++) * lateral_.PowerIn(layer);
    return sum * std::sqrt(lateral_.betaSquared) / (kZ0 * k0_ * k0_ * k0_);
}

EffIdxField::Factors EffIdxField::GetFactors(int slice, double x) const {
    const double b2 = lateral_.betaSquared, beta = std::sqrt(std::abs(b2)), kk = k0_ * k0_;
    const double signedBeta = b2 > 0 ? beta : -beta;  // below cut-off a factor i has gone into the phase flags
    const bool quasiTE = family_ == EffIdxFamily::kQuasiTE;

    if (lateralPlaneWave_) {
        if (quasiTE) return {.ex = beta / k0_, .hy = b2 / (kk * kZ0), .hz = -signedBeta / (kk * kZ0)};
        return {.ey = -b2 * beta / kk, .ez = b2 / kk, .hx = b2 / (k0_ * kZ0)};
    }

    double f, slope;
    lateral_.evalSWGField(x, f, slope);
    const double eps = lateral_.layers[slice].eps1, main = MainWavenumberSquared(slice);
    if (quasiTE) {
        return {.ex = f * main / (kk * eps),
                .ey = slope / (kk * eps),
                .ez = -signedBeta * slope / (kk * eps),
                .hy = beta * f / (k0_ * kZ0),
                .hz = -f / (k0_ * kZ0)};
    }
    const double index = std::sqrt(eps), magnetic = 1 / (kk * kZ0 * index);
    return {.ey = beta * f * index / k0_,
            .ez = -f * index / k0_,
            .hx = -f * main * magnetic,
            .hy = -slope * magnetic,
            .hz = signedBeta * slope * magnetic};
}

void EffIdxField::PrepareColumn(const Column& column) {
    if (column == column_) return;
    if (column.slice != column_.slice) vertical_ = slices_.VerticalField(column.slice, family_, order_);
    column_ = column;

    const double height = vertical_.GetThickness();
    points_.resize(column.n + 1);
    for (int k = 0; k <= column.n; ++k) {
        const double y = column.y0 + k * (column.y1 - column.y0) / column.n;
        const wgSwgModeR::Layer& layer = vertical_.LayerAt(y);
        VerticalPoint& point = points_[k] = {0, 0, layer.eps1, layer.eps2};
        if (y >= -kBorder * height && y <= (1 + kBorder) * height) vertical_.evalSWGField(y, point.g, point.slope);
    }
}

void EffIdxField::Sample(double x, double y0, double y1, int n, wgFieldLine& line) {
    const bool quasiTE = family_ == EffIdxFamily::kQuasiTE;
    line.Clear(n);
    if (lateral_.betaSquared >= 0)
        line.imaginary = {false, false, true, false, false, true};
    else if (quasiTE && !lateralPlaneWave_)
        line.imaginary = {false, false, false, true, true, true};
    else
        line.imaginary = {true, true, true, false, false, false};

    const double width = lateral_.GetThickness();
    if (!(x >= -leftMargin_ - kBorder * width && x <= (1 + kBorder) * width + rightMargin_)) return;

    const int slice = static_cast<int>(&lateral_.LayerAt(x) - lateral_.layers.data());
    PrepareColumn({slice, y0, y1, n});
    const Factors factors = GetFactors(slice, x);
    auto& [ex, ey, ez, hx, hy, hz] = line.values;
    for (int k = 0; k <= n; ++k) {
        const auto& [g, slope, eps1, eps2] = points_[k];
        ex[k] = factors.ex * g;
        ey[k] = factors.ey * (quasiTE ? slope : g / eps2);
        ez[k] = factors.ez * (quasiTE ? g : slope / eps1);
        hx[k] = factors.hx * g;
        hy[k] = factors.hy * (quasiTE ? g : slope);
        hz[k] = factors.hz * (quasiTE ? slope : g);
    }
}
