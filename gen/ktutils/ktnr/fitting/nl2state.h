#pragma once

// What the solver keeps in iv and v for itself. For the sources of this folder only.

#include <algorithm>
#include <cmath>

#include "ktnr/fitting/nl2blocks.h"
#include "ktnr/fitting/nl2sol.h"

namespace nl2 {

inline constexpr double kTiny = 1.7e-308;
inline constexpr double kRoundoff = 2.22044604925e-16;
inline constexpr double kBig = 1.7e308;

enum PrivateIntSlot : int {
    kVerdict = 3,
    kModelOfLastTrial = 4,
    kModel = 5,
    kRadiusChanges = 8,  ///< In this iteration: widenings count up, shrinkings down.
    kTrials = 10,        ///< In this iteration.
    kPhase = 11,
    kCheckedScaleChoice = 29,
    kFirstDependent = 32,
    kOutcome = 34,  ///< The Status that ends the solve once the iteration is complete, or 0.
    kCovarianceRequest = 35,
    kProbeRow = 36,
    kProbeColumn = 37,
    kSavedEvaluationOfX = 38,
    kHeadingDue = 39,
    kCheckedN = 45,
    kCheckedNN = 46,
    kCheckedP = 47,
    kUnprintedIterations = 48,
    kModelsUsed = 57,  ///< The first Model of the iteration plus 2 for each change.
};

enum PrivateRealSlot : int {
    kLastTrialF = 12,
    kSolutionF = 48,
    kCheckedSettings = 51,
    kSavedStepFigures = 78,
};

enum Model : int { kGaussNewton = 1, kAugmented = 2 };

enum Verdict : int {
    kTryOtherModel = 1,  ///< If it would have predicted better; else as kAccept or kChangeRadius.
    kAcceptAndTestGradient = 3,
    kAccept = 4,
    kChangeRadius = 5,
};

/// The entries from v[kStepLength] on that describe a step.
inline constexpr int kStepFigures = kPredictedReduction - kStepLength + 1;

/// The place of element (i, k), k <= i, in a packed triangle.
constexpr int Packed(int i, int k) {
    return i * (i - 1) / 2 + k;
}
constexpr int PackedSize(int p) {
    return Packed(p, p);
}
constexpr int PackedSymmetric(int i, int k) {
    return Packed(std::max(i, k), std::min(i, k));
}

inline bool IsPrinting(const int* iv) {
    return iv[kPrintSwitch] >= 1 && iv[kPrintSwitch] <= 3;
}

/// What a step for a finite difference is relative to.
inline double TypicalSize(double x, double scale) {
    return std::max(std::abs(x), scale > 0 ? 1 / scale : 1);
}

/// The pieces of v, each counted from 1.
struct Workspace {
    Workspace(double* v, int n, int p) {
        auto take = [next = v + kJTOL - 1](int count) mutable { return (next += count) - count; };
        jtol = take(p);
        d0 = take(p);
        s = take(PackedSize(p));
        for (double** vector : {&x0, &step, &savedStep, &gradient, &oldGradient, &secant, &diagonal, &spare})
            *vector = take(p);
        bestResiduals = take(n);
        qtr = take(n);
        hessian = take(PackedSize(p));
        work = take(4 * p);
        factor = take(PackedSize(p));
    }

    double* jtol;
    double* d0;
    double* s;  ///< The secant estimate of what the Hessian has beyond J^T J.
    double* x0;
    double* step;
    double* savedStep;
    double* gradient;
    double* oldGradient;
    double* secant;  ///< What S should turn the step into.
    double* diagonal;
    double* spare;
    double* bestResiduals;
    double* qtr;
    double* hessian;
    double* work;  ///< May run on into `factor`.
    double* factor;
};

/// Packs the transpose of the factor R that QRFACT left.
void PackTriangle(int p, double* packed, const double* const* j, const double* diagonal);

}  // namespace nl2
