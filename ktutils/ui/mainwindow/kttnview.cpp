/*
 * Implements the views that mirror the project tree as a tree of their own. A view refers to its
 * project node without owning it, owns its child views and passes the work on: a window is opened
 * by a statement run on the node and closed by ktNodeViewManager, while menus and the removal of
 * items go through ktTreeViewManager. A child's parent link and its place in the parent's list
 * must change together, which AddChild and RemoveChild see to.
 */
#include "ui/mainwindow/kttnview.h"

#include <wx/menu.h>

#include "common/errors/kterror.h"
#include "ui/mainwindow/ktnodeview.h"
#include "ui/mainwindow/kttreeview.h"
#include "ui/mainwindow/useractions.h"
#include "ui/projects/ktprojman.h"

KT_IMPLEMENT_CLASS(ktTNView, KTObject)
KT_IMPLEMENT_CLASS(ktTNTypeHeaderView, ktTNView)
KT_IMPLEMENT_CLASS(ktTNProjectView, ktTNView)
KT_IMPLEMENT_CLASS(ktTNProjectItemView, ktTNView)
KT_IMPLEMENT_CLASS(ktTNRootView, ktTNView)

ktTNView::~ktTNView() {
    // The view is already being deleted, so the parent just forgets it. When RemoveChild does the
    // deleting, it clears parent_ beforehand and this step is skipped.
    if (parent_) parent_->RemoveChild(this, false);
    ClearChildren(true);
}

bool ktTNView::Display() {
    if (!node_) return false;
    // An internal error gives true and is left in `error` for the caller to report, as the tree's
    // double click does.
    if (RunOnNode(node_, ".findorcreateview()") || error.code == kErrorInternal) return true;
    error.reset();
    return false;
}

bool ktTNView::Undisplay() {
    ktNodeViewManager* views = ktNodeViewManager::getNodeViewManager();
    return views && node_ && views->ShowView(node_, false);
}

void ktTNView::OnRightClick(const wxPoint& point) {
    ktTreeViewManager* manager = ktTreeViewManager::getTreeViewManager();
    ktTreeCtrl* tree = manager ? manager->getProjectTreeCtrl() : nullptr;
    if (!tree) return;
    // A type header has an item but no node: it is selected and gets no menu.
    if (item_.IsOk()) tree->SelectItem(item_);
    if (!node_) return;

    manager->PreparePaste();
    manager->setRightClickMenu(manager->CreateRightClickMenu(node_));
    // The chosen command may delete this view.
    if (wxMenu* menu = manager->getRightClickMenu()) tree->PopupMenu(menu, point);
}

KTString ktTNView::getIconName() const {
    return node_ ? node_->getTypeName() : "";
}

KTString ktTNView::getName() const {
    return name_.Empty() && node_ ? node_->getName() : name_;
}

ktTNView* ktTNView::AddChild(std::unique_ptr<ktTNView> child) {
    child->parent_ = this;
    children_.append(child.release());
    return children_.last_cpt();
}

void ktTNView::RemoveChild(ktTNView* child, bool deleteChild) {
    const int position = IndexInList(children_, child);
    // List positions start at 1; a lower one means that the child is not in this list.
    if (position < 1) return;
    children_.erase(position);
    child->parent_ = nullptr;
    if (deleteChild) delete child;
}

void ktTNView::ClearChildren(bool recursive) {
    ktTreeViewManager* manager = ktTreeViewManager::getTreeViewManager();
    // Each pass must take the first child off the list, or the loop would not end. With a manager,
    // the child's destructor does that once its tree item is gone.
    while (!children_.empty()) {
        if (manager)
            manager->RemoveTNViewFromProjectTree(children_[1], recursive);
        else
            RemoveChild(children_[1], true);
    }
}

KTString MakeTNViewLabel(const ktTNView& view) {
    const KTString name = view.getName();
    const auto* project = dynamic_cast<const ktProject*>(view.getProjectNode());
    if (!project) return name;
    // For a project "Plan", the file "plan.x" gives "Plan [plan.x]"; with no file but the suffix
    // "x" the label is "Plan [.x]".
    if (!project->getFilename().Empty()) return name + " [" + project->getFilename() + "]";

    const ktMetaData* type = project->getNodeType();
    return type && !type->suffix.Empty() ? name + " [." + type->suffix + "]" : name;
}
