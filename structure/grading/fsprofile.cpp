#include "structure/grading/fsprofile.h"

#include "common/errors/kterror.h"
#include "common/files/filewatch.h"
#include "common/files/ktfiles.h"
#include "structure/grading/profilefile.h"

namespace {

FsMaterialTable TableAt(const FsProfileFormat& format, const std::vector<FsProfileGrid>& grids, double x, double y,
                        double z) {
    FsMaterialTable table = kDefaultMaterialTable;
    for (std::size_t i = 0; i < grids.size(); ++i) {
        const auto [row, column] = format.GetQuantities()[i];
        table[row][column] = grids[i].ValueAt(x, y, z);
    }
    return table;
}

}  // namespace

struct FsProfile::Content {
    FsProfileFile file;
    ktFileWatch source;
};

std::unique_ptr<FsProfile> FsProfile::Create(const KTString& path) {
    const KTString suffix = sSuffix(path);
    if (suffix != "prof2d" && suffix != "prof3d") return nullptr;
    return std::make_unique<FsProfile>(suffix == "prof2d" ? k2D : k3D);
}

void FsProfile::Load(const KTString& path) {
    Clear();
    path_ = path;
    const ktFileWatch source(path_);
    if (auto file = FsReadProfileFile(path_, dimension_))
        content_ = std::make_shared<const Content>(Content{std::move(*file), source});
}

void FsProfile::ReloadIfChanged() {
    if (!ktFileExists(path_)) {
        error.set("profile file: \"%s\" could not be reloaded.\n", path_.Chars());
        Clear();
    } else if (!content_ || content_->source.HasChanged()) {
        Load(path_);
    }
}

double FsProfile::GetSizeX() const {
    return content_ ? content_->file.axes[0].size : 1;
}

double FsProfile::GetSizeY() const {
    return content_ ? content_->file.axes[1].size : 1;
}

double FsProfile::GetSizeZ() const {
    return dimension_ == k2D ? 0 : content_ ? content_->file.axes[2].size : 1;
}

FsMaterialTable FsProfile::Lookup2(double x, double y) const {
    if (!content_) return kDefaultMaterialTable;
    const FsProfileFile& file = content_->file;
    if (file.flatGrids.empty()) error.set("attempt to treat 3D profile as 2D without using an appropriate flag.");
    return TableAt(file.format, file.flatGrids, x, y, 0);
}

FsMaterialTable FsProfile::Lookup3(double x, double y, double z) const {
    if (!content_ || dimension_ == k2D) return Lookup2(x, y);
    return TableAt(content_->file.format, content_->file.solidGrids, x, y, z);
}
