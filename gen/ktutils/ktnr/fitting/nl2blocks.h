#pragma once

// The building blocks of the least-squares solver. Vectors count from 1, matrices are row pointers a[1..][1..], and
// "packed" is a lower triangle stored row by row from element 1.

/// Judges the trial x = x0 + step, whose F is in v. Leaves the best point of the iteration in x, and in iv the Verdict
/// and the code of a convergence. savedStep keeps the best step between the trials.
void ASSESS(const double* d, int* iv, int p, double* step, double* savedStep, double* v, double* x, const double* x0);

enum CovarianceRequest : int {
    kCovarianceBegin = 0,
    kCovarianceNeedsResiduals = 1,
    kCovarianceNeedsResidualsAgain = 2,  ///< The point before was refused.
    kCovarianceNeedsJacobian = 3,
    kCovarianceDone = 4,
};
/// Computes the covariance at the end of a solve. Call it with kCovarianceBegin, then with each request fulfilled at x
/// (F in v) until it is done; x and r are then back, and j is lost.
void COVCLC(int& request, const double* d, int* iv, double** j, int n, int nn, int p, double* r, double* v, double* x);

/// Lets the scale d follow the norms of the Jacobian's columns.
void DUPDAT(double* d, const int* iv, const double* const* j, int n, int nn, int p, const double* v);

// The two steps minimise a quadratic model within v[kRadius] and fill v[kStepLength] to v[kPredictedReduction]. `tries`
// counts the factorisations; pass a negative number for a new model.

/// The gradient is divided by d, and the packed Hessian by d on both sides. l is packed scratch; work holds 4 p.
void GQTSTP(const double* d, const double* scaledGradient, const double* scaledHessian, int& tries, double* l, int p,
            double* step, double* v, double* work);
/// From the results of QRFACT, with the transpose of R packed. work holds p (p + 7) / 2.
void LMSTEP(const double* d, const double* gradient, int& firstDependent, const int* pivots, int& tries, int p,
            const double* qtr, const double* r, double* step, double* v, double* work);

/// Householder QR in place, exchanging the columns from firstFree on. R lies above the diagonal and in `diagonal`.
/// firstDependent becomes 0, or the first column that depends on those before; R is zero from that row on.
void QRFACT(int nn, int n, int p, double** j, double* diagonal, int* pivots, int& firstDependent, int firstFree,
            double* norms);
/// r becomes Q^T r.
void QAPPLY(int nn, int n, int p, const double* const* j, double* r, int& firstDependent);

enum TriangleProduct : int { kTimesR = 1, kTimesRTR = 2, kTimesRT = 3 };
/// With the factor R and permutation P of QRFACT, y becomes R P^T x, P R^T R P^T x or P R^T x. y may be x.
void RPTMUL(int product, const int* pivots, const double* const* j, int nn, int p, const double* diagonal,
            const double* x, double* y, double* work);

/// Multiplies the packed s by `size` and corrects it so that s step = y, by the least change in a metric that turns the
/// step into gradientChange. u is scratch, as is w; wScale is below 1 when cosMin damped the correction.
void SLUPDT(double* s, double cosMin, int p, double size, const double* step, double* u, double* w,
            const double* gradientChange, double& wScale, const double* y);
/// y = S x for a packed symmetric S.
void SLVMUL(int p, double* y, const double* s, const double* x);

// For a packed triangular L. A result may replace the operand of its shape.

void LINVRT(int n, double* inverse, const double* l);
/// Solves L^T x = y.
void LITVMU(int n, double* x, const double* l, const double* y);
/// Solves L x = y.
void LIVMUL(int n, double* x, const double* l, const double* y);
/// The rows from firstRow on of the Cholesky factor of a. badRow becomes 0, or the row of a pivot that is not positive,
/// which is left on the diagonal.
void LSQRT(int firstRow, int n, double* l, const double* a, int& badRow);
/// a = L^T L.
void LTSQAR(int n, double* a, const double* l);
/// A close upper bound s of the smallest singular value; x becomes a unit vector with |L^T x| = s, and y scratch.
double LSVMIN(int p, const double* l, double* x, double* y);

/// max d |x - x0| over max d (|x| + |x0|), or 0.
double RELDST(int p, const double* d, const double* x, const double* x0);

double DOTPRD(int p, const double* x, const double* y);
double DOTPRD(int n, const double* x, const double* const* j, int column);
double DOTPRD(int n, const double* const* j, int column, const double* y);
double DOTPRD(int n, const double* const* j, int jColumn, const double* const* k, int kColumn);
/// The Euclidean norm, free of overflow and underflow on the way.
double V2NORM(int p, const double* x);
double V2NORM(int n, const double* const* j, int column);
/// w = a x + y.
void VAXPY(int p, double* w, double a, const double* x, const double* y);
void VCOPY(int p, double* y, const double* x);
void VCOPY(int n, double* y, const double* const* j, int column);
void VSCOPY(int p, double* y, double s);
