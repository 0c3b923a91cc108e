#pragma once

// The quantities of a mode that need its field and the guide's layers together.

#include <vector>

class FWGuide;
class RWGuide;
class wgModeData;
class wgVMProfile;

/// Integrals over the area of one layer [um^2], of the fields as the profile holds them.
struct wgLayerSums {
    double Intensity() const { return ex2 + ey2 + ez2; }

    double ex2 = 0;  ///< of |Ex|^2
    double ey2 = 0;
    double ez2 = 0;
    double power = 0;  ///< of Re(Ex Hy* - Ey Hx*)
};

/// By slice and by layer of RWGuide::GetStacks, both from 0. Layers thinner than a grid step count exactly.
std::vector<std::vector<wgLayerSums>> wgIntegrateOverLayers(const RWGuide& guide, wgVMProfile& profile);
/// By ring of the radial profile, from 0.
std::vector<wgLayerSums> wgIntegrateOverLayers(const FWGuide& guide, wgVMProfile& profile);

/// These set the guide to the profile's wavelength, fill the mode data and add wgModeData::kIntegrals to the flags.
void wgCalcRWGModeData(RWGuide& guide, wgVMProfile& profile, wgModeData& data, int& flags);
void wgCalcFWGModeData(FWGuide& guide, wgVMProfile& profile, wgModeData& data, int& flags);
