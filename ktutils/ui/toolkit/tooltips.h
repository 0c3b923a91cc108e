#pragma once

/// From now on the tooltips of rows, fields and palettes stand beside them, where they hide no other row. GTK puts all
/// of them beneath the pointer, and those of tool bars and tabs stay there.
void ktPutTooltipsBeside();
