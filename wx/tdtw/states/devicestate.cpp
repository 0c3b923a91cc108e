#include "wx/tdtw/states/devicestate.h"

#include <algorithm>
#include <utility>

void PortFields::Alloc(std::span<const int> modesOfPorts, int numLHSPorts) {
    numLHSPorts_ = numLHSPorts;
    offsets_ = {0};
    for (const int modes : modesOfPorts) offsets_.push_back(offsets_.back() + modes);
    leaving.assign(offsets_.back(), 0);
    entering.assign(offsets_.back(), 0);
}

void Wave::Alloc(int numSteps, int numModes) {
    numBoundaries_ = numSteps + 1;
    numModes_ = numModes;
    start_ = 0;
    values_.assign(static_cast<std::size_t>(numBoundaries_) * numModes, 0);
}

void Waves::Alloc(int steps, int numModes) {
    numSteps = steps;
    forward.Alloc(steps, numModes);
    backward.Alloc(steps, numModes);
}

void CoreCellData::Alloc(int numCells) {
    for (auto* values : {&density, &previousDensity, &current, &voltage, &spontaneous, &gain})
        values->assign(numCells, 0);
}

void WGSectionState::Rotate() {
    std::swap(before, arms.front());
    cells.previousDensity.swap(cells.density);
}

void FirSectionState::Alloc(int numChannels, int numTaps) {
    nTaps_ = numTaps;
    newest_ = 0;
    history_.assign(Row(numChannels), 0);
}

void FirSectionState::Push(std::span<const std::complex<double>> samples) {
    newest_ = (newest_ == 0 ? nTaps_ : newest_) - 1;
    for (int channel = 0; channel < std::ssize(samples); ++channel)
        history_[Row(channel) + newest_] = history_[Row(channel) + newest_ + nTaps_] = samples[channel];
}

void FirSectionState::SetHistory(int channel, std::span<const std::complex<double>> samples) {
    for (int age = 0; age < nTaps_; ++age) {
        const std::size_t slot = Row(channel) + (newest_ + age) % nTaps_;
        history_[slot] = history_[slot + nTaps_] = samples[age];
    }
}

void TWElectrodeState::Alloc(int numCells, int numWires) {
    driveVoltage = driveCurrent = 0;
    junctionVoltage.assign(numCells, 0);
    shuntCurrent.assign(numCells, 0);
    light.assign(numCells, {});
    photocurrent.assign(numCells, 0);
    nodeVoltage.assign(numCells + 1, 0);
    branchCurrent.assign(numCells + 1, 0);
    wireCurrent.assign(numWires, 0);
}
