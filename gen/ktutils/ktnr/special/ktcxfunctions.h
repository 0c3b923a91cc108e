#pragma once

#include <complex>

/// ln Gamma(z), continuous but for a cut along the negative real axis, which belongs to the upper half plane. 0 at the
/// poles.
std::complex<double> cxLogGamma(const std::complex<double>& z);
std::complex<long double> cxLogGammaLong(const std::complex<long double>& z);

/// Gamma'(z) / Gamma(z); 0 at the poles.
std::complex<double> cxDigamma(const std::complex<double>& z);

/// The roots of z^3 + p2 z^2 + p1 z + p0. One that leaves a residual above 1e-8 is reported with CodeError.
void cxcuberoot(std::complex<double> p0, std::complex<double> p1, std::complex<double> p2,
                std::complex<double> roots[3]);
