#pragma once

// All that changes during a run. Nothing is copied from step to step: a section keeps as much of its past as its own
// step needs. Fields are in the root of W; indices count from 0 unless it is said otherwise.

#include <array>
#include <complex>
#include <span>
#include <variant>
#include <vector>

#include "common/text/ktstring.h"
#include "wx/tdtw/states/twelectrode.h"

/// The fields at the ports of a section. Ports count from 1, the left-hand ones first.
class PortFields {
public:
    void Alloc(std::span<const int> modesOfPorts, int numLHSPorts);

    int GetNumPorts() const { return static_cast<int>(offsets_.size()) - 1; }
    int GetNumLHSPorts() const { return numLHSPorts_; }
    int GetNumModes(int port) const { return offsets_[port] - offsets_[port - 1]; }
    /// Where the port's modes begin in the two arrays.
    int GetOffset(int port) const { return offsets_[port - 1]; }

    std::vector<std::complex<double>> leaving;   ///< written by the section
    std::vector<std::complex<double>> entering;  ///< written by the joints

private:
    std::vector<int> offsets_{0};
    int numLHSPorts_ = 0;
};

/// One direction of the light in a waveguide: the amplitude of each mode at the boundaries 0 to n of its z-cells.
/// It is a ring, so that moving all of it by one cell costs the same at any length.
class Wave {
public:
    void Alloc(int numSteps, int numModes);

    /// The modes at boundary z.
    std::complex<double>* operator[](int z) { return &values_[Position(z)]; }
    const std::complex<double>* operator[](int z) const { return &values_[Position(z)]; }
    /// All values as [z][mode], for a wave that is never shifted.
    std::complex<double>* Data() { return values_.data(); }

    /// What falls off one end comes back at the other.
    void ShiftRight() { start_ = (start_ == 0 ? numBoundaries_ : start_) - 1; }
    void ShiftLeft() { start_ = start_ + 1 == numBoundaries_ ? 0 : start_ + 1; }

private:
    std::size_t Position(int z) const {
        const int slot = z + start_;
        return static_cast<std::size_t>(slot < numBoundaries_ ? slot : slot - numBoundaries_) * numModes_;
    }

    std::vector<std::complex<double>> values_;
    int numBoundaries_ = 0;
    int numModes_ = 0;
    int start_ = 0;
};

/// The light in one waveguide at one time.
struct Waves {
    void Alloc(int steps, int numModes);

    int numSteps = 0;
    Wave forward, backward;
};

/// The core cells of an active section, z-cell after z-cell.
struct CoreCellData {
    void Alloc(int numCells);

    std::vector<double> density;          ///< 1/um^3
    std::vector<double> previousDensity;  ///< one step before
    std::vector<double> current;          ///< A
    std::vector<double> voltage;          ///< V
    std::vector<double> spontaneous;      ///< the carriers that recombined with light in the last step
    std::vector<double> gain;             ///< 1/um
};

/// The state of a section that is cut into z-cells.
struct WGSectionState {
    /// Begins a step of an active section: the present becomes the past.
    void Rotate();

    bool active = false;
    int nModes = 1;
    std::vector<Waves> arms;  ///< one or two
    Waves before;             ///< one step ago; in active sections and gratings only

    // Of active sections only
    CoreCellData cells;
    std::vector<double> temperature;  ///< by z-cell, degrees Celsius
    /// What the gain filters remember, as [z-cell][mode][material][Lorentzian].
    std::vector<std::complex<double>> gainFilterFwd, gainFilterBwd;
    bool lacksGainFilters = false;  ///< the light comes from a file without them
    std::vector<double> feltPower;  ///< W, as [z-cell][mode][material]: what compresses the gain
    /// The filtered spontaneous emission that each z-cell added last, as [its right-hand boundary][mode].
    std::vector<std::complex<double>> noiseFwd, noiseBwd;
};

/// The state of a filter: the latest samples that entered in each channel, which is a mode of a port.
class FirSectionState {
public:
    void Alloc(int numChannels, int numTaps);

    int GetNumTaps() const { return nTaps_; }
    /// Forgets the oldest sample of every channel and takes a new one.
    void Push(std::span<const std::complex<double>> samples);
    /// The newest sample first.
    std::span<const std::complex<double>> GetHistory(int channel) const {
        return std::span(history_).subspan(Row(channel) + newest_, nTaps_);
    }
    void SetHistory(int channel, std::span<const std::complex<double>> samples);

private:
    std::size_t Row(int channel) const { return std::size_t{2} * nTaps_ * channel; }

    /// A ring for each channel, held twice in a row so that it can be read in one piece.
    std::vector<std::complex<double>> history_;
    int nTaps_ = 0;
    int newest_ = 0;
};

struct SectionState {
    /// Null for a filter.
    WGSectionState* GetWG() { return std::get_if<WGSectionState>(&inside); }
    const WGSectionState* GetWG() const { return std::get_if<WGSectionState>(&inside); }

    PortFields ports;
    std::variant<WGSectionState, FirSectionState> inside;
};

struct WireState {
    std::array<double, 2> values{};  ///< V, at its two ends
};

struct DeviceState {
    std::vector<SectionState> sections;
    std::vector<TWElectrodeState> electrodes;  ///< one for each contact
    std::vector<WireState> wires;
    double lambda0 = 0;  ///< um: the fields are envelopes about this wavelength
    KTString carried;    ///< by signals and instruments: their lines (RunMember) when the state was saved
    bool valid = false;  ///< a run has been prepared
};
