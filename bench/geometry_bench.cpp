// Constant coordinates of placements and shapes beside plain doubles, and the mapping of points beside its formula.

#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "common/geometry/placement.h"
#include "common/geometry/polygonshapes.h"
#include "common/geometry/simpleshapes.h"

namespace {

constexpr int kCount = 100;

/// Adds up one number of each of many objects.
template <class Object>
void SumOver(benchmark::State& state, const Object& object, auto read) {
    std::vector<Object> objects(kCount, object);
    for (auto _ : state) {
        benchmark::DoNotOptimize(objects.data());
        double sum = 0;
        for (const Object& each : objects) sum += read(each);
        benchmark::DoNotOptimize(sum);
    }
    state.SetItemsProcessed(state.iterations() * kCount);
}

void ReadPlainDouble(benchmark::State& state) {
    SumOver(state, 1.5, [](double x) { return x; });
}
BENCHMARK(ReadPlainDouble);

void ReadPlacementCoordinate(benchmark::State& state) {
    SumOver(state, KTPlacement(1.5, 2, 30, 0), [](const KTPlacement& p) { return p.z.GetValue(); });
}
BENCHMARK(ReadPlacementCoordinate);

void ReadShapeWidth(benchmark::State& state) {
    SumOver(state, KTRectangle(1.5, 2), [](const KTRectangle& r) { return r.width.GetValue(); });
}
BENCHMARK(ReadShapeWidth);

void MapPointByFormula(benchmark::State& state) {
    struct Frame {
        double cosine, sine, x, y;
    };
    SumOver(state, Frame{std::sqrt(0.75), 0.5, 1.5, 2},
            [](const Frame& f) { return (f.cosine * 3 - f.sine * 4 + f.x) * (f.sine * 3 + f.cosine * 4 + f.y); });
}
BENCHMARK(MapPointByFormula);

void MapPointByPlacement(benchmark::State& state) {
    SumOver(state, KTPlacement(1.5, 2, 30, 0), [](const KTPlacement& placement) {
        const PointT<double> p = placement.ToAbs({3, 4});
        return p.x * p.y;
    });
}
BENCHMARK(MapPointByPlacement);

void ParsePolygonText(benchmark::State& state) {
    const KTString text = KTPolygon(KTRegularPolygon(static_cast<int>(state.range())).GetVertices()).getDefString();
    for (auto _ : state) benchmark::DoNotOptimize(KTShape::ParseShape(text));
    state.SetItemsProcessed(state.iterations() * state.range());
}
BENCHMARK(ParsePolygonText)->Arg(100)->Arg(10000);

}  // namespace
