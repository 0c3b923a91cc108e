#pragma once

// The shapes whose footprint is a rectangle or a right-angled triangle.

#include "structure/shapes/fssizedshape.h"

/// Centred on its position. Corner 1 is the lower left one; corners and sides go round anticlockwise.
class FsRectangle : public FsSizedShape {
    KT_DECLARE_CLASS(FsRectangle)
public:
    const char* GetTypeName() const override { return "rectangle"; }

    bool ContainsLocal(const ktPlanPoint& point, double tolerance) const override;
    double GetSignedDistance(const ktPlanPoint& point) const override;
    int GetNumCorners() const override { return 4; }
    ktPlanPoint GetCorner(int i) const override;
    bool MoveSide(int side, const ktPlanPoint& point, double leastSizeZ, double leastSizeX) override;
    std::vector<ktPlanPoint> GetOutline(double step) const override;
    std::unique_ptr<KTShape> NewCoreShape(double step) const override;
    void ConvertFromObsolete(ktAppPlacedShapeObject& obsolete) override;

protected:
    std::optional<Chord> GetChord(const ktPlanPoint& point, const ktPlanPoint& direction) const override;
    const char* GetFootprintName() const override { return "rectangle"; }
};

class FsCuboid : public FsRectangle {
    KT_DECLARE_CLASS(FsCuboid)
public:
    const char* GetTypeName() const override { return "cuboid"; }
    bool Is3D() const override { return true; }
    bool GetBottomY(const ktPlanPoint& point, double& y) const override;
    bool GetTopY(const ktPlanPoint& point, double& y) const override;
};

/// Its axis lies along its z; across it, it is an ellipse.
class FsCylinder : public FsRectangle {
    KT_DECLARE_CLASS(FsCylinder)
public:
    const char* GetTypeName() const override { return "cylinder"; }
    bool Is3D() const override { return true; }
    bool GetBottomY(const ktPlanPoint& point, double& y) const override;
    bool GetTopY(const ktPlanPoint& point, double& y) const override;
};

/// A body that rises from a flat face to an apex, which points up or down.
class FsPointedBox : public FsRectangle {
public:
    FsPointedBox() { AdoptFlag(upward); }

    void SetUpward(bool up);
    bool Is3D() const override { return true; }
    bool GetBottomY(const ktPlanPoint& point, double& y) const override;
    bool GetTopY(const ktPlanPoint& point, double& y) const override;

    bool upward = true;

protected:
    /// At a point of the footprint: from 0 at the flat face to 1 at the apex.
    virtual double GetRise(const ktPlanPoint& point) const = 0;
    virtual const char* GetNameOfPointedPart() const = 0;
    bool WriteHeight(FBuff& out) const override;
    bool ReadHeight(TextBlock& in) override;
    void OnPublish() override;
};

/// A wedge along its z, thickest at its largest x.
class FsRightPrism : public FsPointedBox {
    KT_DECLARE_CLASS(FsRightPrism)
public:
    const char* GetTypeName() const override { return "right-angled triangular prism"; }

private:
    double GetRise(const ktPlanPoint& point) const override;
    const char* GetNameOfPointedPart() const override { return "right-angled triangle"; }
};

class FsPyramid : public FsPointedBox {
    KT_DECLARE_CLASS(FsPyramid)
public:
    const char* GetTypeName() const override { return "pyramid"; }

private:
    double GetRise(const ktPlanPoint& point) const override;
    const char* GetNameOfPointedPart() const override { return "pyramid"; }
};

/// The right angle, corner 1, lies at its position; corner 2 lies on its z axis and corner 3 on its x axis. It counts
/// no corners, since its sides cannot be moved one by one.
class FsRightTriangle : public FsSizedShape {
    KT_DECLARE_CLASS(FsRightTriangle)
public:
    const char* GetTypeName() const override { return "right-angled triangle"; }

    ktPlanRect GetBoundingRect() const override { return {0, sizeX, sizeZ, 0}; }
    ktPlanRect GetBoundingRectAt(const KTPlacement& placement) const override;
    double GetBoundingRadius() const override;
    bool ContainsLocal(const ktPlanPoint& point, double tolerance) const override;
    double GetSignedDistance(const ktPlanPoint& point) const override;
    ktPlanPoint GetCorner(int i) const override;
    std::vector<ktPlanPoint> GetOutline(double step) const override;

private:
    std::optional<Chord> GetChord(const ktPlanPoint& point, const ktPlanPoint& direction) const override;
    const char* GetFootprintName() const override { return GetTypeName(); }
};
