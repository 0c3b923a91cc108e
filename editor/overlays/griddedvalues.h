#pragma once

#include <algorithm>
#include <functional>
#include <vector>

/// Calculated values at the nodes of a rectangular grid over a plan (z, x) or a cut (s, y). The grid may be uneven.
struct ktGriddedValues {
    /// False without an area, or with another number of values than nodes.
    bool IsComplete() const {
        const auto rises = [](const std::vector<float>& places) {
            return places.size() > 1 && std::ranges::is_sorted(places, std::less_equal());
        };
        return rises(across) && rises(up) && (values.empty() || values.size() == across.size() * up.size());
    }

    std::vector<float> across, up;  ///< where the nodes stand [um], ascending
    std::vector<float> values;      ///< that of node (i, j), from 0, at i * up.size() + j; a bare mesh has none
};
