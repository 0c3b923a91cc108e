#include "structure/document/fsdevice.h"

#include <algorithm>

#include "common/records/recordline.h"
#include "common/text/numbertext.h"
#include "editor/constraints/ktconstraintmanager.h"
#include "editor/objects/ktcopymap.h"
#include "structure/document/fsdeviceref.h"
#include "structure/document/ktsubgridregion.h"
#include "structure/document/obsoleteshape.h"
#include "structure/shapes/fsshape.h"

KT_IMPLEMENT_CLASS(FsDevice, ktDevice)

namespace {

constexpr const char* kSubDevicesTitle = "SubFsDevices";

}  // namespace

FsDevice::FsDevice() {
    CreateDefaultContents();
}

FsDevice::~FsDevice() {
    NotifyDeleting();
}

// Sub-devices

FsDevice* FsDevice::AddSubDevice(std::unique_ptr<FsDevice> device) {
    const ktChange change(*this);
    FsDevice& added = *subDevices_.emplace_back(std::move(device));
    Adopt(added);
    NotifyChildInserted(added);
    return &added;
}

void FsDevice::RemoveSubDevice(int i) {
    FsDevice* device = ktElementAt(subDevices_, i);
    if (!device || IsSubDeviceReferenced(*device)) return;
    const ktChange change(*this);
    ktRemoveFrom(subDevices_, *device);
}

FsDevice* FsDevice::DuplicateSubDevice(int i) {
    const FsDevice* original = ktElementAt(subDevices_, i);
    if (!original) return nullptr;
    ktCopyMap map;
    std::unique_ptr<FsDevice> duplicate = ktCopyOf(*original, map, this);
    duplicate->TakeNewSerialNumbers();
    if (!original->GetName().Empty()) duplicate->SetName("Copy of " + original->GetName());
    return AddSubDevice(std::move(duplicate));
}

bool FsDevice::IsSubDeviceReferenced(const FsDevice& device) const {
    return std::ranges::any_of(GetObjects(), [&](const auto& object) {
        const auto* reference = dynamic_cast<const FsDeviceRef*>(object.get());
        return reference && reference->GetSubDevice() == &device;
    });
}

ktDevice* FsDevice::GetSubDevice(const ktClassInfo* kind, int i) const {
    return kind && kind->IsKindOf(getStaticClassInfo()) ? ktElementAt(subDevices_, i) : nullptr;
}

int FsDevice::GetSubDeviceIndex(const ktAppObject* object) const {
    const int index = ktIndexIn(subDevices_, object);
    return index > 0 ? index : -1;
}

ktDevice* FsDevice::FindSubDevice(int serial, int revision) const {
    for (const auto& each : subDevices_)
        if (each->GetSerialNumber() == serial && each->GetRevision() == revision) return each.get();
    return nullptr;
}

ktDevice* FsDevice::FindSubDeviceBySerial(const ktDevice& device) const {
    for (const auto& each : subDevices_)
        if (each->GetSerialNumber() == device.GetSerialNumber()) return each.get();
    return nullptr;
}

// Contents

KTString FsDevice::GetChildPath(const ktAppObject& child) const {
    const int index = GetSubDeviceIndex(&child);
    if (index < 0) return ktDevice::GetChildPath(child);
    const KTString path = GetPath();
    return path.Empty() ? path : path + ".subfsdevices[" + numtoA(index) + "]";
}

bool FsDevice::InsertChild(std::unique_ptr<ktAppObject>& object) {
    if (!dynamic_cast<FsDevice*>(object.get())) return ktDevice::InsertChild(object);
    AddSubDevice(ktDowncast<FsDevice>(std::move(object)));
    return true;
}

void FsDevice::ClearContents() {
    const ktConstraintManager::Rest rest(GetConstraintManager());
    const ktChange change(*this);
    // The layers go last, with the base: the shapes of the sub-devices lie on them too.
    while (!GetConstraints().empty()) RemoveConstraint(static_cast<int>(GetConstraints().size()));
    while (GetNumObjects() > 0) RemoveObjectAt(GetNumObjects());
    while (!subDevices_.empty()) ktRemoveFrom(subDevices_, *subDevices_.back());
    ktDevice::ClearContents();
}

void FsDevice::PrepareForUse() {
    for (const auto& each : subDevices_) each->PrepareForUse();
    ktDevice::PrepareForUse();
}

// Copies

void FsDevice::CopySubDevices(const ktDevice& source, ktCopyMap& map) {
    for (const auto& each : static_cast<const FsDevice&>(source).subDevices_) AddSubDevice(ktCopyOf(*each, map, this));
}

bool FsDevice::CanPasteObject(const ktAppObject& object, KTString& reason) const {
    if (const auto* reference = dynamic_cast<const FsDeviceRef*>(&object))
        return reference->CanBePastedInto(*this, reason);
    const auto* shape = dynamic_cast<const FsShape*>(&object);
    if (!shape) return ktDevice::CanPasteObject(object, reason);

    const int layer = shape->GetObjectLayerIndex();
    if (AcceptsObjectLayer(*shape, layer)) return true;
    if (GetObjectLayer(layer))
        reason = shape->Is3D() ? "the relevant object layer is not a 3D object layer"
                               : "the relevant object layer is not a mask layer";
    else
        reason = shape->Is3D() ? "the relevant 3D object layer does not exist in this device"
                               : "the relevant mask layer does not exist in this device";
    return false;
}

ktAppObject* FsDevice::InsertPastedObject(std::unique_ptr<ktAppPlacedObject> object) {
    if (dynamic_cast<FsShape*>(object.get())) {
        for (int i = object->GetNumChildren(); i >= 1; --i)
            if (!dynamic_cast<ktSubGridRegion*>(object->GetChild(i))) object->RemoveChildAt(i);
    }
    return ktDevice::InsertPastedObject(std::move(object));
}

// Record

bool FsDevice::AcceptsVersion(int major, int minor) const {
    return major == 1 && minor >= 0 && minor <= GetVersionMinor();
}

bool FsDevice::ReadContent(TextBlock& in) {
    return ReadDeviceContent(in, in.getMinorVer() + kFormatMinor - GetVersionMinor());
}

bool FsDevice::WriteSubDevices(FBuff& out) {
    return WriteObjectList(out, subDevices_, kSubDevicesTitle);
}

bool FsDevice::ReadSubDevices(TextBlock& in) {
    ObjectList strays;
    return ReadObjectList(in, strays, kSubDevicesTitle);
}

bool FsDevice::ConvertObsoleteObjects() {
    const auto isObsolete = [](const auto& object) { return dynamic_cast<FsAppPlacedShapeObject*>(object.get()); };
    return ktDevice::ConvertObsoleteObjects() &&
           (std::ranges::none_of(GetObjects(), isObsolete) ||
            ktRefuseLine("Failed to convert obsolete FsShape to FsRectangle, FsEllipse or FsPolygon\n"));
}

// Commands

void FsDevice::OnPublish() {
    ktDevice::OnPublish();
    PublishList("subfsdevices", subDevices_, "list of sub-devices");
    PublishShapeCommands();
    PublishInstrumentCommands();
    PublishCommand("addfsdeviceref", &FsDevice::AddReferenceCommand,
                   "( z, x, subfsdeviceindex ): add a reference to the specified sub-device");
    PublishCommand("addsubfsdevice", &FsDevice::AddSubDeviceCommand, "( minz, maxz, minx, maxx ): add a sub-device");
    PublishCommand("removesubfsdevice", &FsDevice::RemoveSubDevice, "( index ): remove the specified sub-device");
    PublishCommand("duplicatesubfsdevice", &FsDevice::DuplicateSubDevice,
                   "( index ): duplicate the specified sub-device");
}

FsDevice* FsDevice::AddSubDeviceCommand(double zmin, double zmax, double xmin, double xmax) {
    auto device = std::make_unique<FsDevice>();
    device->SetParent(this);
    device->SetDimensions(zmin, zmax, xmin, xmax);
    device->CopyGridSettingsFromParent();
    device->CopySnapSettingsFromParent();
    return AddSubDevice(std::move(device));
}

ktAppObject* FsDevice::AddReferenceCommand(double z, double x, int subDevice) {
    FsDevice* device = ktElementAt(subDevices_, subDevice);
    if (!device) return nullptr;
    auto reference = std::make_unique<FsDeviceRef>();
    reference->SetSubDevice(device);
    reference->SetPositionZX(z, x);
    return AddObject(std::move(reference));
}
