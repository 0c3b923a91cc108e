#pragma once

// Distances to and crossings of lines. A point with a direction angle (radians) is an infinite line, two points are
// a segment. Tolerances follow tolerance.h. Outputs beyond the number of results carry no meaning.

#include "common/geometry/vectors.h"

/// Twice the area of the triangle, positive when p lies to the left of a line from a to b.
inline double ktGetSideOfLine(const PointT<double>& p, const PointT<double>& a, const PointT<double>& b) {
    return ktCross(ktGetVector(a, b), ktGetVector(a, p));
}
/// What the edge from a to b adds to the number of times that an outline winds around p: 1, -1 or 0. Of two outlines
/// that share an edge, one winds around the points on it.
inline int ktGetWindingOfEdge(const PointT<double>& p, const PointT<double>& a, const PointT<double>& b) {
    if (a.y <= p.y) return b.y > p.y && ktGetSideOfLine(p, a, b) > 0 ? 1 : 0;
    return b.y <= p.y && ktGetSideOfLine(p, a, b) < 0 ? -1 : 0;
}

/// The distance of p from the line through q, positive on its left.
double ktGetDistanceFromLine(const PointT<double>& p, const PointT<double>& q, double angle);
/// The signed position of p's foot on the line through q.
double ktGetDistanceAlongLine(const PointT<double>& p, const PointT<double>& q, double angle);

/// The distance of p from the segment a-b.
double ktGetDistanceFromLine(const PointT<double>& p, const PointT<double>& a, const PointT<double>& b);
/// The same in two parts: how far p's foot lies beyond the nearer end, and how far p is from the infinite line.
void ktGetDistanceFromLine(const PointT<double>& p, const PointT<double>& a, const PointT<double>& b, double& along,
                           double& across);
/// The signed position of p's foot, from a towards b; 0 when they coincide.
double ktGetDistanceAlongLine(const PointT<double>& p, const PointT<double>& a, const PointT<double>& b);
PointT<double> ktGetNearestPointOnLine(const PointT<double>& p, const PointT<double>& a, const PointT<double>& b);

bool ktIsPointOnLine(const PointT<double>& p, const PointT<double>& q, double angle, double tol);
bool ktIsPointOnLine(const PointT<double>& p, const PointT<double>& a, const PointT<double>& b, double tol);
/// Whether p lies in the box around the segment a-b, edges included.
bool ktLineIsNearby(const PointT<double>& p, const PointT<double>& a, const PointT<double>& b, double tolAlong,
                    double tolAcross);

/// Two infinite lines; false when they are parallel.
bool ktIntersectLines(const PointT<double>& p1, double angle1, const PointT<double>& p2, double angle2,
                      PointT<double>& out);
/// The segments p1-p2 and p3-p4: 0, 1 for the crossing s, or 2 for an overlap from s to e. ds and de are the
/// distances of s and e from p1.
int ktIntersectLines(const PointT<double>& p1, const PointT<double>& p2, const PointT<double>& p3,
                     const PointT<double>& p4, PointT<double>& s, PointT<double>& e, double& ds, double& de,
                     double tol);
/// The same for the segment p1-p2 and the infinite line through p3.
int ktIntersectLines(const PointT<double>& p1, const PointT<double>& p2, const PointT<double>& p3, double angle3,
                     PointT<double>& s, PointT<double>& e, double& ds, double& de, double tol);
/// Whether the segments p1-p2 and p3-p4 meet in exactly one point, ends included.
bool ktIntersectLines(const PointT<double>& p1, const PointT<double>& p2, const PointT<double>& p3,
                      const PointT<double>& p4, PointT<double>& out, double tol);

/// Searches a crossing with the curve y = f(x), starting at pt.x. False when the search does not settle, and for a
/// line that is all but horizontal.
bool ktIntersectLineCurve(PointT<double>& pt, const PointT<double>& linePoint, double angle, double (*f)(double),
                          double tol);
bool ktIntersectLineCurve(PointT<double>& pt, const PointT<double>& p1, const PointT<double>& p2, double (*f)(double),
                          double tol);
