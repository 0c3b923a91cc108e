#pragma once

// Turning a 3D view with the mouse.

#include <array>

#include "common/containers/points.h"

class vzPlotraneW;
class wxDC;
struct vzBox3D;
struct vzViewpoint;

/// A widget that the user may turn on a canvas derives from this too.
class vzRotatable {
public:
    virtual bool Shows3DView() const = 0;
    /// The widget's Viewpoint has got new angles: keep them and plot again.
    virtual void OnViewRotated() = 0;

protected:
    ~vzRotatable() = default;
};

/// The rows give a point's position across the screen, down it and in depth.
using vzRotationMatrix = std::array<std::array<double, 3>, 3>;
vzRotationMatrix vzMakeRotation(double thetaX, double thetaY, double thetaZ);

/// The twelve edges of the box under these angles, on a context that is set up for widget units.
void vzDrawWireBox(wxDC& dc, const vzBox3D& box, double thetaX, double thetaY, double thetaZ, double aspect);

/// Follows a drag over a 3D view. The widget itself is not changed.
class vzRotationTracker {
public:
    explicit vzRotationTracker(const vzViewpoint& start);

    /// Turns by the move between two points in units, unless `drawOnly`: about the screen's axes, or with `shift` about
    /// the viewing axis. Then draws the wire box, unless `dc` is null.
    void Update(wxDC* dc, const vzPlotraneW& widget, const PointT<int>& previous, const PointT<int>& current,
                bool shift, bool drawOnly);

    /// About x, y and z, in radians.
    const std::array<double, 3>& Angles() const { return angles_; }

private:
    void Turn(const vzRotationMatrix& step);

    std::array<double, 3> angles_;
};
