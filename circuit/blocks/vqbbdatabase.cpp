/*
 * Finds the library files in the configured folder and keeps a loaded copy of each as a child of
 * one shared node. A library is added to that node before it is read, and taken out again if
 * reading fails, so the lookups see no half-loaded library once loading is over. Lookups go
 * through the child nodes each time, with no separate index to keep up to date.
 */
#include "circuit/blocks/vqbbdatabase.h"

#include <algorithm>
#include <filesystem>

#include "circuit/blocks/vqbblibproject.h"
#include "common/errors/kterror.h"
#include "common/files/ktpaths.h"
#include "editor/options/circuitsettings.h"

VqBBDatabase& VqBBDatabase::Get() {
    static VqBBDatabase database;
    return database;
}

// The folder

KTString VqBBDatabase::GetLibDir() {
    // Joining with an empty name is what puts the separator at the end, so callers can append a
    // file name directly.
    return sJoinPath(CircuitSettings.bbLibDirPath, "");
}

std::vector<KTString> VqBBDatabase::ListLibraryFiles() {
    std::vector<KTString> names;
    if (!sIsAbsolutePath(GetLibDir())) return names;

    std::error_code failure;
    // Errors go to `failure` instead of being thrown. One ends the loop, and the names found until
    // then are still returned.
    for (std::filesystem::directory_iterator entry(sNativePath(GetLibDir()).Str(), failure), end;
         !failure && entry != end; entry.increment(failure)) {
        const KTString name = entry->path().filename().string();
        if (std::error_code ignored; EqualsIgnoringCase(sSuffix(name), "bbl") && entry->is_regular_file(ignored))
            names.push_back(name);
    }
    // The file system gives entries in no fixed order; sorting makes the order of loading, and so
    // the numbers for GetLibProject, repeatable.
    std::ranges::sort(names);
    return names;
}

// Loading

void VqBBDatabase::LoadLibraries() {
    lprintf("LOADING TRELION BB LIBRARIES...\n");
    lprintf("Using BB library directory: %s\n", CircuitSettings.bbLibDirPath.Chars());

    const std::vector<KTString> fileNames = ListLibraryFiles();
    if (fileNames.empty()) lprintf("No library files (*.bbl) found\n");
    for (const KTString& fileName : fileNames) {
        const ErrorSetAside earlier;
        if (LoadLibrary(fileName)) continue;
        const KTString reason = Trimmed(error.chars(true));
        if (!reason.Empty()) wlprintf("%s\n", reason.Chars());
        wlprintf("BB Library \"%s\" was not loaded\n", fileName.Chars());
    }
    lprintf("FINISHED LOADING TRELION BB LIBRARIES\n");
}

bool VqBBDatabase::LoadLibrary(const KTString& fileName) {
    // The copy from before goes first, so it is gone even if the new load fails.
    RemoveLibraryFile(fileName);

    VqBBDatabase& database = Get();
    auto created = std::make_unique<VqBBLibProject>();
    VqBBLibProject& library = *created;
    // The counter only goes up, so a name such as dbBBLibProj3 is not given out again after that
    // library is removed.
    library.setName(ktFormat("dbBBLibProj%d", ++database.librariesCreated_));
    // Ownership moves to the database, while the object stays where it is and `library` still
    // refers to it. Its parent is what IsInDatabase looks at, so this comes before the load.
    database.AddNode(std::move(created));
    library.setLocked(true);

    // An `error` left behind counts as a failure even when LoadFromFile returns true.
    if (!library.LoadFromFile(GetLibDir() + fileName) || error) {
        database.RemoveNode(&library, true);
        return false;
    }
    library.Prepare();
    return true;
}

void VqBBDatabase::RemoveLibraryFile(const KTString& fileName) {
    // Not one whose name differs in case: that is another file.
    VqBBLibProject* library = FindLibProject(fileName);
    if (library && GetProjectFileNameOnly(library) == fileName) Get().RemoveNode(library, true);
}

// Looking up

std::vector<VqBBLibProject*> VqBBDatabase::GetLibraries() const {
    std::vector<VqBBLibProject*> libraries;
    for (ktProjectNode* node : getNodes())
        if (auto* library = dynamic_cast<VqBBLibProject*>(node)) libraries.push_back(library);
    return libraries;
}

VqBBLibProject* VqBBDatabase::GetLibProject(int i) {
    const std::vector<VqBBLibProject*> libraries = Get().GetLibraries();
    if (i >= 1 && i <= std::ssize(libraries)) return libraries[i - 1];
    CodeError("VqBBDatabase::GetLibProject : no such library", __FILE__, __LINE__);
    return nullptr;
}

VqBBLibProject* VqBBDatabase::FindLibProject(const KTString& fileName) {
    return VqBBLibProject::FindAmong(Get().GetLibraries(), fileName);
}
