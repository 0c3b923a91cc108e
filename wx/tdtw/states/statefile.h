#pragma once

// Initial-state files hold the last two time steps of a run, for another one to start from, and behind them what its
// signals and instruments carried. Both functions add ".sta" to a name that lacks it, and answer false with the reason
// in `error`.

class CLDevice;

/// Whole or not at all.
bool SaveDeviceStateFile(const char* name, const CLDevice& device);
/// The device must be cut into the same cells as the one that was saved. A failure leaves its state as it was.
bool LoadDeviceStateFile(const char* name, CLDevice& device);
