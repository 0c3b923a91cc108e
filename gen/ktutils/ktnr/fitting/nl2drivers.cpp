// The two loops that answer the iteration's requests from callbacks.

#include <memory>

#include "common/errors/kterror.h"
#include "common/numbers/ktalloc.h"
#include "common/process/ktprocess.h"
#include "ktnr/fitting/nl2state.h"

using namespace nl2;

namespace {

constexpr double kLeastDifferenceStep = 1000 * kRoundoff;

struct Driver {
    int n;
    int p;
    double* x;
    NL2Residuals residuals;
    NL2Jacobian jacobian;  ///< Null for finite differences.
    int* iv;
    double* v;
    int* userInts;
    double* userReals;
    NL2UserFunction userFunction;

    void Run() {
        const FPFlagsKeeper trialStepsMayOverflow;
        const bool starting = iv[kStatus] == kStartWithDefaults || iv[kStatus] == kStart;
        if (!HasSoundSizes(starting)) return PARCHK(iv, n, n, p, v);
        LayOut();
        if (starting && !EvaluateStartingPoint()) return Stop(kBadStartingPoint);

        const auto release = [this](double** rows) { free_darray2D(rows, 1, n, 1, p); };
        const std::unique_ptr<double*, decltype(release)> matrix(darray2D(1, n, 1, p), release);
        if (!matrix) {
            iv[kStatus] = kNoMemory;
            return;
        }
        double** j = matrix.get();
        for (int k = 1; k <= p; ++k) LoadColumn(j, k);
        if (starting) EvaluateJacobian(j);
        if (starting && iv[kEvaluationOfX] <= 0)
            Stop(kNoJacobian);
        else
            Iterate(j);
        for (int k = 1; k <= p; ++k) VCOPY(n, StoredColumn(k), j, k);
    }

    /// With others not even the layout of v could be trusted.
    bool HasSoundSizes(bool starting) const {
        return n >= 1 && p >= 1 && (starting || (n == iv[kCheckedN] && p == iv[kCheckedP]));
    }

    void LayOut() {
        iv[kScaleAt] = 94 + 2 * n + p * (3 * p + 31) / 2;
        iv[kResidualsAt] = iv[kScaleAt] + p;
        iv[kJacobianAt] = iv[kResidualsAt] + n;
    }

    double* Scale() const { return v + iv[kScaleAt] - 1; }
    double* Residuals() const { return v + iv[kResidualsAt] - 1; }
    double* StoredColumn(int k) const { return v + iv[kJacobianAt] - 1 + static_cast<std::ptrdiff_t>(k - 1) * n; }

    void LoadColumn(double** j, int k) const {
        const double* column = StoredColumn(k);
        for (int i = 1; i <= n; ++i) j[i][k] = column[i];
    }

    void Stop(Status status) {
        iv[kStatus] = status;
        ITSMRY(Scale(), iv, p, v, x);
    }

    bool EvaluateStartingPoint() {
        iv[kEvaluations] = iv[kEvaluationOfX] = 1;
        iv[kIterations] = 0;
        if (!jacobian && iv[kScaleChoice] > 0) VSCOPY(p, Scale(), 1);
        if (!jacobian && v[kDINIT] > 0) VSCOPY(p, Scale(), v[kDINIT]);
        return Evaluate(1, Residuals());
    }

    void Iterate(double** j) {
        while (!error) {
            NL2ITR(Scale(), iv, j, n, n, p, Residuals(), v, x);
            if (iv[kStatus] == kNeedJacobian)
                EvaluateJacobian(j);
            else if (iv[kStatus] != kNeedResiduals)
                return;
            else if (!Evaluate(iv[kEvaluations], Residuals()))
                iv[kEvaluationFailed] = 1;
        }
        if (iv[kStatus] == kNeedResiduals) VCOPY(p, x, Workspace(v, n, p).x0);
        iv[kStatus] = kNoMemory;
    }

    bool Evaluate(int number, double* r) {
        residuals(n, p, x, number, r, userInts, userReals, userFunction);
        return number > 0 && std::all_of(r + 1, r + n + 1, [](double value) { return std::isfinite(value); });
    }

    /// A failure clears iv[kEvaluationOfX].
    void EvaluateJacobian(double** j) {
        if (jacobian) return jacobian(n, p, x, iv[kEvaluationOfX], j, userInts, userReals, userFunction);
        for (int k = 1; k <= p && iv[kEvaluationOfX] > 0; ++k) {
            if (Differentiate(k))
                LoadColumn(j, k);
            else
                iv[kEvaluationOfX] = 0;
        }
    }

    bool Differentiate(int k) {
        double* column = StoredColumn(k);
        const double centre = x[k];
        double h = v[kDLTFDJ] * TypicalSize(centre, Scale()[k]);
        for (x[k] = centre + h; !Evaluate(iv[kEvaluationOfX], column); x[k] = centre + h) {
            h *= -0.5;
            if (std::abs(h) >= kLeastDifferenceStep && std::isfinite(h) && centre + h != centre) continue;
            x[k] = centre;
            return false;
        }
        h = x[k] - centre;  // What rounding has left of it.
        x[k] = centre;
        const double* r = Residuals();
        for (int i = 1; i <= n; ++i) column[i] = (column[i] - r[i]) / h;
        return true;
    }
};

}  // namespace

void NL2SOL(int n, int p, double* x, NL2Residuals residuals, NL2Jacobian jacobian, int* iv, double* v, int* userInts,
            double* userReals, NL2UserFunction userFunction) {
    Driver{n, p, x, residuals, jacobian, iv, v, userInts, userReals, userFunction}.Run();
}

void NL2SNO(int n, int p, double* x, NL2Residuals residuals, int* iv, double* v, int* userInts, double* userReals,
            NL2UserFunction userFunction) {
    if (iv[kStatus] == kStartWithDefaults) DFAULT(iv, v);
    // Differences of gradients that are differences themselves would be noise.
    iv[kCovarianceKind] = -std::abs(iv[kCovarianceKind]);
    if (iv[kCovarianceKind] == 0 && iv[kPrintCovariance] != 0) iv[kCovarianceKind] = -1;
    Driver{n, p, x, residuals, nullptr, iv, v, userInts, userReals, userFunction}.Run();
}
