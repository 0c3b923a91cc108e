#pragma once

// A contact as a ladder with one cell for each z-cell under it, in SI units. Cell i (from 0) joins node i to node i + 1
// through its inductance and resistance; its capacitance and its shunt to the junction hang on node i + 1.

#include <vector>

/// What stays the same during a run.
struct TWElectrode {
    struct Cell {
        double length = 0;  ///< um
        double inductance = 0;
        double resistance = 0;
        double capacitance = 0;
        double shuntResistance = 0;
    };
    struct Wire {
        int cell = 0;
        double resistance = 0;
    };

    int GetNumCells() const { return static_cast<int>(cells.size()); }

    std::vector<Cell> cells;
    std::vector<Wire> wires;
    int driveCell = 0;  ///< the drive acts on its left-hand node
    int termCell = 0;
    double driveResistance = 1;
    double termResistance = 1e30;
};

/// The voltages and currents of a contact, also of one that is a single node.
struct TWElectrodeState {
    /// What light can put into a cell during a time step.
    struct Light {
        double current = 0;         ///< A
        double highestVoltage = 0;  ///< it lifts the cell no further
    };

    /// All 0.
    void Alloc(int numCells, int numWires);
    double GetCellVoltage(int cell) const { return nodeVoltage[cell + 1]; }
    /// Into it, with the photocurrent, in A.
    double GetJunctionCurrent(int cell) const { return shuntCurrent[cell] - photocurrent[cell]; }

    double driveVoltage = 0;  ///< behind the drive's resistance
    double driveCurrent = 0;
    std::vector<double> junctionVoltage;  ///< by cell
    std::vector<double> shuntCurrent;     ///< by cell, into the junction
    std::vector<Light> light;             ///< by cell
    std::vector<double> photocurrent;     ///< by cell: what it took of that in the last step
    std::vector<double> nodeVoltage;      ///< one more than cells
    std::vector<double> branchCurrent;    ///< by cell, to the right; and a last one that stays 0
    std::vector<double> wireCurrent;      ///< by wire, into this contact
};
