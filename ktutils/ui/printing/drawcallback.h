#pragma once

#include "common/containers/points.h"

class wxDC;

/// Draws `data`, as a rule a window, scaled into `rect` (device units, 96 to the inch on paper).
using ktDrawCallback = void (*)(wxDC& dc, void* data, RectT<int>& rect, bool monochrome);

/// The largest place for a drawing of such proportions, in the middle of `rect`; all of it for one of no size.
RectT<int> ktFitInto(const RectT<int>& rect, const SizeT<int>& proportions);

enum ktColourMode : int { kColourModeMonochrome = 0, kColourModeColour = 1 };
