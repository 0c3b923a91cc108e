#pragma once

#include <wx/dc.h>

#include <utility>
#include <vector>

#include "common/containers/points.h"

/// Puts the scale and origin of a context back when it ends.
class vzMappingKeeper {
public:
    explicit vzMappingKeeper(wxDC& dc) : dc_(dc), origin_(dc.GetDeviceOrigin()) {
        dc.GetUserScale(&scale_.x, &scale_.y);
    }
    vzMappingKeeper(const vzMappingKeeper&) = delete;
    vzMappingKeeper& operator=(const vzMappingKeeper&) = delete;
    ~vzMappingKeeper();

protected:
    wxDC& dc_;
    wxPoint origin_;
    PointT<double> scale_;
};

/// Draws passing marks over a chart: placed in widget units, but sharp, and rimmed so that they show on any ground.
/// Make it from a context that is set up for the widget, and leave the context alone while it lives.
class vzOverlay : private vzMappingKeeper {
public:
    explicit vzOverlay(wxDC& dc);
    /// The marks appear now.
    ~vzOverlay();

    void Line(const PointT<int>& from, const PointT<int>& to);
    void Rectangle(const PointT<int>& corner, const PointT<int>& opposite);
    /// Black.
    void Disc(const PointT<int>& centre, int radius);

private:
    wxPoint ToPixel(const PointT<int>& units) const;

    std::vector<std::pair<wxPoint, wxPoint>> lines_;
};
