#pragma once

#include <memory>

#include "common/text/ktstring.h"
#include "structure/grading/materialtable.h"

/// Material values on a regular grid over a rectangle or a box, read from a "prof2d" or "prof3d" file. Its axes x, y
/// and z lie along a shape's z, x and y. Copies share what was read.
class FsProfile {
public:
    enum Dimension : int { k2D = 1, k3D = 2 };

    explicit FsProfile(Dimension dimension) : dimension_(dimension) {}
    /// An empty profile of the kind that the suffix names; null for any other suffix.
    static std::unique_ptr<FsProfile> Create(const KTString& path);

    /// A failure is in `error`, and leaves the profile cleared.
    void Load(const KTString& path);
    void ReloadIfChanged();
    void Clear() { content_ = nullptr; }

    bool IsLoaded() const { return content_ != nullptr; }
    const KTString& GetPath() const { return path_; }
    Dimension GetDimension() const { return dimension_; }
    /// In um; 1 while nothing is loaded. A 2D profile has no size along z: 0.
    double GetSizeX() const;
    double GetSizeY() const;
    double GetSizeZ() const;

    /// The profile repeats itself beyond its sizes. A 3D one answers from its 2D block; without that it sets `error`.
    FsMaterialTable Lookup2(double x, double y) const;
    /// A 2D profile ignores z.
    FsMaterialTable Lookup3(double x, double y, double z) const;

private:
    struct Content;

    Dimension dimension_;
    KTString path_ = "";
    std::shared_ptr<const Content> content_;
};
