#pragma once

#include <wx/event.h>
#include <wx/weakref.h>

#include "wx/wglib/modes/wgeval.h"
#include "wx/wglib/modewindows/modedialog.h"
#include "wx/wglib/profiles/wgvmprofile.h"

class wxFrame;
struct wgModeFinderSettings;

/// Shows the data of one mode, draws its fields and exports them. It works on a copy of the mode.
class InspectDlg : public wgModeDialog {
public:
    const wgModeData& GetModeData() const { return mode_.modedata; }
    // The six components on the plot grid, as a binary or a text file. A failure is in `error`.
    void ExportBMF(const char* path);
    void ExportAMF(const char* path);

    void SetData() override;
    void GetData() override;
    bool CheckEntries() override;
    void OnCommand(wxWindow& control, const wxString& name, wxCommandEvent& event) override;
    void CloseWindow(int code) override;

protected:
    /// The mode's profile should know its engine, which must outlive the dialog; so must the settings.
    InspectDlg(wxWindow* parent, wgModeFinderSettings* settings, const wgEval& mode);

    /// The field code of the charts.
    virtual int GetShownCode() const;
    const wgEval& GetMode() const { return mode_; }

private:
    void ShowValues();
    /// The window that the four texts describe; an empty or unreadable one is the guide's limit.
    wgGrid GetTypedWindow() const;
    wgGrid GetWholeWindow(int nx, int ny) const;

    /// The mode at unit power on this grid. Null, with the reason in `error`, on failure.
    const wgVMProfile* BuildProfile(const wgGrid& grid);

    bool CanCompute();
    void CalcModeData();
    void CalcDispersion();
    void Collapse();

    // The charts, in inspectcharts.cpp.
    void Plot2D();
    void Plot3D();
    void PlotSections();
    void ConfigurePlot2D();
    /// Closes the last chart of this dialog.
    wxWindow* NewPlotParent();
    KTString GetChartTitle() const;

    wgModeFinderSettings& settings_;
    wgEval mode_;
    wgCalcEngine* engine_;
    WGuide* guide_;
    wgVMProfile profile_;
    int selectedField_ = 0;  // the place in kwgFieldQuantities
    bool plotLife_ = false;  // charts outlive the dialog
    wxWeakRef<wxFrame> sections_;
};

/// For the modes of real solvers.
class RInspectDlg : public InspectDlg {
public:
    RInspectDlg(wxWindow* parent, wgModeFinderSettings* settings, const wgEval& mode)
        : InspectDlg(parent, settings, mode) {}
};

/// For those of complex solvers: it adds the choice of a part, and the attenuation of the eigenvalue.
class CInspectDlg : public InspectDlg {
public:
    CInspectDlg(wxWindow* parent, wgModeFinderSettings* settings, const wgEval& mode);

    void SetData() override;

private:
    int GetShownCode() const override;
    void EnablePart();

    int part_ = 0;  // the place in kwgFieldParts
};

/// The eigenvalue of a mode and how it was found, as a text in a modal dialog. Nothing for the empty mode.
void ShowModeSummary(wxWindow* parent, const wgEval& mode);
