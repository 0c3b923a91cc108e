#pragma once

#include "common/parameters/ktparameter.h"

/// Where a mode sensor or a mode excitor takes its profile from.
struct ktModeSettings {
    enum Solver : int { kEffectiveIndex = 1, kImportAmf, kImportBmf };
    enum ProfileMethod : int { kUniform = 1, kSectionVariant };

    void CopyFrom(ktNameSpace* nameSpace, const ktModeSettings& source);
    /// The statement for the import file, which is no published variable; `path` is the instrument's.
    KTString GetDiffScript(const KTString& path, const ktModeSettings& edited) const;

    int solver = kEffectiveIndex;
    ktParameter<int> order = 0;  ///< 0 is the fundamental mode
    int profileMethod = kUniform;
    KTString importFile = "";  ///< a relative path counts from the folder of the project file
};
