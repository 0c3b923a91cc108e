// Array charts of 1000 x 1000 cells: making each view, and painting it again at 1200 x 900 pixels.

#include <benchmark/benchmark.h>
#include <wx/dc.h>
#include <wx/dcgraph.h>
#include <wx/graphics.h>
#include <wx/image.h>

#include <cmath>

#include "ui/charts/maps/vzarrayw.h"

namespace {

// Times vzArrayW in two stages, with one grid of ripples as the data for both. Plot repeats CmPlot
// on a chart that has been given no device context, so the making of the view is measured; Repaint
// makes the view once, attaches a Screen and repeats DoPaint. ToolkitGreyImage turns the same
// values into pixels and lets the toolkit stretch them.
constexpr int kWidth = 1200, kHeight = 900, kCells = 1000;

struct Screen {
    // Declared before dc, which draws into it and so must be destroyed first.
    wxImage image{kWidth, kHeight};
    wxGCDC dc{wxGraphicsContext::Create(image)};
};

vzFloatGrid Ripples() {
    // Values belong to the corners of the cells, so 1000 cells need 1001 values each way.
    vzFloatGrid z(kCells + 1, kCells + 1);
    for (int i = 0; i <= kCells; ++i)
        for (int j = 0; j <= kCells; ++j) {
            // The rings are centred off the middle, at (400, 550), where the value is 1. At (400,
            // 670) the radius is 4 and the value cos(4) / 2, about -0.33.
            const double radius = std::hypot(i - 400, j - 550) / 30;
            z[i][j] = static_cast<float>(std::cos(radius) / (1 + radius / 4));
        }
    return z;
}

void Fill(vzArrayW& chart) {
    chart.SetData(Ripples().Rows(), 0, kCells, 0, kCells);
    chart.SetXData(-3, 3, "x");
    chart.SetYData(-2, 2, "y");
}

void Plot(benchmark::State& state, int type) {
    vzArrayW chart;
    Fill(chart);
    for (auto _ : state) chart.CmPlot(1, type, true);
}
BENCHMARK_CAPTURE(Plot, ColourMap, kvzPlotColourMap)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Plot, Contours, kvzPlotContours)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Plot, Shaded, kvzPlotGouraud)->Unit(benchmark::kMillisecond);

void Repaint(benchmark::State& state, int type) {
    Screen screen;
    vzArrayW chart;
    Fill(chart);
    chart.CmPlot(1, type, true);
    chart.SetupDC(&screen.dc, {0, 0, kWidth, kHeight}, {0, 0, 1, 1});
    for (auto _ : state) chart.DoPaint(&screen.dc);
}
BENCHMARK_CAPTURE(Repaint, ColourMap, kvzPlotColourMap)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Repaint, Contours, kvzPlotContours)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Repaint, Shaded, kvzPlotGouraud)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Repaint, Mesh, kvzPlotMesh)->Unit(benchmark::kMillisecond);

/// The reference: the same values as a grey image that the toolkit scales.
void ToolkitGreyImage(benchmark::State& state) {
    const vzFloatGrid z = Ripples();
    Screen screen;
    wxGraphicsContext& context = *screen.dc.GetGraphicsContext();
    wxImage image(kCells + 1, kCells + 1);
    for (auto _ : state) {
        // The pixel pointer starts again at the image's first byte in every pass. Three equal
        // bytes make a grey, and values from -1 to 1 map to 0 to 254, which fits a byte.
        for (unsigned char* pixel = image.GetData(); const float value : z.Values())
            pixel = std::fill_n(pixel, 3, static_cast<unsigned char>(127 * (value + 1)));
        context.DrawBitmap(context.CreateBitmapFromImage(image), 0, 0, kWidth, kHeight);
    }
}
BENCHMARK(ToolkitGreyImage)->Unit(benchmark::kMillisecond);

}  // namespace
