#pragma once

#include "editor/placed/ktappplacedobject.h"

/// Places a sub-document of its document, once or as an array.
class ktDeviceRef : public ktAppPlacedObject {
    KT_DECLARE_CLASS(ktDeviceRef)
public:
    const char* GetTypeName() const override { return "device reference"; }

    /// Not owned. Null once that is deleted, and in a copy on the clipboard.
    ktDevice* GetSubDevice() const { return subDevice_; }
    void SetSubDevice(ktDevice* document);
    /// Of a copy on the clipboard: whether the document that holds it has its sub-document as it was copied.
    bool IsReferencedDeviceCurrent() const;

    int GetNumArrayAxes() const override { return 2; }
    double GetSizeZ() const override { return GetBoundingRect().Width(); }
    double GetSizeX() const override { return GetBoundingRect().Height(); }
    ktPlanRect GetBoundingRect() const override;
    ktPlanRect GetBoundingRectAt(const KTPlacement& placement) const override;
    ktPlanRect GetPlacedBoundingRect() const override;

    void OnPaste(ktDevice& document) override;
    void OnEvent(ktEvent& event, int datum) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;

protected:
    /// What a copy on the clipboard keeps in the place of its sub-document.
    struct Detached {
        int serial;
        std::size_t revision;
        int holderSerial;  ///< -1 without a holding document
        ktPlanRect placedRect;
    };
    const std::optional<Detached>& GetDetached() const { return detached_; }

private:
    ktDevice* subDevice_ = nullptr;
    std::optional<Detached> detached_;
};
