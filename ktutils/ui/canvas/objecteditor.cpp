/*
 * Gives editors their default behaviour on top of two weak references, to the edited object and to
 * the layer.
 */
#include "ui/canvas/objecteditor.h"

#include "ui/canvas/uilayer.h"

KT_IMPLEMENT_CLASS(UICObjectEditor, KTObject)

void UICObjectEditor::setEditee(UICObject* object) {
    editee = object;
}

UICObject* UICObjectEditor::getEditee() const {
    return editee;
}

void UICObjectEditor::setLayer(uiLayer* newLayer) {
    layer = newLayer;
}

uiLayer* UICObjectEditor::getLayer() const {
    return layer;
}

uiCanvas& UICObjectEditor::getCanvas() const {
    // Needs a living layer that has a canvas, since neither pointer is tested.
    return *layer->getCanvas();
}

RectTransform& UICObjectEditor::getRectTransform() const {
    return layer->getRectTransform();
}

bool UICObjectEditor::IsEditeeHit(const PointT<double>& point) {
    return editee && editee->Contains(point);
}

void UICObjectEditor::OnEditeeUnset() {
    // Drops only the reference; the object itself lives on.
    editee.Release();
}
