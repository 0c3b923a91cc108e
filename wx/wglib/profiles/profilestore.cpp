/*
 * Holds the samples of a profile in memory or, after eviction, in a temporary file, but not in
 * both for longer than a transfer takes. All stores stand in one list, most recently used first;
 * allocating or reloading samples walks it and sends out what exceeds the limit. Callers pin a
 * store before they read its rows, which reloads it if needed and shields it from eviction. The
 * dimensions stay in the object throughout, so a file can be checked against them when it is read
 * back.
 */
#include "wx/wglib/profiles/profilestore.h"

#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <new>

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "common/files/sfhandler.h"
#include "common/process/ktprocess.h"
#include "wx/wglib/engines/wgsolversettings.h"

namespace {

constexpr char kCacheSignature[] = "<VMPCacheHeader(1.0)>";

void Trace(const char* text) {
    if (WgSolverSettings.solverVerbosity > 2) lprintf("%s", text);
}

bool Write(const std::vector<float>& values, FILE* file) {
    return values.empty() || std::fwrite(values.data(), sizeof(float), values.size(), file) == values.size();
}

bool Read(std::vector<float>& values, FILE* file) {
    return values.empty() || std::fread(values.data(), sizeof(float), values.size(), file) == values.size();
}

void Release(std::vector<float>& values) {
    // Assigning a new vector gives the memory back; clear() would keep the capacity.
    values = std::vector<float>();
}

}  // namespace

struct ProfileStore::CacheHeader {
    /// The first and last row and column.
    using Bounds = std::array<std::int32_t, 4>;

    char signature[32];
    Bounds re;
    Bounds im;
};

std::list<ProfileStore*>& ProfileStore::ByLastUse() {
    static auto& stores = *new std::list<ProfileStore*>;  // never destroyed, since global objects may hold profiles
    return stores;
}

// A new store joins at the end, as the least recently used. List iterators survive splicing, so
// `place_` remains valid until the destructor erases it.
ProfileStore::ProfileStore() : place_(ByLastUse().insert(ByLastUse().end(), this)) {}

ProfileStore::~ProfileStore() {
    DeleteCacheFile();
    ByLastUse().erase(place_);
}

void ProfileStore::Free() {
    DeleteCacheFile();
    Release(re_);
    Release(im_);
    rows_ = columns_ = 0;
    complex_ = false;
}

bool ProfileStore::Resize(std::vector<float>& values) {
    // The system grants more than it has, and ends the program when that is touched.
    if (static_cast<double>(OffsetOf(rows_)) * sizeof(float) < ktGetPhysicalMemoryInstalled() / 4) {
        try {
            values.assign(OffsetOf(rows_), 0.0f);
            return true;
        } catch (const std::bad_alloc&) {
        }
    }
    ReportNoMemory();
    Free();
    return false;
}

void ProfileStore::ReportNoMemory() {
    error.set("Not enough memory to build mode profile");
}

bool ProfileStore::Allocate(int rows, int columns) {
    Free();
    rows_ = rows;
    columns_ = columns;
    if (!Resize(re_)) return false;
    // Only now does the store occupy memory, so this is the moment to move others out.
    MarkAsUsed();
    CheckCacheSize();
    return true;
}

bool ProfileStore::AddImaginaryParts() {
    if (complex_) return true;
    // The real parts are loaded first, because a cache file is checked against `complex_`, which
    // is still false as it was when the file was written.
    if (!LoadFromCache() || !Resize(im_)) return false;
    return complex_ = true;
}

bool ProfileStore::CopyFrom(ProfileStore& source) {
    // Without this test, Free would destroy the samples that are to be copied.
    if (&source == this) return true;
    Free();
    if (source.IsEmpty()) return true;
    // Pinned, because Allocate below may evict other stores and could otherwise send the source to
    // its file just before the copy.
    if (!source.Pin()) return false;

    const bool allocated = Allocate(source.rows_, source.columns_) && (!source.complex_ || AddImaginaryParts());
    if (allocated) {
        re_ = source.re_;
        im_ = source.im_;
    }
    source.Unpin();
    return allocated;
}

double ProfileStore::CacheSizeMB() const {
    return static_cast<double>(OffsetOf(rows_)) * (complex_ ? 2 : 1) * sizeof(float) / (1 << 20);
}

bool ProfileStore::Pin() {
    // Must be noted before loading, which clears the file name. Only a reload adds to the memory
    // in use, so only then are the others checked.
    const bool wasCached = IsCached();
    if (!LoadFromCache()) return false;
    ++pins_;
    MarkAsUsed();
    if (wasCached) CheckCacheSize();
    return true;
}

void ProfileStore::MarkAsUsed() {
    ByLastUse().splice(ByLastUse().begin(), ByLastUse(), place_);
}

void ProfileStore::CheckCacheSize() {
    const int limit = WgSolverSettings.maxvmpcachesize;
    if (limit < 1) return;

    double kept = 0;
    for (ProfileStore* store : ByLastUse()) {
        // This store is neither evicted nor counted, so memory use can exceed the limit by its
        // size and by that of pinned stores.
        if (store == this || store->pins_ > 0 || store->IsCached() || store->IsEmpty()) continue;
        // Goes from the newest to the oldest, and a store that does not fit does not end the
        // search. With a limit of 100 and sizes 60, 50 and 30, the 60 stays, the 50 would make 110
        // and goes out, and the 30 stays at 90.
        if (kept + store->CacheSizeMB() <= limit)
            kept += store->CacheSizeMB();
        else if (!store->SendToCache())
            return;
    }
}

ProfileStore::CacheHeader ProfileStore::MakeHeader() const {
    // The bounds are inclusive, so a missing imaginary part is marked by a last index of -1. A
    // real store of 61 by 61 has 0, 60, 0, 60 and then 0, -1, 0, -1.
    const CacheHeader::Bounds bounds{0, rows_ - 1, 0, columns_ - 1}, none{0, -1, 0, -1};
    CacheHeader header{{}, bounds, complex_ ? bounds : none};
    std::strcpy(header.signature, kCacheSignature);
    return header;
}

bool ProfileStore::SendToCache() {
    Trace("sending VMP to cache...");
    const KTString folder = SFHandler::getCacheDir().Str().empty() ? ktGetTempFolder() : SFHandler::getCacheDir();
    std::string path = sJoinPath(folder, "vmpcacheXXXXXX").Str();

    // mkstemp creates the file and replaces the X's in `path` itself.
    const int descriptor = mkstemp(path.data());
    FilePtr file(descriptor < 0 ? nullptr : fdopen(descriptor, "wb"));
    const CacheHeader header = MakeHeader();
    // fclose belongs to the test, since buffered data may fail to reach the disk only then.
    // release() keeps FilePtr from closing the file a second time.
    const bool written = file && std::fwrite(&header, sizeof header, 1, file.get()) == 1 && Write(re_, file.get()) &&
                         Write(im_, file.get()) && std::fclose(file.release()) == 0;
    if (!written) {
        error.set("unable to write to VMPcachefile \"%s\"\n%s\n", path.c_str(), std::strerror(errno));
        if (descriptor >= 0) unlink(path.c_str());
        return false;
    }

    // Setting the name is what makes IsCached true, so it waits until the file is complete; after
    // a failure the samples are still in memory.
    cacheFile_ = std::move(path);
    Release(re_);
    Release(im_);
    Trace("done\n");
    return true;
}

bool ProfileStore::LoadFromCache() {
    if (!IsCached()) return true;
    Trace("loading VMP from cache...");
    if (!ReadCacheFile()) {
        Free();
        return false;
    }
    DeleteCacheFile();
    Trace("done\n");
    return true;
}

bool ProfileStore::ReadCacheFile() {
    const FilePtr file(std::fopen(cacheFile_.c_str(), "rb"));
    const CacheHeader expected = MakeHeader();
    CacheHeader header{};
    if (file && std::fread(&header, sizeof header, 1, file.get()) == 1) {
        // The bytes come from a file and may lack a terminator, which strcmp and the message need.
        header.signature[sizeof header.signature - 1] = '\0';
        if (std::strcmp(header.signature, kCacheSignature) != 0) {
            error.set("Expected \"%s\" signature in vmp cache file\nBut was \"%s\"", kCacheSignature, header.signature);
            return false;
        }
        if (header.re != expected.re || header.im != expected.im) {
            error.set("incompatible data in vmp cache file\n");
            return false;
        }
        if (!Resize(re_) || (complex_ && !Resize(im_))) return false;
        if (Read(re_, file.get()) && Read(im_, file.get())) return true;
    }
    error.set("unable to read from VMPcachefile \"%s\"\n", cacheFile_.c_str());
    return false;
}

void ProfileStore::DeleteCacheFile() {
    if (IsCached()) unlink(cacheFile_.c_str());
    cacheFile_.clear();
}
