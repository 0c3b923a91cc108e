#include "structure/document/fsdeviceref.h"

#include "common/records/recordline.h"
#include "structure/document/fsdevice.h"

KT_IMPLEMENT_CLASS(FsDeviceRef, ktDeviceRef)

namespace {

constexpr ktRecordLine kSubDeviceIndex("subfsdeviceindex", std::identity());

}  // namespace

bool FsDeviceRef::CanBePastedInto(const ktDevice& structure, KTString& reason) const {
    const std::optional<Detached>& copied = GetDetached();
    if (!copied || copied->holderSerial != structure.GetSerialNumber())
        reason = "it was copied from a different device";
    else if (!structure.FindSubDevice(copied->serial, copied->revision))
        reason = "the device to which it refers has been changed or deleted";
    else
        return true;
    return false;
}

bool FsDeviceRef::WriteContent(FBuff& out) {
    const int index = GetDevice() ? GetDevice()->GetSubDeviceIndex(GetSubDevice()) : -1;
    return ktDeviceRef::WriteContent(out) && kSubDeviceIndex.Write(out, index);
}

bool FsDeviceRef::ReadContent(TextBlock& in) {
    int index = 0;
    if (!ktDeviceRef::ReadContent(in) || !kSubDeviceIndex.Read(in, index, "device reference")) return false;
    ktDevice* device = GetDevice() ? GetDevice()->GetSubDevice(FsDevice::getStaticClassInfo(), index) : nullptr;
    if (!device)
        return ktRefuseLine("Invalid sub-device index: %d   in device reference parameters: %s", index,
                            in.getLastLine());
    SetSubDevice(device);
    return true;
}

void FsDeviceRef::OnPublish() {
    ktDeviceRef::OnPublish();
    if (GetSubDevice()) PublishVar("fsdevice", *GetSubDevice(), "device", kReadOnly);
}
