#pragma once

// What a vertical cut shows of mask layers. The outlines are in (s, y), and may run either way round.

#include "common/polygons/outline.h"
#include "editor/sections/ktcutline.h"

class ktAppPlacedObject;
class ktDevice;
class ktMaskLayer;

/// How closely sloping walls are followed, along the cut and in height [um].
struct ktCutResolution {
    bool operator==(const ktCutResolution&) const = default;
    /// Outlines that were made for this one are too coarse for the other.
    bool IsTooCoarseFor(const ktCutResolution& wanted) const { return s > 2 * wanted.s || y > 2 * wanted.y; }

    double s = 0.025;
    double y = 0.025;
};

ktOutline ktGetRectOutline(const RectT<double>& rect);
/// All 0 without outlines.
RectT<double> ktGetOutlinesBoundingRect(const ktOutlineSet& outlines);

/// The body under a flat object, between the bottom and the top of its mask layer; nothing for any other object. The
/// line is in the coordinates of the object's document.
ktOutlineSet ktCutMaskObject(const ktAppPlacedObject& object, const ktCutLine& line, const ktCutResolution& resolution);

/// Where the layer grows, etches or fills within that stretch of the line, given the objects of the document and of its
/// references.
ktOutlineSet ktCutMaskLayer(const ktDevice& document, const ktMaskLayer& layer, const ktCutLine& line,
                            ktCutLine::Stretch stretch, const ktCutResolution& resolution);
