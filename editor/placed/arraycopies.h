#pragma once

// Which copies of an array lie somewhere. Arrays may have millions of copies, so nobody should ask them all.

#include <algorithm>
#include <cmath>

#include "editor/placed/ktappplacedobject.h"

/// Of one axis, counted from 0; none when the last one is before the first.
struct ktCopyRange {
    int first, last;
};

/// Those that stand off the first one by `low` to `high`, and perhaps one more at either end.
inline ktCopyRange ktGetCopiesBetween(double low, double high, double spacing, int count) {
    if (count == 1 || spacing == 0) return {0, 0};  // with no spacing all are in one place
    constexpr double kMargin = 1e-6;                // of the spacing
    const auto [from, to] = std::minmax({low / spacing, high / spacing});
    return {static_cast<int>(std::clamp<double>(std::ceil(from - kMargin), 0, count)),
            static_cast<int>(std::clamp<double>(std::floor(to + kMargin), -1, count - 1))};
}

/// Calls visit(column, row) for the copies that meet the area, until it answers true, and gives its last answer. The
/// area and the rectangle of the first copy are in the object's own coordinates.
bool ktAnyCopyIn(const ktAppPlacedObject& array, const ktPlanRect& firstCopy, const ktPlanRect& area, auto visit) {
    const ktCopyRange columns = ktGetCopiesBetween(area.left - firstCopy.right, area.right - firstCopy.left,
                                                   array.GetAxis1Spacing(), array.GetAxis1NumObjects());
    const ktCopyRange rows = ktGetCopiesBetween(area.bottom - firstCopy.top, area.top - firstCopy.bottom,
                                                array.GetAxis2Spacing(), array.GetAxis2NumObjects());
    for (int row = rows.first; row <= rows.last; ++row)
        for (int column = columns.first; column <= columns.last; ++column)
            if (visit(column, row)) return true;
    return false;
}
