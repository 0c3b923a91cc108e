#pragma once

// The present state of a computed device along z, for plots. Each function answers false, with the reason in `error`,
// when it has no profile. Filters in a chain have no length and are left out.

#include <span>
#include <string>
#include <vector>

#include "wx/tdtw/states/zprofiles.h"

struct ZProfileData {
    std::vector<float> x;  ///< um along the chain
    std::vector<float> y;
    const char* yTitle = "";  ///< with the unit
};

enum class ActiveLayerQuantity : int {
    carrierDensity,
    materialGain,
    temperature,
    currentDensity,
    currentPerLength,
    junctionVoltage,
};

/// One point in the middle of each z-cell. The texts are a number or "from - to": of the active layers, from 1, and of
/// the lateral position, in um from the middle of the guide. Blank ones mean all layers, and the middle; for the
/// current per length, the whole width. Any other text is refused.
bool ComputeActiveLayerZData(const CLDevice& device, std::span<const SelectedSection> chain, ZProfileData& data,
                             const char* layerRange, const char* lateralRange, ActiveLayerQuantity quantity);

enum class ModeQuantity : int { effectiveIndex, loss, groupIndex, confinement, sponBetaNA };

/// A step for each z-cell. The mode counts from 1 within its ModePolarisation.
bool ComputeModeZData(const CLDevice& device, std::span<const SelectedSection> chain, ZProfileData& data,
                      int polarisation, int modeNumber, ModeQuantity quantity);

/// One point in the middle of each cell of a contact.
struct ContactZData {
    std::vector<float> position;         ///< um
    std::vector<float> voltage;          ///< V
    std::vector<float> contactCurrent;   ///< mA, along the contact
    std::vector<float> junctionCurrent;  ///< mA/um
};

/// The contact counts from 1.
bool ComputeContactZData(const CLDevice& device, int contact, ContactZData& data);

/// Why a text is neither blank nor such a range, in a sentence with an example; empty when it is one.
std::string FindLayerRangeFault(const std::string& text);
std::string FindLateralRangeFault(const std::string& text);

/// Both read "a" or "a - b" into rising order, and change nothing when the text is anything else.
/// Whole numbers are held between 1 and, when that is above 0, the maximum.
bool ParseIntRange(const char* text, int maximum, int& first, int& last);
bool ParseRealRange(const char* text, double& first, double& last);
