// The effective-index solver on a ridge with a rounded flank: 60 different slices of 9 layers, 10 modes of both
// polarisations. It should take less than 50 ms, and less than 1 ms when nothing has changed.

#include <benchmark/benchmark.h>

#include <array>
#include <cmath>
#include <vector>

#include "common/numbers/constants.h"
#include "common/text/ktstring.h"
#include "support/scriptedprogram.h"
#include "wx/wglib/slab/slabsolver.h"

// Solves for the modes of layered slices, through statements on a whole ridge guide and directly
// on one slice. AddRidge builds the guide in a ScriptedProgram, and its two benchmarks repeat
// e.update() with and without a changed wavelength. OneSlice calls the slab solver with the same
// layers, while OneSliceOnAGrid passes them as a tridiagonal matrix to this LAPACK routine. The
// two report an effective index, so that their results can be compared beside their times. Being
// Fortran, the routine takes its arguments by reference, with the lengths of the two character
// arguments at the end.
extern "C" void dstebz_(const char& range, const char& order, const int& n, const double& low, const double& high,
                        const int& first, const int& last, const double& tolerance, const double* diagonal,
                        const double* beside, int* found, int* blocks, double* values, int* blockOf, int* splits,
                        double* work, int* intWork, int* info, std::size_t = 1, std::size_t = 1);

namespace {

constexpr int kSlices = 60, kModes = 10;
// The vacuum wavenumber at a wavelength of 1.55 um, about 4.054 per um.
constexpr double kK0 = physics::kTwoPi / 1.55;

struct Layer {
    double size;
    double index;
};
constexpr std::array<Layer, 9> kLayers{
    {{3, 3.17}, {0.1, 3.35}, {0.008, 3.55}, {0.01, 3.35}, {0.008, 3.55}, {0.1, 3.35}, {1.8, 3.17}, {0.2, 3.3}, {1, 1}}};

void AddRidge(ScriptedProgram& program) {
    program.Do("p.addsubnode(rwguideNode,G); Ref& g = p.findnode(G); Ref& e = g.evlist; e.svp.solvid=6");
    for (int s = 1; s <= kSlices; ++s) {
        // The etch is least near slice 30, about 1.001, and rises to about 2.895 at slice 1. As
        // the centre is 30.3 and not a whole or half number, no two slices lie equally far from it
        // and each has its own depth.
        const double etch = 1 + 1.9 * (1 - std::exp(-std::pow((s - 30.3) / 12, 2)));
        program.Do(ktFormat("g.insertslice(%d); g.slices[%d].width=0.2; g.slices[%d].etch=%g", s, s, s, etch).Str());
        for (int i = 1; const auto& [size, index] : kLayers) {
            // Built before i is advanced in the statement below, so the path and the inserted
            // layer have the same number.
            const std::string layer = ktFormat("g.slices[%d].layers[%d]", s, i).Str();
            program.Do(ktFormat("g.slices[%d].insertlayer(%d); %s.size=%g", s, i++, layer.c_str(), size).Str());
            for (const char* component : {"11", "22", "33"})
                program.Do(ktFormat("%s.nr%s=%g", layer.c_str(), component, index).Str());
        }
    }
}

void SixtySlicesAtANewWavelength(benchmark::State& state) {
    ScriptedProgram program;
    AddRidge(program);
    double lambda = 1.55;
    // Every pass has a wavelength not solved before. Nine decimals are needed to show the step: %g
    // would print 1.55 for 1.550001 and the statement would change nothing.
    for (auto _ : state) program.Do(ktFormat("e.svp.lambda=%.9f; e.update()", lambda += 1e-6).Str());
    state.counters["modes"] = program.Number("e.nevals()");
}
BENCHMARK(SixtySlicesAtANewWavelength)->Unit(benchmark::kMillisecond);

void SixtySlicesUnchanged(benchmark::State& state) {
    ScriptedProgram program;
    AddRidge(program);
    // The first update does the solving, so the loop finds everything up to date.
    program.Do("e.update()");
    for (auto _ : state) program.Do("e.update()");
}
BENCHMARK(SixtySlicesUnchanged)->Unit(benchmark::kMillisecond);

/// Exact eigenvalues, with their fields.
void OneSlice(benchmark::State& state) {
    SlabStack slab{{}, {}, {}, kK0};
    // The solver is given the squares of the indices, one for each of two directions that are
    // equal here.
    for (const auto& [size, index] : kLayers) slab.layers.push_back({size, index * index, index * index});
    std::vector<wgEvswg> modes;
    for (auto _ : state) calcRealSWGModes(slab, modes, SlabPolarisation::kTE, kModes);
    state.counters["index"] = std::sqrt(modes[0].betaSquared.real()) / kK0;
}
BENCHMARK(OneSlice)->Unit(benchmark::kMicrosecond);

/// The eigenvalues alone, to five digits, by LAPACK on a grid of 2 nm.
void OneSliceOnAGrid(benchmark::State& state) {
    constexpr double kStep = 0.002;
    std::vector<double> diagonal;
    // The wave equation in finite differences: k0^2 n^2 - 2/h^2 on the diagonal and 1/h^2 beside
    // it, with beta squared as the eigenvalue. A layer of 0.008 um gets 4 points and the whole
    // stack 3113. Rounding matters, as size / kStep may fall just short of a whole number.
    for (const auto& [size, index] : kLayers)
        diagonal.insert(diagonal.end(), std::lround(size / kStep), std::pow(kK0 * index, 2) - 2 / (kStep * kStep));
    const int n = static_cast<int>(diagonal.size());
    std::vector<double> beside(n, 1 / (kStep * kStep)), values(n), work(4 * n);
    std::vector<int> blockOf(n), splits(n), intWork(3 * n);
    int found = 0, blocks, info;
    for (auto _ : state) {
        // 'I' selects eigenvalues by their number and 'E' sorts those of the whole matrix in
        // ascending order. The ten largest are therefore numbers n - 9 to n, and the two zeros for
        // a range of values are ignored.
        dstebz_('I', 'E', n, 0, 0, n - kModes + 1, n, 1e-6, diagonal.data(), beside.data(), &found, &blocks,
                values.data(), blockOf.data(), splits.data(), work.data(), intWork.data(), &info);
    }
    // The last value found is the largest beta squared, which is that of the fundamental mode.
    state.counters["index"] = std::sqrt(values[found - 1]) / kK0;
}
BENCHMARK(OneSliceOnAGrid)->Unit(benchmark::kMicrosecond);

}  // namespace
