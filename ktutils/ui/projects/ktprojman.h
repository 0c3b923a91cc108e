#pragma once

#include <memory>

#include "ui/projects/ktnodetypes.h"
#include "ui/projects/ktproject.h"

/// The top of the project tree: it owns the open projects and the registry of node types. There is at most one.
class ktProjectManager : public ktProject {
    KT_DECLARE_CLASS(ktProjectManager)
public:
    ktProjectManager();
    ~ktProjectManager() override;

    static constinit inline ktProjectManager* sm_projectManager = nullptr;
    static ktProjectManager* getProjectManager() { return sm_projectManager; }

    ktMetaDataTable& getMetaDataTable() { return nodeTypes_; }
    const ktMetaDataTable& getMetaDataTable() const { return nodeTypes_; }
    int ProjectCount() const { return getNodes().size(); }

    /// An empty node name takes the one in the file; a refused name gives the error code kErrorNotAProject.
    /// True when the project is open, even though `error` may tell of parts that could not be loaded.
    virtual bool ProjectOpen(const KTString& filename, const KTString& nodeName = "");
    /// Asks nothing about unsaved changes. False when the project or a listener refuses.
    virtual bool ProjectClose(ktProject* project);
    /// Stops at the first refusal.
    virtual bool ProjectCloseAll();

    /// The file-dialog filters of all types that have a suffix; with `all`, also one for them all and one for any file.
    virtual KTString getProjectWildcard(bool all) const;
    /// The node for a project file: named, but neither read nor added.
    virtual std::unique_ptr<ktProjectNode> OnOpenFile(const KTString& filename, const KTString& nodeName);
    /// Depth first, ignoring case.
    virtual ktProject* FindNodeByFilename(ktProjectNode* start, const KTString& filename);
    virtual ktProject* FindNodeByFilename(const KTString& filename) { return FindNodeByFilename(this, filename); }
    /// The open project whose file this is, by whatever path. Null when there is none.
    ktProject* FindProjectOfFile(const KTString& filename) const;
    /// False, with the reason in `error`, when it belongs to an open project other than that one.
    bool IsFileFree(const KTString& filename, const ktProject* project = nullptr) const;
    virtual ktProjectNode* OnFindParentForNode(ktProjectNode* /*node*/) { return this; }
    /// Null when no registered type or alias has that name, or its class cannot be created.
    virtual std::unique_ptr<ktProjectNode> CreateNodeForTextBlock(const TBlockSig& sig);
    /// The base and a number never given before. The name may be in use all the same.
    virtual KTString GenerateNewName(const KTString& base);

    bool CanEnCopy() const override { return false; }
    bool CanEnCut() const override { return false; }
    bool CanEnRename() const override { return false; }
    bool CanEnSave() const override { return false; }
    bool CanEnSaveAs() const override { return false; }
    bool CanEnClose() const override { return false; }
    /// Any project may stand at the top.
    bool CanContainItem(const TBlockSig& sig) const override;

protected:
    void OnPublish() override;

private:
    ktProject* AddProjectOfFile(const KTString& filename, const KTString& nodeName);
    bool LoadAndPrepare(ktProject& project, const KTString& filename);
    void OpenCommand(const KTString& filename, const std::optional<KTString>& nodeName);
    void CloseAllCommand();

    ktMetaDataTable nodeTypes_;
};

/// The extension in the pattern of a wildcard's filter, counted from 0; empty when there is no such filter.
KTString ktFindExtensionForFilterIndex(int index, TextView wildcard);
