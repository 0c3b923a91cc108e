/*
 * Keeps binary sub-files under unique names in one cache folder, and moves them to and from a side
 * file made of length-prefixed records. A child handler turns a name into a full identifier and
 * works on the list of its root. RegisterSFHandle hands out a path, the caller writes the file and
 * reports with SetWritten, and StoreSFiles later copies what is in use into the side file.
 * ExtractSFiles goes the other way; data that the cache folder cannot take are remembered by their
 * place in the side file, from where StoreSFiles can copy them again. The folder's path is shared
 * by all handlers and must be set before sub-files are registered or extracted.
 */
#include "common/files/sfhandler.h"

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "common/text/excerpt.h"
#include "common/text/utf8.h"

#include <endian.h>
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <tuple>
#include <utility>

namespace {

// Also replaces slashes in cache file names, which must not lead into other folders.
constexpr char kIdSeparator = '@';

// The cache folder

/// Never destroyed, since handlers may go as late as the program's end.
KTString& CacheFolder() {
    static KTString* const folder = new KTString;
    return *folder;
}

bool MakeCacheFolder() {
    if (CacheFolder().Empty()) return false;
    std::error_code fault;
    std::filesystem::create_directories(CacheFolder().Str(), fault);
    // The fault is tested and not the result, since create_directories also returns false when the
    // folder is already there.
    if (fault) wlprintf("could not create cache directory \"%s\"", CacheFolder().Chars());
    return !fault;
}

/// Creates an empty file under a name that no other handler or program has. Empty when that fails.
KTString ClaimCacheFile(std::string_view label) {
    constexpr std::size_t kMaxLabelLength = 200;
    // Labels that become alike through the cut or the replaced slashes still get different files,
    // because the counter is part of the name.
    KTString name = Utf8Prefix(label, kMaxLabelLength);
    name.GSub('/', KTString(kIdSeparator));
    name.GSub('\\', KTString(kIdSeparator));

    static long counter = 0;
    for (;;) {
        const KTString path = sJoinPath(CacheFolder(), ktFormat("%s~%ld", name.Chars(), counter++));
        // O_EXCL makes the creation itself the test for a free name, so two programs that share
        // the folder cannot claim the same one. If "a@b~0" exists, the next number is tried.
        const int descriptor = open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
        if (descriptor < 0 && errno == EEXIST) continue;
        if (descriptor < 0) return "";
        close(descriptor);
        return path;
    }
}

// A record of the side file: the marker, then storage name, identifier and data, each after its 32-bit length.

constexpr std::string_view kMarker = "FILENAME_VER2";

// The data are not loaded: after ReadRecordHeader the file stands at their first byte.
struct RecordHeader {
    KTString storageName;
    KTString id;
    long dataSize;
};

/// Leaves the position at the start.
long SizeOf(FILE* file) {
    std::fseek(file, 0, SEEK_END);
    const long size = std::ftell(file);
    std::rewind(file);
    return size;
}

void WriteLength(FILE* file, std::size_t length) {
    // A fixed byte order lets machines of either kind read the file.
    const std::uint32_t bytes = htole32(static_cast<std::uint32_t>(length));
    std::fwrite(&bytes, sizeof bytes, 1, file);
}

void WriteText(FILE* file, TextView text) {
    WriteLength(file, text.size());
    std::fwrite(text.data(), 1, text.size(), file);
}

/// From the position of `data` on.
void WriteRecord(FILE* sideFile, const char* storageName, const KTString& id, FILE* data, long size) {
    // An empty sub-file leaves no record; a negative size means that ftell failed.
    if (size <= 0) return;
    // ReadLength refuses anything above 2147483647, so a larger record could not be read back.
    if (!std::in_range<std::int32_t>(size)) {
        error.set("The state \"%s\" is too large to be saved (2 GB or more)\n", Excerpt(id).Chars());
        return;
    }
    std::fwrite(kMarker.data(), 1, kMarker.size(), sideFile);
    WriteText(sideFile, storageName);
    WriteText(sideFile, id);
    WriteLength(sideFile, size);
    const bool copied = std::cmp_equal(ktCopyBytes(data, sideFile, size), size);
    // The earlier writes need no checks of their own, because ferror stays set; the flush brings
    // out errors that buffering would hide until later.
    if (!copied || std::fflush(sideFile) != 0 || std::ferror(sideFile))
        error.set("Failed to write the state \"%s\" to the project state file\n", Excerpt(id).Chars());
}

std::optional<long> ReadLength(FILE* file) {
    std::uint32_t bytes;
    if (std::fread(&bytes, sizeof bytes, 1, file) != 1 || !std::in_range<std::int32_t>(le32toh(bytes)))
        return std::nullopt;
    return le32toh(bytes);
}

std::optional<std::string> ReadBytes(FILE* file, std::size_t count) {
    std::string bytes(count, '\0');
    if (std::fread(bytes.data(), 1, count, file) != count) return std::nullopt;
    return bytes;
}

std::optional<std::string> ReadText(FILE* file, long fileSize) {
    const std::optional<long> length = ReadLength(file);
    // Checked before ReadBytes allocates: a damaged length of 1000 with 40 bytes left is refused
    // here.
    if (!length || *length > fileSize - std::ftell(file)) return std::nullopt;
    return ReadBytes(file, *length);
}

std::optional<RecordHeader> ReadRecordHeader(FILE* file, long fileSize) {
    if (ReadBytes(file, kMarker.size()) != kMarker) return std::nullopt;
    const auto storageName = ReadText(file, fileSize);
    const auto id = storageName ? ReadText(file, fileSize) : std::nullopt;
    // The size is not compared with the rest of the file; ExtractData notices data that are cut
    // off.
    const auto dataSize = id ? ReadLength(file) : std::nullopt;
    if (!dataSize) return std::nullopt;
    return RecordHeader{ToUtf8(*storageName), ToUtf8(*id), *dataSize};
}

std::shared_ptr<FILE> Duplicate(FILE* file) {
    // The copy stays open when the caller closes its stream, but both share one file position, so
    // seek before each use.
    const int descriptor = fcntl(fileno(file), F_DUPFD_CLOEXEC, 0);
    if (descriptor < 0) return nullptr;
    // A shared_ptr calls its deleter even for a null pointer, hence the test.
    return {fdopen(descriptor, "rb"), [](FILE* copy) {
                if (copy) std::fclose(copy);
            }};
}

/// The cache file gets all of the data or stays empty. False when that is the fault of the cache folder.
bool ExtractData(FILE* sideFile, long size, const KTString& cacheFile) {
    if (cacheFile.Empty()) {
        wlprintf("***WARNING*** could not create temp file");
        wlprintf("State not loaded\n");
        return false;
    }
    FilePtr target(std::fopen(cacheFile, "wb"));
    if (!target) {
        wlprintf("***WARNING*** could not open temp file \n%s\nState not loaded\n", cacheFile.Chars());
        return false;
    }
    const bool copied = std::cmp_equal(ktCopyBytes(sideFile, target.get(), size), size);
    // Closing comes first, because it writes out the buffered bytes and can itself fail on a full
    // disk.
    if (std::fclose(target.release()) == 0 && copied) return true;

    std::ignore = truncate(cacheFile, 0);
    // When the side file itself has ended, reading it again later would not help, so the caller is
    // not told to remember the record.
    const bool isCut = std::feof(sideFile);
    if (isCut)
        wlprintf("unexpected end of file\n");
    else
        wlprintf("***WARNING*** could not write temp file \n%s\nState not loaded\n", cacheFile.Chars());
    return isCut;
}

}  // namespace

bool SFHandler::InitialiseCacheDir(const char* folder) {
    CacheFolder() = folder;
    return true;
}

const KTString& SFHandler::getCacheDir() {
    return CacheFolder();
}

SFHandler::~SFHandler() {
    // This marks our sub-files in the root as not in use, but they stay there until the root
    // deletes them. Afterwards we are a root ourselves, and the children are released so that none
    // keeps a pointer to us.
    if (parent_) parent_->ReleaseChild(*this);
    while (!children_.empty()) ReleaseChild(*children_.back());
    DeleteOwnFiles();
}

SFHandler& SFHandler::operator=(const SFHandler& other) {
    if (this == &other || !RequireRoot("SFHandler::Copy")) return *this;
    DeleteOwnFiles();
    for (const SubFile& original : other.subFiles_) {
        SubFile& copy =
            subFiles_.emplace_back(SubFile{original.id, "", original.inUse, original.isComplete, original.unread});
        // The copy claims a file of its own, since each handler deletes its files. A source
        // without a file is passed over.
        if (!ktFileExists(original.fileName) || ktCopyFile(original.fileName, CacheFileOf(copy))) continue;
        wlprintf("***WARNING*** could not copy state file \n%s\n", original.fileName.Chars());
        // Makes StoreSFiles report the loss instead of saving a sub-file without its data.
        copy.isComplete = false;
    }
    return *this;
}

// The tree of handlers

void SFHandler::RegisterChild(SFHandler& child, const char* id) {
    // Going on would release the child and so take the in-use marks from its files.
    if (child.parent_ == this && child.childId_ == id) return;
    // The walk starts at this handler, so it also refuses a handler as its own child. A ring would
    // leave getRoot and getFullID without an end.
    for (const SFHandler* above = this; above; above = above->parent_)
        if (above == &child) return CodeError("SFHandler::RegisterChild", __FILE__, __LINE__);

    if (child.parent_) child.parent_->ReleaseChild(child);
    child.parent_ = this;
    child.childId_ = id;
    children_.push_back(&child);
}

void SFHandler::ReleaseChild(SFHandler& child) {
    if (child.parent_ != this) return;
    // Must come before parent_ and childId_ are cleared, as both are needed to find the root and
    // the child's identifiers.
    child.ReleaseSFHandle(nullptr);
    child.parent_ = nullptr;
    child.childId_ = "";
    std::erase(children_, &child);
}

SFHandler& SFHandler::getRoot() {
    return parent_ ? parent_->getRoot() : *this;
}

KTString SFHandler::getFullID(const char* name) const {
    // For handler "b" below "a" below the root, the name "x" gives "a@b@x" and null gives "a@b";
    // the root itself gives "" for null.
    const KTString prefix = parent_ ? parent_->getFullID(childId_) : KTString("");
    if (!name) return prefix;
    return prefix.Empty() ? KTString(name) : prefix + kIdSeparator + name;
}

bool SFHandler::RequireRoot(const char* operation) const {
    if (parent_) CodeError(operation, __FILE__, __LINE__);
    return !parent_;
}

// Sub-files

bool SFHandler::Selects(const char* name, const SubFile& subFile) const {
    const KTString id = getFullID(name);
    if (name) return subFile.id == id;
    // The added separator keeps "a@b" from selecting "a@bc@x", while "a@b@x" and "a@b@c@y" match.
    // A root selects only identifiers without a separator and leaves its children's files alone.
    return id.Empty() ? !subFile.id.Contains(kIdSeparator) : subFile.id.View().starts_with((id + kIdSeparator).View());
}

const KTString& SFHandler::CacheFileOf(SubFile& subFile) const {
    if (!MakeCacheFolder()) return KT_nilString;
    // If claiming fails, the name stays empty and the next call tries again.
    if (subFile.fileName.Empty()) subFile.fileName = ClaimCacheFile(storageName_ + kIdSeparator + subFile.id);
    return subFile.fileName;
}

SFHandler::SubFile& SFHandler::FindOrAdd(const char* name) {
    const KTString id = getFullID(name);
    // A list never moves its elements, so references to them, and the paths handed out, survive
    // the adding and removing of others.
    std::list<SubFile>& subFiles = getRoot().subFiles_;
    const auto known = std::ranges::find(subFiles, id, &SubFile::id);
    return known != subFiles.end() ? *known : subFiles.emplace_back(SubFile{id, ""});
}

const char* SFHandler::RegisterSFHandle(const char* name) {
    SubFile& subFile = FindOrAdd(name);
    subFile.inUse = true;
    return CacheFileOf(subFile);
}

void SFHandler::SetWritten(const char* name, bool succeeded) {
    SubFile& subFile = FindOrAdd(name);
    subFile.isComplete = succeeded;
    // The cache file now replaces what the side file held, so the old record must not be stored
    // again.
    subFile.unread.reset();
}

bool SFHandler::IsComplete() const {
    // Looks at its own list and not at the root's, so it is the root that has to be asked.
    return std::ranges::all_of(subFiles_, [](const SubFile& subFile) { return !subFile.inUse || subFile.isComplete; });
}

void SFHandler::ReleaseSFHandle(const char* name) {
    for (SubFile& subFile : getRoot().subFiles_)
        if (Selects(name, subFile)) subFile.inUse = false;
}

void SFHandler::DeleteSFHandle(const char* name) {
    getRoot().subFiles_.remove_if([&](const SubFile& subFile) {
        // Such an entry is the only link to data still in the side file, so it stays.
        if (subFile.unread || !Selects(name, subFile)) return false;
        if (!subFile.fileName.Empty()) unlink(subFile.fileName);
        return true;
    });
}

void SFHandler::DeleteAll() {
    if (RequireRoot("SFHandler::DeleteAll")) DeleteOwnFiles();
}

void SFHandler::DeleteOwnFiles() {
    for (const SubFile& subFile : subFiles_)
        if (!subFile.fileName.Empty()) unlink(subFile.fileName);
    subFiles_.clear();
}

// The side file

void SFHandler::StoreSFiles(FILE* sideFile, const char* storageName) {
    if (!RequireRoot("SFHandler::StoreSFiles")) return;
    for (const SubFile& subFile : subFiles_) {
        if (error) return;
        if (!subFile.inUse) continue;
        if (subFile.unread) {
            const auto& [source, start, size] = *subFile.unread;
            // Several sub-files can share this stream, and its position also moves with the stream
            // it was copied from.
            std::fseek(source.get(), start, SEEK_SET);
            WriteRecord(sideFile, storageName, subFile.id, source.get(), size);
        } else if (!subFile.isComplete) {
            error.set("The state \"%s\" could not be written to the cache folder\n", Excerpt(subFile.id).Chars());
            error.code = kErrorStateLost;
        } else if (const FilePtr data{std::fopen(subFile.fileName, "rb")}) {
            WriteRecord(sideFile, storageName, subFile.id, data.get(), SizeOf(data.get()));
        }
    }
}

void SFHandler::ExtractSFiles(FILE* sideFile, const char* storageName) {
    if (!RequireRoot("SFHandler::ExtractSFiles")) return;
    DeleteOwnFiles();
    // Set before the loop, which filters the records by it and puts it into the names of the cache
    // files.
    storageName_ = storageName;

    std::shared_ptr<FILE> unreadSource;
    const long fileSize = SizeOf(sideFile);
    for (long next = 0; next < fileSize && !error;) {
        // An absolute position is needed, since ExtractData may have read all, part or none of the
        // previous data.
        std::fseek(sideFile, next, SEEK_SET);
        const std::optional<RecordHeader> record = ReadRecordHeader(sideFile, fileSize);
        if (!record) {
            wlprintf("***WARNING*** invalid project state file\n");
            return;
        }
        // With the header ending at 120 and 50 bytes of data, the next record starts at 170.
        next = std::ftell(sideFile) + record->dataSize;
        if (record->storageName != storageName_ || record->dataSize == 0) continue;
        SubFile& subFile = subFiles_.emplace_back(SubFile{record->id, ""});
        const long start = std::ftell(sideFile);
        if (ExtractData(sideFile, record->dataSize, CacheFileOf(subFile))) continue;
        // Made at the first need and then shared by all records that could not be extracted.
        if (!unreadSource) unreadSource = Duplicate(sideFile);
        if (unreadSource) subFile.unread = {unreadSource, start, record->dataSize};
    }
}

std::set<KTString> SFHandler::StorageNamesIn(FILE* sideFile) {
    std::set<KTString> names;
    const long fileSize = SizeOf(sideFile);
    // The regular end stops the loop just as damage does: no further marker can be read.
    while (const std::optional<RecordHeader> record = ReadRecordHeader(sideFile, fileSize)) {
        names.insert(record->storageName);
        std::fseek(sideFile, record->dataSize, SEEK_CUR);
    }
    return names;
}
