/*
 * Defines the palettes for the two kinds of layer stack as variants of ktLayerPalette. Each
 * supplies its list of layers, the rows to show and the actions that differ. The two object layer
 * palettes share their code and differ in title and number of dimensions, which affects the row
 * texts and the property sheets.
 */
#pragma once

#include "editor/palettes/ktlayerpalette.h"

class wxStaticText;

/// The stack of materials, with its total thickness.
class ktPhysicalLayerPalette : public ktLayerPalette {
public:
    static constexpr const char* kTitle = "Physical Layer Palette";

    ktPhysicalLayerPalette(ktEditorFrame& frame, const wxPoint& position);

private:
    ktLayerList* GetLayers(ktDevice& device) const override;
    std::vector<ktLayerRow> ListRows(ktDevice& device) const override { return ktListPhysicalLayers(device); }
    void RebuildRows() override;
    void AddLayer() override;
    void EditProperties(ktLayer* layer, const wxPoint& position) override;

    // A child window of the palette, which destroys it; RebuildRows renews its text.
    wxStaticText* total_;
};

/// The object layers and the background, as calculations of 2 or 3 dimensions see them.
class ktObjectLayerPalette : public ktLayerPalette {
protected:
    ktObjectLayerPalette(ktEditorFrame& frame, const wxString& title, const wxPoint& position, int dimensions);

private:
    ktLayerList* GetLayers(ktDevice& device) const override;
    // Matches the one background row that ktListObjectLayers puts after the layers: 4 layers make
    // 5 rows.
    int GetBackgroundRowsBelow() const override { return 1; }
    std::vector<ktLayerRow> ListRows(ktDevice& device) const override {
        return ktListObjectLayers(device, dimensions_);
    }
    void AddLayer() override;
    void EditProperties(ktLayer* layer, const wxPoint& position) override;

    // 2 or 3, fixed for the life of the palette.
    const int dimensions_;
};

class ktObjectLayerPalette2D : public ktObjectLayerPalette {
public:
    static constexpr const char* kTitle = "Object Layer Palette for 2D Calculations";

    ktObjectLayerPalette2D(ktEditorFrame& frame, const wxPoint& position)
        : ktObjectLayerPalette(frame, kTitle, position, 2) {}
};

class ktObjectLayerPalette3D : public ktObjectLayerPalette {
public:
    static constexpr const char* kTitle = "Object Layer Palette for 3D Calculations";

    ktObjectLayerPalette3D(ktEditorFrame& frame, const wxPoint& position)
        : ktObjectLayerPalette(frame, kTitle, position, 3) {}
};
