#include "wx/wglib/slab/slabsolver.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "common/process/ktrun.h"
#include "ktnr/matrices/ktml.h"
#include "wx/wglib/engines/wgsolversettings.h"
#include "wx/wglib/slab/modebuilder.h"
#include "wx/wglib/slab/slabspectrum.h"

namespace {

/// A bit of the solver settings' message level.
constexpr int kTraceSlabSearches = 0x40;
/// Cores with this many decay lengths between them no longer couple over any length of a circuit.
constexpr double kIsolatingBarrier = 10;
/// That coupling moves beta squared by far less than this fraction of the slab's contrast.
constexpr double kCouplingBound = 1e-3;

void ReportMetals() {
    error.set(
        "internal error in 1D real mode finder\npossibly waveguide is too large, or\n"
        "trying to use metals with real solver?\n");
}

bool CheckWalls(const SlabStack& slab) {
    for (const SlabWall& wall : {slab.bottom, slab.top}) {
        if (wall.type == SlabWall::Type::kTransparent) {
            error.set("transparent BCs are not implemented in Effective Index Solver, choose other BCs\n");
            return false;
        }
        if (wall.type == SlabWall::Type::kImpedance && !(std::abs(wall.impedance) <= 1)) {
            error.set("impedance parameter not in range [-1,1]\n");
            return false;
        }
    }
    return true;
}

bool CheckLayers(const SlabStack& slab, SlabPolarisation polarisation) {
    if (!slab.HasValidSizes()) {
        error.set("waveguide has an empty slice or an invalid size\n");
        return false;
    }
    // Beyond this the phase across the slab has no digits left.
    const double largestEps = std::pow(1e9 / (slab.k0 * slab.GetThickness()), 2);
    const auto isSolvable = [&](const SlabLayer& layer) {
        if (layer.thickness == 0) return true;
        const double stretch = layer.Stretch(polarisation);
        return std::abs(stretch * layer.CutOffEps(polarisation)) < largestEps && stretch > 0 &&
               (layer.FluxWeight(polarisation) > 0 || !slab.IsPeriodic());
    };
    if (std::ranges::all_of(slab.layers, isSolvable)) return true;
    ReportMetals();
    return false;
}

/// Layers from 0, both ends included.
struct Region {
    int first;
    int last;
};

/// Splits the slab at the barriers that isolate its cores at this beta squared. Each region reaches that far into them.
std::vector<Region> findSlabRegions(const SlabStack& slab, SlabPolarisation polarisation, double betaSquared) {
    const int count = std::ssize(slab.layers);
    std::vector<Region> regions{{0, count - 1}};
    if (slab.IsPeriodic()) return regions;

    const auto kappaSquared = [&](int i) {
        return slab.layers[i].thickness > 0 ? slab.layers[i].KappaSquared(polarisation, slab.k0, betaSquared) : 0;
    };
    const auto isolatingLayer = [&](int core, int otherCore) -> std::optional<int> {
        const int direction = otherCore > core ? 1 : -1;
        double decay = 0;
        for (int i = core + direction; i != otherCore; i += direction) {
            decay += std::sqrt(-kappaSquared(i)) * slab.layers[i].thickness;
            if (decay >= kIsolatingBarrier) return i;
        }
        return std::nullopt;
    };

    for (int i = 0, coreBelow = -1; i < count; ++i) {
        if (kappaSquared(i) <= 0) continue;
        if (coreBelow >= 0) {
            const std::optional<int> top = isolatingLayer(coreBelow, i), bottom = isolatingLayer(i, coreBelow);
            if (top && bottom) {
                regions.back().last = *top;
                regions.push_back({*bottom, count - 1});
            }
        }
        coreBelow = i;
    }
    return regions;
}

/// The region as a slab of its own, with walls of zero field where it was cut out.
SlabStack CutOut(const SlabStack& slab, SlabPolarisation polarisation, Region region) {
    const SlabWall zeroField{polarisation == SlabPolarisation::kTE ? SlabWall::Type::kMetal
                                                                   : SlabWall::Type::kMagnetic};
    return {{slab.layers.begin() + region.first, slab.layers.begin() + region.last + 1},
            region.first == 0 ? slab.bottom : zeroField,
            region.last + 1 == std::ssize(slab.layers) ? slab.top : zeroField,
            slab.k0};
}

/// Goes down the spectrum in groups of modes that lie so close together that their fields depend on one another. It
/// always starts from the top, so a mode comes out the same to the last bit whichever window is asked for.
class ModeSearch {
public:
    ModeSearch(const SlabStack& slab, SlabPolarisation polarisation)
        : slab_(slab), polarisation_(polarisation), spectrum_(slab, polarisation), last_(spectrum_.GetCeiling()) {}

    const SlabSpectrum& GetSpectrum() const { return spectrum_; }

    /// False when there are no more modes.
    bool NextGroup() {
        group_.clear();
        do {
            const std::optional<double> next = spectrum_.Eigenvalue(found_, last_);
            RunSignal::Spin();  // in a very thick slab, thousands of modes lie close together
            if (!next || error) break;
            ++found_;
            group_.push_back(last_ = *next);
            regions_ = findSlabRegions(slab_, polarisation_, last_);
        } while (spectrum_.CountAbove(last_ - GetGroupGap()) > found_);
        return !group_.empty() && !error;
    }

    /// Whether all modes of the group lie above, or below, a value.
    bool IsAbove(double betaSquared) const { return group_.back() - GetGroupGap() > betaSquared; }
    bool IsBelow(double betaSquared) const { return group_.front() + GetGroupGap() < betaSquared; }

    /// A failure is in `error`.
    std::vector<wgEvswg> BuildGroup() const {
        if (regions_.size() > 1) {
            std::vector<wgEvswg> modes = ModesOfRegions();
            // The counts differ only for a wave on a metal or a wall, which belongs to no core.
            if (modes.size() == group_.size()) return modes;
        }
        return BuildModes(slab_, group_);
    }

private:
    double GetGroupGap() const {
        const double degenerate = SlabModeBuilder::kDegenerate * std::max(std::abs(last_), slab_.k0 * slab_.k0);
        return regions_.size() > 1 ? std::max(degenerate, kCouplingBound * spectrum_.GetContrast()) : degenerate;
    }

    std::vector<wgEvswg> BuildModes(const SlabStack& slab, const std::vector<double>& eigenvalues) const {
        if (!ktml_hasWorkspace()) return {};
        SlabModeBuilder builder(slab, polarisation_);
        std::vector<wgEvswg> modes;
        for (const double betaSquared : eigenvalues) {
            RunSignal::Spin();
            std::optional<wgEvswg> mode = error ? std::nullopt : builder.Build(betaSquared);
            if (!mode) {
                if (!error) ReportMetals();
                break;
            }
            modes.push_back(std::move(*mode));
        }
        return modes;
    }

    std::vector<double> EigenvaluesNearGroup(const SlabStack& part) const {
        const SlabSpectrum spectrum(part, polarisation_);
        double above = std::min(group_.front() + GetGroupGap() / 2, spectrum.GetCeiling());
        const double end = spectrum.CountAbove(group_.back() - GetGroupGap() / 2);

        std::vector<double> eigenvalues;
        for (int index = static_cast<int>(spectrum.CountAbove(above)); index < end; ++index) {
            const std::optional<double> next = spectrum.Eigenvalue(index, above);
            if (!next) break;
            eigenvalues.push_back(above = *next);
        }
        return eigenvalues;
    }

    std::vector<wgEvswg> ModesOfRegions() const {
        std::vector<wgEvswg> modes;
        for (const Region region : regions_) {
            const SlabStack part = CutOut(slab_, polarisation_, region);
            for (wgEvswg& mode : BuildModes(part, EigenvaluesNearGroup(part))) {
                mode.firstLayer = region.first + 1;
                mode.lastLayer = region.last + 1;
                mode.nodalValues.insert(mode.nodalValues.begin(), region.first, 0.0);
                mode.nodalValues.resize(slab_.layers.size() + 1);
                modes.push_back(std::move(mode));
            }
        }
        std::ranges::stable_sort(modes, std::greater(), [](const wgEvswg& mode) { return mode.betaSquared.real(); });
        return modes;
    }

    const SlabStack& slab_;
    SlabPolarisation polarisation_;
    SlabSpectrum spectrum_;
    int found_ = 0;
    double last_;
    std::vector<double> group_;
    std::vector<Region> regions_;  // at the lowest mode of the group, where the barriers are weakest
};

}  // namespace

void calcRealSWGModes(const SlabStack& slab, std::vector<wgEvswg>& modes, SlabPolarisation polarisation, int nModes,
                      double bsqMax, double bsqMin) {
    modes.clear();
    if (error) return;
    if (!((nModes > 0 || bsqMin > -kNoSlabLimit) && bsqMin < bsqMax))
        return error.set("silly range in 1d mode finder!\n");
    if (!(slab.k0 > 0)) return error.set("wavelength was <=0");
    if (!CheckWalls(slab) || !CheckLayers(slab, polarisation)) return;

    ModeSearch search(slab, polarisation);
    const SlabSpectrum& spectrum = search.GetSpectrum();
    const double inWindow = spectrum.CountAbove(bsqMin);
    if ((nModes > 0 ? std::min(spectrum.CountAbove(bsqMax) + nModes, inWindow) : inWindow) > kMostSlabModes)
        return error.set("silly range in 1d mode finder!\n");

    const auto wantsMore = [&] { return nModes < 1 || std::ssize(modes) < nModes; };
    while (!error && wantsMore() && search.NextGroup() && !search.IsBelow(bsqMin)) {
        RunSignal::Spin();
        if (search.IsAbove(bsqMax)) continue;
        for (wgEvswg& mode : search.BuildGroup()) {
            const double betaSquared = mode.betaSquared.real();
            if (wantsMore() && betaSquared <= bsqMax && betaSquared >= bsqMin) modes.push_back(std::move(mode));
        }
    }
    if (!error && wantsMore() && bsqMin <= -kNoSlabLimit && bsqMax >= kNoSlabLimit)
        error.set("could only find %d 1D modes!!\n", static_cast<int>(modes.size()));
    if (!error && (WgSolverSettings.messageLevel & kTraceSlabSearches))
        lprintf("%d %s 1D modes found\n", static_cast<int>(modes.size()),
                polarisation == SlabPolarisation::kTE ? "TE" : "TM");
}
