#pragma once

#include <array>

#include "ktnr/matrices/ktmatrix.h"

/// The singular value decomposition U diag(sv) V^T of an engine's matrix at one eigenvalue. From one state to the next
/// the triplets keep their order and their signs, so each value is a smooth function that passes through 0 at a mode.
struct wgSVDstateR {
    /// Decomposes the matrix, following the present vectors if there are any. False after a request to stop or an
    /// internal fault; a decomposition that did not converge is used as it is.
    bool Update(const Matrix<double>& matrix);
    /// Takes a decomposition, in the order and with the signs that bring it nearest to the present vectors.
    void Track(const Matrix<double>& newU, const Vector<double>& newValues, const Matrix<double>& newV);
    /// The matrix between the vectors number l.
    double Projection(const Matrix<double>& matrix, int l) const;
    /// Replaces all values by the matrix's projections; the vectors stay.
    void Project(const Matrix<double>& matrix);
    /// Sets the vectors to those of the straight line through two other states, at this state's x.
    void Interpolate(const wgSVDstateR& p, const wgSVDstateR& q);
    Matrix<double> Rebuild() const;
    /// Column l of V.
    Vector<double> RightVector(int l) const;

    double x = 0;  ///< the eigenvalue, as shown
    Matrix<double> U;
    Matrix<double> V;
    Vector<double> sv;
    bool tracked = false;  ///< U and V hold vectors
};

/// How badly the last of four values follows from the three before it, relative to their size and spread.
double wgExtrapolationError(const std::array<double, 4>& x, const std::array<double, 4>& y);
/// The same, or that of their reciprocals if it is less: a pole is as smooth as a root.
double wgTrackedError(const std::array<double, 4>& x, const std::array<double, 4>& y);
