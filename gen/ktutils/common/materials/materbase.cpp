#include "common/materials/materbase.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "common/materials/databasereader.h"

namespace {

constexpr int kMaxDatabases = 20;

/// Never destroyed, since holders may outlive every static object of the library.
std::vector<Materbase*>& LoadedMaterbases() {
    static auto* const loaded = [] {
        std::atexit(ReleaseAllMaterbases);
        return new std::vector<Materbase*>;
    }();
    return *loaded;
}

Materbase* FindLoaded(const KTString& path) {
    const auto found = std::ranges::find(LoadedMaterbases(), path, &Materbase::fileName);
    return found == LoadedMaterbases().end() ? nullptr : *found;
}

}  // namespace

Materbase::Materbase(const KTString& path) : fileName(path) {
    LoadedMaterbases().push_back(this);
}

Materbase::~Materbase() {
    Unload();
    std::erase(LoadedMaterbases(), this);
}

void Materbase::UnRef() {
    if (--refCount <= 0) delete this;
}

bool Materbase::NeedsReading() const {
    return !complete_ || ktFileModDate(fileName) != fileDate;
}

MaterB* Materbase::MaterHandle(const char* name, bool report) const {
    const KTString key = MaterialNamePart(name);
    if (report && !complete_) {
        error.append("The material file \"%s\" has an error and was not read to its end.\n", fileName.Chars());
        return nullptr;
    }
    if (const auto found = byName_.find(key); found != byName_.end()) return found->second.get();
    if (report)
        error.append(" Error:\n Material \"%s\" not found in\n database \"%s\" ", key.Chars(), fileName.Chars());
    return nullptr;
}

char* Materbase::DataBlockHandle(const char* type, const char* name, bool) {
    for (DataBlock& block : dataBlocks | std::views::drop(firstCurrentBlock_))
        if (block.type == type && block.name == name) return block.text.data();
    return nullptr;
}

void Materbase::Add(std::unique_ptr<MaterB> material) {
    maters.push_back(material.get());
    numMaters = static_cast<int>(maters.size());
    byName_.emplace(maters.back()->name, std::move(material));
}

void Materbase::Load(long date) {
    for (MaterB* material : maters) material->Init();
    firstCurrentBlock_ = dataBlocks.size();
    DatabaseReader::Read(*this, fileName);
    fileDate = date;
    complete_ = !error;
}

void Materbase::Unload() {
    maters.clear();
    numMaters = 0;
    byName_.clear();
    dataBlocks.clear();
    firstCurrentBlock_ = 0;
    complete_ = false;
}

Materbase* LoadMaterbase(const char* name) {
    if (TextView(name) == "NULL") return nullptr;
    const KTString path = RealPath(name);
    const long date = TextView(name).empty() ? 0 : ktFileModDate(path);
    if (date == 0) {
        error.append("Could not find material file %s\n", TextView(name).data());
        return nullptr;
    }

    if (Materbase* shared = FindLoaded(path)) {
        shared->Ref();
        if (error) return shared;  // nothing could be read now, so its holders keep what they have
        const bool changed = shared->fileDate != date;
        if (changed) warnfn("NOTICE! reloading file altered on disk:\n  %s\n", name);
        if (changed || !shared->complete_) shared->Load(date);
        return shared;
    }

    if (std::ssize(LoadedMaterbases()) >= kMaxDatabases) {
        error.append("Too many .mat files loaded (max %d)", kMaxDatabases);
        return nullptr;
    }
    auto* database = new Materbase(path);
    database->Ref();
    database->Load(date);
    if (!error && database->maters.empty()) lprintf("WARNING: No valid materials found in %s\n", name);
    return database;
}

void ChangeMaterbase(Materbase*& database, const char* name) {
    if (Materbase* previous = std::exchange(database, LoadMaterbase(name))) previous->UnRef();
}

void ReleaseAllMaterbases() {
    for (Materbase* database : LoadedMaterbases()) database->Unload();
}
