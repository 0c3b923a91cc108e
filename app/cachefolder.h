#pragma once

#include <filesystem>

/// This copy's folder for calculated results, ktcache-PID-XXXXXX in the temporary folder.
class CacheFolder {
public:
    CacheFolder() = default;
    ~CacheFolder() { Remove(); }
    CacheFolder(const CacheFolder&) = delete;
    CacheFolder& operator=(const CacheFolder&) = delete;

    /// Makes the folder, after deleting those that killed copies have left. A failure is in `error`.
    void Make();
    /// Deletes what is in it. While a project is open, that may be the only copy of its results.
    void Clear() const;
    void Remove();

private:
    std::filesystem::path path_;  ///< empty while there is no folder
};
