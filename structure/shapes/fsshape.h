#pragma once

#include <initializer_list>
#include <memory>
#include <vector>

#include "editor/placed/ktappplacedobject.h"
#include "structure/grading/materialtable.h"

class FsProfile;
class ktAppPlacedShapeObject;

/// What all shapes of a structure document share: an object layer, a sign, and the grading of their material. A flat
/// shape lies on a mask layer, a body on a 3D object layer. Change the public fields of any shape inside a ktChange.
class FsShape : public ktAppPlacedObject {
    KT_DECLARE_CLASS(FsShape)
public:
    enum Grading : int {
        kNoGrading = 1,
        kLinearXPos,
        kLinearXNeg,
        kLinearYPos,
        kLinearYNeg,
        kLinearZPos,
        kLinearZNeg,
        kGenericGrading,
        kGradingFile
    };

    FsShape();
    ~FsShape() override;

    /// From 1. Does nothing unless the shape's document has such a layer, and it is of the kind that the shape needs.
    void SetObjectLayerIndex(int index);
    bool IsNegative() const override { return negative; }
    virtual bool IsResizable() const { return true; }

    // Grading

    bool IsGraded() const override { return grading != kNoGrading; }
    bool HasLateralGrading() const override;
    /// Chooses kGradingFile too. PrepareForUse loads the file.
    void SetGradingFilePath(const KTString& path);
    void SetResizeToGradingFile(bool resize);
    bool HasGradingProfile() const { return grading == kGradingFile && profile_; }
    /// Null unless HasGradingProfile.
    const FsProfile* GetGradingProfile() const { return HasGradingProfile() ? profile_.get() : nullptr; }
    /// A failure is in `error`, and leaves the shape without a profile.
    void LoadGradingProfile();
    void PrepareForUse() override;

    /// At a local point and an absolute height. `mode` is the ktGrading of the layer: unless that grades absolutely,
    /// fractions are kept between 0 and 1.
    FsMaterialTable GetMaterialWeights2D(const ktPlanPoint& point, int mode) const;
    FsMaterialTable GetMaterialWeights3D(const ktPlanPoint& point, double y, int mode) const;
    /// 0, with `error` set, when the function cannot be evaluated.
    double EvaluateGenericGrading(const ktPlanPoint& point, double y) const;

    /// For a new shape: takes the parent, placement, layer and sign of a shape from an old document. Each class that
    /// can stand for one takes the outline too.
    virtual void ConvertFromObsolete(ktAppPlacedShapeObject& obsolete);

    bool ChecksGeometry() const override { return true; }
    bool IsExpressionFree() const override;
    std::unique_ptr<ktPlacementSnapshot> SavePlacementSnapshot() override;
    void RestorePlacementSnapshot(const ktPlacementSnapshot& snapshot) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    void OnPaste(ktDevice& document) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;

    int GetVersionMinor() const override { return 2; }
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    bool negative = false;  ///< it is subtracted from the other shapes of its layer
    int grading = kNoGrading;
    KTString gradingGenericFunction;  ///< of x, y and z
    KTString gradingFilePath = "";    ///< a relative one counts from the folder of the project file
    bool resizeToGradingFile = false;

protected:
    struct Dimension {
        ktParameter<double>* parameter;
        const char* name;  ///< in warnings, such as "SizeZ"
    };
    /// For constructors: members that make up the geometry. The base copies them, asks them for expressions, and keeps
    /// them in its snapshots.
    void AdoptDimensions(std::initializer_list<Dimension> dimensions);
    void AdoptFlag(bool& flag) { flag_ = &flag; }

    /// The last step of a reader: warns "Invalid <subject> geometry: <line>" when it is so. The shape is kept, for the
    /// user to mend, so the answer is always true.
    bool WarnOfInvalidGeometry(const char* subject, const TextBlock& in) const;

    void OnPublish() override;

private:
    struct CompiledFunction;

    bool ReadObjectLayer(TextBlock& in);
    bool ReadGrading(TextBlock& in);
    void PrepareForUseCommand(KTCommandArgList& call);
    KTString GetGradingFileScript(const FsShape& edited) const;
    void TakeSizesOfProfile();
    FsMaterialTable GetWeights(const ktPlanPoint& point, std::optional<double> y, int mode) const;
    std::optional<double> GetLinearFraction(const ktPlanPoint& point, double y) const;

    std::vector<Dimension> dimensions_;
    bool* flag_ = nullptr;
    std::unique_ptr<FsProfile> profile_;
    mutable std::unique_ptr<CompiledFunction> compiled_;
};
