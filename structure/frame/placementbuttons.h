#pragma once

class FsEditorFrame;

/// Adds the toolbar's groups for instruments, constraints and sections. The button of each stands for the tool that was
/// chosen last, from its palette or from the Insert menu.
void FsAddPlacementButtons(FsEditorFrame& frame);
