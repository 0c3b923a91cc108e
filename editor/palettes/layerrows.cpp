/*
 * Turns the layers of a document into rows of text, colour and visibility for the layer palettes.
 * The lists start at the highest layer number, so the top of the stack becomes row 1. Rows hold no
 * pointers to layers, so a palette can keep them and compare them with newer ones after the
 * document has changed.
 */
#include "editor/palettes/layerrows.h"

#include "editor/document/ktdevice.h"
#include "editor/layers/ktmasklayer.h"

namespace {

// A graded material is named only as such, without its description.
KTString Describe(const ktMaterialSpec& material, bool graded = false) {
    return graded ? KTString("graded") : material.GetDescription(true);
}

KTString GetRole(const ktMaskLayer& mask, int dimensions) {
    // In 2 dimensions the operation plays no part: a mask shows its 2D material, or counts as
    // omitted without perform2D.
    if (dimensions == 2) return mask.perform2D ? Describe(mask.material2D, mask.mask2DGraded) : KTString("omitted");
    // The space at the end joins it to the operation, as in "inverse etch".
    const KTString inverse = mask.inverse ? "inverse " : "";
    switch (mask.operation) {
        case ktMaskLayer::kGrow: return inverse + "grow";
        case ktMaskLayer::kEtch: return inverse + "etch";
        case ktMaskLayer::kEtchAndFill: return inverse + "fill";
        default: return inverse;
    }
}

KTString GetRole(const ktObject3DLayer& bodies, int dimensions) {
    return dimensions == 2 ? KTString("omitted") : Describe(bodies.material, bodies.graded);
}

KTString DescribeBackground(ktDevice& device, int dimensions) {
    if (dimensions == 2) return Describe(device.GetBackground2DSpec());
    // Growing all takes precedence over the background's material.
    return device.GetGrowAll() ? KTString("grow all") : Describe(device.GetBackground3DSpec());
}

ktLayerRow RowOf(const ktLayer& layer, ktLayerRow::Kind kind, KTString data) {
    return {kind, layer.GetName(), std::move(data), layer.GetColour(), layer.IsVisible()};
}

}  // namespace

std::vector<ktLayerRow> ktListPhysicalLayers(const ktDevice& device) {
    std::vector<ktLayerRow> rows;
    const ktPhysicalLayerList* stack = device.GetPhysicalLayerList();
    // With 3 layers, rows 1, 2 and 3 hold layers 3, 2 and 1. A document without a list gives no
    // rows.
    for (int i = stack ? stack->GetNumLayers() : 0; i >= 1; --i) {
        const ktPhysicalLayer& layer = *stack->GetLayer(i);
        rows.push_back(RowOf(layer, ktLayerRow::kPhysical,
                             layer.GetThicknessText() + "  " + Describe(layer.material, layer.graded)));
    }
    return rows;
}

std::vector<ktLayerRow> ktListObjectLayers(ktDevice& device, int dimensions) {
    std::vector<ktLayerRow> rows;
    const ktObjectLayerList* layers = device.GetObjectLayerList();
    for (int i = layers ? layers->GetNumLayers() : 0; i >= 1; --i) {
        const ktObjectLayer& layer = *layers->GetLayer(i);
        // A layer that is neither a mask nor a 3D object layer is listed as symbols, with no text.
        if (const auto* mask = dynamic_cast<const ktMaskLayer*>(&layer))
            rows.push_back(RowOf(layer, ktLayerRow::kMask, GetRole(*mask, dimensions)));
        else if (const auto* bodies = dynamic_cast<const ktObject3DLayer*>(&layer))
            rows.push_back(RowOf(layer, ktLayerRow::kObject3D, GetRole(*bodies, dimensions)));
        else
            rows.push_back(RowOf(layer, ktLayerRow::kSymbols, ""));
    }
    // Added even when there are no layers, so this list is never empty. Colour and visibility keep
    // their defaults.
    rows.push_back({ktLayerRow::kBackground, "Background", DescribeBackground(device, dimensions)});
    return rows;
}
