#include "app/cachefolder.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "common/files/sfhandler.h"

namespace fs = std::filesystem;

namespace {

/// As many as can be read.
std::vector<fs::path> EntriesOf(const fs::path& folder) {
    std::vector<fs::path> entries;
    std::error_code fault;
    for (fs::directory_iterator entry(folder, fault), end; !fault && entry != end; entry.increment(fault))
        entries.push_back(entry->path());
    return entries;
}

void Delete(const fs::path& path) {
    std::error_code leftForTheNextStart;
    fs::remove_all(path, leftForTheNextStart);
}

/// 0 when the name is not that of a cache folder.
pid_t ProcessOfFolder(const std::string& name) {
    pid_t process = 0;
    int length = 0;
    std::sscanf(name.c_str(), "ktcache-%9d-%n", &process, &length);
    return length > 0 && name.size() == length + std::string_view("XXXXXX").size() ? process : 0;
}

bool IsAbandoned(const fs::path& path) {
    const pid_t process = ProcessOfFolder(path.filename());
    struct stat status;
    return process > 0 && lstat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid() &&
           kill(process, 0) != 0 && errno == ESRCH;
}

}  // namespace

void CacheFolder::Make() {
    const fs::path temporary = sFullPath(ktGetTempFolder()).Chars();
    for (const fs::path& entry : EntriesOf(temporary))
        if (IsAbandoned(entry)) Delete(entry);

    const std::string pattern = temporary / ("ktcache-" + std::to_string(getpid()) + "-XXXXXX");
    std::string made = pattern;
    if (!mkdtemp(made.data())) return error.set("could not create cache directory \"%s\"\n", pattern.c_str());
    path_ = made;
    SFHandler::InitialiseCacheDir(made.c_str());
}

void CacheFolder::Clear() const {
    if (path_.empty()) return;
    for (const fs::path& entry : EntriesOf(path_)) Delete(entry);
}

void CacheFolder::Remove() {
    if (!path_.empty()) Delete(path_);
    path_.clear();
}
