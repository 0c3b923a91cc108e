// Vectors and packed triangles.

#include "ktnr/fitting/nl2state.h"

using namespace nl2;

namespace {

// Wraps a vector as a function of the index, as Column does for a matrix column, so that Dot and
// Norm need only one version each.
auto Elements(const double* x) {
    return [x](int i) { return x[i]; };
}

auto Column(const double* const* j, int column) {
    return [j, column](int i) { return j[i][column]; };
}

double Dot(int n, auto x, auto y) {
    double sum = 0;
    for (int i = 1; i <= n; ++i) {
        const double term = x(i) * y(i);
        // Drops terms too small to matter. The negated comparison lets NaN through to the sum
        // instead of hiding it.
        if (!(std::abs(term) < kTiny)) sum += term;
    }
    return sum;
}

// Scales by the largest element so that the squares cannot overflow: (3e200, 4e200) becomes (0.75,
// 1), whose norm 1.25 scales back to 5e200. The first infinite or NaN element is returned as the
// norm.
double Norm(int n, auto x) {
    double largest = 0;
    for (int i = 1; i <= n; ++i) {
        if (!std::isfinite(x(i))) return std::abs(x(i));
        largest = std::max(largest, std::abs(x(i)));
    }
    // The lower limit keeps the scale finite for a zero or empty vector, whose norm comes out as
    // 0.
    const double scale = 1 / std::max(largest, kTiny);
    const auto scaled = [&](int i) { return x(i) * scale; };
    return std::sqrt(Dot(n, scaled, scaled)) / scale;
}

// The vector must not be zero, or the division gives NaN.
void Normalise(int p, double* x) {
    const double norm = V2NORM(p, x);
    for (int i = 1; i <= p; ++i) x[i] /= norm;
}

}  // namespace

double DOTPRD(int p, const double* x, const double* y) {
    return Dot(p, Elements(x), Elements(y));
}

double DOTPRD(int n, const double* x, const double* const* j, int column) {
    return Dot(n, Elements(x), Column(j, column));
}

double DOTPRD(int n, const double* const* j, int column, const double* y) {
    return DOTPRD(n, y, j, column);
}

double DOTPRD(int n, const double* const* j, int jColumn, const double* const* k, int kColumn) {
    return Dot(n, Column(j, jColumn), Column(k, kColumn));
}

double V2NORM(int p, const double* x) {
    return Norm(p, Elements(x));
}

double V2NORM(int n, const double* const* j, int column) {
    return Norm(n, Column(j, column));
}

// `w` may be `x` or `y`, as each element is read before it is written; LITVMU and SLUPDT rely on
// this.
void VAXPY(int p, double* w, double a, const double* x, const double* y) {
    for (int i = 1; i <= p; ++i) w[i] = a * x[i] + y[i];
}

void VCOPY(int p, double* y, const double* x) {
    for (int i = 1; i <= p; ++i) y[i] = x[i];
}

void VCOPY(int n, double* y, const double* const* j, int column) {
    for (int i = 1; i <= n; ++i) y[i] = j[i][column];
}

void VSCOPY(int p, double* y, double s) {
    std::fill_n(y + 1, p, s);
}

// For positive `d` the result lies between 0 and 1: going from 1 to 3 gives 2 / 4 = 0.5. Two zero
// vectors give 0.
double RELDST(int p, const double* d, const double* x, const double* x0) {
    double change = 0;
    double size = 0;
    for (int i = 1; i <= p; ++i) {
        change = std::max(change, d[i] * std::abs(x[i] - x0[i]));
        size = std::max(size, d[i] * (std::abs(x[i]) + std::abs(x0[i])));
    }
    return size > 0 ? change / size : 0;
}

void SLVMUL(int p, double* y, const double* s, const double* x) {
    for (int i = 1; i <= p; ++i)
        y[i] = Dot(
            p, [=](int k) { return s[PackedSymmetric(i, k)]; }, Elements(x));
}

// Scales the symmetric matrix by `size` and adds a rank-two change, after which it maps `step` to
// `y` if wScale is 1.
void SLUPDT(double* s, double cosMin, int p, double size, const double* step, double* u, double* w,
            const double* gradientChange, double& wScale, const double* y) {
    const double curvature = DOTPRD(p, step, gradientChange);
    const double leastCurvature = cosMin * V2NORM(p, step) * V2NORM(p, gradientChange);
    // Damps the update when step and gradient change are nearly orthogonal, where dividing by the
    // curvature would blow it up. With cosMin 0.1 and a cosine of 0.05, wScale is 0.5.
    wScale = leastCurvature > 0 ? std::min(1.0, std::abs(curvature) / leastCurvature) : 1;
    for (int i = 1; i <= p; ++i) w[i] = curvature != 0 ? wScale * gradientChange[i] / curvature : 0;

    SLVMUL(p, u, s, step);
    // u becomes the error y - size * S * step. The next line takes off half its part along the
    // step, because the symmetric sum below adds that part twice.
    VAXPY(p, u, -size, u, y);
    VAXPY(p, u, -DOTPRD(p, step, u) / 2, w, u);
    for (int i = 1; i <= p; ++i) {
        for (int k = 1; k <= i; ++k) s[Packed(i, k)] = size * s[Packed(i, k)] + u[i] * w[k] + w[i] * u[k];
    }
}

// Works row by row from the finished rows above. `inverse` may be `l` itself: each element of row
// i is overwritten only after its last use.
void LINVRT(int n, double* inverse, const double* l) {
    for (int i = 1; i <= n; ++i) {
        const double reciprocal = 1 / l[Packed(i, i)];
        for (int k = 1; k < i; ++k) {
            double sum = 0;
            for (int m = k; m < i; ++m) sum += l[Packed(i, m)] * inverse[Packed(m, k)];
            inverse[Packed(i, k)] = -sum * reciprocal;
        }
        inverse[Packed(i, i)] = reciprocal;
    }
}

// Solves L^T x = y from the last unknown back. Each solved x[i] is removed from the earlier
// equations using row i of L, which is contiguous in packed storage while a column is not. `x` may
// be `y`.
void LITVMU(int n, double* x, const double* l, const double* y) {
    VCOPY(n, x, y);
    for (int i = n; i >= 1; --i) {
        x[i] /= l[Packed(i, i)];
        VAXPY(i - 1, x, -x[i], l + Packed(i, 0), x);
    }
}

// Solves L x = y from the first unknown on; `x` may be `y`.
void LIVMUL(int n, double* x, const double* l, const double* y) {
    for (int i = 1; i <= n; ++i) x[i] = (y[i] - DOTPRD(i - 1, l + Packed(i, 0), x)) / l[Packed(i, i)];
}

// Cholesky factorisation by rows; rows before `firstRow` must already hold the factor, and `l` may
// be `a`. It stops at the first pivot that is not positive, NaN included, and reports its row;
// badRow is 0 on success.
void LSQRT(int firstRow, int n, double* l, const double* a, int& badRow) {
    badRow = 0;
    for (int i = firstRow; i <= n && badRow == 0; ++i) {
        double* row = l + Packed(i, 0);
        LIVMUL(i - 1, row, l, a + Packed(i, 0));
        row[i] = a[Packed(i, i)] - DOTPRD(i - 1, row, row);
        if (row[i] > 0)
            row[i] = std::sqrt(row[i]);
        else
            badRow = i;
    }
}

// Forms L^T L. Element (i, k) needs only rows from i down, so `a` may be `l`.
void LTSQAR(int n, double* a, const double* l) {
    for (int i = 1; i <= n; ++i) {
        for (int k = 1; k <= i; ++k) {
            double sum = 0;
            for (int m = i; m <= n; ++m) sum += l[Packed(m, i)] * l[Packed(m, k)];
            a[Packed(i, k)] = sum;
        }
    }
}

double LSVMIN(int p, const double* l, double* x, double* y) {
    for (int i = 1; i <= p; ++i) {
        if (l[Packed(i, i)] != 0) continue;
        VSCOPY(p, x, 0);
        // With a zero pivot in row i, this solution and the -1 after it make L^T x exactly zero,
        // so x is a true null vector. The pivots before i are non-zero, as the loop stops at the
        // first zero.
        LITVMU(i - 1, x, l, l + Packed(i, 0));
        x[i] = -1;
        Normalise(p, x);
        return 0;
    }
    // Inverse iteration, from a right side whose signs make the solution grow.
    for (int i = 1; i <= p; ++i) {
        const double sum = DOTPRD(i - 1, l + Packed(i, 0), y);
        y[i] = -(std::copysign(1.0, sum) + sum) / l[Packed(i, i)];
    }
    constexpr int kRounds = 3;
    for (int round = 1;; ++round) {
        Normalise(p, y);
        LITVMU(p, x, l, y);
        // y has length 1, so the length of x is at most the reciprocal of the smallest singular
        // value: the estimate is never below that value, apart from rounding.
        const double estimate = 1 / V2NORM(p, x);
        Normalise(p, x);
        if (round == kRounds) return estimate;
        LIVMUL(p, y, l, x);
    }
}
