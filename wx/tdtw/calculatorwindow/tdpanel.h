#pragma once

#include <wx/timer.h>

#include <vector>

#include "ui/dialogs/ddialog.h"
#include "wx/tdtw/analysis/oscopeanalyser.h"

class Instrument;
class ScanGraph;
class TDCalculator;
class TDFrame;

/// The calculator window's first page: the main settings, the signals, the buttons of a run and its growing curves.
/// Reading and writing it also reads and writes the other pages.
class TDPanel : public DPanel {
public:
    TDPanel(wxWindow* parent, TDFrame& frame);

    /// Does nothing while a calculation runs, or the window is hidden and not kept up to date. A changed setting ends
    /// the last run.
    void GetData() override;
    void SetData() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;

    /// Draws what the previewed instruments have recorded since the last call.
    void RefreshPreview();
    const ScanGraph& GetPreview() const { return *preview_; }

    // What the calculator tells, also of a run that a script has started
    void OnRunStarted();
    void OnRunEnded();
    void OnCalculatorChanged();

private:
    TDCalculator& Calculator() const;
    bool IsPaused() const;
    std::vector<const Instrument*> GetPreviewInstruments() const;

    void FillSignalList();
    void ShowState();
    void ShowProgress();
    void OnRunProgress();
    void CheckPreviewInstruments() const;

    void Start();
    void RefuseStart();
    void PauseOrResume();
    void Stop();
    void RunFromHere(void (TDCalculator::*run)());
    void Inspect(bool smallSignal);
    void EditSignal(int entry);

    TDFrame& frame_;
    wxWindow* previewCanvas_;
    ScanGraph* preview_;
    wxTimer progressTimer_{this};
    OScopeSettings scopeSettings_;
    bool inRun_ = false;
    bool startedHere_ = false;
    bool inspecting_ = false;
    bool readingBack_ = false;
};
