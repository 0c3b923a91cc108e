#pragma once

#include <string_view>
#include <vector>

#include "ui/dialogs/ddialog.h"
#include "wx/tdtw/resultwindows/resultcontrols.h"

class TDist;
class TDSpectrumAnalyser;

/// The page that sets the run's spectrum analyser up and plots its result: one spectrum, or a map of them over time.
class SpectralPlotPnl : public DPanel {
public:
    static constexpr char kNothingToPlot[] =
        "Nothing to plot. The user might want to enable spectral measurements in monitors.";

    /// The monitor of that name, if there is one, is selected.
    SpectralPlotPnl(wxWindow* parent, const TDist& settings, TDRunData& run, const KTString& monitorName);

    void GetData() override;
    void SetData() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

private:
    struct XAxis;

    bool IsNoiseSpectrum() const;
    int& FFTSize() const;
    int FindEntry(int monitor, int mode) const;

    void ShowChoices();
    void ShowResolutions();
    void LimitTimes();
    void AlignTimeWindow();
    void ConvertXLimits();
    void TakeChoices();

    bool CheckCanPlot() const;
    /// Limits [nm or MHz] may be empty.
    XAxis GetXAxis(std::string_view minimum = {}, std::string_view maximum = {}) const;
    const char* GetValueLabel() const;
    void PlotSpectrum();
    /// False when it failed, or is no map.
    bool BuildMap();
    void PlotMap();
    void TrackPeaks();

    const TDist& settings_;
    const TDRunData& run_;
    TDSpectrumAnalyser& analyser_;
    const std::vector<MonitorMode> modes_;
    KTString dftSize_;
};
