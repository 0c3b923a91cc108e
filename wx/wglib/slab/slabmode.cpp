/*
 * Rebuilds a slab mode as a continuous field from its values at the interfaces, then evaluates it,
 * scales it and overlaps it with others. makeSWGModeRecord lays out the layers, has BuildAA fill
 * in values and slopes, and ends with Normalise; LayerAt and evalSWGField read the result. Both
 * integrals go through layerOverlap: GetPower takes a field with itself, SlabModeOverlap a pair
 * whose slabs may differ.
 */
#include "wx/wglib/slab/slabmode.h"

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"

namespace {

/// Sets the slopes at both ends from the values there. False for a layer that is so thin, or so near to a whole number
/// of half waves, that they would lose more than three digits.
bool DeriveSlopes(LayerField& field, double k0) {
    constexpr double kLeastLever = 1e-3;
    const double kappa = std::sqrt(std::abs(field.kappaSquared)), x = kappa * field.thickness;

    // A slope is a difference of the two values, with the weights kappa cot(x) and kappa/sin(x).
    double own, other;
    // Written in exp(-x), coth(x) and 1/sinh(x) cannot overflow: a very thick layer gives own =
    // kappa and other = 0, so its ends no longer feel each other.
    if (field.kappaSquared < 0 && x > 1) {
        const double decay = std::exp(-x);
        own = kappa * (1 + decay * decay) / (1 - decay * decay);
        other = kappa * 2 * decay / (1 - decay * decay);
    } else {
        const auto [sine, cosine] = CarryField({0, 1}, field.kappaSquared, field.thickness);
        // Dividing by a small sine would magnify errors in the values. With k0 = 4 and kappa = 0
        // the sine is the thickness, so 0.0002 um gives 0.0008 and is refused, as is an empty
        // layer with 0.
        if (std::abs(sine) * std::max(kappa, k0) < kLeastLever) return false;
        own = cosine / sine;
        other = 1 / sine;
    }
    field.bottom.slope = other * field.top.value - own * field.bottom.value;
    field.top.slope = own * field.top.value - other * field.bottom.value;
    return true;
}

bool BuildAA(wgSwgModeR& record, const SlabStack& slab, const wgEvswg& mode) {
    const int count = std::ssize(slab.layers);
    // Layers count from 1 here, and 0 for both ends means the whole slab. Layers outside the range
    // keep the zero field from the constructor.
    const bool whole = mode.firstLayer == 0 && mode.lastLayer == 0;
    const int first = whole ? 1 : mode.firstLayer, last = whole ? count : mode.lastLayer;
    if (std::ssize(mode.nodalValues) != count + 1 || first < 1 || last > count) {
        CodeError("SWGMODE::BuildAA", __FILE__, __LINE__);
        return false;
    }

    // The flux, slope over weight, is continuous across interfaces, so it supplies the slope in a
    // layer that DeriveSlopes refuses. It starts at the bottom of the first layer in the range.
    double flux = mode.mixing.real();
    for (int i = first - 1; i < last; ++i) {
        const double weight = slab.layers[i].FluxWeight(record.polarisation);
        LayerField& field = record.layers[i].field;
        field.kappaSquared = slab.layers[i].KappaSquared(record.polarisation, slab.k0, record.betaSquared);
        field.bottom.value = mode.nodalValues[i].real();
        field.top.value = mode.nodalValues[i + 1].real();
        if (!DeriveSlopes(field, slab.k0)) {
            field.bottom.slope = weight * flux;
            field.top.slope = CarryField(field.bottom, field.kappaSquared, field.thickness).slope;
        }
        if (field.thickness > 0) flux = field.top.slope / weight;
    }
    return true;
}

}  // namespace

const wgSwgModeR::Layer& wgSwgModeR::LayerAt(double x) const {
    const auto isBelow = [x](const Layer& layer) { return layer.start + layer.field.thickness < x; };
    // The search leaves out the last layer, so a height above the slab ends there; there must be
    // at least one layer. Empty layers at the bottom are then stepped over for x <= 0.
    auto layer = std::partition_point(layers.begin(), layers.end() - 1, isBelow);
    while (layer->field.thickness == 0 && layer + 1 != layers.end()) ++layer;
    return *layer;
}

void wgSwgModeR::evalSWGField(double x, double& value, double& derivative) const {
    const Layer& layer = LayerAt(x);
    const FieldAndSlope field = layer.field.At(std::clamp(x - layer.start, 0.0, layer.field.thickness));
    value = field.value;
    derivative = field.slope;
}

double wgSwgModeR::GetThickness() const {
    return layers.empty() ? 0 : layers.back().start + layers.back().field.thickness;
}

double wgSwgModeR::PowerIn(const Layer& layer) const {
    if (layer.field.thickness == 0) return 0;
    const double integral = layerOverlap(layer.field, layer.field);
    return polarisation == SlabPolarisation::kTM ? integral / layer.eps2 : integral;
}

double wgSwgModeR::GetPower() const {
    double power = 0;
    for (const Layer& layer : layers) power += PowerIn(layer);
    return power;
}

bool wgSwgModeR::Normalise() {
    const double power = GetPower();
    // The negated test also catches NaN. For TM, a layer with negative eps2 counts negatively and
    // can bring the sum to zero or below.
    if (!(power > 0 && std::isfinite(power))) {
        CodeError("SWGMODE::Normalise", __FILE__, __LINE__);
        return false;
    }
    // Power is quadratic in the field: a uniform TE field of 1 on layers of 1 and 3 um has power 4
    // and is scaled by 0.5.
    const double factor = 1 / std::sqrt(power);
    for (Layer& layer : layers) {
        for (FieldAndSlope* end : {&layer.field.bottom, &layer.field.top}) {
            end->value *= factor;
            end->slope *= factor;
        }
    }
    return true;
}

wgSwgModeR::wgSwgModeR(const SlabStack& slab, SlabPolarisation polarisation, double betaSquared)
    : polarisation(polarisation), betaSquared(betaSquared) {
    layers.reserve(slab.layers.size());
    for (const SlabLayer& layer : slab.layers)
        layers.push_back({GetThickness(), layer.eps1, layer.eps2, layer.eps3, {layer.thickness, 0, {}, {}}});
}

bool makeSWGModeRecord(wgSwgModeR& record, SlabPolarisation polarisation, const SlabStack& slab, const wgEvswg& mode,
                       bool uniform) {
    record = wgSwgModeR(slab, polarisation, mode.betaSquared.real());
    if (uniform) {
        for (wgSwgModeR::Layer& layer : record.layers) layer.field.bottom.value = layer.field.top.value = 1;
    } else if (!BuildAA(record, slab, mode)) {
        return false;
    }
    return record.Normalise();
}

double EFFIDXCE::SlabModeOverlap(const wgSwgModeR& first, const wgSwgModeR& second, double offset) {
    const bool firstIsTM = first.polarisation == SlabPolarisation::kTM;
    const bool secondIsTM = second.polarisation == SlabPolarisation::kTM;
    // The bottom of the second slab as seen from that of the first: thicknesses 4 and 2 with
    // offset 0.5 give 1.5, so the second slab runs from 1.5 to 3.5.
    const double shift = (first.GetThickness() - second.GetThickness()) / 2 + offset;

    // Walks up both slabs, from each interface of either to the next.
    double sum = 0;
    auto a = first.layers.begin(), b = second.layers.begin();
    while (a != first.layers.end() && b != second.layers.end()) {
        const double startA = a->start, endA = startA + a->field.thickness;
        const double startB = b->start + shift, endB = startB + b->field.thickness;
        const double from = std::max(startA, startB), to = std::min(endA, endB);
        if (to > from) {
            const LayerField f = a->field.Between(from - startA, to - startA);
            const LayerField g = b->field.Between(from - startB, to - startB);
            const double weight = secondIsTM ? b->eps2 : firstIsTM ? a->eps2 : 1;
            sum += layerOverlap(f, firstIsTM == secondIsTM ? g : g.Derivative()) / weight;
        }
        // The layer that ends first is done with. When both end together only a moves on, and the
        // next step finds no overlap left in b.
        ++(endA <= endB ? a : b);
    }
    return sum;
}

double effIdxAmplitudePeak(const wgSwgModeR& mode) {
    constexpr double kPlaceInLayer = 0.3001;
    double peak = 0, largest = 0;
    for (int number = 1; const wgSwgModeR::Layer& layer : mode.layers) {
        const auto& [thickness, kappaSquared, bottom, top] = layer.field;
        const double size = std::abs(bottom.value) + std::abs(bottom.slope) + std::abs(top.value) + std::abs(top.slope);
        // On a tie the upper layer wins: sizes 2, 5 and 5 give 3.3001.
        if (size >= largest) {
            largest = size;
            peak = number + kPlaceInLayer;
        }
        ++number;
    }
    return peak;
}
