#include "structure/instruments/ktbeamyparameters.h"

#include "structure/instruments/instrumentrecords.h"

KT_IMPLEMENT_CLASS(ktBeamYParameters, ktAppObject)

namespace {

using Beam = ktBeamYParameters;

constexpr ktRecordLine kProfile("intensityprofile gaussianhalfwidthz gaussianhalfwidthx", &Beam::intensityProfile,
                                &Beam::gaussianHalfWidthZ, &Beam::gaussianHalfWidthX);
constexpr ktRecordLine kFront("phasefront", &Beam::phaseFront);
constexpr ktRecordLine kPivot("pivotzalign pivotzoffset pivotxalign pivotxoffset pivotyoffset", &Beam::pivotZAlign,
                              &Beam::pivotZOffset, &Beam::pivotXAlign, &Beam::pivotXOffset, &Beam::pivotYOffset);
constexpr ktRecordLine kTilt("tiltz tiltx", &Beam::tiltZ, &Beam::tiltX);
constexpr ktRecordLine kPlane("refplanepivotdistance refplanerotation", &Beam::refPlanePivotDistance,
                              &Beam::refPlaneRotation);
constexpr ktRecordLine kPolarisation("polarisationtheta polarisationphi", &Beam::polarisationTheta,
                                     &Beam::polarisationPhi);

constexpr ktChoiceField kProfileField{
    "intensity profile",
    {1, Beam::kGaussian},
    Beam::kUniform,
    "intensity profile must be 1 for uniform, 2 for Gaussian\n   reverting to default"};
constexpr ktChoiceField kFrontField{
    "phase front",
    {1, Beam::kCylindrical},
    Beam::kCollimated,
    "phase front must be 1 for collimated, 2 for spherical, 3 for cylindrical\n   reverting to default"};
constexpr const char* kAlignAdvice = "pivot alignment must be 1, 2 or 3\n   reverting to default";
constexpr ktChoiceField kZAlignField{
    "pivot alignment in the z-direction", {1, Beam::kMaximum}, Beam::kCentre, kAlignAdvice};
constexpr ktChoiceField kXAlignField{
    "pivot alignment in the x-direction", {1, Beam::kMaximum}, Beam::kCentre, kAlignAdvice};

/// Empty for a code that has none.
KTString LabelOf(int code, std::initializer_list<const char*> labels) {
    return code >= 1 && code <= std::ssize(labels) ? labels.begin()[code - 1] : "";
}

}  // namespace

KTString ktBeamYParameters::GetSummary() const {
    const KTString profile = LabelOf(intensityProfile, {"Uniform", "Gaussian"});
    const KTString front = LabelOf(phaseFront, {"Collimated", "Spherical", "Cylindrical"});
    return profile + (profile.Empty() || front.Empty() ? "" : " / ") + front;
}

bool ktBeamYParameters::IsExpressionFree() const {
    return AreExpressionFree(*this, kProfile, kPivot, kTilt, kPlane, kPolarisation);
}

void ktBeamYParameters::CopyFrom(const ktAppObject& source, ktCopyMap& map) {
    ktAppObject::CopyFrom(source, map);
    CopyLines(*this, source, kProfile, kFront, kPivot, kTilt, kPlane, kPolarisation);
}

bool ktBeamYParameters::WriteContent(FBuff& out) {
    return WriteLines(out, *this, kProfile, kFront, kPivot, kTilt, kPlane, kPolarisation);
}

bool ktBeamYParameters::ReadContent(TextBlock& in) {
    const auto read = [&](const auto& line) { return line.Read(in, *this, "beam"); };
    if (!read(kProfile)) return false;
    kProfileField.Check(intensityProfile, in, "beam");
    if (!read(kFront)) return false;
    kFrontField.Check(phaseFront, in, "beam");
    if (!read(kPivot)) return false;
    kZAlignField.Check(pivotZAlign, in, "beam");
    kXAlignField.Check(pivotXAlign, in, "beam");
    return read(kTilt) && read(kPlane) && read(kPolarisation);
}

void ktBeamYParameters::OnPublish() {
    ktAppObject::OnPublish();
    const auto alignHelp = [](char axis) {
        return ktFormat(
            "1 to define pivot%coffset relative to the centre of the excitor, 2 relative to the minimum %c-coordinate, "
            "3 relative to the maximum %c-coordinate",
            axis, axis, axis);
    };
    const auto offsetHelp = [](char axis) {
        return ktFormat("position of the beam pivot point relative to the excitor in the %c-direction in ", axis) +
               ktMicronsString;
    };
    ktPublishChoice(*this, "intensityprofile", intensityProfile, kProfileField.codes,
                    "intensity profile in reference plane (1 for uniform, 2 for Gaussian)");
    PublishVar("gaussianhalfwidthz", gaussianHalfWidthZ,
               "Gaussian half-width in the z-direction (ignored if intensityprofile is not Gaussian)");
    PublishVar("gaussianhalfwidthx", gaussianHalfWidthX,
               "Gaussian half-width in the x-direction (ignored if intensityprofile is not Gaussian)");
    ktPublishChoice(*this, "phasefront", phaseFront, kFrontField.codes,
                    "phase front (1 for collimated, 2 for spherical, 3 for cylindrical)");
    ktPublishChoice(*this, "pivotzalign", pivotZAlign, kZAlignField.codes, alignHelp('z'));
    PublishVar("pivotzoffset", pivotZOffset, offsetHelp('z'));
    ktPublishChoice(*this, "pivotxalign", pivotXAlign, kXAlignField.codes, alignHelp('x'));
    PublishVar("pivotxoffset", pivotXOffset, offsetHelp('x'));
    PublishVar("pivotyoffset", pivotYOffset, offsetHelp('y'));
    PublishVar("tiltz", tiltZ, "tilt of the beam axis about the z-axis in degrees");
    PublishVar("tiltx", tiltX, "tilt of the beam axis about the x-axis in degrees");
    PublishVar("refplanepivotdistance", refPlanePivotDistance,
               "distance between the beam pivot point and the point of intersection of the beam axis and the beam "
               "reference plane in " +
                   ktMicronsString);
    PublishVar("refplanerotation", refPlaneRotation,
               "rotation of the beam reference plane about the beam axis with respect to the horizontal in degrees");
    PublishVar("polarisationtheta", polarisationTheta,
               "inclination of the electric field with respect to the z-direction in the beam reference plane in "
               "degrees");
    PublishVar("polarisationphi", polarisationPhi,
               "phase delay of the x-component of the electric field with respect to the z-component in the beam "
               "reference plane in degrees");
}
