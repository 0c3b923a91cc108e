#pragma once

#include <vector>

#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/modes/wgrivexparms.h"
#include "wx/wglib/modewindows/modedialog.h"

/// Edits copies of a mode search's options and solver parameters.
class wgRivexParmsDlg : public wgModeDialog {
public:
    /// The flags are wgRivexFlags.
    wgRivexParmsDlg(wxWindow* parent, const WGuide* guide, const wgSolverParms& parms, const wgRivexParms& options,
                    int flags, ktNameSpace* nameSpace);

    /// True when the dialog was confirmed.
    bool Run();

    // The results of a confirmed dialog.
    const wgSolverParms& GetSolverParms() const { return parms_; }
    const wgRivexParms& GetOptions() const { return options_; }
    bool HasChanges() const;
    /// The assignments that give the object at the path these results.
    KTString GetSolverStatements(TextView path) const;
    KTString GetOptionStatements(TextView path) const;

    void SetData() override;
    void GetData() override;
    bool CheckEntries() override;

private:
    bool IsReduced() const;
    const wgCalcEngineInfo& GetEngine() const { return wgCalcEngines.GetInfo(parms_.solvid); }
    /// The offered engines of the kind that the two check boxes name.
    std::vector<const wgCalcEngineInfo*> ListEngines() const;

    void OnSolverControl(const char* name, void (wgRivexParmsDlg::*action)());
    void ChooseListedSolver();
    void SwitchComplex();
    void SwitchCoordinates();
    void EditSolverParms();

    void FillChoices();
    void ShowForDimension();
    /// Leaves one alone whose text is as it was shown.
    void SetBound(wgWindowEnd& end, const KTString& text, double open);
    bool CheckBound(const char* control);
    void FitOptionsToDimension();

    const WGuide* guide_;
    int flags_;
    wgSolverParms parms_;
    wgRivexParms options_;
    wgWindowEnd evstartBefore_{wgWindowEnd::kOpen};
    wgWindowEnd evendBefore_{-wgWindowEnd::kOpen};
    KTString statementsBefore_;

    KTString evstartText_, evendText_;  // empty for an open end
    bool isTE_ = false;
    bool isComplex_ = false;
    bool isCylindrical_ = false;
};
