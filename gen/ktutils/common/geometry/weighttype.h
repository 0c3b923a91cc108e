#pragma once

/// How far a blend has gone from a first shape (0) to a last one (1).
struct WeightType {
    double x = 0;  ///< for extents and coordinates along x
    double y = 0;  ///< for those along y
    double d = 0;  ///< for every other quantity
};
