#include "wx/tdtw/analysis/pulsestatistics.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>

namespace {

constexpr double kPsPerNs = 1000;
constexpr double kFemtojoulesPerMilliwattNs = 1000;

/// The first reading that is on, and the first that is off again.
struct Pulse {
    int rise;
    int fall;
};

/// Behind a filter that is ten times faster than the pulse is long, so that noise does not pass for the peak.
double PeakOf(const Pulse& pulse, const ScopeTrace& trace) {
    const double share = 1.0 / std::max(1, (pulse.fall - pulse.rise) / 10);
    double smoothed = 0, peak = 0;
    for (int i = pulse.rise; i <= pulse.fall; ++i) {
        smoothed = share * trace.values[i] + (1 - share) * smoothed;
        peak = std::max(peak, smoothed);
    }
    return peak;
}

/// In mW ns. The flanks below the switch level count too, up to half a clock period from the middle of the pulse.
/// `sums` holds that of the readings before each, and of all.
double EnergyOf(const Pulse& pulse, const ScopeTrace& trace, std::span<const double> sums, double clock) {
    const int middle = (pulse.rise + pulse.fall) / 2;
    const double reach = clock / (2 * trace.step);
    const int lowest = static_cast<int>(std::max(middle - reach, 1.0)) + 1;
    const int highest = static_cast<int>(std::min<double>(middle + reach, trace.size() - 2)) - 1;
    return (sums[std::max(pulse.fall, highest) + 1] - sums[std::min(pulse.rise, lowest)]) * trace.step;
}

double TimeInPeriod(double time, const PulseCriteria& criteria) {
    const double periods = time / criteria.clock + criteria.phaseShift;
    return (periods - std::floor(periods)) * criteria.clock;
}

}  // namespace

void PulseHistogram::Add(double sample) {
    if (sample >= minimum_ && sample <= maximum_ && maximum_ > minimum_ && !bins_.empty()) {
        const double place = (sample - minimum_) / (maximum_ - minimum_) * static_cast<double>(bins_.size());
        ++bins_[std::min(static_cast<std::size_t>(place), bins_.size() - 1)];
    }
    // Welford's update keeps a spread that is tiny beside the mean.
    const double deviation = sample - mean_;
    mean_ += deviation / ++numSamples_;
    squaredDeviations_ += deviation * (sample - mean_);
}

int PulseHistogram::GetLargestCount() const {
    return bins_.empty() ? 0 : std::ranges::max(bins_);
}

double PulseHistogram::GetRms() const {
    return numSamples_ > 0 ? std::sqrt(std::max(squaredDeviations_, 0.0) / numSamples_) : 0;
}

PulseStatistics NewPulseStatistics(const TraceLevels& levels, const PulseCriteria& criteria) {
    const double period = criteria.clock * kPsPerNs;
    const double meanEnergy = levels.mean * criteria.clock * kFemtojoulesPerMilliwattNs;
    const int bins = criteria.numBins;
    PulseStatistics statistics;
    statistics[kTurnOnTime] = statistics[kTurnOffTime] = {0, period, bins, "time/ps"};
    statistics[kPulseWidth] = {0, period, bins, "pulse width/ps"};
    statistics[kPulseEnergy] = {0, 2 * meanEnergy, bins, "pulse energy/fJ"};
    statistics[kPeakPower] = {0, levels.highest, bins, "peak power/mW"};
    statistics[kOnLevel] = {criteria.switchLevel, 1.05 * levels.highest, bins, "power/mW"};
    statistics[kOffLevel] = {0, criteria.switchLevel, bins, "power/mW"};
    return statistics;
}

void AddPulses(PulseStatistics& statistics, const ScopeTrace& trace, const PulseCriteria& criteria) {
    const double level = criteria.switchLevel;
    std::vector<double> sums(trace.values.size() + 1);
    std::inclusive_scan(trace.values.begin(), trace.values.end(), sums.begin() + 1, std::plus(), 0.0);
    std::optional<int> rise;  // none within a pulse that began before the trace
    for (int i = 1; i < trace.size(); ++i) {
        const bool on = trace.values[i] >= level;
        statistics[on ? kOnLevel : kOffLevel].Add(trace.values[i]);
        if (on == (trace.values[i - 1] >= level)) continue;

        const double crossing = trace.CrossingTime(i, level);
        statistics[on ? kTurnOnTime : kTurnOffTime].Add(TimeInPeriod(crossing, criteria) * kPsPerNs);
        if (on) {
            rise = i;
        } else if (rise) {
            const Pulse pulse{*rise, i};
            statistics[kPulseWidth].Add((crossing - trace.CrossingTime(*rise, level)) * kPsPerNs);
            statistics[kPeakPower].Add(PeakOf(pulse, trace));
            statistics[kPulseEnergy].Add(EnergyOf(pulse, trace, sums, criteria.clock) * kFemtojoulesPerMilliwattNs);
        }
    }
}
