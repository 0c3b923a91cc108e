#pragma once

#include <vector>

#include "wx/wglib/slab/layerfield.h"
#include "wx/wglib/slab/slabstack.h"
#include "wx/wglib/slab/wgevswg.h"

/// The field of a slab mode: E along the layers for TE, H for TM. It holds all it needs, so it may outlive the slab.
struct wgSwgModeR {
    struct Layer {
        double start = 0;  ///< the height of its bottom, um
        double eps1 = 1;
        double eps2 = 1;
        double eps3 = 1;
        LayerField field;
    };

    wgSwgModeR() = default;
    /// With the slab's layers and no field yet.
    wgSwgModeR(const SlabStack& slab, SlabPolarisation polarisation, double betaSquared);

    /// The field and its derivative at the height x above the bottom of the slab; beyond the slab, at its nearer end.
    void evalSWGField(double x, double& value, double& derivative) const;
    /// On an interface the lower layer; beyond the slab the nearest one.
    const Layer& LayerAt(double x) const;
    double GetThickness() const;

    /// The integral over a layer of the field squared, for TM divided by eps2.
    double PowerIn(const Layer& layer) const;
    double GetPower() const;
    /// Scales the power to 1. False, with the reason in `error`, when it is not positive.
    bool Normalise();

    SlabPolarisation polarisation = SlabPolarisation::kTE;
    double betaSquared = 0;     ///< 1/um^2
    std::vector<Layer> layers;  ///< those of the slab, from the bottom
};

/// Builds the normalised field of a mode of the slab; with `uniform` a constant field instead. False, with the reason
/// in `error`, when the mode is not one of this slab.
bool makeSWGModeRecord(wgSwgModeR& record, SlabPolarisation polarisation, const SlabStack& slab, const wgEvswg& mode,
                       bool uniform = false);
bool makeSWGModeRecord(wgSwgModeR& record, SlabPolarisation polarisation, const wgSlabWG& slab, const wgEvswg& mode,
                       double lambda, bool uniform = false);

namespace EFFIDXCE {

/// The integral of the product of two fields where their slabs overlap, with the centre of the second slab `offset`
/// above that of the first. A TM field brings its weight 1/eps2 (of two, the second's); where the polarisations
/// differ, the second field enters by its derivative.
double SlabModeOverlap(const wgSwgModeR& first, const wgSwgModeR& second, double offset = 0);

}  // namespace EFFIDXCE

/// The number, from 1, of the layer with the largest values and slopes at its ends, plus 0.3001; 0 without layers.
double effIdxAmplitudePeak(const wgSwgModeR& mode);
