#pragma once

// Bessel functions, good to ten digits (near a zero: of the size of the oscillation) or else reported in `error`.
// A result f with the exponent s stands for f exp(s); without `scaled` the exponents are 0. Jp is J', and so on.
// The negative real axis belongs to the upper half plane.

#include <complex>

// Complex order and argument. These return 0 or a WaveResult (wclbes.h); values beyond 1e+-292 are a failure.

/// s = |Im x|
int besselJY(std::complex<double>& J, std::complex<double>& Y, std::complex<double>& Jp, std::complex<double>& Yp,
             double& s, const std::complex<double>& x, const std::complex<double>& nu, bool scaled);
int besselJY(std::complex<double>& J, std::complex<double>& Y, double& s, const std::complex<double>& x,
             const std::complex<double>& nu, bool scaled);
int besselJ(std::complex<double>& J, double& s, const std::complex<double>& x, const std::complex<double>& nu,
            bool scaled);

/// sI = |Re x|, sK = -Re x
int besselIK(std::complex<double>& I, std::complex<double>& K, std::complex<double>& Ip, std::complex<double>& Kp,
             double& sI, double& sK, const std::complex<double>& x, const std::complex<double>& nu, bool scaled);
int besselIK(std::complex<double>& I, std::complex<double>& K, double& sI, double& sK, const std::complex<double>& x,
             const std::complex<double>& nu, bool scaled);
int besselI(std::complex<double>& I, double& s, const std::complex<double>& x, const std::complex<double>& nu,
            bool scaled);

/// s = -Im x
int besselH1(std::complex<double>& H, double& s, const std::complex<double>& x, const std::complex<double>& nu,
             bool scaled);
/// s = Im x
int besselH2(std::complex<double>& H, double& s, const std::complex<double>& x, const std::complex<double>& nu,
             bool scaled);

// Real order and x >= 0, always scaled. These return 0; a failure shows in `error` and in results that are no numbers.
// At x = 0 the outputs of Y and K are left alone.

/// The exponents are 0 unless x is small against the order.
int besselJY(double& J, double& Y, double& Jp, double& Yp, double& eJ, double& eY, const double& x, const double& nu,
             bool scaled);
/// The exponents are x and -x unless x is small against the order.
int besselIK(double& I, double& K, double& Ip, double& Kp, double& eI, double& eK, const double& x, const double& nu,
             bool scaled);

// Large complex orders, by the uniform expansions in Airy functions, at a cost that does not grow with the order. Small
// orders are served too. These return 0, or a WaveResult with the results unwritten.

int AsymBesselJY(std::complex<double>& J, std::complex<double>& Y, std::complex<double>& Jp, std::complex<double>& Yp,
                 double& eJ, double& eY, const std::complex<double>& x, const std::complex<double>& nu, bool scaled);
int AsymBesselH(std::complex<double>& H1, std::complex<double>& H2, std::complex<double>& H1p,
                std::complex<double>& H2p, double& e1, double& e2, const std::complex<double>& x,
                const std::complex<double>& nu);
