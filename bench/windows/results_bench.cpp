// What the calculator window costs a run, and how fast the oscilloscope repaints.

#include <benchmark/benchmark.h>
#include <wx/frame.h>

#include <ctime>
#include <random>

#include "circuit/frame/vqeditorframe.h"
#include "common/process/ktrun.h"
#include "support/runningprogram.h"
#include "support/scriptedcircuit.h"
#include "support/windows.h"
#include "wx/tdtw/calculator/tdcalculator.h"
#include "wx/tdtw/calculatorwindow/tdframe.h"
#include "wx/tdtw/resultwindows/scopeplotpanel.h"

namespace {

/// The time that this thread has worked, which other load on the machine hardly changes.
double WorkSeconds() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

/// A modulated laser with two curves of a reading per step. The counters are the times of the first and the last fifth
/// of the run with the window open, over those with it closed.
void RunWithLiveCurves(benchmark::State& state) {
    CircuitIn<RunningProgram> circuit;
    circuit.AddFabryPerotLaser(4);
    circuit.Do(
        "w.preplot=1; i.currinst.preplot=1; t.graphstep=0; t.totaltime=0.1;"
        "Ref& e = i.elecsig.insert(NRZ,1); e.tw=1000; e.tp=0.1; e.tr=0.03; e.f1=30; e.f2=60; t.run(); t.totaltime=150");
    VqEditorFrame& editor = circuit.OpenWindow<VqEditorFrame>("c");
    TDRunData& run = circuit.At<TDCalculator>("t").runData;

    const auto timeFifths = [&] {
        std::vector<double> marks;
        run.progressCallback = [&] {
            if ((run.doneStep - 1) % ((run.numSteps - 1) / 5) == 0) marks.push_back(WorkSeconds());
            RunSignal::Spin();
        };
        circuit.Do("t.run()");
        run.progressCallback = nullptr;
        return std::pair(marks.at(1) - marks.at(0), marks.at(5) - marks.at(4));
    };
    for (auto _ : state) {
        const auto closed = timeFifths();
        editor.ToggleCalculatorWindow();
        WaitFor([&] { return FindShown<TDFrame>()->IsActive(); });
        const auto open = timeFifths();
        editor.ToggleCalculatorWindow();
        state.counters["start"] = open.first / closed.first;
        state.counters["end"] = open.second / closed.second;
    }
}
BENCHMARK(RunWithLiveCurves)->Iterations(1)->Unit(benchmark::kSecond);

/// 10,000 noisy bits of 100 readings each, on a screen of 1200 x 800.
void RepaintScope(benchmark::State& state, int trigger) {
    const RunningProgram program;
    std::mt19937 random;
    std::normal_distribution<float> noise(0, 0.4f);
    std::vector<float> powers;
    for (float power = 2; powers.size() < 1'000'000;) {
        const float level = random() % 2 ? 10 : 2;
        for (int i = 0; i < 100; ++i) powers.push_back((power += 0.1f * (level - power)) + noise(random));
    }
    OScopeSettings settings;
    settings.trigger = trigger;
    settings.period = 0.1;
    const OScopeAnalyser analysis = OScopeAnalyser::Analyse({powers, 1, 0.001}, settings, TDist()).value();

    const std::unique_ptr<wxFrame> frame(new wxFrame(nullptr, wxID_ANY, "Scope", wxDefaultPosition, {1200, 800}));
    auto& screen = *new ScopePlotPanel(frame.get());
    ShowAndActivate(*frame);
    screen.Replot(analysis, {}, analysis.GetPlotRange({}, settings).value());
    for (auto _ : state) screen.RefreshNow(true);
}
BENCHMARK_CAPTURE(RepaintScope, trace, kSingleScan)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(RepaintScope, eye, kManualPeriod)->Unit(benchmark::kMillisecond);

}  // namespace
