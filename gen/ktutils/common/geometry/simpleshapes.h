#pragma once

#include "common/geometry/shape.h"
#include "common/parameters/ktparameter.h"

/// What the rectangle and the ellipse share: a width and a height, centred on the origin. Neither is kept positive.
class KTCentredShape : public KTShape {
public:
    bool operator==(const KTShape& other) const override;
    CheckSum GetCheckSum() const override;
    KTString getDefString() const override;
    KTString getDefStringComment() const override { return "width, height"; }
    bool ParseString(const char* arguments) override;
    void SetToWeighted(const KTShape& a, const KTShape& b, const WeightType& w) override;
    void getSize(double& w, double& h) const override;
    RectT<double> getBoundingRect() const override;
    double GetMinLinearDimension() const override;
    void setSize(double w, double h) override;
    void Expand(double d) override;
    bool AreAllParametersValues() const override { return width.IsValue() && height.IsValue(); }

    ktParameter<double> width;
    ktParameter<double> height;

protected:
    KTCentredShape(Type type, double w, double h) : KTShape(type), width(w), height(h) {}

    void CopyFrom(ktNameSpace* ns, const KTCentredShape& other);
    void OnPublish() override;
    /// The upper right corner of the bounding rectangle.
    PointT<double> GetHalfSize() const { return {width.GetValue() / 2, height.GetValue() / 2}; }

private:
    virtual std::string_view GetKeyword() const = 0;
    /// What messages and help texts call the shape.
    virtual const char* GetNoun() const = 0;
};

/// An axis-parallel rectangle; its edges belong to it.
class KTRectangle : public KTCentredShape {
    KT_DECLARE_CLASS(KTRectangle)
public:
    static constexpr std::string_view kKeyword = "RECTANGLE";

    KTRectangle() : KTRectangle(1, 1) {}
    KTRectangle(double w, double h) : KTCentredShape(kRectangle, w, h) {}
    void CopyFrom(ktNameSpace* ns, const KTRectangle& other) { KTCentredShape::CopyFrom(ns, other); }

    std::unique_ptr<KTShape> newCopy(ktNameSpace* ns) const override { return NewCopyOf(*this, ns); }
    bool Contains(const PointT<double>& p, double tol, bool& onEdge) const override;
    bool Contains(const PointT<double>& p, double tol) const override;
    bool Contains(const PointT<double>& p) const override;
    RectT<double> getBoundingRectWithPlacement(const KTPlacement& placement) const override;
    double getBoundingCircle() const override;
    /// A polygon unless the angle is a multiple of 90.
    std::unique_ptr<KTShape> CreateRotatedShape(double angle) const override;

private:
    std::string_view GetKeyword() const override { return kKeyword; }
    const char* GetNoun() const override { return "rectangle"; }
};

/// An axis-parallel ellipse; without width or height it contains nothing.
class KTEllipse : public KTCentredShape {
    KT_DECLARE_CLASS(KTEllipse)
public:
    static constexpr std::string_view kKeyword = "ELLIPSE";

    KTEllipse() : KTEllipse(1, 1) {}
    KTEllipse(double w, double h) : KTCentredShape(kEllipse, w, h) {}
    void CopyFrom(ktNameSpace* ns, const KTEllipse& other) { KTCentredShape::CopyFrom(ns, other); }

    std::unique_ptr<KTShape> newCopy(ktNameSpace* ns) const override { return NewCopyOf(*this, ns); }
    /// The tolerance is measured along x and along y.
    bool Contains(const PointT<double>& p, double tol, bool& onEdge) const override;
    bool Contains(const PointT<double>& p, double tol) const override;
    bool Contains(const PointT<double>& p) const override;
    RectT<double> getBoundingRectWithPlacement(const KTPlacement& placement) const override;
    double getBoundingCircle() const override;
    /// Null unless it is a circle or the angle is a multiple of 90.
    std::unique_ptr<KTShape> CreateRotatedShape(double angle) const override;

private:
    std::string_view GetKeyword() const override { return kKeyword; }
    const char* GetNoun() const override { return "ellipse"; }
};
