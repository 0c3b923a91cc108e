#pragma once

// Circles and axis-parallel ellipses with the semi-axes a (along x) and b (along y). The crossing functions return
// the number of points, 0 to 2; of two, out1 is the one farther along the line. Angles are in radians.

#include "common/containers/points.h"

int ktIntersectLineCircle(const PointT<double>& p, double angle, const PointT<double>& centre, double r,
                          PointT<double>& out1, PointT<double>& out2);
/// Keeps only the points on the segment p1-p2.
int ktIntersectLineCircle(const PointT<double>& p1, const PointT<double>& p2, const PointT<double>& centre, double r,
                          PointT<double>& out1, PointT<double>& out2);
int ktIntersectLineEllipse(const PointT<double>& p, double angle, const PointT<double>& centre, double a, double b,
                           PointT<double>& out1, PointT<double>& out2);

/// Ramanujan's first approximation; 0 when a semi-axis is negative.
double ktGetEllipseCircumference(double a, double b);
/// Positive inside, negative outside; p is relative to the centre. tol says when the ellipse counts as a circle,
/// a segment or a point.
double ktGetDistanceFromEllipsePerimeter(const PointT<double>& p, double a, double b, double tol);
/// The angle that one chord may span on an arc whose radius is x times the error allowed.
double ktGetArcApproximationAngle(double x);
