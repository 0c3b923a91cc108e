#pragma once

#include <span>

#include "common/geometry/shape.h"
#include "editor/placed/ktappplacedobject.h"

/// Holds the core shape of a placed object. Vertices count from 1; only those of a polygon can be changed.
class ktAppShapeObject {
public:
    explicit ktAppShapeObject(ktAppPlacedObject& owner) : owner_(owner) {}

    KTShape* GetShape() const { return shape_.get(); }
    void SetShape(std::unique_ptr<KTShape> shape);

    /// Those of a polygon, or the corners of a rectangle; else none.
    std::vector<ktPlanPoint> GetVertices() const;
    int GetNumVertices() const { return static_cast<int>(GetVertices().size()); }
    ktPlanPoint GetVertex(int i) const;
    void SetVertex(int i, const ktPlanPoint& point);
    void InsertVertex(int i, const ktPlanPoint& point);
    void RemoveVertex(int i);

private:
    ktAppPlacedObject& owner_;
    std::unique_ptr<KTShape> shape_;
};

/// At least three vertices, and no two sides that cross.
bool ktIsOutlineValid(std::span<const ktPlanPoint> vertices);
/// The ends of a side (from 1) that is laid through the point at an angle [degrees], sliding along the sides before
/// and behind it. Nothing when one of these is parallel to it, or the outline would not be valid.
std::optional<std::array<ktPlanPoint, 2>> ktSlideSide(std::vector<ktPlanPoint> vertices, int side,
                                                      const ktPlanPoint& point, double angle);

/// A placed object whose outline is a core shape.
class ktAppPlacedShapeObject : public ktAppPlacedObject {
    KT_DECLARE_CLASS(ktAppPlacedShapeObject)
public:
    /// A square of 1 um.
    ktAppPlacedShapeObject();

    const char* GetTypeName() const override { return "shape"; }
    ktAppShapeObject& GetShapeObject() { return shape_; }

    double GetSizeZ() const override;
    double GetSizeX() const override;
    void SetSize2D(double sizeZ, double sizeX) override;
    ktPlanRect GetBoundingRect() const override;
    ktPlanRect GetBoundingRectAt(const KTPlacement& placement) const override;
    ktPlanRect GetOutlineRect() const override { return GetOutlineRectAt({}); }
    ktPlanRect GetOutlineRectAt(const KTPlacement& placement) const override;
    double GetBoundingRadius() const override { return Shape().getBoundingCircle(); }
    bool ContainsLocal(const ktPlanPoint& point, double tolerance) const override {
        return Shape().Contains(point, tolerance);
    }
    std::vector<ktPlanPoint> GetOutline(double step) const override;
    std::unique_ptr<KTShape> NewCoreShape(double step) const override;

    int GetNumCorners() const override { return shape_.GetNumVertices(); }
    ktPlanPoint GetCorner(int i) const override { return shape_.GetVertex(i); }
    int GetNumVertices() const override { return IsPolygon() ? GetNumCorners() : 0; }
    ktPlanPoint GetVertex(int i) const override { return shape_.GetVertex(i); }
    bool CanTurnSides() const override { return IsPolygon(); }
    bool MoveSide(int side, const ktPlanPoint& point, double leastSizeZ, double leastSizeX) override;
    bool MoveSideOntoEdge(int side, const ktPlanPoint& point, double edgeAngle, double leastSizeZ,
                          double leastSizeX) override;
    void SetOrigin(double z, double x) override;

    bool ChecksGeometry() const override { return true; }
    bool IsGeometryValid() const override;
    bool IsExpressionFree() const override;
    std::unique_ptr<ktPlacementSnapshot> SavePlacementSnapshot() override;
    void RestorePlacementSnapshot(const ktPlacementSnapshot& snapshot) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    void OnPublish() override;

private:
    KTShape& Shape() const { return *shape_.GetShape(); }
    bool IsPolygon() const { return Shape().type == KTShape::kPolygon; }
    void MoveRectangleSide(int side, const ktPlanPoint& localPoint, double leastSizeZ, double leastSizeX);

    ktAppShapeObject shape_{*this};
};

/// A placed polygon, for previews.
class ktEditablePolygon : public ktAppPlacedShapeObject {
    KT_DECLARE_CLASS(ktEditablePolygon)
public:
    ktEditablePolygon();
    const char* GetTypeName() const override { return "polygon"; }
};
