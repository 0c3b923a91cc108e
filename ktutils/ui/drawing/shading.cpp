/*
 * Turns a shading number into a brush: the first seven valid ones map to wxWidgets' own styles,
 * the others to a small stipple bitmap that repeats over the shape. Each pattern is a tile size
 * and a function telling which pixels have ink; Paint runs that function over the tile, so it
 * needs to know nothing of stripes or dots.
 */
#include "ui/drawing/shading.h"

#include <wx/bitmap.h>
#include <wx/brush.h>
#include <wx/image.h>

#include <array>
#include <functional>

namespace {

/// A square tile.
struct Stipple {
    int size;
    std::function<bool(int row, int column)> hasInk;
};

/// Stripes come in groups of four for each direction: tight heavy, tight light, loose heavy, loose light.
Stipple Stripes(ktShading shading) {
    struct Direction {
        int perRow;
        int perColumn;
    };
    constexpr std::array<Direction, 4> kDirections{{{1, 0}, {0, 1}, {1, 1}, {-1, 1}}};

    const int index = shading - ktSHADING_TIGHT_HEAVY_HORIZ;
    // Index 7, loose light vertical, gives direction 7 / 4 = 1, so the column alone counts, with a
    // period of 8 and a heavy width of 5. Light takes the phases outside that width: 5, 6 and 7,
    // three columns in eight.
    const Direction direction = kDirections[index / 4];
    const bool tight = index % 4 < 2;
    const bool heavy = index % 2 == 0;
    const int period = tight ? 5 : 8;
    const int heavyWidth = tight ? 3 : 5;
    return {period, [=](int row, int column) {
                // The added period keeps the remainder from going negative for the direction with
                // -1: row 4, column 0 gives (-4 + 5) % 5 = 1.
                const int phase = (direction.perRow * row + direction.perColumn * column + period) % period;
                return (phase < heavyWidth) == heavy;
            }};
}

/// Dots at the corners and at the centre of a tile.
Stipple StaggeredDots(int size) {
    return {size, [=](int row, int column) { return row == column && row % (size / 2) == 0; }};
}

/// The heavy ones are the light ones with ink and gaps exchanged.
Stipple Dots(int shading) {
    switch (shading) {
        case ktSHADING_DOTS_VERY_LIGHT: return StaggeredDots(6);
        case ktSHADING_DOTS_LIGHT: return StaggeredDots(4);
        case ktSHADING_DOTS_QUITE_LIGHT: return {2, [](int row, int column) { return row == 0 && column == 0; }};
        case ktSHADING_DOTS_MEDIUM: return StaggeredDots(2);
    }
    // Mirrors the number around the medium one: 30 becomes 2 * 27 - 30 = 24. The result is a light
    // one, so the recursion goes one level deep.
    const Stipple light = Dots(2 * ktSHADING_DOTS_MEDIUM - shading);
    return {light.size, std::not_fn(light.hasInk)};
}

wxBitmap Paint(const Stipple& stipple, const wxColour& ink) {
    wxImage tile(stipple.size, stipple.size);
    tile.SetRGB(wxRect(tile.GetSize()), ink.Red(), ink.Green(), ink.Blue());
    tile.InitAlpha();
    for (int row = 0; row < stipple.size; ++row)
        for (int column = 0; column < stipple.size; ++column)
            tile.SetAlpha(column, row, stipple.hasInk(row, column) ? ink.Alpha() : wxALPHA_TRANSPARENT);
    return tile;
}

// Indexed by the shading number less one, so the order must follow the enum.
constexpr std::array kToolkitStyles{
    wxBRUSHSTYLE_SOLID,           wxBRUSHSTYLE_HORIZONTAL_HATCH, wxBRUSHSTYLE_VERTICAL_HATCH, wxBRUSHSTYLE_CROSS_HATCH,
    wxBRUSHSTYLE_BDIAGONAL_HATCH, wxBRUSHSTYLE_FDIAGONAL_HATCH,  wxBRUSHSTYLE_CROSSDIAG_HATCH};

}  // namespace

void ktSetBrushStyle(wxBrush& brush, ktShading shading) {
    if (!ktIsShadingValid(shading)) return;
    if (shading <= ktSHADING_DIAGONAL_CROSS_HATCH) return brush.SetStyle(kToolkitStyles[shading - ktSHADING_SOLID]);

    const wxColour ink = brush.IsOk() && brush.GetColour().IsOk() ? brush.GetColour() : *wxBLACK;
    brush.SetStipple(Paint(shading < ktSHADING_DOTS_VERY_LIGHT ? Stripes(shading) : Dots(shading), ink));
}

wxBrush ktMakeShadingBrush(const wxColour& colour, ktShading shading) {
    wxBrush brush(colour, wxBRUSHSTYLE_TRANSPARENT);
    ktSetBrushStyle(brush, shading);
    return brush;
}
