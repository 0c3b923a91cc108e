/*
 * Draws the pieces of a cut, writes material names into them and picks a size for the window that
 * shows them. When several outlines come together, FindBorders drops the edges along which two of
 * them meet, so that they are filled one by one but bordered as one body. The outline functions
 * take pen and brush from the DC, so the caller must set both first.
 */
#include "editor/sections/sectiondrawing.h"

#include <wx/brush.h>
#include <wx/dc.h>
#include <wx/pen.h>

#include <map>

#include "common/geometry/rectangles.h"
#include "common/numbers/ktnumeric.h"
#include "editor/layers/ktmaterialspec.h"
#include "ui/canvas/drawoptions.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

namespace {

using Place = std::pair<long long, long long>;

// Corners that two neighbours share may differ by rounding, so they are compared on a grid of
// ktCutTolerance: 1.6 and 2.4 tolerances both become 2.
Place PlaceOf(const PointT<double>& point) {
    return {std::llround(point.x / ktCutTolerance), std::llround(point.y / ktCutTolerance)};
}

/// The loops that remain of the outlines without the edges that two of them share. None when they share none.
ktOutlineSet FindBorders(const ktOutlineSet& outlines) {
    // The key has a direction, so neighbours must run the same way round: their common edge is
    // then entered once from A to B and once from B to A. Two squares side by side give 8 edges,
    // of which 6 remain as one loop.
    std::map<std::pair<Place, Place>, PointT<double>> edges;
    std::size_t numEdges = 0;
    for (const ktOutline& outline : outlines)
        for (int i = 1; i <= outline.size(); ++i, ++numEdges)
            edges[{PlaceOf(outline[i]), PlaceOf(outline[i % outline.size() + 1])}] = outline[i];
    // An edge whose ends fall on one grid place is its own reverse and drops out too.
    const auto isShared = [&](const auto& edge) { return edges.contains({edge.first.second, edge.first.first}); };
    // Loops may touch in a corner, and then several edges start from the same place.
    std::multimap<Place, std::pair<Place, PointT<double>>> next;
    for (const auto& edge : edges)
        if (!isShared(edge)) next.insert({edge.first.first, {edge.first.second, edge.second}});

    ktOutlineSet loops;
    if (next.size() == numEdges) return loops;
    while (!next.empty()) {
        ktOutline loop;
        // Edges are erased as they are walked, so the loop ends when no unused edge starts where
        // the last one ended.
        for (auto edge = next.begin(); edge != next.end();) {
            const auto [to, from] = edge->second;
            loop.append(from);
            next.erase(edge);
            edge = next.find(to);
        }
        loops.append(loop);
    }
    return loops;
}

}  // namespace

ktCutResolution uiGetCutResolution(const RectTransform& transform) {
    constexpr double kPixels = 1;
    const ktCutResolution resolution{transform.ToUsrDistanceX(kPixels), transform.ToUsrDistanceY(kPixels)};
    // A scale that yields zero, infinity or NaN falls back to the default resolution.
    return std::isnormal(resolution.s) && std::isnormal(resolution.y) ? resolution : ktCutResolution();
}

wxPen uiGetSectionBorderPen() {
    return ktIsDarkTheme() ? wxPen(wxColour(215, 215, 220)) : *wxBLACK_PEN;
}

void uiDrawSectionOutline(uiDrawOptions& options, const ktOutline& outline) {
    constexpr int kRectangleCorners = 4;
    std::vector<PointT<double>> pixels;
    for (const PointT<double>& point : outline) pixels.push_back(options.getRectTransform().ToDevAccurate(point));
    options.Painter().DrawPolygon(pixels, outline.size() > kRectangleCorners ? ktPixelPainter::Vertices::kExact
                                                                             : ktPixelPainter::Vertices::kOnPixels);
}

void uiDrawSectionOutlines(uiDrawOptions& options, const ktOutlineSet& outlines) {
    const ktOutlineSet borders = outlines.size() > 1 ? FindBorders(outlines) : ktOutlineSet();
    if (borders.empty()) {
        for (const ktOutline& outline : outlines) uiDrawSectionOutline(options, outline);
        return;
    }
    wxDC& dc = *options.getDC();
    const wxBrush brush = dc.GetBrush();
    if (brush.IsNonTransparent()) {
        // In the colour of the fill a pen closes the gap that smoothing leaves between two pieces.
        const wxDCPenChanger noBorder(
            dc, brush.GetStyle() == wxBRUSHSTYLE_SOLID ? wxPen(brush.GetColour()) : *wxTRANSPARENT_PEN);
        for (const ktOutline& outline : outlines) uiDrawSectionOutline(options, outline);
    }
    // The fills had to come first, as their pens would paint over the borders. The pen changer has
    // gone out of scope, so the borders get the caller's pen.
    const wxDCBrushChanger noFill(dc, *wxTRANSPARENT_BRUSH);
    for (const ktOutline& border : borders) uiDrawSectionOutline(options, border);
}

void uiDrawSectionRowLabel(uiDrawOptions& options, const RectT<double>& rect, bool graded,
                           const ktMaterialSpec& material, const wxColour& fill) {
    constexpr double kLeastWidth = 30, kLeastHeight = 12;  // pixels
    constexpr double kDarkFill = 0.5;
    RectT<double> seen;
    // The text is centred in the clipped part, so it stays in view when the rectangle reaches
    // beyond the window.
    if (!ktIntersectRects(seen, ktGetNormalRect(rect), options.GetDrawRect())) return;
    const double width = options.getRectTransform().ToDevDistanceX(seen.Width());
    if (width < kLeastWidth || options.getRectTransform().ToDevDistanceY(seen.Height()) < kLeastHeight) return;

    wxDC& dc = *options.getDC();
    const wxDCFontChanger font(dc, wxFontInfo(9).Bold());
    const wxDCTextColourChanger ink(dc, fill.GetLuminance() < kDarkFill ? *wxWHITE : *wxBLACK);
    wxString text = graded ? wxString("graded") : ToWx(material.GetDescription(false));
    if (!graded && dc.GetTextExtent(text).x > width) text = ToWx(material.GetDescription(true));
    options.UCS_DrawText(text, seen.getCentre(), true);
}

wxSize uiGetSectionAreaSize(double width, double height) {
    constexpr double kPixels = 131072, kWidest = 1024, kHighest = 768, kLeast = 64;
    if (!DoubleIsMore(width, 0) || !DoubleIsMore(height, 0)) return {256, 192};
    // A cut of 2 by 1 gets the scale 256 and so 512 by 256 pixels. One of 100 by 1 is held to a
    // width of 1024, and its height of 10 is raised to 64, which gives up the proportions.
    const double ideal = std::sqrt(kPixels / (width * height));
    const double scale = std::min({ideal, kWidest / width, kHighest / height});
    const auto pixels = [&](double size) { return static_cast<int>(std::lround(std::max(size * scale, kLeast))); };
    return {pixels(width), pixels(height)};
}
