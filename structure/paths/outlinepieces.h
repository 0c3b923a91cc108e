#pragma once

// What paths, arcs and polygons share: the pieces of an outline, and where a line meets them.

#include <functional>
#include <vector>

#include "editor/placed/ktappplacedobject.h"

/// No area or crossing could be calculated with larger sizes or coordinates [um].
inline constexpr double kFsFarthest = 1e100;

/// A smooth piece of an outline. No stretch of it strays further from its chord than bend * span^2 / 8, so a question
/// is answered by halving only the stretches that can still matter, and nothing between two samples is missed.
struct FsCurve {
    std::function<ktPlanPoint(double)> at;
    double from;
    double to;
    double bend;  ///< the largest length of the second derivative of `at`

    double GetDistanceTo(const ktPlanPoint& point) const;
    /// Widens the rectangle to hold the curve.
    void AccumulateIn(ktPlanRect& rect) const;
    /// Both ends, and points between them that are about `step` apart if the curve has that length.
    void AppendEvenly(std::vector<ktPlanPoint>& outline, double length, double step, int leastSteps) const;
    /// Both ends, and as few points between them as keep it true to the tolerance within the window.
    void AppendVisible(std::vector<ktPlanPoint>& outline, const ktPlanRect& window, double tolerance) const;
};

/// Gathers where an endless line meets the outline of a shape, in the shape's own coordinates.
class FsLineContacts {
public:
    /// The angle is in degrees.
    FsLineContacts(const ktAppPlacedObject& shape, const ktPlanPoint& point, double angle);

    void AddPoint(const ktPlanPoint& onLine);
    void AddSide(const ktPlanPoint& start, const ktPlanPoint& end);
    void AddCurve(const FsCurve& curve);

    /// From the line's point to the nearest contact, positive inside.
    double GetNearestDistance() const;
    /// Adds the stretches between neighbouring contacts that lie inside, so that mere touching counts for nothing.
    void AddStretchesTo(ktLineShapeIntersections& stretches) const;

private:
    double Along(const ktPlanPoint& point) const;
    double Across(const ktPlanPoint& point) const;

    const ktAppPlacedObject& shape_;
    ktPlanPoint point_;
    ktPlanPoint direction_;
    std::vector<double> positions_;
};
