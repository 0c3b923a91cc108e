#pragma once

#include <span>
#include <vector>

#include "common/geometry/cmdpoint.h"
#include "common/geometry/shape.h"

class KTCommandArgList;

/// An outline through a list of vertices, closed from the last to the first. What it winds around is inside.
class KTPolygon : public KTShape {
    KT_DECLARE_CLASS(KTPolygon)
public:
    static constexpr std::string_view kKeyword = "POLYGON";

    /// A trapezium that narrows along x.
    KTPolygon();
    explicit KTPolygon(std::span<const PointT<double>> vertices);
    /// Unlike a copy or an assignment, this keeps the expressions of vertices that have no parent.
    void CopyFrom(ktNameSpace* ns, const KTPolygon& other);

    /// The present values.
    std::vector<PointT<double>> GetVertices() const { return {plist.begin(), plist.end()}; }

    void SetParent(KTObject* newParent) override;
    bool operator==(const KTShape& other) const override;
    std::unique_ptr<KTShape> newCopy(ktNameSpace* ns) const override { return NewCopyOf(*this, ns); }
    CheckSum GetCheckSum() const override;
    KTString getDefString() const override;
    KTString getDefStringComment() const override { return "point1x, point1y, point2x, point2y, ..."; }
    /// A failure leaves no vertices.
    bool ParseString(const char* arguments) override;
    /// All three must have the same number of vertices.
    void SetToWeighted(const KTShape& a, const KTShape& b, const WeightType& w) override;
    bool Contains(const PointT<double>& p, double tol, bool& onEdge) const override;
    bool Contains(const PointT<double>& p, double tol) const override;
    /// The right and top sides of the bounding rectangle are outside.
    bool Contains(const PointT<double>& p) const override;
    void getSize(double& width, double& height) const override;
    RectT<double> getBoundingRect() const override;
    RectT<double> getBoundingRectWithPlacement(const KTPlacement& placement) const override;
    double getBoundingCircle() const override;
    /// Not measured: always 0.
    double GetMinLinearDimension() const override { return 0; }
    /// Scales about the origin. An axis along which the polygon has no extent stays as it is.
    void setSize(double width, double height) override;
    /// Moves every edge by d to its right: outwards when the vertices run anticlockwise.
    void Expand(double d) override;
    /// Whole turns give a newCopy.
    std::unique_ptr<KTShape> CreateRotatedShape(double angle) const override;
    bool AreAllParametersValues() const override;

    CMDPointList plist;

protected:
    void OnPublish() override;

private:
    /// A point at the origin, without a parent.
    CMDPoint& AddVertex();
    CMDPoint* InsertPointCommand(KTCommandArgList& call);
    void RemovePointCommand(KTCommandArgList& call);
};

/// Vertices at even angles on the ellipse of the given width and height, anticlockwise.
class KTRegularPolygon : public KTShape {
    KT_DECLARE_CLASS(KTRegularPolygon)
public:
    static constexpr std::string_view kKeyword = "REGPOLY";
    /// The outline of one with more is that of so many, which is its ellipse to nine digits.
    static constexpr int kMostVertices = 100'000;

    explicit KTRegularPolygon(int n = 8) : KTShape(kRegularPolygon), numvertices(n) {}
    void CopyFrom(ktNameSpace* ns, const KTRegularPolygon& other);

    int getNumVertices() const { return numvertices; }
    void setNumVertices(int n) { numvertices = n; }
    double getAngle() const { return angle; }
    void setAngle(double degrees) { angle = degrees; }
    /// The present values.
    std::vector<PointT<double>> GetVertices() const;

    bool operator==(const KTShape& other) const override;
    std::unique_ptr<KTShape> newCopy(ktNameSpace* ns) const override { return NewCopyOf(*this, ns); }
    CheckSum GetCheckSum() const override;
    KTString getDefString() const override;
    KTString getDefStringComment() const override { return "numvertices, angle, width, height"; }
    bool ParseString(const char* arguments) override;
    /// Keeps its own number of vertices.
    void SetToWeighted(const KTShape& a, const KTShape& b, const WeightType& w) override;
    bool Contains(const PointT<double>& p, double tol, bool& onEdge) const override;
    bool Contains(const PointT<double>& p, double tol) const override;
    bool Contains(const PointT<double>& p) const override;
    void getSize(double& w, double& h) const override;
    /// Always holds the origin.
    RectT<double> getBoundingRect() const override;
    RectT<double> getBoundingRectWithPlacement(const KTPlacement& placement) const override;
    double getBoundingCircle() const override;
    double GetMinLinearDimension() const override;
    void setSize(double w, double h) override;
    void Expand(double d) override;
    /// A KTPolygon when width and height differ and the turn is no multiple of 90.
    std::unique_ptr<KTShape> CreateRotatedShape(double turn) const override;
    bool AreAllParametersValues() const override;
    virtual KTString getName() const { return "Regular Polygon"; }

    ktParameter<int> numvertices;
    /// Of the first vertex, in degrees.
    ktParameter<double> angle;
    ktParameter<double> width = 1.0;
    ktParameter<double> height = 1.0;

protected:
    void OnPublish() override;
};
