#pragma once

#include <array>
#include <optional>

#include "structure/paths/fsstrip.h"

class FsLineContacts;
struct FsCurve;

/// A strip from (0, 0) to (length, offset). Its width is measured along x and changes linearly; the kinds of path
/// differ in their centre lines alone. Facet angles count from the x axis, anticlockwise.
class FsPath : public FsStrip {
    KT_DECLARE_CLASS(FsPath)
public:
    FsPath();

    const char* GetTypeName() const override { return "path"; }

    /// A facet angle is brought between -90 and 90.
    void SetLengthOffset(double newLength, double newOffset);
    void SetLengthOffsetFacet2Angle(double newLength, double newOffset, double angle);
    void SetPosLengthOffset(double z, double x, double newLength, double newOffset);
    void SetPosLengthOffsetFacet1Angle(double z, double x, double newLength, double newOffset, double angle);
    void SetWidth(double width) { SetWidths(width, width); }
    void SetWidths(double atEnd1, double atEnd2);
    void SetWidth1(double width);
    void SetWidth2(double width);
    void SetFacet1Angle(double angle);
    void SetFacet2Angle(double angle);

    /// The x of the centre line, and the width, at a local z. Both are 1 for a path without length.
    double GetCentreY(double z) const;
    double GetWidthAt(double z) const;
    bool GetFacet1Corners(ktPlanPoint& upper, ktPlanPoint& lower) const override;
    bool GetFacet2Corners(ktPlanPoint& lower, ktPlanPoint& upper) const override;

    ktPlanRect GetBoundingRect() const override;
    double GetBoundingRadius() const override;
    bool ContainsLocal(const ktPlanPoint& point, double tolerance) const override;
    double GetSignedDistance(const ktPlanPoint& point) const override;
    double GetDistanceAlong(const ktPlanPoint& point, double angle) const override;
    void IntersectLine(ktLineShapeIntersections& stretches, const ktPlanPoint& point, double angle) const override;
    std::vector<ktPlanPoint> GetOutline(double step) const override;
    std::vector<ktPlanPoint> GetVisibleOutline(const ktPlanRect& window, double tolerance) const override;

    bool IsGeometryValid() const override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> length = 1.0;
    ktParameter<double> offset;
    ktParameter<double> width1 = 1.0;
    ktParameter<double> width2 = 1.0;
    ktParameter<double> facet1Angle;
    ktParameter<double> facet2Angle;

protected:
    /// The centre line of a path with length and offset 1, and the largest size of its second derivative.
    virtual double GetRise(double fraction) const = 0;
    virtual double GetLargestBend() const = 0;

    void OnPublish() override;

private:
    enum Edge { kLower = -1, kUpper = 1 };
    /// What is searched for once, and kept while the six values stay.
    struct Layout {
        std::array<double, 6> values;
        std::optional<ktPlanPoint> lower1, lower2, upper2, upper1;
        std::optional<ktPlanRect> bounds;

        bool IsComplete() const { return lower1 && lower2 && upper2 && upper1; }
    };

    double GetEdgeAt(Edge edge, double z) const { return GetCentreY(z) + static_cast<int>(edge) * GetWidthAt(z) / 2; }
    std::optional<ktPlanPoint> FindCorner(double endZ, double facetAngle, Edge edge) const;
    Layout& GetLayout() const;
    /// The lower one forwards, the upper one backwards. The layout must be complete.
    std::array<FsCurve, 2> GetEdges() const;
    FsLineContacts GetContacts(const ktPlanPoint& point, double angle) const;

    mutable std::optional<Layout> layout_;
};

class FsLinearPath : public FsPath {
    KT_DECLARE_CLASS(FsLinearPath)
public:
    const char* GetTypeName() const override { return "linear path"; }
    ktPlanRect GetBoundingRectAt(const KTPlacement& placement) const override;
    /// The four corners, whatever the step.
    std::vector<ktPlanPoint> GetOutline(double) const override { return FsPath::GetOutline(0); }

private:
    double GetRise(double fraction) const override { return fraction; }
    double GetLargestBend() const override { return 0; }
};

/// An S-bend: half a period of a cosine.
class FsSinusoidalPath : public FsPath {
    KT_DECLARE_CLASS(FsSinusoidalPath)
public:
    const char* GetTypeName() const override { return "sinusoidal path"; }

private:
    double GetRise(double fraction) const override;
    double GetLargestBend() const override;
};

class FsParabolicPath : public FsPath {
    KT_DECLARE_CLASS(FsParabolicPath)
public:
    const char* GetTypeName() const override { return "parabolic path"; }

private:
    double GetRise(double fraction) const override { return fraction * fraction; }
    double GetLargestBend() const override { return 2; }
};
