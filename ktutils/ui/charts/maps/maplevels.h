#pragma once

// Which values of an array get which colour, and which get a contour.

#include <vector>

#include "ui/charts/engine/vzaxis.h"
#include "ui/charts/engine/vztypes.h"

/// A part of a caller's array, counted from 0.
struct vzArrayView {
    float* const* z;
    int i0, j0;
    int nx, ny;

    const float* Row(int i) const { return z[i0 + i] + j0; }
    float At(int i, int j) const { return Row(i)[j]; }
};

struct vzValueRange {
    double min = 0, max = 0;
    double mean = 0, spread = 0;

    bool IsEmpty() const { return !(min < max); }
};

/// Of the finite values, but with the limits that a defined z axis fixes.
vzValueRange vzFindValueRange(const vzArrayView& array, const vzAxisParams& zAxis = {});
/// The same, widened when it is empty: what the colours of a map span.
vzValueRange vzFindColourRange(const vzArrayView& array, const vzAxisParams& zAxis = {});

/// As many of the wanted levels as there are fills for.
int vzUsableLevels(int wanted, bool withNegativeScheme = false);
std::vector<vzColour> vzLevelColours(int scheme, int levels);

struct vzContourLevels {
    double interval = 0;
    std::vector<double> values;  ///< The multiples of the interval inside the range; at most 400.
};

/// An interval of 0 or below asks for about so many levels, 0 for 16.
vzContourLevels vzChooseContourLevels(const vzValueRange& range, double interval);
