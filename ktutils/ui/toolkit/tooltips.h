#pragma once

/// GTK puts tooltips beneath the pointer, over the rows that follow. From now on those of rows, fields and palettes
/// stand beside them when that is near, and all others above what they explain.
void ktPlaceTooltips();
