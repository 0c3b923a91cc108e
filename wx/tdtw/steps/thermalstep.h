#pragma once

#include <vector>

#include "wx/tdtw/steps/contactplace.h"
#include "wx/tdtw/steps/stepconstants.h"

/// Heats each z-cell under contacts by the power that it keeps, and lets it cool towards the substrate:
///     C dT/dt = (electrical power + light in - light out) / dz - (T - Tsub) / R
class ThermalStep {
public:
    /// Sets the z-cells without a thermal resistance to the substrate's temperature, where they stay.
    ThermalStep(CLDevice& device, const StepConstants& constants);

    void Advance();

private:
    /// A run of z-cells that can get warm.
    struct Stretch {
        WGSectionState* section;
        std::vector<ContactPlace> contacts;
        int firstStep, numSteps;
        double Tsub;
        double kelvinPerWatt;  ///< R / dz
        double approach;       ///< dt / (R C): the part of the way to its final temperature that a step takes
    };

    std::vector<Stretch> stretches_;
};
