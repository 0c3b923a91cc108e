#pragma once

#include <clipper.hpp>
#include <span>
#include <utility>
#include <vector>

#include "common/polygons/outline.h"

/// Carries polygons to the whole-number coordinates in which the clipping library works, and results back.
/// A coordinate that an input had comes back exactly.
class IntegerGrid {
public:
    /// Chooses the finest grid that holds all these polygons, whose coordinates must be finite.
    IntegerGrid(std::span<const ktOutline* const> inputs, double tol);

    /// The tolerance in steps of the grid; never less than the rounding of a few of them.
    double Tolerance() const { return tolerance_; }

    ClipperLib::Path ToGrid(const ktOutline& outline) const;
    ktOutline FromGrid(const ClipperLib::Path& path) const;

    /// Makes what nearly touches touch exactly: a vertex of `moving` near a vertex of `fixed` goes there, and an edge
    /// of either that passes near a vertex of the other is led through it.
    void SnapTogether(ClipperLib::Path& moving, ClipperLib::Path& fixed) const;

private:
    using KnownCoordinates = std::vector<std::pair<ClipperLib::cInt, double>>;

    ClipperLib::cInt ToGrid(double coordinate) const;
    double FromGrid(ClipperLib::cInt steps, const KnownCoordinates& known) const;

    int exponent_ = 0;  // a step is 2 to this power
    double tolerance_ = 0;
    KnownCoordinates xs_, ys_;
};
