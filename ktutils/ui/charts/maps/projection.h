#pragma once

#include <array>

#include "ui/charts/engine/vzplotrane.h"
#include "ui/charts/windows/vzrotation.h"

/// The last argument of SetProjectPlane. On the level faces depth runs upwards, on the side faces to the right.
enum vzFace : int { kvzBottomFace, kvzTopFace, kvzLeftFace, kvzRightFace, kvzNearFace, kvzFarFace };

constexpr vzFace vzOpposite(vzFace face) {
    return static_cast<vzFace>(face ^ 1);
}

/// The mode of MoveDraw3D.
enum vzPenMode : int { kvzOnlyLocate, kvzMovePen, kvzDrawLine };

/// The options that only 3D axes have, besides those of vzAxisOption.
enum vzAxis3DOption : int { kvzAxisFar = 0x04, kvzAxisThroughIntersection = 0x08 };

/// Units, indexed by vzAxis: across, down and away from the viewer.
using vzPoint3D = std::array<double, 3>;

/// How the 3D box of a widget appears under its present viewing angles.
class vzProjection {
public:
    explicit vzProjection(const vzPlotraneW& widget);

    vzPoint3D Project(const vzPoint3D& inBox) const {
        const vzPoint3D d{inBox[kvzX] - centre_[kvzX], inBox[kvzY] - centre_[kvzY], inBox[kvzZ] - centre_[kvzZ]};
        const auto along = [&](int axis) {
            return centre_[axis] + rows_[axis][kvzX] * d[kvzX] + rows_[axis][kvzY] * d[kvzY] +
                   rows_[axis][kvzZ] * d[kvzZ];
        };
        return {along(kvzX), along(kvzY), along(kvzZ)};
    }
    PointT<int> OnWidget(const vzPoint3D& inBox) const;
    /// What a step of one unit along an axis of the box adds to a projected point.
    vzPoint3D Step(int axis) const { return {rows_[kvzX][axis], rows_[kvzY][axis], rows_[kvzZ][axis]}; }

private:
    vzRotationMatrix rows_;
    vzPoint3D centre_;
};

/// The corners at which all three axes begin and end.
vzPoint3D vzBoxStart(const vzBox3D& box);
vzPoint3D vzBoxEnd(const vzBox3D& box);

/// A value in units of the box along an axis of pair n; it may lie outside the box.
double vzToBox(const vzPlotraneW& widget, int axis, double value, int n);
double vzHoldInBox(const vzBox3D& box, int axis, double units);
