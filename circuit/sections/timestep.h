#pragma once

class VqDevice;

/// The time (ns) in which light crosses one z-step of the calculator's reference section. A circuit inside a building
/// block has that of the circuit around it. 0 with the reason in `error`, also when one is pending.
double CalcCircuitTimeStep(const VqDevice& circuit);
