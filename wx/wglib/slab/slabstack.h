#pragma once

// A slab as its solver sees it: plain numbers. In each layer the field f (E along the layers for TE, H for TM) obeys
// f'' = -kappa^2 f; across an interface f and its flux f'/p are continuous.

#include <optional>
#include <vector>

class wgBCpars;
class wgLayer;
class wgSlabWG;

enum class SlabPolarisation { kTE = 1, kTM = 2 };

/// Real permittivities; 1 is the component along the layers, 2 that across them, and 3 that along the light's path.
struct SlabLayer {
    /// At the wavelength that the layer was set to last.
    static SlabLayer From(const wgLayer& layer, double thickness);

    double thickness = 0;  ///< um
    double eps1 = 1;
    double eps2 = 1;
    double eps3 = eps1;
    /// In place of the material's it decides where the field turns from oscillating to decaying. It may be negative.
    std::optional<double> effectiveEps = std::nullopt;

    /// At k0^2 times this beta squared, the field neither oscillates nor decays.
    double CutOffEps(SlabPolarisation polarisation) const {
        return effectiveEps.value_or(polarisation == SlabPolarisation::kTM ? eps2 : eps1);
    }
    double Stretch(SlabPolarisation polarisation) const {
        return polarisation == SlabPolarisation::kTM ? eps3 / eps2 : 1;
    }
    /// In 1/um^2: above 0 the field oscillates, below it decays.
    double KappaSquared(SlabPolarisation polarisation, double k0, double betaSquared) const {
        return Stretch(polarisation) * (k0 * k0 * CutOffEps(polarisation) - betaSquared);
    }
    /// p
    double FluxWeight(SlabPolarisation polarisation) const { return polarisation == SlabPolarisation::kTM ? eps3 : 1; }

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
    /// The lowest permittivity that encloses a higher one, and so can hold light; the highest of all where none does.
    /// The slab has a valid size.
    double GetCladdingEps(SlabPolarisation polarisation) const;
    bool IsPeriodic() const {
        return bottom.type == SlabWall::Type::kPeriodic || top.type == SlabWall::Type::kPeriodic;
    }

    std::vector<SlabLayer> layers;  ///< from the bottom
    SlabWall bottom;
    SlabWall top;
    double k0 = 0;  ///< 1/um

    bool operator==(const SlabStack&) const = default;
};
