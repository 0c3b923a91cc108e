#pragma once

#include <optional>

#include "editor/sections/ktcutline.h"

class ktInstrument;
class uiDrawOptions;
class wxColour;

/// What the instrument takes up in (s, y): a point, a line or an area. Nothing when the line misses it.
std::optional<RectT<double>> ktCutInstrument(const ktInstrument& instrument, const ktCutLine& line);

/// Such a rectangle as a point mark, a line or a frame; thin for the outline over an overlay.
void uiDrawInstrumentCut(uiDrawOptions& options, const RectT<double>& cut, const wxColour& colour, bool outline);
