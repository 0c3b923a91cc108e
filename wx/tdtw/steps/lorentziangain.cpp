// Gain that was fitted as a background and several Lorentzians. Every Lorentzian of every core cell is a filter of its
// own; they run side by side, each as strong as all together should be, and their outputs are averaged.

#include "wx/tdtw/gain/lorentzmodel.h"
#include "wx/tdtw/steps/activeoptics.h"

namespace {

constexpr double kLargestFilterGain = 0.65;  // on the amplitude; beyond it the mean of the filters is not their product

class LorentzianGainOptics : public ActiveOptics {
public:
    LorentzianGainOptics(const OpticsSetting& setting, SectionGrating grating)
        : ActiveOptics(setting, std::move(grating)), spectra_(centreGain.size()) {
        for (const ActiveGroup& group : groups) {
            if (group.dscr.numLorentzians == kNumLorentzians) continue;
            error.set("Gain model params not loaded correctly or numLorentzians mismatch\nin section \"%s\"\n",
                      section.name.Chars());
            return;
        }
    }

    void Advance() override {
        nextFilter_ = 0;
        Sweep(*this);
    }

    bool EvaluateGain(const ActiveSite& site, const ActiveMode& mode) {
        for (int c = 0; c < site.numCells; ++c) {
            const CoreCellDscr& cell = site.group.dscr.cells[c];
            const auto* model = mode.usesTEGain && cell.gainModelTE ? cell.gainModelTE : cell.gainModelTM;
            if (!model->Evaluate(kNumLorentzians, constants.lambda0, site.group.dscr.dz, site.temperature,
                                 site.density[c], spectra_[c])) {
                if (!error) error.set("Gain model params not loaded correctly or numLorentzians mismatch");
                return FailAt(site, c);
            }
            centreGain[c] = spectra_[c].gain;
        }
        return true;
    }

    bool Amplify(const ActiveSite& site, const ActiveMode& mode, double phase, CellLight light, WavePair& out) {
        WavePair sum;
        for (int c = 0; c < site.numCells; ++c) {
            const double length = site.numCells * mode.cells[c].overlap * site.group.dscr.dz;
            const double background = spectra_[c].background * length / 2;
            const Complex travel = std::polar(mode.lossFactor * std::exp(background * saturation[c]),
                                              phase + site.group.dscr.cells[c].material->lef * background);

            for (const Lorentzian& line : spectra_[c].terms) {
                const double gain = kNumLorentzians * line.peak * saturation[c] * length / 2;
                if (!(std::abs(gain) <= kLargestFilterGain)) [[unlikely]] {
                    error.set("cell gain * dz was %.2g, the limit is 0.65\n", gain);
                    return FailAt(site);
                }
                Complex &forward = state.gainFilterFwd[nextFilter_], &backward = state.gainFilterBwd[nextFilter_];
                ++nextFilter_;
                light.lastOut = {forward, backward};
                const WavePair filtered = GainFilter(gain / 2, line.width, std::polar(1.0, line.offset))(travel, light);
                forward = filtered.forward;
                backward = filtered.backward;
                sum = sum + filtered;
            }
        }
        out = 1.0 / (site.numCells * kNumLorentzians) * sum;
        return true;
    }

private:
    std::vector<LorentzGain> spectra_;  // by core cell of the z-cell at hand
    std::size_t nextFilter_ = 0;
};

}  // namespace

std::unique_ptr<SectionOptics> MakeLorentzianGainOptics(const OpticsSetting& setting, SectionGrating grating) {
    return std::make_unique<LorentzianGainOptics>(setting, std::move(grating));
}
