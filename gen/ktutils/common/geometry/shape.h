#pragma once

// A `ktNameSpace*` given to a copying operation may be one of the markers kQueryNameSpace ("keep the present one")
// and kNoNameSpace. Expressions are re-created in an actual name space; without one the copy takes their values.

#include <memory>

#include "common/containers/points.h"
#include "common/geometry/weighttype.h"
#include "common/objects/ktchecksum.h"
#include "common/objects/ktobject.h"
#include "common/text/ktstring.h"

class KTPlacement;

/// An outline in its own coordinates. Its sizes may be expressions, which are evaluated at every use.
class KTShape : public KTObject {
    KT_DECLARE_CLASS(KTShape)
public:
    enum Type { kNoType = -1, kRectangle, kEllipse, kPolygon, kRegularPolygon };

    explicit KTShape(int type = kNoType) : type(type) {}
    KTShape(const KTShape&) = default;
    /// Keeps the parent.
    KTShape& operator=(const KTShape& other);

    /// Reads a definition text such as RECTANGLE(2,"w/2") and ignores what follows it. Null for an unknown keyword
    /// and, after a SyntaxErr, for wrong arguments.
    static std::unique_ptr<KTShape> ParseShape(ktNameSpace* ns, const char* text);
    static std::unique_ptr<KTShape> ParseShape(const char* text) { return ParseShape(nullptr, text); }
    static void WriteShape(const KTShape& shape, KTString& out) { out = shape.getDefString(); }

    /// The parent's, when there is a parent.
    ktNameSpace* GetNameSpace() override { return parent ? parent->GetNameSpace() : nameSpace; }
    virtual void SetParent(KTObject* newParent) { parent = newParent; }

    /// The same kind, with equal constants and expressions of equal text.
    virtual bool operator==(const KTShape& other) const = 0;
    /// The copy has the same parent. With a marker for `ns` it is made of constants.
    virtual std::unique_ptr<KTShape> newCopy(ktNameSpace* ns) const = 0;
    /// Of the kind and the present values.
    virtual CheckSum GetCheckSum() const = 0;

    virtual KTString getDefString() const = 0;
    /// Names the arguments of the definition text.
    virtual KTString getDefStringComment() const = 0;
    /// Reads what stands between the parentheses of a definition text; reports through SyntaxErr.
    virtual bool ParseString(const char* arguments) = 0;

    /// Becomes a blend of two shapes of its own kind; any others are an `error` and change nothing.
    virtual void SetToWeighted(const KTShape& a, const KTShape& b, const WeightType& w) = 0;

    /// Points within `tol` of the outline count as inside and on the edge; a negative `tol` allows for rounding only.
    virtual bool Contains(const PointT<double>& p, double tol, bool& onEdge) const = 0;
    virtual bool Contains(const PointT<double>& p, double tol) const = 0;
    virtual bool Contains(const PointT<double>& p) const = 0;

    virtual void getSize(double& width, double& height) const = 0;
    void getBounds(double& width, double& height) const { getSize(width, height); }
    virtual RectT<double> getBoundingRect() const = 0;
    /// In the parent's coordinates; it always holds the placement's position.
    virtual RectT<double> getBoundingRectWithPlacement(const KTPlacement& placement) const = 0;
    /// The radius of the circle about the origin that holds the shape.
    virtual double getBoundingCircle() const = 0;
    virtual double GetMinLinearDimension() const = 0;

    /// These three leave constants.
    virtual void setSize(double width, double height) = 0;
    virtual void Expand(double d) = 0;
    virtual void Contract(double d) { Expand(-d); }

    /// The shape turned anticlockwise about the origin by so many degrees; it may be of another kind. Null when no
    /// kind can hold it.
    virtual std::unique_ptr<KTShape> CreateRotatedShape(double angle) const = 0;
    virtual bool AreAllParametersValues() const = 0;

    /// One of Type; an int because it is published.
    int type;
    /// The owner; may be null.
    KTObject* parent = nullptr;

protected:
    void OnPublish() override;

    /// A checksum that holds the class's name.
    CheckSum StartCheckSum() const;

    /// The body of every newCopy.
    template <class Shape>
    static std::unique_ptr<KTShape> NewCopyOf(const Shape& original, ktNameSpace* ns) {
        auto copy = std::make_unique<Shape>();
        copy->CopyFrom(ns, original);
        copy->SetParent(original.parent);
        return copy;
    }
};

/// Owns at most one shape, and knows the name space of its expressions.
class KTShapeContainer {
public:
    KTShapeContainer() = default;
    KTShapeContainer(const KTShapeContainer& other) { *this = other; }
    /// Takes the other's name space too.
    KTShapeContainer& operator=(const KTShapeContainer& other);
    void CopyFrom(ktNameSpace* ns, const KTShapeContainer& other);

    /// Holds a copy that has no parent.
    void SetShape(const KTShape& shape);
    /// Holds the shape of a definition text and returns the length of that definition. A wrong one is reported in the
    /// message window, gives 0 and leaves the holder empty.
    int SetShape(ktNameSpace* ns, const char* text);
    /// Null when empty.
    KTShape* GetShape() const { return shape_.get(); }

    /// For the shapes to come; the one held stays as it is.
    void SetNameSpace(ktNameSpace* ns) { nameSpace_ = ns; }

private:
    std::unique_ptr<KTShape> shape_;
    ktNameSpace* nameSpace_ = nullptr;
};
