#pragma once

#include "editor/placed/ktdeviceref.h"

/// Places a sub-device of its structure, once or as an array.
class FsDeviceRef : public ktDeviceRef {
    KT_DECLARE_CLASS(FsDeviceRef)
public:
    /// Of a copy on the clipboard: it goes back only into its own structure, while the sub-device is as it was.
    bool CanBePastedInto(const ktDevice& structure, KTString& reason) const;

    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    void OnPublish() override;
};
