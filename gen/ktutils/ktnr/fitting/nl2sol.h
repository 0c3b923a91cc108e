#pragma once

// Nonlinear least squares by the adaptive method of Dennis, Gay and Welsch (ACM TOMS 7, 1981): finds the p parameters
// x that minimise F, half the sum of the squares of n residuals.
//
// Every array counts from 1 and its element 0 is never touched. The whole state of a solve lies in the arrays iv and
// v, whose entries nl2slots.h names:
//
//     std::vector<int> iv(NL2IntCount(p));
//     std::vector<double> v(NL2RealCount(n, p));
//     DFAULT(iv.data(), v.data());
//     iv[nl2::kIterationLimit] = 50;
//     NL2SOL(n, p, x, Residuals, Jacobian, iv.data(), v.data(), nullptr, data, nullptr);
//     if (nl2::HasConverged(iv[nl2::kStatus])) ...

#include <cstddef>

#include "ktnr/fitting/nl2slots.h"

/// The elements to allocate for iv, element 0 included.
constexpr std::size_t NL2IntCount(std::size_t p) {
    return 61 + p;
}
/// The elements to allocate for v, element 0 included.
constexpr std::size_t NL2RealCount(std::size_t n, std::size_t p) {
    return 94 + n * (p + 3) + p * (3 * p + 33) / 2;
}

using NL2UserFunction = void (*)(void*);
/// Fills r[1..n]. nf is the number of this evaluation; setting it to 0 refuses x, and a shorter step is tried.
using NL2Residuals = void (*)(int n, int p, double* x, int& nf, double* r, int* userInts, double* userReals,
                              NL2UserFunction userFunction);
/// Fills j[i][k], the derivative of r[i] by x[k]. nf is the number of the evaluation of the residuals at this x;
/// setting it to 0 ends the solve.
using NL2Jacobian = void (*)(int n, int p, double* x, int& nf, double** j, int* userInts, double* userReals,
                             NL2UserFunction userFunction);

/// Starts or resumes a solve as iv[kStatus] says, and leaves the outcome there and the best point in x. The last three
/// arguments only go to the callbacks. A pending `error` ends it with kNoMemory.
void NL2SOL(int n, int p, double* x, NL2Residuals residuals, NL2Jacobian jacobian, int* iv, double* v, int* userInts,
            double* userReals, NL2UserFunction userFunction);
/// The same with a Jacobian from finite differences.
void NL2SNO(int n, int p, double* x, NL2Residuals residuals, int* iv, double* v, int* userInts, double* userReals,
            NL2UserFunction userFunction);
/// The solve without callbacks. Start it with r and j (nn >= n rows) evaluated at x; while it returns kNeedResiduals or
/// kNeedJacobian, evaluate that at x and call again. It keeps factors in j, so j must otherwise be left alone.
void NL2ITR(double* d, int* iv, double** j, int n, int nn, int p, double* r, double* v, double* x);

/// Installs the default settings and sets kStart.
void DFAULT(int* iv, double* v);
/// Checks sizes and settings, leaving the code of a fault in iv[kStatus], and reports those that were changed.
void PARCHK(int* iv, int n, int nn, int p, double* v);
/// Prints what belongs to iv[kStatus] to the message window: the start, an iteration or the final report.
void ITSMRY(const double* d, int* iv, int p, const double* v, const double* x);
/// Switches printing on.
void IVVSET(int* iv, double* v);

/// k itself for 1 to 4, else 0; IMDCON(1) is the default of the print switch.
int IMDCON(int k);
/// 1 the smallest number, 2 its root, 3 the unit roundoff, 4 its root, 5 the root of 6, the largest number.
double RMDCON(int k);
