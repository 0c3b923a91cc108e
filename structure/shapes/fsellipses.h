#pragma once

// The shapes whose footprint is an ellipse or a part of one. Their sizes are the full axes of the uncut ellipsoid,
// their extents those of the footprint.

#include "structure/shapes/fssizedshape.h"

class FsEllipse : public FsSizedShape {
    KT_DECLARE_CLASS(FsEllipse)
public:
    const char* GetTypeName() const override { return "ellipse"; }

    ktPlanRect GetBoundingRectAt(const KTPlacement& placement) const override;
    double GetBoundingRadius() const override;
    bool ContainsLocal(const ktPlanPoint& point, double tolerance) const override;
    double GetSignedDistance(const ktPlanPoint& point) const override;
    std::vector<ktPlanPoint> GetOutline(double step) const override;
    std::unique_ptr<KTShape> NewCoreShape(double step) const override;
    void ConvertFromObsolete(ktAppPlacedShapeObject& obsolete) override;

protected:
    /// Of the ellipse that bounds the footprint.
    virtual ktPlanPoint GetHalfAxes() const { return {GetSizeZ() / 2, GetSizeX() / 2}; }
    virtual bool IsInFootprint(const ktPlanPoint& point) const;
    std::optional<Chord> GetChord(const ktPlanPoint& point, const ktPlanPoint& direction) const override;
    const char* GetFootprintName() const override { return "ellipse"; }
};

class FsEllipsoid : public FsEllipse {
    KT_DECLARE_CLASS(FsEllipsoid)
public:
    const char* GetTypeName() const override { return "ellipsoid"; }
    bool Is3D() const override { return true; }
    bool GetBottomY(const ktPlanPoint& point, double& y) const override;
    bool GetTopY(const ktPlanPoint& point, double& y) const override;

protected:
    const char* GetBodyName() const override { return "ellipsoid"; }
};

/// A lens with its axis in the plan: the part of an ellipsoid from truncationZ on.
class FsTruncatedEllipsoidZX : public FsEllipsoid {
    KT_DECLARE_CLASS(FsTruncatedEllipsoidZX)
public:
    FsTruncatedEllipsoidZX();

    const char* GetTypeName() const override { return "truncated ellipsoid lens"; }
    void SetTruncationZ(double z);

    double GetExtentZ() const override;
    double GetExtentX() const override;
    /// Scales the lens to these extents.
    void SetSize2D(double z, double x) override;
    ktPlanRect GetBoundingRect() const override;
    ktPlanRect GetBoundingRectAt(const KTPlacement& placement) const override;
    double GetSignedDistance(const ktPlanPoint& point) const override;
    std::vector<ktPlanPoint> GetOutline(double step) const override;
    std::unique_ptr<KTShape> NewCoreShape(double step) const override;
    bool GetBottomY(const ktPlanPoint& point, double& y) const override;
    bool GetTopY(const ktPlanPoint& point, double& y) const override;

    bool IsGeometryValid() const override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> truncationZ;

protected:
    bool IsInFootprint(const ktPlanPoint& point) const override;
    std::optional<Chord> GetChord(const ktPlanPoint& point, const ktPlanPoint& direction) const override;
    void OnPublish() override;
};

/// A lens with an upright axis: the part of an ellipsoid above truncationY or, when not upward, below it.
class FsTruncatedEllipsoidY : public FsEllipsoid {
    KT_DECLARE_CLASS(FsTruncatedEllipsoidY)
public:
    FsTruncatedEllipsoidY();

    const char* GetTypeName() const override { return "truncated ellipsoid lens"; }
    void SetUpward(bool up);
    void SetTruncationY(double y);

    double GetExtentZ() const override { return GetSizeZ() * GetFootprintScale(); }
    double GetExtentX() const override { return GetSizeX() * GetFootprintScale(); }
    /// Scales the lens to these extents.
    void SetSize2D(double z, double x) override;
    ktPlanRect GetBoundingRectAt(const KTPlacement& placement) const override;
    bool GetYRange(double& bottom, double& top) const override;
    bool GetBottomY(const ktPlanPoint& point, double& y) const override;
    bool GetTopY(const ktPlanPoint& point, double& y) const override;

    bool IsGeometryValid() const override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    bool upward = true;
    ktParameter<double> truncationY;  ///< from its y position

protected:
    ktPlanPoint GetHalfAxes() const override { return {GetExtentZ() / 2, GetExtentX() / 2}; }
    void OnPublish() override;

private:
    /// 1 while the lens holds the equator.
    double GetFootprintScale() const;
    bool GetHeights(const ktPlanPoint& point, double& bottom, double& top) const;
};
