#pragma once

#include "editor/views/uideviceref.h"

/// Shows each object of the sub-device in the canvas layer that it would have in the window's own document.
class uiFsDeviceRef : public uiDeviceRef {
    KT_DECLARE_CLASS(uiFsDeviceRef)
public:
    /// The first window fills its menu.
    static UICClassData& GetClassData();

    void DrawLayerAt(uiDrawOptions& options, int layer, const KTPlacement& placement) override;
    bool ContainsAt(const PointT<double>& point) const override;
    bool ContainsInLayerAt(const PointT<double>& point, int layer) const override;
    bool HitTestAt(ktMatrixStack& stack, const PointT<double>& point) const override;
    bool HitTestInLayerAt(ktMatrixStack& stack, const PointT<double>& point, int layer) const override;

private:
    /// Null for a canvas layer that stands for no object layer.
    const Views* GetViewsIn(int canvasLayer) const;
    bool AnyVisibleLayer(const std::function<bool(int canvasLayer)>& test) const;
};
