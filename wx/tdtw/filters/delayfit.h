#pragma once

#include <span>
#include <vector>

#include "wx/tdtw/filters/passivefit.h"

/// The taps of guides, couplers and interferometers, whose light passes through channels that delay it and lose hardly
/// any. The spectra are given as for FitTaps. Empty for any other component.
std::vector<ScatteringElement> FitDelays(std::span<const ScatteringElement> wanted, std::span<const double> weights,
                                         int firLength);
