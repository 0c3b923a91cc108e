#pragma once

#include "common/numbers/constants.h"

// Fields are envelopes about a centre wavelength, which light of another wavelength turns: a longer one backwards.
// Wavelengths are in um, and the angular frequencies of the envelopes in rad/s.

inline double DetuningOf(double lambda, double lambdaCentre) {
    return physics::kTwoPi * physics::kLightSpeed * 1e6 * (lambdaCentre - lambda) / (lambda * lambdaCentre);
}

inline double WavelengthAt(double detuning, double lambdaCentre) {
    return lambdaCentre / (1 + detuning * lambdaCentre / (physics::kTwoPi * physics::kLightSpeed * 1e6));
}
