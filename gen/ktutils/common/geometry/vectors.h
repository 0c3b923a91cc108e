#pragma once

// Points, vectors and directions of the plane. y grows upwards; angles run anticlockwise from +x and are in
// radians unless a name says degrees.

#include <algorithm>
#include <climits>
#include <cmath>
#include <utility>

#include "common/containers/points.h"

/// Exchanges two values.
inline void dswap(double& a, double& b) {
    std::swap(a, b);
}
inline void pswap(PointT<double>& p, PointT<double>& q) {
    std::swap(p, q);
}

/// a - b, for sorting.
constexpr int ktCompareInts(int a, int b) {
    return static_cast<int>(std::clamp<long long>(static_cast<long long>(a) - b, INT_MIN, INT_MAX));
}
constexpr int ktCompareInts(const int* a, const int* b) {
    return ktCompareInts(*a, *b);
}

/// The next and the previous index of the ring lo..hi, such as the vertices of an outline.
constexpr int ktGetIncrementInRange(int i, int lo, int hi) {
    return i >= hi ? lo : i + 1;
}
constexpr int ktGetDecrementInRange(int i, int lo, int hi) {
    return i <= lo ? hi : i - 1;
}
constexpr void ktIncrementInRange(int& i, int lo, int hi) {
    i = ktGetIncrementInRange(i, lo, hi);
}
constexpr void ktDecrementInRange(int& i, int lo, int hi) {
    i = ktGetDecrementInRange(i, lo, hi);
}

// Vectors

inline PointT<double> ktGetVector(const PointT<double>& from, const PointT<double>& to) {
    return {to.x - from.x, to.y - from.y};
}
/// p + t v.
inline PointT<double> ktGetPointAlong(const PointT<double>& p, const PointT<double>& v, double t) {
    return {p.x + t * v.x, p.y + t * v.y};
}
inline double ktDot(const PointT<double>& u, const PointT<double>& v) {
    return u.x * v.x + u.y * v.y;
}
/// Positive when v points to the left of u.
inline double ktCross(const PointT<double>& u, const PointT<double>& v) {
    return u.x * v.y - u.y * v.x;
}

inline double ktGetVectorLen(double dx, double dy) {
    return std::sqrt(dx * dx + dy * dy);
}
/// The distance from the origin.
inline double ktGetDistance(const PointT<double>& p) {
    return ktGetVectorLen(p.x, p.y);
}
inline double ktGetDistance(const PointT<double>& p, const PointT<double>& q) {
    return ktGetDistance(ktGetVector(p, q));
}
inline double ktGetVectorLen(const PointT<double>& p, const PointT<double>& q) {
    return ktGetDistance(p, q);
}

inline double ktGetMidpoint(double a, double b) {
    return std::min(a, b) + std::abs(b - a) / 2;
}
inline PointT<double> ktGetMidpoint(const PointT<double>& p, const PointT<double>& q) {
    return {(p.x + q.x) / 2, (p.y + q.y) / 2};
}
inline PointT<double> ktGetVectorMidpoint(const PointT<double>& p, const PointT<double>& q) {
    return ktGetPointAlong(p, ktGetVector(p, q), 0.5);
}

/// Gives p the smaller x (or y) of the two points; the other coordinate stays where it is.
void ktSortPoints(PointT<double>& p, PointT<double>& q, bool byY);

void ktCartesianToPolar(const PointT<double>& p, double& r, double& angle);
PointT<double> ktPolarToCartesian(double r, double angle);

/// p turned about the origin.
PointT<double> ktRotateRadians(const PointT<double>& p, double angle);
PointT<double> ktRotateDegrees(const PointT<double>& p, double angle);
void ktRotateAroundPoint(const PointT<double>& centre, PointT<double>& p, double angle);

// Directions

/// The direction of a vector, or from p to q, within half a turn either way.
double ktGetAngleRadians(const PointT<double>& v);
double ktGetAngleDegrees(const PointT<double>& v);
double ktGetAngleRadians(const PointT<double>& p, const PointT<double>& q);
double ktGetAngleDegrees(const PointT<double>& p, const PointT<double>& q);

/// The shorter arc between two directions, from 0 to half a turn.
double ktGetAngleDifferenceRadians(double a, double b);
double ktGetAngleDifferenceDegrees(double a, double b);
/// The middle of the shorter arc, from 0 to 360.
double ktGetMeanDegrees(double a, double b);
