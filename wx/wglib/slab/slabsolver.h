#pragma once

// The modes of a stack of homogeneous, lossless layers. They are exact: nothing is discretised.

#include <vector>

#include "wx/wglib/slab/slabstack.h"
#include "wx/wglib/slab/wgevswg.h"

/// As a bound on beta squared, with either sign: none.
inline constexpr double kNoSlabLimit = 1e50;
/// A search that would have to pass more is refused.
inline constexpr int kMostSlabModes = 1'000'000;

/// The first nModes modes (below 1: all) whose beta squared, in 1/um^2, lies between the bounds, the highest first.
/// Cores that are ten decay lengths or more apart get modes of their own. Failures are in `error`.
void calcRealSWGModes(const SlabStack& slab, std::vector<wgEvswg>& modes, SlabPolarisation polarisation, int nModes,
                      double bsqMax = kNoSlabLimit, double bsqMin = -kNoSlabLimit);
/// The slab's wavelength must be set.
void calcRealSWGModes(const wgSlabWG& slab, std::vector<wgEvswg>& modes, SlabPolarisation polarisation, int nModes,
                      double bsqMax = kNoSlabLimit, double bsqMin = -kNoSlabLimit);
