#pragma once

// One mode again, from an earlier one. Failures are in `error`.

#include <cmath>

#include "wx/wglib/fdm/fdmoperator.h"
#include "wx/wglib/fdm/sparseeigen.h"

/// The mode of an operator with an eigenvalue near `nearby` that has most of the field `start`. Nothing when there is
/// none. Without a start, which may be empty, it is the nearest one.
std::optional<EigenPair> fdmFollowMode(const SparseMatrix& matrix, const fdmMesh& mesh, const fdmProblem& problem,
                                       std::complex<double> nearby, std::span<const double> start);

/// The modes of a straight guide with transparent sides. An operator knows how a field decays beyond them only to first
/// order about an estimate of its eigenvalue, so that each mode is found by Newton's method.
class fdmOpenWalls {
public:
    fdmOpenWalls(const fdmMesh& mesh, const fdmProblem& problem, double k0);

    /// Serves to find all modes, and for good those that the guide does not hold: their index is below that of waves
    /// which the layers at a transparent side guide away.
    double GetFirstEstimate() const { return firstEstimate_; }
    /// One that serves for a mode whose eigenvalue is known about.
    double GetEstimateNear(double eigenvalue) const { return eigenvalue > edge_ ? eigenvalue : firstEstimate_; }
    /// Exchanges a mode of the operator with the given estimate for the one that decays as its own eigenvalue says.
    /// False, with the mode that the first estimate gives, when the guide does not hold it.
    bool Settle(EigenPair& mode, double estimate) const;

    /// About the most that the eigenvalue of a mode can rise to when its field decays slower than it does now, per um.
    double GetHighestFor(const EigenPair& mode, double decay) const;
    double GetFirstDecay() const { return std::sqrt(firstEstimate_ - edge_); }

private:
    std::optional<double> ImproveEstimate(double estimate, const EigenPair& mode) const;
    /// The inverse, which may be empty, serves from one estimate to the next as long as it can.
    bool Solve(EigenPair& mode, double estimate, std::optional<ShiftedInverse>& inverse) const;

    const fdmMesh& mesh_;
    fdmProblem problem_;
    double k0_;
    double edge_ = 0;  ///< down to this eigenvalue fields decay beyond all transparent sides
    double firstEstimate_;
};
