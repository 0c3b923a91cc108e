#pragma once

class RunRandom;

/// What all steps need of the settings, as it was when the run was prepared.
struct StepConstants {
    double dt;            ///< ns
    double seconds;       ///< the same in s
    double lambda0;       ///< um
    double k0;            ///< 1/um
    double photonEnergy;  ///< J
    /// Carriers live this many times faster than light, to shorten a turn-on. What they hand to the light or to a
    /// contact is divided by it again.
    double acceleration;
    bool opticalNoise, injectionNoise, recombinationNoise;
    RunRandom* random;
};
