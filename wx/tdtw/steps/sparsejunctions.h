#pragma once

#include <algorithm>
#include <vector>

/// The junctions of core cells with so few carriers that one time step can fill or drain them. The carriers follow the
/// current during the step, and the voltage follows them:
///     V = I / conductance + rise ln((carriers before + I dt/q) / carriers at 0 V)
/// So a cell never gives up more than it holds, until its junction breaks down. All are solved side by side.
class SparseJunctions {
public:
    static constexpr double kBreakdownVoltage = 20;  ///< V, in reverse

    struct Cell {
        double density;      ///< 1/um^3, as the step begins
        double voltage;      ///< V: what the junction law gives for it
        double rise;         ///< V: JunctionLaw::GetRisePerFactor; 2 kT/q in a nearly empty cell
        double arriving;     ///< the density that comes whatever the contact does in this step
        double conductance;  ///< 1/ohm
        double filling;      ///< the density that 1 A during this step adds
    };

    /// Makes room for that many.
    void Alloc(std::size_t most);
    bool IsEmpty() const { return count_ == 0; }
    void Clear() { count_ = 0; }
    /// Gives the junction's index.
    int Add(const Cell& cell) {
        density_[count_] = cell.density;
        law_[count_] = cell.voltage;
        rise_[count_] = cell.rise;
        arriving_[count_] = cell.arriving;
        conductance_[count_] = cell.conductance;
        filling_[count_] = cell.filling;
        return count_++;
    }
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
    int count_ = 0;
    // By junction
    std::vector<double> density_, law_, rise_, arriving_, conductance_, filling_;  // see Cell
    std::vector<double> reserve_;  // A: what the cell can give up in the step
    std::vector<double> before_;   // the carriers before the step, as multiples of those that rise * conductance brings
    std::vector<double> offset_;   // V / rise + offset is the after-value of such a multiple plus its logarithm
    std::vector<double> voltage_, current_, slope_;
};
