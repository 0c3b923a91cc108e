#pragma once

#include <vector>

#include "wx/tdtw/states/twelectrode.h"

enum class DriveMode { voltage, current, none };

/// Solves a contact as a transmission line, by the trapezoidal rule. A state brings the junction voltages, the light
/// and the drive's voltage or current; the engine fills in the rest.
///
/// Waves as short as a few cells are damped, which a sudden change would else leave behind for long. One of 50 GHz
/// loses 0.003 % over 1 mm in cells of 10 um, and 0.3 % in cells of 50 um.
class TWElectrodeEngine {
public:
    /// The step is in seconds. The electrode must outlive the engine, and not change.
    TWElectrodeEngine(const TWElectrode& electrode, DriveMode drive, double step);

    /// By cell: the part of a change of its node's voltage that the junction makes at once; else 0. A state's junction
    /// voltages are then those at a node voltage of 0, until its wires are fed.
    void SetFollowing(const std::vector<double>& following);
    /// What the line settles to without its wires.
    void SolveSteadyState(TWElectrodeState& state) const;

    /// A step has two halves: first the node voltages as they would be without wires, then all else, with the currents
    /// of the wires that the new state has been given.
    void SolveWithoutWires(const TWElectrodeState& before, TWElectrodeState& now);
    void FeedWires(TWElectrodeState& now) const;
    /// What follows from the voltages of the nodes and the currents between them.
    void ReadOff(TWElectrodeState& state) const;
    /// In ohm: how far the current of one wire lifts the end of another within a step.
    double GetResponse(int wire, int fed) const { return responses_[fed][electrode_.wires[wire].cell]; }

private:
    /// A cell's equations, and its row of their tridiagonal system after elimination.
    struct Row {
        double keep = 0, push = 0;  ///< I = keep * I(old) + push * (the voltage along the cell, old + new)
        double voltsPerAmpere = 0;  ///< step / 2C
        double shunt = 0;           ///< conductance to the junction
        double load = 0;            ///< all conductances of the node together
        double weightOfOld = 1;     ///< what flows through those is found from the old and the new voltages
        double weightOfNew = 1;
        double following = 0;  ///< see SetFollowing
        double own = 1;        ///< the diagonal without the currents to other cells
        double lower = 0, upper = 0, inversePivot = 0;
    };

    bool IsFedThroughFirstCell() const { return drive_ == DriveMode::voltage && electrode_.driveCell == 0; }
    /// What the drive would send into its node, were that at 0 V.
    double DriveSource(const TWElectrodeState& state) const;
    void Factorise();
    void FindResponses();
    void DampShortWaves(const double* oldV, double* V) const;
    void TakeLight(const TWElectrodeState& before, TWElectrodeState& now) const;
    void SolveTridiagonal(double* voltages) const;

    const TWElectrode& electrode_;
    DriveMode drive_;
    int driveRow_;                                ///< of the node on which the drive acts
    double driveConductance_ = 0;                 ///< of a voltage source that hangs on that node
    double damping_;                              ///< conductance for the bend of the voltage
    std::vector<Row> rows_;                       ///< and a last one of zeros
    std::vector<double> currents_;                ///< the part of each new branch current that the old state decides
    std::vector<std::vector<double>> responses_;  ///< by wire: of the node voltages, to 1 A
};
