// Constant coordinates of placements and shapes beside plain doubles, and the mapping of points beside its formula.

#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "common/geometry/placement.h"
#include "common/geometry/polygonshapes.h"
#include "common/geometry/simpleshapes.h"

namespace {

// Measures what it costs to read a number from a geometry object when it is a constant, by running
// one loop over a hundred equal objects, with plain doubles as the baseline. The same loop
// compares mapping a point through a placement with the written-out rotation and shift. Parsing a
// polygon's text is timed on its own.
constexpr int kCount = 100;

enum Use { kOneByOne, kSummed };

/// Reads one number of each of many objects. Summing shows a cost beside the read itself: a loop that may have to
/// evaluate an expression keeps its running sum in memory.
template <class Object>
void ReadAll(benchmark::State& state, Use use, const Object& object, auto read) {
    std::vector<Object> objects(kCount, object);
    for (auto _ : state) {
        // Hands the array to the compiler as possibly changed, so that the values are read again
        // in each iteration instead of being folded into one result.
        benchmark::DoNotOptimize(objects.data());
        if (use == kOneByOne) {
            for (const Object& each : objects) benchmark::DoNotOptimize(read(each));
        } else {
            double sum = 0;
            for (const Object& each : objects) sum += read(each);
            benchmark::DoNotOptimize(sum);
        }
    }
    // Counts objects rather than passes, so the rate is that of a single read.
    state.SetItemsProcessed(state.iterations() * kCount);
}

void ReadPlainDouble(benchmark::State& state, Use use) {
    ReadAll(state, use, 1.5, [](double x) { return x; });
}
BENCHMARK_CAPTURE(ReadPlainDouble, OneByOne, kOneByOne);
BENCHMARK_CAPTURE(ReadPlainDouble, Summed, kSummed);

void ReadPlacementCoordinate(benchmark::State& state, Use use) {
    ReadAll(state, use, KTPlacement(1.5, 2, 30, 0), [](const KTPlacement& p) { return p.z.GetValue(); });
}
BENCHMARK_CAPTURE(ReadPlacementCoordinate, OneByOne, kOneByOne);
BENCHMARK_CAPTURE(ReadPlacementCoordinate, Summed, kSummed);

void ReadShapeWidth(benchmark::State& state, Use use) {
    ReadAll(state, use, KTRectangle(1.5, 2), [](const KTRectangle& r) { return r.width.GetValue(); });
}
BENCHMARK_CAPTURE(ReadShapeWidth, OneByOne, kOneByOne);
BENCHMARK_CAPTURE(ReadShapeWidth, Summed, kSummed);

void MapPointByFormula(benchmark::State& state) {
    struct Frame {
        double cosine, sine, x, y;
    };
    // The cosine and sine of 30 degrees are computed beforehand, leaving only arithmetic in the
    // loop. The point (3, 4) goes to about (2.098, 6.964), and the product 14.61 uses both
    // coordinates, so neither can be dropped.
    ReadAll(state, kOneByOne, Frame{std::sqrt(0.75), 0.5, 1.5, 2},
            [](const Frame& f) { return (f.cosine * 3 - f.sine * 4 + f.x) * (f.sine * 3 + f.cosine * 4 + f.y); });
}
BENCHMARK(MapPointByFormula);

void MapPointByPlacement(benchmark::State& state) {
    ReadAll(state, kOneByOne, KTPlacement(1.5, 2, 30, 0), [](const KTPlacement& placement) {
        const PointT<double> p = placement.ToAbs({3, 4});
        return p.x * p.y;
    });
}
BENCHMARK(MapPointByPlacement);

void ParsePolygonText(benchmark::State& state) {
    const KTString text = KTPolygon(KTRegularPolygon(static_cast<int>(state.range())).GetVertices()).getDefString();
    for (auto _ : state) benchmark::DoNotOptimize(KTShape::ParseShape(text));
    // Counted in corners, so the rates for 100 and 10000 agree if parsing grows linearly.
    state.SetItemsProcessed(state.iterations() * state.range());
}
BENCHMARK(ParsePolygonText)->Arg(100)->Arg(10000);

}  // namespace
