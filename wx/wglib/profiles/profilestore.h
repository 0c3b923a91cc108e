#pragma once

#include <list>
#include <span>
#include <string>
#include <vector>

/// The samples of a mode profile: rows of floats, with or without imaginary parts. When all stores together outgrow the
/// setting `maxvmpcachesize`, those unused for longest move to cache files, and come back when they are pinned.
class ProfileStore {
public:
    ProfileStore();
    ~ProfileStore();
    ProfileStore(const ProfileStore&) = delete;
    ProfileStore& operator=(const ProfileStore&) = delete;

    // These three return false, with the reason in `error`, and then leave the store empty.

    /// Real zeros.
    bool Allocate(int rows, int columns);
    bool AddImaginaryParts();
    bool CopyFrom(ProfileStore& source);

    static void ReportNoMemory();

    void Free();
    bool IsEmpty() const { return rows_ == 0; }
    bool IsComplex() const { return complex_; }
    bool IsCached() const { return !cacheFile_.empty(); }
    /// In mebibytes, wherever the samples are.
    double CacheSizeMB() const;

    /// Keeps the samples in memory until Unpin. When their cache file cannot be read the store becomes empty, the
    /// reason is in `error`, and nothing is pinned.
    bool Pin();
    void Unpin() { --pins_; }
    /// Only while pinned. Im is empty in a real store.
    std::span<float> Re(int row) { return std::span(re_).subspan(OffsetOf(row), columns_); }
    std::span<float> Im(int row) {
        return complex_ ? std::span(im_).subspan(OffsetOf(row), columns_) : std::span<float>();
    }

private:
    struct CacheHeader;

    static std::list<ProfileStore*>& ByLastUse();

    std::size_t OffsetOf(int row) const { return static_cast<std::size_t>(row) * columns_; }
    bool Resize(std::vector<float>& values);
    CacheHeader MakeHeader() const;
    void MarkAsUsed();
    void CheckCacheSize();
    bool SendToCache();
    bool LoadFromCache();
    bool ReadCacheFile();
    void DeleteCacheFile();

    std::vector<float> re_;
    std::vector<float> im_;
    int rows_ = 0;
    int columns_ = 0;
    bool complex_ = false;
    int pins_ = 0;
    std::string cacheFile_;
    std::list<ProfileStore*>::iterator place_;
};
