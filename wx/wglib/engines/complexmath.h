#pragma once

// Small numerical helpers of the engines.

#include <complex>
#include <span>
#include <vector>

/// The propagation constant of an eigenvalue: the principal root, but never one that grows faster than it turns.
inline std::complex<double> wgSqrtBranch(const std::complex<double>& z) {
    const std::complex<double> root = std::sqrt(z);
    return std::abs(root.imag()) > std::abs(root.real()) && root.imag() < 0 ? -root : root;
}

inline std::complex<double> wgSqr(const std::complex<double>& z) {
    return z * z;
}

inline double wgAbs1(const std::complex<double>& z) {
    return std::abs(z.real()) + std::abs(z.imag());
}

/// Far from the real axis these take their limits, and so do not overflow.
std::complex<double> wgCot(const std::complex<double>& z);
std::complex<double> wgCsc(const std::complex<double>& z);

/// The positions (from 1) of the values in rising order; equal ones keep theirs.
std::vector<int> wgSortOrder(std::span<const double> values);
