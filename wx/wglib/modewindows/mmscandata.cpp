/*
 * Keeps the determinants of a scan sorted by position and turns them into curve heights from 0 to
 * 1. Reset sets the line and empties what was gathered; PositionOf then tells where to sample, and
 * Insert takes the result. Each insertion can widen the scales that all samples share, so the
 * heights of older samples may change with it.
 */
#include "wx/wglib/modewindows/mmscandata.h"

#include <algorithm>
#include <cmath>

void MMScanData::Reset(double newStart, double newEnd, int steps, const wgSolverParms& newParms) {
    start = newStart;
    end = newEnd;
    nSteps = steps;
    parms = newParms.Values();
    samples_.clear();
    largest_ = {};
    logLo_ = logHi_ = 0;
}

double MMScanData::PositionOf(int step) const {
    return nSteps > 1 ? std::lerp(start, end, step / (nSteps - 1.0)) : start;
}

// The answer is -1 when there are no samples, so test for that before using it as an index.
int MMScanData::FindIndex(double position) const {
    const auto found = std::ranges::lower_bound(samples_, position - Tolerance(), {}, &Sample::position);
    return std::min(static_cast<int>(found - samples_.begin()), GetCount() - 1);
}

bool MMScanData::HasSampleAt(double position) const {
    return !samples_.empty() && std::abs(samples_[FindIndex(position)].position - position) <= Tolerance();
}

void MMScanData::Insert(double position, const wgBigReal& det) {
    const Sample sample{position, det, -2 * Log10(Abs(det))};
    // This must come before the insertion, because WidenScales knows the first sample by the list
    // being empty.
    WidenScales(sample);
    samples_.insert(std::ranges::lower_bound(samples_, position, {}, &Sample::position), sample);
}

void MMScanData::WidenScales(const Sample& sample) {
    if (const double height = sample.logInvSq; std::isfinite(height)) {
        // Equal limits mean that no finite height has come yet. A first height of 3.4 sets them to
        // 2 and 5, so they differ from then on.
        const bool isFirst = logLo_ == logHi_;
        if (isFirst || height < logLo_) logLo_ = std::floor(height) - 1;
        if (isFirst || height > logHi_) logHi_ = std::ceil(height) + 1;
    }

    wgBigReal magnitude = Abs(sample.det);
    if (samples_.empty()) largest_.fill(magnitude);
    for (wgBigReal& large : largest_)
        if (magnitude > large) std::swap(magnitude, large);
}

bool MMScanData::IsPeak(int index) const {
    if (index < 1 || index > GetCount() - 2) return false;
    return samples_[index].logInvSq > std::max(samples_[index - 1].logInvSq, samples_[index + 1].logInvSq);
}

std::optional<int> MMScanData::FindPeak(double position) const {
    // Of two peaks equally far away, the lower one wins.
    for (int lower = FindIndex(position), upper = lower; lower > 0 && upper < GetCount() - 1; --lower, ++upper) {
        if (IsPeak(lower)) return lower;
        if (IsPeak(upper)) return upper;
    }
    return std::nullopt;
}

double MMScanData::DeterminantHeight(const Sample& sample) const {
    constexpr int kManySamples = 11;
    constexpr double kCompression = 0.2;
    const wgBigReal halfScale = largest_[GetCount() < kManySamples ? 1 : 2] * 0.5;
    if (halfScale == 0) return 0.5;
    const double share = std::clamp(ToDouble(sample.det / halfScale), -1.0, 1.0);
    // The fifth root lifts small values: a share of 0.00032 becomes 0.2 and is drawn at 0.6, not
    // at 0.50016.
    return 0.5 + 0.5 * std::copysign(std::pow(std::abs(share), kCompression), share);
}

double MMScanData::PeakHeight(const Sample& sample) const {
    return logHi_ > logLo_ ? std::clamp((sample.logInvSq - logLo_) / (logHi_ - logLo_), 0.0, 1.0) : 1;
}
