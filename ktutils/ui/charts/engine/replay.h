#pragma once

// Painting a recording. For the sources of this folder only.

#include <cairo.h>

#include <memory>
#include <span>

#include "ui/charts/engine/vzprimdata.h"

class wxDC;

struct ReplayOptions {
    bool monochrome = false;
    bool onScreen = false;
    /// Applied before the context's own scale and origin.
    PointT<double> scale{1, 1};
    PointT<int> origin{0, 0};
};

void ReplayInstructions(wxDC& dc, std::span<const vzPrimData::Instruction> instructions, const ReplayOptions& options);

using CairoSurface = std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)>;

/// A picture of the part `area` of the cells (units), with so many pixels across and down. `colours` stand for the
/// cells' own.
CairoSurface RenderCells(const vzCellImage& cells, const std::vector<vzColour>& colours, const RectT<double>& area,
                         int width, int height);

/// A curve reduced to what its pixels can show: at most four points for each visit to a pixel column.
struct ThinnedCurve {
    /// A column in which the curve goes up and down; filling it is much faster than stroking it.
    struct Bar {
        double x, top, bottom;
    };

    std::vector<vzStroke> strokes;
    std::vector<Bar> bars;
};

/// `scale` turns units into pixels.
ThinnedCurve ThinCurve(std::span<const PointT<int>> points, const PointT<double>& scale);

/// The outline of a marker round its centre, in marker sizes; empty for an unknown shape.
std::span<const vzStroke> MarkerStrokes(int shape);
