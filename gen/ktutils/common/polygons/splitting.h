#pragma once

#include "common/polygons/outline.h"

enum class ktSplitDirection { Horizontal, Vertical, Either };

/// Cuts the members with too many vertices along lines of the given direction; the pieces take their place.
/// False when some member could not be made small enough.
bool ktSplitPolygons(ktOutlineSet& set, int maxVertices, ktSplitDirection dir, double tol);
