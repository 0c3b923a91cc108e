#pragma once

#include <cstdint>
#include <initializer_list>
#include <string_view>

/// Tells whether a file still holds the bytes that were read or written here, whatever has become of its date, its
/// owner and the links to it.
class ktFileContent {
public:
    /// No bytes.
    ktFileContent() = default;
    /// What the file holds now; nothing if it cannot be read. No error is recorded.
    explicit ktFileContent(const char* path);
    /// What a file holds once these are written to it.
    ktFileContent(std::initializer_list<std::string_view> parts);

    bool operator==(const ktFileContent&) const = default;
    bool IsNothing() const { return size_ == 0; }

private:
    std::uint64_t size_ = 0;
    std::uint64_t digest_ = 0;
};
