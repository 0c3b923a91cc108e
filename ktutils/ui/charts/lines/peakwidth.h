#pragma once

#include <cstddef>
#include <optional>
#include <span>

struct vzPeak {
    struct Edges {
        double left, right;  ///< Towards the first and towards the last sample.

        double Width() const;
    };

    double position = 0, height = 0;
    /// Where the curve falls to the level, or else ends. None for a peak that does not rise above 0.
    std::optional<Edges> edges;
};

/// Measures the peak whose highest sample is y[top], between the samples, at a fraction of its height.
vzPeak vzMeasurePeak(std::span<const double> x, std::span<const double> y, std::size_t top, double fraction);

/// The local maximum that is reached by going uphill from y[start].
std::size_t vzClimbToPeak(std::span<const double> y, std::size_t start);
