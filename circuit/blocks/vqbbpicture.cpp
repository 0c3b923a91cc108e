#include "circuit/blocks/vqbbpicture.h"

#include "common/errors/kterror.h"
#include "common/files/ktfiles.h"

namespace {

constinit VqBBPicture::Loader loadBitmap = nullptr;

}  // namespace

void VqBBPicture::SetLoader(Loader loader) {
    loadBitmap = loader;
}

bool VqBBPicture::Load(const KTString& path, const KTString& libraryFolder) {
    if (path.Empty()) {
        *this = VqBBPicture(kind_);
        return true;
    }
    const KTString stored = sIsAbsolutePath(path) ? sRelPath(path, libraryFolder) : path;
    const KTString file = sJoinPath(libraryFolder, stored);

    const bool exists = ktFileExists(file);
    std::shared_ptr<const wxBitmap> bitmap = exists && loadBitmap ? loadBitmap(sNativePath(file), kind_) : nullptr;
    if (!exists || (loadBitmap && !bitmap)) {
        error.set("Could not load bitmap from file: %s\nFile is non-existent or invalid.\n", file.Chars());
        return false;
    }
    path_ = stored;
    bitmap_ = std::move(bitmap);
    return true;
}
