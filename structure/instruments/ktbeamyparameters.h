#pragma once

#include "common/parameters/ktparameter.h"
#include "editor/objects/ktappobject.h"

/// The beam of a beam excitor. Lengths are in um, angles in degrees. Change the fields inside a ktChange.
class ktBeamYParameters : public ktAppObject {
    KT_DECLARE_CLASS(ktBeamYParameters)
public:
    enum IntensityProfile : int { kUniform = 1, kGaussian };
    enum PhaseFront : int { kCollimated = 1, kSpherical, kCylindrical };
    /// The place on the excitor from which an offset of the pivot counts.
    enum PivotAlign : int { kCentre = 1, kMinimum, kMaximum };

    const char* GetTypeName() const override { return "beam parameters"; }
    /// Such as "Gaussian / Spherical".
    KTString GetSummary() const;

    bool IsExpressionFree() const override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    int intensityProfile = kUniform;
    ktParameter<double> gaussianHalfWidthZ = 1.0, gaussianHalfWidthX = 1.0;
    int phaseFront = kCollimated;
    // The point about which the beam is tilted
    int pivotZAlign = kCentre, pivotXAlign = kCentre;
    ktParameter<double> pivotZOffset, pivotXOffset, pivotYOffset;
    ktParameter<double> tiltZ, tiltX;
    // The plane across the beam in which profile and polarisation are given
    ktParameter<double> refPlanePivotDistance = 1.0, refPlaneRotation;
    ktParameter<double> polarisationTheta;  ///< of the electric field against z
    ktParameter<double> polarisationPhi;    ///< the delay of its x component behind its z component

protected:
    void OnPublish() override;
};
