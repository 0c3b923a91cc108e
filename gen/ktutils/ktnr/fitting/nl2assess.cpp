// What to make of a trial step.

#include <limits>

#include "ktnr/fitting/nl2state.h"

using namespace nl2;

namespace {

/// The minimum, in lengths of the step, of the parabola with the step's slope and reduction; infinite without one.
double MinimumAlongStep(const double* v) {
    const double bend = -v[kSlope] - v[kReduction];
    return bend > 0 ? -v[kSlope] / (2 * bend) : std::numeric_limits<double>::infinity();
}

bool IsPoor(const double* v) {
    return v[kReduction] <= v[kTUNER1] * v[kPredictedReduction];
}

/// Also sets the factor of the radius. After falling back on an earlier trial, no further one is asked for.
Verdict Judge(int* iv, double* v, bool fellBack) {
    if (IsPoor(v)) {
        v[kRadiusFactor] = std::max(v[kRDFCMN], v[kReduction] < 0 ? MinimumAlongStep(v) : 0.5);
        if (iv[kTrials] == 1) return kTryOtherModel;
        return fellBack || v[kReduction] > v[kTUNER2] * v[kPredictedReduction] ? kAccept : kChangeRadius;
    }
    v[kRadiusFactor] = 1;
    if (fellBack || iv[kRadiusChanges] < 0 || v[kReduction] < -v[kTUNER3] * v[kSlope]) return kAcceptAndTestGradient;

    v[kRadiusFactor] = std::min(v[kRDFCMX], std::max(v[kINCFAC], MinimumAlongStep(v)));
    const bool heldByRadius = v[kDamping] > 0;
    return heldByRadius ? kChangeRadius : kAccept;
}

/// The Status, or 0. Singular convergence needs a step of its own and is left to the iteration.
int Convergence(const double* v, bool trustModel) {
    if (v[kF] < v[kAFCTOL]) return kAbsoluteConvergence;
    if (trustModel && v[kNewtonLength] >= 0) {
        const bool inF = v[kNewtonReduction] <= v[kRFCTOL] * v[kPreviousF];
        const bool inX = v[kDamping] == 0 && v[kRelativeStep] <= v[kXCTOL];
        if (inF) return inX ? kXAndRelativeConvergence : kRelativeConvergence;
        if (inX) return kXConvergence;
    }
    return IsPoor(v) && v[kRelativeStep] <= v[kXFTOL] ? kFalseConvergence : 0;
}

}  // namespace

void ASSESS(const double* d, int* iv, int p, double* step, double* savedStep, double* v, double* x, const double* x0) {
    if (iv[kTrials] < 1 || (iv[kModel] != kGaussNewton && iv[kModel] != kAugmented)) {
        iv[kOutcome] = kBadAssessment;
        return;
    }
    const bool failed = iv[kEvaluationFailed] != 0;
    if (failed) v[kF] = kBig;
    const bool beaten = iv[kTrials] > 1 && v[kF] >= v[kLastTrialF];
    const bool fallBack = beaten && v[kLastTrialF] < v[kPreviousF];
    if (beaten && iv[kModel] != iv[kModelOfLastTrial]) {
        iv[kModel] = iv[kModelOfLastTrial];
        iv[kModelsUsed] += 2;
    }
    if (fallBack) {
        v[kF] = v[kLastTrialF];
        VCOPY(p, step, savedStep);
        VAXPY(p, x, 1, step, x0);
        std::copy_n(v + kSavedStepFigures, kStepFigures, v + kStepLength);
    } else if (v[kF] < v[kPreviousF]) {
        iv[kEvaluationOfX] = iv[kEvaluations];
        VCOPY(p, savedStep, step);
        std::copy_n(v + kStepLength, kStepFigures, v + kSavedStepFigures);
    }
    iv[kModelOfLastTrial] = iv[kModel];
    v[kLastTrialF] = v[kF];
    v[kReduction] = v[kPreviousF] - v[kF];
    v[kRelativeStep] = RELDST(p, d, x, x0);

    const bool lost = failed && !fallBack;
    if (lost) v[kRadiusFactor] = v[kDECFAC];
    iv[kVerdict] = lost ? kChangeRadius : Judge(iv, v, fallBack);
    if (v[kReduction] <= 0) {
        v[kF] = v[kPreviousF];
        v[kReduction] = 0;
        VCOPY(p, x, x0);
    }
    iv[kOutcome] = Convergence(v, !lost && v[kReduction] <= 2 * v[kPredictedReduction]);
}
