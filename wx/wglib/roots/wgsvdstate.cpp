/*
 * Keeps a singular value decomposition whose columns can be followed from one matrix to the next.
 * The first Update adopts the decomposition as it comes; later ones reorder and sign the new
 * columns to resemble the stored ones. Singular values thereby gain a sign, and a change of it
 * marks a zero or a pole. The functions at the end measure how well such values could be predicted
 * from earlier points.
 */
#include "wx/wglib/roots/wgsvdstate.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "wx/wglib/engines/wgsolversettings.h"

namespace {

/// a p + b q, with columns of unit length.
Matrix<double> BlendColumns(double a, const Matrix<double>& p, double b, const Matrix<double>& q) {
    const int n = p.rows();
    Matrix<double> blend(n, n);
    for (int column = 1; column <= n; ++column) {
        double squares = 0;
        for (int row = 1; row <= n; ++row) {
            const double value = blend(row, column) = a * p(row, column) + b * q(row, column);
            squares += value * value;
        }
        for (int row = 1; row <= n && squares > 0; ++row) blend(row, column) /= std::sqrt(squares);
    }
    return blend;
}

}  // namespace

bool wgSVDstateR::Update(const Matrix<double>& matrix) {
    if (error) return false;
    Matrix<double> newU = matrix, newV;
    Vector<double> newValues;
    MatrixTSVDB(newU, newValues, newV);
    if (error.code == kErrorUserAbort || error.code == kErrorInternal) return false;
    if (error && WgSolverSettings.TracesEvaluations()) lprintf("%s\n", error.chars());
    // Errors other than an abort or an internal one are dropped here, and the decomposition is
    // used as it stands.
    error.reset();

    if (tracked) {
        Track(newU, newValues, newV);
    } else {
        U = std::move(newU);
        V = std::move(newV);
        sv = std::move(newValues);
        tracked = true;
    }
    return true;
}

// Compares old and new columns by their scalar products, which are all computed before U and V are
// overwritten.
void wgSVDstateR::Track(const Matrix<double>& newU, const Vector<double>& newValues, const Matrix<double>& newV) {
    const int n = U.rows();
    Matrix<double> left, right;
    MatrixTMult(left, U, 'T', newU, 'N');
    MatrixTMult(right, V, 'T', newV, 'N');

    sv.alloc(n);
    std::vector<int> free(n);
    for (int k = 0; k < n; ++k) free[k] = k + 1;
    for (int i = 1; i <= n; ++i) {
        // The smaller of the two scalar products counts, so a match must hold on the left and the
        // right side.
        const auto likeness = [&](int k) { return std::min(std::abs(left(i, k)), std::abs(right(i, k))); };
        const auto best = std::ranges::max_element(free, {}, likeness);
        const int k = *best;
        // Each new column is used once; otherwise two values could merge where they cross.
        free.erase(best);

        const double leftSign = left(i, k) > 0 ? 1 : -1, rightSign = right(i, k) > 0 ? 1 : -1;
        for (int row = 1; row <= n; ++row) {
            U(row, i) = leftSign * newU(row, k);
            V(row, i) = rightSign * newV(row, k);
        }
        // If only one of the two vectors had to be flipped, as with products -0.99 and 0.98, the
        // value turns negative and U diag(sv) V^T stays the same.
        sv[i] = leftSign * rightSign * newValues[k];
    }
}

// The product u^T M v for column l of U and V. For the matrix that was decomposed it equals sv[l],
// sign included.
double wgSVDstateR::Projection(const Matrix<double>& matrix, int l) const {
    double sum = 0;
    for (int i = 1; i <= U.rows(); ++i) {
        for (int j = 1; j <= U.rows(); ++j) sum += U(i, l) * matrix(i, j) * V(j, l);
    }
    return sum;
}

void wgSVDstateR::Project(const Matrix<double>& matrix) {
    sv.alloc(U.rows());
    for (int l = 1; l <= U.rows(); ++l) sv[l] = Projection(matrix, l);
}

void wgSVDstateR::Interpolate(const wgSVDstateR& p, const wgSVDstateR& q) {
    // The state's own x must be set before. Outside the interval this extrapolates: p.x = 2, q.x =
    // 1 and x = 3 give the weights 2 and -1.
    const double a = p.x == q.x ? 1 : (x - q.x) / (p.x - q.x);
    U = BlendColumns(a, p.U, 1 - a, q.U);
    V = BlendColumns(a, p.V, 1 - a, q.V);
    // Makes the next Update match against the blended vectors; sv is not touched here.
    tracked = true;
}

Matrix<double> wgSVDstateR::Rebuild() const {
    Matrix<double> scaled = U, product;
    for (int i = 1; i <= U.rows(); ++i) {
        for (int l = 1; l <= U.rows(); ++l) scaled(i, l) *= sv[l];
    }
    MatrixTMult(product, scaled, 'N', V, 'T');
    return product;
}

Vector<double> wgSVDstateR::RightVector(int l) const {
    Vector<double> column(V.rows());
    for (int i = 1; i <= V.rows(); ++i) column[i] = V(i, l);
    return column;
}

// Predicts the fourth value by a line and by a parabola and takes the better one. For x = 0, 1, 2,
// 3 and y = 0, 1, 4, 9 the line gives 7 and the parabola 9, so the error is 0. The first three x
// must differ.
double wgExtrapolationError(const std::array<double, 4>& x, const std::array<double, 4>& y) {
    const double slope = (y[2] - y[1]) / (x[2] - x[1]), slopeBefore = (y[1] - y[0]) / (x[1] - x[0]);
    const double linear = y[2] + slope * (x[3] - x[2]);
    const double quadratic = linear + (slope - slopeBefore) / (x[2] - x[0]) * (x[3] - x[2]) * (x[3] - x[1]);

    const double spread = std::max({std::abs(y[3] - y[0]), std::abs(y[3] - y[1]), std::abs(y[3] - y[2])});
    // The lower limit keeps the division defined when all the values are zero.
    const double size = std::max((std::abs(y[0]) + std::abs(y[1]) + std::abs(y[2])) / 3, 1e-10);
    return std::min(std::abs(linear - y[3]), std::abs(quadratic - y[3])) / std::max(spread, size);
}

double wgTrackedError(const std::array<double, 4>& x, const std::array<double, 4>& y) {
    const double direct = wgExtrapolationError(x, y);
    if (std::ranges::count(y, 0.0) > 0) return direct;
    // Near a pole the reciprocals are smooth: 1/4, 1/3, 1/2, 1 at equal steps become 4, 3, 2, 1,
    // which a line predicts exactly.
    return std::min(direct, wgExtrapolationError(x, {1 / y[0], 1 / y[1], 1 / y[2], 1 / y[3]}));
}
