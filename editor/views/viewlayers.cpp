#include "editor/views/viewlayers.h"

#include <unordered_set>

#include "editor/frame/kteditorframe.h"
#include "editor/views/uiappplacedobject.h"
#include "ui/canvas/uilayer.h"

void uiMoveToItsCanvasLayer(uiAppPlacedObject& view) {
    const ktAppPlacedObject& object = view.GetPlacedObject();
    uiCanvas& canvas = *view.GetCanvas();
    const int index = view.GetEditorFrame()->GetCanvasLayerForObject(object);
    if (index < 1 || index > canvas.getNumLayers()) return;
    if (view.IsSelected()) canvas.UnselectAll();
    canvas.DetachObject(&view);

    const auto& objects = object.GetDevice()->GetObjects();
    std::unordered_set<const KTObject*> later;
    for (auto each = objects.rbegin(); each != objects.rend() && each->get() != &object; ++each)
        later.insert(each->get());
    uiLayer& layer = canvas.getLayer(index);
    int position = 1;
    for (const UICObject* other : layer.getObjects()) {
        if (later.contains(other->getPrjObject())) break;
        ++position;
    }
    layer.ReinsertObject(&view, position, true);
}
