#pragma once

// What the fibre's dialog does to a list of layers as a whole.

#include <optional>
#include <vector>

#include "wx/wglib/guides/fwguide.h"

/// A row of an index profile file.
struct wgRixProfileRow {
    double radius;  ///< um, the outer one
    double index;
    double loss;  ///< 1/cm
};

/// Reads a "<zolx-rix-profile(1,1)>" file. After a failure in `error` the result holds the rows before it. A file that
/// ends before its last row is noted in `calcDiagnostics`.
std::vector<wgRixProfileRow> wgReadRixProfile(const char* path);

/// A spline begins with a point of size 0 at the centre, and steps have no use for it. This keeps that point while it
/// is out of the list.
class wgFibreLayerEditor {
public:
    explicit wgFibreLayerEditor(FWGuide& fibre) : fibre_(fibre) {}

    /// Adds or removes the centre point as the fibre's new subtype needs.
    void FollowSubtype();
    /// Inserts a layer for each row behind layer `position` (0 is the centre), with "rixbase" added to its index. A row
    /// that adds no width is left out and noted in `calcDiagnostics`.
    void Import(const std::vector<wgRixProfileRow>& rows, int position);

private:
    bool HasCentrePoint() const;

    FWGuide& fibre_;
    std::optional<wgLayer> centre_;
};
