#pragma once

class wxBrush;
class wxColour;

/// How a shape is filled. The numbers are stored in files.
enum ktShading : int {
    ktSHADING_NONE = 0,
    ktSHADING_SOLID,

    ktSHADING_HORIZONTAL_HATCH,
    ktSHADING_VERTICAL_HATCH,
    ktSHADING_CROSS_HATCH,
    ktSHADING_BACKWARD_HATCH,
    ktSHADING_FORWARD_HATCH,
    ktSHADING_DIAGONAL_CROSS_HATCH,

    ktSHADING_TIGHT_HEAVY_HORIZ,
    ktSHADING_TIGHT_LIGHT_HORIZ,
    ktSHADING_LOOSE_HEAVY_HORIZ,
    ktSHADING_LOOSE_LIGHT_HORIZ,
    ktSHADING_TIGHT_HEAVY_VERT,
    ktSHADING_TIGHT_LIGHT_VERT,
    ktSHADING_LOOSE_HEAVY_VERT,
    ktSHADING_LOOSE_LIGHT_VERT,
    ktSHADING_TIGHT_HEAVY_FORWARD,
    ktSHADING_TIGHT_LIGHT_FORWARD,
    ktSHADING_LOOSE_HEAVY_FORWARD,
    ktSHADING_LOOSE_LIGHT_FORWARD,
    ktSHADING_TIGHT_HEAVY_BACK,
    ktSHADING_TIGHT_LIGHT_BACK,
    ktSHADING_LOOSE_HEAVY_BACK,
    ktSHADING_LOOSE_LIGHT_BACK,

    ktSHADING_DOTS_VERY_LIGHT,
    ktSHADING_DOTS_LIGHT,
    ktSHADING_DOTS_QUITE_LIGHT,
    ktSHADING_DOTS_MEDIUM,
    ktSHADING_DOTS_QUITE_HEAVY,
    ktSHADING_DOTS_HEAVY,
    ktSHADING_DOTS_VERY_HEAVY,
};

constexpr bool ktIsShadingValid(int shading) {
    return shading >= ktSHADING_SOLID && shading <= ktSHADING_DOTS_VERY_HEAVY;
}

/// Gives the brush the shading in the colour it has now, so set the colour first. The gaps of every pattern are
/// transparent: a shape is drawn once, as with any brush. A shading that is not valid leaves the brush as it is.
void ktSetBrushStyle(wxBrush& brush, ktShading shading);

/// Transparent for a shading that is not valid.
wxBrush ktMakeShadingBrush(const wxColour& colour, ktShading shading);
