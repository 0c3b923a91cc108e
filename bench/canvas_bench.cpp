// Repainting a canvas of twelve-cornered objects, beside the toolkit drawing the same polygons; and a rubber band over
// it. Needs a display.

#include <benchmark/benchmark.h>
#include <wx/app.h>
#include <wx/dcmemory.h>
#include <wx/frame.h>

#include <cmath>
#include <numbers>
#include <random>

#include "common/geometry/rectangles.h"
#include "toolkit.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uicrectangle.h"
#include "ui/canvas/uilayer.h"

namespace {

// Times how fast a uiCanvas repaints itself and follows a dragged mouse. Scene opens a frame,
// fills layer 1 of its canvas with a square of Dodecagon objects, sets the part in view and paints
// once, so the timed loops start from a painted window. The loops then call RefreshNow or send
// mouse events through Scene::Mouse. RepaintByToolkit takes the same corners from the same layer
// but draws them into a bitmap with plain toolkit calls, as the yardstick.
constexpr int kCorners = 12;
const wxSize kWindowSize(1500, 920);

class Dodecagon : public UICRectangle {
public:
    Dodecagon(double x, double y) {
        // Corners lie 30 degrees apart on a radius of 0.4: corner 0 at (x + 0.4, y), corner 3 at
        // (x, y + 0.4). Objects one unit apart thus keep a gap of 0.2.
        for (int i = 0; i < kCorners; ++i) {
            const double angle = 2 * std::numbers::pi * i / kCorners;
            corners.append({x + 0.4 * std::cos(angle), y + 0.4 * std::sin(angle)});
        }
        // Must follow the loop, as the box is taken from the finished corners: an object at (0.5,
        // 0.5) gets 0.1 to 0.9 both ways.
        rect = ktGetPolygonBoundingRect(corners);
    }

    void Draw(uiDrawOptions& options) override {
        options.getDC()->SetPen(*wxBLACK_PEN);
        options.getDC()->SetBrush(*wxCYAN_BRUSH);
        options.UCS_DrawPolygon(corners);
    }

    List<PointT<double>> corners;
};

/// A square of `side` objects each way, of which a square of `sideInView` is shown.
struct Scene {
    Scene(int side, int sideInView) {
        StartToolkit();
        frame = std::make_unique<wxFrame>(nullptr, wxID_ANY, "Canvas", wxPoint(0, 0));
        canvas = new uiCanvas(frame.get(), wxDefaultPosition, wxDefaultSize, 0, false);
        canvas->CreateDefaultLayers();
        // The remainder gives the column and the integer division the row: with a side of 100,
        // object 250 is centred on (50.5, 2.5).
        for (int i = 0; i < side * side; ++i) canvas->AddObject(new Dodecagon(i % side + 0.5, i / side + 0.5), 1, true);
        canvas->setUsrRect(RectT<double>(0, side, side, 0));
        canvas->setZoomRect(RectT<double>(0, sideInView, sideInView, 0));
        frame->SetClientSize(kWindowSize);
        // The frame becomes active through events, so the loop below has to let them be handled
        // before the first paint.
        frame->Show();
        while (!frame->IsActive()) wxTheApp->Yield();
        canvas->RefreshNow(true);
    }

    // Hands the event straight to the canvas, with the left button held so that a motion counts as
    // a drag. Update then paints at once what the event made invalid, which brings that painting
    // into the measured time.
    void Mouse(wxEventType type, const wxPoint& position) const {
        wxMouseEvent event(type);
        event.SetPosition(position);
        event.SetLeftDown(true);
        canvas->ProcessWindowEvent(event);
        canvas->Update();
    }

    std::unique_ptr<wxFrame> frame;
    // Not owned here: the canvas is a child window, which the frame destroys along with itself.
    uiCanvas* canvas;
};

void Repaint(benchmark::State& state) {
    const Scene scene(state.range(0), state.range(1));
    for (auto _ : state) scene.canvas->RefreshNow(true);
}
// The pairs {10, 10} and {100, 10} both show 100 objects, out of 100 and of 10,000; {300, 10} has
// 90,000. Their difference is the cost of objects out of view.
BENCHMARK(Repaint)
    ->ArgNames({"side", "inView"})
    ->Args({100, 100})
    ->Args({100, 42})
    ->Args({10, 10})
    ->Args({100, 10})
    ->Args({300, 10})
    ->Unit(benchmark::kMillisecond);

void RepaintByToolkit(benchmark::State& state) {
    const Scene scene(100, 100);
    wxBitmap bitmap(kWindowSize);
    for (auto _ : state) {
        wxMemoryDC dc(bitmap);
        dc.SetBrush(*wxCYAN_BRUSH);
        // The cast below relies on Scene having put nothing but Dodecagons into layer 1.
        // Converting the corners to pixels is part of the measured time.
        for (const UICObject* object : scene.canvas->getLayer(1).getObjects()) {
            std::array<wxPoint, kCorners> pixels;
            std::ranges::transform(static_cast<const Dodecagon*>(object)->corners, pixels.begin(),
                                   [&](const auto& p) { return scene.canvas->ToDev(p.x, p.y); });
            dc.DrawPolygon(kCorners, pixels.data());
        }
    }
}
BENCHMARK(RepaintByToolkit)->Unit(benchmark::kMillisecond);

/// As the oscilloscope draws it: noise, with a million points across the window.
class Trace : public UICRectangle {
public:
    Trace() {
        constexpr int kPoints = 1'000'000;
        std::mt19937 random;
        std::uniform_real_distribution<double> noise(0.2, 0.8);
        // The factor 1.0 keeps the division from being an integer one, which would give 0 for
        // every point. x stays below 1, so the trace fits the one-unit scene.
        for (int i = 0; i < kPoints; ++i) points_.append({1.0 * i / kPoints, noise(random)});
        rect = ktGetPolygonBoundingRect(points_);
    }

    void Draw(uiDrawOptions& options) override {
        options.getDC()->SetPen(*wxBLUE_PEN);
        options.UCS_DrawCurve(points_);
    }

private:
    List<PointT<double>> points_;
};

void RepaintTrace(benchmark::State& state) {
    const Scene scene(1, 1);
    scene.canvas->AddObject(new Trace, 1, true);
    for (auto _ : state) scene.canvas->RefreshNow(true);
}
BENCHMARK(RepaintTrace)->Unit(benchmark::kMillisecond);

void RepaintOneObject(benchmark::State& state) {
    const Scene scene(100, 100);
    for (auto _ : state) {
        // This is the cell of the object centred on (50.5, 50.5). Its corners end at 50.1 and
        // 50.9, so no neighbour reaches into the rectangle.
        scene.canvas->InvalidateRect({50, 51, 51, 50});
        scene.canvas->RefreshNow(false);
    }
}
BENCHMARK(RepaintOneObject)->Unit(benchmark::kMillisecond);

void RubberBand(benchmark::State& state) {
    const Scene scene(state.range(0), state.range(0));
    // Selecting comes before the full repaint below, so drawing the selection for the first time
    // is not measured.
    if (state.range(1)) scene.canvas->getLayer(1).SelectAll();
    scene.canvas->SetZoomTool();
    scene.canvas->RefreshNow(true);
    // The press and a first short motion start the drag before the clock runs.
    scene.Mouse(wxEVT_LEFT_DOWN, {50, 50});
    scene.Mouse(wxEVT_MOTION, {60, 60});
    int step = 0;
    for (auto _ : state) {
        // Moves the pointer by a pixel a pass, from (1301, 751) up to (1399, 849) and back to
        // (1300, 750), so no event repeats the position before it and all stay within the window.
        step = (step + 1) % 100;
        scene.Mouse(wxEVT_MOTION, {1300 + step, 750 + step});
    }
}
BENCHMARK(RubberBand)
    ->ArgNames({"side", "selected"})
    ->Args({1, 0})
    ->Args({100, 0})
    ->Args({100, 1})
    ->Unit(benchmark::kMillisecond);

}  // namespace
