#pragma once

#include <array>
#include <span>
#include <vector>

#include "wx/tdtw/analysis/scopetrace.h"

/// Counts samples in bins of equal width. One outside the range is in no bin, but counts for mean and spread.
class PulseHistogram {
public:
    PulseHistogram() = default;
    PulseHistogram(double minimum, double maximum, int numBins, const char* label)
        : minimum_(minimum), maximum_(maximum), label_(label), bins_(numBins) {}

    void Add(double sample);

    double GetMinimum() const { return minimum_; }
    double GetMaximum() const { return maximum_; }
    /// The quantity and its unit.
    const char* GetLabel() const { return label_; }
    std::span<const int> GetBins() const { return bins_; }
    int GetLargestCount() const;
    int GetNumSamples() const { return numSamples_; }
    /// Both are 0 without samples.
    double GetMean() const { return mean_; }
    double GetRms() const;

private:
    double minimum_ = 0, maximum_ = 1;
    const char* label_ = "";
    std::vector<int> bins_;
    int numSamples_ = 0;
    double mean_ = 0;
    double squaredDeviations_ = 0;
};

enum PulseQuantity : int {
    kTurnOnTime,   ///< ps within the clock period
    kTurnOffTime,  ///< ps within the clock period
    kPulseWidth,   ///< ps
    kPulseEnergy,  ///< fJ
    kPeakPower,    ///< mW
    kOnLevel,      ///< mW, of every reading at or above the switch level
    kOffLevel,     ///< mW, of every other reading
    kNumPulseQuantities,
};

using PulseStatistics = std::array<PulseHistogram, kNumPulseQuantities>;

struct PulseCriteria {
    double clock = 0;        ///< ns, above 0
    double phaseShift = 0;   ///< in clock periods, added to every time
    double switchLevel = 0;  ///< mW
    int numBins = 0;
};

/// Empty histograms whose ranges suit a trace with these levels.
PulseStatistics NewPulseStatistics(const TraceLevels& levels, const PulseCriteria& criteria);
void AddPulses(PulseStatistics& statistics, const ScopeTrace& trace, const PulseCriteria& criteria);
