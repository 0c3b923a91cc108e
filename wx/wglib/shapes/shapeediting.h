#pragma once

// What the mouse does to the shapes of a general guide. Points are in the guide's window, in um.

#include "wx/wglib/shapes/mwgshape.h"

class MWGHoleOverride;
class MWGHoleyFibre;

/// Without the last digits, in which 3 * 0.1 differs from 0.3.
double wgTidied(double length);

inline PointT<double> wgDisplacement(const PointT<double>& from, const PointT<double>& to) {
    return {to.x - from.x, to.y - from.y};
}

/// A coordinate jumps to the last grid line that it passes, and stays until it passes one.
struct wgSnapGrid {
    static double SnapMove(double coordinate, double displacement, double spacing);
    PointT<double> Move(const PointT<double>& point, const PointT<double>& by) const {
        return {SnapMove(point.x, by.x, spacingX), SnapMove(point.y, by.y, spacingY)};
    }

    double spacingX = 0;  ///< 0: no snapping
    double spacingY = 0;
};

/// Where a shape is held: edge bits for a rectangle or ellipse, the number of a vertex, from 1, for a polygon.
enum wgGrip : int { kGripWhole = 0, kGripLeft = 1, kGripRight = 2, kGripBottom = 4, kGripTop = 8 };

/// For a point inside the shape. The grips are a tenth of its size wide.
int GripAt(const MWGShape& shape, const PointT<double>& point);
/// Moves the shape, or the gripped edges or vertex. With kGripWhole its position and placement are both right
/// afterwards; else only the placement is, and the guide must derive the position from it.
void Deform(MWGShape& shape, const PointT<double>& displacement, int grip, const wgSnapGrid& grid);

/// Position, angle and outline, with their expressions; the two are of one class.
void CopyGeometry(MWGShape& shape, const MWGShape& source);
bool HaveSameGeometry(const MWGShape& a, const MWGShape& b);

/// Of a holey fibre only the cladding.
MWGShape::Outline GetDragOutline(const MWGShape& shape);
MWGShape::Outline GetHandlePoints(const MWGShape& shape);

/// The override of a hole, from 1; one that changes nothing when the fibre has none.
MWGHoleOverride GetHoleOverride(const MWGHoleyFibre& fibre, int hole);
/// One that changes nothing is not kept. False when the fibre stays as it was.
bool SetHoleOverride(MWGHoleyFibre& fibre, const MWGHoleOverride& edited);
