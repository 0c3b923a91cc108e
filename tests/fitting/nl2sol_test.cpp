/*
 * Runs the whole solver on small problems and checks its behaviour at the edges: limits and
 * resumption, refused points, callbacks that fail, bad settings, covariances and printed reports.
 * A Solve holds the parameters and the work arrays iv and v, so repeated calls of Run on one
 * object go on from where the last one stopped. The cases change settings by slot before running
 * and then judge the status, the parameters or the captured output. Two problems serve nearly
 * everywhere, one with an exact fit and one with a remainder.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "common/process/ktprocess.h"
#include "solve.h"
#include "support/errors.h"

using namespace nl2;

namespace {

// Its residuals are 10 * (x2 - x1^2) and 1 - x1, so the minimum is 0 at (1, 1).
constexpr int kRosenbrock = 1;
// Three residuals in two parameters, a^2 + b^2 + ab, sin(a) and cos(b), whose least sum of squares
// is 0.773199.
constexpr int kMadsen = 24;

/// The test problem, except where `refuses(x, nf)`; there the callback says so or, `silently`, gives no number.
template <auto refuses, bool silently = false>
void Refusing(int n, int p, double* x, int& nf, double* r, int* ints, double* reals, NL2UserFunction function) {
    TESTR(n, p, x, nf, r, ints, reals, function);
    // Comes after the real residuals, so a point that isn't refused keeps them unchanged.
    if (!refuses(x, nf)) return;
    if (silently)
        r[1] = NAN;
    else
        nf = 0;
}

TEST(LeastSquares, ResumingAtEveryLimitReachesTheSameMinimum) {
    for (IntSlot limit : {kEvaluationLimit, kIterationLimit}) {
        Solve solve(kRosenbrock);
        double f = INFINITY;
        // Raises the limit by one after each stop, so the solver is interrupted at every possible
        // place and resumed from its saved state.
        for (solve.iv[limit] = 1; !HasConverged(solve.Run()); ++solve.iv[limit]) {
            ASSERT_EQ(solve.iv[kStatus], limit == kEvaluationLimit ? kOutOfEvaluations : kOutOfIterations);
            ASSERT_EQ(solve.iv[limit == kEvaluationLimit ? kEvaluations : kIterations], solve.iv[limit]);
            // Ends the loop should the solver never converge.
            ASSERT_LT(solve.iv[limit], 60);
            const double fAtX = std::pow(10 * (solve.x[2] - solve.x[1] * solve.x[1]), 2) + std::pow(1 - solve.x[1], 2);
            // After a stop x has to be the best point so far, not the last trial, or its sum would
            // not match the reported one.
            EXPECT_NEAR(solve.SumOfSquares(), fAtX, 1e-12);
            EXPECT_LE(fAtX, f);
            f = fAtX;
        }
        EXPECT_NEAR(solve.x[1], 1, 1e-9);
        // Slots count from 1, so element 0 of both arrays has to keep the value it was given.
        EXPECT_EQ(solve.iv[0], -77);
        EXPECT_EQ(solve.v[0], -7e77);
    }
}

TEST(LeastSquares, AConvergedSolveGoesOnWithATighterTolerance) {
    Solve solve(kMadsen);
    solve.v[kRFCTOL] = 0.1;
    ASSERT_TRUE(HasConverged(solve.Run()));
    // The state of the first solve stays in place; the smaller tolerance alone gives it a reason
    // to continue.
    solve.v[kRFCTOL] = 1e-10;
    solve.Run();
    EXPECT_NEAR(solve.SumOfSquares(), 0.773199, 1e-6);
}

TEST(LeastSquares, RefusedPointsShortenTheStep) {
    constexpr auto belowTheValley = [](double* x, int) { return x[2] < -0.1; };
    // A refusal through nf and a residual that is no number must have the same effect.
    for (NL2Residuals residuals : {Refusing<belowTheValley>, Refusing<belowTheValley, true>}) {
        Solve solve(kRosenbrock);
        EXPECT_TRUE(HasConverged(solve.Run(residuals)));
        EXPECT_NEAR(solve.x[2], 1, 1e-9);
    }
}

TEST(LeastSquares, FailuresAtTheStartLeaveTheParametersAlone) {
    constexpr auto always = [](double*, int) { return true; };
    // Accepts just points with the starting x[1]. Differences can't move that parameter to either
    // side and so yield no Jacobian, while with the exact one each step that changes it is refused
    // until the steps become too small.
    constexpr auto elsewhere = [](double* x, int) { return x[1] != -1.2; };
    // Besides refusals, the rows cover residuals of 1e200, whose squares overflow, and Jacobians
    // that are refused or contain no number.
    const struct {
        NL2Residuals residuals;
        NL2Jacobian jacobian;
        int status;
    } cases[] = {
        {Refusing<always>, TESTJ, kBadStartingPoint},
        {Refusing<always, true>, nullptr, kBadStartingPoint},
        {[](int, int, double*, int&, double* r, auto...) { r[1] = r[2] = 1e200; }, TESTJ, kBadStartingPoint},
        {TESTR, [](int, int, double*, int& nf, auto...) { nf = 0; }, kNoJacobian},
        {TESTR, [](int, int, double*, int&, double** j, auto...) { j[1][1] = NAN; }, kNoJacobian},
        {Refusing<elsewhere>, nullptr, kNoJacobian},
        {Refusing<elsewhere>, TESTJ, kFalseConvergence},
    };
    for (const auto& [residuals, jacobian, status] : cases) {
        Solve solve(kRosenbrock);
        EXPECT_EQ(solve.Run(residuals, jacobian), status);
        EXPECT_EQ(solve.x[1], -1.2);
    }
}

TEST(LeastSquares, DifferencesTurnToTheOtherSideAtTheEdgeOfTheDomain) {
    Solve solve(kRosenbrock);
    // The minimum (1, 1) lies on the edge, so a difference that increases x[2] there is refused
    // and has to be taken downwards.
    constexpr auto above = [](double* x, int) { return x[2] > 1; };
    solve.Run(Refusing<above>, nullptr);
    EXPECT_LT(solve.SumOfSquares(), 1e-10);
}

TEST(LeastSquares, UndeterminedParametersAreSingularConvergence) {
    Solve solve(kRosenbrock);
    // Both residuals depend on the sum alone. It is best at 2, where they are 1 and -1, while any
    // split between the two parameters is equally good.
    const NL2Residuals onlyTheSum = [](int, int, double* x, int&, double* r, auto...) {
        r[1] = x[1] + x[2] - 1;
        r[2] = x[1] + x[2] - 3;
    };
    const NL2Jacobian ones = [](int, int, double*, int&, double** j, auto...) {
        j[1][1] = j[1][2] = j[2][1] = j[2][2] = 1;
    };
    EXPECT_EQ(solve.Run(onlyTheSum, ones), kSingularConvergence);
    EXPECT_NEAR(solve.x[1] + solve.x[2], 2, 1e-5);
}

TEST(LeastSquares, AnErrorInACallbackEndsTheSolve) {
    Solve solve(kRosenbrock);
    // Returns false, so the point counts as accepted with proper residuals, and the error alone
    // has to stop the solver.
    constexpr auto failing = [](double*, int nf) {
        if (nf == 3) error.set("no model");
        return false;
    };
    EXPECT_EQ(solve.Run(Refusing<failing>), kNoMemory);
    // The evaluation that set the error is the last one.
    EXPECT_EQ(solve.iv[kEvaluations], 3);
    EXPECT_EQ(TakeError(), "no model");
}

TEST(LeastSquares, OverflowInATrialIsNoFault) {
    ktFPReset();
    // The exponential overflows at the second evaluation and raises the processor's overflow flag.
    // The refusal explains it, so the check afterwards must find nothing to report.
    constexpr auto overflowing = [](double* x, int nf) { return nf == 2 && std::isinf(std::exp(1e4 + x[1])); };
    EXPECT_TRUE(HasConverged(Solve(kRosenbrock).Run(Refusing<overflowing>)));
    ktCheckFPFault();
    EXPECT_FALSE(error);
}

TEST(LeastSquares, WorksWithoutScalingAndFromTheAugmentedModel) {
    Solve solve(kMadsen);
    solve.iv[kScaleChoice] = 0;
    solve.iv[kInitialS] = 2;
    // Fills the lower triangle of the symmetric 2 by 2 starting matrix that kInitialS = 2 asks
    // for, three values two blocks of p past kJTOL.
    std::fill_n(&solve.v[kJTOL + 2 * solve.p], 3, -1.0);
    EXPECT_TRUE(HasConverged(solve.Run()));
    EXPECT_NEAR(solve.SumOfSquares(), 0.773199, 1e-6);
}

TEST(LeastSquares, CovariancesAgreeWithTheExactHessian) {
    // The sign doesn't change the formula expected below, only the absolute value does.
    for (int kind : {1, 2, 3, -1, -2}) {
        Solve solve(kMadsen);
        solve.iv[kCovarianceKind] = kind;
        ASSERT_TRUE(HasConverged(solve.Run()));
        const double a = solve.x[1], b = solve.x[2], r = a * a + b * b + a * b;
        EXPECT_NEAR(solve.v[solve.iv[kResidualsAt]], r, 1e-14);

        // The elements of the Jacobian's product with itself, from the rows (2a + b, 2b + a), (cos
        // a, 0) and (0, -sin b).
        const double g11 = std::pow(2 * a + b, 2) + std::pow(std::cos(a), 2);
        const double g21 = (2 * a + b) * (2 * b + a);
        const double g22 = std::pow(2 * b + a, 2) + std::pow(std::sin(b), 2);
        // Adds each residual times its second derivatives for the exact Hessian; sin(a) * -sin(a)
        // gives the term -sin^2(a). Kind 3 does without.
        const double second = kind == 3 ? 0 : 1;
        const double h11 = g11 + second * (2 * r - std::pow(std::sin(a), 2));
        const double h21 = g21 + second * r;
        const double h22 = g22 + second * (2 * r - std::pow(std::cos(b), 2));
        const double det = h11 * h22 - h21 * h21;
        const double inverse[2][2] = {{h22 / det, -h21 / det}, {-h21 / det, h11 / det}};
        const double* covariance = &solve.v.at(solve.iv[kCovarianceAt]);
        for (const auto& [i, k] : {std::pair(0, 0), {1, 0}, {1, 1}}) {
            const double *u = inverse[i], *w = inverse[k];
            // Kind 1 puts the product of the Jacobians between two inverse Hessians, the others
            // use the inverse itself.
            const double sandwich = u[0] * (g11 * w[0] + g21 * w[1]) + u[1] * (g21 * w[0] + g22 * w[1]);
            // The variance is the sum of squares over n - p, here 3 - 2 = 1, so no division
            // appears.
            EXPECT_NEAR(*covariance++, solve.SumOfSquares() * (std::abs(kind) == 1 ? sandwich : u[k]), 1e-3) << kind;
        }
    }
}

TEST(LeastSquares, BadSettingsAreNamed) {
    // For a bad value in v the status is the number of its slot, as for the second tolerance,
    // V(88).
    const struct {
        void (*spoil)(Solve&);
        int status;
        const char* printed;
    } cases[] = {
        {[](Solve& s) { s.p = 0; }, kBadSizes, "///// BAD NN, N, OR P... NN =    2 N =    2, P =    0\n"},
        {[](Solve& s) { s.iv[kInitialS] = 3; }, kBadInitialS,
         "/////  INITS... IV[25] =   3 SHOULD BE BETWEEN 0 AND 2.\n"},
        {[](Solve& s) { s.v[kEPSLON] = 0.9, s.v[kDFAC] = 2; }, kDFAC,
         "/////  ,DFAC...... V(41) =  2.000e+00 SHOULD, BE BETWEEN  0.000e+00 AND  1.000e+00\n"},
        {[](Solve& s) { s.v[kJTINIT] = s.v[kJTOL + 1] = 0, s.v[kJTOL] = 1; }, kJTOL + 1,
         "///// JTOL(  2) = V( 88) =  0.000e+00 SHOULD BE POSITIVE.\n"},
        {[](Solve& s) { s.Run(), s.n = 900; }, kSizesChanged,
         "///// (NN,N,P) CHANGED FROM (    2,    2,  2,) TO (  900,,  900,  2).\n"},
        {[](Solve& s) { s.Run(), s.iv[kStatus] = -1; }, kBadStatus,
         "/////  IV[1] =   -1 SHOULD BE BETWEEN 0 AND 12.\n"},
    };
    for (const auto& [spoil, status, printed] : cases) {
        for (int printSwitch : {1, 4}) {
            const CapturedLines lines;
            Solve solve(kRosenbrock);
            spoil(solve);
            // Set after spoil, since some of those run a solve first and its report must not mix
            // with the complaint.
            solve.iv[kPrintSwitch] = printSwitch;
            EXPECT_EQ(solve.Run(), status);
            EXPECT_EQ(lines.messages, printSwitch == 1 ? printed : "");
        }
    }
}

TEST(LeastSquares, TheReportTellsTheWholeSolve) {
    const CapturedLines lines;
    Solve solve(kMadsen);
    IVVSET(solve.iv.data(), solve.v.data());
    // Differs from the default just set, so it has to appear in the list of changed values.
    solve.v[kLMAX0] = 10;
    solve.Run();
    std::size_t at = 0;
    for (const char* piece :
         {"NONDEFAULT VVALUES....\nLMAX0... V(35) =  1.0000000e+01\n", "    1     3.000000e+00     7.070e+00\n",
          "NPRELDF\n   0   1  8.466e+01           \n   1 ", "CONVERGENCE *****\nFUNCTION     3.865995e-01",
          "   2 EXTRA GRAD. EVALS FOR COVARIANCE\n", "FINAL X(I)", "(J**T * J) * H**-1\nROW  1  ", "\nROW  2  "}) {
        // Searches on from the previous match, so the pieces have to come in this order. The
        // function value 0.3866 is half of 0.773199.
        at = lines.messages.find(piece, at);
        ASSERT_NE(at, std::string::npos) << piece << " in\n" << lines.messages;
    }
}

TEST(LeastSquares, WithAllReportsOffOneLineRemains) {
    const CapturedLines lines;
    Solve solve(kRosenbrock);
    // Runs over all slots between the two, in NL2SOL's layout the iteration limit as well, which
    // fits the message expected below. The print switch is therefore set after the loop.
    for (int slot = kPrintCovariance; slot <= kPrintStart; ++slot) solve.iv[slot] = 0;
    solve.iv[kPrintSwitch] = 1;
    solve.Run();
    EXPECT_EQ(lines.messages, "***** ITERATION LIMIT *****\n");
}

TEST(LeastSquares, TheTestRunnerPrintsItsSummary) {
    const CapturedLines lines;
    int n = 0, p = 0;
    // The summary goes to standard output, not through the captured messages.
    testing::internal::CaptureStdout();
    NLTEST(n, p, kMadsen, "MADSEN", false);
    const std::string summary = testing::internal::GetCapturedStdout();
    EXPECT_NE(summary.find("PROBLEM  MADSEN\n"), std::string::npos) << summary;
    EXPECT_NE(summary.find("1.0    3.866e-01"), std::string::npos) << summary;
}

}  // namespace
