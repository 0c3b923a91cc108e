#include "wx/tdtw/steps/mainloop.h"

#include <algorithm>

#if defined(__SSE2__)
#include <xmmintrin.h>
#endif

#include "common/process/ktprocess.h"
#include "common/process/ktrun.h"
#include "wx/tdtw/calculator/tdrundata.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/steps/timestep.h"

namespace {

/// Light that fades away ends in denormal numbers, which many processors compute a hundred times more slowly.
class FlushToZeroScope {
#if defined(__SSE2__)
public:
    FlushToZeroScope() {
        _MM_SET_FLUSH_ZERO_MODE(_MM_FLUSH_ZERO_ON);
    }
    ~FlushToZeroScope() {
        _MM_SET_FLUSH_ZERO_MODE(earlier_);
    }

private:
    unsigned earlier_ = _MM_GET_FLUSH_ZERO_MODE();
#endif
};

/// Shows that the run is alive, and lets the user stop it.
class ProgressReport {
public:
    ProgressReport(const CLDevice& device, const TDRunData& run) : run_(run) {
        double cells = 1;
        for (const SectionStateDscr& dscr : device.stateDscrs) cells += 1 + dscr.numCoreCells;
        interval_ = static_cast<int>(std::clamp(kCellsBetweenReports / cells, 1.0, kLongestInterval));
    }

    void AfterStep() {
        if (!run_.progressCallback && run_.doneStep % interval_ != 0) return;
        const FPFlagsKeeper forDrawing;
        if (run_.progressCallback) {
            run_.progressCallback();
        } else {
            signal_.Progress(static_cast<double>(run_.doneStep) / run_.numSteps);
            RunSignal::Spin();
        }
    }

private:
    // A step of a small circuit takes less time than a look at the clock.
    static constexpr double kCellsBetweenReports = 10000;
    static constexpr double kLongestInterval = 32;

    const TDRunData& run_;
    RunSignal signal_;
    int interval_;
};

/// False with the reason in `error`.
bool AdvancePhysics(TimeStep& timeStep, const TDist& settings, TDRunData& run) {
    run.RecordTime(run.currentStep, settings, run.currentStep * run.dt);  // a sum of steps would drift
    if (error) return false;
    {
        [[maybe_unused]] const FlushToZeroScope flushToZero;
        timeStep.Advance();
    }
    ktCheckFPFault();
    if (error) error.set("\nat t = %.6g ns\n", run.t);
    return !error;
}

}  // namespace

void RunMainLoop(CLDevice& device, TDist& settings, TDRunData& run) {
    if (error) return;
    if (run.status != RunStatus::prepared || !device.timeStep)
        return CodeError("RunMainLoop: no run is prepared", __FILE__, __LINE__);

    const FPFlagsKeeper forEarlierFaults;
    ProgressReport progress(device, run);
    while (run.currentStep <= run.numSteps) {
        if (!AdvancePhysics(*device.timeStep, settings, run)) return;
        run.SampleMonitors(device, run.currentStep);
        run.doneStep = run.currentStep;
        if (error) break;
        progress.AfterStep();  // in which the user may look at the records, or write them out
        run.UpdateInstruments(device, settings);
        if (error) break;

        ++run.currentStep;
        if (std::exchange(run.pauseRequested, false)) break;
    }
    if (error || run.currentStep > run.numSteps) run.status = RunStatus::finished;
}
