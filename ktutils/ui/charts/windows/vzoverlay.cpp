/*
 * Draws lines, rectangles and discs over a chart in device pixels, so that pens keep their width
 * at any scale. The constructor sets a plain mapping, and ToPixel applies the scale and origin
 * kept by the base class. Discs are drawn at once but lines only in the destructor, before the
 * base destructor restores the mapping.
 */
#include "ui/charts/windows/vzoverlay.h"

#include <wx/brush.h>
#include <wx/pen.h>

#include <algorithm>
#include <cmath>

namespace {

constexpr int kRimWidth = 3;
/// Discs stay the size of a handle in any window.
constexpr int kSmallestRadius = 2, kLargestRadius = 3;
/// The toolkit loses lines whose ends lie much farther out.
constexpr double kFarthestPixel = 30000;

}  // namespace

vzMappingKeeper::~vzMappingKeeper() {
    dc_.SetUserScale(scale_.x, scale_.y);
    dc_.SetDeviceOrigin(origin_.x, origin_.y);
}

vzOverlay::vzOverlay(wxDC& dc) : vzMappingKeeper(dc) {
    dc.SetUserScale(1, 1);
    dc.SetDeviceOrigin(0, 0);
}

vzOverlay::~vzOverlay() {
    const wxPen rim(wxColour(255, 255, 255, 90), kRimWidth);
    const wxPen core(wxColour(0xc6, 0x46, 0x00));
    // All rims come before the first core, so no rim covers the core of a crossing line.
    for (const wxPen& pen : {rim, core}) {
        const wxDCPenChanger usePen(dc_, pen);
        for (const auto& [from, to] : lines_) dc_.DrawLine(from, to);
    }
}

wxPoint vzOverlay::ToPixel(const PointT<int>& units) const {
    const auto pixel = [](double at) {
        // Clamped before the cast, which is undefined for values beyond int.
        return static_cast<int>(std::floor(std::clamp(at, -kFarthestPixel, kFarthestPixel)));
    };
    return {pixel(origin_.x + units.x * scale_.x), pixel(origin_.y + units.y * scale_.y)};
}

void vzOverlay::Line(const PointT<int>& from, const PointT<int>& to) {
    lines_.emplace_back(ToPixel(from), ToPixel(to));
}

void vzOverlay::Rectangle(const PointT<int>& corner, const PointT<int>& opposite) {
    for (const PointT<int>& other : {PointT<int>(corner.x, opposite.y), PointT<int>(opposite.x, corner.y)}) {
        Line(corner, other);
        Line(other, opposite);
    }
}

void vzOverlay::Disc(const PointT<int>& centre, int radius) {
    const wxDCPenChanger usePen(dc_, *wxBLACK_PEN);
    const wxDCBrushChanger useBrush(dc_, *wxBLACK_BRUSH);
    // A radius of 5 at scale 0.2 gives 1 and is raised to 2.
    dc_.DrawCircle(ToPixel(centre), std::clamp(wxRound(radius * scale_.y), kSmallestRadius, kLargestRadius));
}
