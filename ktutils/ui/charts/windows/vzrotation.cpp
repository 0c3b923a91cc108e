#include "ui/charts/windows/vzrotation.h"

#include <algorithm>
#include <cmath>

#include "common/geometry/vectors.h"
#include "ui/charts/engine/vzplotrane.h"
#include "ui/charts/windows/vzoverlay.h"

namespace {

PointT<double> Centre(const vzBox3D& box) {
    return {(box.left + box.right) / 2.0, (box.top + box.bottom) / 2.0};
}

/// A drag over one mean side of the box turns it by one radian.
vzRotationMatrix TurnAboutScreenAxes(const vzBox3D& box, const PointT<int>& from, const PointT<int>& to) {
    const double side =
        (std::abs(box.right - box.left) + std::abs(box.bottom - box.top) + std::abs(box.farZ - box.nearZ)) / 3.0;
    return side == 0 ? vzMakeRotation(0, 0, 0) : vzMakeRotation((to.y - from.y) / side, (from.x - to.x) / side, 0);
}

/// By the angle that the drag sweeps around the centre.
vzRotationMatrix TurnAboutViewingAxis(const vzBox3D& box, const PointT<int>& from, const PointT<int>& to) {
    const PointT<double> before = ktGetVector(Centre(box), PointT<double>(from.x, from.y));
    const PointT<double> after = ktGetVector(Centre(box), PointT<double>(to.x, to.y));
    const double cross = ktCross(after, before);
    return vzMakeRotation(0, 0, cross == 0 ? 0 : std::atan2(cross, ktDot(after, before)));
}

}  // namespace

vzRotationMatrix vzMakeRotation(double thetaX, double thetaY, double thetaZ) {
    const double sx = std::sin(thetaX), cx = std::cos(thetaX);
    const double sy = std::sin(-thetaY), cy = std::cos(thetaY);
    const double sz = std::sin(-thetaZ), cz = std::cos(thetaZ);
    return {{{sy * sx * sz + cz * cy, -sz * cx, sz * sx * cy - sy * cz},
             {sz * cy - cz * sy * sx, cx * cz, -sy * sz - cz * sx * cy},
             {sy * cx, sx, cy * cx}}};
}

void vzDrawWireBox(wxDC& dc, const vzBox3D& box, double thetaX, double thetaY, double thetaZ, double aspect) {
    const vzRotationMatrix rotation = vzMakeRotation(thetaX, thetaY, thetaZ);
    const std::array half{(box.right - box.left) / 2.0, (box.bottom - box.top) / 2.0, (box.farZ - box.nearZ) / 2.0};

    // Bit n of a corner's number says at which end of axis n it lies.
    const auto project = [&](int corner) {
        PointT<double> at = Centre(box);
        for (int axis = 0; axis < 3; ++axis) {
            const double offset = corner >> axis & 1 ? half[axis] : -half[axis];
            at.x += rotation[0][axis] * offset;
            at.y += rotation[1][axis] * offset * aspect;
        }
        return PointT<int>(vzPlotraneW::ToUnit(at.x), vzPlotraneW::ToUnit(at.y));
    };
    vzOverlay overlay(dc);
    for (int corner = 0; corner < 8; ++corner)
        for (const int bit : {1, 2, 4})
            if (!(corner & bit)) overlay.Line(project(corner), project(corner | bit));
}

vzRotationTracker::vzRotationTracker(const vzViewpoint& start) : angles_{start.thetax, start.thetay, start.thetaz} {}

void vzRotationTracker::Update(wxDC* dc, const vzPlotraneW& widget, const PointT<int>& previous,
                               const PointT<int>& current, bool shift, bool drawOnly) {
    const vzBox3D& box = widget.Box3D();
    if (!drawOnly) Turn((shift ? TurnAboutViewingAxis : TurnAboutScreenAxes)(box, previous, current));
    if (dc) vzDrawWireBox(*dc, box, angles_[0], angles_[1], angles_[2], widget.Aspect());
}

void vzRotationTracker::Turn(const vzRotationMatrix& step) {
    const vzRotationMatrix view = vzMakeRotation(angles_[0], angles_[1], angles_[2]);
    const auto product = [&](int row, int column) {
        return step[row][0] * view[0][column] + step[row][1] * view[1][column] + step[row][2] * view[2][column];
    };
    angles_ = {std::asin(std::clamp(product(2, 1), -1.0, 1.0)), std::atan2(-product(2, 0), product(2, 2)),
               std::atan2(product(0, 1), product(1, 1))};
}
