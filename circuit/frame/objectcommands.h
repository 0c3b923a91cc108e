#pragma once

// The commands in the right-click menus of a circuit's objects. Each acts on the object that was clicked, and is
// enabled only when that is of a kind it serves.

#include <functional>

#include "circuit/frame/vqeditorframe.h"

/// Binds them all.
void VqBindObjectCommands(VqEditorFrame& frame);
void VqBindWaveguideCommands(VqEditorFrame& frame);
void VqBindFilterCommand(VqEditorFrame& frame);

enum class VqAccess { kLooks, kEdits };

/// Binds a command for clicked objects of one class. One that edits is off in a read-only window.
template <class Target>
void VqBindForClicked(VqEditorFrame& frame, int id, VqAccess access, std::function<void(Target&)> action,
                      std::function<bool(Target&)> rule = {}) {
    const auto clicked = [] { return dynamic_cast<Target*>(GetLastRightClickPrjObject()); };
    frame.BindCommand(
        id, [=] { action(*clicked()); },
        [=, &frame] {
            if (access == VqAccess::kEdits && frame.IsReadOnly()) return false;
            return clicked() && (!rule || rule(*clicked()));
        });
}
