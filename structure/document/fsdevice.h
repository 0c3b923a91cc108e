#pragma once

#include <memory>
#include <vector>

#include "editor/document/ktdevice.h"

/// The document of the structure editor: shapes and instruments on a stack of layers, and sub-devices, which share the
/// layers of their root and appear wherever an FsDeviceRef places them.
class FsDevice : public ktDevice {
    KT_DECLARE_CLASS(FsDevice)
public:
    FsDevice();
    ~FsDevice() override;

    bool HasPhysicalLayers() const override { return true; }
    bool HasInstruments() const override { return true; }
    bool HasConstraints() const override { return true; }

    // Sub-devices. They count from 1.

    const std::vector<std::unique_ptr<FsDevice>>& GetSubFsDevices() const { return subDevices_; }
    FsDevice* AddSubDevice(std::unique_ptr<FsDevice> device);
    /// Leaves one that a reference places.
    void RemoveSubDevice(int i);
    /// Null out of range.
    FsDevice* DuplicateSubDevice(int i);
    bool IsSubDeviceReferenced(const FsDevice& device) const;

    ktDevice* GetSubDevice(const ktClassInfo* kind, int i) const override;
    int GetSubDeviceIndex(const ktAppObject* object) const override;
    ktDevice* FindSubDevice(int serial, int revision) const override;
    ktDevice* FindSubDeviceBySerial(const ktDevice& device) const override;

    KTString GetChildPath(const ktAppObject& child) const override;
    bool InsertChild(std::unique_ptr<ktAppObject>& object) override;
    void ClearContents() override;
    bool CanPasteObject(const ktAppObject& object, KTString& reason) const override;
    ktAppObject* InsertPastedObject(std::unique_ptr<ktAppPlacedObject> object) override;
    /// Loads the grading profiles. The first that fails is in `error`.
    void PrepareForUse() override;

    int GetVersionMinor() const override { return 10; }
    bool AcceptsVersion(int major, int minor) const override;
    bool WriteContent(FBuff& out) override { return WriteDeviceContent(out); }
    bool ReadContent(TextBlock& in) override;

protected:
    void OnPublish() override;
    void CopySubDevices(const ktDevice& source, ktCopyMap& map) override;
    bool WriteSubDevices(FBuff& out) override;
    bool ReadSubDevices(TextBlock& in) override;
    bool ConvertObsoleteObjects() override;

private:
    void PublishShapeCommands();
    void PublishInstrumentCommands();
    FsDevice* AddSubDeviceCommand(double zmin, double zmax, double xmin, double xmax);
    ktAppObject* AddReferenceCommand(double z, double x, int subDevice);

    std::vector<std::unique_ptr<FsDevice>> subDevices_;
};
