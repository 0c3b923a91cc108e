/*
 * Checks the building blocks of the solver one at a time: the norm, the pivoted QR factors, the
 * step within a trust region and the secant update. Expected values come from a separate route,
 * such as a direct matrix product or a search over a grid. Arrays count from 1, so those written
 * out here begin with an unused 0, and symmetric matrices are stored as a lower triangle by rows.
 */
#include "ktnr/fitting/nl2blocks.h"

#include <gtest/gtest.h>

#include <cmath>

#include "ktnr/fitting/nl2sol.h"
#include "ktnr/matrices/ktmatrix.h"

using namespace nl2;

namespace {

TEST(SolverBlocks, NormsSurviveTheEndsOfTheRange) {
    for (double unit : {1e-300, 1.0, 1e300}) {
        // Squaring these directly would overflow at 1e300 and vanish at 1e-300; the scaled result
        // is still 5 units.
        const double x[] = {0, 3 * unit, -4 * unit};
        EXPECT_DOUBLE_EQ(V2NORM(2, x), 5 * unit);
    }
}

TEST(SolverBlocks, QrFactorsReproduceTheNormalMatrixAndFindDependentColumns) {
    // The second column is a multiple of the first; the third is merely small.
    const Matrix<double> original{{1, 2e9, 1e-12}, {2, 4e9, 0}, {3, 6e9, -2e-12}, {-1, -2e9, 5e-12}};
    // Factoring overwrites its matrix, and the original is needed for comparison.
    Matrix<double> j = original;
    double diagonal[4], work[4], y[4];
    int pivots[4], firstDependent = 0;
    QRFACT(4, 4, 3, j.rowPointers(), diagonal, pivots, firstDependent, 1, work);
    // Counts in pivoted order: two independent columns come first, then the one that depends on
    // them.
    EXPECT_EQ(firstDependent, 3);

    // Chosen so that all three columns contribute at similar size: 1 * 1, 1e-9 * 2e9 = 2 and 3e12
    // * 1e-12 = 3. An error in the tiny column would otherwise be lost.
    const double x[] = {0, 1, 1e-9, 3e12};
    RPTMUL(kTimesRTR, pivots, j.rowPointers(), 4, 3, diagonal, x, y, work);
    Matrix<double> normal;
    MatrixTMult(normal, original, 'T', original, 'N');
    const Vector<double> expected = normal * Vector<double>{x[1], x[2], x[3]};
    for (int k = 1; k <= 3; ++k) EXPECT_NEAR(y[k] / expected[k], 1, 1e-13);
}

TEST(SolverBlocks, TheConstrainedStepIsNearlyTheBestInTheDisc) {
    const struct {
        // The elements 1 to 3 of hessian are h11, h21 and h22.
        double gradient[3], hessian[4];
    } cases[] = {
        {{0, 1, 1}, {0, 4, 1, 3}},     // The minimum is inside.
        {{0, 30, -9}, {0, 4, 1, 3}},   // It is outside.
        {{0, 1, 1}, {0, 1, 5, -2}},    // Indefinite.
        {{0, 0.1, 0}, {0, 1, 0, -2}},  // The gradient knows nothing of the way down.
        {{0, 0, 0}, {0, 1, 3, 1}},     // A saddle.
        {{0, 1, 1}, {0, 1, 1, 1}},     // Singular.
    };
    for (const auto& [g, h] : cases) {
        // The decrease that the quadratic model promises for the step (a, b), positive when it
        // goes down.
        const auto fall = [g = g, h = h](double a, double b) {
            return -(g[1] * a + g[2] * b + (h[1] * a * a + 2 * h[2] * a * b + h[3] * b * b) / 2);
        };
        double best = 0;
        for (double radius = 0; radius <= 1; radius += 1. / 64) {
            // Tries the unit disc in rings 1/64 apart. In the fourth case the step (0, 1) gains 1
            // although the gradient has no part in that direction.
            for (double t = 0; t < 6.3; t += 0.01) best = std::max(best, fall(radius * cos(t), radius * sin(t)));
        }
        int iv[61], tries = -1;
        double v[94], l[4], step[3], work[9];
        const double d[] = {0, 1, 1};
        DFAULT(iv, v);
        v[kRadius] = 1;
        GQTSTP(d, g, h, tries, l, 2, step, v, work);
        // The solver may miss the radius of 1 by up to a tenth.
        EXPECT_LE(std::hypot(step[1], step[2]), 1.1);
        EXPECT_NEAR(v[kPredictedReduction], fall(step[1], step[2]), 1e-12);
        EXPECT_GT(v[kPredictedReduction], 0.8 * best);
    }
}

TEST(SolverBlocks, TheSecantUpdateFulfilsTheSecantEquation) {
    double s[] = {0, 2, -1, 3}, u[3], w[3], wScale = 0;
    const double step[] = {0, 1, 2}, gradientChange[] = {0, 0.5, 3}, y[] = {0, -4, 7};
    // Before the update the matrix maps the step (1, 2) to (0, 5); afterwards it has to give (-4,
    // 7).
    SLUPDT(s, 1e-6, 2, 0.5, step, u, w, gradientChange, wScale, y);
    EXPECT_NEAR(s[1] + 2 * s[2], -4, 1e-14);
    EXPECT_NEAR(s[2] + 2 * s[3], 7, 1e-14);
}

}  // namespace
