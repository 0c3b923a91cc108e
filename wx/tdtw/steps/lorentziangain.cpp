// Gain that was fitted as a background and several Lorentzians. Every Lorentzian of every core cell is a filter of its
// own; they run side by side, each as strong as all together should be, and their outputs are averaged.

#include "wx/tdtw/gain/lorentzmodel.h"
#include "wx/tdtw/steps/activeoptics.h"

namespace {

constexpr double kLargestFilterGain = 0.65;  // on the amplitude; beyond it the mean of the filters is not their product

class LorentzianGainOptics : public ActiveOptics {
public:
    LorentzianGainOptics(const OpticsSetting& setting, SectionGrating grating)
        : ActiveOptics(setting, std::move(grating)), spectra_(setting.dscr.numCoreCells) {
        for (const ActiveGroup& group : groups) {
            if (group.dscr.numLorentzians == kNumLorentzians) continue;
            error.set("Gain model params not loaded correctly or numLorentzians mismatch\nin section \"%s\"\n",
                      section.name.Chars());
            return;
        }
    }

    void Advance() override { Sweep(*this); }

    bool EvaluateGain(const ActiveSite& site, const ActiveMode& mode) {
        for (int c = 0; c < site.numCells; ++c) {
            const CoreCellDscr& cell = site.group.dscr.cells[c];
            const auto* model = mode.usesTEGain && cell.gainModelTE ? cell.gainModelTE : cell.gainModelTM;
            if (!model->Evaluate(kNumLorentzians, constants.lambda0, site.group.dscr.dz, site.temperature,
                                 site.density[c], spectra_[site.firstCell + c])) {
                if (!error) error.set("Gain model params not loaded correctly or numLorentzians mismatch");
                return FailAt(site, c);
            }
            site.centreGain[c] = spectra_[site.firstCell + c].gain;
        }
        return true;
    }

    /// There are too many filters to keep; this only checks them.
    bool TuneFilters(const ActiveSite& site, const ActiveMode& mode) const {
        for (int c = 0; c < site.numCells; ++c) {
            for (const Lorentzian& line : spectra_[site.firstCell + c].terms) {
                const double gain = FilterGain(site, mode, c, line);
                if (std::abs(gain) <= kLargestFilterGain) continue;
                error.set("cell gain * dz was %.2g, the limit is 0.65\n", gain);
                return FailAt(site);
            }
        }
        return true;
    }

    WavePair Amplify(const ActiveSite& site, const ActiveMode& mode, double phase, CellLight light) {
        std::size_t filter =
            (static_cast<std::size_t>(site.firstCell) * state.nModes + mode.index * site.numCells) * kNumLorentzians;
        WavePair sum;
        for (int c = 0; c < site.numCells; ++c) {
            const LorentzGain& spectrum = spectra_[site.firstCell + c];
            const double background = spectrum.background * BranchLength(site, mode, c) / 2;
            const Complex travel = std::polar(mode.lossFactor * std::exp(background * site.saturation[c]),
                                              phase + site.group.dscr.cells[c].material->lef * background);
            for (const Lorentzian& line : spectrum.terms) {
                Complex &forward = state.gainFilterFwd[filter], &backward = state.gainFilterBwd[filter];
                ++filter;
                light.lastOut = {forward, backward};
                const GainFilter shape(FilterGain(site, mode, c, line) / 2, line.width, std::polar(1.0, line.offset));
                const WavePair filtered = shape(travel, light);
                forward = filtered.forward;
                backward = filtered.backward;
                sum = sum + filtered;
            }
        }
        return 1.0 / (site.numCells * kNumLorentzians) * sum;
    }

private:
    /// In um: the length of material that the branch of one core cell stands for.
    static double BranchLength(const ActiveSite& site, const ActiveMode& mode, int cell) {
        return site.numCells * mode.cells[cell].overlap * site.group.dscr.dz;
    }
    static double FilterGain(const ActiveSite& site, const ActiveMode& mode, int cell, const Lorentzian& line) {
        return kNumLorentzians * line.peak * site.saturation[cell] * BranchLength(site, mode, cell) / 2;
    }

    std::vector<LorentzGain> spectra_;  // by core cell
};

}  // namespace

std::unique_ptr<SectionOptics> MakeLorentzianGainOptics(const OpticsSetting& setting, SectionGrating grating) {
    return std::make_unique<LorentzianGainOptics>(setting, std::move(grating));
}
