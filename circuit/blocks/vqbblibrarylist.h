#pragma once

#include <vector>

#include "common/files/textblock.h"
#include "common/objects/ktobject.h"

class VqBB;
class VqBBLibProject;
class VqDevice;

/// The libraries of the database whose blocks a circuit may use. They are named by their file names without folder.
/// Only one version of each is loaded: asking for another gives a warning. Indices count from 1.
class VqBBLibraryList : public KTObject {
    KT_DECLARE_CLASS(VqBBLibraryList)
public:
    static constexpr TBlockSig kSignature{"VqBBLibraryList", 1, 0};
    static constexpr double kAnyVersion = -1;

    explicit VqBBLibraryList(VqDevice* owner = nullptr) : owner_(owner) {}
    /// Takes the other's libraries and keeps its own owner.
    void CopyFrom(const VqBBLibraryList& other) { libraries_ = other.libraries_; }

    /// False, with the reason in `error`, when the database lacks the library.
    bool AddLibrary(const KTString& fileName, double version = kAnyVersion);
    /// False when the library is not listed, and, with the reason in `error`, when the circuit uses one of its blocks.
    bool RemoveLibrary(const KTString& fileName);

    int GetNumLibraries() const { return static_cast<int>(libraries_.size()); }
    VqBBLibProject* GetLibrary(int i) const;
    VqBBLibProject* FindLibrary(const KTString& fileName) const;

    /// Blocks are numbered through all libraries.
    int GetNumBBs() const;
    VqBB* GetBB(int n) const;
    /// Null, with nothing reported, when there is none.
    VqBB* FindBB(const KTString& libFileName, double libVersion, const KTString& bbName, double bbVersion) const;

    bool WriteTB(TextBlock& block) const;
    /// Fails when a library is unavailable, after it has named them all.
    bool ReadTB(TextBlock& block);

private:
    VqDevice* owner_;
    std::vector<VqBBLibProject*> libraries_;  ///< owned by the database
};
