#pragma once

#include "common/containers/points.h"

class wxDC;

/// Draws `data`, as a rule a window, scaled into `rect` (device units, 96 to the inch on paper).
using ktDrawCallback = void (*)(wxDC& dc, void* data, RectT<int>& rect, bool monochrome);

enum ktColourMode : int { kColourModeMonochrome = 0, kColourModeColour = 1 };
