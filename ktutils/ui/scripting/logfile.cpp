#include "ui/scripting/logfile.h"

#include <cstdio>

void LogFile::Append(const char* path, std::string_view text) {
    if (!file_ || path_ != path) {
        path_ = path;
        file_.reset(std::fopen(sNativePath(path), "ae"));
        if (!file_) return;
    }
    std::fwrite(text.data(), 1, text.size(), file_.get());
    std::fflush(file_.get());
}
