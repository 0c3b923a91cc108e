/*
 * Converts between Cartesian and polar form, turns points and compares directions. The degree
 * versions convert and defer to the radian ones, except where arcs and means are reduced by full
 * turns directly. Directions come from one atan2 call, so they share its range and its treatment
 * of -0.
 */
#include "common/geometry/vectors.h"

#include <numbers>

#include "common/numbers/ktnumeric.h"

namespace {

double ShorterArc(double a, double b, double fullTurn) {
    const double arc = std::abs(ktLimitAngle(a, fullTurn) - ktLimitAngle(b, fullTurn));
    // The way round through zero may be shorter: 350 and 10 differ by 340, which leaves 20.
    return std::min(arc, fullTurn - arc);
}

/// From 0 up to 360.
double ReducedDegrees(double angle) {
    const double rest = std::fmod(angle, 360);
    return rest < 0 ? rest + 360 : rest;
}

}  // namespace

void ktSortPoints(PointT<double>& p, PointT<double>& q, bool byY) {
    double& low = byY ? p.y : p.x;
    double& high = byY ? q.y : q.x;
    // Swaps single coordinates, not points: (5, 1) and (2, 7) sorted by x become (2, 1) and (5,
    // 7).
    if (low > high) std::swap(low, high);
}

void ktCartesianToPolar(const PointT<double>& p, double& r, double& angle) {
    r = ktGetDistance(p);
    angle = ktGetAngleRadians(p);
}

PointT<double> ktPolarToCartesian(double r, double angle) {
    return {r * std::cos(angle), r * std::sin(angle)};
}

PointT<double> ktRotateRadians(const PointT<double>& p, double angle) {
    const double cosine = std::cos(angle);
    const double sine = std::sin(angle);
    return {p.x * cosine - p.y * sine, p.x * sine + p.y * cosine};
}

PointT<double> ktRotateDegrees(const PointT<double>& p, double angle) {
    return ktRotateRadians(p, ktDegreesToRadians(angle));
}

void ktRotateAroundPoint(const PointT<double>& centre, PointT<double>& p, double angle) {
    p = ktGetPointAlong(centre, ktRotateRadians(ktGetVector(centre, p), angle), 1);
}

// Adding 0 turns -0 into +0, for which the direction along -x is +pi.
double ktGetAngleRadians(const PointT<double>& v) {
    return std::atan2(v.y + 0.0, v.x);
}

double ktGetAngleDegrees(const PointT<double>& v) {
    return ktRadiansToDegrees(ktGetAngleRadians(v));
}

double ktGetAngleRadians(const PointT<double>& p, const PointT<double>& q) {
    return ktGetAngleRadians(ktGetVector(p, q));
}

double ktGetAngleDegrees(const PointT<double>& p, const PointT<double>& q) {
    return ktGetAngleDegrees(ktGetVector(p, q));
}

double ktGetAngleDifferenceRadians(double a, double b) {
    return ShorterArc(a, b, 2 * std::numbers::pi);
}

double ktGetAngleDifferenceDegrees(double a, double b) {
    return ShorterArc(a, b, 360);
}

double ktGetMeanDegrees(double a, double b) {
    a = ReducedDegrees(a);
    b = ReducedDegrees(b);
    // From 180 apart the shorter arc is taken through zero: 300 and 20 give -20, reduced to 340.
    // Opposite directions also land here, so 0 and 180 give 270.
    return std::abs(b - a) < 180 ? (a + b) / 2 : ReducedDegrees((a + b - 360) / 2);
}
