#pragma once

/// The defaults and switches of the mode solvers.
struct wgSolverSettingsRecord {
    /// The bit of `messageLevel` that announces evaluations and makes a shortfall of modes a warning.
    static constexpr int kTraceEvaluations = 0x80;

    bool TracesEvaluations() const { return (messageLevel & kTraceEvaluations) != 0; }

    int evaltype = 0;         ///< eigenvalues are shown and entered as 0: propagation constants, 1: effective indices
    int solverVerbosity = 1;  ///< above 0 notes, above 1 rejected modes, above 2 failures, above 3 every determinant
    int messageLevel = 0;
    int maxRootIterations = 100;
    int homer_opt = 1;                ///< the manual root finder: 0 fast, 1 stable
    double defaultWavelength = 1.55;  ///< um
    double errlim = 1e-12;            ///< the tolerance of the eigenvalue finders
    int wgsolvermapscheme = 0;
    int wgsolvermapschemebipolar = 9;
    int maxvmpcachesize = 0;  ///< MiB of mode profiles kept in memory; below 1: no limit
};

constinit inline wgSolverSettingsRecord WgSolverSettings;
