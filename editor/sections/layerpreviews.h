#pragma once

// The preview of a section's window: the materials as they are after all layers have done their work. None of it can
// be hit or selected, and the window repaints it when anything changes.

#include "editor/frame/backgroundviews.h"
#include "editor/sections/uisectionmaterials.h"

class ktObjectLayer;
class ktSectionEditorFrame;

/// The extent of the cut as a sheet; in the preview, the stack of physical layers if all of them are grown.
class uiSectionBackground : public uiDeviceBackground {
public:
    explicit uiSectionBackground(const ktSectionEditorFrame& frame);

    void Draw(uiDrawOptions& options) override;
    void DrawLayer(uiDrawOptions& options, int layerIndex) override;
    RectT<double> getBoundingRect() const override;

private:
    bool ShowsLayers() const;

    const ktSectionEditorFrame& frame_;
};

/// What one object layer makes of all its objects. It lies in the layer's canvas layer, and goes with that.
class uiLayerSectionPreview : public UICObject {
public:
    /// Null for a kind of layer that has none.
    static std::unique_ptr<uiLayerSectionPreview> Create(const ktObjectLayer& layer, const ktSectionEditorFrame& frame);

    /// Made anew when the document has changed, or the view has been enlarged more than twice.
    const ktOutlineSet& GetPolygons() const;

    void Draw(uiDrawOptions& options) override;
    void DrawLayer(uiDrawOptions& options, int layerIndex) override;
    bool Contains(const PointT<double>&) const override { return false; }
    RectT<double> getBoundingRect() const override;
    double getBoundingCircle() const override { return 0; }

protected:
    explicit uiLayerSectionPreview(const ktSectionEditorFrame& frame);

    virtual ktOutlineSet Cut(const ktCutResolution& resolution) const = 0;
    virtual void DrawPolygons(uiDrawOptions& options, const ktOutlineSet& polygons) const = 0;

    const ktSectionEditorFrame& frame_;

private:
    mutable ktOutlineSet polygons_;
    mutable std::optional<std::pair<int, int>> changeCounts_;
    mutable ktCutResolution resolution_;
};

/// The names of the materials, over all previews.
class uiMaterialLabels : public UICObject {
public:
    explicit uiMaterialLabels(const ktSectionEditorFrame& frame);

    void Draw(uiDrawOptions& options) override;
    bool Contains(const PointT<double>&) const override { return false; }
    RectT<double> getBoundingRect() const override;
    double getBoundingCircle() const override { return 0; }

private:
    const ktSectionEditorFrame& frame_;
    uiSectionMaterials materials_;
};
