#pragma once

// The optical step of gain sections and electro-absorption modulators. ActiveOptics::Sweep is the order of the physics;
// the shape of the gain spectrum is left to a class that derives from it.

#include <algorithm>
#include <cmath>

#include "common/errors/kterror.h"
#include "common/numbers/constants.h"
#include "wx/tdtw/materials/mater.h"
#include "wx/tdtw/steps/noise.h"
#include "wx/tdtw/steps/sectionoptics.h"

/// What is constant for one mode in a group of z-cells.
struct ActiveMode {
    struct Cell {
        double overlap;
        double compression;  ///< 1/W: the gain falls as 1 / (1 + compression * power)
        double memory;       ///< the share of the power one step earlier in that
        double depletion;    ///< the density that it loses for each photon that the mode gains
    };

    int index;              ///< from 0
    bool usesTEGain;        ///< else that for TM
    bool changesGainModel;  ///< against the mode before it
    double loss;            ///< alpha dz
    double lossFactor;      ///< on the amplitude
    double phasePerKelvin;
    double noisePerCarrier;  ///< W into each direction, for a carrier that recombines with light in a step
    std::vector<Cell> cells;
};

/// What is constant in a group of z-cells.
struct ActiveGroup {
    const ZEltDscr& dscr;
    double groupVelocity;  ///< um/ps
    double Tsub;
    bool hasIndexShift, hasNoiseSpectrum, hasGainGrating;
    std::vector<ActiveMode> modes;
};

/// One z-cell. The pointers lead to the values of its core cells.
struct ActiveSite {
    const ActiveGroup& group;
    int z;
    int firstCell;
    int numCells;
    double temperature;
    const double* density;  ///< at the beginning of the step
    double* newDensity;
    double* gain;
};

/// The light of a mode at a z-cell.
struct CellLight {
    WavePair in;         ///< enters now
    WavePair earlierIn;  ///< entered one step earlier
    WavePair lastOut;    ///< left then
};

/// A Lorentzian gain line as a recursive filter: the bilinear form of (1 + a) / (1 - a), with
/// a = x / (1 + i w tan((phase per step - centre) / 2)).
struct GainFilter {
    /// x is a quarter of the power gain g dz at the peak; a larger w makes the line narrower.
    GainFilter(double x, double w, Complex centre) {
        w = std::clamp(w, 0.001, 10000.0);
        const double scale = 1 / (w + 1 - x);
        c0 = (w + 1 + x) * scale;
        c1 = centre * ((w - 1 - x) * scale);
        c2 = centre * ((w - 1 + x) * scale);
    }

    /// `travel` is the loss and the phase that act on the light before the filter.
    WavePair operator()(Complex travel, const CellLight& light) const {
        return travel * (c0 * light.in - c1 * light.earlierIn) + c2 * light.lastOut;
    }

    double c0;
    Complex c1, c2;
};

class ActiveOptics : public SectionOptics {
protected:
    ActiveOptics(const OpticsSetting& setting, SectionGrating grating);

    /// One step. `gain` has
    ///   bool EvaluateGain(site, mode): the material of each core cell; fills centreGain
    ///   bool Amplify(site, mode, phase, light, out): the light that leaves, with the loss, that phase and the gain
    /// and both answer false with the reason in `error`.
    template <class Gain>
    void Sweep(Gain& gain);

    /// The phase per step of light at that wavelength (um). Longer waves turn backwards.
    double PhasePerStep(double lambda) const { return (lambda - constants.lambda0) * phasePerWavelength_; }
    /// Weighted with the mode's overlaps; for messages.
    static double MeanDensity(const ActiveSite& site, const ActiveMode& mode);
    /// These add to the pending error where it arose, and answer false.
    bool FailAt(const ActiveSite& site) const;
    bool FailAt(const ActiveSite& site, int cell) const;

    const CLSection& section;
    const StepConstants& constants;
    WGSectionState& state;
    std::vector<ActiveGroup> groups;
    // By core cell of the z-cell at hand
    std::vector<double> centreGain;  ///< 1/um, at the centre wavelength, not compressed
    std::vector<double> saturation;  ///< what compression leaves of it

private:
    /// Spontaneous emission is white noise through one pole: memory * its last value + fresh * a new sample.
    struct NoiseFilter {
        double peak = 0, sharpness = 0;  ///< um and 1/um^2: the spectrum that it was made for
        Complex memory;
        double fresh = 1;
    };

    void CompressGain(const ActiveSite& site, const ActiveMode& mode, const CellLight& light);
    double CarrierAndThermalPhase(const ActiveSite& site, const ActiveMode& mode) const;
    Coupling CoupleWithGainGratings(const ActiveSite& site, const ActiveMode& mode, const GratingCell& cell);
    void TakeCarriers(const ActiveSite& site, const ActiveMode& mode, const WavePair& in, const WavePair& out);
    double TakeCarriersForGratings(const ActiveSite& site, const ActiveMode& mode, const WavePair& in,
                                   const WavePair& out);
    bool FollowNoiseSpectrum(const ActiveSite& site);
    void AddSpontaneousEmission(const ActiveSite& site, Complex* forward, Complex* backward);

    SectionExits exits_;
    SectionGrating grating_;
    double phasePerWavelength_;
    double photonsPerWatt_;  ///< in one step
    NoiseFilter noise_;
    std::vector<Complex> layerCouplings_;  ///< of the gain gratings of the z-cell at hand
};

template <class Gain>
void ActiveOptics::Sweep(Gain& gain) {
    Waves& now = state.arms.front();
    const std::size_t next = state.nModes;  // from a boundary to the following one
    const Complex *F1 = state.before.forward.Data(), *B1 = state.before.backward.Data();
    const Complex *F2 = state.twoBack.forward.Data(), *B2 = state.twoBack.backward.Data();
    Complex *F = now.forward.Data(), *B = now.backward.Data();

    int z = 0, firstCell = 0;
    for (const ActiveGroup& group : groups) {
        const auto numCells = static_cast<int>(group.dscr.cells.size());
        for (const int end = z + group.dscr.numSteps; z < end; ++z, firstCell += numCells) {
            const ActiveSite site{group,
                                  z,
                                  firstCell,
                                  numCells,
                                  state.temperature[z],
                                  &state.cells.previousDensity[firstCell],
                                  &state.cells.density[firstCell],
                                  &state.cells.gain[firstCell]};
            for (const ActiveMode& mode : group.modes) {
                const std::size_t left = z * next + mode.index, right = left + next;
                const WavePair in{F1[left], B1[right]};
                CellLight light{in, {F2[left], B2[right]}, {F1[right], B1[left]}};

                if (mode.changesGainModel && !gain.EvaluateGain(site, mode)) return;
                CompressGain(site, mode, light);
                double phase = CarrierAndThermalPhase(site, mode);
                if (!grating_.empty()) {
                    const GratingCell& cell = grating_[left];
                    const Coupling couple =
                        group.hasGainGrating ? CoupleWithGainGratings(site, mode, cell) : cell.coupling;
                    light.in = couple(light.in);
                    light.earlierIn = couple(light.earlierIn);
                    phase += cell.detuning;
                }
                WavePair out;
                if (!gain.Amplify(site, mode, phase, light, out)) return;
                TakeCarriers(site, mode, in, out);
                F[right] = out.forward;
                B[left] = out.backward;
            }
            if (group.hasNoiseSpectrum && !FollowNoiseSpectrum(site)) return;
            if (constants.opticalNoise) AddSpontaneousEmission(site, &F[(z + 1) * next], &B[z * next]);
        }
    }
    exits_.Emit(now);
}

inline void ActiveOptics::CompressGain(const ActiveSite& site, const ActiveMode& mode, const CellLight& light) {
    double power = light.in.Power();
    for (int c = 0; c < site.numCells; ++c) {
        const ActiveMode::Cell& cell = mode.cells[c];
        if (cell.memory != 0) power += cell.memory * (light.earlierIn.Power() - power);
        saturation[c] = 1 / (1 + cell.compression * power);
        site.gain[c] = centreGain[c] * saturation[c];
    }
}

inline double ActiveOptics::CarrierAndThermalPhase(const ActiveSite& site, const ActiveMode& mode) const {
    double phase = -(site.temperature - site.group.Tsub) * mode.phasePerKelvin;
    if (site.group.hasIndexShift) {
        double indexShift = 0;
        for (int c = 0; c < site.numCells; ++c)
            indexShift += mode.cells[c].overlap * site.group.dscr.cells[c].material->EvalShiftedPoly(site.density[c]);
        phase -= indexShift * constants.k0 * site.group.dscr.dz;
    }
    return phase;
}

/// Stimulated emission: each photon that the light has gained, or lost to the waveguide, has cost a carrier. Counting
/// them from the fields, not from the gain, keeps carriers and photons in balance whatever the filters do.
inline void ActiveOptics::TakeCarriers(const ActiveSite& site, const ActiveMode& mode, const WavePair& in,
                                       const WavePair& out) {
    const double powerIn = in.Power(), powerOut = out.Power();
    double photons = (powerOut - powerIn + mode.loss * (powerIn + powerOut) / 2) * photonsPerWatt_;
    if (site.group.hasGainGrating) photons -= TakeCarriersForGratings(site, mode, in, out);
    for (int c = 0; c < site.numCells; ++c)
        site.newDensity[c] = std::max(site.newDensity[c] - photons * mode.cells[c].depletion, 0.0);
}

/// The pointers lead to the modes of the waves that leave the z-cell.
inline void ActiveOptics::AddSpontaneousEmission(const ActiveSite& site, Complex* forward, Complex* backward) {
    double recombined = 0;
    for (int c = 0; c < site.numCells; ++c) recombined += state.cells.spontaneous[site.firstCell + c];

    Complex &lastForward = state.noiseFwd[site.z + 1], &lastBackward = state.noiseBwd[site.z + 1];
    const bool isWhite = !site.group.hasNoiseSpectrum;
    const WavePair remembered = isWhite ? WavePair{} : noise_.memory * WavePair{lastForward, lastBackward};
    for (const ActiveMode& mode : site.group.modes) {
        const double amplitude = (isWhite ? 1 : noise_.fresh) * std::sqrt(recombined * mode.noisePerCarrier);
        lastForward = remembered.forward + amplitude * ComplexGaussianRandom(*constants.random);
        lastBackward = remembered.backward + amplitude * ComplexGaussianRandom(*constants.random);
        forward[mode.index] += lastForward;
        backward[mode.index] += lastBackward;
    }
}
