#pragma once

/// GTK puts tooltips beneath the pointer, over the rows that follow. From now on those of rows, fields and palettes
/// stand beside them, and those of tool bars and tabs above them.
void ktPlaceTooltips();
