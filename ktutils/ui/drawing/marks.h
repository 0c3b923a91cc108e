#pragma once

#include <functional>

class wxDC;

/// Draws outlines that show on every ground: `draw` is called twice, with a solid black pen and with a dashed white
/// one. Afterwards the pen is as before and the brush is transparent. A mark within a mark joins its two passes.
void ktDrawMark(wxDC& dc, const std::function<void()>& draw);
