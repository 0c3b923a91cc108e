// The chart engine's 3D view, and drawing on the faces of its box.

#include "ui/charts/maps/projection.h"

#include <algorithm>
#include <cmath>
#include <utility>

vzPoint3D vzBoxStart(const vzBox3D& box) {
    return {1.0 * box.left, 1.0 * box.bottom, 1.0 * box.nearZ};
}

vzPoint3D vzBoxEnd(const vzBox3D& box) {
    return {1.0 * box.right, 1.0 * box.top, 1.0 * box.farZ};
}

double vzToBox(const vzPlotraneW& widget, int axis, double value, int n) {
    constexpr double kInPlaceOfZero = 1e-30;
    const vzAxisPair& pair = widget.Pair(n);
    // A logarithmic scale works on exponents, so 1000 goes in as 3. Zero and negative values,
    // which have no logarithm, go in as -30.
    return pair.scale3D[axis].ToUnits(pair.logarithmic[axis] ? std::log10(value <= 0 ? kInPlaceOfZero : value) : value);
}

double vzHoldInBox(const vzBox3D& box, int axis, double units) {
    const double start = vzBoxStart(box)[axis], end = vzBoxEnd(box)[axis];
    // The start of an edge may be the larger number, and std::clamp needs its bounds in order.
    return std::clamp(units, std::min(start, end), std::max(start, end));
}

vzProjection::vzProjection(const vzPlotraneW& widget)
    : rows_(vzMakeRotation(widget.Viewpoint().thetax, widget.Viewpoint().thetay, widget.Viewpoint().thetaz)) {
    // The aspect is worked into the y row once, when the projection is made. Viewpoint, box and
    // aspect are all read here, so a projection made before one of them changes is out of date.
    for (double& entry : rows_[kvzY]) entry *= widget.Aspect();
    for (const int axis : {kvzX, kvzY, kvzZ})
        centre_[axis] = (vzBoxStart(widget.Box3D())[axis] + vzBoxEnd(widget.Box3D())[axis]) / 2;
}

PointT<int> vzProjection::OnWidget(const vzPoint3D& inBox) const {
    const vzPoint3D p = Project(inBox);
    return {vzPlotraneW::ToUnit(p[kvzX]), vzPlotraneW::ToUnit(p[kvzY])};
}

// Only stores the angles. The next vzProjection picks them up, but a plane already set by
// SetProjectPlane keeps the directions it was given and must be set again.
void vzPlotraneW::ViewPoint3D(float thetaX, float thetaY, float thetaZ) {
    viewpoint_.thetax = thetaX;
    viewpoint_.thetay = thetaY;
    viewpoint_.thetaz = thetaZ;
}

void vzPlotraneW::BoxSize3D(float x, float y, float z) {
    viewpoint_.xside3d = x;
    viewpoint_.yside3d = y;
    viewpoint_.zside3d = z;
}

// Takes units of the box, not axis values; MoveDraw3D is the one that converts through the scales.
void vzPlotraneW::MoveTo3D(int x, int y, int z) {
    const PointT<int> p = vzProjection(*this).OnWidget({1.0 * x, 1.0 * y, 1.0 * z});
    MoveToW(p.x, p.y);
}

void vzPlotraneW::LineTo3D(int x, int y, int z) {
    const PointT<int> p = vzProjection(*this).OnWidget({1.0 * x, 1.0 * y, 1.0 * z});
    LineToW(p.x, p.y);
}

void vzPlotraneW::MoveDraw3D(float x, float y, float z, int n, int mode, bool clipToBox) {
    n = PairNumber(n);
    vzAxisPair& pair = pairs_[n];
    const bool finite = std::isfinite(x) && std::isfinite(y) && std::isfinite(z);
    // Stores whether this point breaks the line and fetches whether the last one did. After
    // finite, NaN, finite, the third point is moved to, not drawn to, so the gap stays open. This
    // is kept per axis pair, so curves on different pairs do not interrupt each other.
    const bool afterGap = std::exchange(pair.interrupted, !finite);
    if (!finite) return;

    vzPoint3D at{x, y, z};
    for (const int axis : {kvzX, kvzY, kvzZ}) {
        const double units = vzToBox(*this, axis, at[axis], n);
        // The clip box applies in any case, the axis box only on request and before it.
        at[axis] = vzHoldInBox(clip_, axis, clipToBox ? vzHoldInBox(box_, axis, units) : units);
        // Recorded before the return for kvzOnlyLocate, so that a point which is merely located
        // also becomes the last one.
        pair.last[axis] = static_cast<int>(std::lround(at[axis]));
    }
    UsePair(n);
    if (mode == kvzOnlyLocate) return;

    const PointT<int> p = vzProjection(*this).OnWidget(at);
    if (mode == kvzDrawLine && !afterGap)
        LineToW(p.x, p.y);
    else
        MoveToW(p.x, p.y);
    if (pair.marker) SetMarker(pair.marker, p.x, p.y);
}

void vzPlotraneW::SetProjectPlane(int a, int b, int c, int code) {
    const auto [left, right, bottom, top, nearZ, farZ] = box_;
    // The comparisons rely on the order of the face codes: bottom and top first, then left and
    // right, then near and far.
    const bool level = code <= kvzTopFace, side = !level && code <= kvzRightFace;
    const auto toBox = [&](double across, double down) -> vzPoint3D {
        // On a level face depth runs against the plot's y, hence the minus. A farZ of 300 becomes
        // the plot's top at -300, and a point there is turned back to 300.
        if (level) return {across, 1.0 * (code == kvzTopFace ? box_.top : box_.bottom), -down};
        if (side) return {1.0 * (code == kvzRightFace ? box_.right : box_.left), down, across};
        return {across, down, 1.0 * (code == kvzNearFace ? box_.nearZ : box_.farZ)};
    };
    SetPlotRect({side ? nearZ : left, level ? -farZ : top, side ? farZ : right, level ? -nearZ : bottom});

    const vzProjection projection(*this);
    const vzPoint3D origin = projection.Project(toBox(0, 0));
    const auto direction = [&](double across, double down) {
        const vzPoint3D p = projection.Project(toBox(across, down));
        return PointT<double>(p[kvzX] - origin[kvzX], p[kvzY] - origin[kvzY]);
    };
    // Keeps the image of the face's zero point and the images of one unit across and one unit down
    // as offsets from it. They are left in double, since rounding a single unit would multiply
    // over the length of the face.
    plane_ = {true, a, b, c, code, {origin[kvzX], origin[kvzY]}, direction(1, 0), direction(0, 1)};
}

// Takes the rectangle from the box, so one that was set differently before SetProjectPlane does
// not come back.
void vzPlotraneW::DeselectProjectPlane() {
    SetPlotRect({box_.left, box_.top, box_.right, box_.bottom});
    plane_.on = false;
}
