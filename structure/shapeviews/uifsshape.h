#pragma once

#include <memory>

#include "editor/views/uiappplacedobject.h"

class FsShape;

/// The view of a shape. It keeps itself in the canvas layer of the shape's object layer and sign. Its child views, such
/// as that of a sub-grid region, draw inside the shape's placement, and are asked about points in its own coordinates;
/// along a section they get the points of the section's canvas.
class uiFsShape : public uiAppPlacedObject {
    KT_DECLARE_CLASS(uiFsShape)
public:
    uiFsShape();
    ~uiFsShape() override;

    FsShape& GetShape() const;

    void OnAdd(uiCanvas& canvas) override;
    void OnEvent(ktEvent& event, int datum) override;

    void Draw(uiDrawOptions& options) override;
    void DrawLayer(uiDrawOptions& options, int layer) override;
    void DrawSelection(uiDrawOptions& options) override;
    bool Contains(const PointT<double>& point) const override;
    bool ContainsInLayer(const PointT<double>& point, int layer) const override;
    bool HitTestInLayer(ktMatrixStack& stack, const PointT<double>& point, int layer) const override;

    RectT<double> getBoundingRect() const override;
    RectT<double> getInvalidateRect() const override;
    RectT<double> getLocalInvalidateRect() const override;
    /// The bounds of the cut through the shape, in the section's coordinates; all 0 without one.
    virtual RectT<double> getSectionRect(ktMatrixStack&) const { return {}; }

    bool CanMove() const override { return !GetSection(); }
    bool CanResize() const override;
    bool CanRotate() const override { return !GetSection(); }

    wxMenu* GetRightClickMenu(const PointT<double>& point) override;
    void OnEditSelectedPartsProperties() override;
    void OnStartEdit() override;
    void OnFinishEdit() override;

    // The child views are its parts.

    void SelectParts() override;
    void UnselectParts() override;

protected:
    /// With the present pen and brush: the outline in the plan, or the cut along a section.
    virtual void DrawOutline(uiDrawOptions& options, bool outlineOnly);
    /// The outline in the plan, inside the shape's placement.
    virtual void DrawFigure(uiDrawOptions& options);
    /// What a plan shows of a body's slopes, inside the shape's placement.
    virtual void DrawRelief(uiDrawOptions& /*options*/) {}
    /// Where the grading profile repeats itself.
    virtual void DrawGradingGrid(uiDrawOptions& options);
    /// At a local point; the angle [degrees] is local too.
    static void DrawDownhillArrow(uiDrawOptions& options, const PointT<double>& point, double angle);

private:
    void FollowCanvasLayer();
    void ExplainMixedSelection();

    int canvasLayer_ = -1;
    std::unique_ptr<wxMenu> contextMenu_;
};
