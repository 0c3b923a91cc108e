#pragma once

#include <cstdio>
#include <optional>

#include "common/objects/ktchecksum.h"
#include "wx/tdtw/gain/gainfitsettings.h"
#include "wx/tdtw/gain/lorentztable.h"

class Mater;
class TdtwGainFitter;
class TdtwLorentzModelDBase;

/// Spectra and settings give carrier densities in 1/cm3, a model in 1/um3.
inline constexpr double kCubicMicronsPerCubicCm = 1e12;

/// What a model says of one cell. Gains are in 1/um.
struct LorentzGain : LorentzSpectrum {
    double gain = 0;  ///< at the wavelength asked for, the background included
};

/// The gain spectrum of one material and polarisation as a background and three Lorentzians, which vary smoothly with
/// the temperature T [Celsius] and the carrier density N [1/um3]. It is fitted for the circuit's time step and centre
/// wavelength, and out of date when these or the measured spectra change.
class TdtwLorentzModel : public Updatable {
    KT_DECLARE_CLASS(TdtwLorentzModel)
public:
    /// Without a database a model can take a fit and be evaluated, but finds no material.
    explicit TdtwLorentzModel(TdtwLorentzModelDBase* database = nullptr) : database_(database) {}
    TdtwLorentzModel(const TdtwLorentzModel&) = delete;
    /// Stays with its own database.
    TdtwLorentzModel& operator=(const TdtwLorentzModel& other);

    ktNameSpace* GetNameSpace() override;

    const KTString& GetMatName() const { return matName_; }
    void SetMatName(const KTString& name) { matName_ = name; }
    int GetPolarisation() const { return polarisation_; }
    bool SetPolarisation(int polarisation);
    const TdtwGainFitSettings& GetFitSettings() const { return settings_; }
    void SetFitSettings(const TdtwGainFitSettings& settings) { settings_.CopyFrom(GetNameSpace(), settings); }

    /// Whether an active section of the circuit has the material, with spectra of this polarisation. Failing to find
    /// the material is an error.
    bool IsValid() { return FindImportingMaterial() != nullptr; }
    bool IsPrepared() const { return splines_.has_value(); }
    /// 0 until it is prepared.
    int GetNumLorentzians() const { return IsPrepared() ? kNumLorentzians : 0; }
    /// With the densities in 1/um3; empty before a fit.
    const LorentzTable& GetTable() const { return table_; }

    /// For a cell of length r [um], at `lambda` [um]. False when the model is not prepared or has not `count`
    /// Lorentzians; false with an error when T or N lie outside the fitted range. Allocates nothing.
    bool Evaluate(int count, double lambda, double r, double T, double N, LorentzGain& result) const;
    /// All 0 where Evaluate would fail. k counts from 1.
    LorentzSpectrum SpectrumAt(double T, double N) const;
    double BackgroundGain(double T, double N) const { return SpectrumAt(T, N).background; }
    double PeakGain(int k, double T, double N) const { return SpectrumAt(T, N).terms.at(k - 1).peak; }
    double PeakWidth(int k, double T, double N) const { return SpectrumAt(T, N).terms.at(k - 1).width; }
    double PeakOffset(int k, double T, double N) const { return SpectrumAt(T, N).terms.at(k - 1).offset; }
    /// Where the background changes its sign; the largest density, with a warning, when it does not.
    double TransparencyDensity(double T) const;

    bool BuildFromFitter(const TdtwGainFitter& fitter);

    /// The block holds name, polarisation and settings; the binary record the table too.
    bool WriteTB(TextBlock& block) const;
    bool ReadTB(TextBlock& block);
    void WriteBin(FILE* file) const;
    bool ReadBin(FILE* file);
    /// The binary record keeps only so much of the name.
    static constexpr int kStoredNameLength = 19;

    /// At the last update of the database. A run may use no other, since nobody has compared its inputs.
    bool hasMaterial = false;

protected:
    void OnDeclareChildren() override;
    void OnEvaluate() override;

private:
    const Mater* FindImportingMaterial();
    TdtwGainFitter& PreparedFitter();
    bool PrepareFunctions();
    bool CheckRange(double T, double N) const;
    const char* ReadTable(FILE* file);

    TdtwLorentzModelDBase* database_;
    KTString matName_;
    int polarisation_ = kGainTE;
    TdtwGainFitSettings settings_;
    LorentzTable table_;
    std::optional<LorentzSplines> splines_;
};
