#pragma once

// What the index preview shows of a guide.

#include <optional>

#include "common/containers/arrays.h"
#include "common/text/ktstring.h"
#include "wx/wglib/guides/wggrid.h"
#include "wx/wglib/guides/wgrefs.h"

class WGuide;

/// Where and what to sample, as the user typed it.
struct wgRixWindow {
    static constexpr int kMostSegments = 2000;
    /// The choices from this one on are losses.
    static constexpr int kFirstLoss = 3;

    /// Nothing, with the reason in `error`, for an empty window or a number of segments out of range.
    std::optional<wgGrid> GetGrid(const WGuide& guide) const;
    bool ShowsLoss() const { return component >= kFirstLoss; }

    /// um; a text without a number stands for the guide's own edge.
    KTString xMin, xMax, yMin, yMax;
    int nx = 200;
    int ny = 200;
    int component = 0;  ///< the index xx, yy, zz, then the loss xx, yy, zz
};

struct wgRixPicture {
    wgGrid grid;
    Array2d<float> values;  ///< at the grid's nodes: indices, or losses in 1/cm
};

/// At the wavelength of the guide's solver; the guide is left as it is. Nothing when it fails, with the reason in
/// `error`.
std::optional<wgRixPicture> wgSampleRixPicture(const WGuide& guide, const wgRixWindow& window);

/// A copy of constants with its materials evaluated at the wavelength of its solver. Null when that fails, with the
/// reason in `error`.
wgRef<WGuide> wgEvaluatedCopy(const WGuide& guide);
