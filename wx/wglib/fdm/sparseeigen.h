#pragma once

// Eigenvalues of a sparse matrix near a shift: they are the extreme ones of the shifted inverse. These functions do
// nothing while an error is pending, leave their failures in `error`, and can be stopped by the user.

#include <complex>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "wx/wglib/fdm/shiftedinverse.h"

struct EigenPair {
    std::complex<double> value;
    /// Of unit length. Two conjugate values have the real and the imaginary part of their vector.
    std::vector<double> vector;
};

struct EigenOptions {
    enum Selection { kNearShift, kBelowShift };

    int count = 1;  ///< at most the order less 2
    Selection selection = kNearShift;
    double tolerance = 1e-12;
    std::span<const double> start{};  ///< may be empty
    unsigned seed = 1;                ///< of the random start that is taken then
    std::function<void()> onStep{};   ///< may be empty
};

/// The pairs that have converged, the largest real part first. There may be one more than asked for, since conjugate
/// values stay together. Where too few lie below the shift, others come with them.
std::vector<EigenPair> SparseEigenDriver(ShiftedInverse& inverse, const EigenOptions& options);

/// The pair that `start` leads to. Fast when the shift is close to its value, and keeps the mixture of degenerate ones.
std::optional<EigenPair> RefineEigenPair(ShiftedInverse& inverse, std::span<const double> start, double tolerance);

/// By the real part; equal ones keep their order.
void SortFalling(std::vector<EigenPair>& pairs);

double DotProduct(std::span<const double> a, std::span<const double> b);
/// Scales to unit length and returns the length before. Zeros stay.
double Normalise(std::span<double> vector);
