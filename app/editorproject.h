#pragma once

#include "ui/projects/ktproject.h"

/// The project of a ".prj" file, which holds the user's circuits, variables, notes and scripts.
class vqEditorProject : public ktProject {
    KT_DECLARE_CLASS(vqEditorProject)
public:
    static constexpr TBlockSig kSignature{"vqEditorProject", 1, 0};
    static constexpr TBlockSig kOldSignature{"ktEditorProject", 1, 0};

    /// One bad node does not keep the others from loading.
    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;
    bool CanShowAsText() const override { return false; }

protected:
    bool ReadChild(TextBlock& block) override;

private:
    bool ReadAndAdd(std::unique_ptr<ktProjectNode> node, TextBlock& block);
};
