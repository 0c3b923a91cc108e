#pragma once

#include <span>

#include "editor/nodes/kteditorproject.h"

class VqBB;

/// A library of building blocks: the project of a ".bbl" file. Its child nodes are the blocks.
class VqBBLibProject : public ktEditorProject {
    KT_DECLARE_CLASS(VqBBLibProject)
public:
    static constexpr TBlockSig kSignature{"VqBBLibProject", 1, 1};

    /// By file name without folder: the exact one, else one that differs in case only. Null when there is none.
    static VqBBLibProject* FindAmong(std::span<VqBBLibProject* const> libraries, const KTString& fileName);

    /// The copy that circuits use, as opposed to one that is open for editing.
    bool IsInDatabase() const;
    double GetVersion() const { return version_; }
    /// False, with the reason in `error`, for a negative one.
    bool SetVersion(double version);

    int GetNumBBs() const { return getNodes().size(); }
    /// From 1.
    VqBB* GetBB(int i) const;
    VqBB* FindBB(const KTString& name) const;
    /// False, with a report in `message`, when a block has an invalid range or a default outside its range.
    bool CheckVariables(KTString& message) const;

    /// A new library is saved into the library folder.
    bool Create() override;
    bool CanEnShow() const override { return true; }
    bool ReadTB(TextBlock& block) override;
    bool WriteTB(TextBlock& block) override;
    /// Refuses while CheckVariables does.
    bool SaveToFile(const KTString& path) override;

protected:
    void OnPublish() override;
    bool ReadChild(TextBlock& block) override;

private:
    double version_ = 1;
    KTString foundryName_;  ///< what a design flow calls the foundry; only carried through
};

/// The name without folder, and the folder, of the file of the project that holds a node. Empty outside a project.
KTString GetProjectFileNameOnly(const ktProjectNode* node);
KTString GetProjectFolder(const ktProjectNode* node);
