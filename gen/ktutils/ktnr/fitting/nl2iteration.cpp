// The iteration. Each of its parts ends by calling the next, or by leaving a request or the outcome in iv[kStatus].

#include <array>

#include "ktnr/fitting/nl2state.h"

using namespace nl2;

namespace {

/// What the solve was doing when it last returned.
enum Phase : int { kBetweenIterations, kTryingSteps, kCompletingStep, kRenewingJacobian, kProbingCovariance };

class Iteration : Workspace {
public:
    Iteration(double* d, int* iv, double** j, int n, int p, double* r, double* v, double* x)
        : Workspace(v, n, p), d(d), iv(iv), pivots(iv + kPivots - 1), j(j), n(n), p(p), r(r), v(v), x(x) {}

    void Start() {
        Initialise();
        if (!MeasureResiduals()) return Report(kBadStartingPoint);
        VCOPY(n, bestResiduals, r);
        if (!IsJacobianUsable()) return Report(kNoJacobian);
        FactorJacobian();
        Report(kStart);
        BeginIteration();
    }

    void Resume() {
        iv[kOutcome] = 0;
        if (iv[kPhase] == kTryingSteps) return TryStep();
        if (iv[kPhase] == kBetweenIterations) return BeginIteration();
        // The covariance may have used up the factors, and the radius has shrunk with the last steps.
        v[kRadius] = FirstRadius();
        RequestJacobian(kRenewingJacobian);
    }

    void TakeResiduals() {
        if (!iv[kEvaluationFailed] && !MeasureResiduals()) iv[kEvaluationFailed] = 1;
        iv[kPhase] == kProbingCovariance ? ContinueCovariance() : AssessStep();
    }

    void TakeJacobian() {
        if (!IsJacobianUsable()) return GiveUpOnJacobian();
        if (iv[kPhase] == kProbingCovariance) return ContinueCovariance();
        FactorJacobian();
        if (iv[kPhase] == kRenewingJacobian) return BeginIteration();

        UpdateRadius();
        UpdateSecantModel();
        iv[kPhase] = kBetweenIterations;
        if (iv[kOutcome] != 0) return Finish();
        if (IsOutOfEvaluations()) return Report(kOutOfEvaluations);
        Report(kNeedJacobian);
        BeginIteration();
    }

private:
    void Initialise() {
        for (int slot : {kEvaluationFailed, kCovarianceAt, kIterations, kCovarianceEvaluations, kCovarianceJacobians})
            iv[slot] = 0;
        iv[kOutcome] = iv[kHeadingDue] = iv[kUnprintedIterations] = 0;
        iv[kEvaluations] = iv[kEvaluationOfX] = iv[kJacobians] = 1;
        iv[kGradientAt] = static_cast<int>(gradient + 1 - v);
        iv[kPhase] = kBetweenIterations;
        iv[kModel] = iv[kModelsUsed] = iv[kInitialS] == 2 ? kAugmented : kGaussNewton;

        VSCOPY(kEPSLON - 1, v, 0);
        v[kRadius] = FirstRadius();
        v[kSizeFactor] = 1;
        if (v[kDINIT] >= 0) VSCOPY(p, d, v[kDINIT]);
        if (v[kJTINIT] > 0) VSCOPY(p, jtol, v[kJTINIT]);
        if (v[kD0INIT] > 0) VSCOPY(p, d0, v[kD0INIT]);
        if (iv[kInitialS] == 0) VSCOPY(PackedSize(p), s, 0);
    }

    double FirstRadius() const { return v[kLMAX0] / (1 + v[kPHMXFC]); }
    bool IsOutOfEvaluations() const { return iv[kEvaluations] - iv[kCovarianceEvaluations] >= iv[kEvaluationLimit]; }
    bool HasImproved() const { return v[kF] < v[kPreviousF]; }

    void Report(int status) {
        iv[kStatus] = status;
        ITSMRY(d, iv, p, v, x);
    }

    void RequestResiduals(Phase phase) {
        iv[kPhase] = phase;
        iv[kEvaluationFailed] = 0;
        ++iv[kEvaluations];
        iv[kStatus] = kNeedResiduals;
    }

    void RequestJacobian(Phase phase) {
        iv[kPhase] = phase;
        ++iv[kJacobians];
        iv[kStatus] = kNeedJacobian;
    }

    bool MeasureResiduals() {
        const double norm = V2NORM(n, r);
        if (!(norm <= v[kRLIMIT])) return false;
        v[kF] = norm * norm / 2;
        return true;
    }

    bool IsJacobianUsable() const {
        const auto isFinite = [](double value) { return std::isfinite(value); };
        return iv[kEvaluationOfX] > 0 &&
               std::all_of(j + 1, j + n + 1, [&](double* row) { return std::all_of(row + 1, row + p + 1, isFinite); });
    }

    void GiveUpOnJacobian() {
        if (iv[kPhase] == kProbingCovariance) {
            iv[kEvaluationOfX] = 0;
            COVCLC(iv[kCovarianceRequest], d, iv, j, n, n, p, r, v, x);
        }
        Report(kNoJacobian);
    }

    void FactorJacobian() {
        DUPDAT(d, iv, j, n, n, p, v);
        for (int k = 1; k <= p; ++k) {
            if (!(d[k] > 0)) d[k] = 1;
            gradient[k] = DOTPRD(n, j, k, r);
            work[k] = gradient[k] / d[k];
        }
        v[kGradientNorm] = V2NORM(p, work);
        QRFACT(n, n, p, j, diagonal, pivots, iv[kFirstDependent], 1, work);
        RotateResiduals();
    }

    void RotateResiduals() {
        VCOPY(n, qtr, r);
        QAPPLY(n, n, p, j, qtr, iv[kFirstDependent]);
    }

    void BeginIteration() {
        iv[kPhase] = kBetweenIterations;
        if (iv[kIterations] >= iv[kIterationLimit]) return Report(kOutOfIterations);
        if (IsOutOfEvaluations()) return Report(kOutOfEvaluations);
        ++iv[kIterations];
        iv[kTrials] = iv[kRadiusChanges] = 0;
        iv[kModelsUsed] = iv[kModel];
        v[kPreviousF] = v[kF];
        VCOPY(p, x0, x);
        TryStep();
    }

    void TryStep() {
        if (IsOutOfEvaluations()) {
            if (!HasImproved()) return Report(kOutOfEvaluations);
            iv[kOutcome] = kOutOfEvaluations;
            return AcceptStep();
        }
        ComputeStep(step);
        VAXPY(p, x, 1, step, x0);
        ++iv[kTrials];
        RequestResiduals(kTryingSteps);
    }

    void ComputeStep(double* result) {
        int tries = -1;
        if (iv[kModel] == kGaussNewton) {
            PackTriangle(p, hessian, j, diagonal);
            return LMSTEP(d, gradient, iv[kFirstDependent], pivots, tries, p, qtr, hessian, result, v, work);
        }
        PackTriangle(p, factor, j, diagonal);
        double* scaledGradient = secant;
        for (int i = 1; i <= p; ++i) {
            scaledGradient[i] = gradient[i] / d[i];
            for (int k = 1; k <= i; ++k) {
                const int at = PackedSymmetric(pivots[i], pivots[k]);
                const double gaussNewton = DOTPRD(k, factor + Packed(i, 0), factor + Packed(k, 0));
                hessian[at] = (gaussNewton + s[at]) / d[pivots[i]] / d[pivots[k]];
            }
        }
        GQTSTP(d, scaledGradient, hessian, tries, factor, p, result, v, work);
    }

    void AssessStep() {
        ASSESS(d, iv, p, step, savedStep, v, x, x0);
        iv[kEvaluationOfX] == iv[kEvaluations] ? VCOPY(n, bestResiduals, r) : VCOPY(n, r, bestResiduals);
        if (iv[kOutcome] == 0 || iv[kOutcome] == kFalseConvergence) TestSingularConvergence();
        if (iv[kOutcome] != 0) return HasImproved() ? AcceptStep() : Finish();

        int verdict = iv[kVerdict];
        if (verdict != kChangeRadius && iv[kTrials] == 1 && OtherModelPredictedBetter()) {
            iv[kModel] = iv[kModel] == kGaussNewton ? kAugmented : kGaussNewton;
            if (verdict == kTryOtherModel) {
                iv[kModelsUsed] += 2;
                return TryStep();
            }
        }
        if (verdict == kTryOtherModel)
            verdict = v[kReduction] > v[kTUNER2] * v[kPredictedReduction] ? kAccept : kChangeRadius;
        if (verdict != kChangeRadius) return AcceptStep();

        iv[kRadiusChanges] += v[kRadiusFactor] > 1 ? 1 : -1;
        v[kRadius] = v[kRadiusFactor] * v[kStepLength];
        TryStep();
    }

    /// Not even a step of the length LMAX0 promises a reduction that counts.
    void TestSingularConvergence() {
        const double negligible = v[kRFCTOL] * v[kPreviousF];
        if (v[kPredictedReduction] > negligible || v[kReduction] > 2 * negligible) return;
        if (v[kNewtonLength] >= 0 && v[kNewtonLength] <= v[kLMAX0]) return;

        std::array<double, kRadius - kStepLength + 1> figures;
        std::copy_n(v + kStepLength, figures.size(), figures.begin());
        v[kRadius] = std::max(v[kLMAX0], v[kStepLength]);
        ComputeStep(spare);
        if (v[kPredictedReduction] <= negligible) iv[kOutcome] = kSingularConvergence;
        std::ranges::copy(figures, v + kStepLength);
    }

    double CurvatureOfS() {
        SLVMUL(p, work, s, step);
        return DOTPRD(p, step, work);
    }

    bool OtherModelPredictedBetter() {
        const double miss = v[kLastTrialF] - v[kPreviousF] + v[kPredictedReduction];
        const double otherMiss = miss + (iv[kModel] == kGaussNewton ? -0.5 : 0.5) * CurvatureOfS();
        return v[kFUZZ] * std::abs(otherMiss) < std::abs(miss);
    }

    /// Takes what the secant update needs of the old Jacobian, then asks for the new one.
    void AcceptStep() {
        RotateResiduals();
        RPTMUL(kTimesRT, pivots, j, n, p, diagonal, qtr, secant, work);
        VCOPY(p, oldGradient, gradient);
        iv[kCovarianceAt] = kCovarianceNotComputed;
        RequestJacobian(kCompletingStep);
    }

    void UpdateRadius() {
        if (iv[kVerdict] == kAcceptAndTestGradient) {
            // The model's gradient at the end of its step is -damping D^2 step.
            for (int k = 1; k <= p; ++k) work[k] = gradient[k] / d[k] + std::abs(v[kDamping]) * d[k] * step[k];
            const bool wellPredicted = V2NORM(p, work) <= v[kTUNER4] * v[kGradientNorm];
            const bool stillFalling = DOTPRD(p, gradient, step) < v[kTUNER5] * v[kSlope];
            if (wellPredicted || stillFalling) v[kRadiusFactor] = v[kINCFAC];
        }
        for (int k = 1; k <= p; ++k) work[k] = d[k] * step[k];
        v[kRadius] = v[kRadiusFactor] * V2NORM(p, work);
    }

    /// S is shrunk first when it overrates the curvature, so that it fades with the residuals.
    void UpdateSecantModel() {
        VAXPY(p, secant, -1, secant, gradient);
        const double seen = std::abs(DOTPRD(p, step, secant));
        const double expected = std::abs(CurvatureOfS());
        v[kSizeFactor] = seen < expected ? seen / expected : 1;
        VAXPY(p, spare, -1, oldGradient, gradient);
        double damped = 0;
        SLUPDT(s, v[kCOSMIN], p, v[kSizeFactor], step, work, work + p, spare, damped, secant);
    }

    void Finish() {
        if (iv[kOutcome] != kOutOfEvaluations) iv[kPhase] = kRenewingJacobian;
        const bool wanted = iv[kCovarianceKind] != 0 || iv[kPrintCovariance] != 0;
        if (!wanted || !HasConverged(iv[kOutcome]) || iv[kCovarianceAt] != kCovarianceNotComputed)
            return Report(iv[kOutcome]);
        iv[kCovarianceRequest] = kCovarianceBegin;
        ContinueCovariance();
    }

    void ContinueCovariance() {
        COVCLC(iv[kCovarianceRequest], d, iv, j, n, n, p, r, v, x);
        if (iv[kCovarianceRequest] == kCovarianceDone) return Finish();
        if (iv[kCovarianceRequest] == kCovarianceNeedsJacobian) {
            ++iv[kCovarianceJacobians];
            iv[kEvaluationOfX] = iv[kEvaluations];
            return RequestJacobian(kProbingCovariance);
        }
        ++iv[kCovarianceEvaluations];
        RequestResiduals(kProbingCovariance);
    }

    double* d;
    int* iv;
    int* pivots;
    double** j;
    int n;
    int p;
    double* r;
    double* v;
    double* x;
};

}  // namespace

void NL2ITR(double* d, int* iv, double** j, int n, int nn, int p, double* r, double* v, double* x) {
    if (iv[kStatus] != kNeedResiduals && iv[kStatus] != kNeedJacobian) PARCHK(iv, n, nn, p, v);
    if (iv[kStatus] > kStart) return;
    Iteration iteration(d, iv, j, n, p, r, v, x);
    switch (iv[kStatus]) {
        case kStart: return iteration.Start();
        case kNeedResiduals: return iteration.TakeResiduals();
        case kNeedJacobian: return iteration.TakeJacobian();
        default: return iteration.Resume();
    }
}

void DUPDAT(double* d, const int* iv, const double* const* j, int n, int, int p, const double* v) {
    if (iv[kScaleChoice] <= 0 || (iv[kScaleChoice] > 1 && iv[kIterations] > 0)) return;
    const double* jtol = v + kJTOL - 1;
    const double* d0 = jtol + p;
    for (int k = 1; k <= p; ++k) {
        d[k] = std::max(V2NORM(n, j, k), v[kDFAC] * d[k]);
        if (d[k] < jtol[k]) d[k] = std::max(d0[k], jtol[k]);
    }
}
