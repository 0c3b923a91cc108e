#pragma once

// Profiles of a device's present state, for plots. Failures are in `error`.

#include <span>
#include <vector>

#include "common/text/ktstring.h"

class CLDevice;

/// One of a chain of sections.
struct SelectedSection {
    int section = 0;  ///< from 1
    bool joinedToPrevious = false;
    bool joinedToNext = false;
    bool reversed = false;  ///< the chain enters it from the right
};

/// The power of one mode along a chain of sections.
struct ModeZPowerData {
    // What to show
    int polarisation = 0;           ///< 0 TE-like, 1 TM-like
    int modeNumber = 1;             ///< within that polarisation, from 1
    KTString zStartText, zEndText;  ///< um along the chain; blank for its ends

    std::vector<float> z;                               ///< um
    std::vector<float> fwdPower, bwdPower, totalPower;  ///< mW; forward is along the chain
};

/// Sections that are filters have no profile, and are left out.
bool ComputeModeZPower(ModeZPowerData& data, const CLDevice& device, std::span<const SelectedSection> selection);

enum class LayerQuantity : int {
    carrierDensity = 0,  ///< 1/um^3
    currentDensity = 1,  ///< A/um^2
    temperature = 2,     ///< degrees Celsius
};

/// The quantity times `scale` in each core cell of an active layer (from 1), and the middles of the cells in um from
/// the layer's left edge.
bool GetZEltLayerProfile(std::vector<float>& x, std::vector<float>& y, LayerQuantity quantity, int section,
                         double zFraction, int layer, const CLDevice& device, float scale);
