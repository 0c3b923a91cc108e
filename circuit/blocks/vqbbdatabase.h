#pragma once

#include <vector>

#include "ui/projects/ktprojnode.h"

class VqBBLibProject;

/// The one node, outside the project tree, that holds a locked copy of each library in the library folder. Circuits
/// point at these libraries and their blocks: load them at start-up, and remove none while a circuit is open.
class VqBBDatabase : public ktProjectNode {
public:
    static VqBBDatabase& Get();

    /// With a separator at its end.
    static KTString GetLibDir();
    /// The "*.bbl" files of the folder, sorted, without the folder. None unless the folder is an absolute path.
    static std::vector<KTString> ListLibraryFiles();

    /// Why a file could not be loaded goes to the warnings; the others are loaded all the same.
    static void LoadLibraries();
    /// Replaces what was loaded from that file before. A library with any fault is left out.
    static bool LoadLibrary(const KTString& fileName);
    static void RemoveLibraryFile(const KTString& fileName);
    /// Releases the pictures too, so it must run before the toolkit ends.
    static void RemoveLibraries() { Get().ClearNodes(); }

    static int GetNumLibraries() { return Get().getNodes().size(); }
    /// From 1.
    static VqBBLibProject* GetLibProject(int i);
    static VqBBLibProject* FindLibProject(const KTString& fileName);

private:
    VqBBDatabase() = default;

    std::vector<VqBBLibProject*> GetLibraries() const;

    int librariesCreated_ = 0;
};
