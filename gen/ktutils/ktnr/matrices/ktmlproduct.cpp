// Matrix products: small ones here, where a call of the library would cost more than the work.

#include <algorithm>
#include <vector>

#include "ktnr/matrices/elementwise.h"
#include "ktnr/matrices/ktml.h"

using namespace elementwise;

namespace {

constexpr int kMostSmallSize = 8;

/// A factor that is transposed by exchanging its two steps.
template <class T>
struct Factor {
    const T* first;
    int ld;
    bool transposed;

    // Element (i, j) of the factor as used is first[i * RowStep() + j * ColumnStep()]. With ld =
    // 5, element (1, 2) is at 7, or at 11 when transposed.
    std::ptrdiff_t RowStep() const { return transposed ? 1 : ld; }
    std::ptrdiff_t ColumnStep() const { return transposed ? ld : 1; }
};

// Any other letter, 'C' included, leaves the factor as stored.
bool IsTransposed(char flag) {
    return flag == 'T' || flag == 't';
}

/// With the number of columns known to the compiler, a row of the result stays in registers.
template <int kColumns, bool kTransposedB, class T>
void MultiplyRows(Rows<T> c, Factor<T> a, Factor<T> b, int m, int k) {
    // Changes nothing, as MultiplySmall chose kTransposedB by this flag, but makes the steps of b
    // known to the compiler.
    b.transposed = kTransposedB;
    for (int i = 0; i < m; ++i) {
        // Sums start at zero, so k = 0 gives rows of zeros.
        T sums[kColumns] = {};
        for (int inner = 0; inner < k; ++inner) {
            const T left = a.first[i * a.RowStep() + inner * a.ColumnStep()];
            const T* right = b.first + inner * b.RowStep();
#pragma GCC unroll 8
            for (int j = 0; j < kColumns; ++j) sums[j] += Times(left, right[j * b.ColumnStep()]);
        }
#pragma GCC unroll 8
        for (int j = 0; j < kColumns; ++j) c[i][j] = sums[j];
    }
}

template <int kColumns = 1, class T>
void MultiplySmall(Rows<T> c, Factor<T> a, Factor<T> b, int m, int n, int k) {
    // Counts up until kColumns equals n; for n = 3 it passes 1 and 2. n must lie between 1 and 8.
    if constexpr (kColumns < kMostSmallSize) {
        if (n > kColumns) return MultiplySmall<kColumns + 1>(c, a, b, m, n, k);
    }
    b.transposed ? MultiplyRows<kColumns, true>(c, a, b, m, k) : MultiplyRows<kColumns, false>(c, a, b, m, k);
}

template <class T>
void MultiplyLarge(Rows<T> c, Factor<T> a, Factor<T> b, int m, int n, int k) {
    // The complex call takes its scalars by address, so both need a name. With a beta of zero the
    // old elements of c don't count.
    const T one = 1;
    const T zero = 0;
    const int ldc = static_cast<int>(c.distance);
    if constexpr (kIsReal<T>)
        ktml_dgemm(a.transposed, b.transposed, m, n, k, one, a.first, a.ld, b.first, b.ld, zero, c.first, ldc);
    else
        ktml_zgemm(a.transposed, b.transposed, m, n, k, &one, a.first, a.ld, b.first, b.ld, &zero, c.first, ldc);
}

template <class T>
[[gnu::noinline]] void MultiplyOverFactor(Rows<T> c, Factor<T> a, Factor<T> b, int m, int n, int k) {
    // The product is packed, with n as its row distance, whatever the distance of c. Widening m
    // first keeps m * n from overflowing int.
    std::vector<T> block(static_cast<std::size_t>(m) * n);
    const Rows<T> product{block.data(), n};
    MultiplyLarge(product, a, b, m, n, k);
    // Copied only once the product is complete, because c is also a factor and is read until then.
    for (int i = 0; i < m; ++i) std::copy_n(product[i], n, c[i]);
}

template <class T>
void Multiply(Rows<T> c, Factor<T> a, Factor<T> b, int m, int n, int k) {
    // k is not tested: a product with k = 0 still has m x n zeros to write.
    if (m <= 0 || n <= 0) return;
    // Only equal first elements are noticed. A result that overlaps a factor elsewhere would spoil
    // it while it is being read, so callers must keep such blocks apart.
    if (c.first == a.first || c.first == b.first)
        MultiplyOverFactor(c, a, b, m, n, k);
    else if (std::max({m, n, k}) <= kMostSmallSize)
        MultiplySmall(c, a, b, m, n, k);
    else
        MultiplyLarge(c, a, b, m, n, k);
}

}  // namespace

void ktml_multd(double* c, int ldc, const double* a, int lda, char transA, const double* b, int ldb, char transB, int m,
                int n, int k) {
    Multiply<double>({c, ldc}, {a, lda, IsTransposed(transA)}, {b, ldb, IsTransposed(transB)}, m, n, k);
}

void ktml_multz(ktmlComplex* c, int ldc, const ktmlComplex* a, int lda, char transA, const ktmlComplex* b, int ldb,
                char transB, int m, int n, int k) {
    Multiply<Complex>({c, ldc}, {a, lda, IsTransposed(transA)}, {b, ldb, IsTransposed(transB)}, m, n, k);
}
