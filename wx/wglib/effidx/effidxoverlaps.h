#pragma once

// Overlaps of effective-index modes, in closed form. With both modes at unit power, the first result is the integral of
// H x E of a and b, and the second that of E x H: a mode gives -1 and 1 with itself.

#include <complex>
#include <span>

class wgCalcEngine;
class wgEffIdxEngineR;
class wgEval;
template <class T>
class Matrix;

/// A row for each mode of a, a column for each of b. The engines have been evaluated. The centre of the second guide
/// lies dx to the right of and dy above that of the first (um); vertically only the first slices count.
void Calc1DOverlaps(std::span<const wgEval* const> modesA, std::span<const wgEval* const> modesB,
                    wgEffIdxEngineR& engineA, wgEffIdxEngineR& engineB, Matrix<std::complex<double>>& first,
                    Matrix<std::complex<double>>& second, double dx, double dy);

/// Of two modes of the engine's guide, found with the same parameters. It leaves `a` as the engine's mode.
void Calc1Doverlap(std::complex<double>& first, std::complex<double>& second, const wgEval& a, const wgEval& b,
                   wgCalcEngine& engine);
