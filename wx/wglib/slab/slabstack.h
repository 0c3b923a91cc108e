#pragma once

// A slab as its solver sees it: plain numbers. In each layer the field f (E along the layers for TE, H for TM) obeys
// f'' = -kappa^2 f; across an interface f and its flux f'/p are continuous.

#include <vector>

class wgBCpars;
class wgLayer;
class wgSlabWG;

enum class SlabPolarisation { kTE = 1, kTM = 2 };

/// Real permittivities; 1 is the component along the layers, 2 that across them.
struct SlabLayer {
    /// At the wavelength that the layer was set to last.
    static SlabLayer From(const wgLayer& layer, double thickness);

    double thickness = 0;  ///< um
    double eps1 = 1;
    double eps2 = 1;
    /// The pair that sets the wavenumber: the material's, or an effective permittivity, which may be negative.
    double waveEps1 = eps1;
    double waveEps2 = eps2;

    /// In 1/um^2: above 0 the field oscillates, below it decays.
    double KappaSquared(SlabPolarisation polarisation, double k0, double betaSquared) const {
        const bool stretched = polarisation == SlabPolarisation::kTM && waveEps1 != waveEps2;
        return k0 * k0 * waveEps1 - (stretched ? betaSquared * waveEps1 / waveEps2 : betaSquared);
    }
    /// p
    double FluxWeight(SlabPolarisation polarisation) const { return polarisation == SlabPolarisation::kTM ? eps1 : 1; }

    bool operator==(const SlabLayer&) const = default;
};

struct FieldAndFlux {
    double field;
    double flux;
};

struct SlabWall {
    /// The codes of wgBCpars.
    enum class Type { kMetal = 1, kMagnetic = 2, kPeriodic = 3, kTransparent = 4, kImpedance = 5 };

    /// A condition that is not set counts as metal.
    static SlabWall From(const wgBCpars& condition);

    /// The ratio of field to flux, counted into the slab, that the wall enforces. Not for a periodic or transparent
    /// one.
    FieldAndFlux GetStart(SlabPolarisation polarisation, double k0) const;

    Type type = Type::kMetal;
    double impedance = 0;  ///< from -1 to 1; 0 acts as metal and 1 as a magnetic wall

    bool operator==(const SlabWall&) const = default;
};

struct SlabStack {
    /// At the wavelength that the slab was set to last.
    static SlabStack From(const wgSlabWG& slab);

    double GetThickness() const;
    /// No thickness is negative or infinite, and one at least is positive.
    bool HasValidSizes() const;
    bool IsPeriodic() const {
        return bottom.type == SlabWall::Type::kPeriodic || top.type == SlabWall::Type::kPeriodic;
    }

    std::vector<SlabLayer> layers;  ///< from the bottom
    SlabWall bottom;
    SlabWall top;
    double k0 = 0;  ///< 1/um

    bool operator==(const SlabStack&) const = default;
};
