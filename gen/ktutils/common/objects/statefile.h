#pragma once

#include <optional>
#include <string>

#include "common/objects/ktchecksum.h"

/// The binary state file of an object: a header with its class, format version and input checksum, then its data.
class StateFile {
public:
    explicit StateFile(KTObject& object);

    /// False for an object that keeps no state file, and for any while there is no cache folder.
    bool HasPath() const { return !path_.empty(); }
    /// Records an internal fault in the name of `operation` when the object has no format version.
    bool CheckVersion(const char* operation) const;

    /// Has the object read its data, and gives the stored checksum. Nothing when the file is not the object's, is cut
    /// short, or was not made from the `required` inputs.
    std::optional<CheckSum> Load(const std::optional<CheckSum>& required = std::nullopt) const;
    /// Has the object write its data. Trouble with the file is a warning, not an error.
    bool Write(const CheckSum& inputs) const;
    /// Write what cannot be computed again by itself: keeping no file is an error, a warning says that the state is not
    /// saved, and the handler keeps it in mind.
    bool Save(const CheckSum& inputs) const;
    /// Leaves a header that no inputs match.
    void Invalidate() const;

private:
    bool WriteWhole(const CheckSum& inputs) const;

    KTObject& object_;
    std::string path_;
};
