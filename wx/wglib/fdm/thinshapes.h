#pragma once

// The pieces that outlines cut out of a cell.

#include "wx/wglib/fdm/cellmarking.h"

struct ThinShape {
    fdmPoint centre;  ///< the mean of its vertices
    double area;      ///< um^2
};

/// Whichever way round it runs.
double fdmAreaOf(const fdmOutline& outline);

/// The pieces of the features inside the rectangle from `low` to `high`; none of them is empty.
std::vector<ThinShape> ClipOutlinesToCell(const std::vector<const fdmFeature*>& features, const fdmPoint& low,
                                          const fdmPoint& high);
