#pragma once

#include "common/containers/list.h"
#include "common/containers/points.h"
#include "common/objects/ktobject.h"
#include "common/parameters/ktparameter.h"

/// A point that scripts can reach. Its coordinates may be expressions in its parent's name space.
class CMDPoint : public KTObject {
    KT_DECLARE_CLASS(CMDPoint)
public:
    CMDPoint() = default;
    CMDPoint(double x, double y) : x(x), y(y) {}
    CMDPoint(const PointT<double>& p) : CMDPoint(p.x, p.y) {}
    CMDPoint(const CMDPoint& other) : CMDPoint(other.parent, other) {}
    CMDPoint(KTObject* parent, const CMDPoint& other) : KTObject(), parent(parent) { *this = other; }
    /// Keeps the parent and re-creates the expressions in its name space; without a parent it takes their values.
    CMDPoint& operator=(const CMDPoint& other);
    void CopyFrom(ktNameSpace* ns, const CMDPoint& other);

    PointT<double> GetPoint() const { return {x.GetValue(), y.GetValue()}; }
    operator PointT<double>() const { return GetPoint(); }
    /// Leaves constants.
    void SetPoint(const PointT<double>& p) {
        x = p.x;
        y = p.y;
    }

    void SetParent(KTObject* newParent) { parent = newParent; }
    KTObject* GetParent() const { return parent; }
    ktNameSpace* GetNameSpace() override { return parent ? parent->GetNameSpace() : nullptr; }
    /// Equal constants and expressions of equal text.
    bool EqualsTo(const KTObject& other) const override;

    ktParameter<double> x;
    ktParameter<double> y;
    /// The owner; may be null.
    KTObject* parent = nullptr;

protected:
    void OnPublish() override;
};

/// A list of vertices that hands its parent to the points put into it, so that they keep their expressions.
class CMDPointList : public List<CMDPoint> {
public:
    /// Also of the points that are in the list already.
    void SetParent(KTObject* newParent);

    void insert(int index, const CMDPoint& point) { List::insert(index, CMDPoint(parent, point)); }
    /// Inserts at the cursor.
    void insert(const CMDPoint& point) { List::insert(CMDPoint(parent, point)); }
    void append(const CMDPoint& point) { insert(size() + 1, point); }

    KTObject* parent = nullptr;
};
