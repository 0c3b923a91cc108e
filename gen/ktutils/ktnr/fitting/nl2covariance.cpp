// The covariance of the parameters. The Hessian comes from probes around the solution, row by row: first a step in the
// row's parameter, which is all that differences of gradients need; for differences of F then that step together with
// each earlier one, and the step reversed.

#include "ktnr/fitting/nl2state.h"

using namespace nl2;

namespace {

enum Kind : int { kSandwich = 1, kInverseHessian = 2, kInverseGaussNewton = 3 };

class Covariance : Workspace {
public:
    Covariance(const double* d, int* iv, double** j, int n, int p, double* r, double* v, double* x)
        : Workspace(v, n, p), d(d), iv(iv), pivots(iv + kPivots - 1), j(j), n(n), p(p), r(r), v(v), x(x) {}

    CovarianceRequest Begin() {
        VCOPY(p, x0, x);
        v[kSolutionF] = v[kF];
        iv[kSavedEvaluationOfX] = iv[kEvaluationOfX];
        PackTriangle(p, factor, j, diagonal);
        if (kind == kInverseGaussNewton) return End(InvertGaussNewton());
        VSCOPY(PackedSize(p), hessian, 0);
        row = 0;
        return NextRow();
    }

    CovarianceRequest TakeResiduals(bool secondTry) {
        if (iv[kEvaluationFailed]) {
            if (secondTry || column > 0) return End(kCovarianceOversize);
            step[row] *= -0.5;
            Probe();
            return kCovarianceNeedsResidualsAgain;
        }
        if (fromGradients) return kCovarianceNeedsJacobian;

        const double rise = v[kF] - v[kSolutionF];
        if (column == 0)
            rises[row] = rise;
        else if (column < row)
            hessian[Packed(row, column)] = (rise - rises[row] - rises[column]) / (step[row] * step[column]);
        else
            hessian[Packed(row, row)] = (rise + rises[row]) / (step[row] * step[row]);
        return ++column <= row ? Probe() : NextRow();
    }

    CovarianceRequest TakeJacobian() {
        if (iv[kEvaluationOfX] <= 0) return End(kCovarianceNotComputed);
        for (int k = 1; k <= p; ++k) {
            const double derivative = (DOTPRD(n, j, k, r) - gradient[k]) / step[row];
            hessian[PackedSymmetric(row, k)] += k == row ? derivative : derivative / 2;
        }
        return NextRow();
    }

private:
    CovarianceRequest NextRow() {
        if (++row > p) return End(InvertHessian());
        column = 0;
        step[row] = std::copysign(v[fromGradients ? kDELTA0 : kDLTFDC] * TypicalSize(x0[row], d[row]), x0[row]);
        return Probe();
    }

    CovarianceRequest Probe() {
        VCOPY(p, x, x0);
        x[row] += column == row ? -step[row] : step[row];
        if (column == 0) step[row] = x[row] - x0[row];
        if (column > 0 && column < row) x[column] += step[column];
        return kCovarianceNeedsResiduals;
    }

    // These two leave the unscaled result in `factor` and return what belongs into iv[kCovarianceAt].

    int InvertGaussNewton() {
        if (iv[kFirstDependent] != 0) return kCovarianceIndefinite;
        LINVRT(p, hessian, factor);
        LTSQAR(p, hessian, hessian);
        for (int i = 1; i <= p; ++i) {
            for (int k = 1; k <= i; ++k) factor[PackedSymmetric(pivots[i], pivots[k])] = hessian[Packed(i, k)];
        }
        return ResultAt();
    }

    int InvertHessian() {
        int badRow = 0;
        LSQRT(1, p, hessian, hessian, badRow);
        if (badRow != 0 || (kind == kSandwich && iv[kFirstDependent] != 0)) return kCovarianceIndefinite;
        if (kind == kInverseHessian) {
            LINVRT(p, factor, hessian);
            LTSQAR(p, factor, factor);
            return ResultAt();
        }
        // With J^T J = R^T R, the result is M^T M for M = R H^-1, whose rows go into j.
        for (int i = 1; i <= p; ++i) {
            for (int k = 1; k <= p; ++k) j[i][pivots[k]] = k >= i ? factor[Packed(k, i)] : 0;
            LIVMUL(p, j[i], hessian, j[i]);
            LITVMU(p, j[i], hessian, j[i]);
        }
        for (int i = 1; i <= p; ++i) {
            for (int k = 1; k <= i; ++k) factor[Packed(i, k)] = DOTPRD(p, j, i, j, k);
        }
        return ResultAt();
    }

    int ResultAt() const { return static_cast<int>(factor + 1 - v); }

    CovarianceRequest End(int resultAt) {
        VCOPY(p, x, x0);
        VCOPY(n, r, bestResiduals);
        v[kF] = v[kSolutionF];
        iv[kEvaluationOfX] = iv[kSavedEvaluationOfX];
        iv[kCovarianceAt] = resultAt;
        const double variance = 2 * v[kF] / std::max(1, n - p);
        for (int i = 1; resultAt > 0 && i <= PackedSize(p); ++i) factor[i] *= variance;
        return kCovarianceDone;
    }

    const double* d;
    int* iv;
    const int* pivots;
    double** j;
    int n;
    int p;
    double* r;
    double* v;
    double* x;

    const int kind = std::clamp<int>(std::abs(iv[kCovarianceKind]), kSandwich, kInverseGaussNewton);
    const bool fromGradients = iv[kCovarianceKind] >= 0;
    int& row = iv[kProbeRow];
    int& column = iv[kProbeColumn];
    double* rises = spare;  ///< Of F, by the step in each parameter alone.
};

}  // namespace

void COVCLC(int& request, const double* d, int* iv, double** j, int n, int, int p, double* r, double* v, double* x) {
    Covariance covariance(d, iv, j, n, p, r, v, x);
    if (request == kCovarianceNeedsResiduals || request == kCovarianceNeedsResidualsAgain)
        request = covariance.TakeResiduals(request == kCovarianceNeedsResidualsAgain);
    else
        request = request == kCovarianceNeedsJacobian ? covariance.TakeJacobian() : covariance.Begin();
}
