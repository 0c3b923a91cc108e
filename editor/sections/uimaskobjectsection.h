#pragma once

#include <map>

#include "editor/sections/maskcut.h"
#include "editor/views/uiappplacedobject.h"

class ktObjectLayer;

/// A flat object of a mask layer as a section's window shows it while the preview is off: as the body under its
/// outline. Menu and sheet are those of its view in the plan. The window repaints it when anything changes.
class uiMaskObjectSection : public uiAppPlacedObject {
    KT_DECLARE_CLASS(uiMaskObjectSection)
public:
    /// Within references, the stack leads to the coordinates of the object's document.
    const ktOutlineSet& GetSectionPolygons(const ktMatrixStack& stack) const;

    void OnAdd(uiCanvas& canvas) override;
    void OnEvent(ktEvent& event, int datum) override;

    void Draw(uiDrawOptions& options) override;
    void DrawLayer(uiDrawOptions& options, int layer) override;
    bool HitTest(ktMatrixStack& stack, const PointT<double>& point) const override;
    bool HitTestInLayer(ktMatrixStack& stack, const PointT<double>& point, int layer) const override;
    RectT<double> getBoundingRect() const override;
    RectT<double> getInvalidateRect() const override;
    bool CanMove() const override { return false; }

    wxMenu* GetRightClickMenu(const PointT<double>& point) override;
    void OnEditProperties() override;

private:
    /// The outlines for each line that was asked for: the copies of an array share one view.
    struct Cuts {
        std::array<int, 4> changeCounts{};
        ktCutResolution resolution;
        std::map<std::array<double, 4>, ktOutlineSet> byLine;
    };

    bool IsShown() const;
    void DrawPolygons(uiDrawOptions& options) const;
    void FollowCanvasLayer();
    std::unique_ptr<uiAppObject> CreatePlanView() const;

    mutable Cuts cuts_;
    std::pair<const ktObjectLayer*, bool> layerAndSign_;
    std::unique_ptr<uiAppObject> menuOwner_;
};
