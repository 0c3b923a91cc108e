#pragma once

#include <optional>
#include <vector>

#include "wx/wglib/slab/slabstack.h"

/// The eigenvalues (beta squared) of a slab, from the highest down. The m-th mode has m zeros, so the phase that a
/// field gathers across the slab counts the modes above any trial value: none can be missed, however close they lie.
/// Surface waves above the highest index of the slab are left out.
class SlabSpectrum {
public:
    SlabSpectrum(const SlabStack& slab, SlabPolarisation polarisation);

    /// Just above k0^2 times the largest permittivity.
    double GetCeiling() const { return ceiling_; }
    /// k0^2 times the span of the permittivities.
    double GetContrast() const { return contrast_; }

    /// A double, since a trial value may be as low as it likes.
    double CountAbove(double betaSquared) const;
    /// That of mode `index`, from 0, which is known to lie at or below `above`. Nothing when there is no such mode, or
    /// on a failure, which is in `error`.
    std::optional<double> Eigenvalue(int index, double above) const;

    struct Layer {
        double KappaSquared(double betaSquared) const { return atZero - stretch * betaSquared; }

        double thickness;
        double atZero;
        double stretch;
        double fluxWeight;
    };

private:
    /// Grows as beta squared falls, and passes a whole number at each mode.
    double Order(double betaSquared) const;
    double OrderBetweenWalls(double betaSquared) const;
    double CountPeriodicModes(double betaSquared) const;

    std::vector<Layer> layers_;  // without those of no thickness
    bool periodic_;
    FieldAndFlux bottomStart_{};
    FieldAndFlux topStart_{};
    double k0_;
    double thickness_;
    std::size_t match_ = 0;  // the layer of the highest index, where the fields from both walls meet
    double ceiling_;
    double contrast_;
    double floor_;  // below it a metal would carry waves
    double firstOrder_ = 0;
};
