#include "wx/tdtw/steps/carrierstep.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "common/errors/kterror.h"
#include "common/numbers/constants.h"
#include "ktnr/special/widemath.h"
#include "wx/tdtw/device/clwgsection.h"
#include "wx/tdtw/materials/mater.h"
#include "wx/tdtw/steps/diffusion.h"
#include "wx/tdtw/steps/noise.h"
#include "wx/tdtw/steps/photocurrent.h"

/// The carriers of one section. The materials give their rates per ps.
class CarrierStep::Section {
public:
    Section(CLDevice& device, int index, const std::vector<ContactPlace>& contacts, const StepConstants& constants)
        : section_(*device.sections[index]),
          dscr_(device.stateDscrs[index]),
          state_(*device.curState.sections[index].GetWG()),
          constants_(constants),
          nanoseconds_(constants.dt * constants.acceleration),
          perAmpere_(nanoseconds_ * 1e-9 / physics::kElementaryCharge),
          injectionNoise_(constants.injectionNoise ? 1 / constants.acceleration : 0),
          recombinationNoise_(constants.recombinationNoise ? 1 / constants.acceleration : 0),
          recombined_(dscr_.numCoreCells),
          radiative_(dscr_.numCoreCells),
          perVolume_(dscr_.numCoreCells),
          variance_(dscr_.numCoreCells),
          random_(dscr_.numCoreCells),
          diffusion_(dscr_, nanoseconds_ * 1e3) {
        for (const auto& [group, firstCell] : dscr_.activeSteps) {
            for (int i = firstCell; const CoreCellDscr& cell : group->cells) {
                const double scale = cell.volume * nanoseconds_ * 1e3;
                recombined_.Set(i, cell.material->recombTotal, scale);
                radiative_.Set(i, cell.material->recombRad, scale);
                perVolume_[i++] = 1 / cell.volume;
            }
        }
        if (IsSwept() && !contacts.empty()) photocurrent_.emplace(device, index, contacts, constants);
    }

    void OfferPhotocurrent() {
        if (photocurrent_) photocurrent_->Offer();
        if (error) error.set("\nin section \"%s\"\n", section_.name.Chars());
    }

    void Advance() {
        InjectAndRecombine();
        if (constants_.injectionNoise || constants_.recombinationNoise) AddShotNoise();
        diffusion_.Advance(state_);
        if (photocurrent_) photocurrent_->TakeFromCells();
    }

private:
    /// What a density N loses in one step, as carriers of a core cell: N (a + b N + c N^2).
    struct RecombinationLaw {
        explicit RecombinationLaw(int numCells) : a(numCells), b(numCells), c(numCells) {}

        void Set(int cell, const double* perCarrier, double scale) {
            a[cell] = perCarrier[0] * scale;
            b[cell] = perCarrier[1] * scale;
            c[cell] = perCarrier[2] * scale;
        }
        double operator()(std::size_t cell, double N) const { return N * (a[cell] + N * (b[cell] + N * c[cell])); }

        std::vector<double> a, b, c;
    };

    /// The counts are mean ones, also that which the light takes its noise from: it has the chance in itself.
    KT_WIDE_LOOPS void InjectAndRecombine() {
        CoreCellData& cells = state_.cells;
        KT_SEPARATE_ARRAYS
        for (std::size_t i = 0; i < perVolume_.size(); ++i) {
            const double before = cells.previousDensity[i], N = std::max(before, 0.0);
            const double injected = cells.current[i] * perAmpere_, recombined = recombined_(i, N);
            cells.density[i] = N + (injected - recombined) * perVolume_[i];
            cells.spontaneous[i] = radiative_(i, N);
            variance_[i] = std::abs(injected) * injectionNoise_ + recombined * recombinationNoise_;
        }
    }

    /// A count of independent events scatters by its root; what several such counts add up to, by the root of all.
    /// No cell can lose more than it holds. An almost empty one gains no more than that either, or its mean would rise.
    KT_WIDE_LOOPS void AddShotNoise() {
        GaussianRandom(*constants_.random, random_);
        for (std::size_t i = 0; i < perVolume_.size(); ++i) {
            const double noise = random_[i] * std::sqrt(static_cast<float>(variance_[i])) * perVolume_[i];
            const double held = std::max(state_.cells.density[i], 0.0);
            state_.cells.density[i] += std::max(-held, std::min(noise, held));
        }
    }

    /// Whether its field sweeps carriers out.
    bool IsSwept() const {
        const XSection& crossSection = *dscr_.zEltDscrs.front().crossSection;
        return dscr_.kind == kEAModulatorSection ||
               (dscr_.kind == kSimpleModulatorSection && crossSection.smModel.enablePhotoCurrent);
    }

    const CLSection& section_;
    const SectionStateDscr& dscr_;
    WGSectionState& state_;
    const StepConstants& constants_;
    double nanoseconds_;  // that the carriers live through in one step
    double perAmpere_;    // carriers
    double injectionNoise_, recombinationNoise_;

    // By core cell
    RecombinationLaw recombined_, radiative_;
    std::vector<double> perVolume_, variance_;
    std::vector<float> random_;
    Diffusion diffusion_;
    std::optional<Photocurrent> photocurrent_;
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

void CarrierStep::OfferPhotocurrents() {
    for (Section& section : sections_)
        if (!error) section.OfferPhotocurrent();
}

void CarrierStep::Advance() {
    for (Section& section : sections_)
        if (!error) section.Advance();
}
