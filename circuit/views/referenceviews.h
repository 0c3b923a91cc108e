#pragma once

#include "circuit/views/sectionviews.h"

/// In an editor window a closed box. Anywhere else, such as in a thumbnail, the objects of its sub-circuit.
class uiVqDeviceRef : public uiVqSection {
    VQ_DECLARE_VIEW(uiVqDeviceRef)
    void Draw(uiDrawOptions& options) override;
    void DrawLayerAt(uiDrawOptions& options, int layer, const KTPlacement& placement) override;
    bool Contains(const PointT<double>& point) const override;
    bool ContainsInLayerAt(const PointT<double>& point, int layer) const override;
    RectT<double> getLocalInvalidateRect() const override;
    RectT<double> getInvalidateRect() const override;
    std::vector<PointT<double>> GetEditHandles() const override { return {}; }
    void AddContextMenuItems(wxMenu& menu) override;
};

/// A box with the picture of its building block, or else its name.
class uiVqBBRef : public uiVqElement {
    VQ_DECLARE_VIEW(uiVqBBRef)
    void Draw(uiDrawOptions& options) override;
    void AddContextMenuItems(wxMenu& menu) override;

protected:
    void DrawSymbol(VqSymbolPainter& painter) override;
    /// Warns of variables outside their ranges.
    void OnEdited() override;

private:
    void DrawName(uiDrawOptions& options) const;
    void DrawPicture(VqSymbolPainter& painter, const wxBitmap& picture) const;
};
