#pragma once

#include <cstdint>

#include "common/text/ktstring.h"

/// Notices that a file was edited, replaced, deleted or created, however short the time between two changes. Asking
/// reads nothing.
class ktFileWatch {
public:
    /// Make it before the file is read, so that a change during the reading counts.
    explicit ktFileWatch(const KTString& path);

    const KTString& GetPath() const { return path_; }
    /// Also true if the watch was made within milliseconds of a change, when the file's time could not tell another.
    bool HasChanged() const { return !isSettled_ || Look() != stamp_; }

private:
    /// All zero without a file.
    struct Stamp {
        bool operator==(const Stamp&) const = default;

        std::uint64_t device = 0, inode = 0;
        std::int64_t size = 0;
        std::int64_t changed = 0;  ///< ns since 1970; no program can set this time
    };
    Stamp Look() const;

    KTString path_;
    Stamp stamp_;
    bool isSettled_;
};
