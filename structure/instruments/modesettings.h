#pragma once

#include "common/parameters/ktparameter.h"

class FBuff;

/// Where a mode sensor or a mode excitor takes its profile from.
struct ktModeSettings {
    enum Solver : int { kEffectiveIndex = 1, kImportAmf, kImportBmf };
    enum ProfileMethod : int { kUniform = 1, kSectionVariant };

    static constexpr const char* kSolverHelp =
        "mode solver (1 for effective index solver, 2 to import from .amf file, 3 to import from .bmf file)";
    static constexpr const char* kImportFileHelp =
        "( importfile ): set the path name of .amf or .bmf file from which to import the mode profile (ignored if mode "
        "solver is not import .amf/.bmf file)";

    /// The statement for the import file, which is no published variable; `path` is the instrument's.
    KTString GetDiffScript(const KTString& path, const ktModeSettings& edited) const;
    bool WriteImportFile(FBuff& out) const;

    int solver = kEffectiveIndex;
    ktParameter<int> order = 0;  ///< 0 is the fundamental mode
    int profileMethod = kUniform;
    KTString importFile = "";  ///< a relative path counts from the folder of the project file
};
