#pragma once

#include "common/text/ktstring.h"

#include <cstdio>
#include <list>
#include <set>
#include <vector>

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

    /// Appends a record for each sub-file that is in use and not empty. A failure is in `error`.
    void StoreSFiles(FILE* sideFile, const char* storageName);
    /// Replaces all sub-files by those stored under the name. Damage is reported in the warnings window.
    void ExtractSFiles(FILE* sideFile, const char* storageName);
    /// Those of the records up to the first damaged one.
    static std::set<KTString> StorageNamesIn(FILE* sideFile);

private:
    struct SubFile {
        KTString id;
        KTString fileName;  ///< empty until it is made
        bool inUse = true;
    };

    SFHandler& getRoot();
    KTString getFullID(const char* name) const;
    bool RequireRoot(const char* operation) const;
    bool Selects(const char* name, const SubFile& subFile) const;
    const KTString& CacheFileOf(SubFile& subFile) const;
    void DeleteOwnFiles();

    SFHandler* parent_ = nullptr;
    KTString childId_;
    KTString storageName_;
    std::vector<SFHandler*> children_;
    std::list<SubFile> subFiles_;  ///< only a root's are used
};
