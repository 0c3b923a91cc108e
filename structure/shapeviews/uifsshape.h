#pragma once

#include "editor/views/uiappplacedobject.h"

class FsShape;
class ktObjectLayer;

/// The view of a shape. It keeps itself in the canvas layer of the shape's object layer and sign. Its child views, such
/// as that of a sub-grid region, draw and are asked in the coordinates that the shape itself lies in.
class uiFsShape : public uiAppPlacedObject {
    KT_DECLARE_CLASS(uiFsShape)
public:
    FsShape& GetShape() const;

    void OnAdd(uiCanvas& canvas) override;
    void SetParentUi(uiAppObject& parent) override;
    void OnEvent(ktEvent& event, int datum) override;

    void Draw(uiDrawOptions& options) override;
    void DrawLayer(uiDrawOptions& options, int layer) override;
    void DrawSelection(uiDrawOptions& options) override;
    bool Contains(const PointT<double>& point) const override;
    bool ContainsInLayer(const PointT<double>& point, int layer) const override;
    bool HitTestInLayer(ktMatrixStack& stack, const PointT<double>& point, int layer) const override;

    RectT<double> getBoundingRect() const override;
    RectT<double> getInvalidateRect() const override;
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
    /// For CreatePropertyEditor.
    template <class Sheet, class Shape>
    static std::unique_ptr<ktPropertyEditor> NewSheet(wxWindow* parent, const wxPoint& position, ktAppObject& copy) {
        return std::make_unique<Sheet>(parent, position, static_cast<Shape&>(copy));
    }

    /// With the present pen and brush: the outline in the plan, or the cut along a section.
    void DrawOutline(uiDrawOptions& options, bool outlineOnly);
    virtual void DrawCut(uiDrawOptions& /*options*/) {}
    /// The outline in the plan, inside the shape's placement.
    virtual void DrawFigure(uiDrawOptions& options);
    /// What a plan shows of a body's slopes, inside the shape's placement.
    virtual void DrawRelief(uiDrawOptions& /*options*/) {}
    static void DrawLocalPolygon(uiDrawOptions& options, std::vector<PointT<double>> outline, bool curved);
    /// Holds all that can be seen, in the coordinates that are being drawn in.
    static RectT<double> GetLocalWindow(const uiDrawOptions& options);
    /// At a local point; the angle [degrees] is local too.
    void DrawDownhillArrow(uiDrawOptions& options, const PointT<double>& point, double angle) const;

private:
    /// Where the grading profile repeats itself.
    void DrawGradingGrid(uiDrawOptions& options);
    bool LiesIn(int canvasLayer) const;
    bool AnyChildContains(const PointT<double>& point, int layer) const;
    void FollowCanvasLayer();
    void ExplainMixedSelection(const List<KTString>& names);

    /// What the view's canvas layer stands for; the numbers of the layers change.
    std::pair<const ktObjectLayer*, bool> layerAndSign_;
};
