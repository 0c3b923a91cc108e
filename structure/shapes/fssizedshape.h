#pragma once

#include <optional>

#include "structure/shapes/fsshape.h"

/// A convex shape that is given by its full sizes: the base of the boxes and the ellipses. A body is centred on its y
/// position. The setters of sizes drop the sign, and an expression that gives another value.
class FsSizedShape : public FsShape {
public:
    FsSizedShape();

    double GetSizeZ() const override { return sizeZ; }
    double GetSizeX() const override { return sizeX; }
    double GetSizeY() const override { return Is3D() ? sizeY.GetValue() : 0; }
    void SetSizeZ(double z) override;
    void SetSizeX(double x) override;
    void SetSizeY(double y) override;
    void SetSize2D(double z, double x) override;
    void SetSize3D(double z, double x, double y) override;
    /// Keeps the signs.
    void SetPositionAndSize(double z, double x, double newSizeZ, double newSizeX);
    bool IsResizable() const override { return !(HasGradingProfile() && resizeToGradingFile); }

    double GetDistanceAlong(const ktPlanPoint& point, double angle) const override;
    void IntersectLine(ktLineShapeIntersections& stretches, const ktPlanPoint& point, double angle) const override;
    bool GetYRange(double& bottom, double& top) const override;

    bool IsGeometryValid() const override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

    ktParameter<double> sizeZ = 1.0;
    ktParameter<double> sizeX = 1.0;
    ktParameter<double> sizeY = 1.0;  ///< only of a body

protected:
    /// Where a line enters and leaves the footprint, as distances along it.
    struct Chord {
        double from;
        double to;
    };
    /// Of the line through the point with that unit direction.
    virtual std::optional<Chord> GetChord(const ktPlanPoint& point, const ktPlanPoint& direction) const = 0;
    /// What is left of a chord where `excess + rate * distance` is not above 0.
    static std::optional<Chord> Clip(std::optional<Chord> chord, double excess, double rate);

    /// The type names by which messages call the line of the footprint's sizes, and descriptions and messages sizeY.
    virtual const char* GetFootprintName() const = 0;
    virtual const char* GetBodyName() const { return GetTypeName(); }
    /// The record line of a body that holds sizeY.
    virtual bool WriteHeight(FBuff& out) const;
    virtual bool ReadHeight(TextBlock& in);
    bool HasArea() const;
    /// The sizes of an obsolete shape's outline if that is of this KTShape type, else 1.
    void TakeSizesOf(ktAppPlacedShapeObject& obsolete, int outlineType);

    void OnPublish() override;
};
