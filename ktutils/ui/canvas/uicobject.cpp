/*
 * Copying, destruction and change reporting for canvas objects. Assignment, selection and
 * MoveBeyond end up in ReportChange, which makes the index of each layer in layers_ doubt what it
 * remembers of the object. The destructor instead has each layer take the object out.
 */
#include "ui/canvas/uicobject.h"

#include "common/text/ktstring.h"
#include "ui/canvas/classdata.h"
#include "ui/canvas/uilayer.h"

KT_IMPLEMENT_CLASS(UICObject, KTObject)

UICObject::UICObject(const UICObject& other) : KTObject(other), wxTrackable() {
    *this = other;
}

UICObject& UICObject::operator=(const UICObject& other) {
    KTObject::operator=(other);
    classData = other.classData;
    prjObject = other.prjObject;
    canSelect = other.canSelect;
    canMultiSelect = other.canMultiSelect;
    canCopy = other.canCopy;
    selected_ = other.selected_;
    resizeHandleFlags_ = other.resizeHandleFlags_;
    // Whether a layer deletes the object it holds was settled on insertion.
    if (layers_.empty()) owned_ = other.owned_;
    ReportChange();
    return *this;
}

UICObject::~UICObject() {
    while (!layers_.empty()) layers_.back()->OnObjectDying(*this);
}

// Shifts by the gap between facing edges: with start.y 20, own.bottom 20 and neighbour.top 50, the
// object goes to y 50. Both rectangles are read before Move changes them, and the command needs
// the old position.
void UICObject::MoveBeyond(UICObject& other, bool vertical, uiCanvas& /*canvas*/) {
    const PointT<double> start = getPosition();
    const RectT<double> own = getBoundingRect();
    const RectT<double> neighbour = other.getBoundingRect();
    if (vertical)
        Move({start.x, start.y + neighbour.top - own.bottom});
    else
        Move({start.x + neighbour.right - own.left, start.y});
    ReportChange();
    GenerateMoveCommand(start);
}

KTString UICObject::getName() const {
    return {};
}

void UICObject::setSelected(bool selected) {
    selected_ = selected;
    ReportChange();
}

void UICObject::ReportChange() {
    for (uiLayer* layer : layers_) layer->index_.Doubt(*this);
}

wxMenu* UICObject::getMenu() const {
    return classData ? &classData->getMenu() : nullptr;
}
