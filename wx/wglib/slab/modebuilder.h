#pragma once

#include <optional>
#include <vector>

#include "wx/wglib/slab/slabmode.h"

/// Finds the fields that belong to the eigenvalues of a slab.
class SlabModeBuilder {
public:
    /// Eigenvalues closer than this fraction are too close for their fields to come out orthogonal unaided.
    static constexpr double kDegenerate = 1e-9;

    /// The slab must outlive the builder.
    SlabModeBuilder(const SlabStack& slab, SlabPolarisation polarisation) : slab_(slab), polarisation_(polarisation) {}

    /// The mode at unit power, its first sizeable value positive. Eigenvalues come in falling order; one that is given
    /// again gets a field orthogonal to those before. Nothing for a field that carries no power forwards.
    std::optional<wgEvswg> Build(double betaSquared);

private:
    /// Field and flux/k0 at each interface, in turn.
    struct Solution {
        double betaSquared;
        std::vector<double> states;
    };

    wgSwgModeR FieldOf(const Solution& solution) const;
    bool Orthonormalise(Solution& solution) const;

    const SlabStack& slab_;
    SlabPolarisation polarisation_;
    std::vector<Solution> partners_;  // the modes built last, as far as they are degenerate with one another
};
