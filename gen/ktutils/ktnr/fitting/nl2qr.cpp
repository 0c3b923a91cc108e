// The QR factors of the Jacobian. Column k of the matrix keeps, from row k down, the u of a reflection 1 - u u^T.

#include <numeric>

#include "ktnr/fitting/nl2state.h"

using namespace nl2;

namespace {

/// The share of a column's norm that lies outside the span of the columns before column k.
double IndependentShare(const double* const* j, int n, int k, int column, const double* norms) {
    return norms[column] > 0 ? V2NORM(n - k + 1, j + k - 1, column) / norms[column] : 0;
}

/// Going by shares makes the choice independent of the parameters' units.
int MostIndependentColumn(const double* const* j, int n, int p, int k, const double* norms) {
    int best = k;
    double bestShare = 0;
    for (int column = k; column <= p; ++column) {
        const double share = IndependentShare(j, n, k, column, norms);
        if (share <= bestShare) continue;
        best = column;
        bestShare = share;
    }
    return best;
}

/// Clears the first of `count` columns below its first row, and returns the element that is left.
double Reflect(double** rows, int rowCount, int first, int count) {
    const double length = std::copysign(V2NORM(rowCount, rows, first), rows[1][first]);
    const double scale = 1 / std::sqrt(1 + rows[1][first] / length);
    rows[1][first] += length;
    for (int i = 1; i <= rowCount; ++i) rows[i][first] = rows[i][first] / length * scale;
    for (int column = first + 1; column < first + count; ++column) {
        const double along = DOTPRD(rowCount, rows, first, rows, column);
        for (int i = 1; i <= rowCount; ++i) rows[i][column] -= along * rows[i][first];
    }
    return -length;
}

}  // namespace

void QRFACT(int, int n, int p, double** j, double* diagonal, int* pivots, int& firstDependent, int firstFree,
            double* norms) {
    const double tolerance = 0.01 * RMDCON(4);
    std::iota(pivots + 1, pivots + p + 1, 1);
    for (int k = 1; k <= p; ++k) norms[k] = V2NORM(n, j, k);
    VSCOPY(p, diagonal, 0);
    firstDependent = 0;
    for (int k = 1; k <= p; ++k) {
        const int pivot = k >= firstFree ? MostIndependentColumn(j, n, p, k, norms) : k;
        for (int i = 1; i <= n; ++i) std::swap(j[i][k], j[i][pivot]);
        std::swap(pivots[k], pivots[pivot]);
        std::swap(norms[k], norms[pivot]);
        if (IndependentShare(j, n, k, k, norms) <= tolerance) {
            firstDependent = k;
            for (int i = k; i <= n; ++i) std::fill(j[i] + k, j[i] + p + 1, 0.0);
            return;
        }
        diagonal[k] = Reflect(j + k - 1, n - k + 1, k, p - k + 1);
    }
}

void QAPPLY(int, int n, int p, const double* const* j, double* r, int& firstDependent) {
    const int rank = firstDependent > 0 ? firstDependent - 1 : p;
    for (int k = 1; k <= rank; ++k) {
        const double along = DOTPRD(n - k + 1, j + k - 1, k, r + k - 1);
        for (int i = k; i <= n; ++i) r[i] -= along * j[i][k];
    }
}

void RPTMUL(int product, const int* pivots, const double* const* j, int, int p, const double* diagonal, const double* x,
            double* y, double* work) {
    if (product == kTimesRT) {
        VCOPY(p, work, x);
    } else {
        for (int i = 1; i <= p; ++i) work[i] = x[pivots[i]];
        for (int i = 1; i <= p; ++i) work[i] = diagonal[i] * work[i] + DOTPRD(p - i, j[i] + i, work + i);
    }
    if (product == kTimesR) return VCOPY(p, y, work);
    for (int k = 1; k <= p; ++k) y[pivots[k]] = diagonal[k] * work[k] + DOTPRD(k - 1, j, k, work);
}

void nl2::PackTriangle(int p, double* packed, const double* const* j, const double* diagonal) {
    for (int k = 1; k <= p; ++k) {
        VCOPY(k - 1, packed + Packed(k, 0), j, k);
        packed[Packed(k, k)] = diagonal[k];
    }
}
