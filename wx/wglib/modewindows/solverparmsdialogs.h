#pragma once

// Choosing a mode solver, and the dialogs of the solvers' own parameters.

class WGuide;
class ktNameSpace;
class wgSolverParms;
class wxWindow;
struct wgCalcEngineInfo;

/// Enters the dialogs into the registry of engines.
void wgInstallSolverDialogs();

/// The dialog of the engine that the parameters name; they change only when it is confirmed. Answers a DDialogResult.
int wgEditSolverParms(wxWindow* parent, wgSolverParms& parms, bool lambdaEditable, bool reduced,
                      ktNameSpace* nameSpace);

/// Makes the parameters those of this engine. One that is missing or refuses the guide is an error and changes nothing.
bool wgChooseSolver(wgSolverParms& parms, const wgCalcEngineInfo& engine, const WGuide* guide,
                    bool oneDimensional = false);

enum wgDimensionMode : int { kWholeCrossSection = 0, kAlongXOnly = 1, kAlongYOnly = 2 };
/// A wgDimensionMode.
int wgSolverDimensionMode(const wgSolverParms& parms);
