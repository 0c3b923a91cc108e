#pragma once

#include <string>
#include <string_view>

#include "common/files/ktfiles.h"

/// A file to which text is appended. It stays open from one text to the next, until Close or another path.
class LogFile {
public:
    /// The text is in the file when the call returns. A file that cannot be opened is skipped.
    void Append(const char* path, std::string_view text);
    void Close() { file_.reset(); }

private:
    std::string path_;
    FilePtr file_;
};
