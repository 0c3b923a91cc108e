#pragma once

#include "structure/shapes/fsshape.h"

/// A piece of waveguide that runs from facet 1, at its origin, to facet 2, between a lower and an upper edge: the base
/// of the paths and the arc. Its setters store constants, and one that would leave invalid geometry changes nothing;
/// between StartChange and FinishChange only the result of them all counts.
class FsStrip : public FsShape {
public:
    /// False when the facet does not meet both edges.
    virtual bool GetFacet1Corners(ktPlanPoint& upper, ktPlanPoint& lower) const = 0;
    virtual bool GetFacet2Corners(ktPlanPoint& lower, ktPlanPoint& upper) const = 0;
    /// An outline for drawing at any zoom: true to the tolerance within the local window, and coarse outside it.
    virtual std::vector<ktPlanPoint> GetVisibleOutline(const ktPlanRect& window, double tolerance) const = 0;

    double GetExtentZ() const override { return GetBoundingRect().Width(); }
    double GetExtentX() const override { return GetBoundingRect().Height(); }

protected:
    static constexpr double kLeastSize = 2e-6;  ///< um; what the setters raise a size to
    static constexpr double kNoSize = 1e-5;     ///< um; a valid size is larger

    void Edit(auto assignments) {
        StartChange();
        assignments();
        FinishChange();
    }
};
