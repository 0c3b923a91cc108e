/*
 * Draws and hit-tests a referenced device one canvas layer at a time. GetViewsIn translates a
 * canvas layer of the window into an object layer index and a sign, and fetches the views on the
 * referenced device's object layer with that index. Nested references get the same canvas layer,
 * so the whole tree follows the window's layers. The tests of the whole reference go through
 * AnyVisibleLayer and so ignore hidden layers.
 */
#include "structure/shapeviews/uifsdeviceref.h"

#include "editor/frame/kteditorframe.h"
#include "ui/canvas/drawoptions.h"

KT_IMPLEMENT_CLASS(uiFsDeviceRef, uiDeviceRef)

using Point = PointT<double>;

// Callers share one object, made on the first call and kept until the program ends, so its address
// can be registered.
UICClassData& uiFsDeviceRef::GetClassData() {
    static UICClassData data;
    return data;
}

// Also null without a window or a referenced device, in which case the drawing and the hit tests
// find nothing here.
const uiDeviceRef::Views* uiFsDeviceRef::GetViewsIn(int canvasLayer) const {
    int index = 0;
    bool negative = false;
    if (!GetEditorFrame() || !GetReferencedDevice() ||
        !GetEditorFrame()->GetObjectLayerForCanvasLayer(canvasLayer, index, negative))
        return nullptr;
    return &GetViewsOn(*GetReferencedDevice()->GetObjectLayer(index), negative);
}

void uiFsDeviceRef::DrawLayerAt(uiDrawOptions& options, int layer, const KTPlacement& placement) {
    options.getMatrixStack().PushMatrix(placement.angle, placement.z, placement.x);
    if (const Views* views = GetViewsIn(layer)) {
        // Nested references come first, so the device's own objects are drawn over them.
        for (uiDeviceRef* nested : GetNestedReferences()) nested->DrawLayer(options, layer);
        for (uiAppPlacedObject* view : *views) view->Draw(options);
    } else if (GetEditorFrame() && layer == GetEditorFrame()->GetOutlineCanvasLayer()) {
        for (const auto& child : GetChildViews())
            if (static_cast<ktAppPlacedObject&>(child->GetAppObject()).IsShownInSections())
                child->DrawLayer(options, layer);
    }
    // Both branches have to reach this line, or the placement would stay on the stack for whatever
    // is drawn next.
    options.getMatrixStack().PopMatrix();
}

// Hit tests

bool uiFsDeviceRef::AnyVisibleLayer(const std::function<bool(int)>& test) const {
    const ktEditorFrame* frame = GetEditorFrame();
    if (!frame) return false;
    for (int layer = frame->GetFirstObjectCanvasLayer(); layer <= frame->GetCanvasLayerAfterObjectLayers(); ++layer)
        if (GetCanvas()->IsLayerVisible(layer) && test(layer)) return true;
    return false;
}

bool uiFsDeviceRef::ContainsAt(const Point& point) const {
    return AnyVisibleLayer([&](int layer) { return ContainsInLayerAt(point, layer); });
}

bool uiFsDeviceRef::ContainsInLayerAt(const Point& point, int layer) const {
    const Views* views = GetViewsIn(layer);
    if (!views) return false;
    // Converted once here; nested references take the point in this device's coordinates and
    // convert it again by their own placement.
    const Point local = GetPlacedObject().GetPlacement().ToObj(point);
    return std::ranges::any_of(*views, [&](const auto* view) { return view->Contains(local); }) ||
           std::ranges::any_of(GetNestedReferences(),
                               [&](const auto* nested) { return nested->ContainsInLayer(local, layer); });
}

bool uiFsDeviceRef::HitTestAt(ktMatrixStack& stack, const Point& point) const {
    return AnyVisibleLayer([&](int layer) { return HitTestInLayerAt(stack, point, layer); });
}

bool uiFsDeviceRef::HitTestInLayerAt(ktMatrixStack& stack, const Point& point, int layer) const {
    const Views* views = GetViewsIn(layer);
    if (!views) return false;
    // Here the point stays as it came and the stack carries the placement instead. The result is
    // kept in a variable so that the stack is restored before returning.
    stack.PushMatrix(getAngle(), getPosition().x, getPosition().y);
    const bool hit = std::ranges::any_of(*views, [&](const auto* view) { return view->HitTest(stack, point); }) ||
                     std::ranges::any_of(GetNestedReferences(), [&](const auto* nested) {
                         return nested->HitTestInLayer(stack, point, layer);
                     });
    stack.PopMatrix();
    return hit;
}
