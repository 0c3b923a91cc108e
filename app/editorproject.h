#pragma once

#include "editor/nodes/kteditorproject.h"

/// The project of a ".prj" file, which holds the user's circuits, waveguides, variables, notes and scripts.
class vqEditorProject : public ktEditorProject {
    KT_DECLARE_CLASS(vqEditorProject)
public:
    static constexpr TBlockSig kSignature{"vqEditorProject", 1, 0};
    static constexpr TBlockSig kOldSignature = ktEditorProject::kSignature;

protected:
    TBlockSig GetSignature() const override { return kSignature; }
    const char* GetOldBlockType() const override { return kOldSignature.type; }
};
