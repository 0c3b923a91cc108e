#pragma once

#include <optional>
#include <vector>

#include "structure/shapes/fsshape.h"

class FsLineContacts;

/// A shape of any outline that runs anticlockwise and does not cross itself. Vertices count from 1, and the caller
/// keeps indices in range; only the commands test the result.
class FsPolygon : public FsShape {
    KT_DECLARE_CLASS(FsPolygon)
public:
    struct Vertex {
        ktParameter<double> z, x;
        bool operator==(const Vertex&) const = default;
    };
    static constexpr int kLeastVertices = 3;

    const char* GetTypeName() const override { return "polygon"; }

    // Vertices. Each text is a number or an expression; one that cannot be evaluated is in `error` and changes nothing.

    int GetNumVertices() const override { return static_cast<int>(vertices_.size()); }
    ktPlanPoint GetVertex(int i) const override;
    int GetNumCorners() const override { return GetNumVertices(); }
    ktPlanPoint GetCorner(int i) const override { return GetVertex(i); }
    /// To be changed inside a ktChange. It stays where it is until the number of vertices changes.
    Vertex& GetVertexParameters(int i) { return vertices_.at(i - 1); }
    void SetVertex(int i, const ktPlanPoint& point);
    void SetVertex(int i, const KTString& z, const KTString& x);
    void AddVertex(const ktPlanPoint& point) { InsertVertex(GetNumVertices() + 1, point); }
    void AddVertex(const KTString& z, const KTString& x) { InsertVertex(GetNumVertices() + 1, z, x); }
    void InsertVertex(int i, const ktPlanPoint& point);
    void InsertVertex(int i, const KTString& z, const KTString& x);
    void RemoveVertex(int i);
    void ClearVertices();
    /// Turns a clockwise outline round; vertex 1 stays.
    void MakeAnticlockwise();

    // Geometry

    double GetSizeZ() const override { return GetBoundingRect().Width(); }
    double GetSizeX() const override { return GetBoundingRect().Height(); }
    /// Scales about the origin.
    void SetSize2D(double sizeZ, double sizeX) override;
    void SetOrigin(double z, double x) override;
    bool CanTurnSides() const override { return true; }
    bool MoveSide(int side, const ktPlanPoint& point, double leastSizeZ, double leastSizeX) override;
    bool MoveSideOntoEdge(int side, const ktPlanPoint& point, double edgeAngle, double leastSizeZ,
                          double leastSizeX) override;

    ktPlanRect GetBoundingRect() const override;
    ktPlanRect GetBoundingRectAt(const KTPlacement& placement) const override;
    ktPlanRect GetOutlineRect() const override { return GetValues().rect; }
    ktPlanRect GetOutlineRectAt(const KTPlacement& placement) const override;
    double GetBoundingRadius() const override;
    /// The tolerance does not reach beyond the outline rectangle.
    bool ContainsLocal(const ktPlanPoint& point, double tolerance) const override;
    double GetSignedDistance(const ktPlanPoint& point) const override;
    double GetDistanceAlong(const ktPlanPoint& point, double angle) const override;
    void IntersectLine(ktLineShapeIntersections& stretches, const ktPlanPoint& point, double angle) const override;
    std::vector<ktPlanPoint> GetOutline(double) const override { return GetValues().points; }

    /// One that was made empty can get its first vertices one by one.
    bool ChecksGeometry() const override { return GetNumVertices() >= kLeastVertices; }
    bool IsGeometryValid() const override;
    bool IsExpressionFree() const override;
    std::unique_ptr<ktPlacementSnapshot> SavePlacementSnapshot() override;
    void RestorePlacementSnapshot(const ktPlacementSnapshot& snapshot) override;
    void ConvertFromObsolete(ktAppPlacedShapeObject& obsolete) override;
    void CopyFrom(const ktAppObject& source, ktCopyMap& map) override;
    KTString GetDiffScript(ktAppObject& edited, const ktCopyMap& map) override;
    void OnEvent(ktEvent& event, int datum) override;
    bool WriteContent(FBuff& out) override;
    bool ReadContent(TextBlock& in) override;

protected:
    void OnPublish() override;

private:
    /// The vertices as plain numbers, for the queries that run for every move of the mouse.
    struct Values {
        int changeCount;
        std::vector<ktPlanPoint> points;
        ktPlanRect rect;
    };

    const Values& GetValues() const;
    FsLineContacts GetContacts(const ktPlanPoint& point, double angle) const;
    std::optional<Vertex> ParseVertex(const KTString& z, const KTString& x);
    void CopyVertices(const std::vector<Vertex>& source);
    bool ReadVertices(TextBlock& in, int count);

    std::vector<Vertex> vertices_;
    mutable std::optional<Values> values_;
};
