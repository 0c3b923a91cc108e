#pragma once

// The text in which matrices of mode coefficients go to other programs.

#include <complex>
#include <utility>

#include "common/text/ktstring.h"
#include "ktnr/matrices/ktmatrix.h"

/// How a coefficient becomes two numbers. The text holds the code.
enum wgCoefficientKind : int { kAmplitudeAndPhase = 0, kRealAndImaginary = 1 };

inline constexpr char kwgDefaultCoefficientFormat[] = "{%12.9f %12.9f} ";

/// The phase is in radians, above -pi and up to pi.
std::pair<double, double> wgCoefficientParts(std::complex<double> coefficient, int kind);

/// The matrix is [output mode][input mode], from 1. A format that does not convert exactly two reals is an error, and
/// gives no text.
KTString wgSMatrixText(const Matrix<std::complex<double>>& matrix, int kind,
                       const char* format = kwgDefaultCoefficientFormat);
