#pragma once

#include <chrono>

#include "common/process/ktrun.h"
#include "ui/projects/ktprojnode.h"
#include "wx/wglib/engines/wgenginecache.h"
#include "wx/wglib/modes/wgevlist.h"
#include "wx/wglib/modewindows/modedialog.h"

class PreviewCanvas;
class wxListBox;
struct wgModeFinderSettings;

/// The half of the mode finder that lists, builds, polishes and previews modes. It works on a copy of a guide's list.
class wgSolverDlg : public wgModeDialog {
public:
    const wgEVlist& GetWorkList() const { return *list_; }
    /// Whether it was changed, and the user wants the guide to have it.
    bool IsListToBeSaved() const { return savesList_; }

    void SetupWindow() override;
    void SetData() override;
    void GetData() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;
    void CloseWindow(int code) override;

protected:
    /// The settings must outlive the window; their solver parameters are those of all its calculations.
    wgSolverDlg(wxWindow* parent, wgModeFinderSettings* settings, WGuide* guide, const char* layout, bool allowLambda,
                bool listEditable, ktNameSpace* nameSpace);

    /// Held while the window calculates. The user can stop that, and do nothing else.
    class Calculation {
    public:
        Calculation(wgSolverDlg& window, const char* activity);
        ~Calculation();
        void Progress(double fraction) { run_.Progress(fraction); }

    private:
        wgSolverDlg& window_;
        ktProjNodeLock lock_;
        RunSignal run_;
    };

    /// Makes a copy of the mode the current one. It need not be in the list.
    virtual void ShowMode(const wgEval& mode);
    /// Makes entry n the current mode; with 0 there is none.
    void ShowEntry(int n);
    /// Shows the list and the entry that came last, even while an error is pending.
    void ShowNewestEntry();
    /// The same from within a calculation, twice a second at most.
    void ShowProgress();
    /// Writes the controls, but for the rows of the list.
    virtual void UpdateControls();
    /// The solver parameters of the settings have changed.
    virtual void OnSolverChanged();

    void OnActivate(wxActivateEvent& event);
    void InspectMode();
    void AddCurrentMode();
    /// Whether the user wants modes that will not be the guide's, if so the settings would make.
    bool ConfirmSettings();
    /// False when the user wants no new modes after all.
    bool OfferToClearList();
    /// The parameters of the settings, brought into range and onto the grid of the window's options.
    const wgSolverParms& GetSolverParms();

    wgModeFinderSettings& settings_;
    WGuide& guide_;
    wgEngineCache engines_;
    std::unique_ptr<wgEVlist> list_;
    wgRivexParms options_;
    wgEval curMode_;

private:
    enum BuildMethod : int { kSearch = 0, kPolish = 1 };
    class BuilderDlg;

    void FillListBox();
    KTString GetRow(const wgEval& mode, int state) const;
    void OnListBox(const wxCommandEvent& event);
    /// Null when the mode cannot be shown, or after an error.
    const wgVMProfile* BuildPreviewProfile(wgEval& mode);
    void UpdatePreview();

    void SetCurrentActive();
    void SetAllActive(bool active);
    void DeleteCurrent();
    void TestOrthogonality();
    void ExportEvals();

    void BuildEvList();
    void OnShowRivexParms(wxWindow* parent);
    void OnSetEvListParms();
    void Search();
    void Polish();
    bool OnBuildProgress(const wgEVlistBuildEvent& event);

    bool allowLambda_;
    wxListBox& listBox_;
    PreviewCanvas* preview_;
    int previewChoice_;
    int buildMethod_ = kSearch;
    bool savesList_ = false;
    int curIndex_ = 0;    // the current entry, from 1; 0 for none
    int typedIndex_ = 0;  // the same as its field has it
    std::chrono::steady_clock::time_point nextProgress_;
};
