#pragma once

#include <memory>
#include <vector>

#include "ui/charts/engine/vzplotrane.h"

class vzCanvas;
class wxWindow;

/// A chart canvas that fills a placeholder of a layout, and whose charts are replaced all at once.
class ChartPane {
public:
    using Charts = std::vector<std::unique_ptr<vzPlotraneW>>;

    explicit ChartPane(wxWindow& placeholder);

    /// Row by row from the top left.
    void Show(Charts charts, int columns = 1);
    void Show(std::unique_ptr<vzPlotraneW> chart);

private:
    vzCanvas* canvas_;
    std::vector<vzPlotraneW*> shown_;  ///< owned by the canvas
};
