#pragma once

#include "ui/projects/ktproject.h"

/// A project whose nodes may be editor nodes. One node that cannot be read does not keep the others from loading.
class ktEditorProject : public ktProject {
    KT_DECLARE_CLASS(ktEditorProject)
public:
    static constexpr TBlockSig kSignature{"ktEditorProject", 1, 0};

    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;
    bool CanShowAsText() const override { return false; }

protected:
    /// The type of block that the project writes, and the one of older files that it reads as the same.
    virtual TBlockSig GetSignature() const { return kSignature; }
    virtual const char* GetOldBlockType() const { return "QbEditorProject"; }

    bool ReadChild(TextBlock& block) override;

private:
    bool ReadAndAdd(std::unique_ptr<ktProjectNode> node, TextBlock& block);
};
