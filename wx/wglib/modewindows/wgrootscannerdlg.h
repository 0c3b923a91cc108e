#pragma once

#include <deque>

#include "wx/wglib/modewindows/mmscandata.h"
#include "wx/wglib/modewindows/scanplot.h"
#include "wx/wglib/modewindows/wgsolverdlg.h"

/// The mode finder: the list of modes, and a scanner with which the user looks for the roots of a solver's determinant
/// by hand. Positions are effective indices or propagation constants, as they are shown.
class wgRootScannerDlg : public wgSolverDlg {
public:
    /// A solver that refuses the guide leaves its reason in `error`; the window must then not be run.
    wgRootScannerDlg(wxWindow* parent, wgModeFinderSettings* settings, WGuide* guide, bool allowLambda,
                     bool listEditable, ktNameSpace* nameSpace);

    void SetupWindow() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

    const MMScanData& GetScan() const { return history_[curScan_]; }

private:
    /// What the next click into the plot sets.
    enum class Pick { kGuess, kStart, kEnd };

    void ShowMode(const wgEval& mode) override;
    void UpdateControls() override;
    void OnSolverChanged() override;
    void ShowScanner();

    /// Ready for these parameters. Null, with the reason in `error`, on failure.
    wgRCalcEngine* GetEngine(const wgSolverParms& parms);
    void EngineInfo();

    void Scan(bool refine);
    bool StartNewScan();
    void SampleScan();
    void GoToScan(std::size_t index);

    /// The empty mode when there is no root near the guess.
    wgEval Refine(const wgEval& guess, wgRCalcEngine& engine);
    wgEval HomeOnPeak(int index, wgRCalcEngine& engine);
    void ShowRoot(const wgEval& mode);
    void HomeOnRoot();
    void OnPlotGesture(ScanPlot::Gesture gesture, double position);
    void InspectPeakNear(double position);

    void ScannerOptions();
    void AddScanRoots();
    void AddRoot(const wgEval& mode, wgRCalcEngine& engine);

    std::deque<MMScanData> history_{1};  // oldest first, and never empty
    std::size_t curScan_ = 0;
    ScanPlot* plot_;
    Pick pick_ = Pick::kGuess;
    std::complex<double> guess_;
    double indexBound_ = 0;  // no mode lies above it
    bool canAdd_ = false;    // the current mode is not in the list
};
