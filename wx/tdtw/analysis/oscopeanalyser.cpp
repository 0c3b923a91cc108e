/*
 * Prepares a power trace for display as a scan or an eye and measures its pulses. Analyse cuts the
 * trace to the time window, finds its levels, chooses a clock, checks the criteria and then fills
 * the histograms. Each step relies on the one before: the clock may need the levels, and the
 * default switch level depends on whether the clock came from a bit pattern. A step that fails
 * sets `error`, and Analyse returns nothing. GetPlotRange later turns the stored results into axis
 * limits.
 */
#include "wx/tdtw/analysis/oscopeanalyser.h"

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/text/numbertext.h"
#include "wx/tdtw/calculator/tdsettings.h"
#include "wx/tdtw/signals/signalelements.h"

namespace {

double NumberOr(const KTString& text, double automatic) {
    double number = 0;
    return ktScan(text, "%lf", &number) == 1 ? number : automatic;
}

// Elements count from 1, and the first pattern found wins.
const TDnrz* FindBitPattern(const TDsignal& signal) {
    for (int i = 1; i <= signal.GetNumElements(); ++i) {
        if (const auto* pattern = dynamic_cast<const TDnrz*>(signal.GetElement(i))) return pattern;
    }
    return nullptr;
}

}  // namespace

std::optional<OScopeAnalyser> OScopeAnalyser::Analyse(const ScopeTrace& trace, OScopeSettings& settings,
                                                      const TDist& run) {
    OScopeAnalyser analyser;
    if (!analyser.Prepare(trace, settings)) return {};
    // The clock has to be stored before SetCriteria, which reads it from the settings. A manual
    // period comes back unchanged.
    settings.period = analyser.FindClock(settings, run);
    lprintf("Clock: %.6g\n", settings.period);
    if (error || !analyser.SetCriteria(settings)) return {};

    analyser.statistics_ = NewPulseStatistics(analyser.levels_, analyser.criteria_);
    // With a clock of 0.4 ns the window must span at least 0.8 ns. A shorter one is no failure:
    // the result is returned with histograms that have ranges but no samples.
    if (analyser.end_ - analyser.start_ >= 2 * settings.period)
        AddPulses(analyser.statistics_, analyser.trace_, analyser.criteria_);
    return analyser;
}

bool OScopeAnalyser::Prepare(const ScopeTrace& trace, const OScopeSettings& settings) {
    start_ = NumberOr(settings.startTime, 0);
    end_ = NumberOr(settings.endTime, trace.TimeAt(trace.size() - 1));
    trace_ = trace.Between(start_, end_);
    if (trace_.values.empty()) {
        error.set("No data to analyse!\n");
        return false;
    }
    const std::optional<TraceLevels> levels = FindLevels(trace_);
    if (!levels) error.set("The power has no peak or no trough in this time window. Widen it, or modulate a drive.\n");
    levels_ = levels.value_or(TraceLevels());
    return levels.has_value();
}

double OScopeAnalyser::FindClock(const OScopeSettings& settings, const TDist& run) {
    folded_ = settings.trigger != kSingleScan;
    switch (settings.trigger) {
        // The whole run counts as one period. A window within the run is shorter than two of
        // these, so no pulses are measured.
        case kSingleScan: return run.totaltime;
        case kManualPeriod: return settings.period;
        case kTriggerOnTrace: {
            // The edges are taken halfway between the mean peak and the mean trough. A result of 0
            // means fewer than two rising edges.
            const double clock = FindClockOfEdges(trace_, (levels_.high + levels_.low) / 2);
            if (clock == 0) error.set("Failed to sync!\n");
            return clock;
        }
        // The drives count from 1, so trigger 3 stands for drive 1 and trigger 4 for drive 2.
        default: return FindClockOfDrives(settings.trigger - kFirstDriveTrigger + 1, run);
    }
}

/// A bit pattern goes before the repetition of a whole signal, and in each case the chosen drive before the others.
double OScopeAnalyser::FindClockOfDrives(int chosen, const TDist& run) {
    const TDsignal* signal = run.signals[chosen];
    const TDnrz* pattern = signal ? FindBitPattern(*signal) : nullptr;
    double longest = 0;
    for (const TDsignal* each : run.signals) {
        // Looks further only until a pattern is found, so the chosen drive keeps its precedence
        // and the list order decides among the others. `longest` matters only if there is neither
        // a pattern nor a chosen signal.
        if (!pattern) pattern = FindBitPattern(*each);
        longest = std::max(longest, each->GetTotalWidth());
    }
    isBitPattern_ = pattern != nullptr;
    if (pattern) return pattern->tp;
    return signal ? signal->GetTotalWidth() : longest;
}

bool OScopeAnalyser::SetCriteria(const OScopeSettings& settings) {
    // isBitPattern_ is set only when the clock comes from the drives, so a clock from the trace or
    // a manual period uses the middle between the levels.
    const double middle = isBitPattern_ ? levels_.mean : (levels_.high + levels_.low) / 2;
    criteria_ = {settings.period, settings.phaseShift, NumberOr(settings.switchLevel, middle), settings.numBins};
    // Written as a negated comparison so that NaN is refused as well.
    if (!(criteria_.clock > 0))
        error.set("Clock period was zero\n");
    else if (!(criteria_.switchLevel > 0))
        error.set("switchLevel unknown!\n");
    else if (criteria_.numBins <= 1 || criteria_.numBins > kMaxBins)
        error.set("numBins was %d!\n", criteria_.numBins);
    return !error;
}

std::optional<RectT<double>> OScopeAnalyser::GetPlotRange(std::optional<PulseQuantity> histogram,
                                                          const OScopeSettings& settings) const {
    RectT<double> range(folded_ ? 0 : start_, levels_.highest, folded_ ? GetDisplayPeriod() : end_, 0);
    if (histogram) {
        const PulseHistogram& counts = statistics_[*histogram];
        // This also holds when there are samples but all of them lie outside the range of the
        // bins.
        if (counts.GetLargestCount() == 0) {
            error.set("No histogram data to plot!\n");
            return {};
        }
        range = RectT<double>(counts.GetMinimum(), counts.GetLargestCount(), counts.GetMaximum(), 0);
    }
    range = {NumberOr(settings.xMin, range.left), NumberOr(settings.yMax, range.top),
             NumberOr(settings.xMax, range.right), NumberOr(settings.yMin, range.bottom)};
    // Refuses an extent that is 0, infinite or NaN, which could not be scaled. A negative one
    // passes, so the direction of an axis does not matter.
    if (!std::isnormal(range.Width()) || !std::isnormal(range.Height())) {
        error.set("Scale error!\n");
        return {};
    }
    // Keeps the count axis at least one count high: limits of 0 and 0.5 become 0 and 1.
    if (histogram) range.top = std::max(range.top, range.bottom + 1);
    return range;
}
