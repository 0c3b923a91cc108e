#pragma once

class wgCalcEngine;
class wgEval;
class wgSolverParms;

/// The mode followed to the wavelength of `parms`, in steps so small that its field stays recognisably the same. The
/// empty mode when it is lost on the way, as at cut-off. The engine is left at another wavelength.
wgEval wgTrackMode(const wgEval& mode, const wgSolverParms& parms, wgCalcEngine& engine);
