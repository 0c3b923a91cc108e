#pragma once

#include "common/numbers/ktnumeric.h"
#include "structure/paths/fsstrip.h"

class FsLineContacts;
struct FsCurve;

/// A bend of constant width that leaves its origin along z and turns about the centre (0, radius).
class FsArc : public FsStrip {
    KT_DECLARE_CLASS(FsArc)
public:
    FsArc();

    const char* GetTypeName() const override { return "arc"; }

    /// The angle is kept between 0 and 360, and the width within the diameter.
    void SetRadius(double newRadius);
    void SetArcAngle(double angle);
    void SetRadiusArcAngle(double newRadius, double angle);
    void SetPathWidth(double width);

    double GetInnerRadius() const { return std::abs(radius) - pathWidth / 2; }
    double GetOuterRadius() const { return std::abs(radius) + pathWidth / 2; }
    /// The local point after so many degrees, `across` to the left of the centre line.
    ktPlanPoint GetPointAt(double swept, double across) const;
    bool GetFacet1Corners(ktPlanPoint& upper, ktPlanPoint& lower) const override;
    bool GetFacet2Corners(ktPlanPoint& lower, ktPlanPoint& upper) const override;
    /// The direction in which it runs at an absolute point.
    double GetAngleAt(double z, double x) const override;

    ktPlanRect GetBoundingRect() const override { return GetBoundingRectAt({}); }
    ktPlanRect GetBoundingRectAt(const KTPlacement& placement) const override;
    double GetBoundingRadius() const override;
    /// The tolerance lengthens the arc too, by as many degrees.
    bool ContainsLocal(const ktPlanPoint& point, double tolerance) const override;
    double GetSignedDistance(const ktPlanPoint& point) const override;
    double GetDistanceAlong(const ktPlanPoint& point, double angle) const override;
    void IntersectLine(ktLineShapeIntersections& stretches, const ktPlanPoint& point, double angle) const override;
    std::vector<ktPlanPoint> GetOutline(double step) const override;
    std::vector<ktPlanPoint> GetVisibleOutline(const ktPlanRect& window, double tolerance) const override;

    bool IsGeometryValid() const override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> radius = 2.0;  ///< of the centre line; a negative one turns clockwise
    ktParameter<double> arcAngle = 90.0;
    ktParameter<double> pathWidth = 1.0;

protected:
    void OnPublish() override;

private:
    /// 1 for anticlockwise, else -1.
    double GetSense() const { return radius > 0 ? 1 : -1; }
    bool IsRing() const { return DoubleIsMoreOrEqual(arcAngle, 360, kNoSize); }
    /// How far the arc has turned where it passes a local point: from 0 up to 360.
    double GetSweptAngle(const ktPlanPoint& point) const;
    /// By the angle in radians: the lower one forwards, the upper one backwards.
    std::array<FsCurve, 2> GetEdges() const;
    FsLineContacts GetContacts(const ktPlanPoint& point, double angle) const;
};
