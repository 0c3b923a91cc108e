#pragma once

// Eigenvalues are stored as beta squared [1/um^2]. With `evaltype` set they are shown and entered as effective indices
// and their squares. Wavelengths are in um; one that is not above 0 converts nothing.

#include <complex>

/// Whether eigenvalues are shown and entered as effective indices.
bool wgShowsIndices();
double wgBetaToShown(double beta, double lambda);
double wgNeffToShown(double neff, double lambda);
double wgEvToShown(double eigenvalue, double lambda);
double wgShownToEv(double shown, double lambda);

/// Without the part that is only the rounding error of the other.
std::complex<double> wgWithoutRounding(std::complex<double> z);
