#pragma once

// The settings of the effective-index solver, and what it keeps in each of its modes.

#include <optional>

#include "wx/wglib/guides/wgbcpars.h"
#include "wx/wglib/slab/slabstack.h"
#include "wx/wglib/slab/wgevswg.h"

class wgEval;
class wgSolverParms;
struct wgCalcEngineInfo;
struct wgRWGGenParms;

enum EffIdxDimension : int {
    kEffIdx3D = 0,
    kEffIdx2DXZ = 1,  ///< each slice is one material
    kEffIdx2DYZ = 2,  ///< one slice, without end to the sides
};

enum class EffIdxFamily { kQuasiTE = 1, kQuasiTM = 2 };

/// The electric field of a quasi-TE mode lies along the layers, and so across the edges of the slices.
constexpr SlabPolarisation VerticalPolarisation(EffIdxFamily family) {
    return family == EffIdxFamily::kQuasiTE ? SlabPolarisation::kTE : SlabPolarisation::kTM;
}
constexpr SlabPolarisation LateralPolarisation(EffIdxFamily family) {
    return family == EffIdxFamily::kQuasiTE ? SlabPolarisation::kTM : SlabPolarisation::kTE;
}

struct EffIdxWalls {
    wgBCpars left;
    wgBCpars right;
    wgBCpars bottom;
    wgBCpars top;
};

/// One mode of the solver: a mode of the lateral slab that the slices' vertical modes of one order make up.
struct EffIdxSolution {
    /// Nothing for a mode of another solver, or a damaged one.
    static std::optional<EffIdxSolution> From(const wgEval& mode);
    /// The mode has its solver parameters already.
    void StoreIn(wgEval& mode) const;

    int dimension = kEffIdx3D;
    EffIdxWalls walls;
    EffIdxFamily family = EffIdxFamily::kQuasiTE;
    int verticalOrder = 1;  ///< from 1
    wgEvswg lateral;
    double peak = 0;  ///< see effIdxAmplitudePeak
};

/// Decodes the solver's text. One without a known version word gives the defaults; false when numbers are missing.
bool SolverParms2EFFIDX(const wgSolverParms& parms, int& dimension, wgRWGGenParms& generatorParms);
void EFFIDX2SolverParms(wgSolverParms& parms, int dimension, const wgRWGGenParms& generatorParms);

wgCalcEngineInfo wgEffIdxEngineInfo();
