/*
 * Traces contour lines by walking from one crossed grid edge to the next. The constructor notes
 * the range of values at each x index, which lets FindCrossings skip strips that the level cannot
 * cross. Trace passes unvisited crossings to Follow, which interpolates a point, steps through the
 * cell ahead and stops at the border, at a value that is not finite or at a crossing already
 * passed. The level and the visited flags are shared by these methods, so calls of Trace on one
 * tracer must not overlap.
 */
#include "ui/charts/maps/contourtracer.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

vzContourTracer::vzContourTracer(const vzArrayView& array)
    : array_(array), visited_(2 * static_cast<std::size_t>(array.nx) * array.ny) {
    for (int i = 0; i < array.nx; ++i) {
        float low = HUGE_VALF, high = -HUGE_VALF;
        for (const float value : std::span(array.Row(i), array.ny)) {
            // Not-a-number loses both comparisons and leaves the range alone.
            low = std::min(low, value);
            high = std::max(high, value);
        }
        rowRanges_.emplace_back(low, high);
    }
}

std::vector<vzContourTracer::Line> vzContourTracer::Trace(double level, bool upper) {
    level_ = level;
    const std::vector<Crossing> crossings = FindCrossings();

    // Open lines first, each from its beginning; whatever is left then is closed.
    std::vector<Line> lines;
    for (const bool open : {true, false})
        for (const Crossing& crossing : crossings)
            if (!Visited(crossing) && !(open && HasCell(crossing, -1)))
                if (Line line = Follow(crossing, upper); line.size() > 1) lines.push_back(std::move(line));

    // Clears the flags that Follow set, ready for the next level.
    for (const Crossing& crossing : crossings) Visited(crossing) = false;
    return lines;
}

std::vector<vzContourTracer::Crossing> vzContourTracer::FindCrossings() const {
    std::vector<Crossing> crossings;
    const auto consider = [&](Node a, Node b) {
        const double za = At(a), zb = At(b);
        // Not-a-number would otherwise count as a low node.
        if ((za >= level_) != (zb >= level_) && std::isfinite(za - zb))
            crossings.push_back(za >= level_ ? Crossing{a, b} : Crossing{b, a});
    };
    for (int i = 0; i < array_.nx; ++i) {
        // At the last x index an edge joins a node to itself and is never a crossing.
        const int next = std::min(i + 1, array_.nx - 1);
        if (std::max(rowRanges_[i].y, rowRanges_[next].y) < level_) continue;
        if (std::min(rowRanges_[i].x, rowRanges_[next].x) >= level_) continue;
        for (int j = 0; j < array_.ny; ++j) {
            consider({i, j}, {next, j});
            if (j > 0) consider({i, j - 1}, {i, j});
        }
    }
    return crossings;
}

vzContourTracer::Line vzContourTracer::Follow(Crossing crossing, bool upper) {
    Line line;
    while (true) {
        const auto [high, low] = crossing;
        // The high value is at least the level and the low one below it, so the divisor is
        // positive. With 5, 1 and level 2, t is 0.75.
        const double t = (At(high) - level_) / (At(high) - At(low));
        line.emplace_back(high.x + t * (low.x - high.x), high.y + t * (low.y - high.y));
        if (std::exchange(Visited(crossing), true) || !HasCell(crossing, 1)) return line;

        const auto [afterHigh, afterLow] = Shifted(crossing, 1);
        const bool staysHigh = At(afterHigh) >= level_, staysLow = At(afterLow) < level_;
        // If both corners ahead keep their side, the line leaves by the opposite edge; otherwise
        // it turns round one of the present nodes. When both change side the cell is a saddle, and
        // `upper` decides.
        if (staysHigh && staysLow)
            crossing = {afterHigh, afterLow};
        else if (staysLow || (!staysHigh && upper))
            crossing.low = afterHigh;
        else
            crossing.high = afterLow;
    }
}

vzContourTracer::Crossing vzContourTracer::Shifted(const Crossing& crossing, int sense) {
    const auto [high, low] = crossing;
    // A quarter turn of the edge: from high (1,0) and low (0,0), ahead lie (1,1) and (0,1).
    const int di = sense * (low.y - high.y), dj = sense * (high.x - low.x);
    return {{high.x + di, high.y + dj}, {low.x + di, low.y + dj}};
}

bool vzContourTracer::HasCell(const Crossing& crossing, int sense) const {
    const auto [a, b] = Shifted(crossing, sense);
    return a.x >= 0 && a.x < array_.nx && a.y >= 0 && a.y < array_.ny && std::isfinite(At(a) - At(b));
}

std::uint8_t& vzContourTracer::Visited(const Crossing& crossing) {
    const auto [high, low] = crossing;
    const std::size_t node = static_cast<std::size_t>(std::min(high.x, low.x)) * array_.ny + std::min(high.y, low.y);
    // Two flags per node, for its edges towards the next x and the next y. With ny = 10, edge
    // (2,3)-(3,3) has flag 46 and (2,3)-(2,4) has 47.
    return visited_[2 * node + (high.x == low.x)];
}
