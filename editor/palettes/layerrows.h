#pragma once

// What the layer palettes say of a document. The rows run from the top of the stack down.

#include <vector>

#include "editor/layers/ktlayer.h"

struct ktLayerRow {
    enum Kind { kPhysical, kMask, kObject3D, kSymbols, kBackground };

    bool operator==(const ktLayerRow&) const = default;

    Kind kind;
    KTString name;
    KTString data;
    ktLayerColour colour{};
    bool visible = true;
};

/// With thickness and material.
std::vector<ktLayerRow> ktListPhysicalLayers(const ktDevice& device);
/// With what each does in calculations of 2 or 3 dimensions. The background is last.
std::vector<ktLayerRow> ktListObjectLayers(ktDevice& device, int dimensions);
