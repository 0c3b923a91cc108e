#pragma once

class VqEditorFrame;

/// Binds the commands that show results (z-profiles, the state of a cross-section, a monitor's spectra and
/// instruments) and their update rules on the frame.
void VqBindResultCommands(VqEditorFrame& frame);
