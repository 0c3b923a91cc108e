#pragma once

#include "common/files/ktfiles.h"

#include <cstdio>
#include <string>
#include <string_view>

/// Writes a file whole or not at all. The bytes go to a new file beside it, which Commit renames over it; without a
/// Commit the old file stays. A link is followed and the old file's permissions are kept. A device or pipe is
/// written directly. What a killed program has left beside the file goes.
///
///     FileReplacement file(path);
///     if (!file) return false;
///     fprintf(file.Stream(), ...);  // no need to check each write
///     return file.Commit();
class FileReplacement {
public:
    enum class Failures {
        recorded,  ///< in `error`; as with efopen, nothing is opened while an error is pending
        silent,    ///< `error` is neither read nor set
    };

    explicit FileReplacement(const char* path, Failures failures = Failures::recorded);
    ~FileReplacement();
    FileReplacement(const FileReplacement&) = delete;
    FileReplacement& operator=(const FileReplacement&) = delete;

    explicit operator bool() const { return stream_ != nullptr; }
    /// For text or binary, and seekable; null when the file could not be opened. Do not close it.
    FILE* Stream() const { return stream_.get(); }
    void Write(std::string_view bytes);

    /// Ends the writing and brings the bytes to the disk, the old file still in place. For files that belong together:
    /// Finish all, then Commit all.
    bool Finish();
    /// Finishes, if that is still to do, and puts the new file in the old one's place.
    bool Commit();

private:
    bool Open();
    FilePtr CreateTemporary(unsigned mode);
    bool Fail(int reason);

    std::string path_;       ///< as the caller named it
    std::string target_;     ///< with links followed
    std::string temporary_;  ///< empty when there is none (any more)
    FilePtr stream_;
    FilePtr lock_;  ///< the new file once more: its lock outlasts the stream
    Failures failures_;
    int writeFault_ = 0;  ///< errno of the first Write that failed
    bool failed_ = false;
};

/// Makes the bytes the file's content, whole or not at all. A failure is in `error`.
bool ReplaceFile(const char* path, std::string_view bytes);
