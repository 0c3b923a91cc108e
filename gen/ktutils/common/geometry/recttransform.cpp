/*
 * Converts points, rectangles, lengths and angles between user units and pixels by a separate
 * linear scale for each axis. SetUsrRect and SetDevRect store the spans and the origin that the
 * conversions read, so both must run first, in either order. The spans keep their signs, which
 * handle reversed axes and downward pixel rows, while lengths use absolute scales. The hit tests
 * at the end use these conversions to measure in pixels.
 */
#include "common/geometry/recttransform.h"

#include <numbers>

#include "common/geometry/lines.h"
#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"

void RectTransform::SetUsrRect(const RectT<double>& rect) {
    usr_ = rect;
    // Negative for a reversed axis. Conversions to pixels divide by these spans, so neither may be
    // 0.
    usrW_ = rect.right - rect.left;
    usrH_ = rect.top - rect.bottom;
}

void RectTransform::SetDevRect(const DevRect& rect) {
    dev_ = rect;
    if (dev_.width == 0) dev_.width = 1;
    if (dev_.height == 0) dev_.height = 1;
    devW_ = dev_.width;
    // The negative height turns y upwards, with the origin at the bottom. For y = 0 and a height
    // of 100, the user bottom maps to 100 and the top to 0.
    devH_ = -static_cast<double>(dev_.height);
    devX0_ = dev_.x;
    devY0_ = dev_.y - devH_;
}

DevRect RectTransform::ToDev(const RectT<double>& r) const {
    // Each corner is rounded by itself and the size is the difference, so rectangles that share a
    // user edge also share the pixel edge.
    const DevPoint first = ToDev(r.left, r.top);
    const DevPoint second = ToDev(r.right, r.bottom);
    return {first.x, first.y, second.x - first.x, second.y - first.y};
}

DevRect RectTransform::ToDevValidated(const RectT<double>& r) const {
    const DevRect d = ToDev(r);
    // A width of -5 at x = 10 becomes a width of 5 at x = 5.
    return {d.x + std::min(d.width, 0), d.y + std::min(d.height, 0), std::abs(d.width), std::abs(d.height)};
}

RectT<double> RectTransform::ToUsr(const DevRect& r) const {
    const PointT<double> first = ToUsr(r.x, r.y);
    const PointT<double> second =
        ToUsrAccurate(static_cast<double>(r.x) + r.width, static_cast<double>(r.y) + r.height);
    return {first.x, first.y, second.x, second.y};
}

RectT<double> RectTransform::ToUsrValidated(const DevRect& r) const {
    RectT<double> u = ToUsr(r);
    if (u.left > u.right) std::swap(u.left, u.right);
    if (u.bottom > u.top) std::swap(u.bottom, u.top);
    return u;
}

double RectTransform::ToDevDistanceRadians(double d, double angle) const {
    // Scales a unit vector along the direction and takes its length. With 2 pixels per unit in x
    // and 1 in y, a unit at 45 degrees is about 1.58 pixels long.
    return d * ktGetVectorLen(ToDevDistanceX(std::cos(angle)), ToDevDistanceY(std::sin(angle)));
}

double RectTransform::ToUsrDistanceRadians(double d, double angle) const {
    return d / ToDevDistanceRadians(1, angle);
}

double RectTransform::ToDevDistanceDegrees(double d, double angle) const {
    return ToDevDistanceRadians(d, ktDegreesToRadians(angle));
}

double RectTransform::ToUsrDistanceDegrees(double d, double angle) const {
    return ToUsrDistanceRadians(d, ktDegreesToRadians(angle));
}

double RectTransform::ToDevAngle(double angle) const {
    const PointT<double> direction = ktPolarToCartesian(1, ktDegreesToRadians(angle));
    // Pixel rows count downwards, while an anticlockwise angle on the screen counts upwards.
    return ktGetAngleDegrees(PointT<double>(direction.x * devW_ / usrW_, -direction.y * devH_ / usrH_));
}

bool ktIsLineHit(const PointT<double>& p, const PointT<double>& a, const PointT<double>& b,
                 const RectTransform& transform, int tolerance) {
    double along, across;
    ktGetDistanceFromLine(p, a, b, along, across);
    const double direction = ktGetAngleRadians(a, b);
    // The two distances are scaled separately, since the pixels per unit may differ between the
    // line's direction and its perpendicular.
    return transform.ToDevDistanceRadians(along, direction) < tolerance &&
           transform.ToDevDistanceRadians(across, direction + std::numbers::pi / 2) < tolerance;
}

bool ktIsPointHit(const PointT<double>& p, const PointT<double>& q, const RectTransform& transform, int radius) {
    // Unrounded positions keep pixel rounding out of the test. An offset of (3, 4) just hits with
    // a radius of 5.
    const PointT<double> offset = ktGetVector(transform.ToDevAccurate(p), transform.ToDevAccurate(q));
    return ktDot(offset, offset) <= static_cast<double>(radius) * radius;
}

double pixels_to_units_x(double pixels, const RectTransform& transform) {
    // The fraction is dropped before scaling: at 4 pixels per unit, both 2.9 and -2.9 give 0.5.
    return transform.ToUsrDistanceX(std::abs(std::trunc(pixels)));
}

double pixels_to_units_y(double pixels, const RectTransform& transform) {
    return transform.ToUsrDistanceY(std::abs(std::trunc(pixels)));
}
