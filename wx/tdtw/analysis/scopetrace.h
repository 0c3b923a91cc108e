#pragma once

#include <optional>
#include <span>
#include <vector>

#include "common/containers/points.h"

class Instrument;
class TDRunData;

/// A stretch of evenly spaced readings of a power, in mW. Times are in ns from the start of the run.
struct ScopeTrace {
    /// All readings of the instrument but that at t = 0. They stay the instrument's.
    static ScopeTrace Of(const Instrument& instrument, const TDRunData& run);

    int size() const { return static_cast<int>(values.size()); }
    double TimeAt(double index) const { return (firstColumn + index) * step; }
    /// Empty when no reading lies there.
    ScopeTrace Between(double start, double end) const;
    /// When it passes the level between the reading `index` and the one before.
    double CrossingTime(int index, double level) const;

    std::span<const float> values;
    int firstColumn = 1;
    double step = 0;
};

struct TraceLevels {
    double highest = 0;
    double mean = 0;
    double high = 0;  ///< the average of the peaks above the mean
    double low = 0;   ///< and of the troughs below it
};

/// Nothing for a trace without a peak or without a trough.
std::optional<TraceLevels> FindLevels(const ScopeTrace& trace);
/// The longest period of which all distances between rising edges are whole multiples; 0 with fewer than two edges.
double FindClockOfEdges(const ScopeTrace& trace, double level);

/// For each cell of a grid over `view`, whether a reading falls into it when the time since `origin` is folded by
/// `period`. Row by row from the top; the first and last cells of each axis are centred on the edges of the view.
std::vector<unsigned char> FillHitGrid(const ScopeTrace& trace, double origin, double period, const RectT<double>& view,
                                       int width, int height);
