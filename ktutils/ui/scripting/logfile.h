#pragma once

#include <string>
#include <string_view>

#include "common/files/ktfiles.h"

/// A file to which text is appended. It stays open from one text to the next, until Close or another path.
class LogFile {
public:
    /// Tells in advance, without making the file.
    static bool CanAppendTo(const char* path);

    /// The text is in the file when the call returns. A failure is a warning, given once for each path.
    void Append(const char* path, std::string_view text);
    /// False, without a change, when the file does not end so any more.
    bool ReplaceEnd(const char* path, std::string_view end, std::string_view text);
    void Close() { file_.reset(); }

private:
    bool Open();

    std::string path_;
    FilePtr file_;
    bool hasFailed_ = false;
};
