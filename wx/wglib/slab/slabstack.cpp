/*
 * Gives the solver the starting values at a slab's walls and the permittivity below which its
 * layers stop confining light.
 */
#include "wx/wglib/slab/slabstack.h"

#include <algorithm>
#include <cmath>

FieldAndFlux SlabWall::GetStart(SlabPolarisation polarisation, double k0) const {
    // At r = 0 the field vanishes for TE and the flux for TM; beyond ±1 the root below is NaN.
    const double r = type == Type::kImpedance ? impedance : type == Type::kMagnetic ? 1 : 0;
    const double q = std::sqrt(1 - r * r);
    return polarisation == SlabPolarisation::kTE ? FieldAndFlux{r, q * k0} : FieldAndFlux{q, r * k0};
}

double SlabStack::GetThickness() const {
    double sum = 0;
    for (const SlabLayer& layer : layers) sum += layer.thickness;
    return sum;
}

bool SlabStack::HasValidSizes() const {
    const auto isValid = [](const SlabLayer& layer) { return layer.thickness >= 0 && std::isfinite(layer.thickness); };
    return std::ranges::all_of(layers, isValid) && GetThickness() > 0;
}

double SlabStack::GetCladdingEps(SlabPolarisation polarisation) const {
    std::vector<double> eps;
    for (const SlabLayer& layer : layers)
        if (layer.thickness > 0) eps.push_back(layer.CutOffEps(polarisation));

    double lowest = std::ranges::max(eps);
    for (auto core = eps.begin(); core != eps.end(); ++core) {
        // The higher of the lowest values on either side, each including the core itself: in 1, 4,
        // 2 the core 4 gets max(1, 2) = 2.
        const double cladding =
            std::max({*std::min_element(eps.begin(), core + 1), *std::min_element(core, eps.end()), 0.0});
        if (cladding < *core) lowest = std::min(lowest, cladding);
    }
    return lowest;
}
