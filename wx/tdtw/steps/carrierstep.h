#pragma once

#include <vector>

#include "wx/tdtw/steps/stepconstants.h"

class CLDevice;

/// Advances the carrier density of every core cell:
///     dN/dt = I / (q V) - N / tau(N) + d/dx (D dN/dx) - N * (escape rate at the contact's voltage)
/// with shot noise on injection and recombination. Stimulated emission is the optical step's to take off.
class CarrierStep {
public:
    CarrierStep(CLDevice& device, const StepConstants& constants);
    ~CarrierStep();

    /// Tells the contacts what the field can sweep out of modulators and detectors in this step.
    void OfferPhotocurrents();
    void Advance();

private:
    class Section;

    std::vector<Section> sections_;
};
