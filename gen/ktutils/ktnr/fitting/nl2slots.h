#pragma once

// The names of the entries of the least-squares solver's arrays iv and v, and of its outcomes.

namespace nl2 {

/// The values of iv[kStatus]. From 19 to 45 and from 87 on it is the index of a bad entry of v.
enum Status : int {
    kStartWithDefaults = 0,
    kNeedResiduals = 1,
    kNeedJacobian = 2,
    // A call with one of the codes from here to kStopped resumes the solve.
    kXConvergence = 3,
    kRelativeConvergence = 4,
    kXAndRelativeConvergence = 5,
    kAbsoluteConvergence = 6,
    kSingularConvergence = 7,  ///< F cannot be lowered, but the data do not determine all parameters.
    kFalseConvergence = 8,     ///< The steps became tiny at a point that is not known to be a minimum.
    kOutOfEvaluations = 9,
    kOutOfIterations = 10,
    kStopped = 11,  ///< Never returned.
    kStart = 12,
    kBadStartingPoint = 13,
    kBadAssessment = 14,
    kNoJacobian = 15,
    kBadSizes = 16,
    kSizesChanged = 17,
    kBadInitialS = 18,
    kBadStatus = 50,
    kNoMemory = 51,
};

constexpr bool HasConverged(int status) {
    return status >= kXConvergence && status <= kAbsoluteConvergence;
}

/// The entries of iv for callers. Those ending in "At" hold an index of v.
enum IntSlot : int {
    kStatus = 1,
    kEvaluationFailed = 2,
    kEvaluations = 6,
    kEvaluationOfX = 7,  ///< The number of the evaluation that gave the present residuals.

    kPrintCovariance = 14,
    /// 0 none; a size of 1 H^-1 J^T J H^-1, 2 H^-1, 3 (J^T J)^-1, each times 2 F / max(1, n - p). The Hessian H comes
    /// from differences of gradients, or of F when this is negative.
    kCovarianceKind = 15,
    kScaleChoice = 16,  ///< The scale d follows the Jacobian: 1 always, above 1 at the start, else never.
    kEvaluationLimit = 17,
    kIterationLimit = 18,
    kPrintEvery = 19,  ///< Iterations between lines, which are short when this is negative.
    kPrintSettings = 20,
    kPrintSwitch = 21,  ///< Nothing is printed unless this is 1, 2 or 3.
    kPrintSolution = 22,
    kPrintStatistics = 23,
    kPrintStart = 24,
    kInitialS = 25,  ///< 0 zero; else packed from v[kJTOL + 2 p] on, and with 2 used from the first step.

    kCovarianceAt = 26,  ///< Of the packed lower triangle; or a NoCovariance.
    kScaleAt = 27,
    kGradientAt = 28,
    kJacobians = 30,
    kIterations = 31,
    kJacobianAt = 33,
    kCovarianceEvaluations = 40,
    kCovarianceJacobians = 41,
    kResidualsAt = 50,
    kPivots = 61,  ///< The first of p.
};

enum NoCovariance : int { kCovarianceNotComputed = 0, kCovarianceIndefinite = -1, kCovarianceOversize = -2 };

/// The entries of v for callers: results, then the settings under their printed names.
enum RealSlot : int {
    kGradientNorm = 1,  ///< Lengths are measured in the scale d.
    kStepLength = 2,
    kNewtonLength = 3,  ///< Negative when the model has no single minimum.
    kSlope = 4,         ///< The gradient times the step.
    kDamping = 5,       ///< The Levenberg-Marquardt parameter; negative when the model is singular or indefinite there.
    kNewtonReduction = 6,
    kPredictedReduction = 7,
    kRadius = 8,
    kF = 10,
    kReduction = 11,
    kPreviousF = 13,
    kRadiusFactor = 16,
    kRelativeStep = 17,
    kSizeFactor = 47,

    kEPSLON = 19,  ///< Relative accuracy of a constrained step.
    kPHMNFC,       ///< How far a step may fall short of the radius,
    kPHMXFC,       ///< and exceed it.
    kDECFAC,       ///< Shrinks the radius after a failed evaluation.
    kINCFAC,       ///< Widens the radius.
    kRDFCMN,       ///< The smallest factor of the radius,
    kRDFCMX,       ///< and the largest.
    kTUNER1,       ///< Below this share of the predicted reduction a step is poor,
    kTUNER2,       ///< and below this one useless.
    kTUNER3,       ///< Above this share of the linear prediction a longer step is tried.
    kTUNER4,       ///< The radius grows when the new gradient was predicted as well as this,
    kTUNER5,       ///< or keeps this share of the slope.
    kAFCTOL,       ///< Tolerance of absolute function convergence,
    kRFCTOL,       ///< of relative function convergence,
    kXCTOL,        ///< of X-convergence
    kXFTOL,        ///< and of false convergence.
    kLMAX0,        ///< The longest first step; raise it for residuals whose norm is beyond 1e10.
    kDLTFDJ,       ///< Relative step of the finite-difference Jacobian.
    kD0INIT,       ///< When positive, fills D0, the scales of columns whose norm is below JTOL.
    kDINIT,        ///< Unless negative, fills d at the start.
    kJTINIT,       ///< When positive, fills JTOL.
    kDLTFDC,       ///< Relative step of the Hessian from values of F.
    kDFAC,         ///< The share of a scale that is kept at least.
    kRLIMIT,       ///< Residuals of a larger norm count as a failed evaluation.
    kCOSMIN,       ///< The smallest cosine that the secant update takes in full.
    kDELTA0,       ///< Relative step of the Hessian from gradients.
    kFUZZ,         ///< How much better the other model must predict to be chosen.

    kJTOL = 87,  ///< The first of p; the p elements of D0 follow.
};

}  // namespace nl2
