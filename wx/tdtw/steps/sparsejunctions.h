#pragma once

#include <vector>

#include "wx/tdtw/states/junctionlaw.h"

/// The junctions of core cells with so few carriers that one time step can fill or drain them. The carriers follow the
/// current during the step, and the voltage follows them:
///     V = I / conductance + 2 kT/q ln((carriers before + I dt/q) / carriers at 0 V)
/// So a cell never gives up more than it holds, until its junction breaks down. All are solved side by side.
class SparseJunctions {
public:
    static constexpr double kBreakdownVoltage = 20;  ///< V, in reverse

    bool IsEmpty() const { return density_.empty(); }
    void Clear();
    /// `filling`: the density [1/um^3] that 1 A adds in the step. Gives the junction's index.
    int Add(const JunctionLaw& law, double N, double conductance, double filling);
    /// Once all have been added.
    void Prepare();

    void SetVoltage(int index, double voltage) { voltage_[index] = voltage; }
    /// Finds the currents at the voltages that have been set.
    void Solve();
    /// In A, into the junction.
    double GetCurrent(int index) const { return current_[index]; }
    /// In 1/ohm: how fast that grows with the voltage; never 0.
    double GetSlope(int index) const { return slope_[index]; }
    /// The part of the current that the carriers take or give, which is never more than they are.
    double GetPumpCurrent(int index) const { return std::max(current_[index], -reserve_[index]); }

private:
    // By junction
    std::vector<double> density_, conductance_, filling_;
    std::vector<double> law_;      // its voltage at that density
    std::vector<double> rise_;     // V: by how much the voltage rises with each factor e of the carriers
    std::vector<double> reserve_;  // A: what the cell can give up in the step
    std::vector<double> before_;   // the carriers before the step, as multiples of those that rise * conductance brings
    std::vector<double> offset_;   // V / rise + offset is the after-value of such a multiple plus its logarithm
    std::vector<double> voltage_, current_, slope_;
};
