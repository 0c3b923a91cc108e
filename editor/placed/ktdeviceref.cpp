#include "editor/placed/ktdeviceref.h"

#include "editor/document/ktdevice.h"
#include "editor/objects/ktcopymap.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(ktDeviceRef, ktAppPlacedObject)

void ktDeviceRef::SetSubDevice(ktDevice* document) {
    const ktChange change(*this);
    if (subDevice_) GetEventNode().RemoveSource(subDevice_->GetEventNode());
    subDevice_ = document;
    detached_.reset();
    if (!document) return;
    for (const int id : {KTEVT_WILL_CHANGE, KTEVT_CHANGED, KTEVT_OBJDELETING})
        GetEventNode().ListenTo(document->GetEventNode(), id);
}

bool ktDeviceRef::IsReferencedDeviceCurrent() const {
    return detached_ && GetDevice() && GetDevice()->FindSubDevice(detached_->serial, detached_->revision);
}

ktPlanRect ktDeviceRef::GetBoundingRect() const {
    return subDevice_ ? subDevice_->GetObjectsBoundingRect() : ktPlanRect();
}

ktPlanRect ktDeviceRef::GetBoundingRectAt(const KTPlacement& placement) const {
    return subDevice_ ? subDevice_->GetObjectsBoundingRectAt(placement) : ktPlanRect();
}

ktPlanRect ktDeviceRef::GetPlacedBoundingRect() const {
    return detached_ ? detached_->placedRect : ktAppPlacedObject::GetPlacedBoundingRect();
}

void ktDeviceRef::OnPaste(ktDevice& document) {
    if (detached_) SetSubDevice(document.FindSubDevice(detached_->serial, detached_->revision));
}

void ktDeviceRef::OnEvent(ktEvent& event, int datum) {
    if (event.id == KTEVT_OBJDELETING)
        SetSubDevice(nullptr);
    else
        ktAppPlacedObject::OnEvent(event, datum);
}

void ktDeviceRef::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppPlacedObject::CopyFrom(source, map);
    const auto& reference = static_cast<const ktDeviceRef&>(source);
    ktDevice* shown = reference.subDevice_;
    SetSubDevice(map.IsForClipboard() ? nullptr : map.Map(reference.subDevice_));
    detached_ = reference.detached_;
    if (shown && map.IsForClipboard())
        detached_ = {shown->GetSerialNumber(), shown->GetRevision(),
                     reference.GetDevice() ? reference.GetDevice()->GetSerialNumber() : -1,
                     reference.GetPlacedBoundingRect()};
}
