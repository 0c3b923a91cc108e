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

EffIdxField::Factors EffIdxField::GetFactors(int slice, double f, double slope) const {
    const double b2 = lateral_.betaSquared, beta = std::sqrt(std::abs(b2)), kk = k0_ * k0_;
    const double signedBeta = b2 > 0 ? beta : -beta;  // below cut-off a factor i has gone into the phase flags
    const bool quasiTE = family_ == EffIdxFamily::kQuasiTE;

    if (lateralPlaneWave_) {
        if (quasiTE) return {.ex = beta / k0_, .hy = b2 / (kk * kZ0), .hz = -signedBeta / (kk * kZ0)};
        return {.ey = -b2 * beta / kk, .ez = b2 / kk, .hx = b2 / (k0_ * kZ0)};
    }

    const wgSwgModeR::Layer& layer = lateral_.layers[slice];
    const double eps = layer.eps1, main = MainWavenumberSquared(slice);
    if (quasiTE) {
        return {.ex = f * main / (kk * eps),
                .ey = slope / (kk * eps),
                .ez = -signedBeta * slope / (kk * layer.eps3),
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
        VerticalPoint& point = points_[k] = {0, 0, layer.eps2, layer.eps3};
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
    double f, lateralSlope;
    lateral_.evalSWGField(x, f, lateralSlope);
    const Factors factors = GetFactors(slice, f, lateralSlope);
    auto& [ex, ey, ez, hx, hy, hz] = line.values;
    for (int k = 0; k <= n; ++k) {
        const auto& [g, slope, eps2, eps3] = points_[k];
        ex[k] = factors.ex * g;
        ey[k] = factors.ey * (quasiTE ? slope : g / eps2);
        ez[k] = factors.ez * (quasiTE ? g : slope / eps3);
        hx[k] = factors.hx * g;
        hy[k] = factors.hy * (quasiTE ? g : slope);
        hz[k] = factors.hz * (quasiTE ? slope : g);
    }
}

wgLayerTable EffIdxField::Integrate(const std::vector<wgStrip>& strips) const {
    const auto squared = [](const LayerField& field) { return field.thickness > 0 ? layerOverlap(field, field) : 0; };
    const bool quasiTE = family_ == EffIdxFamily::kQuasiTE;

    wgLayerTable table;
    for (const wgStrip& strip : strips) {
        const wgSwgModeR::Layer& slice = lateral_.layers[strip.slice];
        const LayerField across = slice.field.Between(strip.left - slice.start, strip.right - slice.start);
        const double f2 = lateralPlaneWave_ ? strip.Width() : squared(across);
        const double slope2 = lateralPlaneWave_ ? 0 : squared(across.Derivative());
        const Factors ofF = GetFactors(strip.slice, 1, 0), ofSlope = GetFactors(strip.slice, 0, 1);
        const auto acrossStrip = [&](double Factors::*a, double Factors::*b) {
            return ofF.*a * ofF.*b * f2 + ofSlope.*a * ofSlope.*b * slope2;
        };
        const double ex2 = acrossStrip(&Factors::ex, &Factors::ex), ey2 = acrossStrip(&Factors::ey, &Factors::ey);
        const double ez2 = acrossStrip(&Factors::ez, &Factors::ez);
        const double power =
            quasiTE ? acrossStrip(&Factors::ex, &Factors::hy) : -acrossStrip(&Factors::ey, &Factors::hx);

        std::vector<wgLayerSums>& sums = table.emplace_back();
        for (const wgSwgModeR::Layer& layer : slices_.VerticalField(strip.slice, family_, order_).layers) {
            const double g2 = squared(layer.field), slopeOfG2 = squared(layer.field.Derivative());
            if (quasiTE)
                sums.push_back({ex2 * g2, ey2 * slopeOfG2, ez2 * g2, power * g2});
            else
                sums.push_back({0, ey2 * g2 / (layer.eps2 * layer.eps2), ez2 * slopeOfG2 / (layer.eps3 * layer.eps3),
                                power * g2 / layer.eps2});
        }
    }
    return table;
}
