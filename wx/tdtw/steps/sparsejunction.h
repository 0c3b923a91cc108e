#pragma once

#include "wx/tdtw/states/junctionlaw.h"

/// The junction of a core cell with so few carriers that one time step can fill or drain it. They follow the current
/// during the step, and the voltage follows them:
///     V = I / conductance + 2 kT/q ln((carriers before + I dt/q) / carriers at 0 V)
/// So it never gives up more than it holds, until it breaks down.
class SparseJunction {
public:
    static constexpr double kBreakdownVoltage = 20;  ///< V, in reverse

    struct Point {
        double current;  ///< A, into the junction
        double slope;    ///< 1/ohm; never 0
    };

    SparseJunction() = default;
    /// `filling`: the density [1/um^3] that 1 A adds in the step.
    SparseJunction(const JunctionLaw& law, double N, double conductance, double filling);

    Point At(double voltage) const;
    /// In A: what the cell can give up in the step.
    double GetReserve() const { return reserve_; }

private:
    double conductance_ = 0, reserve_ = 0;
    double rise_ = 0;    // V: by how much the voltage rises with each factor e of the carriers
    double before_ = 0;  // the carriers before the step, as multiples of those that a current rise * conductance brings
    double offset_ = 0;  // V / rise + offset is the after-value of such a multiple plus its logarithm
};
