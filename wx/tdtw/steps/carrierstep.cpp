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

    /// The density just outside a layer: it goes on falling as it fell, and never rises.
    static double Beyond(double edge, double inner) { return inner > 0 ? edge * std::min(1.0, edge / inner) : 0; }

    void Diffuse(const ZEltDscr& group, const ALDscr& layer, int first, double T) {
        const double* before = &state_.cells.previousDensity[first + layer.firstCell];
        double* now = &state_.cells.density[first + layer.firstCell];
        const auto D = [&](int i) {
            const CoreCellDscr& cell = group.cells[layer.firstCell + i];
            return cell.material->Ddif(cell.mx, cell.my, std::max(before[i], 0.0), T);
        };

        const double scale = picoseconds_ / (layer.cellWidth * layer.cellWidth);
        exchange_.clear();
        double left = D(0);
        for (int i = 1; i < layer.numCells; ++i) {
            const double right = D(i);
            exchange_.push_back((left + right) / 2 * scale);
            left = right;
        }
        // Narrow cells would exchange more than they hold, so they do it in several parts.
        constexpr double kLargestExchange = 0.25;
        const double parts = std::floor(std::ranges::max(exchange_) / kLargestExchange) + 1;
        if (parts == 1) return Exchange(before, now);

        for (double& each : exchange_) each /= parts;
        profile_.assign(before, before + layer.numCells);
        for (double done = 0; done < parts; ++done) {
            nextProfile_ = profile_;
            Exchange(profile_.data(), nextProfile_.data());
            profile_.swap(nextProfile_);
        }
        for (int i = 0; i < layer.numCells; ++i) now[i] += profile_[i] - before[i];
    }

    /// Changes `now` by what flows between the cells, and off at both ends, while they hold `before`.
    void Exchange(const double* before, double* now) const {
        const auto N = [&](std::size_t i) { return std::max(before[i], 0.0); };
        const std::size_t last = exchange_.size();
        for (std::size_t i = 0; i < last; ++i) {
            const double flow = exchange_[i] * (N(i) - N(i + 1));
            now[i] -= flow;
            now[i + 1] += flow;
        }
        now[0] -= exchange_.front() * (N(0) - Beyond(N(0), N(1)));
        now[last] -= exchange_.back() * (N(last) - Beyond(N(last), N(last - 1)));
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
    }

    const CLSection& section_;
    const SectionStateDscr& dscr_;
    WGSectionState& state_;
    ContactPlace contact_;  // the first, which takes the photocurrent
    const StepConstants& constants_;
    double nanoseconds_, picoseconds_;  // that the carriers live through in one step
    double carriersPerAmpere_;
    double noiseScale_;
    // Of the layer at hand: the shares of their difference that neighbours exchange in a step, and work space
    std::vector<double> exchange_, profile_, nextProfile_;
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
