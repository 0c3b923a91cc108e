#pragma once

#include <filesystem>
#include <string>
#include <string_view>

/// A new, empty folder for the files of one test; it is removed with all it holds.
class ScratchFolder {
public:
    ScratchFolder();
    ~ScratchFolder();
    ScratchFolder(const ScratchFolder&) = delete;
    ScratchFolder& operator=(const ScratchFolder&) = delete;

    const std::filesystem::path& Path() const { return path_; }
    /// The full path of `name` in the folder, whether or not it exists.
    std::string File(std::string_view name) const { return path_ / name; }
    /// Makes the file, and the folders above it; returns its full path.
    std::string Write(std::string_view name, std::string_view bytes) const;
    std::string Read(std::string_view name) const;

private:
    std::filesystem::path path_;
};
