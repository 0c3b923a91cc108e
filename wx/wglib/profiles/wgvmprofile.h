#pragma once

#include <array>
#include <complex>
#include <memory>
#include <span>
#include <vector>

#include "common/containers/arrays.h"
#include "common/objects/ktchecksum.h"
#include "wx/wglib/guides/wggrid.h"
#include "wx/wglib/profiles/fieldline.h"
#include "wx/wglib/profiles/profilestore.h"

class wgCalcEngine;
class wgEval;
class wgRCalcEngine;

/// One grid column of a profile: its values at the y nodes 0 to ny. They stay in memory for as long as the buffer
/// shows them; it must not outlive the profile.
class wgVMPRowBuffer {
public:
    /// The index, behind the six components, of the real part of the permittivity (xx).
    static constexpr int kMaterial = 6;

    wgVMPRowBuffer() = default;
    ~wgVMPRowBuffer() { Release(); }
    wgVMPRowBuffer(const wgVMPRowBuffer&) = delete;
    wgVMPRowBuffer& operator=(const wgVMPRowBuffer&) = delete;
    void Release();

    /// The true complex value, however it is stored.
    std::complex<double> At(FieldComponent component, int j) const {
        if (!im[component].empty()) return {re[component][j], im[component][j]};
        return imaginary_[component] ? std::complex<double>(0, re[component][j]) : re[component][j];
    }
    /// Whether `re` tells all about the component.
    bool IsReal(FieldComponent component) const { return im[component].empty() && !imaginary_[component]; }
    /// Re(Ex Hy* - Ey Hx*)
    double PowerDensity(int j) const {
        return (At(kEx, j) * std::conj(At(kHy, j)) - At(kEy, j) * std::conj(At(kHx, j))).real();
    }

    /// By FieldComponent or kMaterial. In a real profile `im` is empty, and `re` holds the imaginary part of the
    /// components that are in quadrature.
    std::array<std::span<const float>, 7> re;
    std::array<std::span<const float>, 7> im;

private:
    friend class wgVMProfile;

    ProfileStore* store_ = nullptr;
    std::array<bool, 6> imaginary_{};
};

// What MakeArray shows: a FieldFlag or one of these quantities,
inline constexpr int kProfileMaterial = 2;
inline constexpr int kProfileIndex = 3;
inline constexpr int kProfilePowerFlux = 316;
inline constexpr int kProfileEnergyDensity = 508;
// plus one of these parts.
inline constexpr int kProfileModulus = 0;
inline constexpr int kProfilePhase = 512;  ///< in degrees
inline constexpr int kProfileRealPart = 1024;
inline constexpr int kProfileImaginaryPart = 1536;

/// One quantity of a profile, as scripts get it.
class VMPFieldArray : public KTObject {
    KT_DECLARE_CLASS(VMPFieldArray)
public:
    Array2d<std::complex<double>> values;

protected:
    void OnPublish() override;
};

/// The vector field of one mode, sampled on a grid. Modes share their profiles (see profilepool.h): change only one
/// that is your own.
class wgVMProfile : public KTObject {
    KT_DECLARE_CLASS(wgVMProfile)
public:
    enum class Normalisation { kNone = 0, kOwnNorm = 1, kEngineFactor = 2 };

    /// Samples the components with these FieldFlags, not normalised. A failure is in `error`; the profile is then not
    /// built.
    void Build(const wgGrid& grid, const wgEval& mode, wgCalcEngine& engine, int flags);
    void CopyFrom(const wgVMProfile& source);

    bool IsBuilt() const { return !store_.IsEmpty(); }
    bool IsComplex() const { return store_.IsComplex(); }
    /// Whether it is built on exactly this grid, with all these components.
    bool MatchesGrid(const wgGrid& grid, int flags) const;
    const wgGrid& GetGrid() const { return grid_; }
    double GetLambda() const { return lambda_; }
    std::complex<double> getBeta() const;
    double CacheSizeMB() const { return store_.CacheSizeMB(); }
    bool IsCached() const { return store_.IsCached(); }

    /// Shows x node i, which is clamped to the grid. False, with the reason in `error`, when the profile is not built
    /// or its cache file is damaged.
    bool GetRow(wgVMPRowBuffer& row, int i) const;

    /// The root of the power, by which to divide; the profile stays as it is. 0 on failure.
    std::complex<double> normalise(bool conjugate) const;
    void Scale(std::complex<double> factor);
    void MakeComplex();

    /// One quantity at the nodes [0..nx][0..ny]; with scaleH the magnetic field times 1000. A real profile gives its
    /// stored numbers, whatever the part. The extremes include 0.
    void MakeArray(Array2d<float>& out, int code, bool scaleH, float* smallest = nullptr,
                   float* largest = nullptr) const;
    void MakeArray(Array2d<std::complex<double>>& out, int code, bool scaleH) const;

    // Mode files of the components with these flags, written whole or not at all. The name's suffix is replaced.

    static constexpr char kDefaultNumberFormat[] = "%10.6f";
    void writeAMF(const char* fileName, int flags, const char* numberFormat = kDefaultNumberFormat) const;
    void WriteBMF(const char* fileName, int flags) const;

    // Set by whoever normalises it.
    Normalisation normalisation = Normalisation::kNone;
    std::complex<double> appliedFactor = 1;  ///< the square of the divisor that was applied
    std::complex<double> secondFactor = 1;   ///< the power on the grid after that

protected:
    void OnPublish() override;

private:
    int RowOf(int quantity, int i) const { return quantity * (grid_.nx + 1) + i; }
    void Sample(wgRCalcEngine& engine);
    template <class Value, class Convert>
    void FillArray(Array2d<Value>& out, int quantity, const char* unknownQuantity, Convert convert) const;
    std::unique_ptr<VMPFieldArray> GetFieldArray(int number) const;

    wgGrid grid_;
    double lambda_ = 0;
    std::complex<double> beta_;
    int components_ = 0;
    std::array<bool, 6> imaginary_{};  // of a real profile
    mutable ProfileStore store_;       // reading may fetch it from its cache file
};

enum class OverlapType { kEH = 0, kEHConjugate = 1, kHE = 2, kHEConjugate = 3 };

/// The integral of a.Ex b.Hy - a.Ey b.Hx, or with E and H exchanged, or with b conjugated. Both need the same grid.
std::complex<double> wgCalcVMPOverlap(const wgVMProfile& a, const wgVMProfile& b, OverlapType type = OverlapType::kEH);

/// The weights of the nodes 0 to n of an integral over n steps of 1. From 8 steps on they are exact for cubics.
std::vector<double> IntegWeight(int n);
