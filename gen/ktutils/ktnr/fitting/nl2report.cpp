// What a solve prints.

#include <iterator>

#include "common/errors/kterror.h"
#include "ktnr/fitting/nl2state.h"

using namespace nl2;

namespace {

// Prints the progress and outcome of a solve, as far as the print entries of iv ask for it. ITSMRY
// chooses by iv[kStatus] between the start, an iteration line and the final report, and calls the
// matching methods of Report, a view of the solver's arrays. What must last from one call to the
// next, the count of unprinted iterations and whether a heading is due, is kept in iv, so printing
// changes iv although the methods are const.
const char* NameOf(int status) {
    switch (status) {
        case kXConvergence: return "X-CONVERGENCE";
        case kRelativeConvergence: return "RELATIVE FUNCTION CONVERGENCE";
        case kXAndRelativeConvergence: return "X- AND RELATIVE FUNCTION CONVERGENCE";
        case kAbsoluteConvergence: return "ABSOLUTE FUNCTION CONVERGENCE";
        case kSingularConvergence: return "SINGULAR CONVERGENCE";
        case kFalseConvergence: return "FALSE CONVERGENCE";
        case kOutOfEvaluations: return "FUNCTION EVALUATION LIMIT";
        case kOutOfIterations: return "ITERATION LIMIT";
        case kStopped: return "STOPX";
        case kBadStartingPoint: return "INITIAL SUM OF SQUARES OVERFLOWS";
        case kBadAssessment: return "BAD PARAMETERS TO ASSESS";
        default: return "J COULD NOT BE COMPUTED";
    }
}

struct Report {
    const double* d;
    int* iv;
    int p;
    const double* v;
    const double* x;

    // Gives a reduction as a share of the F before the step. A previous F of 0 yields 0 instead of
    // a division by zero.
    double Relative(RealSlot slot) const { return v[kPreviousF] > 0 ? v[slot] / v[kPreviousF] : 0; }
    // iv[kEvaluations] also counts the evaluations made for the covariance, which Statistics shows
    // on a line of their own.
    int Evaluations() const { return iv[kEvaluations] - iv[kCovarianceEvaluations]; }

    // The sign of kPrintEvery decides on the extra columns here and in IterationLine, so the two
    // must stay in step.
    void Heading(const char* indent) const {
        lprintf("%sIT  NF      F        RELDF      PRELDF     RELDX%s\n", indent,
                iv[kPrintEvery] > 0 ? "    MODEL    STPPAR      SIZE      D*STEP     NPRELDF" : "");
        iv[kHeadingDue] = 0;
    }

    void StartingPoint() const {
        if (iv[kPrintStart] == 0) return;
        lprintf("    I     INITIAL X[I]       D[I]\n");
        for (int i = 1; i <= p; ++i) lprintf("%5d%17.6e%14.3e\n", i, x[i], d[i]);
    }

    void StartingLine() const {
        if (iv[kPrintEvery] == 0) return;
        Heading("  ");
        lprintf("   0   1 %10.3e           \n", v[kF]);
    }

    // Ask once per call, because asking counts the iteration. With kPrintEvery at 3 or -3 the
    // count runs 1, 2, 3 and the third iteration is due; IterationLine then sets it back to 0.
    bool IsLineDue() const {
        if (iv[kPrintEvery] == 0) return false;
        if (iv[kStatus] == kNeedJacobian) return ++iv[kUnprintedIterations] >= std::abs(iv[kPrintEvery]);
        // Codes 3 to 9 get a closing line in any case. Codes 10 and 11 get one only if an
        // iteration has passed since the last line, which would otherwise be repeated. Codes from
        // 13 on get none.
        return iv[kStatus] < kOutOfIterations || (iv[kStatus] < kStart && iv[kUnprintedIterations] > 0);
    }

    void IterationLine() const {
        static constexpr const char* kModelNames[] = {"   G  ", "   S  ", "  G-S ", "  S-G ", " G-S-G", " S-G-S"};
        iv[kUnprintedIterations] = 0;
        if (iv[kHeadingDue]) Heading(" ");
        if (iv[kPrintEvery] < 0) {
            lprintf(" %3d %3d %10.3e %10.3e %10.3e %10.3e\n", iv[kIterations], Evaluations(), v[kF],
                    Relative(kReduction), Relative(kPredictedReduction), v[kRelativeStep]);
            return;
        }
        // The model code is the first model plus 2 for each change: starting with kAugmented (2)
        // and changing once gives 4, so index 3, "S-G". The clamp keeps other values inside the
        // table.
        lprintf(" %3d %3d %10.3e %10.3e %10.3e %10.3e %s %10.3e %10.3e %10.3e %10.3e\n", iv[kIterations], Evaluations(),
                v[kF], Relative(kReduction), Relative(kPredictedReduction), v[kRelativeStep],
                kModelNames[std::clamp<int>(iv[kModelsUsed], 1, std::ssize(kModelNames)) - 1], v[kDamping],
                v[kSizeFactor], v[kStepLength], Relative(kNewtonReduction));
    }

    void Statistics() const {
        if (iv[kPrintStatistics] == 0) return;
        lprintf("FUNCTION%17.6e   RELDX%20.6e\n FUNC. EVALS%8d         GRAD. EVALS%8d\n PRELDF%19.6e   NRELDF%18.6e\n",
                v[kF], v[kRelativeStep], Evaluations(), iv[kJacobians] - iv[kCovarianceJacobians],
                Relative(kPredictedReduction), Relative(kNewtonReduction));
        if (iv[kCovarianceEvaluations] > 0)
            lprintf("%4d EXTRA FUNC. EVALS FOR COVARIANCE\n", iv[kCovarianceEvaluations]);
        if (iv[kCovarianceJacobians] > 0) lprintf("%4d EXTRA GRAD. EVALS FOR COVARIANCE\n", iv[kCovarianceJacobians]);
    }

    void Solution() const {
        if (iv[kPrintSolution] != 0) {
            // Taking 1 off the index makes gradient[1] the entry v[iv[kGradientAt]], in keeping
            // with arrays that count from 1.
            const double* gradient = v + iv[kGradientAt] - 1;
            lprintf("    I      FINAL X(I)        D(I)          G(I)\n");
            for (int i = 1; i <= p; ++i) lprintf("%5d%17.6e%14.3e%14.3e\n", i, x[i], d[i], gradient[i]);
        }
        if (iv[kPrintCovariance] == 0) return;
        // The same entry holds either a reason, 0 or negative, or the place of the matrix in v.
        switch (iv[kCovarianceAt]) {
            case kCovarianceIndefinite: lprintf("++++++ INDEFINITE COVARIANCE MATRIX ++++++\n"); break;
            case kCovarianceOversize: lprintf("++++++ OVERSIZE STEPS IN COMPUTING COVARIANCE +++++\n"); break;
            case kCovarianceNotComputed: lprintf("++++++ COVARIANCE MATRIX NOT COMPUTED ++++++\n"); break;
            default: Covariance(v + iv[kCovarianceAt] - 1);
        }
    }

    void Covariance(const double* packed) const {
        static constexpr const char* kFormulas[] = {"H**-1 * (J**T * J) * H**-1", "H**-1", "(J**T * J)**-1"};
        // The sign of the kind only tells how the Hessian was differenced, so the formula follows
        // from its size: -2 picks "H**-1".
        lprintf("COVARIANCE = SCALE * %s\n", kFormulas[std::clamp(std::abs(iv[kCovarianceKind]), 1, 3) - 1]);
        for (int i = 1; i <= p; ++i) {
            lprintf("ROW%3d  ", i);
            // Only the lower triangle is stored, row after row: row 3 is packed[4] to packed[6].
            for (int k = 1; k <= i; ++k) lprintf("%12.4e", packed[Packed(i, k)]);
            lprintf("\n");
        }
    }
};

}  // namespace

void ITSMRY(const double* d, int* iv, int p, const double* v, const double* x) {
    const int status = iv[kStatus];
    if (!IsPrinting(iv) || status == kNeedResiduals) return;
    // Codes outside 2 to 15 have no report, only their number. Among them are the faults that
    // PARCHK leaves, such as 16 for bad sizes or the index of a bad setting.
    if (status < kNeedJacobian || status > kNoJacobian) {
        lprintf("***** IV[1] =,%5d *****\n", status);
        return;
    }
    const Report report{d, iv, p, v, x};
    if (status == kStart) {
        report.StartingPoint();
        return report.StartingLine();
    }
    if (report.IsLineDue()) report.IterationLine();
    if (status == kNeedJacobian) return;

    // Code 15 is the only one that reaches the default of NameOf from here, as 2 and 12 have
    // returned above.
    lprintf("***** %s *****\n", NameOf(status));
    // If the solve is resumed, its next iteration line comes after this report and needs a new
    // heading.
    iv[kHeadingDue] = 1;
    if (status == kBadAssessment) return;
    // Without a completed iteration there is no step or final point to describe, so the starting
    // point is shown instead.
    if (status == kBadStartingPoint || (status == kNoJacobian && iv[kIterations] == 0)) return report.StartingPoint();
    if (status != kNoJacobian) report.Statistics();
    report.Solution();
}
