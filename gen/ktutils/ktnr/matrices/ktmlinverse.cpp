/*
 * Inverts square matrices, real or complex, and judges whether the result means anything. Invert
 * checks the sizes, copies the input if the output would overwrite it, and splits the work space
 * into pivots and elements. Orders up to 8 are eliminated here, larger ones go to LAPACK.
 * JudgeInverse then compares input and inverse, so the input has to survive until the end.
 */
#include <algorithm>
#include <climits>
#include <limits>
#include <vector>

#include "common/process/ktprocess.h"
#include "ktnr/matrices/elementwise.h"
#include "ktnr/matrices/ktml.h"
#include "ktnr/matrices/lapack.h"

using namespace elementwise;

namespace {

constexpr int kMostSmallOrder = 8;
constexpr std::ptrdiff_t kLeastWorkDoubles = 10;

/// Gauss-Jordan elimination with row pivoting, for orders at which calling the library costs more than the work.
template <int kOrder, class T>
KtmlStatus Eliminate(Rows<T> out, Rows<const T> in) {
    // All work is done on this copy, so a singular matrix leaves `out` untouched.
    T a[kOrder][kOrder];
    int exchanged[kOrder];
    for (int i = 0; i < kOrder; ++i) std::copy_n(in[i], kOrder, a[i]);
    for (int k = 0; k < kOrder; ++k) {
        int pivot = k;
        for (int i = k + 1; i < kOrder; ++i) {
            if (RoughSize(a[i][k]) > RoughSize(a[pivot][k])) pivot = i;
        }
        // Only an exact zero stops here; a nearly singular matrix goes on to JudgeInverse.
        if (a[pivot][k] == T{}) return kKtmlSingular;
        exchanged[k] = pivot;
        if (pivot != k) std::swap(a[k], a[pivot]);

        const T reciprocal = 1.0 / a[k][k];
        T pivotRow[kOrder];
#pragma GCC unroll 8
        for (int j = 0; j < kOrder; ++j) a[k][j] = pivotRow[j] = Times(a[k][j], reciprocal);
        for (int i = 0; i < kOrder; ++i) {
            if (i == k) continue;
            const T factor = a[i][k];
#pragma GCC unroll 8
            for (int j = 0; j < kOrder; ++j) a[i][j] -= Times(factor, pivotRow[j]);
            // Column k would now be a unit column, so its place holds a column of the inverse
            // instead. This has to follow the loop above, which also writes a[i][k].
            a[i][k] = -Times(factor, reciprocal);
        }
        a[k][k] = reciprocal;
    }
    // Exchanged rows of the matrix are exchanged columns of its inverse, undone last to first.
    // {{0, 2}, {1, 0}} is eliminated as {{1, 0}, {0, 2}}, giving {{1, 0}, {0, 0.5}}; exchanging
    // the columns gives {{0, 1}, {0.5, 0}}.
    for (int k = kOrder - 1; k >= 0; --k) {
        if (exchanged[k] == k) continue;
        for (auto& row : a) std::swap(row[k], row[exchanged[k]]);
    }
    for (int i = 0; i < kOrder; ++i) std::copy_n(a[i], kOrder, out[i]);
    return kKtmlOk;
}

template <int kOrder = 1, class T>
KtmlStatus InvertSmall(Rows<T> out, Rows<const T> in, int n) {
    // Counts up until kOrder equals n, so that the loops of Eliminate have fixed bounds. n = 0
    // must not get here.
    if constexpr (kOrder < kMostSmallOrder) {
        if (n > kOrder) return InvertSmall<kOrder + 1>(out, in, n);
    }
    return Eliminate<kOrder>(out, in);
}

/// LAPACK reads our rows as columns, and the inverse of the transpose is the transpose of the inverse.
template <class T>
KtmlStatus InvertLarge(Rows<T> out, Rows<const T> in, int n, int* pivots, T* work, int workLength) {
    const FPFlagsKeeper flags;
    for (int i = 0; i < n; ++i) std::copy_n(in[i], n, out[i]);
    const int ld = static_cast<int>(out.distance);
    if (workLength < n) return kKtmlWorkTooSmall;
    if (!ktml_hasWorkspace()) return kKtmlOutOfMemory;
    int info = 0;
    if constexpr (kIsReal<T>) {
        lapack::dgetrf_(n, n, out.first, ld, pivots, &info);
        if (info == 0) lapack::dgetri_(n, out.first, ld, pivots, work, workLength, &info);
    } else {
        lapack::zgetrf_(n, n, out.first, ld, pivots, &info);
        if (info == 0) lapack::zgetri_(n, out.first, ld, pivots, work, workLength, &info);
    }
    // A positive info is a pivot that is exactly zero, a negative one an illegal argument.
    if (info != 0) return info > 0 ? kKtmlSingular : kKtmlOverflow;
    return kKtmlOk;
}

/// The sum of |a(i, j) inverse(j, i)| tells how much the determinant magnifies relative errors of the elements, however
/// rows and columns are scaled. When rounding alone can change it by its own size, the inverse means nothing.
template <class T>
KtmlStatus JudgeInverse(Rows<T> inverse, Rows<const T> a, int n) {
    double magnification = 0;
    for (int i = 0; i < n; ++i) {
        double row = 0;
        // A diagonal matrix adds 1 for each row, so diag(1, 1e-20) gives 2 and passes. The limit
        // is near 4.5e15, the reciprocal of epsilon.
        for (int j = 0; j < n; ++j) row += RoughSize(a[i][j]) * RoughSize(inverse[j][i]);
        magnification += row;
    }
    // Comes first because a NaN would fail the comparison below and pass for singular.
    if (!std::isfinite(magnification)) return kKtmlOverflow;
    return magnification * std::numeric_limits<double>::epsilon() < 1 ? kKtmlOk : kKtmlSingular;
}

template <class T>
KtmlStatus Invert(Rows<T> out, Rows<const T> in, double* work, std::size_t workBytes, int n) {
    if (n < 0 || out.distance < n || in.distance < n) return kKtmlOverflow;
    // Two int pivots fit into a double: n = 9 gives 5 doubles, room for 10.
    const std::ptrdiff_t pivotDoubles = n / 2 + 1;
    const std::ptrdiff_t workDoubles = static_cast<std::ptrdiff_t>(workBytes / sizeof(double)) - pivotDoubles;
    // The 129 n + 11 elements of the header just suffice at n = 0: 11 - 1 = 10.
    if (workDoubles < kLeastWorkDoubles) return kKtmlWorkTooSmall;
    if (n == 0) return kKtmlOk;

    std::vector<T> copy;
    if (out.first == in.first) {
        // The copy keeps the row distance, gaps included, and ends with the last element of the
        // last row.
        copy.assign(in.first, in[n - 1] + n);
        in.first = copy.data();
    }
    const int workLength = static_cast<int>(std::min<std::size_t>(workDoubles * sizeof(double) / sizeof(T), INT_MAX));
    const KtmlStatus status = n <= kMostSmallOrder ? InvertSmall(out, in, n)
                                                   : InvertLarge(out, in, n, reinterpret_cast<int*>(work),
                                                                 reinterpret_cast<T*>(work + pivotDoubles), workLength);
    // After a failure in InvertLarge, `out` may hold a copy of the input or half-finished factors.
    if (status != kKtmlOk) return status;
    // kKtmlOk is 0, so only a bad verdict returns here.
    if (const KtmlStatus verdict = JudgeInverse(out, in, n)) return verdict;
    // LAPACK leaves the length that it would have liked at the start of its work space.
    return n > kMostSmallOrder && workLength < work[pivotDoubles] ? kKtmlWorkTooSmall : kKtmlOk;
}

}  // namespace

int ktml_invd(double* out, int ldo, const double* in, int ldi, double* work, std::size_t workBytes, int n) {
    return Invert<double>({out, ldo}, {in, ldi}, work, workBytes, n);
}

int ktml_invz(ktmlComplex* out, int ldo, const ktmlComplex* in, int ldi, double* work, std::size_t workBytes, int n) {
    return Invert<Complex>({out, ldo}, {in, ldi}, work, workBytes, n);
}
