/*
 * Shows the sub-gridding region of a shape, lets it be hit with the mouse, and offers its settings
 * and its removal. GetRect is the core: it turns the region's box into a rectangle of the plan or,
 * if the shape's view belongs to a section, into the stretch that the cut meets. Drawing and hit
 * testing both go through it, and both take the all-zero rectangle as nothing to show. The
 * property rows are bound straight to the region's parameters.
 */
#include "structure/sectionviews/uisubgridregion.h"

#include "common/geometry/rectangles.h"
#include "editor/frame/kteditorframe.h"
#include "editor/sections/ktcutline.h"
#include "editor/sheets/ktobjectsheets.h"
#include "editor/views/uiappplacedobject.h"
#include "structure/document/ktsubgridregion.h"
#include "ui/canvas/drawoptions.h"
#include "ui/toolkit/theme.h"

KT_IMPLEMENT_CLASS(uiShapeSubGridRegion, uiAppObject)

namespace {

using Rect = RectT<double>;

// It keeps a reference, so the region must outlive the adder.
class ktShapeSubGridRegionPropAdder : public ktPropertyAdder {
public:
    explicit ktShapeSubGridRegionPropAdder(ktShapeSubGridRegion& region) : region_(region) {}

    void AddProperties(ktPropertyEditor& sheet) override {
        sheet.AddSubheader("Sub-Gridding Region");
        sheet.AddProp("Factor", "2 for 2 x sub-gridding, 4 for 4 x sub-gridding, 8 for 8 x sub-gridding, etc.",
                      region_.factor, "", region_.GetNameSpace());
        AddBorder(sheet, "BorderZ", 'z', region_.z);
        AddBorder(sheet, "BorderX", 'x', region_.x);
        AddBorder(sheet, "BorderY", 'y', region_.y);
    }
    /// All rows are bound.
    void ApplyProperties() override {}

private:
    void AddBorder(ktPropertyEditor& sheet, const char* name, char axis, ktParameter<double>& border) {
        const char* kind = region_.GetPlacedObject()->GetTypeName();
        const KTString help = ktFormat(
            "size of the border around the %s in the %c-direction within the sub-gridding region (positive for the "
            "sub-gridding region to be larger than the %s or negative for it to be smaller)",
            kind, axis, kind);
        sheet.AddProp(name, static_cast<const char*>(help), border, ktMicronsString, region_.GetNameSpace());
    }

    ktShapeSubGridRegion& region_;
};

}  // namespace

// The cast is unchecked: this view must be the child of a placed object's view.
const uiAppPlacedObject& uiShapeSubGridRegion::GetShapeView() const {
    return *static_cast<const uiAppPlacedObject*>(getParentUi());
}

Rect uiShapeSubGridRegion::GetRect(const ktMatrixStack& stack) const {
    Rect plan;
    double ymin = 0, ymax = 0;
    static_cast<const ktShapeSubGridRegion&>(GetAppObject()).GetRegionBox(plan, ymin, ymax);
    // Negative borders can shrink the region to nothing. Put as a negated condition, the test also
    // turns away borders that are not numbers.
    if (!(plan.left < plan.right && plan.bottom < plan.top)) return {};
    const ktSection* section = GetShapeView().GetSection();
    if (!section) return plan;
    // The cut is brought into the coordinates of the shape's document before it meets the plan
    // rectangle. The result runs along the cut horizontally and from ymin to ymax vertically; the
    // plan view takes no account of the heights.
    const auto stretch = ktCutLine::Of(*section).Inside(stack).Meet(plan);
    return stretch && ymin < ymax ? Rect(stretch->from, ymax, stretch->to, ymin) : Rect();
}

Rect uiShapeSubGridRegion::getBoundingRect() const {
    return GetRect({});
}

void uiShapeSubGridRegion::DrawLayer(uiDrawOptions& options, int layer) {
    const ktEditorFrame* frame = GetShapeView().GetEditorFrame();
    // Visibility hangs on the computational overlay in both canvas layers, so the outline
    // disappears together with the hatching.
    if (!frame || !GetAppObject().GetDevice()->IsLayerVisible(ktOverlay::kComputational)) return;
    const bool hatched = layer == frame->GetComputationalCanvasLayer();
    if (!hatched && layer != frame->GetOutlineCanvasLayer()) return;
    const Rect rect = GetRect(options.getMatrixStack());
    if (rect == Rect()) return;

    const wxColour ink = ktIsDarkTheme() ? *wxWHITE : wxColour(70, 70, 90);
    options.getDC()->SetPen(wxPen(ink));
    options.getDC()->SetBrush(hatched ? wxBrush(ink, wxBRUSHSTYLE_CROSS_HATCH) : *wxTRANSPARENT_BRUSH);
    // Along a cut, GetRect has already allowed for the matrix stack, so the rectangle is drawn as
    // absolute. In the plan it is still in the coordinates of the shape's document.
    GetShapeView().GetSection() ? options.UCS_DrawRectAbs(rect) : options.UCS_DrawRect(rect);
}

bool uiShapeSubGridRegion::Contains(const PointT<double>& point) const {
    return ktIsPointInRect(getBoundingRect(), point);
}

// The region is drawn in the outline layer too, but can be hit in the computational layer only.
bool uiShapeSubGridRegion::ContainsInLayer(const PointT<double>& point, int layer) const {
    const ktEditorFrame* frame = GetShapeView().GetEditorFrame();
    return frame && layer == frame->GetComputationalCanvasLayer() && Contains(point);
}

void uiShapeSubGridRegion::AddContextMenuItems(wxMenu& menu) {
    // The editor frame handles this command and finds the shape from the last right click, so the
    // item need not say which region it means.
    menu.Append(kCmdRemoveSubGridRegion, "&Remove Sub-Gridding Region");
    menu.AppendSeparator();
}

std::unique_ptr<ktPropertyAdder> uiShapeSubGridRegion::CreatePropertyAdder(ktAppObject& object) {
    return std::make_unique<ktShapeSubGridRegionPropAdder>(static_cast<ktShapeSubGridRegion&>(object));
}
