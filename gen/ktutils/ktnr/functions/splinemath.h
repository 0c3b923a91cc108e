#pragma once

// The two steps of every cubic spline, for the sources of this folder.

#include <span>

/// Fills d2y. An end gradient of kNaturalEnd gives a natural end. `work` is as long as the table.
void SplineSecondDerivatives(std::span<const double> x, std::span<const double> y, double gradStart, double gradEnd,
                             std::span<double> d2y, std::span<double> work);

/// The cubic between the points i and i + 1, whose x must differ.
inline double SplineValue(const double* x, const double* y, const double* d2y, int i, double at) {
    const double h = x[i + 1] - x[i];
    const double b = (at - x[i]) / h;
    const double a = 1 - b;
    return a * y[i] + b * y[i + 1] + ((a * a - 1) * a * d2y[i] + (b * b - 1) * b * d2y[i + 1]) * (h * h * (1.0 / 6));
}
