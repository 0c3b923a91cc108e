#pragma once

// A rectangular guide reduced to a profile of its complex index in one direction: the mean across the other, weighted
// with a mode's field. The guide is set to the mode's wavelength, and the mode's profile covers its whole window. The
// file has a line for each node, with the position [um] and the two parts of the index. Failures are in `error`.

class RWGuide;
class wgVMProfile;

/// The weight of a point is the root of the power
enum wgCollapseWeight : int {
    kPowerAtPoint = 0,
    kPowerOfLine = 1,  ///< summed along the direction of the resulting profile
};

/// Averages over x, which leaves a profile along y.
void wgCollapseAlongX(const RWGuide& guide, const wgVMProfile& profile, int weight, const char* fileName);
/// Averages over y, which leaves a profile along x.
void wgCollapseAlongY(const RWGuide& guide, const wgVMProfile& profile, int weight, const char* fileName);
