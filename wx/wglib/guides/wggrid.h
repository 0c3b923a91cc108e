#pragma once

/// A regular grid over a rectangle [um]: nx by ny segments, so nodes 0..nx by 0..ny.
struct wgGrid {
    int nx = 0;
    int ny = 0;
    double xmin = 0;
    double xmax = 0;
    double ymin = 0;
    double ymax = 0;

    bool operator==(const wgGrid&) const = default;

    /// 0 without segments.
    double dx() const { return nx > 0 ? (xmax - xmin) / nx : 0; }
    double dy() const { return ny > 0 ? (ymax - ymin) / ny : 0; }
    double X(int i) const { return xmin + i * dx(); }
    double Y(int j) const { return ymin + j * dy(); }
};
