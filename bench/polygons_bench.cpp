/*
 * Times the union, intersection and difference of two outlines built to cross each other, and the
 * cutting of many holes into one plate. The pairs of outlines are made before the timed loop, and
 * one ktOutlineSet takes the result of pass after pass. Gears of growing size also feed a fit of
 * time against vertices.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <numbers>

#include "common/polygons/booleans.h"

namespace {

/// A circle with a rippled edge.
ktOutline Gear(int vertices, double centreX) {
    ktOutline gear;
    for (int i = 0; i < vertices; ++i) {
        // 50 ripples to a turn. With 10 or 100 vertices each one falls on a zero of the sine, so
        // the ripples show only from 1,000 vertices, 20 to a ripple.
        const double angle = 2 * std::numbers::pi * i / vertices, radius = 100 + 3 * std::sin(50 * angle);
        gear.append({centreX + radius * std::cos(angle), radius * std::sin(angle)});
    }
    return gear;
}

template <auto Operation>
void TwoGears(benchmark::State& state) {
    const ktOutline a = Gear(int(state.range()), 0), b = Gear(int(state.range()), 7);
    ktOutlineSet out;
    for (auto _ : state) benchmark::DoNotOptimize(Operation(out, a, b, 1e-5));
    state.SetComplexityN(state.range());
}
BENCHMARK(TwoGears<ktAddPolygons>)->RangeMultiplier(10)->Range(10, 100'000)->Complexity();
BENCHMARK(TwoGears<ktIntersectPolygons>)->Arg(4)->Arg(10'000);
BENCHMARK(TwoGears<ktSubtractPolygons>)->Arg(10'000);

/// Teeth of unlike heights on a common base, all of which a horizontal line meets at once.
ktOutline Grating(int vertices, double x, double y) {
    ktOutline grating{{x + vertices / 2, y - 1}, {x, y - 1}};
    // Each tooth adds four points and moves x on by 2, so 1,000 vertices give 250 teeth over a
    // base 500 wide.
    for (int tooth = 0; tooth < vertices / 4; ++tooth, x += 2) {
        const double top = y + 10 + std::sin(tooth);
        for (const PointT<double> p : {PointT<double>(x, top), {x + 1, top}, {x + 1, y}, {x + 2, y}}) grating.append(p);
    }
    return grating;
}

template <auto Operation>
void TwoGratings(benchmark::State& state) {
    const ktOutline a = Grating(int(state.range()), 0, 0), b = Grating(int(state.range()), 0.5, 3);
    ktOutlineSet out;
    for (auto _ : state) benchmark::DoNotOptimize(Operation(out, a, b, 1e-5));
}
BENCHMARK(TwoGratings<ktAddPolygons>)->Arg(1000)->Arg(10'000);
BENCHMARK(TwoGratings<ktSubtractPolygons>)->Arg(1000)->Arg(10'000);

void HolesInAPlate(benchmark::State& state) {
    for (auto _ : state) {
        // Made anew in each pass, as the 400 triangles, 20 by 20, are cut from the same plate one
        // after the other.
        ktOutlineSet plate{{{0, 0}, {100, 0}, {100, 100}, {0, 100}}};
        for (double x = 2; x < 100; x += 5)
            for (double y = 2; y < 100; y += 5) ktSubtractPolygon(plate, {{x, y}, {x + 2, y}, {x + 1, y + 2}}, 1e-5);
    }
}
BENCHMARK(HolesInAPlate)->Unit(benchmark::kMillisecond);

}  // namespace
