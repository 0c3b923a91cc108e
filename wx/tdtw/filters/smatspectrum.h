#pragma once

#include <compare>
#include <complex>
#include <map>
#include <memory>
#include <span>
#include <vector>

#include "common/text/ktstring.h"
#include "wx/tdtw/models/announcing.h"

class TextBlock;

/// A scattering matrix against wavelength. Each pair of port modes may name one of the stored spectra.
///
/// Ports, modes, spectra and wavelengths count from 1. What fails says why in `error` and changes nothing. Copies
/// share the amplitudes until one is changed.
class SmatSpectrum : public Announcing<> {
    KT_DECLARE_CLASS(SmatSpectrum)

public:
    static constexpr const char* kBlockType = "SMatSpectrum";
    static constexpr int kLeftSide = 1;
    static constexpr int kRightSide = 2;

    struct Port {
        bool operator==(const Port&) const = default;

        int side = kLeftSide;
        int nModes = 0;
        int nTEModes = 0;  ///< they come first
        KTString wgID = "ID";
        KTString description = "dscr";
    };
    /// An element of the matrix.
    struct Element {
        auto operator<=>(const Element&) const = default;

        int portIn, modeIn, portOut, modeOut;
    };

    // Filling, in this order
    /// Everything 0; the first half of the ports on the left.
    bool Alloc(int nLambdas, int nPorts, int nSpectra);
    bool SetPortData(int port, int side, int nModes, int nTEModes, const KTString& wgID, const KTString& description);
    /// No element has a spectrum afterwards.
    void InitSpecIndices() { indices_.clear(); }
    bool SetSpectrumIndex(int portIn, int modeIn, int portOut, int modeOut, int spectrum);
    bool DefineWavelength(int index, double lambda);
    bool SetLambdas(std::span<const double> lambdas);
    bool DefineOptLength(int spectrum, double length);
    bool DefineAmplitude(int spectrum, int lambdaIndex, double real, double imaginary);
    void Unalloc() { Alloc(0, 0, 0); }

    int GetNumLambdas() const { return static_cast<int>(lambdas_.size()); }
    int GetNumPorts() const { return static_cast<int>(ports_.size()); }
    int GetNumSpectra() const { return static_cast<int>(optLengths_.size()); }
    int CountPortsOfSide(int side) const;
    /// A port that does not exist is an internal fault and gives one without modes.
    const Port& GetPortDef(int port) const;
    /// um
    std::span<const double> GetLambdas() const { return lambdas_; }
    /// 0 when the element has no spectrum or does not exist.
    int GetSpectrumIndex(int portIn, int modeIn, int portOut, int modeOut) const;
    /// The elements that have a spectrum, with its number.
    const std::map<Element, int>& GetSpectrumIndices() const { return indices_; }
    /// The amplitudes of a spectrum that exists, one for each wavelength.
    std::span<const std::complex<double>> GetSpectrum(int spectrum) const;
    /// The free-space path (um) by which that spectrum is delayed in addition.
    double GetOptLength(int spectrum) const { return optLengths_.at(spectrum - 1); }

    /// Leaves `extrapolate` out.
    bool EqualsTo(const KTObject& other) const override;
    bool ReadTB(TextBlock& block);
    bool WriteTB(TextBlock& block, const char* name) const;

    /// A filter may continue the spectra beyond their wavelengths.
    bool extrapolate = false;

protected:
    void OnPublish() override;

private:
    using Amplitudes = std::vector<std::complex<double>>;

    bool HasMode(int port, int mode) const;

    std::vector<double> lambdas_;
    std::vector<Port> ports_;
    std::map<Element, int> indices_;
    std::vector<double> optLengths_;
    std::shared_ptr<Amplitudes> amplitudes_ = std::make_shared<Amplitudes>();  ///< spectrum by spectrum
};
