#pragma once

// Homing on one mode of an engine whose modes are the values at which its matrix becomes singular. Trial values are
// eigenvalues as the user sees them: beta squared, or the effective index squared. The engine's parameters must be set.

class wgEval;
class wgRCalcEngine;
struct wgSVDstateR;
template <class T>
class Vector;

/// The fast way: secant steps on the determinant, from x. The empty mode when they do not converge.
wgEval& wgHomeOnW(wgEval& result, double x, wgRCalcEngine& engine);

/// The stable way: the minimum of the determinant's magnitude between a and c, which is lower at b than at both. The
/// empty mode when the engine could not build its matrix there.
wgEval& wgHomeOnRoot(wgEval& result, double a, double b, double c, wgRCalcEngine& engine);

/// Secant steps on singular value l (from 1) of the engine's matrix, with the singular vectors of the state held fixed.
/// True when x has converged.
bool wgRefineSingularValue(wgRCalcEngine& engine, double& x, const wgSVDstateR& state, int l, int maxIterations);

/// The engine's present solution as a mode of the eigenvalue x, with or without its null vector.
wgEval& wgModeAt(wgEval& result, double x, wgRCalcEngine& engine, bool hasNullVector);

/// Scales to unit Euclidean length, with the first element positive. A vector of zeros stays.
void wgNormaliseVector(Vector<double>& vector);
