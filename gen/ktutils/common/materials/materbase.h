#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "common/files/filewatch.h"
#include "common/materials/materb.h"
#include "common/objects/ktchecksum.h"

/// The materials and data blocks of a ".mat" file and of those it includes, shared by counting references. Pointers to
/// them stay valid while a reference is held, also when the file is read again.
class Materbase {
public:
    /// Gives a new material that the database will own.
    using MaterialFactory = MaterB* (*)(const char* name);
    /// No file loads before there is one.
    static void setNewMaterFn(MaterialFactory factory) { newMaterFn = factory; }

    Materbase(const Materbase&) = delete;
    Materbase& operator=(const Materbase&) = delete;

    void Ref() { ++refCount; }
    /// The last one deletes the database.
    void UnRef();

    /// Reads the file again if its text has changed. A run keeps what it found when it first asked. Without an error,
    /// since a faulty file only matters to those who want a material of it.
    void Refresh();
    /// Seconds since 1970, after a Refresh. Another one for each text, which stored results name beside the path.
    long GetFileDate();
    /// Why the file has no materials to use: it is missing, or was not read to its end. Empty when all is well.
    const KTString& GetFault() const { return fault_; }

    /// The material of a text such as "GaAs" or "GaAs(0.3)". Null when there is none, and for each name unless the
    /// file was read to its end. With `report` that is also an error.
    MaterB* MaterHandle(const char* name, bool report) const;
    /// The block's signature and name, a line end, and its words with a blank behind each. Null when there is none,
    /// which is no error.
    char* DataBlockHandle(const char* type, const char* name, bool report = false);

    // For reading only
    KTString fileName;            ///< The real path.
    std::vector<MaterB*> maters;  ///< In the order of their first definition.
    int numMaters = 0;
    int refCount = 0;

private:
    friend class DatabaseReader;
    friend Materbase* OpenMaterbase(const char* name);
    friend void ReleaseAllMaterbases();

    struct DataBlock {
        std::string type;
        std::string name;
        std::string text;
    };

    struct SourceFile {
        ktFileWatch watch;
        CheckSum text;  ///< zero when it could not be read
    };

    explicit Materbase(const KTString& path);
    ~Materbase();

    /// The text of the file or of one that it includes, which belongs to the database from now on.
    std::optional<std::string> ReadSource(const KTString& path);
    bool HasChanged();
    void Load();
    void Unload();
    long FindDate() const;

    /// What the files have defined so far.
    MaterB* Find(const KTString& materialName) const;
    /// The object for a material that is being defined: that of an earlier load, if there was one.
    MaterB& Provide(const KTString& materialName);
    void Add(MaterB& material);

    static inline constinit MaterialFactory newMaterFn = nullptr;

    std::unordered_map<KTString, std::unique_ptr<MaterB>> everDefined_;
    std::unordered_map<KTString, MaterB*> byName_;
    std::deque<DataBlock> dataBlocks;  ///< Those of earlier loads stay, as materials may point into them.
    std::size_t firstCurrentBlock_ = 0;
    std::vector<SourceFile> sources_;
    long fileDate_ = 0;
    KTString fault_;
    unsigned askedInRun_ = 0;
};

/// Gives a reference to the database of a file, which is read if it is new, has changed or failed to load before.
/// Null for "NULL". After a failure in `error` the result may still be a database, with what could be read.
Materbase* LoadMaterbase(const char* name);
/// The same for the file that a document names: when it is missing, the result awaits it.
Materbase* OpenMaterbase(const char* name);
/// Exchanges a reference, or null, for the result of LoadMaterbase.
void ChangeMaterbase(Materbase*& database, const char* name);
/// Empties every database; runs by itself at exit. Holders may still call UnRef afterwards.
void ReleaseAllMaterbases();
