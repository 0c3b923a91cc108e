/*
 * Reduces content to its length and a 64-bit XXH3 digest, so that two contents compare without
 * either being kept. Both constructors feed the same streaming digest, so a file read in chunks
 * equals the same bytes given in parts, wherever the cuts fall.
 */
#include "common/files/filecontent.h"

#include <xxhash.h>

#include <memory>
#include <vector>

#include "common/files/ktfiles.h"

namespace {

class Digest {
public:
    Digest() { XXH3_64bits_reset(state_.get()); }

    void Append(std::string_view bytes) { XXH3_64bits_update(state_.get(), bytes.data(), bytes.size()); }
    std::uint64_t Value() const { return XXH3_64bits_digest(state_.get()); }

private:
    struct Free {
        void operator()(XXH3_state_t* state) const { XXH3_freeState(state); }
    };
    std::unique_ptr<XXH3_state_t, Free> state_{XXH3_createState()};
};

}  // namespace

ktFileContent::ktFileContent(const char* path) {
    constexpr std::size_t kChunkSize = 256 * 1024;
    const FilePtr file = ktOpenBinaryFile(path);
    if (!file) return;
    Digest digest;
    std::vector<char> chunk(kChunkSize);
    while (const std::size_t count = std::fread(chunk.data(), 1, chunk.size(), file.get())) {
        digest.Append({chunk.data(), count});
        size_ += count;
    }
    // Without bytes the digest stays 0, so an empty or unreadable file equals a
    // default-constructed object.
    if (size_ > 0) digest_ = digest.Value();
}

ktFileContent::ktFileContent(std::initializer_list<std::string_view> parts) {
    Digest digest;
    for (const std::string_view part : parts) {
        digest.Append(part);
        size_ += part.size();
    }
    if (size_ > 0) digest_ = digest.Value();
}
