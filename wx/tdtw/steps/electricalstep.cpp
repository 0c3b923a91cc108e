#include "wx/tdtw/steps/electricalstep.h"

#include <algorithm>
#include <optional>

#include "wx/tdtw/calculator/tdrundata.h"
#include "wx/tdtw/calculator/tdsettings.h"
#include "wx/tdtw/device/cldevice.h"
#include "wx/tdtw/device/clwgsection.h"
#include "wx/tdtw/states/junctionlaw.h"
#include "wx/tdtw/steps/twelectrodeengine.h"

namespace {

constexpr double kOpenCircuit = 1e50;      // ohm
constexpr double kLeastResistance = 1e-6;  // ohm, of a cell of a simple modulator
constexpr int kLineSubSteps = 10;

/// The stretch across the guide that a contact covers; um from the middle.
struct Stripe {
    double Overlap(double left, double right) const {
        return std::min(right, middle + width / 2) - std::max(left, middle - width / 2);
    }

    double middle, width;
};

/// The junctions of one section under one contact. Which core cells it covers is geometry, and is worked out once.
class SectionLoad {
public:
    /// `position` is that of the section's left end, as a fraction of the contact; it is moved to the right end.
    SectionLoad(CLDevice& device, int section, const CLContact& contact, TWElectrode& electrode, int firstCell,
                double& position)
        : kind_(device.stateDscrs[section].kind),
          state_(*device.curState.sections[section].GetWG()),
          firstCell_(firstCell) {
        const double contactLength = contact.GetLength(device);
        for (int z = 0; const auto& [group, firstCore] : device.stateDscrs[section].activeSteps) {
            const double middle = position + group->dz / contactLength / 2;
            const Stripe stripe{contact.GetOffsetAt(middle), contact.GetWidthAt(middle)};
            double& shunt = electrode.cells[firstCell + z].shuntResistance = kOpenCircuit;
            if (kind_ == kGainSection)
                ConnectLayers(*group, z, firstCore, stripe, shunt);
            else if (kind_ == kEAModulatorSection)
                FindBiasedCells(*group, z, firstCore, stripe);
            else
                ConnectModulator(static_cast<const CLSimpleModulator&>(*device.sections[section]), *group, z, shunt);
            position += group->dz / contactLength;
            ++z;
        }
    }

    bool CoversNothing() const { return kind_ == kGainSection && paths_.empty(); }

    /// Adds to the electrode's junction voltages, which begin at 0.
    void GatherJunctionVoltages(TWElectrodeState& electrode) {
        for (Path& path : paths_) {
            const double T = state_.temperature[path.z];
            double voltage = 0;
            for (Covered& cell : CellsOf(path)) {
                if (T != cell.law.GetTemperature()) cell.law.SetTemperature(T);
                voltage += cell.weight * cell.law.Voltage(std::max(state_.cells.previousDensity[cell.index], 0.0));
            }
            path.junctionVoltage = voltage;
            electrode.junctionVoltage[firstCell_ + path.z] += path.weight * voltage;
        }
    }

    /// An absorption modulator feels the voltage that the step before has left, with the photocurrent's charge.
    void BiasAbsorbers(const TWElectrodeState& electrode) {
        for (const auto& [z, index] : biased_) state_.cells.voltage[index] = electrode.GetCellVoltage(firstCell_ + z);
    }

    void HandOutCurrents(const TWElectrodeState& electrode) {
        if (kind_ == kSimpleModulatorSection) {
            for (std::size_t z = 0; z < state_.cells.current.size(); ++z) {
                state_.cells.current[z] = electrode.shuntCurrent[firstCell_ + z];
                state_.cells.voltage[z] = electrode.GetCellVoltage(firstCell_ + z);
            }
            return;
        }
        // A core cell gets the mean of its old current and the new one, which damps the loop through the junction
        // voltage. The old half is there already.
        for (const Path& path : paths_) {
            const double current =
                (electrode.GetCellVoltage(firstCell_ + path.z) - path.junctionVoltage) * path.conductance;
            for (const Covered& cell : CellsOf(path)) state_.cells.current[cell.index] += current * cell.share / 2;
        }
    }

private:
    /// A core cell under the contact.
    struct Covered {
        JunctionLaw law;
        int index;      // in the section's state
        double weight;  // in the mean junction voltage of its layer
        double share;   // of the layer's current. Where the contact is wider than the layer, part of that is lost.
    };
    /// From the contact to one layer of one z-cell.
    struct Path {
        int z;
        int firstCovered, numCovered;
        double conductance;
        double weight = 1;  // among the paths of the z-cell
        double junctionVoltage = 0;
    };
    struct Biased {
        int z, index;
    };

    std::span<Covered> CellsOf(const Path& path) {
        return {covered_.data() + path.firstCovered, std::size_t(path.numCovered)};
    }

    void ConnectLayers(const ZEltDscr& group, int z, int firstCore, const Stripe& stripe, double& shunt) {
        const std::size_t firstPath = paths_.size();
        double conductance = 0;
        for (const ALDscr& layer : group.layers) {
            Path path{z, static_cast<int>(covered_.size()), 0, 0};
            double width = 0;
            for (int i = 0; i < layer.numCells; ++i) {
                const double left = layer.xStart + i * layer.cellWidth;
                const double overlap = stripe.Overlap(left, left + layer.cellWidth);
                if (!(overlap > 1e-12 * layer.cellWidth)) continue;
                const int cell = layer.firstCell + i;
                covered_.push_back(
                    {{group.cells[cell], state_.temperature[z]}, firstCore + cell, overlap, overlap / stripe.width});
                ++path.numCovered;
                width += overlap;
            }
            if (path.numCovered == 0) continue;
            for (Covered& cell : CellsOf(path)) cell.weight /= width;
            conductance += path.conductance = width * group.dz / layer.resistivity;
            paths_.push_back(path);
        }
        for (Path& path : std::span(paths_).subspan(firstPath)) path.weight = path.conductance / conductance;
        if (conductance > 0) shunt = 1 / conductance;
    }

    /// Those whose middles lie under the contact, which counts as a little wider than one cell at least.
    void FindBiasedCells(const ZEltDscr& group, int z, int firstCore, const Stripe& stripe) {
        for (const ALDscr& layer : group.layers) {
            const double reach = std::max(stripe.width, 1.00001 * layer.cellWidth) / 2;
            for (int i = 0; i < layer.numCells; ++i)
                if (std::abs(layer.xStart + (i + 0.5) * layer.cellWidth - stripe.middle) < reach)
                    biased_.push_back({z, firstCore + layer.firstCell + i});
        }
    }

    void ConnectModulator(const CLSimpleModulator& modulator, const ZEltDscr& group, int z, double& shunt) {
        shunt = std::max(modulator.resistance * group.numSteps, kLeastResistance);
        if (group.cells.empty()) return;
        paths_.push_back({z, static_cast<int>(covered_.size()), 1, 1 / shunt});
        covered_.push_back({{group.cells.front(), state_.temperature[z]}, z, 1, 1});
    }

    SectionKind kind_;
    WGSectionState& state_;
    int firstCell_;  // of the electrode
    std::vector<Path> paths_;
    std::vector<Covered> covered_;
    std::vector<Biased> biased_;
};

}  // namespace

class ElectricalStep::Contact {
public:
    /// The number counts from 1.
    Contact(CLDevice& device, int number, const TDist& settings, const TDRunData& run)
        : electrode_(device.electrodes[number - 1]),
          state_(device.curState.electrodes[number - 1]),
          wireStates_(device.curState.wires),
          subStep_(run.dt * 1e-9 / kLineSubSteps) {
        const CLContact& contact = device.contacts[number - 1];
        double position = 0;
        for (int section = contact.firstSec - 1, cell = 0; section < contact.lastSec; ++section) {
            loads_.emplace_back(device, section, contact, device.electrodes[number - 1], cell, position);
            cell += device.stateDscrs[section].GetNumSteps();
        }
        if (std::ranges::all_of(loads_, &SectionLoad::CoversNothing))
            error.set("Contact \"%s\" covers no active layer of section \"%s\".\n", contact.name.Chars(),
                      device.getSec(contact.firstSec)->name.Chars());

        for (const TWElectrode::Cell& cell : electrode_.cells) shunts_.push_back(1 / cell.shuntResistance);
        for (const int wire : contact.wires)
            wireEnds_.push_back({wire - 1, device.wires[wire - 1].GetContactWireEnd(number) - 1});
        FindDrive(number, settings, run);
        if (contact.twmEnable) line_.emplace(electrode_, drive_, subStep_);
    }

    void Start(bool atRest) {
        if (!line_) return;
        if (atRest) {
            GatherJunctionVoltages();
            TWElectrodeEngine(electrode_, DriveMode::none, subStep_).SolveSteadyState(state_);
            PassToWires();
        } else {
            ReadInputs(wireStates_);  // a state file holds neither drives nor far ends
        }
        before_ = state_;
    }

    void Advance(const std::vector<WireState>& wiresBefore) {
        if (line_) before_ = state_;
        for (SectionLoad& load : loads_) load.BiasAbsorbers(state_);
        GatherJunctionVoltages();
        ReadInputs(wiresBefore);
        if (line_)
            SolveLine();
        else
            SolveNode();
        PassToWires();
        for (SectionLoad& load : loads_) load.HandOutCurrents(state_);
    }

private:
    struct WireEnd {
        int wire, end;  // from 0
    };

    void FindDrive(int number, const TDist& settings, const TDRunData& run) {
        const int signal = settings.FindSignalByNode(number);
        if (signal == 0) return;
        driveValue_ = &run.driveValues[signal - 1];
        if (settings.signals[signal]->srctype == kVoltageSource) drive_ = DriveMode::voltage;
        if (settings.signals[signal]->srctype == kCurrentSource) drive_ = DriveMode::current;
    }

    void GatherJunctionVoltages() {
        std::ranges::fill(state_.junctionVoltage, 0);
        for (SectionLoad& load : loads_) load.GatherJunctionVoltages(state_);
    }

    void ReadInputs(const std::vector<WireState>& wires) {
        if (drive_ == DriveMode::voltage) state_.driveVoltage = *driveValue_;
        if (drive_ == DriveMode::current) state_.driveCurrent = *driveValue_ / 1000;  // from mA
        for (std::size_t w = 0; w < wireEnds_.size(); ++w)
            state_.wireFarVoltage[w] = wires[wireEnds_[w].wire].values[1 - wireEnds_[w].end];
    }

    void PassToWires() {
        for (std::size_t w = 0; w < wireEnds_.size(); ++w)
            wireStates_[wireEnds_[w].wire].values[wireEnds_[w].end] = state_.wireVoltage[w];
    }

    void SolveLine() {
        for (int i = 0; i < kLineSubSteps; ++i) {
            if (i > 0) before_ = state_;
            line_->TimeStep(before_, state_);
        }
    }

    /// A lumped contact has the one voltage at which the currents into it add up to 0.
    void SolveNode() {
        double conductance = 0, source = 0;
        const auto connect = [&](double voltage, double itsConductance) {
            conductance += itsConductance;
            source += voltage * itsConductance;
        };
        for (std::size_t i = 0; i < shunts_.size(); ++i) connect(state_.junctionVoltage[i], shunts_[i]);
        for (std::size_t w = 0; w < wireEnds_.size(); ++w)
            connect(state_.wireFarVoltage[w], 1 / electrode_.wires[w].resistance);
        if (drive_ == DriveMode::voltage)
            connect(state_.driveVoltage, 1 / electrode_.driveResistance);
        else
            source += state_.driveCurrent;
        const double V = source / conductance;

        if (drive_ == DriveMode::voltage)
            state_.driveCurrent = (state_.driveVoltage - V) / electrode_.driveResistance;
        else
            state_.driveVoltage = V + state_.driveCurrent * electrode_.driveResistance;
        std::ranges::fill(state_.nodeVoltage, V);
        std::ranges::fill(state_.wireVoltage, V);
        for (std::size_t i = 0; i < shunts_.size(); ++i)
            state_.shuntCurrent[i] = (V - state_.junctionVoltage[i]) * shunts_[i];
    }

    const TWElectrode& electrode_;
    TWElectrodeState& state_;
    std::vector<WireState>& wireStates_;
    std::vector<SectionLoad> loads_;
    std::vector<double> shunts_;  // conductances, by cell
    std::vector<WireEnd> wireEnds_;
    DriveMode drive_ = DriveMode::none;
    const double* driveValue_ = nullptr;
    // Of a travelling-wave contact only
    double subStep_;  // s
    std::optional<TWElectrodeEngine> line_;
    TWElectrodeState before_;
};

ElectricalStep::ElectricalStep(CLDevice& device, const TDist& settings, const TDRunData& run)
    : wires_(device.curState.wires), wiresBefore_(wires_) {
    for (int number = 1; number <= std::ssize(device.contacts) && !error; ++number)
        contacts_.emplace_back(device, number, settings, run);
    for (std::size_t i = 0; i < device.sections.size(); ++i)
        if (device.stateDscrs[i].kind == kGainSection) pumped_.push_back(&device.curState.sections[i].GetWG()->cells);
}

ElectricalStep::~ElectricalStep() = default;

void ElectricalStep::Start(bool atRest) {
    for (Contact& contact : contacts_) contact.Start(atRest);
    Advance();
}

void ElectricalStep::Advance() {
    wiresBefore_ = wires_;
    for (CoreCellData* cells : pumped_)
        for (double& current : cells->current) current /= 2;  // the contacts add the other half of the mean
    for (Contact& contact : contacts_) contact.Advance(wiresBefore_);
}
