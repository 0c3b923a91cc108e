#pragma once

#include "common/containers/arrays.h"
#include "common/containers/list.h"
#include "wx/wglib/roots/wgsvdstate.h"

class wgEval;
class wgRCalcEngine;
class wgRivexParms;

/// The matrices of an engine, as its scanner asks for them.
struct wgScannedEngine {
    /// Fills matrices[1..count] at an eigenvalue as shown: all, or only number `only`. False when the engine cannot.
    bool GetMatrices(Array1d<Matrix<double>>& matrices, double x, int only = 0) const;

    wgRCalcEngine& engine;
    const wgRivexParms& options;
    int count;
};

/// Inserts the modes at which matrix j is singular between two states into the list, at most maxRoots; returns how
/// many. The third state lies outside the interval, and tells roots from poles.
int wgFindIntervalRoots(List<wgEval>& modes, const wgScannedEngine& source, int j, const wgSVDstateR& first,
                        const wgSVDstateR& second, const wgSVDstateR& outside, int maxRoots);
