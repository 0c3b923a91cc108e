// The routines on row pointers.

#include <algorithm>
#include <limits>

#include "common/errors/kterror.h"
#include "ktnr/matrices/elementwise.h"
#include "ktnr/matrices/ktmatrix.h"

using namespace elementwise;

namespace {

constexpr std::size_t kRowsOnStack = 256;

/// False when a row is all zeros.
template <class T>
bool MeasureRows(T** a, int n, double* scales) {
    for (int i = 1; i <= n; ++i) {
        double largest = 0;
        for (int j = 1; j <= n; ++j) largest = std::max(largest, Modulus(a[i][j]));
        // A value that is no number must not pass for a zero.
        if (largest == 0 && std::all_of(a[i] + 1, a[i] + n + 1, [](T value) { return value == T{}; })) return false;
        scales[i] = 1 / std::max(largest, std::numeric_limits<double>::min());
    }
    return true;
}

/// Of equal candidates the last wins.
template <class T>
int ChoosePivotRow(T** a, int n, const double* scales, int column) {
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

template <class T>
void EliminateBelow(T** a, int n, int column) {
    const T* __restrict pivotRow = a[column];
    const T reciprocal = 1.0 / pivotRow[column];
    for (int i = column + 1; i <= n; ++i) {
        T* __restrict row = a[i];
        if (row[column] == T{}) continue;
        const T factor = row[column] = Times(row[column], reciprocal);
        for (int j = column + 1; j <= n; ++j) row[j] -= Times(factor, pivotRow[j]);
    }
}

}  // namespace

template <class T>
bool Mludcmp(T** a, int n, int* indx, T& d, double tiny) {
    d = 1;
    Scratch<double, kRowsOnStack> scratch(std::max(n, 0) + 1);
    double* scales = scratch.data();
    if (!MeasureRows(a, n, scales)) return false;
    for (int column = 1; column <= n; ++column) {
        const int pivot = indx[column] = ChoosePivotRow(a, n, scales, column);
        if (pivot != column) {
            std::swap_ranges(a[column] + 1, a[column] + n + 1, a[pivot] + 1);
            scales[pivot] = scales[column];
            d = -d;
        }
        // Below a pivot of zero there are only zeros.
        if (a[column][column] == T{})
            a[column][column] = tiny;
        else
            EliminateBelow(a, n, column);
    }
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
