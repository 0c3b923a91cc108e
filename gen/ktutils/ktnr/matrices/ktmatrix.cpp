#include "ktnr/matrices/ktmatrix.h"

#include "ktnr/matrices/elementwise.h"
#include "ktnr/matrices/ktml.h"

using namespace elementwise;

namespace {

template <class T>
void RequireSquare(const Matrix<T>& a) {
    if (!a.alloced()) exitfn("code error 1 in inv(Smatrix)", 1);
    if (a.rows() != a.cols()) exitfn("code error 2 in inv(Matrix)", 1);
}

template <class T>
Matrix<T> InvertDiagonal(Matrix<T> a) {
    bool singular = false;
    bool finite = true;
    for (int k = 1; k <= a.rows(); ++k) {
        T& element = a[k][k];
        singular = singular || element == T{};
        const T reciprocal = 1.0 / element;
        finite = finite && std::isfinite(RoughSize(element * reciprocal));
        element = reciprocal;
    }
    if (!finite) error.set(singular ? "tried inverting singular matrix!\n" : "math overflow while inverting matrix!\n");
    return a;
}

template <class T>
bool IsSquareDiagonal(const Matrix<T>& a) {
    return a.type == kMatrixDiagonal && a.rows() == a.cols();
}

/// Multiplies each element (i, j) by factor(i, j); zeros stay, and so does the type.
template <class T>
Matrix<T> Scaled(Matrix<T> a, auto factor) {
    const int type = a.type;
    for (int i = 1; i <= a.rows(); ++i) {
        T* row = a[i];
        if (type == kMatrixDiagonal && i <= a.cols()) row[i] *= factor(i, i);
        if (type == kMatrixDiagonal) continue;
        for (int j = 1; j <= a.cols(); ++j) row[j] *= factor(i, j);
    }
    a.type = type;
    return a;
}

int TypeOfProduct(int a, int b) {
    if (a == kMatrixDiagonal) return b;
    if (b == kMatrixDiagonal) return a;
    return a == b ? a : kMatrixFull;
}

}  // namespace

template <class T>
Matrix<T> inv(const Matrix<T>& a) {
    RequireSquare(a);
    if (a.type == kMatrixDiagonal) return InvertDiagonal(a);
    Matrix<T> inverse;
    if (a.type == kMatrixZero)
        error.set("zero matrix inversion!\n");
    else
        MatrixTInvertB(inverse, a);
    return inverse;
}

template <class T>
T det(const Matrix<T>& a) {
    RequireSquare(a);
    if (a.type == kMatrixZero) {
        error.set("zero matrix determinant!\n");
        return 1;
    }
    std::vector<const T*> rows(a.rows() + 1);
    for (int i = 1; i <= a.rows(); ++i) rows[i] = a[i];
    return KTdeterminant(rows.data(), a.rows());
}

template <class T>
Matrix<T> operator*(const Matrix<T>& a, const Matrix<T>& b) {
    if (a.cols() != b.rows()) exitfn("code error in Matrix& operator*(Matrix &a, Matrix &b)", 1);
    if (a.type == kMatrixZero || b.type == kMatrixZero) return Matrix<T>(a.rows(), b.cols());
    if (IsSquareDiagonal(a)) return Scaled(b, [&a](int i, int) { return a(i, i); });
    if (IsSquareDiagonal(b)) return Scaled(a, [&b](int, int j) { return b(j, j); });
    Matrix<T> product(a.rows(), b.cols());
    MatrixTMult(product, a, b);
    product.type = TypeOfProduct(a.type, b.type);
    return product;
}

template <class T>
Vector<T> operator*(const Matrix<T>& a, const Vector<T>& x) {
    if (a.cols() != x.get_dim()) exitfn("code error in Matrix& operator*(Matrix &a, Vector &b)", 1);
    Vector<T> product(a.rows());
    if constexpr (kIsReal<T>)
        ktml_multd(product.begin(), 1, a.data(), a.stride(), 'N', x.begin(), 1, 'N', a.rows(), 1, a.cols());
    else
        ktml_multz(product.begin(), 1, a.data(), a.stride(), 'N', x.begin(), 1, 'N', a.rows(), 1, a.cols());
    return product;
}

void CrystalCutMatrix(Matrix<double>& m, int code) {
    m.alloc(3, 3);
    switch (code) {
        case kCrystalXCut:
            m(1, 2) = m(3, 1) = 1;
            m(2, 3) = -1;
            break;
        case kCrystalYCut:
            m(1, 1) = m(2, 2) = 1;
            m(3, 3) = -1;
            break;
        case kCrystalZCut:
            m(1, 1) = m(2, 3) = -1;
            m(3, 2) = 1;
            break;
    }
}

#define KT_INSTANTIATE(T)                                             \
    template Matrix<T> inv(const Matrix<T>&);                         \
    template T det(const Matrix<T>&);                                 \
    template Matrix<T> operator*(const Matrix<T>&, const Matrix<T>&); \
    template Vector<T> operator*(const Matrix<T>&, const Vector<T>&);
KT_INSTANTIATE(double)
KT_INSTANTIATE(Complex)
