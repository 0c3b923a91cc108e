// One DFB laser on several meshes. The counters are its results, which belong to the device: a column may vary by the
// noise only. The times show what a finer mesh costs. All of it takes some ten minutes; --benchmark_filter=zstep:10
// runs the coarsest.

#include <benchmark/benchmark.h>

#include <bit>
#include <cmath>

#include "common/numbers/constants.h"
#include "support/scriptedcircuit.h"
#include "wx/tdtw/calculator/tdcalculator.h"

namespace {

/// With the ridge, the gratings and the quarter-wave shift of examples/dfb_laser.py, but all of the spontaneous
/// emission. `w` reads the power of one end.
void AddLaser(ScriptedCircuit& circuit, long cellLength, long coreCells) {
    circuit.AddRidgeGuide();
    const double period = 1.55 / (2 * circuit.Number("v.list[1].neff()"));
    for (int section : {1, 3}) {  // each drive is an object too
        circuit.AddGainSection(150, static_cast<int>(coreCells));
        circuit.Do(
            ktFormat("s.sponbetana=\"\"; Ref& k = s.insertcouplingparms(1); k.gperiod=%.17g; k.realkappa=(0.006,0);"
                     "Ref& i%d = d.addcurrdrive(1,%d,1); Ref& r%d = i%d.elecsig.insert(RAMP,1); r%d.tw=1000",
                     period, section, section, section, section, section)
                .Str());
    }
    circuit.Do(ktFormat("s.gratphaseshift=180; d.addlink(1,1,2,3,1); Ref& m = d.addmonitor(1,3,2); m.enablespecmeas=1;"
                        "Ref& w = m.instrumentlist.insert(facetP,1); w.responsetime=0.02; t.zstep=%ld",
                        cellLength)
                   .Str());
}

/// In mW, at so many mA.
double PowerAt(ScriptedCircuit& circuit, double current, double nanoseconds) {
    circuit.Do(ktFormat("r1.f2=%g; r3.f2=%g; t.totaltime=%g; t.run()", current / 2, current / 2, nanoseconds).Str());
    return circuit.MeanReading("w", 2);
}

/// The phase of a single line, from 2 ns on.
class LinePhase {
public:
    explicit LinePhase(const TDRunData& run) : step_(run.dt) {
        const auto& field = run.monitors[1].fields[0];
        phases_.push_back(0);
        for (auto k = static_cast<std::size_t>(2 / run.dt); k < field.size(); ++k)
            phases_.push_back(phases_.back() + std::arg(field[k] * std::conj(field[k - 1])));
    }

    /// In GHz.
    double GetDetuning() const { return phases_.back() / (phases_.size() - 1) / step_ / physics::kTwoPi; }
    /// In MHz. Its phase wanders off with the variance 2 pi * linewidth * time.
    double GetLinewidth() const {
        const double time = 0.5;  // ns: longer than a relaxation oscillation
        const auto steps = static_cast<std::size_t>(time / step_);
        const double drift = phases_.back() / (phases_.size() - 1) * steps;
        double variance = 0;
        for (std::size_t k = steps; k < phases_.size(); ++k)
            variance += std::pow(phases_[k] - phases_[k - steps] - drift, 2) / (phases_.size() - steps);
        return variance / (physics::kTwoPi * time) * 1e3;
    }

private:
    double step_;
    std::vector<double> phases_;
};

void LaserOnMesh(benchmark::State& state) {
    for (auto _ : state) {
        ScriptedCircuit circuit;
        AddLaser(circuit, state.range(0), state.range(1));
        const double emission = PowerAt(circuit, 5, 4);
        const double lower = PowerAt(circuit, 20, 4), power = PowerAt(circuit, 40, 40);
        const LinePhase line(circuit.At<TDCalculator>("t").runData);
        const auto samples = std::bit_ceil(static_cast<unsigned long>(163840 / state.range(0)));
        circuit.Do(ktFormat("a.tstart=3; a.fftsize1D=%lu; a.filterwidth=11; a.buildspectrum()", samples).Str());

        state.counters["uW at 5 mA"] = emission * 1e3;
        state.counters["threshold mA"] = 20 - lower * 20 / (power - lower);
        state.counters["mW at 40 mA"] = power;
        state.counters["line GHz"] = line.GetDetuning();
        state.counters["linewidth MHz"] = line.GetLinewidth();
        state.counters["smsr dB"] = circuit.Number("a.smsr");
    }
}
BENCHMARK(LaserOnMesh)
    ->ArgNames({"zstep", "cells"})
    ->Args({10, 16})
    ->Args({10, 32})
    ->Args({5, 16})
    ->Args({2, 16})
    ->Args({1, 16})
    ->Iterations(1)
    ->Unit(benchmark::kSecond);

}  // namespace
