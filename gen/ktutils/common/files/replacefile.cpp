#include "common/files/replacefile.h"

#include "common/errors/kterror.h"
#include "common/text/utf8.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <tuple>

namespace fs = std::filesystem;

namespace {

constexpr mode_t kOwnerOnly = 0600;
constexpr mode_t kAsUmaskAllows = 0666;

/// The absolute path that a chain of links ends at, whether or not a file is there; empty for a loop.
fs::path FollowLinks(const fs::path& start) {
    constexpr int kMaxLinks = 40;
    std::error_code fault;
    fs::path path = fs::absolute(start, fault);
    for (int links = 0; links < kMaxLinks; ++links) {
        const fs::path destination = fs::read_symlink(path, fault);
        if (fault) return path;
        path = path.parent_path() / destination;
    }
    return {};
}

/// As far as we may: only a privileged user can give a file away, and some file systems have no modes.
void TakeOwnerAndMode(int descriptor, const struct stat& old) {
    constexpr uid_t kUnchanged = -1;
    if (fchown(descriptor, old.st_uid, old.st_gid) != 0) std::ignore = fchown(descriptor, kUnchanged, old.st_gid);
    fchmod(descriptor, old.st_mode & ALLPERMS);
}

/// A device or pipe; null for a pipe that nobody reads, where fopen would wait for ever.
FilePtr OpenDirectly(const char* path) {
    const int descriptor = open(path, O_WRONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
    if (descriptor < 0) return nullptr;
    fcntl(descriptor, F_SETFL, 0);  // the writing itself may wait for the reader
    FilePtr stream(fdopen(descriptor, "wb"));
    if (!stream) close(descriptor);
    return stream;
}

// The new file of a save is locked until it has taken the old one's place, or its program has ended, however that came.
// So one that can be locked was left behind. Where the file system has no locks, such files stay.

/// What the names of a file's successors begin with; a process and a number follow.
KTString TemporaryStem(const fs::path& target) {
    constexpr std::size_t kMaxNameLength = 200;
    return "." + KTString(Utf8Prefix(target.filename().native(), kMaxNameLength)) + ".";
}

KTString TemporaryName(const fs::path& target, int attempt) {
    return TemporaryStem(target) + ktFormat("%d-%d.tmp", getpid(), attempt);
}

bool IsTemporaryName(std::string_view name, std::string_view stem) {
    constexpr std::string_view kSuffix = ".tmp";
    if (!name.starts_with(stem) || !name.ends_with(kSuffix) || name.size() < stem.size() + kSuffix.size()) return false;
    const std::string_view numbers = name.substr(stem.size(), name.size() - stem.size() - kSuffix.size());
    return std::ranges::count(numbers, '-') == 1 && numbers.find_first_not_of("0123456789-") == numbers.npos;
}

bool IsStillAt(int descriptor, const fs::path& path) {
    struct stat opened, named;
    return fstat(descriptor, &opened) == 0 && lstat(path.c_str(), &named) == 0 && opened.st_ino == named.st_ino &&
           opened.st_dev == named.st_dev;
}

void RemoveLeftovers(const fs::path& target) {
    const KTString stem = TemporaryStem(target);
    std::error_code fault;
    for (fs::directory_iterator entry(target.parent_path(), fault), end; !fault && entry != end;
         entry.increment(fault)) {
        const fs::path path = entry->path();
        if (!IsTemporaryName(path.filename().native(), stem)) continue;
        const int descriptor = open(path.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
        if (descriptor < 0) continue;
        if (flock(descriptor, LOCK_EX | LOCK_NB) == 0 && IsStillAt(descriptor, path)) unlink(path.c_str());
        close(descriptor);
    }
}

/// False when another program has just taken the file for a leftover.
bool LockNewFile(int descriptor, const fs::path& path) {
    const bool isTaken = flock(descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    return !isTaken && access(path.c_str(), F_OK) == 0;
}

/// Makes a renaming in the folder survive a power cut.
void SyncFolder(const fs::path& folder) {
    const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0) return;
    fsync(descriptor);
    close(descriptor);
}

}  // namespace

FileReplacement::FileReplacement(const char* path, Failures failures) : path_(TextView(path)), failures_(failures) {
    const bool records = failures_ == Failures::recorded;
    failed_ = (records && error) || !Open();
    if (failed_ && records && !error) RecordOpenFailure(path);
}

FileReplacement::~FileReplacement() {
    if (!temporary_.empty()) unlink(temporary_.c_str());
}

bool FileReplacement::Open() {
    const KTString native = sNativePath(path_);
    struct stat old;
    const bool exists = stat(native, &old) == 0;
    if (!exists && errno != ENOENT) return false;
    if (exists && !S_ISREG(old.st_mode)) {
        stream_ = OpenDirectly(native);
        return stream_ != nullptr;
    }
    // Renaming would get round the protection of a read-only file.
    if (exists && faccessat(AT_FDCWD, native, W_OK, AT_EACCESS) != 0) return false;

    target_ = FollowLinks(native.Str());
    if (!fs::path(target_).has_filename()) return false;
    RemoveLeftovers(target_);
    stream_ = CreateTemporary(exists ? kOwnerOnly : kAsUmaskAllows);
    if (stream_ && exists) TakeOwnerAndMode(fileno(stream_.get()), old);
    return stream_ != nullptr;
}

/// mkstemp would not let the umask decide the mode of a new file.
FilePtr FileReplacement::CreateTemporary(unsigned mode) {
    const fs::path target = target_;
    for (int attempt = 0;; ++attempt) {
        const fs::path path = target.parent_path() / TemporaryName(target, attempt).Str();
        const int descriptor = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, mode);
        if (descriptor < 0 && errno == EEXIST) continue;
        if (descriptor < 0) return nullptr;
        if (!LockNewFile(descriptor, path)) {
            close(descriptor);
            continue;
        }

        temporary_ = path;
        lock_.reset(fdopen(fcntl(descriptor, F_DUPFD_CLOEXEC, 0), "r"));
        FilePtr stream(fdopen(descriptor, "w+b"));
        if (!stream) close(descriptor);
        return stream;
    }
}

void FileReplacement::Write(std::string_view bytes) {
    if (!stream_ || bytes.empty() || writeFault_ != 0) return;
    if (std::fwrite(bytes.data(), 1, bytes.size(), stream_.get()) != bytes.size()) writeFault_ = errno;
}

bool FileReplacement::Finish() {
    if (!stream_) return !failed_;
    if (std::fflush(stream_.get()) != 0) return Fail(errno);
    if (std::ferror(stream_.get())) return Fail(writeFault_ != 0 ? writeFault_ : EIO);
    const bool isOrdinaryFile = !temporary_.empty();
    if (isOrdinaryFile && fsync(fileno(stream_.get())) != 0 && errno != EINVAL) return Fail(errno);
    return std::fclose(stream_.release()) == 0 || Fail(errno);
}

bool FileReplacement::Commit() {
    if (!Finish()) return false;
    if (temporary_.empty()) return true;
    if (std::rename(temporary_.c_str(), target_.c_str()) != 0) return Fail(errno);
    temporary_.clear();
    lock_.reset();
    SyncFolder(fs::path(target_).parent_path());
    return true;
}

bool FileReplacement::Fail(int reason) {
    failed_ = true;
    stream_.reset();
    if (failures_ == Failures::recorded)
        error.set("Failed to write file \"%s\": %s\n", path_.c_str(), std::strerror(reason));
    return false;
}

bool ReplaceFile(const char* path, std::string_view bytes) {
    FileReplacement file(path);
    file.Write(bytes);
    return file.Commit();
}
