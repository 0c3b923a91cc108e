#include "ui/scripting/logfile.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "common/errors/kterror.h"

bool LogFile::CanAppendTo(const char* path) {
    const KTString file = sNativePath(sFullPath(path));
    if (access(file, F_OK) == 0) return access(file, W_OK) == 0;
    return !sFileNameOnly(file).Empty() && access(sJoinPath(sPathOnly(file), "."), W_OK | X_OK) == 0;
}

/// A pipe that nobody reads fails at once, where fopen would wait for ever.
bool LogFile::Open() {
    const int descriptor =
        open(sNativePath(path_), O_WRONLY | O_APPEND | O_CREAT | O_NONBLOCK | O_NOCTTY | O_CLOEXEC, 0666);
    if (descriptor < 0) return false;
    file_.reset(fdopen(descriptor, "a"));
    return file_ != nullptr;
}

void LogFile::Append(const char* path, std::string_view text) {
    if (path_ != path) {
        Close();
        path_ = path;
        hasFailed_ = false;
    }
    const bool written = (file_ || Open()) && std::fwrite(text.data(), 1, text.size(), file_.get()) == text.size() &&
                         std::fflush(file_.get()) == 0;
    if (!written && !hasFailed_)
        wlprintf("***WARNING*** the log file \"%s\" cannot be written: %s\n", path, std::strerror(errno));
    hasFailed_ = !written;
}

bool LogFile::ReplaceEnd(const char* path, std::string_view end, std::string_view text) {
    const auto common = std::ranges::mismatch(end, text).in1 - end.begin();
    end.remove_prefix(common);
    text.remove_prefix(common);
    if (!end.empty()) {
        Close();
        const FilePtr file = ktOpenBinaryFile(path);
        std::string found(end.size(), '\0');
        const bool endsSo = file && std::fseek(file.get(), -static_cast<long>(end.size()), SEEK_END) == 0 &&
                            std::fread(found.data(), 1, found.size(), file.get()) == found.size() && found == end;
        if (!endsSo || truncate(sNativePath(path), std::ftell(file.get()) - static_cast<long>(end.size())) != 0)
            return false;
    }
    if (!text.empty()) Append(path, text);
    return true;
}
