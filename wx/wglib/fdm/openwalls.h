#pragma once

#include <optional>

#include "wx/wglib/fdm/mirrorblocks.h"
#include "wx/wglib/fdm/sparseeigen.h"

/// The modes of a straight guide with transparent sides. An operator knows how a field decays beyond them only to first
/// order about an estimate of its eigenvalue, so each mode needs its own estimate.
class fdmOpenWalls {
public:
    fdmOpenWalls(const fdmMesh& mesh, const fdmProblem& problem, double k0);

    /// Serves to find all modes, and for good those that the guide does not hold: their index is below that of waves
    /// which the layers at a transparent side guide away.
    double GetFirstEstimate() const { return firstEstimate_; }
    /// Exchanges a mode of a block of the operator with the first estimate for the one that decays as its own
    /// eigenvalue says. False, with the mode as it was, when the guide does not hold it. The inverse begins as that of
    /// the block's matrix, and what it ends as serves to settle the next mode.
    bool Settle(EigenPair& mode, const ParityBlock& block, std::optional<ShiftedInverse>& inverse) const;

    /// About the most that the eigenvalue of a mode of the operator with this estimate can become.
    double GetHighest(const EigenPair& mode, double estimate) const;

private:
    double GetWavesAlong(const EigenPair& mode) const;
    std::optional<double> ImproveEstimate(double estimate, const EigenPair& mode) const;

    const fdmMesh& mesh_;
    fdmProblem problem_;
    double k0_;
    double edge_ = 0;  ///< down to this eigenvalue fields decay beyond all transparent sides
    double firstEstimate_;
};
