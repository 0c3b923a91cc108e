#pragma once

#include <deque>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "common/materials/materb.h"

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
    /// The file has changed, or did not read to its end the last time.
    bool NeedsReading() const;
    /// Of the file as it was loaded.
    long GetFileDate() const { return fileDate; }

    /// The material of a text such as "GaAs" or "GaAs(0.3)". Null when there is none. With `report` that is also an
    /// error, and so is a file that has not been read to its end: it is for calculations.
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
    friend Materbase* LoadMaterbase(const char* name);
    friend void ReleaseAllMaterbases();

    struct DataBlock {
        std::string type;
        std::string name;
        std::string text;
    };

    explicit Materbase(const KTString& path);
    ~Materbase();

    void Load(long date);
    void Unload();
    void Add(std::unique_ptr<MaterB> material);

    static inline constinit MaterialFactory newMaterFn = nullptr;

    std::unordered_map<KTString, std::unique_ptr<MaterB>> byName_;
    std::deque<DataBlock> dataBlocks;  ///< Those of earlier loads stay, as materials may point into them.
    std::size_t firstCurrentBlock_ = 0;
    long fileDate = 0;
    bool complete_ = false;  ///< The last load went well.
};

/// Gives a reference to the database of a file, which is read if it is new, has changed or failed to load before.
/// Null for "NULL". After a failure in `error` the result may still be a database, with what could be read.
Materbase* LoadMaterbase(const char* name);
/// Exchanges a reference, or null, for the result of LoadMaterbase.
void ChangeMaterbase(Materbase*& database, const char* name);
/// Empties every database; runs by itself at exit. Holders may still call UnRef afterwards.
void ReleaseAllMaterbases();
