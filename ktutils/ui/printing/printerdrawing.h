#pragma once

#include <functional>

class wxDC;

/// Calls `draw` with a device context that draws where `page` does, in the same units. The toolkit's own context for a
/// printer loses track of its colour after a polygon, and fills the next one wrongly.
void ktDrawOnPage(wxDC& page, const std::function<void(wxDC&)>& draw);
