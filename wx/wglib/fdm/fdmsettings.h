#pragma once

#include <array>
#include <optional>

#include "wx/wglib/engines/wgengineregistry.h"
#include "wx/wglib/fdm/sampling.h"
#include "wx/wglib/guides/wgbcpars.h"

/// The finite-difference solver's own text in the solver parameters.
struct fdmSettings {
    static constexpr int kLeastResolution = 4;

    int nxres = 0;  ///< cells across the window
    int nyres = 0;
    int dimension = 0;     ///< an fdmDimension; an int because it is published
    int polarisation = 0;  ///< of a one-dimensional problem: 1 TE, 2 TM
    fdmSampling sampling;
};

/// False when the text lacks its tag or a resolution. What it does not hold takes the defaults.
bool SolverParms2FDM(const wgSolverParms& parms, fdmSettings& settings);
/// A one-dimensional problem also loses its symmetry planes.
void FDM2SolverParms(wgSolverParms& parms, const fdmSettings& settings);

/// Left, right, bottom and top.
using fdmWalls = std::array<wgBCpars, 4>;

/// What a mode remembers of the problem that it solves, in its `solutionData`.
struct fdmModeRecord {
    static std::optional<fdmModeRecord> From(const wgEval& mode);
    void StoreIn(wgEval& mode) const;

    // Of its symmetry planes: 0 none, 1 metal, 2 magnetic.
    int hsymmetry = 0;
    int vsymmetry = 0;
    fdmWalls walls{};  ///< the guide's
};

wgCalcEngineInfo wgFDMEngineInfo();
