#pragma once

#include <algorithm>
#include <cmath>

#include "common/containers/points.h"
#include "common/geometry/pixels.h"

/// Maps a rectangle in user units (y upwards, either axis may be reversed) onto a rectangle of pixels. Set both,
/// the user rectangle with an area, before converting. DevPoint and DevRect stand for wxPoint and wxRect.
class RectTransform {
public:
    /// Rounded device coordinates stay within this distance of 0, so that sums of them still fit an int.
    static constexpr int kMaxDevCoordinate = 1 << 28;

    void SetUsrRect(const RectT<double>& rect);
    /// A width or height of 0 counts as 1.
    void SetDevRect(const DevRect& rect);
    const RectT<double>& GetUsrRect() const { return usr_; }
    const DevRect& GetDevRect() const { return dev_; }

    PointT<double> ToDevAccurate(double x, double y) const {
        return {(x - usr_.left) * devW_ / usrW_ + devX0_, (y - usr_.bottom) * devH_ / usrH_ + devY0_};
    }
    PointT<double> ToDevAccurate(const PointT<double>& p) const { return ToDevAccurate(p.x, p.y); }
    DevPoint ToDev(double x, double y) const {
        const PointT<double> exact = ToDevAccurate(x, y);
        return {ToPixel(exact.x), ToPixel(exact.y)};
    }
    DevPoint ToDev(const PointT<double>& p) const { return ToDev(p.x, p.y); }
    /// From the corner (left, top) to (right, bottom): the width and the height may be negative.
    DevRect ToDev(const RectT<double>& r) const;
    DevRect ToDevValidated(const RectT<double>& r) const;

    PointT<double> ToUsrAccurate(double x, double y) const {
        return {(x - devX0_) * usrW_ / devW_ + usr_.left, (y - devY0_) * usrH_ / devH_ + usr_.bottom};
    }
    PointT<double> ToUsrAccurate(const PointT<double>& p) const { return ToUsrAccurate(p.x, p.y); }
    PointT<double> ToUsr(int x, int y) const { return ToUsrAccurate(x, y); }
    PointT<double> ToUsr(const DevPoint& p) const { return ToUsr(p.x, p.y); }
    /// Reversed axes stay reversed.
    RectT<double> ToUsr(const DevRect& r) const;
    /// With left <= right and bottom <= top.
    RectT<double> ToUsrValidated(const DevRect& r) const;

    double ToDevDistanceX(double d) const { return std::abs(devW_ / usrW_) * d; }
    double ToDevDistanceY(double d) const { return std::abs(devH_ / usrH_) * d; }
    double ToUsrDistanceX(double d) const { return std::abs(usrW_ / devW_) * d; }
    double ToUsrDistanceY(double d) const { return std::abs(usrH_ / devH_) * d; }

    /// Lengths along a direction, which is given in the user plane for both ways.
    double ToDevDistanceRadians(double d, double angle) const;
    double ToUsrDistanceRadians(double d, double angle) const;
    double ToDevDistanceDegrees(double d, double angle) const;
    double ToUsrDistanceDegrees(double d, double angle) const;

    /// A user direction as the anticlockwise angle on the screen that arcs are drawn with; both in degrees.
    double ToDevAngle(double angle) const;

private:
    /// Halves round away from zero; what is no number goes to the lower limit.
    static int ToPixel(double value) {
        constexpr double limit = kMaxDevCoordinate;
        const double held = std::min(std::max(-limit, value), limit);
        return static_cast<int>(held + std::copysign(0.5, held));
    }

    RectT<double> usr_;
    DevRect dev_;
    double usrW_ = 0, usrH_ = 0;
    double devX0_ = 0, devY0_ = 0, devW_ = 0, devH_ = 0;
};

/// Whether p is less than `tolerance` pixels from the segment a-b, both along and across it.
bool ktIsLineHit(const PointT<double>& p, const PointT<double>& a, const PointT<double>& b,
                 const RectTransform& transform, int tolerance);
/// Whether p is at most `radius` pixels from q.
bool ktIsPointHit(const PointT<double>& p, const PointT<double>& q, const RectTransform& transform, int radius);

/// The user length of so many whole pixels; never negative.
double pixels_to_units_x(double pixels, const RectTransform& transform);
double pixels_to_units_y(double pixels, const RectTransform& transform);
