#pragma once

// Cross products of Bessel functions of one order at two arguments, as mantissas of a common exp(e):
//   0: J(x1) Y(x2) - Y(x1) J(x2)      1: J'(x1) Y(x2) - Y'(x1) J(x2)
//   2: J(x1) Y'(x2) - Y(x1) J'(x2)    3: J'(x1) Y'(x2) - Y'(x1) J'(x2)
// Failures are recorded in `error`.

#include <complex>

struct BesselProdsD {
    double p0 = 0, p1 = 0, p2 = 0, p3 = 0;
    double w1 = 0, w2 = 0;  ///< The Wronskians at x1 and x2; plain values.
};

struct BesselProds {
    std::complex<double> P0, P1, P2, P3;
};

/// The bits of CalcBesselProds' `which`.
enum BesselProduct : int { kBesselP0 = 1, kBesselP1 = 2, kBesselP2 = 4, kBesselP3 = 8, kAllBesselProducts = 15 };

/// For x1, x2 > 0. After a failure the products are no numbers.
void CalcBesselProdsJY(BesselProdsD& P, double& e, double x1, double x2, double nu);
/// The same with I for J and K for Y.
void CalcBesselProdsIK(BesselProdsD& P, double& e, double x1, double x2, double nu);

/// For the order beta / eps at the arguments k (1 + eps r) / eps, as in a bend of curvature eps, however slight.
/// Products that were not asked for are 0; after a failure all are, and e is unchanged.
void CalcBesselProds(BesselProds& P, double& e, std::complex<double> r1, std::complex<double> r2,
                     std::complex<double> k, std::complex<double> beta, std::complex<double> eps, int which);
