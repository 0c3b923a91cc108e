#include "wx/tdtw/steps/carrierstep.h"

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/numbers/constants.h"
#include "wx/tdtw/device/clwgsection.h"
#include "wx/tdtw/materials/mater.h"
#include "wx/tdtw/steps/contactplace.h"
#include "wx/tdtw/steps/noise.h"

/// The carriers of one section. The materials give their rates per ps, the modulators theirs per ns.
class CarrierStep::Section {
public:
    Section(CLDevice& device, std::size_t index, std::span<const ContactPlace> contacts, const StepConstants& constants)
        : section_(*device.sections[index]),
          dscr_(device.stateDscrs[index]),
          state_(*device.curState.sections[index].GetWG()),
          contact_(contacts.empty() ? ContactPlace() : contacts.front()),
          constants_(constants),
          nanoseconds_(constants.dt * constants.acceleration),
          picoseconds_(nanoseconds_ * 1e3),
          carriersPerAmpere_(nanoseconds_ * 1e-9 / physics::kElementaryCharge),
          noiseScale_(1 / constants.acceleration) {}

    void Advance() {
        int z = 0, first = 0;
        for (const ZEltDscr& group : dscr_.zEltDscrs) {
            const auto numCells = static_cast<int>(group.cells.size());
            InjectAndRecombine(group, first);
            for (const ALDscr& layer : group.layers) {
                for (int step = 0; step < group.numSteps && layer.numCells > 1; ++step)
                    Diffuse(group, layer, first + step * numCells, state_.temperature[z + step]);
            }
            if (const UserDefFunction* rate = GetEscapeRate(*group.crossSection)) {
                for (int step = 0; step < group.numSteps && !error; ++step)
                    Escape(group, *rate, z + step, first + step * numCells);
            }
            z += group.numSteps;
            first += group.numSteps * numCells;
        }
        if (error) error.set("\nin section \"%s\"\n", section_.name.Chars());
    }

private:
    /// A count of independent events scatters by its root.
    double WithShotNoise(double count) const {
        return count + GaussianRandom(*constants_.random) * std::sqrt(std::abs(count) * noiseScale_);
    }

    void InjectAndRecombine(const ZEltDscr& group, int first) {
        CoreCellData& cells = state_.cells;
        const std::size_t stride = group.cells.size(), end = first + stride * group.numSteps;
        for (std::size_t c = 0; c < stride; ++c) {
            const Mater& material = *group.cells[c].material;
            const double volume = group.cells[c].volume, perVolume = 1 / volume;
            for (std::size_t i = first + c; i < end; i += stride) {
                const double N = std::max(cells.previousDensity[i], 0.0);
                const double atUnitRate = N * volume * picoseconds_;
                double radiative = atUnitRate * material.Rtsr(N);
                double other = atUnitRate * material.Rts(N) - radiative;
                double injected = cells.current[i] * carriersPerAmpere_;
                if (constants_.recombinationNoise) {
                    radiative = std::max(WithShotNoise(radiative), 0.0);
                    other = std::max(WithShotNoise(other), 0.0);
                }
                if (constants_.injectionNoise && injected != 0) injected = WithShotNoise(injected);

                cells.density[i] = N + (injected - radiative - other) * perVolume;
                cells.spontaneous[i] = radiative;
            }
        }
    }

    /// What an edge cell loses beyond the layer, as a share of what it gives to an empty neighbour: the density goes on
    /// falling as it fell, and never rises.
    static double LossBeyond(double edge, double inner) { return inner > 0 ? 1 - std::min(1.0, edge / inner) : 1; }

    void Diffuse(const ZEltDscr& group, const ALDscr& layer, int first, double T) {
        const double* before = &state_.cells.previousDensity[first + layer.firstCell];
        double* now = &state_.cells.density[first + layer.firstCell];
        const int n = layer.numCells;
        profile_.resize(n);
        exchange_.resize(n + 1);

        const double scale = picoseconds_ / (layer.cellWidth * layer.cellWidth);
        double left = 0, largest = 0;
        for (int i = 0; i < n; ++i) {
            const CoreCellDscr& cell = group.cells[layer.firstCell + i];
            profile_[i] = std::max(before[i], 0.0);
            const double right = cell.material->Ddif(cell.mx, cell.my, profile_[i], T);
            exchange_[i] = (left + right) / 2 * scale;
            if (i > 0) largest = std::max(largest, exchange_[i]);
            left = right;
        }
        exchange_[0] = exchange_[1] * LossBeyond(profile_[0], profile_[1]);
        exchange_[n] = exchange_[n - 1] * LossBeyond(profile_[n - 1], profile_[n - 2]);

        // Narrow cells would give away more than they hold, if the densities before the step decided that.
        constexpr double kLargestExchange = 0.25;
        if (largest > kLargestExchange) SpreadProfile();

        now[0] -= exchange_[0] * profile_[0];
        for (int i = 1; i < n; ++i) {
            const double flow = exchange_[i] * (profile_[i - 1] - profile_[i]);
            now[i - 1] -= flow;
            now[i] += flow;
        }
        now[n - 1] -= exchange_[n] * profile_[n - 1];
    }

    /// Makes the profile that before a step into that after it, which solves
    ///     N[i] = before[i] + exchange[i] (N[i-1] - N[i]) + exchange[i+1] (N[i+1] - N[i]),   N = 0 outside.
    void SpreadProfile() {
        const int n = static_cast<int>(profile_.size());
        fromRight_.resize(n);
        double N = 0, share = 0;  // of the cell to the left: N[i-1] = N + share * N[i]
        for (int i = 0; i < n; ++i) {
            const double pivot = 1 + exchange_[i] * (1 - share) + exchange_[i + 1];
            N = profile_[i] = (profile_[i] + exchange_[i] * N) / pivot;
            share = fromRight_[i] = exchange_[i + 1] / pivot;
        }
        for (int i = n - 2; i >= 0; --i) profile_[i] += fromRight_[i] * profile_[i + 1];
    }

    /// Null where the field sweeps no carriers out.
    const UserDefFunction* GetEscapeRate(const XSection& crossSection) const {
        if (!contact_.electrode) return nullptr;
        if (dscr_.kind == kEAModulatorSection) return &crossSection.eaModel.escapeRateFn;
        const bool detects = dscr_.kind == kSimpleModulatorSection && crossSection.smModel.enablePhotoCurrent;
        return detects ? &crossSection.smModel.escapeRateFn : nullptr;
    }

    /// The photocurrent: carriers that escape charge the electrode's cell above them.
    void Escape(const ZEltDscr& group, const UserDefFunction& rate, int z, int first) {
        const int electrodeCell = contact_.firstCell + z;
        double& voltage = contact_.state->nodeVoltage[electrodeCell + 1];
        const double share = -std::expm1(-rate.Value(voltage) * nanoseconds_);

        double escaped = 0;
        for (int i = first; const CoreCellDscr& cell : group.cells) {
            const double lost = share * std::max(state_.cells.previousDensity[i], 0.0);
            state_.cells.density[i++] -= lost;
            escaped += lost * cell.volume;
        }
        const double charge = escaped * physics::kElementaryCharge / constants_.acceleration;
        voltage += charge / contact_.electrode->cells[electrodeCell].capacitance;
        contact_.state->photocurrent[electrodeCell] = charge / constants_.seconds;
    }

    const CLSection& section_;
    const SectionStateDscr& dscr_;
    WGSectionState& state_;
    ContactPlace contact_;  // the first, which takes the photocurrent
    const StepConstants& constants_;
    double nanoseconds_, picoseconds_;  // that the carriers live through in one step
    double carriersPerAmpere_;
    double noiseScale_;
    // Of the layer at hand: its densities, and the share of their difference that a cell exchanges in a step with that
    // on its left. The outermost cells lose theirs.
    std::vector<double> profile_, exchange_;
    std::vector<double> fromRight_;  // work space
};

CarrierStep::CarrierStep(CLDevice& device, const StepConstants& constants) {
    const auto places = FindContactPlaces(device);
    for (std::size_t i = 0; i < places.size(); ++i) {
        const SectionStateDscr& dscr = device.stateDscrs[i];
        if (dscr.IsActive() && !dscr.zEltDscrs.front().cells.empty())
            sections_.emplace_back(device, i, places[i], constants);
    }
}

CarrierStep::~CarrierStep() = default;

void CarrierStep::Advance() {
    for (Section& section : sections_)
        if (!error) section.Advance();
}
