/*
 * Opens files through one function that refuses to read anything but regular files, and builds
 * whole-file reading, signature checks and copying on it. Text goes from raw bytes through the
 * clean-up of line ends to UTF-8, and efopen serves the result from a stream in memory. Opening
 * through efopen or the whole-file readers stops while an error is pending. Copies are written to
 * a replacement that takes effect on Commit.
 */
#include "common/files/ktfiles.h"

#include "common/errors/kterror.h"
#include "common/files/fbuff.h"
#include "common/files/replacefile.h"
#include "common/text/excerpt.h"
#include "common/text/splittext.h"
#include "common/text/utf8.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <initializer_list>
#include <limits>

namespace {

constexpr std::size_t npos = std::string_view::npos;
constexpr std::size_t kChunkSize = 64 * 1024;
/// Strings and buffers count their bytes in an int.
constexpr std::size_t kMaxFileSize = std::numeric_limits<int>::max() - 1;

/// Asked by name, since opening a pipe would wait for its other end. 0 when nothing has the name.
mode_t KindOfFile(const char* nativePath) {
    struct stat status;
    return stat(nativePath, &status) == 0 ? status.st_mode & S_IFMT : 0;
}

FilePtr OpenFile(const char* path, const char* mode) {
    const KTString native = sNativePath(path);
    // The first letter decides, so "rb", "rbe" and "r+" are all checked, while "w" and "a" go
    // straight to fopen. A missing file has kind 0 and is refused here too.
    if (*mode == 'r' && KindOfFile(native) != S_IFREG) return nullptr;
    return FilePtr(std::fopen(native, mode));
}

FilePtr OpenOrRecord(const char* path, const char* mode) {
    if (error) return nullptr;
    FilePtr file = OpenFile(path, mode);
    if (!file) RecordOpenFailure(path);
    return file;
}

std::nullopt_t RecordReadFailure(const char* path, int reason) {
    error.set("Failed to read file \"%s\": %s\n", path, std::strerror(reason));
    return std::nullopt;
}

// Closes the gaps in place, moving each stretch between two "\r\n" forward over the dropped
// returns. For "a\r\nb\r\n", kept starts at 1, "\nb" moves there, then "\n" moves to 3, and the
// length becomes 4. A "\r" without "\n" stays. The stretches may overlap their targets, hence
// memmove.
void DropCarriageReturns(std::string& text) {
    std::size_t kept = text.find("\r\n");
    if (kept == npos) return;
    for (std::size_t start = kept + 1; start < text.size();) {
        const std::size_t end = std::min(text.find("\r\n", start), text.size());
        std::memmove(&text[kept], &text[start], end - start);
        kept += end - start;
        start = end + 1;
    }
    text.resize(kept);
}

FILE* OpenInMemory(std::string_view text) {
    // The extra byte has room for the NUL that the stream puts behind the text, and keeps the size
    // above 0 for an empty text. With "w+" the stream ends where writing ended, so readers meet
    // EOF right after the text. The stream owns its memory until fclose.
    FILE* stream = fmemopen(nullptr, text.size() + 1, "w+");
    if (!stream) return nullptr;
    std::fwrite(text.data(), 1, text.size(), stream);
    std::rewind(stream);
    return stream;
}

struct Signature {
    static constexpr int kSize = 60;

    explicit Signature(TextView text) { parsefunc(KTString(Trimmed(text)), name, version, kSize); }

    char name[kSize] = {};
    char version[kSize] = {};
};

// Each early return comes before Commit, so a source that is missing or fails halfway leaves `to`
// as it was.
bool JoinFiles(std::initializer_list<const char*> sources, const char* to) {
    FileReplacement target(to, FileReplacement::Failures::silent);
    if (!target) return false;
    for (const char* path : sources) {
        const FilePtr source = OpenFile(path, "rb");
        if (!source) return false;
        ktCopyBytes(source.get(), target.Stream(), std::numeric_limits<std::size_t>::max());
        if (std::ferror(source.get())) return false;
    }
    return target.Commit();
}

/// For mkstemp and mkdtemp.
std::string TemporaryPattern(const char* prefix) {
    constexpr std::size_t kMaxPrefixLength = 100;
    std::string name(Utf8Prefix(TextView(prefix), kMaxPrefixLength));
    // Without separators the prefix cannot lead out of the temporary folder. The six X must stay
    // last, since mkstemp and mkdtemp replace them.
    std::erase_if(name, [](char c) { return c == '/' || c == '\\'; });
    return sJoinPath(ktGetTempFolder(), name + "XXXXXX").Str();
}

}  // namespace

void RecordOpenFailure(const char* path) {
    error.append("Failed to open file \"%s\"\n", Excerpt(path).Chars());
    const mode_t kind = KindOfFile(sNativePath(path));
    if (kind != 0 && kind != S_IFREG && kind != S_IFDIR) error.append("It is no ordinary file\n");
    // If the file opens for reading, the attempt that failed was probably one to write.
    if (OpenFile(path, "rb")) error.append("File was read only?\n");
    error.code = kErrorFileOpen;
}

FILE* efopen(const char* path, const char* mode) {
    // Just these two modes convert the text; "rb" or "r+" gets the file itself. ReadTextFile
    // records its own failures, so below only that of the memory stream is left to report.
    const bool readsText = std::strcmp(mode, "r") == 0 || std::strcmp(mode, "rt") == 0;
    if (!readsText) return OpenOrRecord(path, mode).release();

    const std::optional<std::string> text = ReadTextFile(path);
    if (!text) return nullptr;
    FILE* stream = OpenInMemory(*text);
    if (!stream) RecordReadFailure(path, errno);
    return stream;
}

FILE* efopensuffix(const char* name, const char* mode, const char* suffix) {
    return efopen(sAddSuffix(name, suffix), mode);
}

FilePtr ktOpenBinaryFile(const char* path) {
    // The "e" closes the descriptor on exec, so that programs started meanwhile do not inherit it.
    return OpenFile(path, "rbe");
}

std::optional<std::string> ReadBinaryFile(const char* path) {
    const FilePtr file = OpenOrRecord(path, "rb");
    if (!file) return std::nullopt;
    struct stat status;
    if (fstat(fileno(file.get()), &status) != 0) return RecordReadFailure(path, errno);

    // One read is enough for most; the system's own files do not tell their size.
    std::string bytes;
    // Asking for one byte more than the size lets the first fread meet the end: for 100 bytes it
    // wants 101, gets 100 and sets feof. A file that reports size 0 is asked for 1 byte, then for
    // 64 KiB at a time until it ends.
    for (std::size_t wanted = status.st_size + 1; !std::feof(file.get()); wanted = kChunkSize) {
        const std::size_t had = bytes.size();
        if (had + wanted > kMaxFileSize) return RecordReadFailure(path, EFBIG);
        bytes.resize(had + wanted);
        // The buffer was grown for the whole request; this cuts it back to what arrived.
        bytes.resize(had + std::fread(&bytes[had], 1, wanted, file.get()));
        if (std::ferror(file.get())) return RecordReadFailure(path, errno);
    }
    return bytes;
}

std::optional<std::string> ReadTextFile(const char* path) {
    constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
    std::optional<std::string> text = ReadBinaryFile(path);
    if (!text) return std::nullopt;
    if (text->starts_with(kByteOrderMark)) text->erase(0, kByteOrderMark.size());
    // The search stops at the first "\r" or NUL and reaches the end only when there is neither, so
    // a single scan spares such text both passes below.
    const bool hasReturnOrNul = strchrnul(text->c_str(), '\r') != text->c_str() + text->size();
    if (hasReturnOrNul) {
        DropCarriageReturns(*text);
        std::ranges::replace(*text, '\0', ' ');
    }
    return ToUtf8(std::move(*text));
}

int checksig(const char* line, const char* expected, const char* path) {
    const Signature found(line);
    const Signature wanted(expected);
    const bool sameName = EqualsIgnoringCase(found.name, wanted.name);
    if (sameName && EqualsIgnoringCase(found.version, wanted.version)) return 0;

    // An error that was pending gives way to the signature's message. Only a wrong version gets a
    // code here, so a caller can tell it from a wrong file.
    error.reset();
    if (sameName) {
        error.set("Invalid version number in file %s\r\nExpected version %s", path, wanted.version);
        error.code = kErrorWrongVersion;
    } else {
        error.set("Invalid signature in file \"%s\" - wrong file?\nExpected signature \"%s\" ", path, expected);
    }
    return 1;
}

int checksig(FILE* file, const char* expected, const char* path) {
    char line[200];
    // An empty or unreadable file counts as an empty line, which then goes through the same
    // comparison.
    if (!std::fgets(line, sizeof line, file)) line[0] = '\0';
    // A line that fitted has its end read already, so only comments remain to be skipped. One cut
    // off after 199 characters still has its rest in the stream, which getnlc skips first.
    if (std::strchr(line, '\n'))
        getcl(file);
    else
        getnlc(file);
    return checksig(line, expected, path);
}

std::size_t ktCopyBytes(FILE* from, FILE* to, std::size_t count) {
    char chunk[kChunkSize];
    std::size_t copied = 0;
    while (copied < count) {
        // Never takes more than asked from the source: 100,000 bytes are read as 65,536 and then
        // 34,464.
        const std::size_t read = std::fread(chunk, 1, std::min(sizeof chunk, count - copied), from);
        const std::size_t written = std::fwrite(chunk, 1, read, to);
        copied += written;
        // Nothing read means the end or a read error; the caller needs ferror to tell which.
        if (read == 0 || written < read) break;
    }
    return copied;
}

bool ktCopyFile(const char* from, const char* to) {
    std::error_code ignored;
    // Refuses to copy a file onto itself, also through a link or another spelling. When `to` does
    // not exist yet, equivalent gives false and the copy goes ahead.
    if (std::filesystem::equivalent(sNativePath(from).Str(), sNativePath(to).Str(), ignored)) return false;
    return JoinFiles({from}, to);
}

bool ktRenameFile(const char* from, const char* to) {
    // rename cannot move between file systems, so a copy follows when it fails. The source is
    // removed only after the copy is complete; if that fails, both files remain and the result is
    // still true.
    if (std::rename(sNativePath(from), sNativePath(to)) == 0) return true;
    if (!ktCopyFile(from, to)) return false;
    if (unlink(sNativePath(from)) != 0) lprintf("***WARNING*** could not remove file \n%s\n", from);
    return true;
}

bool ktConcatFiles(const char* first, const char* second, const char* to) {
    return JoinFiles({first, second}, to);
}

bool ktFileExists(const char* path) {
    struct stat status;
    // Folders count too, but a link whose target is gone does not, since stat follows links.
    return stat(sNativePath(path), &status) == 0;
}

long ktFileModDate(const char* path) {
    struct stat status;
    return stat(sNativePath(path), &status) == 0 ? status.st_mtime : 0;
}

KTString ktGetTempFolder() {
    const TextView chosen = std::getenv("TMPDIR");
    // A TMPDIR that is set but empty counts as unset.
    return chosen.empty() ? TextView("/tmp") : chosen;
}

KTString ktGetTempFileName(const char* prefix) {
    std::string path = TemporaryPattern(prefix);
    // Writes the chosen name into path and creates the file in one step, so no other program can
    // take the name in between. The caller has to delete the file.
    const int descriptor = mkstemp(path.data());
    if (descriptor < 0) return "";
    close(descriptor);
    return path;
}

KTString ktMakeTempFolder(const char* prefix) {
    std::string path = TemporaryPattern(prefix);
    return mkdtemp(path.data()) ? KTString(path) : KTString("");
}
