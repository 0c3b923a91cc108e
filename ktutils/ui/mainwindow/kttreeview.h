#pragma once

// The project tree. It mirrors the project model and never changes it: its commands run as statements.

#include <wx/imaglist.h>
#include <wx/treectrl.h>
#include <wx/weakref.h>

#include <memory>
#include <unordered_map>

#include "ui/mainwindow/kttnview.h"

class ktProject;
class ktTreeViewManager;

/// The tree control. Its commands go to the tree-view manager; while a calculation runs it takes no input.
class ktTreeCtrl : public wxTreeCtrl {
public:
    ktTreeCtrl(wxWindow* parent, wxWindowID id, const wxPoint& position, const wxSize& size, long style);

    ktTreeViewManager* getTreeViewManager() const;
    void setTreeViewManager(ktTreeViewManager* manager);

    /// Null for an invalid item.
    ktTNView* ViewOf(const wxTreeItemId& item) const;
    /// Whether the selection has changed since the last call.
    bool TakeSelectionChange();

protected:
    bool TryBefore(wxEvent& event) override;

private:
    /// The view in whose row the point lies, unless it lies on one of the parts that the hit-test flags name.
    ktTNView* ViewAt(const wxPoint& point, int exceptParts = 0) const;

    void OnSelChanged(wxTreeEvent& event);
    void OnRightDown(wxMouseEvent& event);
    void OnLeftDown(wxMouseEvent& event);
    void OnLeftDoubleClick(wxMouseEvent& event);
    void OnKeyEvent(wxKeyEvent& event);

    wxWeakRef<wxEvtHandler> manager_;
    bool selectionChanged_ = true;  ///< the root becomes selected without an event

    wxDECLARE_ABSTRACT_CLASS(ktTreeCtrl);
};

enum ktTreeViewMode : int {
    ktTreeViewModePlain = 0,
    /// Below a node whose type has the flag kGroupsChildrenByType, the children stand under a header for each type.
    ktTreeViewModeTypeHeaders = 1,
};

/// Builds the project tree and carries out its commands. There is at most one.
class ktTreeViewManager : public wxEvtHandler {
public:
    ktTreeViewManager();
    ~ktTreeViewManager() override;

    static constinit inline ktTreeViewManager* m_treeViewManager = nullptr;
    static ktTreeViewManager* getTreeViewManager() { return m_treeViewManager; }

    /// Shows the root. To be called when the tree control is set and the node types are registered.
    virtual bool Init();

    ktTreeCtrl* getProjectTreeCtrl() const { return tree_; }
    void setProjectTreeCtrl(ktTreeCtrl* tree) { tree_ = tree; }

    // Icons. An index is -1 when there is no such icon.

    /// A second icon of the same name is ignored.
    void AddIcon(const KTString& name, const wxIcon& icon);
    int FindIconIndex(const KTString& name) const;
    int FindIconIndex(const ktClassInfo* nodeClass, bool forTypeHeader) const;
    wxImageList* getImageList() { return &images_; }
    /// From a name to its index plus one.
    const std::unordered_map<KTString, int>& getImageListMapping() const { return iconNumbers_; }

    // Nodes and their views. A look-up gives null when there is none.

    ktTNView* FindTNViewForObject(const ktProjectNode* node) const;
    ktProjectNode* FindObjectForTNView(const ktTNView* view) const { return view->getProjectNode(); }
    ktTNView* FindSelectedTNView() const;
    ktProjectNode* FindSelectedProjectNode() const;
    /// The view below which the node belongs: its parent's, or a type header there.
    virtual ktTNView* FindParentTNView(ktProjectNode* node);
    ktTNTypeHeaderView* FindChildTypeHeader(const ktTNView* parentView, const ktClassInfo* nodeClass) const;
    KTString FindTypeHeaderName(const ktClassInfo* nodeClass) const;

    /// A node that has a view keeps it.
    void AssociateObjectTNView(ktProjectNode* node, ktTNView* view) { views_.emplace(node, view); }
    void DisassociateObjectTNView(ktProjectNode* node, ktTNView* /*view*/) { views_.erase(node); }
    void ClearTNViewMapping() { views_.clear(); }
    const std::unordered_map<const ktProjectNode*, ktTNView*>& getTNViewMapping() const { return views_; }

    ktTNView* getRootView() const { return rootView_.get(); }
    void setRootView(std::unique_ptr<ktTNView> view) { rootView_ = std::move(view); }

    // Building

    /// Null, with the reason in `error`, for a type that names no view class.
    virtual std::unique_ptr<ktTNView> CreateTNViewForObject(ktProjectNode* node);
    /// False when the root is there already.
    bool CreateRootView();
    /// A node that is shown already keeps its item. Without `parentView`, FindParentTNView says where it goes.
    bool ShowObjectInProjectTree(ktProjectNode* node, bool recurse, ktTNView* parentView = nullptr);
    bool ShowTypeHeaders(ktProjectNode* node, bool recurse);
    bool ShowTypeHeaderInProjectTree(ktTNView* parentView, const ktClassInfo* nodeClass, bool recurse);

    ktTreeViewMode getViewMode() const { return viewMode_; }
    void setViewMode(ktTreeViewMode mode) { viewMode_ = mode; }
    /// Builds the whole tree anew, which closes the nodes' windows.
    bool SwitchView(ktTreeViewMode mode);

    // Removing. What stands below an item always goes with it, and the nodes' windows close.

    bool RemoveTNViewFromProjectTree(ktTNView* view, bool recursive);
    /// False when the node is not shown.
    bool RemoveObjectFromProjectTree(ktProjectNode* node, bool recursive);
    void ClearAllViews();

    // Following the model. A node that is not shown is ignored.

    /// Also renews the label.
    bool MakeVisible(ktProjectNode* node);
    bool SelectNode(ktProjectNode* node);
    void ExpandNode(ktProjectNode* node);

    // Commands on the selected node. They do nothing while a calculation runs, and show their own errors.

    virtual std::unique_ptr<wxMenu> CreateRightClickMenu(ktProjectNode* node);
    wxMenu* getRightClickMenu() const { return rightClickMenu_.get(); }
    void setRightClickMenu(std::unique_ptr<wxMenu> menu);
    /// Closes the windows of the node and of all below it, unless `checkOnly`. True when one was open.
    bool HideNodeViews(ktProjectNode* node, bool checkOnly);
    /// Takes in what another program has copied. That is too slow for OnUpdatePaste: call it before a menu opens.
    void PreparePaste();

    void OnShowDefault(wxCommandEvent& event);
    void OnShowAsText(wxCommandEvent& event);
    void OnShowProperties(wxCommandEvent& /*event*/) {}
    void OnHide(wxCommandEvent& event);
    void OnRename(wxCommandEvent& event);
    void OnAddSubnode(wxCommandEvent& event);
    void OnCut(wxCommandEvent& event);
    void OnCopy(wxCommandEvent& event);
    void OnPaste(wxCommandEvent& event);
    void OnDelete(wxCommandEvent& event);

    void OnUpdateShow(wxUpdateUIEvent& event);
    void OnUpdateShowProperties(wxUpdateUIEvent& event);
    void OnUpdateHide(wxUpdateUIEvent& event);
    void OnUpdateRename(wxUpdateUIEvent& event);
    void OnUpdateCut(wxUpdateUIEvent& event);
    void OnUpdateCopy(wxUpdateUIEvent& event);
    void OnUpdatePaste(wxUpdateUIEvent& event);

    // Commands on project files, likewise.

    void OnNewProject(wxCommandEvent& event);
    void OnOpenProject(wxCommandEvent& event);
    void OnOpenRecentProject(wxCommandEvent& event);
    void OnSaveProject(wxCommandEvent& event);
    void OnSaveProjectAs(wxCommandEvent& event);
    void OnCloseProject(wxCommandEvent& event);
    void OnCloseAllProjects(wxCommandEvent& event);

    void OnUpdateSaveProject(wxUpdateUIEvent& event);
    void OnUpdateSaveAsProject(wxUpdateUIEvent& event);
    void OnUpdateCloseProject(wxUpdateUIEvent& event);
    void OnUpdateCloseAllProjects(wxUpdateUIEvent& event);

private:
    void BindNodeCommands();
    void BindProjectCommands();
    /// The selected node; null while a calculation runs.
    ktProjectNode* NodeToActOn() const;
    /// Its root project.
    ktProject* ProjectToActOn() const;
    /// Selects the project that has this file; false when none is open.
    bool ShowProjectOfFile(const KTString& path);

    bool AddItem(ktProjectNode* node, ktTNView* parentView);
    wxTreeItemId FindPrecedingItem(const ktProjectNode& node, const ktTNView& parentView) const;
    bool GroupsChildren(const ktProjectNode& node) const;

    std::unordered_map<const ktProjectNode*, ktTNView*> views_;
    std::unordered_map<KTString, int> iconNumbers_;
    wxImageList images_;
    wxWeakRef<ktTreeCtrl> tree_;
    std::unique_ptr<wxMenu> rightClickMenu_;
    std::unique_ptr<ktTNView> rootView_;
    ktTreeViewMode viewMode_ = ktTreeViewModePlain;
    KTString lastProjectFolder_;
};
