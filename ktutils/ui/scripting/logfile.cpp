#include "ui/scripting/logfile.h"

#include <fcntl.h>
#include <unistd.h>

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
