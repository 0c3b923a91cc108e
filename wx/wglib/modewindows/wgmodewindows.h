#pragma once

// The ways into the mode windows. All are modal; a failure that they have not shown themselves is left in `error`.

class WGuide;
class ktNameSpace;
class wgEVlist;
class wxWindow;
struct wgModeFinderSettings;

/// Gives the registered engines their parameter dialogs, and scripts the dialog of the search options.
void wgInstallModeWindows();

/// The mode finder with its list of modes, on a copy of the guide's list; before it closes it asks whether to keep a
/// changed one. Does nothing while a calculation runs.
void wgOpenModeFinder(wxWindow* parent, wgModeFinderSettings* settings, WGuide* guide, bool allowLambda,
                      ktNameSpace* nameSpace, bool listEditable = true);

/// What the dialog of the search options lets the user change.
enum wgRivexFlag : int {
    kRivexLambda = 0x01,
    kRivexGrid = 0x02,
    kRivexAutorun = 0x04,
    kRivexSolver = 0x08,
    kRivexEverything = 0x0f,
    kRivexShortList = 0x10,  ///< only the solvers of the short list
    kRivexReduced = 0x20,    ///< the same, in the layout for two-dimensional structures
};

/// Edits the list's search options and solver parameters. True when they were confirmed and differ; the caller
/// announces that.
bool EditRivexParms(wxWindow* parent, wgEVlist* list, int flags, ktNameSpace* nameSpace);
/// The same for the objects at these paths, which are changed by statements. The list names the guide.
bool EditRivexParmsByPath(wxWindow* parent, wgEVlist* list, const char* rvpPath, const char* svpPath, int flags,
                          ktNameSpace* nameSpace);
