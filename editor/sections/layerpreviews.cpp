#include "editor/sections/layerpreviews.h"

#include "common/geometry/rectangles.h"
#include "common/polygons/booleans.h"
#include "editor/layers/ktmasklayer.h"
#include "editor/options/kteditoroptions.h"
#include "editor/placed/ktsection.h"
#include "editor/sections/ktsectioneditorframe.h"
#include "editor/sections/sectiondrawing.h"
#include "editor/views/uideviceref.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uilayer.h"

namespace {

using Point = PointT<double>;
using Rect = RectT<double>;

/// Where the outline passes that height, from the left.
std::vector<double> FindCrossings(const ktOutline& outline, double y) {
    std::vector<double> crossings;
    for (int i = 1; i <= outline.size(); ++i)
        if (const Point a = outline[i], b = outline[i % outline.size() + 1]; (a.y < y) != (b.y < y))
            crossings.push_back(std::lerp(a.x, b.x, (y - a.y) / (b.y - a.y)));
    std::ranges::sort(crossings);
    return crossings;
}

/// In the layer's brush, and with the material's name if the window shows those.
void DrawPiece(uiDrawOptions& options, const ktEditorFrame& frame, const ktOutline& piece, const ktLayer& layer,
               const ktMaterialSpec& material, bool graded) {
    const wxBrush brush = layer.GetBrush();
    options.getDC()->SetPen(uiGetSectionBorderPen());
    options.getDC()->SetBrush(brush);
    uiDrawSectionOutline(options, piece);
    const Rect bounds = ktGetPolygonBoundingRect(piece);
    const auto [red, green, blue] = layer.GetColour();
    if (!frame.IsPreviewMaterialsShown()) return;
    // One outline may hold the trenches on both sides of a rib.
    const std::vector<double> walls = FindCrossings(piece, bounds.getCentre().y);
    for (std::size_t i = 1; i < walls.size(); i += 2)
        uiDrawSectionRowLabel(options, {walls[i - 1], bounds.top, walls[i], bounds.bottom}, graded, material,
                              wxColour(red, green, blue));
}

/// Visits the parts of the polygon within each physical layer.
void ForEachGrownPiece(const ktDevice& document, const ktOutline& polygon, auto visit) {
    const Rect bounds = ktGetPolygonBoundingRect(polygon);
    ktOutlineSet pieces;
    for (int i = 1; const ktPhysicalLayer* layer = document.GetPhysicalLayerList()->GetLayer(i); ++i) {
        const Rect band(bounds.left - 1, layer->GetTopY(), bounds.right + 1, layer->GetBottomY());
        ktIntersectPolygonRect(pieces, polygon, band, ktCutTolerance);
        for (const ktOutline& piece : pieces) visit(piece, *layer);
    }
}

void DrawGrown(uiDrawOptions& options, const ktEditorFrame& frame, const ktOutline& polygon) {
    ForEachGrownPiece(*frame.GetDevice(), polygon, [&](const ktOutline& piece, const ktPhysicalLayer& layer) {
        DrawPiece(options, frame, piece, layer, layer.material, layer.graded);
    });
}

void SelectOutlineLook(wxDC& dc) {
    dc.SetPen(ktMakeStructureOutlinePen());
    dc.SetBrush(*wxTRANSPARENT_BRUSH);
}

class uiMaskLayerSectionPreview : public uiLayerSectionPreview {
public:
    uiMaskLayerSectionPreview(const ktMaskLayer& layer, const ktSectionEditorFrame& frame)
        : uiLayerSectionPreview(frame), layer_(layer) {}

private:
    ktOutlineSet Cut(const ktCutResolution& resolution) const override {
        const ktSection& section = *frame_.GetSection();
        const double start = section.GetStartCoordinate();
        return ktCutMaskLayer(*frame_.GetDevice(), layer_, ktCutLine::Of(section),
                              {start, start + section.GetAxisLength()}, resolution);
    }

    void DrawPolygon(uiDrawOptions& options, const ktOutline& polygon) const override {
        if (layer_.operation == ktMaskLayer::kGrow) return DrawGrown(options, frame_, polygon);
        if (layer_.operation == ktMaskLayer::kEtch) return DrawPiece(options, frame_, polygon, layer_, vacuum_, false);
        DrawPiece(options, frame_, polygon, layer_, layer_.fill, layer_.inverse && layer_.fillGraded != kNotGraded);
    }

    const ktMaskLayer& layer_;
    const ktMaterialSpec vacuum_{""};
};

class uiObject3DLayerSectionPreview : public uiLayerSectionPreview {
public:
    uiObject3DLayerSectionPreview(const ktObject3DLayer& layer, const ktSectionEditorFrame& frame)
        : uiLayerSectionPreview(frame), layer_(layer) {}

private:
    /// Of the bodies with that sign, which their views know how to cut.
    std::vector<std::vector<Point>> CutBodies(bool negative, double step) const {
        const uiCanvas& canvas = *frame_.GetCanvas();
        const int index = frame_.GetDevice()->GetObjectLayerList()->GetLayerIndex(&layer_);
        std::vector<std::vector<Point>> cuts;
        ktMatrixStack stack;
        for (const UICObject* view : canvas.getLayer(frame_.GetCanvasLayer(index, negative)).getObjects())
            if (const auto* body = dynamic_cast<const uiAppPlacedObject*>(view))
                cuts.push_back(body->GetSectionPolygon(stack, step));
        for (const UICObject* view : canvas.getLayer(frame_.GetMaskPreviewCanvasLayer()).getObjects())
            if (const auto* reference = dynamic_cast<const uiDeviceRef*>(view))
                reference->CollectSectionPolygons(cuts, stack, step, layer_, negative);
        return cuts;
    }

    ktOutlineSet Cut(const ktCutResolution& resolution) const override {
        constexpr double kPixelsPerStep = 3;
        ktOutlineSet polygons;
        for (const bool negative : {false, true}) {
            for (const std::vector<Point>& cut :
                 CutBodies(negative, kPixelsPerStep * std::min(resolution.s, resolution.y))) {
                ktOutline outline;
                for (const Point& point : cut) outline.append(point);
                if (!outline.empty()) (negative ? ktSubtractPolygon : ktAddPolygon)(polygons, outline, ktCutTolerance);
            }
        }
        return polygons;
    }

    void DrawPolygon(uiDrawOptions& options, const ktOutline& polygon) const override {
        DrawPiece(options, frame_, polygon, layer_, layer_.material, layer_.graded != kNotGraded);
    }

    const ktObject3DLayer& layer_;
};

}  // namespace

// uiSectionBackground

uiSectionBackground::uiSectionBackground(const ktSectionEditorFrame& frame)
    : uiDeviceBackground(*frame.GetDevice(), frame), frame_(frame) {}

Rect uiSectionBackground::getBoundingRect() const {
    return ktGetNormalRect(frame_.GetSectionRect());
}

bool uiSectionBackground::ShowsLayers() const {
    return frame_.IsPreviewShown() && frame_.GetDevice()->GetGrowAll();
}

void uiSectionBackground::Draw(uiDrawOptions& options) {
    uiDeviceBackground::Draw(options);
    if (ShowsLayers()) DrawGrown(options, frame_, ktGetRectOutline(getBoundingRect()));
}

void uiSectionBackground::DrawLayer(uiDrawOptions& options, int layerIndex) {
    if (!ShowsLayers()) return uiDeviceBackground::DrawLayer(options, layerIndex);
    if (layerIndex != frame_.GetOutlineCanvasLayer()) return;
    SelectOutlineLook(*options.getDC());
    ForEachGrownPiece(*frame_.GetDevice(), ktGetRectOutline(getBoundingRect()),
                      [&](const ktOutline& band, const ktPhysicalLayer&) { uiDrawSectionOutline(options, band); });
}

// uiLayerSectionPreview

std::unique_ptr<uiLayerSectionPreview> uiLayerSectionPreview::Create(const ktObjectLayer& layer,
                                                                     const ktSectionEditorFrame& frame) {
    if (const auto* mask = dynamic_cast<const ktMaskLayer*>(&layer))
        return std::make_unique<uiMaskLayerSectionPreview>(*mask, frame);
    if (const auto* bodies = dynamic_cast<const ktObject3DLayer*>(&layer))
        return std::make_unique<uiObject3DLayerSectionPreview>(*bodies, frame);
    return nullptr;
}

uiLayerSectionPreview::uiLayerSectionPreview(const ktSectionEditorFrame& frame) : frame_(frame) {
    canSelect = canMultiSelect = canCopy = false;
}

const ktOutlineSet& uiLayerSectionPreview::GetPolygons() const {
    const ktDevice& document = *frame_.GetDevice();
    const std::pair counts(document.GetChangeCount(), document.GetRootDevice().GetChangeCount());
    const ktCutResolution wanted = uiGetCutResolution(frame_.GetCanvas()->getRectTransform());
    if (counts != changeCounts_ || resolution_.IsTooCoarseFor(wanted)) {
        changeCounts_ = counts;
        resolution_ = wanted;
        polygons_ = Cut(wanted);
    }
    return polygons_;
}

void uiLayerSectionPreview::Draw(uiDrawOptions& options) {
    if (!frame_.IsPreviewShown()) return;
    for (const ktOutline& polygon : GetPolygons()) DrawPolygon(options, polygon);
}

void uiLayerSectionPreview::DrawLayer(uiDrawOptions& options, int layerIndex) {
    if (!frame_.IsPreviewShown() || layerIndex != frame_.GetOutlineCanvasLayer()) return;
    SelectOutlineLook(*options.getDC());
    for (const ktOutline& polygon : GetPolygons()) uiDrawSectionOutline(options, polygon);
}

Rect uiLayerSectionPreview::getBoundingRect() const {
    return frame_.IsPreviewShown() ? ktGetOutlinesBoundingRect(GetPolygons()) : Rect();
}
