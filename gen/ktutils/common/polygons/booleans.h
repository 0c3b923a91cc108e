#pragma once

// Union, difference and intersection of polygons of either orientation, concave ones included.
//
// Vertices and edges closer than `tol` are taken to touch, and pieces thinner than it are dropped. Results have no
// holes: an area with a hole comes in pieces, cut through the hole. They run anticlockwise, but a difference runs as
// the polygon from which it was cut. A polygon with fewer than three distinct vertices, or with a coordinate that is
// not finite, counts as nothing.

#include "common/polygons/outline.h"

/// These replace `out` by their result and return the number of its polygons.
int ktIntersectPolygons(ktOutlineSet& out, const ktOutline& a, const ktOutline& b, double tol);
int ktIntersectPolygonRect(ktOutlineSet& out, const ktOutline& a, const RectT<double>& r, double tol);
int ktAddPolygons(ktOutlineSet& out, const ktOutline& a, const ktOutline& b, double tol);
/// Cuts the FIRST polygon out of the second.
int ktSubtractPolygons(ktOutlineSet& out, const ktOutline& a, const ktOutline& b, double tol);

/// Takes the members that the polygon joins out of the set and appends their union with it.
void ktAddPolygon(ktOutlineSet& set, const ktOutline& poly, double tol);
/// Replaces each member, at its place, by what remains of it.
void ktSubtractPolygon(ktOutlineSet& set, const ktOutline& poly, double tol);
