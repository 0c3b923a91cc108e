#pragma once

// The elementary functions, rounded to the nearest number. That is one and the same on every processor, while those of
// the C library end in digits that depend on it. Each takes 50 to 500 ns; time steps have the quicker ones of
// widemath.h.

#include <complex>

double NearestExp(double x);
double NearestLog(double x);
double NearestLog10(double x);
double NearestLog1p(double x);
double NearestPow(double x, double exponent);

double NearestSin(double x);
double NearestCos(double x);
double NearestTan(double x);
double NearestAsin(double x);
double NearestAcos(double x);
double NearestAtan(double x);

double NearestSinh(double x);
double NearestCosh(double x);
double NearestTanh(double x);

// As std::polar and std::arg.
std::complex<double> NearestPolar(double magnitude, double phase);
double NearestArg(std::complex<double> z);

/// Of a number that a solver has found, the digits that are the same on every processor: nine of them, or so many bits.
/// The last ones come from linear algebra, which works in another order on each.
double SteadyDigits(double x, int bits = 30);
