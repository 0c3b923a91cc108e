#pragma once

// What tells the reader of a map what it shows. Both draw with the selected pen into the open graph.

#include <string>
#include <vector>

#include "ui/charts/maps/maplevels.h"

/// The scale of the colours, in the right border; nothing when that is too narrow.
void vzDrawColourBar(vzPlotraneW& widget, std::vector<vzColour> colours, const vzValueRange& range,
                     const std::string& title);

/// One small line in the top left corner.
void vzWriteRemark(vzPlotraneW& widget, const std::string& text);
