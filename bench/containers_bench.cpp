// Element i of a list or an array in constant time: scattered reads, beside the same reads of a std::vector.

#include <benchmark/benchmark.h>

#include "common/containers/ktcontainers.h"

namespace {

/// The size must be a power of two.
void ReadScattered(benchmark::State& state, const auto& container, int firstIndex) {
    const int mask = static_cast<int>(state.range(0)) - 1;
    int offset = 0;
    for (auto _ : state) {
        offset = (offset + 7919) & mask;
        double value = container[firstIndex + offset];
        benchmark::DoNotOptimize(value);
    }
}

void VectorElement(benchmark::State& state) {
    ReadScattered(state, std::vector<double>(state.range(0)), 0);
}

void ListElement(benchmark::State& state) {
    List<double> list;
    while (list.size() < state.range(0)) list.append(0);
    ReadScattered(state, list, 1);
}

void Array1dElement(benchmark::State& state) {
    ReadScattered(state, Array1d<double>(1, static_cast<int>(state.range(0))), 1);
}

void ChunkedArrayElement(benchmark::State& state) {
    ktDoubleArray array;
    while (array.size() < state.range(0)) array.Add(0);
    ReadScattered(state, array, 0);
}

BENCHMARK(VectorElement)->Arg(16)->Arg(16384);
BENCHMARK(ListElement)->Arg(16)->Arg(16384);
BENCHMARK(Array1dElement)->Arg(16)->Arg(16384);
BENCHMARK(ChunkedArrayElement)->Arg(16)->Arg(16384);

}  // namespace
