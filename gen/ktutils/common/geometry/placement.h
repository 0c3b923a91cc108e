#pragma once

#include "common/geometry/transforms.h"
#include "common/parameters/ktparameter.h"

/// Where an object lies in its parent and how it is turned. Every coordinate may be an expression; the transforms
/// follow their values without being told.
class KTPlacement {
public:
    KTPlacement() = default;
    /// (u, v) is the position in the drawing plane.
    KTPlacement(double u, double v, double angle, int xyPlane);
    /// Copies and assignments take the current values and leave the expressions behind.
    KTPlacement(const KTPlacement& other);
    /// The coordinate outside the plane becomes 0.
    KTPlacement& operator=(const KTPlacement& other);
    /// An assignment that re-creates the expressions in `ns`.
    void CopyFrom(ktNameSpace* ns, const KTPlacement& other);

    /// Compares the plane, and the current position and angle in it.
    bool operator==(const KTPlacement& other) const;

    /// The position in the drawing plane.
    PointT<double> GetPlanePosition() const {
        return xyPlane ? PointT<double>(x.GetValue(), y.GetValue()) : PointT<double>(z.GetValue(), x.GetValue());
    }
    /// The transform of ToAbs, for mapping many points with one look at the parameters.
    const ktTransformMatrix& GetToAbsMatrix() const {
        CheckTransformMatrices();
        return toAbsMatrix;
    }
    /// From the object's coordinates to its parent's, and back.
    PointT<double> ToAbs(const PointT<double>& p) const { return GetToAbsMatrix().Multiply(p); }
    PointT<double> ToObj(const PointT<double>& p) const {
        CheckTransformMatrices();
        return toObjMatrix.Multiply(p);
    }

    ktParameter<double> x;
    ktParameter<double> y;
    ktParameter<double> z;
    /// Degrees, anticlockwise.
    ktParameter<double> angle;
    /// The drawing plane's (horizontal, vertical): (x, y) when set, else (z, x) as in the layout editors.
    int xyPlane = 0;

private:
    void CheckTransformMatrices() const {
        const PointT<double> position = GetPlanePosition();
        const double turn = angle.GetValue();
        if (position.x != toAbsMatrix.m02 || position.y != toAbsMatrix.m12 || turn != builtAngle) [[unlikely]] {
            UpdateTransformMatrices(position, turn);
        }
    }
    void UpdateTransformMatrices(const PointT<double>& position, double turn) const;

    mutable double builtAngle = 0;
    mutable ktTransformMatrix toAbsMatrix;
    mutable ktTransformMatrix toObjMatrix;
};
