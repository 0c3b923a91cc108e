// The Lorentzian gain of one cell, from the splines of a table over temperature and density. The aim: under 0.2 us.
// Beside it, the sum of the Lorentzians alone, without the splines.

#include <benchmark/benchmark.h>

#include <cmath>

#include "wx/tdtw/gain/lorentztable.h"

namespace {

constexpr double kCellLength = 10;  // um

LorentzTable SmoothTable() {
    LorentzTable table{EvenlySpaced(20, 80, 4), EvenlySpaced(0, 8e6, 30), {}};
    for (const double T : table.temperatures) {
        for (const double N : table.densities) {
            const double gain = 1e-4 * std::log((N + 3e5) / (1.4e6 + 1e4 * T));
            table.spectra.push_back({gain, {{{-5e-5, 2, 2.2}, {-3e-5, 1.5, -1.9}, {gain / 10, 3, N / 4e7}}}});
        }
    }
    return table;
}

/// Neighbouring cells differ a little.
double NextDensity(double N) {
    return N < 6e6 ? N + 1e4 : 1e6;
}

void GainOfACell(benchmark::State& state) {
    const LorentzSplines splines(SmoothTable());
    double N = 1e6;
    for (auto _ : state) {
        const LorentzSpectrum spectrum = splines.At(33, N = NextDensity(N));
        benchmark::DoNotOptimize(spectrum.background + LorentzSumGain(spectrum.terms, 0.1, kCellLength));
    }
}

void LorentziansAlone(benchmark::State& state) {
    const LorentzSpectrum spectrum = LorentzSplines(SmoothTable()).At(33, 3e6);
    double N = 1e6;
    for (auto _ : state)
        benchmark::DoNotOptimize(LorentzSumGain(spectrum.terms, (N = NextDensity(N)) / 4e7, kCellLength));
}

BENCHMARK(GainOfACell);
BENCHMARK(LorentziansAlone);

}  // namespace
