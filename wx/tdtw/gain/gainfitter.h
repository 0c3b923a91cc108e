#pragma once

#include <functional>
#include <optional>

#include "wx/tdtw/gain/gainfitsettings.h"
#include "wx/tdtw/gain/gainspectra.h"
#include "wx/tdtw/gain/lorentztable.h"
#include "wx/tdtw/gain/stagefit.h"

class Mater;

/// Turns the measured spectra of a material into a table of Lorentzians, over one free spectral range of the circuit's
/// time step. Call SetSettings, LoadSpectra, PrepareFit and FitAll; each leaves the reason of a failure in `message`.
class TdtwGainFitter {
public:
    /// Forgets spectra, results and callbacks.
    void Clear();
    void SetSettings(const TdtwGainFitSettings& settings) { settings_.CopyFrom(nullptr, settings); }

    /// From the data block or the file that the material names; a file counts from the folder of its database.
    bool LoadSpectra(const Mater& material, int polarisation, KTString& message);
    void SetSpectra(GainSpectra spectra) { spectra_ = std::move(spectra); }
    /// Null before they are loaded.
    const GainSpectra* GetSpectra() const { return spectra_ ? &*spectra_ : nullptr; }

    bool PrepareFit(KTString& message);
    int GetNumItems() const { return static_cast<int>(items_.size() * table_.temperatures.size()); }
    /// Can be stopped by the user.
    bool FitAll(KTString& message);

    /// With the densities in 1/cm3. Null until FitAll has succeeded.
    const LorentzTable* GetResults() const { return fitDone_ ? &table_ : nullptr; }
    /// Appends the error, the transparency density and the fitted range of each temperature.
    void ReportSummary(KTString& text) const;

    std::function<void(int item, int numItems)> onProgress;
    std::function<void(const KTString& text)> onMessage;

private:
    enum class Method { kFit, kExtrapolateDown, kExtrapolateUp };

    /// What is done for one density of the grid, at each temperature.
    struct Item {
        int n;
        Method method;
        std::optional<int> measured;  ///< the index of its common density
    };

    /// A measured spectrum, ready to be fitted.
    struct Target : FitTarget {
        double background = 0;
        double centre = 0;  ///< of its frequencies, measured from the circuit's centre wavelength
    };

    struct Statistics {
        double fitError = 0;
        double lamRange = 0;
    };

    bool Tell(const KTString& text, bool outcome) const;
    std::vector<Item> BuildGrid();
    bool FitItem(int t, const Item& item, KTString& message);
    std::optional<Target> PrepareTarget(int t, int measured, KTString& message);
    LorentzSpectrum Extrapolate(int t, int n, int step) const;

    TdtwGainFitSettings settings_;
    std::optional<GainSpectra> spectra_;
    std::vector<Item> items_;
    LorentzTable table_;
    std::vector<Statistics> statistics_;
    bool fitDone_ = false;
};
