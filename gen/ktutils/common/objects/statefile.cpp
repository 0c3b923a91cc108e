/*
 * Stores an object's state in a binary file and reads it back only if the leading header fits the
 * object. Load checks the header before OnLoadState sees the data, while Save goes through Write
 * to WriteWhole, which calls OnSaveState. An all-zero checksum marks a file that matches no
 * required inputs, both during writing and after Invalidate. Success in loading, writing or
 * invalidating clears the object's stateModified.
 */
#include "common/objects/statefile.h"

#include <bit>

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"
#include "common/files/sfhandler.h"

namespace {

struct Header {
    static constexpr std::int32_t kMarker = 1;

    std::int32_t marker = kMarker;
    std::array<char, 16> className{};  // a longer name is cut
    std::int32_t version = 0;
    CheckSum::Words inputs{};
};
// The fields before the checksum words take 4 + 16 + 4 bytes; padding or another byte order would
// change the layout on disk.
static_assert(sizeof(Header) == 40 && std::endian::native == std::endian::little, "the header is stored as it is");

Header MakeHeader(const KTObject& object, int version, const CheckSum& inputs = {}) {
    Header header{.version = version, .inputs = inputs.GetWords()};
    // At most 15 characters are copied into the zeroed array, so a terminating null remains, and
    // IsReadableAs can read its own name as a C string.
    std::string_view(object.getClassName()).copy(header.className.data(), header.className.size() - 1);
    return header;
}

// Older formats pass: a version 2 file suits an object at version 3, but not the reverse.
bool IsReadableAs(const Header& stored, const Header& own) {
    const std::string_view storedName(stored.className.data(), stored.className.size());
    return stored.marker == own.marker && storedName.substr(0, storedName.find('\0')) == own.className.data() &&
           stored.version <= own.version;
}

bool WriteHeader(FILE* file, const Header& header) {
    return std::fseek(file, 0, SEEK_SET) == 0 && std::fwrite(&header, sizeof header, 1, file) == 1;
}

bool Flush(FILE* file) {
    return std::fflush(file) == 0 && !std::ferror(file);
}

}  // namespace

StateFile::StateFile(KTObject& object) : object_(object) {
    if (object.sfHandler) path_ = TextView(object.sfHandler->RegisterSFHandle(object.sfHandle.c_str()));
}

bool StateFile::CheckVersion(const char* operation) const {
    if (object_.stateVersion == 0) CodeError(operation, __FILE__, __LINE__);
    return object_.stateVersion != 0;
}

std::optional<CheckSum> StateFile::Load(const std::optional<CheckSum>& required) const {
    const FilePtr file(std::fopen(path_.c_str(), "rb"));
    Header header;
    if (!file || std::fread(&header, sizeof header, 1, file.get()) != 1) return std::nullopt;
    if (!IsReadableAs(header, MakeHeader(object_, object_.stateVersion))) return std::nullopt;
    const CheckSum stored(header.inputs);
    // A stored zero fails even against a required zero; without a requirement it is accepted.
    if (required && (stored.IsZero() || stored != *required)) return std::nullopt;

    const bool loaded = object_.OnLoadState(file.get(), header.version);
    // Reading past the end sets the end-of-file flag, so a truncated file fails even if
    // OnLoadState returned true. Reading exactly up to the last byte does not set it.
    if (!loaded || std::feof(file.get()) || std::ferror(file.get())) return std::nullopt;
    object_.stateModified = false;
    return stored;
}

bool StateFile::Write(const CheckSum& inputs) const {
    if (!WriteWhole(inputs)) return false;
    object_.sfHandler->SetWritten(object_.sfHandle.c_str(), true);
    return true;
}

bool StateFile::WriteWhole(const CheckSum& inputs) const {
    if (!HasPath()) return false;
    FilePtr file(std::fopen(path_.c_str(), "wb"));
    if (!file) {
        wlprintf("could not open state file \n%s\n", path_.c_str());
        return false;
    }
    // The checksum comes last, so that a file which was never finished is never taken for current.
    WriteHeader(file.get(), MakeHeader(object_, object_.stateVersion));
    object_.OnSaveState(file.get());
    if (error) return false;
    // Flushing first sends the data out ahead of the checksum, and its ferror test also catches
    // failed writes in the first WriteHeader and in OnSaveState. Releasing the pointer lets the
    // result of fclose count without closing twice.
    const bool written = Flush(file.get()) &&
                         WriteHeader(file.get(), MakeHeader(object_, object_.stateVersion, inputs)) &&
                         std::fclose(file.release()) == 0;
    if (!written) {
        wlprintf("could not write state file \n%s\n", path_.c_str());
        return false;
    }
    object_.stateModified = false;
    return true;
}

bool StateFile::Save(const CheckSum& inputs) const {
    if (!object_.sfHandler) {
        error.set("no state file specified\n");
        return false;
    }
    if (Write(inputs)) return true;
    object_.sfHandler->SetWritten(object_.sfHandle.c_str(), false);
    if (!error && HasPath()) wlprintf("State not saved\n");
    return false;
}

// Opening with "wb" drops the old data, so just a header with a zero checksum is left.
void StateFile::Invalidate() const {
    const FilePtr file(std::fopen(path_.c_str(), "wb"));
    if (file && WriteHeader(file.get(), MakeHeader(object_, object_.stateVersion))) object_.stateModified = false;
}
