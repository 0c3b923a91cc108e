#pragma once

#include <array>
#include <vector>

#include "common/containers/points.h"

/// A rotation of the plane (degrees, anticlockwise) followed by a translation: the upper two rows of a homogeneous
/// matrix whose third row is always (0, 0, 1).
class ktTransformMatrix {
public:
    ktTransformMatrix() = default;
    ktTransformMatrix(double angle, double tx, double ty) { Set(angle, tx, ty); }

    /// Quarter turns come out exact.
    void Set(double angle, double tx, double ty);
    void SetInverse(double angle, double tx, double ty);

    /// The transform that applies `other` first, then this one.
    ktTransformMatrix Multiply(const ktTransformMatrix& other) const;
    PointT<double> Multiply(const PointT<double>& p) const {
        return {m00 * p.x + m01 * p.y + m02, m10 * p.x + m11 * p.y + m12};
    }
    /// Where a direction points after the rotation, within half a turn either way.
    double TransformAngleRadians(double angle) const;
    double TransformAngleDegrees(double angle) const;
    bool IsTranslation() const;

    double m00 = 1, m01 = 0, m02 = 0;
    double m10 = 0, m11 = 1, m12 = 0;
};

/// The frames of the nested objects that a drawing pass has descended into. Angles are in degrees.
class ktMatrixStack {
public:
    /// Enters a frame that is turned by `angle` and has its origin at (x, y) of the present one.
    void PushMatrix(double angle, double x, double y);
    /// Ends the program when the stack is empty.
    void PopMatrix();

    /// From the innermost frame to absolute coordinates, and back.
    PointT<double> ToAbs(const PointT<double>& p) const { return IsEmpty() ? p : levels_.back().toAbs.Multiply(p); }
    PointT<double> ToObj(const PointT<double>& p) const { return IsEmpty() ? p : levels_.back().toObj.Multiply(p); }
    double ToAbs(double angle) const;
    double ToObj(double angle) const;

    bool IsEmpty() const { return levels_.empty(); }
    bool IsTranslation() const { return IsEmpty() || levels_.back().toAbs.IsTranslation(); }

private:
    /// A frame combined with all those around it.
    struct Level {
        ktTransformMatrix toAbs;
        ktTransformMatrix toObj;
    };
    std::vector<Level> levels_;
};

/// A point of space in homogeneous form.
template <class T>
struct Point3dT {
    T x{}, y{}, z{}, w{};
    bool operator==(const Point3dT&) const = default;
};

/// A homogeneous transform of space. Angles are in radians.
class ktTransform3dMatrix {
public:
    ktTransform3dMatrix() { loadIdentity(); }

    void loadIdentity();
    void loadScaling(double sx, double sy, double sz);
    void loadTranslation(double tx, double ty, double tz);
    void loadRotationOX(double angle);
    void loadRotationOY(double angle);
    void loadRotationOZ(double angle);

    /// m[row][column]
    std::array<std::array<double, 4>, 4> m;
};

ktTransform3dMatrix operator*(const ktTransform3dMatrix& a, const ktTransform3dMatrix& b);
/// The result is not divided by its w.
Point3dT<double> operator*(const ktTransform3dMatrix& matrix, const Point3dT<double>& p);
