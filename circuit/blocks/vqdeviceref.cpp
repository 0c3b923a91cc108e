#include "circuit/blocks/vqdeviceref.h"

#include "circuit/document/vqdevice.h"
#include "common/records/recordline.h"
#include "editor/objects/ktcopymap.h"

KT_IMPLEMENT_CLASS(VqDeviceRef, VqSection)

namespace {

struct SubCircuit {
    int index = 0;
};

constexpr ktRecordLine kSubCircuitLine("subvqdeviceindex", &SubCircuit::index);

}  // namespace

void VqDeviceRef::SetSubDevice(VqDevice* circuit) {
    const ktChange change(*this);
    if (subDevice_) GetEventNode().RemoveSource(subDevice_->GetEventNode());
    subDevice_ = circuit;
    detached_.reset();
    if (!circuit) return;
    for (const int id : {KTEVT_WILL_CHANGE, KTEVT_CHANGED, KTEVT_OBJDELETING})
        GetEventNode().ListenTo(circuit->GetEventNode(), id);
}

void VqDeviceRef::OnEvent(ktEvent& event, int datum) {
    if (event.id == KTEVT_OBJDELETING)
        SetSubDevice(nullptr);
    else
        VqSection::OnEvent(event, datum);
}

// Geometry

ktPlanRect VqDeviceRef::GetBoundingRect() const {
    return subDevice_ ? subDevice_->GetObjectsBoundingRect() : ktPlanRect();
}

ktPlanRect VqDeviceRef::GetPlacedBoundingRect() const {
    return detached_ ? detached_->placedRect : VqSection::GetPlacedBoundingRect();
}

bool VqDeviceRef::ContainsLocal(const ktPlanPoint& point, double tolerance) const {
    return ktAppPlacedObject::ContainsLocal(point, tolerance);
}

// Copies

void VqDeviceRef::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    VqSection::CopyFrom(source, map);
    const auto& other = static_cast<const VqDeviceRef&>(source);
    SetSubDevice(map.IsForClipboard() ? nullptr : map.Map(other.subDevice_));
    detached_ = other.detached_;
    if (VqDevice* shown = other.subDevice_; shown && map.IsForClipboard())
        detached_ = {shown->GetSerialNumber(), shown->GetRevision(),
                     other.GetCircuit() ? other.GetCircuit()->GetSerialNumber() : -1, other.GetPlacedBoundingRect()};
}

VqDevice* VqDeviceRef::FindDetachedIn(const ktDevice& circuit) const {
    return detached_ ? static_cast<VqDevice*>(circuit.FindSubDevice(detached_->serial, detached_->revision)) : nullptr;
}

bool VqDeviceRef::CanBePastedInto(const VqDevice& circuit, KTString& reason) const {
    if (!detached_ || detached_->holderSerial != circuit.GetSerialNumber())
        reason = "it was copied from a different device";
    else if (!FindDetachedIn(circuit))
        reason = "the device to which it refers has been changed or deleted";
    else
        return true;
    return false;
}

void VqDeviceRef::OnPaste(ktDevice& circuit) {
    if (detached_) SetSubDevice(FindDetachedIn(circuit));
    VqSection::OnPaste(circuit);
}

// Record and commands

bool VqDeviceRef::WriteContent(FBuff& out) {
    const SubCircuit shown{GetCircuit() ? GetCircuit()->GetSubDeviceIndex(subDevice_) : -1};
    return shown.index > 0 && ktAppPlacedObject::WriteContent(out) && WriteLayerIndex(out) &&
           kSubCircuitLine.Write(out, shown);
}

bool VqDeviceRef::ReadContent(TextBlock& in) {
    SubCircuit shown;
    if (!ktAppPlacedObject::ReadContent(in) || !ReadLayerIndex(in) ||
        !kSubCircuitLine.Read(in, shown, "device reference"))
        return false;

    ktDevice* circuit = GetCircuit()->GetSubDevice(VqDevice::getStaticClassInfo(), shown.index);
    if (!circuit)
        return ktRefuseLine("Invalid sub-device index: %d   in device reference parameters: %s", shown.index,
                            in.getLastLine());
    SetSubDevice(static_cast<VqDevice*>(circuit));
    return true;
}

void VqDeviceRef::OnPublish() {
    ktAppPlacedObject::OnPublish();
    if (subDevice_) PublishVar("vqdevice", *subDevice_, "device", kReadOnly);
}
