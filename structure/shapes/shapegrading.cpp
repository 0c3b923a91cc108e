// The grading of a shape: its profile, and the weights at a point.

#include "common/files/ktpaths.h"
#include "common/numbers/ktnumeric.h"
#include "editor/layers/ktmasklayer.h"
#include "structure/grading/fsprofile.h"
#include "structure/shapes/fsshape.h"
#include "structure/shapes/gradingfunction.h"

namespace {

/// 0 at one end and 1 at the other; nothing when they coincide.
std::optional<double> FractionBetween(double from, double to, double value) {
    // The test also keeps the division from a zero length. The ends may run downwards: from 10 to
    // 0, the value 2.5 gives (2.5 - 10) / (0 - 10) = 0.75. A value beyond the ends gives a
    // fraction below 0 or above 1, and it is left to GetWeights to clamp it.
    return DoublesAreEqual(from, to) ? std::nullopt : std::optional((value - from) / (to - from));
}

// Starts from the default table so that the entries of the index row after the first four keep
// their defaults.
FsMaterialTable TableOfFraction(double fraction) {
    FsMaterialTable table = kDefaultMaterialTable;
    std::fill_n(table[kIndexRow].begin(), 4, fraction);  // the isotropic value and the diagonal
    table[kWeightRow].fill(fraction);
    return table;
}

bool HasNoArea(const ktPlanRect& rect) {
    return DoublesAreEqual(rect.left, rect.right) || DoublesAreEqual(rect.bottom, rect.top);
}

}  // namespace

// The profile

void FsShape::SetGradingFilePath(const KTString& path) {
    const ktChange change(*this);
    gradingFilePath = path;
    grading = kGradingFile;
}

void FsShape::SetResizeToGradingFile(bool resize) {
    const ktChange change(*this);
    resizeToGradingFile = resize;
}

void FsShape::PrepareForUse() {
    if (grading == kGradingFile) LoadGradingProfile();
}

void FsShape::LoadGradingProfile() {
    if (gradingFilePath.Empty()) return profile_.reset();

    // A relative path is resolved against the project's folder, so the scope has to last through
    // the reload, the creation and the load below.
    const WorkingFolderScope inProjectFolder(sPathOnly(GetProjectFileName()));
    // The profile of an unchanged path is kept and read again only if its file changed. Another
    // path replaces it, and if nothing can be created for that path, profile_ ends up null and the
    // error is set.
    if (profile_ && profile_->GetPath() == gradingFilePath)
        profile_->ReloadIfChanged();
    else if ((profile_ = FsProfile::Create(gradingFilePath)))
        profile_->Load(gradingFilePath);
    else
        error.set("error ocurred while attempting to load profile file: \"%s\".\n", gradingFilePath.Chars());

    // A profile that failed to load is dropped, and GetWeights then answers the default table.
    // Sizes are taken only after a load without error.
    if (error)
        profile_.reset();
    else if (resizeToGradingFile)
        TakeSizesOfProfile();
}

/// A shape that has them already, or has no sizes, is left alone, so that opening a project does not change it.
void FsShape::TakeSizesOfProfile() {
    if (GetSizeZ() == 0) return;
    // The profile's x runs along the shape's z and its y along the shape's x, the same pairing as
    // in the lookups of GetWeights. A flat profile says nothing about the height of a body, so the
    // present sizeY is kept and compares as equal below.
    const double z = profile_->GetSizeX(), x = profile_->GetSizeY();
    const double y = Is3D() && profile_->GetDimension() == FsProfile::k3D ? profile_->GetSizeZ() : GetSizeY();
    if (DoublesAreEqual(z, GetSizeZ()) && DoublesAreEqual(x, GetSizeX()) && DoublesAreEqual(y, GetSizeY())) return;
    StartChange();
    Is3D() ? SetSize3D(z, x, y) : SetSize2D(z, x);
    FinishChange();
}

// Weights

bool FsShape::HasLateralGrading() const {
    // The gradings along y do not vary over the plan, so a 2D calculation gets the default table
    // for them, as it does for a body.
    return !Is3D() && grading != kNoGrading && grading != kLinearYPos && grading != kLinearYNeg;
}

FsMaterialTable FsShape::GetMaterialWeights2D(const ktPlanPoint& point, int mode) const {
    return HasLateralGrading() ? GetWeights(point, std::nullopt, mode) : kDefaultMaterialTable;
}

FsMaterialTable FsShape::GetMaterialWeights3D(const ktPlanPoint& point, double y, int mode) const {
    return GetWeights(point, y, mode);
}

/// Without a height, for a 2D calculation.
FsMaterialTable FsShape::GetWeights(const ktPlanPoint& point, std::optional<double> y, int mode) const {
    if (grading == kGradingFile) {
        const ktPlanRect rect = GetOutlineRect();
        if (!profile_ || HasNoArea(rect)) return kDefaultMaterialTable;
        // The profile's origin lies at the left bottom corner of the outline's rectangle, not at
        // the shape's position.
        const double along = point.x - rect.left, across = point.y - rect.bottom;
        return y ? profile_->Lookup3(along, across, *y) : profile_->Lookup2(along, across);
    }
    // Without a height the generic function sees y = 0. A shape without grading also comes through
    // here: GetLinearFraction has no case for it and answers nothing, which becomes the default
    // table.
    const std::optional<double> fraction = grading == kGenericGrading ? EvaluateGenericGrading(point, y.value_or(0))
                                                                      : GetLinearFraction(point, y.value_or(0));
    if (!fraction) return kDefaultMaterialTable;
    // Only the absolute mode lets a fraction leave the range: 1.3 stays 1.3 there and becomes 1 in
    // the other modes.
    return TableOfFraction(mode == kGradedAbsolutely ? *fraction : std::clamp(*fraction, 0.0, 1.0));
}

std::optional<double> FsShape::GetLinearFraction(const ktPlanPoint& point, double y) const {
    // A shape with its own y range measures it from its position, so y is made relative first: at
    // position 10 with a range from -2 to 2, y = 11 becomes 1 and gives (1 + 2) / 4 = 0.75
    // upwards. In a mask layer the ends are the layer's, and y stays as it is.
    if (grading == kLinearYPos || grading == kLinearYNeg) {
        double bottom = 0, top = 0;
        if (GetYRange(bottom, top))
            y -= GetPositionY();
        else if (const auto* mask = dynamic_cast<const ktMaskLayer*>(GetObjectLayer()))
            bottom = mask->GetBottomY(), top = mask->GetTopY();
        return grading == kLinearYPos ? FractionBetween(bottom, top, y) : FractionBetween(top, bottom, y);
    }
    const ktPlanRect rect = GetOutlineRect();
    if (HasNoArea(rect)) return std::nullopt;
    // In the plan, point.x is the z-coordinate and point.y the x-coordinate. With left = 2 and
    // right = 6, point.x = 3 gives 0.25 for kLinearZPos and 0.75 for kLinearZNeg.
    switch (grading) {
        case kLinearXPos: return FractionBetween(rect.bottom, rect.top, point.y);
        case kLinearXNeg: return FractionBetween(rect.top, rect.bottom, point.y);
        case kLinearZPos: return FractionBetween(rect.left, rect.right, point.x);
        case kLinearZNeg: return FractionBetween(rect.right, rect.left, point.x);
        default: return std::nullopt;
    }
}

double FsShape::EvaluateGenericGrading(const ktPlanPoint& point, double y) const {
    // After a failure each further point gives 0 at once, and the first message is kept.
    if (error) return 0;
    ktNameSpace* variables = const_cast<FsShape*>(this)->GetNameSpace();
    // The compiled expression is kept from point to point and made anew only when the text or the
    // variables are no longer those it was made from.
    if (!compiled_ || !compiled_->IsMadeFrom(gradingGenericFunction, variables))
        compiled_ = std::make_unique<CompiledFunction>(gradingGenericFunction, variables);
    const double value = compiled_->Evaluate(point.y, y, point.x);
    if (!error) return value;
    // The reason has to be taken out of the error before the error is set again with that reason
    // in its text.
    const KTString reason = error.chars(true);
    error.set("GradingGenericFunction could not be evaluated because of the %s", reason.Chars());
    return 0;
}
