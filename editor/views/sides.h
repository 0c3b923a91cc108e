#pragma once

#include "common/containers/points.h"
#include "common/text/ktstring.h"

class ktAppPlacedObject;

/// Whether an object that is turned so far [degrees] has its axes along those of the canvas.
bool uiIsUpright(double angle);

/// The side of an object from one of its corners to the next, in the object's own coordinates. It is dragged along its
/// "way", the bisector of its two neighbours.
class uiSide {
public:
    /// The side counts from 1. One that the object lacks lies at (0, 0).
    uiSide(const ktAppPlacedObject& object, int numCorners, int side);

    const PointT<double>& GetStart() const { return start_; }
    const PointT<double>& GetEnd() const { return end_; }
    bool LiesAt(const PointT<double>& start, const PointT<double>& end) const;
    /// Where its way crosses it.
    PointT<double> GetGrip() const;
    PointT<double> ProjectOnWay(const PointT<double>& point) const;

private:
    struct Way {
        PointT<double> apex;
        double direction;  ///< radians
    };
    Way GetWay() const;

    PointT<double> before_{}, start_{}, end_{}, after_{};
};

/// The statements that put both ends of a polygon's side where they now are, as one change.
KTString uiGetSideScript(const ktAppPlacedObject& polygon, int side);
