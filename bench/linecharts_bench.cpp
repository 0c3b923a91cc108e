// Line charts on a canvas of 1200 x 900, beside the toolkit drawing the same points. Needs a display.

#include <benchmark/benchmark.h>
#include <wx/dcmemory.h>
#include <wx/image.h>

#include <random>

#include "toolkit.h"
#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/lines/vzchart.h"

namespace {

// Times the chart widgets with a million points: full repaints, replots, selection, and a live
// chart growing point by point. The toolkit's own line drawing of the same signal serves as the
// yardstick. The signal carries fifty peaks of a single sample, and after the repaints the picture
// is searched for them, so a fast drawing that skips samples shows up in the counter.
constexpr int kWidth = 1200, kHeight = 900, kPoints = 1'000'000, kPeaks = 50;

// Starts the toolkit and the chart library before creating the frame, and the frame before the
// canvas inside it. The canvas is a child window, so it goes when the frame is deleted.
struct Window {
    static wxFrame* Frame() {
        StartToolkit();
        vzInitialise(nullptr, nullptr);
        return new wxFrame(nullptr, wxID_ANY, "Chart");
    }

    std::unique_ptr<wxFrame> frame{Frame()};
    vzCanvas& canvas = *new vzCanvas(frame.get(), kWidth, kHeight);
};

int PeakIndex(int n) {
    // From 10,007 in steps of 20,000, so the last of the fifty is 990,007 and stays within the
    // signal.
    return 10'007 + n * (kPoints / kPeaks);
}

/// A noisy wave with peaks of one sample each.
struct Signal {
    Signal() {
        std::mt19937 random;
        std::uniform_real_distribution<float> noise(-0.2f, 0.2f);
        // Wave and noise together stay within 0.5 of zero, so the peaks at 0.9 stand clear of
        // them.
        for (int i = 0; i < kPoints; ++i) x[i] = i, y[i] = 0.3f * std::sin(i * 1e-4f) + noise(random);
        for (int n = 0; n < kPeaks; ++n) y[PeakIndex(n)] = 0.9f;
    }

    std::vector<float> x = std::vector<float>(kPoints), y = x;
};

struct BigChart : Window {
    explicit BigChart(int lineStyle = vzChartAxis::kSolid) {
        const Signal signal;
        chart.SetXData(signal.x.data(), "time");
        chart.SetYData(signal.y.data(), "signal");
        chart.YAxis(1).SetLimits("-1", "1");
        chart.YAxis(1).lineStyle = lineStyle;
        chart.Plot();
        canvas.InsertWidget(&chart, true, 0);
    }

    int PeaksShown() {
        const wxImage image = canvas.GetPicture().ConvertToImage();
        int shown = 0;
        for (int n = 0; n < kPeaks; ++n) {
            const PointT<int> tip = chart.ToChartWicPt({static_cast<double>(PeakIndex(n)), 0.9}, 1);
            // Scales chart units to pixels and looks one row below the tip. The darkest of three
            // neighbouring pixels decides, which allows for a column of rounding.
            const int x = tip.x * kWidth / chart.UnitWidth(), y = tip.y * kHeight / chart.UnitHeight() + 1;
            shown += std::min({image.GetRed(x - 1, y), image.GetRed(x, y), image.GetRed(x + 1, y)}) < 100;
        }
        return shown;
    }

    vzChartW& chart = *new vzChartW(0, kPoints - 1);
};

/// As after a change of size: nothing of the old picture serves.
void RepaintMillionPoints(benchmark::State& state) {
    BigChart big(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        big.canvas.DiscardPicture();
        big.canvas.GetPicture();
    }
    state.counters["peaks_lost"] = kPeaks - big.PeaksShown();
}
BENCHMARK(RepaintMillionPoints)->ArgName("dashed")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

/// As after a zoom or a dialog.
void ReplotMillionPoints(benchmark::State& state) {
    BigChart big;
    for (auto _ : state) {
        big.chart.Redraw();
        big.canvas.GetPicture();
    }
}
BENCHMARK(ReplotMillionPoints)->Unit(benchmark::kMillisecond);

void SelectAmongMillionPoints(benchmark::State& state) {
    BigChart big;
    for (auto _ : state) big.chart.OnLeftDown(big.chart.ToChartWicPt({0.5, 0}, 1)), big.chart.SelectDataset(1);
}
BENCHMARK(SelectAmongMillionPoints)->Unit(benchmark::kMillisecond);

void ToolkitMillionPoints(benchmark::State& state) {
    // A million is a multiple of 200, so the last piece ends exactly at the last point.
    constexpr int kPiece = 200;
    StartToolkit();
    const Signal signal;
    std::vector<wxPoint> points;
    for (int i = 0; i < kPoints; ++i)
        points.emplace_back(1LL * i * kWidth / kPoints, wxRound((1 - signal.y[i]) * kHeight / 2));
    wxBitmap picture(kWidth, kHeight, 24);
    wxMemoryDC dc(picture);
    for (auto _ : state)
        for (int first = 0; first < kPoints; first += kPiece) dc.DrawLines(kPiece, &points[first]);
}
BENCHMARK(ToolkitMillionPoints)->Iterations(1)->Unit(benchmark::kMillisecond);

/// One more point, and the picture brought up to date.
void GrowLiveChart(benchmark::State& state) {
    Window window;
    auto* chart = new vzPlotraneW;
    window.canvas.InsertWidget(chart, true, 0);
    chart->SetXAxis(0, kPoints, 0, "time", 0, 0);
    chart->SetYAxis(-1, 1, 0, "signal", 0, 0);
    const Signal signal;
    int i = 0;
    for (; i < state.range(0); ++i) chart->Draw(i, signal.y[i], 0);
    // Draws the points already there, so the first timed iteration does not pay for them.
    window.canvas.GetPicture();
    for (auto _ : state) {
        chart->Draw(i, signal.y[i], 0), ++i;
        window.canvas.GetPicture();
    }
}
// The fixed number of iterations keeps the index inside the signal: 900,000 + 20,000 is below the
// million points.
BENCHMARK(GrowLiveChart)->ArgName("after")->Arg(1)->Arg(900'000)->Iterations(20'000)->Unit(benchmark::kMicrosecond);

}  // namespace
