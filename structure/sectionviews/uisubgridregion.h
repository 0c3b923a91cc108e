#pragma once

#include "editor/views/uiappobject.h"

class ktMatrixStack;
class uiAppPlacedObject;

/// The sub-gridding region of a shape, as a hatched rectangle in the plan and along a cut. It is a child of the shape's
/// view, and works in the coordinates of the shape's document.
class uiShapeSubGridRegion : public uiAppObject {
    KT_DECLARE_CLASS(uiShapeSubGridRegion)
public:
    /// It shows only in the computational layer and in that of the outlines.
    void Draw(uiDrawOptions&) override {}
    void DrawLayer(uiDrawOptions& options, int layer) override;
    bool Contains(const PointT<double>& point) const override;
    bool ContainsInLayer(const PointT<double>& point, int layer) const override;

    /// All 0 when nothing is left of the region, or the cut misses it.
    RectT<double> getBoundingRect() const override;
    RectT<double> getObjBoundingRect() const override { return getParentUi()->getObjBoundingRect(); }
    double getBoundingCircle() const override { return getParentUi()->getBoundingCircle(); }

    wxMenu* GetRightClickMenu(const PointT<double>&) override { return nullptr; }
    void AddContextMenuItems(wxMenu& menu) override;
    std::unique_ptr<ktPropertyAdder> CreatePropertyAdder(ktAppObject& object) override;

private:
    const uiAppPlacedObject& GetShapeView() const;
    RectT<double> GetRect(const ktMatrixStack& stack) const;
};
