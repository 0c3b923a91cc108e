/*
 * Finds the local maxima of a sampled curve and returns the highest, with positions and heights
 * interpolated between samples. The samples are cut into blocks of `window`; the top of each
 * block, if it is a local maximum, is refined by parabolas and merged with close neighbours in a
 * map ordered by position. The highest entries then fill the end of the output arrays, behind
 * zeros. A single peak that cannot be fitted makes the whole call fail.
 */
#include "ktnr/fitting/peaks.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <optional>
#include <vector>

namespace {

struct Peak {
    double position;
    double height;
};

struct Curve {
    const float* x;
    const float* y;
    int n;

    /// Of the parabola through three samples from `first` on.
    std::optional<Peak> Vertex(int first) const {
        const double x0 = x[first];
        const double y0 = y[first];
        const double d1 = x[first + 1] - x0;
        const double d2 = x[first + 2] - x0;
        // Samples sharing an x would divide by zero below.
        if (d1 == 0 || d2 == 0 || d1 == d2) return std::nullopt;
        // Curvature of y = a * u^2 + b * u + y0, with u counted from the first sample. Samples 1,
        // 3, 1 at x = 0, 1, 2 give a = -2, b = 4 and the vertex at u = 1 with height 3.
        const double a = ((y[first + 1] - y0) * d2 - (y[first + 2] - y0) * d1) / (d1 * d2 * (d1 - d2));
        // Three samples on a line have no vertex.
        if (a == 0 || !std::isfinite(a)) return std::nullopt;
        const double b = (y[first + 1] - y0 - a * d1 * d1) / d1;
        const double u = -b / (2 * a);
        return Peak{x0 + u, u * (a * u + b) + y0};
    }

    /// The mean, weighted by height, of the vertices at both ends of the samples from `first` to `last`.
    std::optional<Peak> MeanVertex(int first, int last) const {
        const auto left = Vertex(first);
        const auto right = Vertex(last - 2);
        const auto isInside = [&](const auto& peak) {
            return peak && peak->position >= x[first] && peak->position <= x[last];
        };
        // A vertex outside the samples is an extrapolation; Refine then falls back on the parabola
        // around the top.
        if (!isInside(left) || !isInside(right)) return std::nullopt;
        if (left->position == right->position) return right;
        // Heights of opposite signs are no weights: their mean may lie anywhere.
        if (left->height * right->height <= 0) return std::nullopt;
        const double share = right->height / (left->height + right->height);
        return Peak{std::lerp(left->position, right->position, share), std::lerp(left->height, right->height, share)};
    }

    /// A wider window allows a fit over four or five samples, up to the first that falls again.
    std::optional<Peak> Refine(int top, int window) const {
        // Windows of 2 or 3 leave the loop below empty; 4 allows one more sample, 5 or more allow
        // two.
        const int last = std::min({top + 3, top + window - 2, n - 1});
        for (int end = top + 2; end <= last; ++end) {
            // A sample that does not fall is skipped in favour of the next one.
            if (!(y[end - 1] > y[end])) continue;
            if (const auto peak = MeanVertex(top - 1, end)) return peak;
            break;
        }
        return Vertex(top - 1);
    }
};

using HeightsByPosition = std::multimap<double, double>;

/// The peak replaces those nearer than the tolerance when it is higher than they all, and is dropped otherwise.
void Merge(HeightsByPosition& peaks, Peak peak, double tolerance) {
    // Together with the loop condition this selects an open interval: a peak at exactly the
    // tolerance is left alone.
    const auto first = peaks.upper_bound(peak.position - tolerance);
    auto end = first;
    for (; end != peaks.end() && end->first < peak.position + tolerance; ++end) {
        // On equal heights the earlier peak stays. Nothing has been erased yet, so the map is
        // unchanged.
        if (end->second >= peak.height) return;
    }
    peaks.erase(first, end);
    peaks.emplace(peak.position, peak.height);
}

std::optional<HeightsByPosition> FindPeaks(const Curve& curve, int window) {
    const auto& [x, y, n] = curve;
    const double tolerance = std::abs(x[window - 1] - x[0]) / 2;
    HeightsByPosition peaks;
    // Starts at 1 because a peak needs a left neighbour. With n = 10 and window 4 the blocks are
    // 1-4, 5-8 and 9.
    for (int first = 1, end; first < n; first = end) {
        end = first + std::min(window, n - first);
        const int top = static_cast<int>(std::max_element(y + first, y + end) - y);
        // The last sample is ruled out first, so top + 1 is always a valid index. A flat top
        // counts through its first sample, which must rise from the left.
        if (top == n - 1 || !(y[top] > y[top - 1] && y[top] >= y[top + 1])) continue;
        const auto peak = curve.Refine(top, window);
        if (!peak) return std::nullopt;
        Merge(peaks, *peak, tolerance);
    }
    return peaks;
}

std::vector<Peak> Highest(const HeightsByPosition& all, std::size_t count) {
    std::vector<Peak> peaks;
    for (const auto& [position, height] : all) peaks.push_back({position, height});
    std::ranges::stable_sort(peaks, std::greater(), &Peak::height);
    peaks.resize(std::min(count, peaks.size()));
    return peaks;
}

}  // namespace

// Returns how many peaks were found, which may exceed `maxPeaks`, or -1 on bad arguments or a
// failed fit.
int getLargestPeaks(const float* x, const float* y, int n, float*& positions, float*& heights, int maxPeaks, int window,
                    bool sortByHeight) {
    window = std::max(window, 2);
    if (n < window || !x || !y || maxPeaks < 1) return -1;
    for (float** slots : {&positions, &heights}) {
        // A null array is allocated here and belongs to the caller, who must free it with
        // delete[], also when the fit fails afterwards.
        if (!*slots) *slots = new float[maxPeaks];
        std::fill_n(*slots, maxPeaks, 0.0f);
    }
    const auto all = FindPeaks({x, y, n}, window);
    if (!all) return -1;

    std::vector<Peak> kept = Highest(*all, maxPeaks);
    std::ranges::sort(kept, {}, sortByHeight ? &Peak::height : &Peak::position);
    // Fills from the back in ascending order: 3 peaks in 5 slots take slots 2 to 4.
    for (std::size_t slot = maxPeaks - kept.size(); const Peak& peak : kept) {
        positions[slot] = static_cast<float>(peak.position);
        heights[slot++] = static_cast<float>(peak.height);
    }
    return static_cast<int>(all->size());
}
