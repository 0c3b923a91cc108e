/*
 * Opens the mode finder and the dialog of the search options, and carries their results back to
 * the guide. The finder opens only after the parameters have been checked and the list prepared,
 * and its settings then become the defaults. Search options are written back by copying, or by
 * executing statements when the objects are named by paths. Failures travel in the shared `error`,
 * which the steps test before they go on.
 */
#include "wx/wglib/modewindows/wgmodewindows.h"

#include <wx/app.h>

#include "ui/application/ktappbase.h"
#include "ui/scripting/ktcommandobject.h"
#include "wx/wglib/modes/optionseditor.h"
#include "wx/wglib/modewindows/solverparmsdialogs.h"
#include "wx/wglib/modewindows/wgmodefindersettings.h"
#include "wx/wglib/modewindows/wgrivexparmsdlg.h"
#include "wx/wglib/modewindows/wgrootscannerdlg.h"
#include "wx/wglib/plots/wgwindows.h"

namespace {

/// Lets the user mend parameters that no search could use.
bool MakeParmsSensible(wxWindow* parent, WGuide& guide, bool allowLambda, ktNameSpace* nameSpace) {
    constexpr char kNotSensible[] = "parameters not sensible\n";
    wgSolverParms& parms = guide.evlist->svp;
    wgCheckSolverParms(parms, &guide);
    // An engine that is not available passes as well; its parameters are not put before the user
    // here.
    if (wgSolverParmsValid(parms) || !wgCalcEngines.GetInfo(parms.solvid).available) return true;

    warnfn(kNotSensible);
    if (wgEditSolverParms(parent, parms, allowLambda, false, nameSpace) == kDialogOk) wgRaisePropChanged(&guide);
    // Tested again whatever the dialog answered: a cancelled one leaves the old values, and a
    // confirmed one may still hold unusable ones.
    if (!wgSolverParmsValid(parms)) error.set(kNotSensible);
    return !error;
}

void RunFinder(wxWindow* parent, wgModeFinderSettings& settings, WGuide& guide, bool allowLambda,
               ktNameSpace* nameSpace, bool listEditable) {
    wgRootScannerDlg finder(parent, &settings, &guide, allowLambda, listEditable, nameSpace);
    // The constructor can report a failure only through `error`; the dialog is then not run and
    // the list is not touched.
    if (error) return;
    finder.DoExecute();
    if (finder.IsListToBeSaved()) guide.evlist->AdoptEdited(finder.GetWorkList());
    guide.evlist->UpdateStates();  // also brings the guide back from the wavelength of the last mode shown
}

/// Null, with an internal fault in `error`, when the path names nothing of that class.
template <class T>
const T* FindPublished(const char* path) {
    const T* object = ktAppBase::getCommandObj()->getPublishedElt(path).getObject<T>();
    if (!object) CodeError("wgRivexParmsDlg::wgRivexParmsDlg", __FILE__, __LINE__);
    return object;
}

}  // namespace

void wgInstallModeWindows() {
    wgInstallSolverDialogs();
    wgSearchOptionsEditor = [](WGuide& guide) {
        if (running) return error.set("the mode options cannot be changed while a calculation runs\n");
        // Holds the guide while the modal dialog handles events that might release it.
        const wgRef<WGuide> keptAlive(&guide);
        if (EditRivexParms(wxTheApp->GetTopWindow(), guide.evlist.get(), kRivexEverything, guide.GetNameSpace()))
            wgRaisePropChanged(&guide);
    };
}

void wgOpenModeFinder(wxWindow* parent, wgModeFinderSettings* settings, WGuide* guide, bool allowLambda,
                      ktNameSpace* nameSpace, bool listEditable) {
    if (running || error) return;
    const wgRef<WGuide> keptAlive(guide);
    // The order matters: the list is prepared only with parameters that have passed the check.
    if (MakeParmsSensible(parent, *guide, allowLambda, nameSpace) && guide->evlist->PrepareToSolve()) {
        settings->parms = guide->evlist->svp;
        RunFinder(parent, *settings, *guide, allowLambda, nameSpace, listEditable);
        settings->parms = settings->parms.Values();  // the settings outlive the project's variables
        // Copied after the line above, so that the defaults hold plain values too.
        wgModeFinderSettings::Defaults() = *settings;
    }
    // Stands outside the condition, so that a failed check or preparation is shown as well.
    error.display();
}

bool EditRivexParms(wxWindow* parent, wgEVlist* list, int flags, ktNameSpace* nameSpace) {
    wgRivexParmsDlg dialog(parent, list->guide, list->svp, list->rvp, flags, nameSpace);
    if (!dialog.Run()) return false;
    // Both are written back after every confirmation, even without a difference; the answer only
    // tells the caller whether there is something to announce.
    list->svp.CopyFrom(nameSpace, dialog.GetSolverParms());
    list->rvp.CopyFrom(nameSpace, dialog.GetOptions());
    return dialog.HasChanges();
}

bool EditRivexParmsByPath(wxWindow* parent, wgEVlist* list, const char* rvpPath, const char* svpPath, int flags,
                          ktNameSpace* nameSpace) {
    const auto* options = FindPublished<wgRivexParms>(rvpPath);
    const auto* parms = FindPublished<wgSolverParms>(svpPath);
    // A lookup that finds nothing leaves an error, so neither pointer is null below.
    if (error) return false;

    wgRivexParmsDlg dialog(parent, list->guide, *parms, *options, flags, nameSpace);
    if (!dialog.Run()) return false;
    ktAppBase::getCommandObj()->Execute(dialog.GetSolverStatements(svpPath));
    // The options follow only when the solver's statements left no error.
    if (!error) ktAppBase::getCommandObj()->Execute(dialog.GetOptionStatements(rvpPath));
    return dialog.HasChanges();
}
