#pragma once

#include <cstdint>
#include <vector>

#include "common/containers/points.h"
#include "ui/charts/maps/maplevels.h"

/// Follows the lines along which an array has a given value. They end at the border and at values that are not finite.
class vzContourTracer {
public:
    /// Points in fractional indices. A closed line ends with its first point.
    using Line = std::vector<PointT<double>>;

    explicit vzContourTracer(const vzArrayView& array);

    /// At a saddle an upper level goes round the high corners and a lower one round the low ones, so lines never cross.
    std::vector<Line> Trace(double level, bool upper);

private:
    using Node = PointT<int>;
    /// An edge that the level crosses. A line passes it with the high node always on the same hand.
    struct Crossing {
        Node high, low;
    };

    std::vector<Crossing> FindCrossings() const;
    Line Follow(Crossing crossing, bool upper);
    /// The two other corners of the cell ahead (1) or behind (-1).
    static Crossing Shifted(const Crossing& crossing, int sense);
    bool HasCell(const Crossing& crossing, int sense) const;
    double At(Node node) const { return array_.At(node.x, node.y); }
    std::uint8_t& Visited(const Crossing& crossing);

    vzArrayView array_;
    double level_ = 0;
    std::vector<std::uint8_t> visited_;
    std::vector<PointT<float>> rowRanges_;  ///< The lowest and the highest value of each x index.
};
