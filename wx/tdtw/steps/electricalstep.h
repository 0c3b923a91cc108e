#pragma once

#include <vector>

#include "wx/tdtw/states/devicestate.h"

class CLDevice;
class TDRunData;
class TDist;

/// Solves each contact, with its drive, its wires and the junctions under it, and hands the sections their currents and
/// voltages. A wire sees the voltage that its other end had one step before.
class ElectricalStep {
public:
    /// Gives the electrodes their shunt resistances. A contact that covers no core cell is an error.
    ElectricalStep(CLDevice& device, const TDist& settings, const TDRunData& run);
    ~ElectricalStep();

    /// The solution at time 0. `atRest`: the lines begin at the voltages of their junctions.
    void Start(bool atRest);
    void Advance();

private:
    class Contact;

    std::vector<Contact> contacts_;
    std::vector<CoreCellData*> pumped_;  ///< of the gain sections
    const std::vector<WireState>& wires_;
    std::vector<WireState> wiresBefore_;
};
