#pragma once

#include <memory>

#include "common/text/ktstring.h"

class wxBitmap;

/// One of the two pictures of a building block: a BMP file that is kept beside the library.
class VqBBPicture {
public:
    enum class Kind { kSymbol, kTool };

    /// Null when the file holds no picture. The application installs one; without it pictures are only looked for.
    using Loader = std::shared_ptr<const wxBitmap> (*)(const KTString& file, Kind kind);
    static void SetLoader(Loader loader);

    explicit VqBBPicture(Kind kind) : kind_(kind) {}

    /// From the folder of the library; empty for none.
    const KTString& GetPath() const { return path_; }
    /// Null while none is loaded.
    const wxBitmap* GetBitmap() const { return bitmap_.get(); }

    /// An empty path removes the picture. On failure nothing changes, and `error` has the reason.
    bool Load(const KTString& path, const KTString& libraryFolder);
    /// Keeps a path from a record, without loading the picture.
    void SetPath(const KTString& path) { path_ = path; }

private:
    Kind kind_;
    KTString path_;
    std::shared_ptr<const wxBitmap> bitmap_;
};
