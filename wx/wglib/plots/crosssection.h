#pragma once

// The lines in a picture of a guide's cross-section [um].

#include <vector>

#include "common/containers/points.h"

class RWGuide;

using wgPolygon = std::vector<PointT<double>>;

struct wgEdge {
    bool operator==(const wgEdge&) const = default;

    PointT<double> from;
    PointT<double> to;
};

/// The top of every layer, slice by slice.
std::vector<wgEdge> wgLayerTops(const RWGuide& guide);
/// The stretches of the slices' sides at which the materials on the left and right differ.
std::vector<wgEdge> wgSliceBoundaries(const RWGuide& guide);

/// The part of a polygon within the limits. A polygon of two points stands for a line.
wgPolygon wgClipPolygon(wgPolygon polygon, double xmin, double ymin, double xmax, double ymax);
