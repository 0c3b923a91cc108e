/*
 * Builds, combines and applies homogeneous transforms of the plane and of space. Each level of the
 * matrix stack holds a forward and an inverse matrix already combined with the outer levels, so a
 * conversion needs just the innermost one. Plane matrices are set from degrees, spatial rotations
 * from radians; in both, a product applies its right-hand factor first.
 */
#include "common/geometry/transforms.h"

#include "common/errors/kterror.h"
#include "common/geometry/vectors.h"
#include "common/numbers/ktnumeric.h"

namespace {

// In doubles the cosine of a right angle comes out near 6e-17; clearing such remnants keeps
// axis-parallel edges exactly parallel.
double WithoutRoundingError(double sineOrCosine) {
    return std::abs(sineOrCosine) < 1e-15 ? 0 : sineOrCosine;
}

/// The rotation that turns the axis `from` towards the axis `to`.
void LoadRotation(ktTransform3dMatrix& matrix, int from, int to, double angle) {
    matrix.loadIdentity();
    matrix.m[from][from] = matrix.m[to][to] = std::cos(angle);
    matrix.m[to][from] = std::sin(angle);
    matrix.m[from][to] = -matrix.m[to][from];
}

// Unscoped, so that the names serve directly as array indices.
enum Axis { X, Y, Z, W };

}  // namespace

void ktTransformMatrix::Set(double angle, double tx, double ty) {
    const PointT<double> turned = ktPolarToCartesian(1, ktDegreesToRadians(angle));
    // A turn of 90 with an offset of (5, 0) takes (1, 0) to (5, 1).
    m00 = m11 = WithoutRoundingError(turned.x);
    m10 = WithoutRoundingError(turned.y);
    m01 = -m10;
    m02 = tx;
    m12 = ty;
}

void ktTransformMatrix::SetInverse(double angle, double tx, double ty) {
    const auto [cosine, sine] = ktPolarToCartesian(1, ktDegreesToRadians(angle));
    m00 = m11 = cosine;
    m01 = sine;
    m10 = -sine;
    // The inverse takes the offset away before turning back, so the offset itself has to be
    // turned: for 90 and (5, 0), the point (5, 1) returns to (1, 0).
    m02 = -cosine * tx - sine * ty;
    m12 = sine * tx - cosine * ty;
}

ktTransformMatrix ktTransformMatrix::Multiply(const ktTransformMatrix& other) const {
    ktTransformMatrix product;
    product.m00 = m00 * other.m00 + m01 * other.m10;
    product.m01 = m00 * other.m01 + m01 * other.m11;
    product.m02 = m00 * other.m02 + m01 * other.m12 + m02;
    product.m10 = m10 * other.m00 + m11 * other.m10;
    product.m11 = m10 * other.m01 + m11 * other.m11;
    product.m12 = m10 * other.m02 + m11 * other.m12 + m12;
    return product;
}

double ktTransformMatrix::TransformAngleRadians(double angle) const {
    const auto [cosine, sine] = ktPolarToCartesian(1, angle);
    // The offset is left out because a direction has no position. The angle is rebuilt from the
    // turned vector, so 270 under the identity comes back as about -90.
    return ktGetAngleRadians(PointT<double>(m00 * cosine + m01 * sine, m10 * cosine + m11 * sine));
}

double ktTransformMatrix::TransformAngleDegrees(double angle) const {
    return ktRadiansToDegrees(TransformAngleRadians(ktDegreesToRadians(angle)));
}

bool ktTransformMatrix::IsTranslation() const {
    return DoublesAreEqual(m00, 1) && DoublesAreEqual(m11, 1) && DoubleIsZero(m01) && DoubleIsZero(m10);
}

void ktMatrixStack::PushMatrix(double angle, double x, double y) {
    Level level;
    level.toAbs.Set(angle, x, y);
    level.toObj.SetInverse(angle, x, y);
    if (!IsEmpty()) {
        const Level& outer = levels_.back();
        // Going out, the inner frame applies first; coming in, the outer one is undone first,
        // hence the opposite order. Both products are formed before level is overwritten.
        level = {outer.toAbs.Multiply(level.toAbs), level.toObj.Multiply(outer.toObj)};
    }
    levels_.push_back(level);
}

void ktMatrixStack::PopMatrix() {
    if (IsEmpty()) exitfn(1, "error in List::erase: index %d out of bounds", 0);
    levels_.pop_back();
}

double ktMatrixStack::ToAbs(double angle) const {
    // With no frame the angle passes through as given, not brought within half a turn.
    return IsEmpty() ? angle : levels_.back().toAbs.TransformAngleDegrees(angle);
}

double ktMatrixStack::ToObj(double angle) const {
    return IsEmpty() ? angle : levels_.back().toObj.TransformAngleDegrees(angle);
}

void ktTransform3dMatrix::loadIdentity() {
    loadScaling(1, 1, 1);
}

void ktTransform3dMatrix::loadScaling(double sx, double sy, double sz) {
    m = {{{sx, 0, 0, 0}, {0, sy, 0, 0}, {0, 0, sz, 0}, {0, 0, 0, 1}}};
}

void ktTransform3dMatrix::loadTranslation(double tx, double ty, double tz) {
    // The offsets are multiplied by w, so a point whose w is 0 does not move.
    m = {{{1, 0, 0, tx}, {0, 1, 0, ty}, {0, 0, 1, tz}, {0, 0, 0, 1}}};
}

void ktTransform3dMatrix::loadRotationOX(double angle) {
    LoadRotation(*this, Y, Z, angle);
}

void ktTransform3dMatrix::loadRotationOY(double angle) {
    // Z before X keeps the cyclic order of the axes; exchanging them would reverse the turn.
    LoadRotation(*this, Z, X, angle);
}

void ktTransform3dMatrix::loadRotationOZ(double angle) {
    LoadRotation(*this, X, Y, angle);
}

ktTransform3dMatrix operator*(const ktTransform3dMatrix& a, const ktTransform3dMatrix& b) {
    ktTransform3dMatrix product;
    for (const Axis column : {X, Y, Z, W}) {
        // Each column of the product is the matching column of b transformed by a.
        const auto [x, y, z, w] = a * Point3dT<double>{b.m[X][column], b.m[Y][column], b.m[Z][column], b.m[W][column]};
        product.m[X][column] = x;
        product.m[Y][column] = y;
        product.m[Z][column] = z;
        product.m[W][column] = w;
    }
    return product;
}

Point3dT<double> operator*(const ktTransform3dMatrix& matrix, const Point3dT<double>& p) {
    const auto row = [&](Axis axis) {
        const std::array<double, 4>& entries = matrix.m[axis];
        return entries[X] * p.x + entries[Y] * p.y + entries[Z] * p.z + entries[W] * p.w;
    };
    return {row(X), row(Y), row(Z), row(W)};
}
