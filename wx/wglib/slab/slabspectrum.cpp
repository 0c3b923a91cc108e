#include "wx/wglib/slab/slabspectrum.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/numbers/constants.h"
#include "wx/wglib/roots/zbrent.h"

namespace {

using physics::kPi;

/// Turns field and flux at one side of a layer into those at the other, times `scale`.
class Transfer {
public:
    Transfer(const SlabSpectrum::Layer& layer, double betaSquared, double thickness) : backwards(layer.fluxWeight < 0) {
        const double kappaSquared = layer.KappaSquared(betaSquared), kappa = std::sqrt(std::abs(kappaSquared));
        const double phase = kappa * thickness;
        double odd = thickness;
        if (kappaSquared > 0) {
            // Whole half waves only turn the sign: they are counted, not applied.
            const double rest = phase < kPi ? phase : std::fmod(phase, kPi);
            halfWaves = std::round((phase - rest) / kPi);
            diagonal_ = std::cos(rest);
            odd = std::sin(rest) / kappa;
        } else if (phase > 1) {
            isBarrier_ = true;
            scale = 2 * std::exp(-phase);
            fluxToField_ = layer.fluxWeight / kappa;
            return;
        } else if (phase > 0) {
            const double sine = std::sinh(phase);
            diagonal_ = std::sqrt(1 + sine * sine);
            odd = sine / kappa;
        }
        fluxToField_ = odd * layer.fluxWeight;
        fieldToFlux_ = -kappaSquared * odd / layer.fluxWeight;
    }

    FieldAndFlux operator()(FieldAndFlux in) const {
        if (!isBarrier_)
            return {diagonal_ * in.field + fluxToField_ * in.flux, diagonal_ * in.flux + fieldToFlux_ * in.field};

        // Near a mode the growing wave almost cancels. Formed once, its rounding does not leak into the decaying one,
        // which would cost half the digits of the modes of two equal cores.
        const double growing = in.field + fluxToField_ * in.flux;
        const double decaying = (in.field - fluxToField_ * in.flux) * scale * scale / 4;
        return {growing + decaying, (growing - decaying) / fluxToField_};
    }

    bool backwards;  ///< in a metal the phase of a TM field falls
    double halfWaves = 0;
    double scale = 1;  ///< keeps a barrier from overflowing

private:
    bool isBarrier_ = false;
    double diagonal_ = 1;
    double fluxToField_ = 0;
    double fieldToFlux_ = 0;
};

/// A field on its way through the layers. Only its zeros and the ratio of field to flux are kept.
class Shot {
public:
    explicit Shot(FieldAndFlux start) { Take(start); }

    void Cross(const Transfer& layer) {
        zeros_ += layer.halfWaves;
        const FieldAndFlux next = layer(now_);
        if (next.field == 0 && next.flux == 0) return;  // a purely decaying field keeps its ratio
        if (Take(next)) zeros_ += layer.backwards ? -1 : 1;
    }

    /// In half waves. Any positive scale gives the same modes; kappa/p of the last layer gives the smoothest phase.
    double Phase(double scale) const { return zeros_ + std::atan2(scale * now_.field, now_.flux) / kPi; }

private:
    /// Keeps the phase within 0 to pi. True when that took a change of sign.
    bool Take(FieldAndFlux state) {
        const bool turns = state.field < 0 || (state.field == 0 && state.flux < 0);
        const double size = std::abs(state.field) + std::abs(state.flux);
        now_ = {std::abs(state.field) / size, (turns ? -state.flux : state.flux) / size};
        return turns;
    }

    FieldAndFlux now_;
    double zeros_ = 0;
};

/// The transfer matrix T of a whole period, kept from overflowing by a common factor.
class PeriodMatrix {
public:
    void Cross(const Transfer& layer) {
        first_ = layer(first_);
        second_ = layer(second_);
        const double size =
            std::max({std::abs(first_.field), std::abs(first_.flux), std::abs(second_.field), std::abs(second_.flux)});
        if (size == 0) return;
        const double factor = (std::fmod(layer.halfWaves, 2) == 0 ? 1 : -1) / size;
        first_ = {first_.field * factor, first_.flux * factor};
        second_ = {second_.field * factor, second_.flux * factor};
        one_ *= layer.scale / size;
    }

    /// Has the sign of trace T - 2, which vanishes where a field repeats after one period.
    double Discriminant() const {
        const double a = first_.field - one_, d = second_.flux - one_;
        // Where two modes coincide the trace only touches 2. There -det(T - 1), which is the same, keeps its digits.
        return std::abs(a) < one_ && std::abs(d) < one_ ? second_.field * first_.flux - a * d : a + d;
    }

private:
    FieldAndFlux first_{1, 0};  // the columns
    FieldAndFlux second_{0, 1};
    double one_ = 1;  // at their scale
};

}  // namespace

SlabSpectrum::SlabSpectrum(const SlabStack& slab, SlabPolarisation polarisation)
    : periodic_(slab.IsPeriodic()), k0_(slab.k0), thickness_(slab.GetThickness()) {
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    double highest = -kInfinity, lowest = kInfinity;
    floor_ = -kInfinity;

    layers_.reserve(slab.layers.size());
    for (const SlabLayer& source : slab.layers) {
        if (source.thickness == 0) continue;
        const Layer layer{source.thickness, source.KappaSquared(polarisation, k0_, 0),
                          -source.KappaSquared(polarisation, 0, 1), source.FluxWeight(polarisation)};
        const double cutOff = layer.atZero / layer.stretch;
        if (cutOff > highest) {
            highest = cutOff;
            match_ = layers_.size();
        }
        lowest = std::min(lowest, cutOff);
        if (layer.fluxWeight < 0) floor_ = std::max(floor_, cutOff);
        layers_.push_back(layer);
    }
    // A uniform field lies exactly at the highest cut-off.
    ceiling_ = highest + 1e-10 * std::max(std::abs(highest), k0_ * k0_);
    contrast_ = highest - lowest;

    if (periodic_) return;
    bottomStart_ = slab.bottom.GetStart(polarisation, k0_);
    topStart_ = slab.top.GetStart(polarisation, k0_);
    firstOrder_ = std::ceil(Order(ceiling_));
}

double SlabSpectrum::Order(double betaSquared) const {
    return periodic_ ? CountPeriodicModes(betaSquared) - 0.5 : OrderBetweenWalls(betaSquared);
}

double SlabSpectrum::OrderBetweenWalls(double betaSquared) const {
    Shot up(bottomStart_), down(topStart_);
    for (std::size_t i = 0; i <= match_; ++i) up.Cross({layers_[i], betaSquared, layers_[i].thickness});
    for (std::size_t i = layers_.size() - 1; i > match_; --i)
        down.Cross({layers_[i], betaSquared, layers_[i].thickness});

    const Layer& match = layers_[match_];
    const double kappa = std::max(std::sqrt(std::abs(match.KappaSquared(betaSquared))), 1 / thickness_);
    const double scale = kappa / std::abs(match.fluxWeight);
    return up.Phase(scale) + down.Phase(scale) - 1;
}

// Periodic modes lie at the edges of the band gaps in which a field gathers a whole number of waves in one period: the
// first at the end of gap 0, two at each further gap.
double SlabSpectrum::CountPeriodicModes(double betaSquared) const {
    // Cut in the middle of the strongest barrier, the period's large terms do not cancel.
    const auto phaseSquared = [&](const Layer& layer) {
        return layer.KappaSquared(betaSquared) * layer.thickness * layer.thickness;
    };
    const std::size_t cut = std::ranges::min_element(layers_, {}, phaseSquared) - layers_.begin();

    Shot sine({0, 1}), cosine({1, 0});
    PeriodMatrix period;
    for (std::size_t step = 0; step <= layers_.size(); ++step) {
        const Layer& layer = layers_[(cut + step) % layers_.size()];
        const Transfer transfer(layer, betaSquared, layer.thickness / (step % layers_.size() == 0 ? 2 : 1));
        sine.Cross(transfer);
        cosine.Cross(transfer);
        period.Cross(transfer);
    }

    // At a band edge one of the two fields may be the mode itself; the other still tells which edge it is.
    const double scale = k0_ / layers_[cut].fluxWeight;
    const auto [nearer, further] =
        std::ranges::minmax({sine.Phase(scale) / 2, (cosine.Phase(scale) - 0.5) / 2}, {},
                            [](double waves) { return std::abs(waves - std::round(waves)); });
    return period.Discriminant() >= 0 ? 2 * std::round(nearer) : 2 * std::floor(further) + 1;
}

double SlabSpectrum::CountAbove(double betaSquared) const {
    if (betaSquared >= ceiling_) return 0;
    return std::max(0.0, std::ceil(Order(std::max(betaSquared, floor_))) - firstOrder_);
}

std::optional<double> SlabSpectrum::Eigenvalue(int index, double above) const {
    // The order is nearly a straight line in the wavenumber u of the layer of the highest index.
    const auto excess = [&](double u) {
        const double difference = Order(ceiling_ - u * u) - (firstOrder_ + index);
        return periodic_ ? std::copysign(0.5, difference) : difference;
    };
    const auto sample = [&](double u) { return FunctionSample{u, excess(u)}; };
    if (floor_ >= ceiling_) return std::nullopt;
    const double largest = std::sqrt(ceiling_ - floor_) * (1 - 1e-9);

    FunctionSample before = sample(std::sqrt(std::max(0.0, ceiling_ - above)));
    if (before.f >= 0) return above;
    FunctionSample behind = before;
    for (double step = kPi / thickness_; behind.f < 0; step *= 2) {
        if (behind.x >= largest) return std::nullopt;
        before = behind;
        behind = sample(std::min(before.x + step, largest));
    }

    const double rounding = std::numeric_limits<double>::epsilon() * std::abs(ceiling_);
    const std::optional<double> u = zbrent(excess, before, behind, rounding / (2 * behind.x));
    return u ? std::optional(std::min(above, ceiling_ - *u * *u)) : std::nullopt;
}
