#pragma once

// Questions about one polygon. A tolerance is a distance; a negative one stands for rounding errors only.

#include "common/containers/list.h"
#include "common/containers/points.h"

/// The vertices of a polygon in order; the edge from the last back to the first is implied.
using ktOutline = List<PointT<double>>;
using ktOutlineSet = List<ktOutline>;

/// Vertices are inside. Of two polygons that share an edge, one holds the points on it.
bool ktPolygonContains(const ktOutline& poly, const PointT<double>& p);
/// The boundary is inside.
bool ktPolygonContains(const ktOutline& poly, const PointT<double>& p, double tol);
bool ktPolygonContains(const ktOutline& poly, const PointT<double>& p, double tol, bool& onVertex, bool& onEdge);

bool ktCheckPolygonVerticesAntiClockwise(const ktOutline& poly);
/// True when two edges that are not neighbours meet in one point.
bool ktCheckPolygonEdgesIntersect(const ktOutline& poly);

/// Fills `out` with the places where the segment enters or leaves the polygon, ordered from p1, as points or as
/// distances from p1. Returns their number.
int ktIntersectLinePolygon(List<PointT<double>>& out, const PointT<double>& p1, const PointT<double>& p2,
                           const ktOutline& poly, double tol);
int ktIntersectLinePolygon(List<double>& out, const PointT<double>& p1, const PointT<double>& p2, const ktOutline& poly,
                           double tol);

class ktLineShapeIntersections;

/// Appends to `out` the stretches inside the polygon of the endless line through p; the angle is in radians.
void ktGetLinePolygonIntersections(const PointT<double>& p, double angle, const ktOutline& poly, double tol,
                                   ktLineShapeIntersections& out);
