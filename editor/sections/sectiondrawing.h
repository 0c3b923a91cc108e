#pragma once

// What the views along a cut draw with. All coordinates are the canvas's own, (s, y), whatever the matrix stack holds.

#include "editor/sections/maskcut.h"

class RectTransform;
class ktMaterialSpec;
class uiDrawOptions;
class wxColour;
class wxPen;
class wxSize;

/// Fine enough for the present scale.
ktCutResolution uiGetCutResolution(const RectTransform& transform);

/// For the borders between materials.
wxPen uiGetSectionBorderPen();

/// With the present pen and brush.
void uiDrawSectionOutline(uiDrawOptions& options, const ktOutline& outline);
/// Pieces of one material: where they only touch because a hole was cut into it there is no border.
void uiDrawSectionOutlines(uiDrawOptions& options, const ktOutlineSet& outlines);

/// Names the material in the middle of what can be seen of the rectangle, in a colour that reads on the fill. Where
/// there is little room it is brief, and where there is next to none it writes nothing.
void uiDrawSectionRowLabel(uiDrawOptions& options, const RectT<double>& rect, bool graded,
                           const ktMaterialSpec& material, const wxColour& fill);

/// The client size for a window on a cut of that size [um]: in its proportions, as far as they are reasonable.
wxSize uiGetSectionAreaSize(double width, double height);
