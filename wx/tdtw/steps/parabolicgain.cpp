// Gain that the material gives as a parabola in the wavelength. One filter for each z-cell and mode has the peak, the
// position and the curvature of the sum over its core cells.

#include "wx/tdtw/device/clwgsection.h"
#include "wx/tdtw/steps/activeoptics.h"

namespace {

constexpr double kLargestGainPerCell = 4;                  // g dz; beyond it the filter is unstable
constexpr double kLargestPeakPhase = 0.66 * physics::kPi;  // per step

class ParabolicGainOptics : public ActiveOptics {
public:
    ParabolicGainOptics(const OpticsSetting& setting, SectionGrating grating)
        : ActiveOptics(setting, std::move(grating)),
          isModulator_(setting.dscr.kind == kEAModulatorSection),
          widthScale_(1 / (physics::kPi * physics::kLightSpeedUmPerNs * constants.dt)),
          leastGain_(1e-4 / constants.lambda0),
          points_(setting.dscr.numCoreCells),
          lines_(setting.dscr.GetNumSteps()) {
        CheckGainUnits();
    }

    void Advance() override { Sweep(*this); }

    bool EvaluateGain(const ActiveSite& site, const ActiveMode& mode) {
        const ZEltDscr& dscr = site.group.dscr;
        unit_ = isPerLength_ ? 1 : 1 / site.group.groupVelocity;
        for (int c = 0; c < site.numCells; ++c) {
            const Mater& material = *dscr.cells[c].material;
            MaterGainData& point = points_[site.firstCell + c];
            if (mode.usesTEGain)
                material.EvalParabolicGain(site.density[c], constants.lambda0, site.temperature, point);
            else
                material.EvalParabolicGainTM(site.density[c], constants.lambda0, site.temperature, point);
            if (isModulator_)
                dscr.crossSection->eaModel.ApplyVoltage(state.cells.voltage[site.firstCell + c], constants.lambda0,
                                                        point);
            if (error) [[unlikely]]
                return FailAt(site, c);
            site.centreGain[c] = unit_ * point.gain;
        }
        return true;
    }

    bool TuneFilters(const ActiveSite& site, const ActiveMode& mode) {
        const ModalGain modal = SumOverCells(site, mode);
        const double length = unit_ * site.group.dscr.dz;
        const double gain = modal.compressedPeak * length;
        if (!(gain <= kLargestGainPerCell)) [[unlikely]]
            return RefuseGain(site, gain);
        if (modal.peakLambda != centreLambda_ && !MoveCentre(site, mode, modal.peakLambda)) return false;

        // At -4 the cell takes all light; beyond it the filter would let some pass again.
        const double strength = std::max(gain, -kLargestGainPerCell) / 4;
        // The index follows the carriers, so it knows nothing of the compression.
        lines_[site.z] = {GainFilter(strength, FilterWidth(modal), centre_),
                          modal.linewidthFactor * modal.peak * length / 2};
        return true;
    }

    WavePair Amplify(const ActiveSite& site, const ActiveMode& mode, double phase, const CellLight& light) const {
        const GainLine& line = lines_[site.z];
        return line.filter(Phasor(mode.lossFactor, phase + line.phase), light);
    }

private:
    struct GainLine {
        GainFilter filter;
        double phase = 0;  // by the linewidth factor
    };

    /// In the material's unit of gain.
    struct ModalGain {
        double peak = 0, compressedPeak = 0, withoutCarriers = 0;
        double curvature = 0;
        double peakLambda = 0;
        double linewidthFactor = 0;
    };

    ModalGain SumOverCells(const ActiveSite& site, const ActiveMode& mode) const {
        if (site.numCells == 1) {  // spares the quotients
            const double overlap = mode.cells[0].overlap;
            const MaterGainData& point = points_[site.firstCell];
            return {overlap * point.gainPeak,
                    overlap * point.gainPeak * site.saturation[0],
                    overlap * point.gainAtZeroN,
                    overlap * point.gainCurvature,
                    point.gainCurvature != 0 ? point.gainPeakLambda : constants.lambda0,
                    point.lef};
        }
        ModalGain sum;
        double overlaps = 0;
        for (int c = 0; c < site.numCells; ++c) {
            const double overlap = mode.cells[c].overlap;
            const MaterGainData& point = points_[site.firstCell + c];
            overlaps += overlap;
            sum.peak += overlap * point.gainPeak;
            sum.compressedPeak += overlap * point.gainPeak * site.saturation[c];
            sum.withoutCarriers += overlap * point.gainAtZeroN;
            sum.curvature += overlap * point.gainCurvature;
            sum.peakLambda += overlap * point.gainCurvature * point.gainPeakLambda;
            sum.linewidthFactor += overlap * point.lef;
        }
        sum.peakLambda = sum.curvature != 0 ? sum.peakLambda / sum.curvature : constants.lambda0;
        if (overlaps > 0) sum.linewidthFactor /= overlaps;
        return sum;
    }

    /// A Lorentzian has the parabola's curvature when its width goes as the root of curvature over peak. Near
    /// transparency that would vanish, so the peak counts as no less than 0.4 of the absorption without carriers.
    double FilterWidth(const ModalGain& modal) const {
        const double peak = std::abs(modal.compressedPeak), floor = -0.4 * modal.withoutCarriers;
        const double height = peak > floor ? peak + leastGain_ : std::max(floor, leastGain_);
        return std::sqrt(std::max(modal.curvature, 0.0) / height) * modal.peakLambda * modal.peakLambda * widthScale_;
    }

    bool MoveCentre(const ActiveSite& site, const ActiveMode& mode, double peakLambda) {
        const double phase = PhasePerStep(peakLambda);
        if (!(std::abs(phase) <= kLargestPeakPhase)) {
            error.set(
                "Gain peak (%.4gum) was outside free spectral range in sec %s\nNe was %.4g/um3\n"
                "Please move lambdaCentre, decrease zstep or adjust gain model",
                peakLambda, section.name.Chars(), MeanDensity(site, mode));
            return FailAt(site);
        }
        centreLambda_ = peakLambda;
        centre_ = std::polar(1.0, phase);
        return true;
    }

    bool RefuseGain(const ActiveSite& site, double gain) const {
        error.set(
            "gain*zstep was %.2g - limit is 4. Either zstep is too small or maybe electrical system has gone "
            "unstable\n",
            gain);
        return FailAt(site);
    }

    /// A material gives its gain per length or per time.
    void CheckGainUnits() {
        bool perLength = false, perTime = false;
        for (const ActiveGroup& group : groups) {
            for (const ActiveMode& mode : group.modes) {
                for (const CoreCellDscr& cell : group.dscr.cells) {
                    const int form = mode.usesTEGain ? cell.material->gainPerLengthTE : cell.material->gainPerLengthTM;
                    (form == 1 ? perLength : perTime) = true;
                }
            }
        }
        isPerLength_ = perLength;
        if (perLength && perTime)
            error.set("using mixed GAINL_xxx and GAINT_xxx materials - can only use one\nin section \"%s\"\n",
                      section.name.Chars());
    }

    bool isModulator_;
    bool isPerLength_ = true;
    double unit_ = 1;  // turns the material's gain into 1/um
    double widthScale_;
    double leastGain_;
    std::vector<MaterGainData> points_;  // by core cell
    std::vector<GainLine> lines_;        // by z-cell, for the mode at hand
    // Most materials keep their peak in one place.
    double centreLambda_ = constants.lambda0;
    Complex centre_ = 1;
};

}  // namespace

std::unique_ptr<SectionOptics> MakeParabolicGainOptics(const OpticsSetting& setting, SectionGrating grating) {
    return std::make_unique<ParabolicGainOptics>(setting, std::move(grating));
}
