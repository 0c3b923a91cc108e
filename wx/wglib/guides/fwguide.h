#pragma once

#include "common/containers/arrays.h"
#include "wx/wglib/guides/wguide.h"

/// A circular guide, given by radial layers from the centre, a gaussian mode profile or a spline profile.
class FWGuide : public WGuide {
    KT_DECLARE_CLASS(FWGuide)
public:
    enum Subtype : int { kStepIndex = 0, kGaussian = 1, kSpline = 2 };

    FWGuide();

    int GetKind() const override { return kFibre; }
    /// Also makes the radial profile.
    void SetWavelength(double wavelength, Materbase* database) override;
    void GetSize(double& width, double& height) const override;
    std::vector<const wgBCpars*> GetWalls() const override { return {&bc}; }
    bool AllIsotropic() const override;
    void AppendStructure(CheckSum& sum, int kind) const override;
    bool CheckFormulas() const override;
    std::unique_ptr<wgRixMap> NewRixMap() const override;
    void Clear() override;
    bool ReadTB(TextBlock& block, KTString* matFile = nullptr) override;
    bool WriteTB(TextBlock& block, const KTString* matFile = nullptr) const override;
    void OnCopy(const ktNodeObject& source, ktNodeObjCopyList& list) override;

    double GetOuterRadius() const;
    /// Always above 0.
    double GetAspect() const;
    /// The ring of the radial profile (from 1) at a point of the window; 0 without a profile.
    int FindRing(double x, double y) const;
    /// The layer whose material and marks a ring has.
    const wgLayer& GetRingLayer(int ring) const { return layers[subtype == kStepIndex ? ring : 1]; }

    List<wgLayer> layers;  ///< their sizes are radial widths
    wgBCpars bc{wgBCpars::kMetal};
    /// A Subtype; an int because it is published.
    int subtype = kStepIndex;
    ktParameter<double> gaus_sigma = 1.0;
    ktParameter<double> gaus_neff = 1.0;
    int spline_nseg = 50;
    ktParameter<double> rixbase;
    ktParameter<double> aspect = 1.0;

    // The radial profile: rings 1..nprof from the centre.
    int nprof = 0;
    Array1d<double> profSize;
    Array1d<CStensor> profEps;

protected:
    bool AllRegions(const std::function<bool(const wgRegion&)>& test) const override;
    bool HasValidSizes() const override;
    void OnPublish() override;

private:
    void AllocProfile(int rings);
    void MakeLayerProfile(int rings);
    void MakeSplineProfile();
};
