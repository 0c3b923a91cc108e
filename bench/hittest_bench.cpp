// Hit tests and selection queries among many objects of twelve corners, beside asking every object. Needs a display.

#include <benchmark/benchmark.h>
#include <wx/frame.h>

#include <cmath>
#include <numbers>
#include <random>

#include "common/geometry/rectangles.h"
#include "common/geometry/vectors.h"
#include "common/polygons/outline.h"
#include "toolkit.h"
#include "ui/canvas/uicanvas.h"
#include "ui/canvas/uilayer.h"

namespace {

using Point = PointT<double>;

// A twelve-cornered object that answers hit tests exactly from its outline and draws nothing. Its
// corners lie 0.4 from the centre, and the field sets centres 1 apart, so neighbours never touch.
class Dodecagon : public UICObject {
public:
    explicit Dodecagon(const Point& centre) {
        for (int corner = 0; corner < 12; ++corner)
            outline_.append(ktGetPointAlong(centre, ktPolarToCartesian(1, corner * std::numbers::pi / 6), 0.4));
    }

    void Draw(uiDrawOptions&) override {}
    bool Contains(const Point& point) const override { return ktPolygonContains(outline_, point); }
    RectT<double> getBoundingRect() const override { return ktGetPolygonBoundingRect(outline_); }
    double getBoundingCircle() const override { return 0; }

private:
    ktOutline outline_;
};

/// A canvas with a square field of objects, all in view.
struct Field {
    // The root is cut to a whole number: 10,000 gives 100 a side, but 100,000 gives 316 and so
    // 99,856 objects.
    explicit Field(const benchmark::State& state) : side(static_cast<int>(std::sqrt(state.range(0)))) {
        canvas->setUsrRect(RectT<double>(0, side, side, 0));
        canvas->CreateDefaultLayers();
        // Fills the square row by row: with a side of 100, object 205 is centred on (5, 2). The
        // layers have to exist before anything goes into layer 1.
        for (int i = 0; i < side * side; ++i) canvas->AddObject(new Dodecagon(Point(i % side, i / side)), 1, true);
    }

    Point AnyPoint() {
        std::uniform_real_distribution<double> coordinate(0, side);
        return {coordinate(random), coordinate(random)};
    }
    // Such a polygon covers 3 * 0.4² = 0.48 of its unit square, so about half of the points hit
    // nothing.
    bool Hit() {
        uiObjRef found;
        return canvas->FindObject(found, AnyPoint());
    }

    const int side;
    std::mt19937 random;
    wxFrame frame{nullptr, wxID_ANY, ""};
    // Declared after the frame because it takes its address. As a child window it is destroyed
    // with the frame and needs no delete.
    uiCanvas* canvas = new uiCanvas(&frame, wxDefaultPosition, wxSize(1200, 900), 0, false);
};

void HitTest(benchmark::State& state) {
    // The toolkit must be running before the field creates its frame.
    StartToolkit();
    Field field(state);
    for (auto _ : state) benchmark::DoNotOptimize(field.Hit());
}

/// As in a drag: one object has changed since the last test.
void HitTestAfterAChange(benchmark::State& state) {
    StartToolkit();
    Field field(state);
    UICObject* dragged = field.canvas->getLayer(1).getObject(1);
    for (auto _ : state) {
        // The object keeps its place and only reports a change, so the time is that of the
        // notification and the search following it.
        field.canvas->InvalidateRect(dragged->getInvalidateRect());
        dragged->ReportChange();
        benchmark::DoNotOptimize(field.Hit());
    }
}

void HitTestAskingEveryObject(benchmark::State& state) {
    StartToolkit();
    Field field(state);
    for (auto _ : state) {
        const Point point = field.AnyPoint();
        // Stops at the first object that contains the point; a miss asks all of them.
        benchmark::DoNotOptimize(std::ranges::any_of(field.canvas->getLayer(1).getObjects(),
                                                     [&](const UICObject* object) { return object->Contains(point); }));
    }
}

void CountSelected(benchmark::State& state) {
    StartToolkit();
    Field field(state);
    field.canvas->getLayer(1).getObject(1)->Select();
    for (auto _ : state) benchmark::DoNotOptimize(field.canvas->GetNumPartSelectedObjects());
}

}  // namespace

BENCHMARK(HitTest)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMicrosecond);
BENCHMARK(HitTestAfterAChange)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMicrosecond);
BENCHMARK(HitTestAskingEveryObject)->Arg(10'000)->Unit(benchmark::kMicrosecond);
BENCHMARK(CountSelected)->Arg(10'000)->Unit(benchmark::kMicrosecond);
