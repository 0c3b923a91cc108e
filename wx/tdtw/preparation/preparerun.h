#pragma once

class CLDevice;
class TDRunData;
class TDist;

/// Makes a device that the launcher has built ready for RunMainLoop: modes, time step, cells, electrodes and the first
/// state. A failure is in `error` and leaves the run without a status.
void PrepareRun(CLDevice& device, TDist& settings, TDRunData& run);
