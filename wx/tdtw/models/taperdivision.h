#pragma once

#include <span>
#include <vector>

/// A stretch of a taper that light crosses in a whole number of time steps.
struct TaperPiece {
    int steps = 0;
    double length = 0;  ///< um
    double weight = 0;  ///< of its middle: 0 at the left end of the taper, 1 at the right
};

/// Cuts a taper into `wanted` pieces of nearly equal delay, or into as many as it has time steps (dt in ns). The group
/// indices, two or more, are those at even distances from end to end. Empty when the delay cannot be rounded to whole
/// steps without changing the group velocity by more than `tolerance`.
std::vector<TaperPiece> DivideTaper(std::span<const double> groupIndices, double length, int wanted, double dt,
                                    double tolerance);
