/*
 * Shows a mask object in a section's window as the outlines that the cut line leaves of it.
 * Drawing, hit tests and bounds all go through GetSectionPolygons, which cuts the object on demand
 * and keeps the result until a change count or the scale makes it stale. Events move the view to
 * another canvas layer when the object's layer or sign changes. For the menu and the property
 * sheet it makes a plan view of the same object and passes the request on.
 */
#include "editor/sections/uimaskobjectsection.h"

#include "common/geometry/rectangles.h"
#include "editor/frame/kteditorframe.h"
#include "editor/layers/ktmasklayer.h"
#include "editor/options/kteditoroptions.h"
#include "editor/placed/ktsection.h"
#include "editor/sections/sectiondrawing.h"
#include "editor/views/uiobjectfactory.h"
#include "ui/canvas/drawoptions.h"
#include "ui/canvas/uilayer.h"
#include "ui/toolkit/theme.h"

KT_IMPLEMENT_CLASS(uiMaskObjectSection, uiAppPlacedObject)

using Point = PointT<double>;
using Rect = RectT<double>;

// The reference points into the cache or to a static empty set. Further lines leave it valid, as
// map nodes stay put, but a call that resets the cache ends its life, so don't keep it.
const ktOutlineSet& uiMaskObjectSection::GetSectionPolygons(const ktMatrixStack& stack) const {
    static const ktOutlineSet none;
    const ktAppPlacedObject& object = GetPlacedObject();
    const auto* layer = dynamic_cast<const ktMaskLayer*>(object.GetObjectLayer());
    // Written as a negation so that a NaN length is turned away as well.
    if (!layer || !(GetSection()->GetAxisLength() > 0)) return none;

    const std::array counts{object.GetChangeCount(), layer->GetChangeCount(), GetSection()->GetChangeCount(),
                            object.GetDevice()->GetPhysicalLayerList()->GetChangeCount()};
    const ktCutResolution wanted =
        GetCanvas() ? uiGetCutResolution(GetCanvas()->getRectTransform()) : ktCutResolution();
    // The scale counts for sloping walls alone, since upright ones cut the same at any resolution.
    // Zooming in past the kept resolution cuts anew, while zooming out goes on using the finer
    // outlines.
    if (cuts_.byLine.empty() || counts != cuts_.changeCounts ||
        (!layer->HasUprightWalls() && cuts_.resolution.IsTooCoarseFor(wanted)))
        cuts_ = {counts, wanted, {}};

    // Inside the stack each copy of an array sees the section's line at another place, and so has
    // its own key.
    const ktCutLine line = ktCutLine::Of(*GetSection()).Inside(stack);
    const std::array key{line.origin.x, line.origin.y, line.direction.x, line.direction.y};
    if (const auto known = cuts_.byLine.find(key); known != cuts_.byLine.end()) return known->second;
    ktOutlineSet outlines = ktCutMaskObject(object, line, cuts_.resolution);
    if (outlines.empty()) return none;
    return cuts_.byLine[key] = std::move(outlines);
}

// Following the object

void uiMaskObjectSection::OnAdd(uiCanvas& canvas) {
    uiAppPlacedObject::OnAdd(canvas);
    // Remembers the starting state, against which FollowCanvasLayer compares later ones.
    layerAndSign_ = {GetPlacedObject().GetObjectLayer(), GetPlacedObject().IsNegative()};
}

void uiMaskObjectSection::OnEvent(ktEvent& event, int datum) {
    // Child views are left out: they are reached through their parent and not placed in a canvas
    // layer of their own.
    if (event.id == KTEVT_CHANGED && GetCanvas() && !getParentUi()) FollowCanvasLayer();
    // The base would ask for the outlines at each step of a drag, also between two repaints.
    if (event.id != KTEVT_WILL_CHANGE && event.id != KTEVT_CHANGED) uiAppPlacedObject::OnEvent(event, datum);
}

void uiMaskObjectSection::FollowCanvasLayer() {
    const decltype(layerAndSign_) now(GetPlacedObject().GetObjectLayer(), GetPlacedObject().IsNegative());
    // Most changes, such as a move, alter neither layer nor sign and end here.
    if (std::exchange(layerAndSign_, now) == now) return;
    uiCanvas& canvas = *GetCanvas();
    const int index = GetEditorFrame()->GetCanvasLayerForObject(GetAppObject());
    if (index < 1 || index > canvas.getNumLayers()) return;
    // The selection is cleared while the object is still attached to its old layer.
    if (IsSelected()) canvas.UnselectAll();
    canvas.DetachObject(this);
    uiLayer& layer = canvas.getLayer(index);
    // Canvas layers and positions count from 1, so one past the number of objects is the end of
    // the layer.
    layer.ReinsertObject(this, layer.getNumObjects() + 1, true);
}

// Drawing

bool uiMaskObjectSection::IsShown() const {
    return !GetEditorFrame() || !GetEditorFrame()->IsPreviewShown();
}

void uiMaskObjectSection::DrawPolygons(uiDrawOptions& options) const {
    uiDrawSectionOutlines(options, GetSectionPolygons(options.getMatrixStack()));
}

void uiMaskObjectSection::Draw(uiDrawOptions& options) {
    // Outlines exist only for an object on a mask layer, so this test also guards the dereference
    // below.
    if (!IsShown() || GetSectionPolygons(options.getMatrixStack()).empty()) return;
    const ktObjectLayer& layer = *GetPlacedObject().GetObjectLayer();
    const bool negative = GetPlacedObject().IsNegative();
    const wxBrush hole = ktIsDarkTheme() ? wxBrush(wxColour(72, 74, 84)) : GetLightGreyBrush();
    options.getDC()->SetPen(negative ? layer.GetPen() : uiGetSectionBorderPen());
    options.getDC()->SetBrush(negative ? hole : layer.GetBrush());
    DrawPolygons(options);
}

void uiMaskObjectSection::DrawLayer(uiDrawOptions& options, int layer) {
    if (IsShown() && layer == GetEditorFrame()->GetOutlineCanvasLayer()) {
        options.getDC()->SetPen(ktMakeStructureOutlinePen());
        options.getDC()->SetBrush(*wxTRANSPARENT_BRUSH);
        DrawPolygons(options);
    }
    // The children are asked even while the preview hides the object's own outline.
    for (const auto& child : GetChildViews()) child->DrawLayer(options, layer);
}

// Hit tests and geometry

bool uiMaskObjectSection::HitTest(ktMatrixStack& stack, const Point& point) const {
    return IsShown() && std::ranges::any_of(GetSectionPolygons(stack), [&](const ktOutline& outline) {
               return ktPolygonContains(outline, point);
           });
}

bool uiMaskObjectSection::HitTestInLayer(ktMatrixStack& stack, const Point& point, int layer) const {
    if (layer == GetEditorFrame()->GetCanvasLayerForObject(GetAppObject())) return HitTest(stack, point);
    return IsShown() && std::ranges::any_of(GetChildViews(),
                                            [&](const auto& child) { return child->ContainsInLayer(point, layer); });
}

Rect uiMaskObjectSection::getBoundingRect() const {
    // An empty stack means that the line is taken as it is, without any reference around the
    // object.
    return IsShown() ? ktGetOutlinesBoundingRect(GetSectionPolygons({})) : Rect();
}

Rect uiMaskObjectSection::getInvalidateRect() const {
    Rect rect = getBoundingRect();
    for (const auto& child : GetChildViews()) ktAccumulateRect(rect, child->getInvalidateRect());
    return rect;
}

// Menu and properties

std::unique_ptr<uiAppObject> uiMaskObjectSection::CreatePlanView() const {
    std::unique_ptr<uiAppObject> view = uiObjectFactory::Get().CreateView(GetAppObject(), GetCommandManager());
    view->SetCanvas(GetCanvas());
    static_cast<uiAppPlacedObject&>(*view).SetEditorFrame(GetEditorFrame());
    view->CreateChildViews();
    return view;
}

wxMenu* uiMaskObjectSection::GetRightClickMenu(const Point& point) {
    // The menu belongs to the plan view, which must therefore live on after the return. The next
    // right click replaces it.
    menuOwner_ = CreatePlanView();
    return menuOwner_->GetRightClickMenu(GetMenuPosition(point));
}

void uiMaskObjectSection::OnEditProperties() {
    // This plan view is a temporary and is gone as soon as the call returns.
    CreatePlanView()->OnEditProperties();
}
