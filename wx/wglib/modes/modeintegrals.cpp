#include "wx/wglib/modes/modeintegrals.h"

#include <algorithm>

#include "common/errors/kterror.h"
#include "common/numbers/constants.h"
#include "wx/wglib/guides/fwguide.h"
#include "wx/wglib/guides/rwguide.h"
#include "wx/wglib/modes/wgmodedata.h"
#include "wx/wglib/profiles/wgvmprofile.h"

namespace {

double Quotient(double numerator, double denominator) {
    return denominator == 0 ? 0 : numerator / denominator;
}

void Add(wgLayerSums& sums, const wgLayerSums& values, double weight) {
    sums.ex2 += weight * values.ex2;
    sums.ey2 += weight * values.ey2;
    sums.ez2 += weight * values.ez2;
    sums.power += weight * values.power;
}

wgLayerSums DensitiesAt(const wgVMPRowBuffer& column, int j) {
    return {std::norm(column.At(kEx, j)), std::norm(column.At(kEy, j)), std::norm(column.At(kEz, j)),
            column.PowerDensity(j)};
}

/// Integrates the densities of one grid column, taken as straight lines between its nodes.
class ColumnIntegral {
public:
    ColumnIntegral(const wgVMPRowBuffer& column, const wgGrid& grid) : grid_(grid) {
        for (int j = 0; j <= grid.ny; ++j) densities_.push_back(DensitiesAt(column, j));
    }

    void AddTo(wgLayerSums& sums, double bottom, double top, double weight) const {
        // In steps from the lowest node.
        const double from = std::max((bottom - grid_.ymin) / grid_.dy(), 0.0);
        const double to = std::min((top - grid_.ymin) / grid_.dy(), static_cast<double>(grid_.ny));
        if (!(from < to)) return;
        for (int j = static_cast<int>(from); j < to; ++j) {
            const double a = std::max(from - j, 0.0);
            const double b = std::min(to - j, 1.0);
            const double area = (b - a) * grid_.dy() * weight;
            Add(sums, densities_[j], area * (1 - (a + b) / 2));
            Add(sums, densities_[j + 1], area * (a + b) / 2);
        }
    }

private:
    wgGrid grid_;
    std::vector<wgLayerSums> densities_;
};

/// Collects the layers' sums and turns them into confinement and attenuation.
class LayerTotals {
public:
    void Add(const wgLayerSums& sums, const CStensor& eps, bool isActive) {
        ::Add(all_, sums, 1);
        if (isActive) ::Add(active_, sums, 1);
        absorption_ += eps.xx.imag() * sums.ex2 + eps.yy.imag() * sums.ey2 + eps.zz.imag() * sums.ez2;
    }

    double Power() const { return all_.power; }

    void Fill(wgModeData& data, double lambda) const {
        data.gammaE = Quotient(active_.Intensity(), all_.Intensity());
        data.gammaEy = Quotient(active_.ey2, all_.ey2);
        data.fillFac = Quotient(active_.power, all_.power);
        data.alpha = physics::kTwoPi / lambda / physics::kVacuumImpedance * Quotient(absorption_, all_.power);
    }

private:
    wgLayerSums all_;
    wgLayerSums active_;
    double absorption_ = 0;
};

/// The power that flows along +x through a grid column, per um of the guide's length.
double SidewaysFlux(const wgVMProfile& profile, int i) {
    const wgGrid& grid = profile.GetGrid();
    wgVMPRowBuffer column;
    if (!profile.GetRow(column, i)) return 0;
    double flux = 0;
    for (int j = 0; j <= grid.ny; ++j) {
        const std::complex<double> density =
            column.At(kEy, j) * std::conj(column.At(kHz, j)) - column.At(kEz, j) * std::conj(column.At(kHy, j));
        flux += (j == 0 || j == grid.ny ? 0.5 : 1) * density.real();
    }
    return flux * grid.dy();
}

/// TE fraction and effective area, which need no layers.
void FillFromNodes(wgModeData& data, const wgVMProfile& profile) {
    const wgGrid& grid = profile.GetGrid();
    double te = 0, tm = 0, intensity = 0, squaredIntensity = 0;
    wgVMPRowBuffer column;
    for (int i = 0; i <= grid.nx && profile.GetRow(column, i); ++i) {
        for (int j = 0; j <= grid.ny; ++j) {
            te += std::sqrt(std::norm(column.At(kEx, j) * column.At(kHy, j)));
            tm += std::sqrt(std::norm(column.At(kEy, j) * column.At(kHx, j)));
            const double share = (i == 0 || i == grid.nx ? 0.5 : 1) * (j == 0 || j == grid.ny ? 0.5 : 1);
            const double here = DensitiesAt(column, j).Intensity();
            intensity += share * here;
            squaredIntensity += share * here * here;
        }
    }
    data.tefrac = static_cast<int>(100 * Quotient(te, te + tm) + 0.499);
    data.a_eff = Quotient(intensity * intensity, squaredIntensity) * grid.dx() * grid.dy();
}

void Finish(wgModeData& data, int& flags, const LayerTotals& totals, const wgVMProfile& profile) {
    if (error) return;
    totals.Fill(data, profile.GetLambda());
    FillFromNodes(data, profile);
    const int last = profile.GetGrid().nx;
    data.sideploss =
        profile.IsComplex() ? Quotient(SidewaysFlux(profile, last) - SidewaysFlux(profile, 0), totals.Power()) : 0;
    if (!error) flags |= wgModeData::kIntegrals;
}

}  // namespace

std::vector<std::vector<wgLayerSums>> wgIntegrateOverLayers(const RWGuide& guide, wgVMProfile& profile) {
    const std::vector<RWGuide::Stack> stacks = guide.GetStacks();
    std::vector<std::vector<wgLayerSums>> sums;
    std::vector<double> edges{0};
    for (const RWGsliceData& slice : guide.slices) edges.push_back(edges.back() + slice.width.GetValue());
    for (const RWGuide::Stack& stack : stacks) sums.emplace_back(stack.size());

    // A column stands for the strip of one grid step around it.
    const wgGrid& grid = profile.GetGrid();
    wgVMPRowBuffer column;
    for (int i = 0; i <= grid.nx && profile.GetRow(column, i); ++i) {
        const ColumnIntegral integral(column, grid);
        for (std::size_t slice = 0; slice < stacks.size(); ++slice) {
            const double overlap = std::min(edges[slice + 1], grid.X(i) + grid.dx() / 2) -
                                   std::max(edges[slice], grid.X(i) - grid.dx() / 2);
            double bottom = 0;
            for (std::size_t layer = 0; overlap > 0 && layer < stacks[slice].size(); ++layer) {
                const double top = bottom + stacks[slice][layer].size;
                integral.AddTo(sums[slice][layer], bottom, top, overlap);
                bottom = top;
            }
        }
    }
    return sums;
}

std::vector<wgLayerSums> wgIntegrateOverLayers(const FWGuide& guide, wgVMProfile& profile) {
    std::vector<wgLayerSums> sums(guide.nprof);
    const wgGrid& grid = profile.GetGrid();
    wgVMPRowBuffer column;
    for (int i = 0; i <= grid.nx && !sums.empty() && profile.GetRow(column, i); ++i)
        for (int j = 0; j <= grid.ny; ++j)
            Add(sums[guide.FindRing(grid.X(i), grid.Y(j)) - 1], DensitiesAt(column, j), grid.dx() * grid.dy());
    return sums;
}

void wgCalcRWGModeData(RWGuide& guide, wgVMProfile& profile, wgModeData& data, int& flags) {
    guide.SetWavelength(profile.GetLambda(), guide.materbase);
    if (error) return;
    const std::vector<RWGuide::Stack> stacks = guide.GetStacks();
    const auto sums = wgIntegrateOverLayers(guide, profile);

    LayerTotals totals;
    for (std::size_t slice = 0; slice < stacks.size(); ++slice)
        for (std::size_t k = 0; const auto& [layer, size] : stacks[slice])
            totals.Add(sums[slice][k++], layer->eps, layer->cfseg != 0);
    Finish(data, flags, totals, profile);
}

void wgCalcFWGModeData(FWGuide& guide, wgVMProfile& profile, wgModeData& data, int& flags) {
    guide.SetWavelength(profile.GetLambda(), guide.materbase);
    if (error) return;
    const std::vector<wgLayerSums> sums = wgIntegrateOverLayers(guide, profile);

    LayerTotals totals;
    for (int ring = 1; ring <= guide.nprof; ++ring)
        totals.Add(sums[ring - 1], guide.profEps[ring], guide.GetRingLayer(ring).cfseg != 0);
    Finish(data, flags, totals, profile);
}
