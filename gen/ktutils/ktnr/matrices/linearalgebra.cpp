#include "ktnr/matrices/linearalgebra.h"

#include "common/errors/kterror.h"
#include "ktnr/matrices/elementwise.h"
#include "ktnr/matrices/ktmatrix.h"
#include "ktnr/matrices/ktml.h"

using namespace elementwise;

namespace {

constexpr std::size_t kInverseWorkPerRow = 129;
constexpr std::size_t kInverseWorkBase = 11;
constexpr std::size_t kInverseDoublesOnStack = 2100;
constexpr std::size_t kSvdDoublesOnStack = 10'000;

template <class T>
constexpr std::size_t kDoublesPerElement = sizeof(T) / sizeof(double);

template <class T>
bool IsSquare(const Matrix<T>& a) {
    return a.alloced() && a.rows() == a.cols();
}

template <class T>
bool HasShape(const Matrix<T>& a, int rows, int cols) {
    return a.rows() == rows && a.cols() == cols;
}

template <class T>
void GiveShape(Matrix<T>& a, int rows, int cols) {
    if (!HasShape(a, rows, cols)) a.alloc(rows, cols);
}

/// Of the two forms of a routine, the one for the element type.
template <class T>
constexpr auto FormFor(auto real, auto complex) {
    if constexpr (kIsReal<T>)
        return real;
    else
        return complex;
}

template <class T>
[[gnu::noinline]] void MultiplyIntoNew(Matrix<T>& c, int rows, int cols, const Matrix<T>& a, char transA,
                                       const Matrix<T>& b, char transB) {
    Matrix<T> product(rows, cols);
    if (product.alloced()) MatrixTMult(product, a, transA, b, transB);
    c = std::move(product);
}

/// At the smallest orders, loops and further calls would cost more than the work. False unless all three have it.
template <int kOrder, class T>
bool MultiplyUnrolled(Matrix<T>& c, const Matrix<T>& a, const Matrix<T>& b) {
    if (!HasShape(a, kOrder, kOrder) || !HasShape(b, kOrder, kOrder) || !HasShape(c, kOrder, kOrder)) return false;
    const Rows<const T> left{a.data(), a.stride()}, right{b.data(), b.stride()};
    T product[kOrder * kOrder];  // c may be a factor
#pragma GCC unroll 9
    for (int place = 0; place < kOrder * kOrder; ++place) {
        const int i = place / kOrder, j = place % kOrder;
        product[place] = Times(left[i][0], right[0][j]);
#pragma GCC unroll 2
        for (int k = 1; k < kOrder; ++k) product[place] += Times(left[i][k], right[k][j]);
    }
    const Rows<T> result{c.data(), c.stride()};
#pragma GCC unroll 9
    for (int place = 0; place < kOrder * kOrder; ++place) result[place / kOrder][place % kOrder] = product[place];
    return true;
}

}  // namespace

template <class T>
void MatrixTInvertB(Matrix<T>& out, const Matrix<T>& in) {
    if (!IsSquare(in)) return CodeError("MatrixTInvertB", __FILE__, __LINE__);
    const int n = in.rows();
    GiveShape(out, n, n);
    const std::size_t doubles = (kInverseWorkPerRow * n + kInverseWorkBase) * kDoublesPerElement<T>;
    Scratch<double, kInverseDoublesOnStack> work(doubles);
    const auto invert = FormFor<T>(ktml_invd, ktml_invz);
    switch (invert(out.data(), out.stride(), in.data(), in.stride(), work.data(), doubles * sizeof(double), n)) {
        case kKtmlOk:
        case kKtmlOutOfMemory: break;  // in `error`
        case kKtmlSingular: error.set("tried inverting singular matrix!\n"); break;
        case kKtmlOverflow: error.set("math overflow while inverting matrix!\n"); break;
        default: CodeError("MatrixTInvertB", __FILE__, __LINE__);
    }
}

template <class T>
void MatrixTSVDB(Matrix<T>& a, Vector<double>& w, Matrix<T>& v) {
    if (!IsSquare(a) || &a == &v) return CodeError("sqparm", __FILE__, __LINE__);
    const int n = a.cols();
    if (w.get_dim() != n) w.alloc(n);
    GiveShape(v, n, n);
    const std::size_t doubles = kDoublesPerElement<T> * kKtmlSvdWorkPerRow * n;
    Scratch<double, kSvdDoublesOnStack> work(doubles);
    const auto bytes = static_cast<unsigned>(doubles * sizeof(double));
    const auto decompose = FormFor<T>(ktml_svdd, ktml_svdz);
    switch (decompose(a.data(), a.stride(), true, v.data(), v.stride(), w.begin(), work.data(), &bytes, n)) {
        case kKtmlOk:
        case kKtmlOutOfMemory: break;  // in `error`
        case kKtmlWorkTooSmall: CodeError("sqmem", __FILE__, __LINE__); break;
        case kKtmlNoConvergence: error.set("mat math failed to converge"); break;
        default: CodeError("sqparm", __FILE__, __LINE__);
    }
}

void MatrixTSVDB(Matrix<Complex>& a, Vector<Complex>& w, Matrix<Complex>& v) {
    Vector<double> values;
    MatrixTSVDB(a, values, v);
    w.alloc(values.get_dim());
    std::copy(values.begin(), values.end(), w.begin());
}

template <class T>
void MatrixTMult(Matrix<T>& c, const Matrix<T>& a, char transA, const Matrix<T>& b, char transB) {
    const bool plainA = transA == 'N';
    const bool plainB = transB == 'N';
    const int m = plainA ? a.rows() : a.cols();
    const int k = plainA ? a.cols() : a.rows();
    const int n = plainB ? b.cols() : b.rows();
    if (k != (plainB ? b.rows() : b.cols())) return CodeError("", __FILE__, __LINE__);
    if (!HasShape(c, m, n)) return MultiplyIntoNew(c, m, n, a, transA, b, transB);
    const auto multiply = FormFor<T>(ktml_multd, ktml_multz);
    multiply(c.data(), c.stride(), a.data(), a.stride(), plainA ? 'N' : 'T', b.data(), b.stride(), plainB ? 'N' : 'T',
             m, n, k);
}

template <class T>
void MatrixTMult(Matrix<T>& c, const Matrix<T>& a, const Matrix<T>& b) {
    if (!MultiplyUnrolled<2>(c, a, b) && !MultiplyUnrolled<3>(c, a, b)) MatrixTMult(c, a, 'N', b, 'N');
}

template <class T>
T VectorTDotProd(const Vector<T>& x, const Vector<T>& y) {
    T product = 0;
    if (x.get_dim() != y.get_dim())
        CodeError("", __FILE__, __LINE__);
    else if constexpr (kIsReal<T>)
        product = ktml_ddot(x.get_dim(), &x[1], 1, &y[1], 1);
    else
        ktml_zdotu(&product, x.get_dim(), &x[1], 1, &y[1], 1);
    return product;
}

#define KT_INSTANTIATE(T)                                                                  \
    template void MatrixTInvertB(Matrix<T>&, const Matrix<T>&);                            \
    template void MatrixTSVDB(Matrix<T>&, Vector<double>&, Matrix<T>&);                    \
    template void MatrixTMult(Matrix<T>&, const Matrix<T>&, char, const Matrix<T>&, char); \
    template void MatrixTMult(Matrix<T>&, const Matrix<T>&, const Matrix<T>&);             \
    template T VectorTDotProd(const Vector<T>&, const Vector<T>&);
KT_INSTANTIATE(double)
KT_INSTANTIATE(Complex)
