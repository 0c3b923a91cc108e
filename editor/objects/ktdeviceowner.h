#pragma once

#include <memory>

#include "common/text/ktstring.h"

class ktAppObject;
class ktDevice;

/// What a document and its command history need of the project node that holds them.
class ktDeviceOwner {
public:
    /// Null while the node has none, or is deleting it.
    virtual ktDevice* GetDevice() const = 0;
    /// Puts another document in place and hands the old one back.
    virtual std::unique_ptr<ktDevice> SetDevice(std::unique_ptr<ktDevice> device) = 0;
    /// The script path of its document or, for any other object, of the undo copy.
    virtual KTString GetDevicePath(const ktAppObject* object) const = 0;
    /// The copy that a replay works on, which is published meanwhile; null afterwards.
    virtual void SetUndoCopy(ktDevice* copy) = 0;

protected:
    ~ktDeviceOwner() = default;
};
