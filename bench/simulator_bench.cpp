// The time step. The aims: an active cell costs at most 1.5 times a plain loop of the same arithmetic, and with noise
// at most 2.5 times its own cost; the 16 core cells across a ridge cost a quarter of a loop that works on one after the
// other; a laser of 30 cells runs 10 ns in under half a second; a passive section costs the same at any length; 1,000
// elements cost ten times as much as 100 a step, and are prepared in under a second; a ridge costs at most twice as
// much as a detector, at 0 V and in reverse, as it does at 1 V.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <random>

#include "support/scriptedcircuit.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/steps/timestep.h"

namespace {

constexpr int kLaserCells = 30;

void CountPer(benchmark::State& state, const char* name, double count) {
    state.counters[name] = {count, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert};
}

/// Times single steps of a circuit that has been run.
void TimeSteps(benchmark::State& state, ScriptedCircuit& circuit) {
    TimeStep& step = *circuit.At<TDCalculator>("t").GetEngineDevice()->timeStep;
    for (auto _ : state) step.Advance();
    if (error) state.SkipWithError(error.chars(true));
}

/// With one core cell across, well above its threshold.
void AddLaser(ScriptedCircuit& circuit) {
    circuit.AddFabryPerotLaser(1);
    circuit.Do("Ref& e = i.elecsig.insert(RAMP,1); e.tw=1000; e.f2=60");
}

void ActiveCell(benchmark::State& state) {
    ScriptedCircuit circuit;
    AddLaser(circuit);
    circuit.Do("t.totaltime=3; t.run()");
    if (state.range() == 0) {
        circuit.Do(
            "t.inistatefile=on; t.savestate(); t.inistatetype=1;"
            "t.enoptonoise=0; t.enelecnoise=0; t.ennenoise=0; t.totaltime=0.1; t.run()");
    }
    TimeSteps(state, circuit);
    CountPer(state, "cell", kLaserCells);
}
BENCHMARK(ActiveCell)->ArgName("noise")->Arg(0)->Arg(1);

/// The same laser without noise, with every number of its material written in.
struct PlainLaser {
    using Complex = std::complex<double>;
    using Wave = std::array<Complex, kLaserCells + 1>;

    PlainLaser() {
        N.fill(2e6);
        for (Wave& wave : waves) wave.fill(0.05);
    }

    void Step() {
        std::swap(F1, F), std::swap(B1, B);
        double sum = 0;
        for (int z = 0; z < kLaserCells; ++z)
            sum += junction[z] = 0.8 + 0.0257 * (2 * std::log((N[z] + 1) * 7.9e-7) + N[z] * (1.7e-6 - N[z] * 1.1e-13));
        const double V = (0.06 / kShunt + sum) / kLaserCells;

        for (int z = 0; z < kLaserCells; ++z) {
            const double n = N[z];
            current[z] = (current[z] + (V - junction[z]) * kShunt) / 2;
            const double pumped =
                n + current[z] * (kDt * 1e-12 / 1.6e-19 / kVolume) - n * kDt * (1e-4 + n * (1e-10 + n * 7e-17));

            const Complex f = (*F1)[z], b = (*B1)[z + 1];
            const double powerIn = std::norm(f) + std::norm(b);
            const double peak = 0.086 * 0.18 * (n > 1.5e6 ? std::log(n / 1.5e6) : n / 1.5e6 - 1);
            const double gain = peak / (1 + 0.73 * powerIn);
            const double w = std::clamp(std::sqrt(6.2 / std::max(std::abs(gain) + 6e-5, 0.0062)) * 0.021, 0.001, 1e4);
            const double x = gain * 2.5, scale = 1 / (w + 1 - x);
            const Complex travel = std::polar(0.9946, 15 * peak);
            (*F)[z + 1] = Amplify(Times(travel, f), 2 * x * scale, w * scale, forwardMemory[z]);
            (*B)[z] = Amplify(Times(travel, b), 2 * x * scale, w * scale, backwardMemory[z]);

            const double powerOut = std::norm((*F)[z + 1]) + std::norm((*B)[z]);
            const double photons = (powerOut - powerIn + 0.0109 * (powerIn + powerOut) / 2) * (kDt * 1e-12 / 1.28e-19);
            N[z] = std::max(pumped - photons * (1 / kVolume), 0.0);
        }
        F->front() = Times(mirror, B->front());
        B->back() = Times(mirror, F->back());
    }

    Complex Amplify(Complex in, double induced, double kept, Complex& memory) const {
        const Complex polarisation = induced * in + kept * memory;
        memory = Times(centre, 2.0 * polarisation - memory);
        return in + polarisation;
    }
    /// Without the library's care for infinities.
    static Complex Times(Complex a, Complex b) {
        return {a.real() * b.real() - a.imag() * b.imag(), a.real() * b.imag() + a.imag() * b.real()};
    }

    static constexpr double kDt = 0.121;  // ps
    static constexpr double kVolume = 3.36;
    static constexpr double kShunt = 20.0 / 3000;

    std::array<Wave, 4> waves;
    Wave *F = &waves[0], *F1 = &waves[1], *B = &waves[2], *B1 = &waves[3];
    std::array<Complex, kLaserCells> forwardMemory{}, backwardMemory{};
    std::array<double, kLaserCells> N, junction{}, current{};
    Complex centre = 1, mirror{0, 0.548};
};

void ActiveCellPlainLoop(benchmark::State& state) {
    PlainLaser laser;
    benchmark::DoNotOptimize(laser);
    for (auto _ : state) {
        laser.Step();
        benchmark::ClobberMemory();
    }
    CountPer(state, "cell", kLaserCells);
}
BENCHMARK(ActiveCellPlainLoop);

/// With the noise of light and carriers.
void RidgeCoreCell(benchmark::State& state) {
    constexpr int kAcross = 16;
    ScriptedCircuit circuit;
    circuit.AddFabryPerotLaser(kAcross);
    circuit.Do("Ref& e = i.elecsig.insert(RAMP,1); e.tw=1000; e.f2=30; t.totaltime=1; t.run()");
    TimeSteps(state, circuit);
    CountPer(state, "core cell", kLaserCells * kAcross);
}
BENCHMARK(RidgeCoreCell);

/// What happens in the core cells, one after the other: shot noise on three flows, diffusion and compressed gain.
struct PlainRidge {
    static constexpr int kAcross = 16;

    PlainRidge() {
        N.fill(1.8e6);
        for (int c = 0; c < kAcross; ++c) overlap[c] = 0.02 * std::exp(-0.1 * (c - 7.5) * (c - 7.5));
    }

    double WithShotNoise(double count) { return count + normal(random) * std::sqrt(std::abs(count)); }

    void Step() {
        std::swap(N, before);
        for (int first = 0; first < kLaserCells * kAcross; first += kAcross) {
            double modalGain = 0, photons = 1e-3;
            for (int c = 0; c < kAcross; ++c) {
                const int i = first + c;
                const double n = std::max(before[i], 0.0);
                const double radiative = std::max(WithShotNoise(n * n * 2.5e-12), 0.0);
                const double other = std::max(WithShotNoise(n * (2.5e-6 + n * n * 1.7e-18)), 0.0);
                const double injected = WithShotNoise(c > 5 && c < 10 ? 60 : 1e-3);
                const double left = c > 0 ? before[i - 1] : n, right = c + 1 < kAcross ? before[i + 1] : n;
                N[i] = n + (injected - radiative - other) / 0.21 + 2.4e-4 * (left - n + right - n);

                const double peak = 0.18 * (n > 1.5e6 ? std::log(n / 1.5e6) : n / 1.5e6 - 1);
                modalGain += overlap[c] * peak / (1 + 0.73 * overlap[c] * photons);
            }
            for (int c = 0; c < kAcross; ++c) N[first + c] -= modalGain * photons * overlap[c] / 0.21;
        }
    }

    std::array<double, kLaserCells * kAcross> N, before{};
    std::array<double, kAcross> overlap;
    std::mt19937_64 random;
    std::normal_distribution<double> normal;
};

void RidgeCoreCellPlainLoop(benchmark::State& state) {
    PlainRidge ridge;
    benchmark::DoNotOptimize(ridge);
    for (auto _ : state) {
        ridge.Step();
        benchmark::ClobberMemory();
    }
    CountPer(state, "core cell", kLaserCells * PlainRidge::kAcross);
}
BENCHMARK(RidgeCoreCellPlainLoop);

/// The whole run, with noise and instruments.
void LaserFor10ns(benchmark::State& state) {
    ScriptedCircuit circuit;
    AddLaser(circuit);
    for (auto _ : state) circuit.Do("t.totaltime=10; t.run()");
}
BENCHMARK(LaserFor10ns)->Unit(benchmark::kMillisecond);

/// The same section above transparency, short-circuited and in reverse.
void RidgeUnderVoltage(benchmark::State& state) {
    ScriptedCircuit circuit;
    circuit.AddRidgeGuide();
    circuit.AddGainSection(300);
    circuit.AddSteadySource(1, 1);
    circuit.Do(ktFormat("Ref& i = d.addvoltdrive(1,1,1); Ref& e = i.elecsig.insert(RAMP,1); e.tw=1000; e.f2=%d;"
                        "t.totaltime=1; t.run()",
                        static_cast<int>(state.range()))
                   .Str());
    TimeSteps(state, circuit);
}
BENCHMARK(RidgeUnderVoltage)->ArgName("V")->Arg(1)->Arg(0)->Arg(-2);

void PassiveSection(benchmark::State& state) {
    ScriptedCircuit circuit;
    circuit.AddGuide(static_cast<double>(state.range()));
    circuit.AddSteadySource(1, 1);
    circuit.Do("t.totaltime=0.001; t.run()");
    TimeSteps(state, circuit);
}
BENCHMARK(PassiveSection)->ArgName("um")->Arg(100)->Arg(1'000'000);

/// Waveguides in a row, with a facet as every tenth element.
void AddChain(ScriptedCircuit& circuit, int numElements) {
    for (int element = 1; element <= numElements; ++element) {
        if (element % 10 == 0)
            circuit.Do("Ref& f = d.addfacet(1,2,0); f.reflcoeffte=0.01");
        else
            circuit.AddGuide(100);
    }
    for (int element = 1; element < numElements; ++element)
        circuit.Do(ktFormat("d.addlink(1,%d,2,%d,1)", element, element + 1).Str());
    circuit.AddSteadySource(1, 1);
}

void ChainStep(benchmark::State& state) {
    ScriptedCircuit circuit;
    AddChain(circuit, static_cast<int>(state.range()));
    circuit.Do("t.totaltime=1.5; t.run()");
    TimeSteps(state, circuit);
    CountPer(state, "element", static_cast<double>(state.range()));
}
BENCHMARK(ChainStep)->Arg(100)->Arg(1000);

/// Launching, preparing and one step.
void ChainPreparation(benchmark::State& state) {
    ScriptedCircuit circuit;
    AddChain(circuit, static_cast<int>(state.range()));
    for (auto _ : state) circuit.Do("t.totaltime=1e-4; t.run()");
}
BENCHMARK(ChainPreparation)->Arg(1000)->Unit(benchmark::kMillisecond);

}  // namespace
