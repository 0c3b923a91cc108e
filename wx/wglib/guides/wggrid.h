#pragma once

/// A window of a cross-section, in um, cut into nx by ny equal segments: its nodes run from 0 to nx and from 0 to ny.
struct wgGrid {
    int nx = 0;
    int ny = 0;
    double xmin = 0;
    double xmax = 0;
    double ymin = 0;
    double ymax = 0;

    bool operator==(const wgGrid&) const = default;
};
