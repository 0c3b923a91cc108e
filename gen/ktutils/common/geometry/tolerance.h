#pragma once

// The tolerance rule of the plane geometry: a negative tolerance selects the library's default tests, any other is
// a strict absolute bound. Equal values pass every bound.

#include <cmath>

#include "common/numbers/ktnumeric.h"

inline constexpr double kDefaultTolerance = -1;

inline bool ktIsZeroWithin(double x, double tol) {
    return tol < 0 ? DoubleIsZero(x) : x == 0 || std::abs(x) < tol;
}

inline bool ktAreEqualWithin(double a, double b, double tol) {
    return tol < 0 ? DoublesAreEqual(a, b) : ktIsZeroWithin(a - b, tol);
}

inline bool ktAreEqualWithin(const PointT<double>& p, const PointT<double>& q, double tol) {
    return ktAreEqualWithin(p.x, q.x, tol) && ktAreEqualWithin(p.y, q.y, tol);
}

/// a <= b, or equal within the tolerance.
inline bool ktIsAtMostWithin(double a, double b, double tol) {
    return a <= b || ktAreEqualWithin(a, b, tol);
}
