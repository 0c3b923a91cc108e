// Spline look-up against a binary search, and material queries against the bare formula.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <random>

#include "common/files/ktfiles.h"
#include "common/materials/materbase.h"
#include "ktnr/functions/ktspline.h"

namespace {

/// Runs the function over arguments from 0 to 1 in random order.
template <class Function>
void Sweep(benchmark::State& state, Function function) {
    // The arguments are drawn before the loop, so the generator is not timed, and the fixed seed
    // gives every function the same sequence. The index wraps round after 4096 calls.
    std::mt19937 random(1);
    std::array<double, 4096> arguments;
    std::ranges::generate(arguments, [&] { return std::generate_canonical<double, 53>(random); });
    std::size_t i = 0;
    for (auto _ : state) benchmark::DoNotOptimize(function(arguments[i++ % arguments.size()]));
}

std::vector<CSplineData> SineTable(long size) {
    std::vector<CSplineData> points;
    // Spreads x evenly from 0 to exactly 1, both ends included, which takes at least two points.
    // With 10 points the step is 1/9.
    for (long i = 0; i < size; ++i) points.push_back({i / (size - 1.0), std::sin(i)});
    return points;
}

void SplineValue(benchmark::State& state) {
    const auto points = SineTable(state.range(0));
    const CSpline spline(points.data(), static_cast<int>(points.size()), "sine", false);
    Sweep(state, [&](double x) { return spline.CalcY1(x); });
}
BENCHMARK(SplineValue)->Arg(10)->Arg(1000)->Arg(100000);

void BinarySearchAlone(benchmark::State& state) {
    const auto points = SineTable(state.range(0));
    // The last x is 1 and no argument lies above it, so the search always finds an entry to read.
    Sweep(state, [&](double x) { return std::ranges::lower_bound(points, x, {}, &CSplineData::x)->y1; });
}
BENCHMARK(BinarySearchAlone)->Arg(10)->Arg(1000)->Arg(100000);

void BareSellmeier(benchmark::State& state) {
    Sweep(state, [](double t) {
        // Wavelengths run from 1.2 to 2.2, so the square stays between 1.44 and 4.84, far from all
        // three poles.
        const double l2 = (1.2 + t) * (1.2 + t);
        return std::sqrt(1 + 0.6961663 * l2 / (l2 - 0.00467915) + 0.4079426 * l2 / (l2 - 0.01351206) +
                         0.8974794 * l2 / (l2 - 97.934003));
    });
}
BENCHMARK(BareSellmeier);

KTString WriteDatabase(const char* keywords, long materials) {
    // Registered before any loading, so that the materials read are created as MaterB. The stream
    // closes on return, which puts the whole text on disk before the caller loads it.
    Materbase::setNewMaterFn([](const char* name) { return new MaterB(name); });
    const KTString path = ktGetTempFileName("materials");
    std::ofstream file(path.Str());
    file << "<materbase(2.21)>\n";
    for (long i = 0; i < materials; ++i) file << "BEGIN M" << i << "\n" << keywords << "\nEND\n";
    return path;
}

void Index(benchmark::State& state, const char* keywords) {
    const KTString path = WriteDatabase(keywords, 1);
    Materbase* database = LoadMaterbase(path);
    std::remove(path);
    // The reference belongs to the database, so the database is released only after the sweep.
    // `at` throws if no material was read.
    const MaterB& material = *database->maters.at(0);
    Sweep(state, [&](double t) { return material.nr(0.2, 1.2 + t, 25); });
    database->UnRef();
}
BENCHMARK_CAPTURE(Index, Constant, "RIX_POLYL 1 3.2");
BENCHMARK_CAPTURE(Index, Sellmeier, "ANAL_SILICA1 25 0");
BENCHMARK_CAPTURE(Index, AlGaAs, "ANAL_ALGAAS 25 0");
BENCHMARK_CAPTURE(Index, Gold, "ANAL_GOLD");
BENCHMARK_CAPTURE(Index, Formula, "RIX_EXPRESSION \"3.2 + 0.1*x - 0.05*(lambda-1.55)\"");

void LoadDatabase(benchmark::State& state) {
    const KTString path = WriteDatabase("RIX_POLYL 2 3.2 -0.1\nLAMBDA_REF 1.55\nMATLOSS_POLYX 1 5", state.range(0));
    // Each iteration reads the whole file again and releases the result at once, so databases do
    // not pile up.
    for (auto _ : state) LoadMaterbase(path)->UnRef();
    std::remove(path);
}
BENCHMARK(LoadDatabase)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
