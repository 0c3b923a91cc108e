// The routines on row pointers.

#include <algorithm>
#include <cstdint>
#include <limits>

#include "common/errors/kterror.h"
#include "ktnr/matrices/elementwise.h"
#include "ktnr/matrices/ktmatrix.h"
#include "ktnr/matrices/ktml.h"

using namespace elementwise;

namespace {

constexpr std::size_t kRowsOnStack = 256;
constexpr int kLeastBlockedOrder = 20;
constexpr int kPlainWidth = 4;

/// Keeps four maxima, so that no comparison waits for the one before.
template <class T>
double LargestModulus(const T* values, int count) {
    double largest[4] = {};
    int j = 0;
    for (; j + 4 <= count; j += 4) {
#pragma GCC unroll 4
        for (int lane = 0; lane < 4; ++lane) largest[lane] = std::max(largest[lane], Modulus(values[j + lane]));
    }
    for (; j < count; ++j) largest[0] = std::max(largest[0], Modulus(values[j]));
    return std::max({largest[0], largest[1], largest[2], largest[3]});
}

/// False when a row is all zeros.
template <class T>
bool MeasureRows(T** a, int n, double* scales) {
    for (int i = 1; i <= n; ++i) {
        const double largest = LargestModulus(a[i] + 1, n);
        // A value that is no number must not pass for a zero.
        if (largest == 0 && std::all_of(a[i] + 1, a[i] + n + 1, [](T value) { return value == T{}; })) return false;
        scales[i] = 1 / std::max(largest, std::numeric_limits<double>::min());
    }
    return true;
}

/// The distance between the rows when they lie evenly in one block, as BLAS needs them; else 0.
template <class T>
int EvenStride(T** a, int n) {
    const auto gap = [a](int i) {
        return reinterpret_cast<std::intptr_t>(a[i]) - reinterpret_cast<std::intptr_t>(a[i - 1]);
    };
    constexpr std::intptr_t kSize = sizeof(T);
    for (int i = 3; i <= n; ++i) {
        if (gap(i) != gap(2)) return 0;
    }
    const std::intptr_t stride = gap(2) / kSize;
    return gap(2) % kSize == 0 && stride >= n && stride <= std::numeric_limits<int>::max() ? static_cast<int>(stride)
                                                                                           : 0;
}

/// Rows or columns, without `end`.
struct Range {
    int first;
    int end;

    int size() const { return end - first; }
    /// The first half is a multiple of kPlainWidth.
    std::pair<Range, Range> Halves() const {
        const int middle = first + (size() / 2 + kPlainWidth - 1) / kPlainWidth * kPlainWidth;
        return {{first, middle}, {middle, end}};
    }
};

/// LAPACK's decomposition would neither scale the rows nor take them as they lie.
template <class T>
struct Elimination {
    T** a;
    int n;
    int stride;
    double* scales;
    int* exchanges;
    T& sign;
    double tiny;

    /// Changes no other columns, but for exchanging whole rows.
    void FactorPlainly(Range columns) {
        for (int column = columns.first; column < columns.end; ++column) {
            const int pivot = exchanges[column] = ChoosePivotRow(column);
            if (pivot != column) {
                ExchangeRows(a[column] + 1, a[pivot] + 1);
                scales[pivot] = scales[column];
                sign = -sign;
            }
            // Below a pivot of zero there are only zeros.
            if (a[column][column] == T{})
                a[column][column] = tiny;
            else
                EliminateBelow(column, columns.end);
        }
    }

    /// The same with most of the work in matrix products.
    void FactorByHalves(Range columns) {
        if (columns.size() <= kPlainWidth) return FactorPlainly(columns);
        const auto [left, right] = columns.Halves();
        FactorByHalves(left);
        SubstituteForward(left, right);
        SubtractProduct({left.end, n + 1}, left, right);
        FactorByHalves(right);
    }

    /// Of equal candidates the last wins.
    int ChoosePivotRow(int column) const {
        int pivot = column;
        double best = 0;
        for (int i = column; i <= n; ++i) {
            const double size = scales[i] * Modulus(a[i][column]);
            if (size >= best) {
                best = size;
                pivot = i;
            }
        }
        return pivot;
    }

    void ExchangeRows(T* __restrict one, T* __restrict other) const { std::swap_ranges(one, one + n, other); }

    static void SubtractRow(T* __restrict row, T factor, const T* __restrict other, Range columns) {
        for (int j = columns.first; j < columns.end; ++j) row[j] -= Times(factor, other[j]);
    }

    void EliminateBelow(int column, int endColumn) {
        const T reciprocal = 1.0 / a[column][column];
        for (int i = column + 1; i <= n; ++i) {
            T& factor = a[i][column];
            if (factor == T{}) continue;
            factor = Times(factor, reciprocal);
            SubtractRow(a[i], factor, a[column], {column + 1, endColumn});
        }
    }

    /// Turns a block to the right of factored rows into its part of U.
    void SubstituteForward(Range rows, Range columns) {
        if (rows.size() > kPlainWidth) {
            const auto [upper, lower] = rows.Halves();
            SubstituteForward(upper, columns);
            SubtractProduct(lower, upper, columns);
            return SubstituteForward(lower, columns);
        }
        for (int i = rows.first + 1; i < rows.end; ++i) {
            for (int k = rows.first; k < i; ++k) SubtractRow(a[i], a[i][k], a[k], columns);
        }
    }

    /// a(rows, columns) -= a(rows, inner) a(inner, columns).
    void SubtractProduct(Range rows, Range inner, Range columns) {
        const T minusOne = -1;
        const T one = 1;
        const T* l = &a[rows.first][inner.first];
        const T* u = &a[inner.first][columns.first];
        T* c = &a[rows.first][columns.first];
        if constexpr (kIsReal<T>)
            ktml_dgemm(0, 0, rows.size(), columns.size(), inner.size(), minusOne, l, stride, u, stride, one, c, stride);
        else
            ktml_zgemm(0, 0, rows.size(), columns.size(), inner.size(), &minusOne, l, stride, u, stride, &one, c,
                       stride);
    }
};

}  // namespace

template <class T>
bool Mludcmp(T** a, int n, int* indx, T& d, double tiny) {
    d = 1;
    Scratch<double, kRowsOnStack> scales(std::max(n, 0) + 1);
    if (!MeasureRows(a, n, scales.data())) return false;
    const int stride = n >= kLeastBlockedOrder ? EvenStride(a, n) : 0;
    Elimination<T> elimination{a, n, stride, scales.data(), indx, d, tiny};
    stride > 0 ? elimination.FactorByHalves({1, n + 1}) : elimination.FactorPlainly({1, n + 1});
    return true;
}

template <class T>
void Mlubksb(const T* const* a, int n, const int* indx, T* b) {
    if (error) return;
    for (int i = 1, firstNonzero = 1; i <= n; ++i) {
        std::swap(b[i], b[indx[i]]);
        T sum = b[i];
        for (int j = firstNonzero; j < i; ++j) sum -= Times(a[i][j], b[j]);
        b[i] = sum;
        if (firstNonzero == i && sum == T{}) ++firstNonzero;
    }
    for (int i = n; i >= 1; --i) {
        T sum = b[i];
        for (int j = i + 1; j <= n; ++j) sum -= Times(a[i][j], b[j]);
        b[i] = sum / a[i][i];
    }
}

template <class T>
void Mtranspose(T** a, int n) {
    for (int i = 1; i <= n; ++i) {
        for (int j = i + 1; j <= n; ++j) std::swap(a[i][j], a[j][i]);
    }
}

template <class T>
void Mtranspose2(T** a, const T* const* b, int n) {
    for (int i = 1; i <= n; ++i) {
        for (int j = 1; j <= n; ++j) a[i][j] = b[j][i];
    }
}

template <class T>
T KTdeterminant(const T* const* a, int n) {
    Matrix<T> copy(n, n);
    T** lu = copy.rowPointers();
    for (int i = 1; i <= n; ++i) std::copy_n(a[i] + 1, n, lu[i] + 1);
    std::vector<int> exchanges(copy.rows() + 1);
    T determinant;
    if (!Mludcmp(lu, n, exchanges.data(), determinant, 0)) return 0;
    for (int i = 1; i <= n; ++i) determinant *= lu[i][i];
    return determinant;
}

#define KT_INSTANTIATE(T)                                        \
    template bool Mludcmp(T**, int, int*, T&, double);           \
    template void Mlubksb(const T* const*, int, const int*, T*); \
    template void Mtranspose(T**, int);                          \
    template void Mtranspose2(T**, const T* const*, int);        \
    template T KTdeterminant(const T* const*, int);
KT_INSTANTIATE(double)
KT_INSTANTIATE(Complex)
