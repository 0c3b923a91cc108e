#pragma once

#include <optional>

#include "common/text/ktstring.h"
#include "wx/tdtw/analysis/pulsestatistics.h"

class TDist;

/// Where the oscilloscope takes its clock from. The drive signals of the run follow, in their order.
enum ScopeTrigger : int { kSingleScan = 0, kTriggerOnTrace = 1, kManualPeriod = 2, kFirstDriveTrigger = 3 };

/// What the user sets on the oscilloscope. A text that is no number means "automatic".
struct OScopeSettings {
    double period = 0;            ///< ns; for kManualPeriod, and every analysis leaves its clock here
    double phaseShift = 0.5;      ///< in clock periods
    KTString startTime, endTime;  ///< ns
    KTString xMin, xMax, yMin, yMax;
    KTString switchLevel;  ///< mW
    int numBins = 100;
    int trigger = kFirstDriveTrigger;
    int instrument = 0;  ///< among the run's facet powers, from 0
};

/// Finds the clock of a power trace, for an eye diagram, and measures its pulses.
class OScopeAnalyser {
public:
    static constexpr int kMaxBins = 100'000;

    /// Failures are in `error`. The trace's readings must outlive the result. The clock is left in settings.period.
    static std::optional<OScopeAnalyser> Analyse(const ScopeTrace& trace, OScopeSettings& settings, const TDist& run);

    /// The part of the trace within the time window.
    const ScopeTrace& GetTrace() const { return trace_; }
    bool IsFolded() const { return folded_; }
    /// The time that an eye shows at 0, and its width; ns.
    double GetDisplayOrigin() const { return start_ - criteria_.phaseShift * criteria_.clock; }
    double GetDisplayPeriod() const { return isBitPattern_ ? 2 * criteria_.clock : criteria_.clock; }
    double GetSwitchLevel() const { return criteria_.switchLevel; }
    /// Empty when the window is shorter than two clock periods.
    const PulseHistogram& GetHistogram(PulseQuantity quantity) const { return statistics_[quantity]; }

    /// What a plot of the histogram, or without one of trace or eye, covers with the limits that the user has set.
    /// Failures are in `error`.
    std::optional<RectT<double>> GetPlotRange(std::optional<PulseQuantity> histogram,
                                              const OScopeSettings& settings) const;

private:
    OScopeAnalyser() = default;

    bool Prepare(const ScopeTrace& trace, const OScopeSettings& settings);
    double FindClock(const OScopeSettings& settings, const TDist& run);
    double FindClockOfDrives(int chosen, const TDist& run);
    bool SetCriteria(const OScopeSettings& settings);

    ScopeTrace trace_;
    double start_ = 0, end_ = 0;
    TraceLevels levels_;
    bool folded_ = false;
    bool isBitPattern_ = false;
    PulseCriteria criteria_;
    PulseStatistics statistics_;
};
