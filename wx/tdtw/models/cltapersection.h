#pragma once

#include "wx/tdtw/device/clwgsection.h"

/// A section that changes gradually from one waveguide to another. A run replaces it by a chain of sub-sections, each
/// with a blend of the two guides and a whole number of time steps of delay. It does not use `wgRef`.
class CLTaperSection : public CLWGSection {
public:
    CLTaperSection() { hasWG = true; }

    bool Prepare() override;
    bool Validate() override;
    std::span<XSection> GetXSections() override { return subSections; }
    void GetLHSSize(double& width, double& height) const override { GetSizeOf(lhs, width, height); }
    void GetRHSSize(double& width, double& height) const override { GetSizeOf(rhs, width, height); }

    /// For a run at the wavelength (um) with the time step dt (ns); `steps` gets the z-cells of each sub-section. The
    /// modes must be selected. False with the reason in `error`.
    bool MakeSubSections(double lambda, double dt, std::vector<int>& steps);
    /// At a fraction of the length; null, with an error, outside the taper.
    WGuide* GetWaveguideAt(double zFraction) const;

    XSection lhs, rhs;       ///< the sub-sections take their models from `lhs`
    int numSubSections = 0;  ///< as asked for; after MakeSubSections as made
    std::vector<XSection> subSections;
    std::vector<double> subLengths;  ///< um

private:
    WGuide* SolveBlend(double weight, double lambda);
};
