#pragma once

// The items of the project tree.

#include <wx/treebase.h>

#include <memory>

#include "common/containers/list.h"
#include "common/objects/ktobject.h"
#include "common/text/ktstring.h"

class ktProjectNode;

/// Stands for one node in the project tree, and owns the views below it. A node type names the class of its view.
class ktTNView : public KTObject {
    KT_DECLARE_CLASS(ktTNView)
public:
    ktTNView() = default;
    ktTNView(const ktTNView&) = delete;
    ktTNView& operator=(const ktTNView&) = delete;
    ~ktTNView() override;

    /// False keeps the node out of the tree.
    virtual bool Init(ktProjectNode* /*node*/) { return true; }
    /// Opens the node's window by a statement. Of its errors only an internal fault stays pending.
    virtual bool Display();
    /// Closes the node's window.
    virtual bool Undisplay();
    /// The points are in the tree control's coordinates.
    virtual void OnRightClick(const wxPoint& point);
    virtual void OnLeftClick(const wxPoint& /*point*/) {}
    virtual KTString getIconName() const;
    /// The view's own name or, when that is empty, the node's.
    virtual KTString getName() const;
    void setName(const KTString& name) { name_ = name; }

    const wxTreeItemId& getTreeItem() const { return item_; }
    void setTreeItem(const wxTreeItemId& item) { item_ = item; }
    /// Null for a type header.
    ktProjectNode* getProjectNode() const { return node_; }
    void setProjectNode(ktProjectNode* node) { node_ = node; }

    ktTNView* getParent() const { return parent_; }
    void setParent(ktTNView* parent) { parent_ = parent; }
    const List<ktTNView*>& getChildren() const { return children_; }
    /// Returns the child.
    ktTNView* AddChild(std::unique_ptr<ktTNView> child);
    /// A child that is not deleted is the caller's from then on.
    void RemoveChild(ktTNView* child, bool deleteChild);
    /// Takes the children out of the project tree and deletes them.
    void ClearChildren(bool recursive);

private:
    wxTreeItemId item_;
    ktProjectNode* node_ = nullptr;
    KTString name_;
    List<ktTNView*> children_;  ///< owned
    ktTNView* parent_ = nullptr;
};

/// Groups the children of one class below their parent.
class ktTNTypeHeaderView : public ktTNView {
    KT_DECLARE_CLASS(ktTNTypeHeaderView)
public:
    explicit ktTNTypeHeaderView(const ktClassInfo* nodeClass = nullptr) : nodeClass_(nodeClass) {}

    const ktClassInfo* getNodeClassInfo() const { return nodeClass_; }
    void setNodeClassInfo(const ktClassInfo* nodeClass) { nodeClass_ = nodeClass; }

private:
    const ktClassInfo* nodeClass_;
};

class ktTNProjectView : public ktTNView {
    KT_DECLARE_CLASS(ktTNProjectView)
public:
    virtual ktTNView* getParentTNView() { return nullptr; }
};

class ktTNProjectItemView : public ktTNView {
    KT_DECLARE_CLASS(ktTNProjectItemView)
public:
    virtual ktTNView* getParentTNView() { return nullptr; }
};

/// Stands for the project manager.
class ktTNRootView : public ktTNView {
    KT_DECLARE_CLASS(ktTNRootView)
public:
    ktTNRootView() { setName("Root"); }

    virtual ktTNView* getParentTNView() { return nullptr; }
};

/// Leads from an item of the tree control to its view.
class ktTreeItemData : public wxTreeItemData {
public:
    explicit ktTreeItemData(ktTNView* view) : view_(view) {}

    ktTNView* getTNView() const { return view_; }

private:
    ktTNView* view_;
};

/// The view's name; for a project followed by its file in brackets.
KTString MakeTNViewLabel(const ktTNView& view);
