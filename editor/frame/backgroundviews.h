#pragma once

// What lies under the objects on an editor's canvas. None of it can be hit or selected.

#include "ui/canvas/uicrectangle.h"

class ktDevice;
class ktEditorFrame;
class wxColour;
struct ktGridSettings;

/// Of the canvas around the document.
wxColour ktGetCanvasGroundColour();

/// The document's extent, as a sheet.
class uiDeviceBackground : public UICObject {
public:
    uiDeviceBackground(ktDevice& device, const ktEditorFrame& frame);

    void Draw(uiDrawOptions& options) override;
    void DrawLayer(uiDrawOptions& options, int layerIndex) override;
    bool Contains(const PointT<double>&) const override { return false; }
    RectT<double> getBoundingRect() const override;
    double getBoundingCircle() const override;

private:
    const ktDevice& device_;
    const ktEditorFrame& frame_;
};

/// The drawing grid, as dots or lines. It is left out where its cells are smaller than two pixels.
class uiGrid : public uiBackgroundObject {
    KT_DECLARE_CLASS(uiGrid)
public:
    /// The settings are the document's; null shows no grid.
    explicit uiGrid(UICClassData* classData = nullptr, const ktGridSettings* settings = nullptr);

    void Draw(uiDrawOptions& options) override;
    bool Contains(const PointT<double>&) const override { return false; }

private:
    const ktGridSettings* settings_;
};
