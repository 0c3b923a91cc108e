// Replaying charts into an image of 1200 x 900, beside the toolkit drawing the same without a recording.

#include <benchmark/benchmark.h>
#include <wx/wx.h>

// This header needs the toolkit's settings before it.
#include <wx/dcgraph.h>
#include <wx/graphics.h>

#include <cstring>
#include <random>

#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/engine/vzplotrane.h"

namespace {

// Measures recording a chart, replaying it and adding to it, with toolkit drawing of like content
// for comparison. A Screen supplies an image and a device context that draws into it; ChartOn ties
// a chart to that context. Draw and FillCells then add to the chart's recording, which DoPaint
// replays whole and PaintSince replays from a mark on.
constexpr int kWidth = 1200, kHeight = 900, kPoints = 1'000'000, kCells = 1000;

struct Screen {
    // Stands before dc because the context draws into this image: members are built in this order
    // and destroyed in reverse, so the image outlives the context.
    wxImage image{kWidth, kHeight};
    wxGCDC dc{wxGraphicsContext::Create(image)};
};

// The chart is given a pointer to the screen's context, so the screen must outlive it; the callers
// declare the screen first. The x axis runs to kPoints so that a point's number is its x.
vzPlotraneW ChartOn(Screen& screen) {
    vzInitialise(nullptr, nullptr);
    vzPlotraneW chart;
    chart.SetXAxis(0, kPoints, 0, "time", kvzAxisGrid, 0);
    chart.SetYAxis(-1, 1, 0, "signal", kvzAxisGrid, 0);
    chart.SetupDC(&screen.dc, {0, 0, kWidth, kHeight}, {0, 0, 1, 1});
    return chart;
}

std::vector<double> Signal(bool noisy) {
    std::mt19937 random;
    std::uniform_real_distribution<double> noise(-0.5, 0.5);
    std::vector<double> y(kPoints);
    // The sine makes about 16 periods, as 1,000,000 * 1e-4 is 100 radians. Half a unit of sine and
    // half of noise stay within the axis of -1 to 1.
    for (int i = 0; i < kPoints; ++i) y[i] = 0.5 * std::sin(i * 1e-4) + (noisy ? noise(random) : 0);
    return y;
}

void DrawSignal(vzPlotraneW& chart, const std::vector<double>& y, int count) {
    for (int i = 0; i < count; ++i) chart.Draw(i, y[i], 0);
}

void RecordMillionPoints(benchmark::State& state) {
    Screen screen;
    const std::vector<double> y = Signal(true);
    for (auto _ : state) {
        // A new chart for each pass, or the recording would grow by a million points every time.
        vzPlotraneW chart = ChartOn(screen);
        DrawSignal(chart, y, kPoints);
    }
}
BENCHMARK(RecordMillionPoints)->Unit(benchmark::kMillisecond);

void RepaintMillionPoints(benchmark::State& state) {
    Screen screen;
    vzPlotraneW chart = ChartOn(screen);
    DrawSignal(chart, Signal(state.range(0)), kPoints);
    for (auto _ : state) chart.DoPaint(&screen.dc);
}
BENCHMARK(RepaintMillionPoints)->ArgName("noisy")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void ToolkitMillionSmoothPoints(benchmark::State& state) {
    constexpr int kPiece = 1000;
    Screen screen;
    std::vector<wxPoint> points;
    // Scales to pixels as the chart's axes do. Multiplying before dividing keeps the integer
    // result exact enough: point 500,000 lands on x = 600, and a value of 0.5 on y = 225. The size
    // is read before the point is added, so it is the point's index.
    for (const double y : Signal(false))
        points.emplace_back(points.size() * kWidth / kPoints, static_cast<int>((1 - y) * kHeight / 2));
    screen.dc.SetPen(wxPen(wxColour(0, 0, 0)));
    for (auto _ : state)
        for (int first = 0; first < kPoints; first += kPiece) screen.dc.DrawLines(kPiece, &points[first]);
}
BENCHMARK(ToolkitMillionSmoothPoints)->Unit(benchmark::kMillisecond);

void AddPointToLiveChart(benchmark::State& state) {
    Screen screen;
    vzPlotraneW chart = ChartOn(screen);
    const std::vector<double> y = Signal(false);
    int i = static_cast<int>(state.range(0));
    DrawSignal(chart, y, i);
    for (auto _ : state) {
        // Taken before the new point is drawn, so that PaintSince has just the instructions of
        // that point to paint.
        const vzPrimData::Mark mark = chart.Instructions().End();
        chart.Draw(i, y[i], 0), ++i;
        chart.PaintSince(&screen.dc, mark);
    }
}
// The fixed number of passes keeps i inside the signal: starting at 900,000 it ends at 950,000,
// below the million values.
BENCHMARK(AddPointToLiveChart)->ArgName("after")->Arg(1)->Arg(900'000)->Iterations(50'000);

vzCellImage Rings() {
    constexpr int kLevels = 80;
    vzCellImage cells;
    // A row of 1000 cells has 1001 edges, hence the loop up to and including kCells.
    for (int i = 0; i <= kCells; ++i) cells.xEdges.push_back(8.0f * i), cells.yEdges.push_back(6.0f * i);
    for (int k = 0; k < kLevels; ++k) cells.colours.push_back(vzGetMapScheme(0).GetColour(1.0f * k / kLevels));
    // A cell's level is its whole distance from cell 0, wrapped at 80 so that it is a valid index
    // into the colours. Cell 60,080 is row 60, column 80: distance 100, level 20.
    for (int i = 0; i < kCells * kCells; ++i)
        cells.levels.push_back(static_cast<int>(std::hypot(i / kCells, i % kCells)) % kLevels);
    return cells;
}

void RepaintColourMap(benchmark::State& state) {
    Screen screen;
    vzPlotraneW chart = ChartOn(screen);
    chart.FillCells(Rings());
    for (auto _ : state) chart.DoPaint(&screen.dc);
}
BENCHMARK(RepaintColourMap)->Unit(benchmark::kMillisecond);

void ToolkitScaledImage(benchmark::State& state) {
    const vzCellImage cells = Rings();
    Screen screen;
    wxGraphicsContext& context = *screen.dc.GetGraphicsContext();
    wxImage image(kCells, kCells);
    for (auto _ : state) {
        // Looks up the colours by hand, three bytes to a pixel. This and the making of the bitmap
        // are timed, since a map drawn by the toolkit alone needs both.
        for (int i = 0; i < kCells * kCells; ++i)
            std::memcpy(image.GetData() + 3 * i, &cells.colours[cells.levels[i]], 3);
        context.DrawBitmap(context.CreateBitmapFromImage(image), 0, 0, kWidth, kHeight);
    }
}
BENCHMARK(ToolkitScaledImage)->Unit(benchmark::kMillisecond);

}  // namespace
