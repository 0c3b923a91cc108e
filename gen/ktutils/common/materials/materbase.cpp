#include "common/materials/materbase.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <ranges>

#include "common/errors/kterror.h"
#include "common/materials/databasereader.h"
#include "common/process/ktrun.h"

namespace {

constexpr int kMaxDatabases = 20;
constexpr char kNotice[] = "NOTICE! reloading file altered on disk:\n  %s\n";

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

CheckSum SumOf(const std::optional<std::string>& text) {
    CheckSum sum;
    if (text) sum.Append(text->c_str());
    return sum;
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

// The files

void Materbase::Refresh() {
    const unsigned run = RunSignal::CurrentRun();
    if (error || (run != 0 && run == askedInRun_)) return;
    askedInRun_ = run;
    if (!HasChanged()) return;
    lprintf(kNotice, fileName.Chars());
    Load();
    if (error) wlprintf("%s\n", error.chars(true));
}

long Materbase::GetFileDate() {
    Refresh();
    return fileDate_;
}

/// Of the file that was edited last. Nanoseconds if an earlier text had that date, too, also in a project that is
/// closed.
long Materbase::FindDate() const {
    static std::unordered_map<KTString, std::unordered_map<long, CheckSum>> firstTexts;
    long newest = 0;
    CheckSum texts;
    for (const SourceFile& source : sources_) {
        newest = std::max(newest, ktFileModDate(source.watch.GetPath()));
        texts.Append(source.text);
    }
    if (firstTexts[fileName].try_emplace(newest, texts).first->second == texts) return newest;
    const std::chrono::nanoseconds now = std::chrono::system_clock::now().time_since_epoch();
    return now.count();
}

std::optional<std::string> Materbase::ReadSource(const KTString& path) {
    const ktFileWatch watch(path);
    std::optional<std::string> text = ReadTextFile(path);
    sources_.push_back({watch, SumOf(text)});
    return text;
}

/// A file that was only touched is no other.
bool Materbase::HasChanged() {
    for (SourceFile& source : sources_) {
        if (!source.watch.HasChanged()) continue;
        source.watch = ktFileWatch(source.watch.GetPath());
        const std::optional<std::string> text = ReadTextFile(source.watch.GetPath());
        error.reset();
        if (SumOf(text) != source.text) return true;
    }
    return false;
}

void Materbase::Load() {
    for (const auto& [name, material] : everDefined_) material->Init();
    byName_.clear();
    maters.clear();
    numMaters = 0;
    firstCurrentBlock_ = dataBlocks.size();
    sources_.clear();
    fault_ = "";

    DatabaseReader::Read(*this, fileName);
    fileDate_ = FindDate();
    if (!error) return;
    if (ktFileExists(fileName)) {
        fault_ = ktFormat("The material file \"%s\" has an error and was not read to its end.\n%s", fileName.Chars(),
                          error.text);
    } else {
        error.reset();
        error.append("Could not find material file %s\n", fileName.Chars());
        fault_ = error.text;
    }
}

void Materbase::Unload() {
    byName_.clear();
    everDefined_.clear();
    maters.clear();
    numMaters = 0;
    dataBlocks.clear();
    firstCurrentBlock_ = 0;
    fault_ = "The materials have been released.\n";
}

// Materials and data blocks

MaterB* Materbase::Find(const KTString& materialName) const {
    const auto found = byName_.find(materialName);
    return found == byName_.end() ? nullptr : found->second;
}

MaterB* Materbase::MaterHandle(const char* name, bool report) const {
    if (!fault_.Empty()) {
        if (report) error.append("%s", fault_.Chars());
        return nullptr;
    }
    const KTString key = MaterialNamePart(name);
    MaterB* material = Find(key);
    if (!material && report)
        error.append(" Error:\n Material \"%s\" not found in\n database \"%s\" ", key.Chars(), fileName.Chars());
    return material;
}

char* Materbase::DataBlockHandle(const char* type, const char* name, bool) {
    for (DataBlock& block : dataBlocks | std::views::drop(firstCurrentBlock_))
        if (block.type == type && block.name == name) return block.text.data();
    return nullptr;
}

MaterB& Materbase::Provide(const KTString& materialName) {
    std::unique_ptr<MaterB>& material = everDefined_[materialName];
    if (!material) {
        material.reset(newMaterFn(materialName));
        material->database = this;
    }
    return *material;
}

void Materbase::Add(MaterB& material) {
    if (!byName_.emplace(material.name, &material).second) return;
    maters.push_back(&material);
    numMaters = static_cast<int>(maters.size());
}

// The databases

Materbase* LoadMaterbase(const char* name) {
    if (TextView(name).empty() || (TextView(name) != "NULL" && !ktFileExists(RealPath(name)))) {
        error.append("Could not find material file %s\n", TextView(name).data());
        return nullptr;
    }
    return OpenMaterbase(name);
}

Materbase* OpenMaterbase(const char* name) {
    if (TextView(name) == "NULL") return nullptr;
    const KTString path = RealPath(name);
    if (Materbase* shared = FindLoaded(path)) {
        shared->Ref();
        if (error) return shared;  // nothing could be read now, so its holders keep what they have
        const bool wasComplete = shared->fault_.Empty(), hasChanged = shared->HasChanged();
        if (hasChanged && wasComplete) warnfn(kNotice, name);
        if (hasChanged || !wasComplete) shared->Load();
        return shared;
    }

    if (std::ssize(LoadedMaterbases()) >= kMaxDatabases) {
        error.append("Too many .mat files loaded (max %d)", kMaxDatabases);
        return nullptr;
    }
    if (error) return nullptr;
    auto* database = new Materbase(path);
    database->Ref();
    database->Load();
    if (!error && database->maters.empty()) lprintf("WARNING: No valid materials found in %s\n", name);
    return database;
}

void ChangeMaterbase(Materbase*& database, const char* name) {
    if (Materbase* previous = std::exchange(database, LoadMaterbase(name))) previous->UnRef();
}

void ReleaseAllMaterbases() {
    for (Materbase* database : LoadedMaterbases()) database->Unload();
}
