#pragma once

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
    /// The choice of an x axis, as the analyser keeps it.
    struct AxisSettings {
        int type;
        KTString minimum = "", maximum = "";  ///< nm or MHz
    };

    bool IsNoiseSpectrum() const;
    int& FFTSize() const;
    int FindEntry(int monitor, int mode) const;

    void ShowChoices();
    void ShowResolutions();
    void LimitTimes();
    void AlignTimeWindow();
    KTString ShownLimit(const KTString& limit, int axis) const;
    void TakeXLimits(int axis);
    void ConvertXLimits();
    void ExchangeAxes();
    void TakeChoices();

    bool CheckCanPlot() const;
    XAxis GetXAxis() const;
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
    KTString xMin_, xMax_;    ///< nm or GHz
    AxisSettings otherAxis_;  ///< of optical spectra while noise is shown, and the other way round
};
