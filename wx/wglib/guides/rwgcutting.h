#pragma once

#include <vector>

#include "common/parameters/tensors.h"

class WGuide;
struct wgRWGGenParms;

/// A slice of a guide's staircase, as plain numbers.
struct wgCutSlice {
    struct Layer {
        double size;  ///< um
        CStensor eps;
        int cfseg;
    };

    double width;               ///< um
    std::vector<Layer> layers;  ///< from the bottom up
};

/// Cuts a guide, which is set to its wavelength, into slices from the left. No two neighbours are equal.
/// Options that ask for too much are an error.
std::vector<wgCutSlice> wgCutIntoSlices(const WGuide& guide, const wgRWGGenParms& options);
