#pragma once

#include "common/text/ktstring.h"

#include <cstdio>
#include <list>
#include <memory>
#include <optional>
#include <set>
#include <vector>

/// An error code: a calculated result could not be stored; all else can.
inline constexpr int kErrorStateLost = 505;

/// Keeps the binary sub-files of an object in the cache folder, and packs them into a project's side file.
///
/// Handlers form trees. The root owns the files; a sub-file's identifier is the ids of the handlers down to its own and
/// its name, joined by "@". Assigning, deleting all, storing and extracting are for roots only.
class SFHandler {
public:
    static bool InitialiseCacheDir(const char* folder);
    static const KTString& getCacheDir();

    SFHandler() = default;
    ~SFHandler();
    SFHandler(const SFHandler&) = delete;
    /// Deletes its own sub-files and takes copies of the other's.
    SFHandler& operator=(const SFHandler& other);

    void RegisterChild(SFHandler& child, const char* id);
    void ReleaseChild(SFHandler& child);

    /// Marks the sub-file as in use and returns its path, valid until it is deleted. A new sub-file exists and is
    /// empty. "" when there is no cache folder.
    const char* RegisterSFHandle(const char* name);
    /// Keeps the file but no longer stores it. Null: all of this handler, and for a child those below it too.
    void ReleaseSFHandle(const char* name);
    /// Null as for ReleaseSFHandle.
    void DeleteSFHandle(const char* name);
    void DeleteAll();
    /// Tells that a sub-file was written, or that it lacks what cannot be computed again: StoreSFiles then fails.
    void SetWritten(const char* name, bool succeeded);
    /// False when a sub-file lacks what it should hold.
    bool IsComplete() const;

    /// Appends a record for each sub-file that is in use and not empty. A failure is in `error`, with the code
    /// kErrorStateLost when it lies in the cache folder.
    void StoreSFiles(FILE* sideFile, const char* storageName);
    /// Replaces all sub-files by those stored under the name. Damage is reported in the warnings window. What the cache
    /// folder has no room for is not there to read, but will be stored again.
    void ExtractSFiles(FILE* sideFile, const char* storageName);
    /// Those of the records up to the first damaged one.
    static std::set<KTString> StorageNamesIn(FILE* sideFile);

private:
    /// The data of a record that the cache folder had no room for. The stream keeps a side file alive that is replaced.
    struct Record {
        std::shared_ptr<FILE> sideFile;
        long start = 0;
        long size = 0;
    };

    struct SubFile {
        KTString id;
        KTString fileName;  ///< empty until it is made
        bool inUse = true;
        bool isComplete = true;          ///< false when its object has more to store
        std::optional<Record> unread{};  ///< what it would hold
    };

    SFHandler& getRoot();
    KTString getFullID(const char* name) const;
    bool RequireRoot(const char* operation) const;
    bool Selects(const char* name, const SubFile& subFile) const;
    const KTString& CacheFileOf(SubFile& subFile) const;
    SubFile& FindOrAdd(const char* name);
    void DeleteOwnFiles();

    SFHandler* parent_ = nullptr;
    KTString childId_;
    KTString storageName_;
    std::vector<SFHandler*> children_;
    std::list<SubFile> subFiles_;  ///< only a root's are used
};
