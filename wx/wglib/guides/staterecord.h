#pragma once

// The binary state files of guides and modes hold their numbers as they lie in memory, without padding.

#include <sys/stat.h>

#include <cstdint>
#include <cstdio>
#include <optional>
#include <type_traits>

namespace wgState {

/// A failure shows in the file's error flag.
template <class... Items>
requires(std::is_trivially_copyable_v<Items>&&...) void Put(FILE* file, const Items&... items) {
    (std::fwrite(&items, sizeof items, 1, file), ...);
}

template <class... Items>
requires(std::is_trivially_copyable_v<Items>&&...) bool Get(FILE* file, Items&... items) {
    return ((std::fread(&items, sizeof items, 1, file) == 1) && ...);
}

/// Their number, then the elements.
template <class Element>
void PutSequence(FILE* file, const Element* first, int count) {
    Put(file, count);
    if (count > 0) std::fwrite(first, sizeof(Element), count, file);
}

template <class Element>
bool GetElements(FILE* file, Element* first, int count) {
    return count == 0 || std::fread(first, sizeof(Element), count, file) == static_cast<std::size_t>(count);
}

/// The number before a sequence; nothing unless the rest of the file can hold so many elements of that size.
inline std::optional<int> GetCount(FILE* file, long elementSize) {
    std::int32_t count = 0;
    struct stat status;
    if (!Get(file, count) || count < 0 || fstat(fileno(file), &status) != 0) return std::nullopt;
    return count * elementSize <= status.st_size - std::ftell(file) ? std::optional(count) : std::nullopt;
}

}  // namespace wgState
