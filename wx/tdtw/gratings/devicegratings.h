#pragma once

class CLDevice;

/// Computes the couplings of every section whose waveguide has grating layers, and binds those of gain gratings to
/// their active layers. The modes must be solved and the active layers described. Failures are in `error`.
void AssignDeviceGratings(CLDevice& device);
