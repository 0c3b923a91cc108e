/*
 * Builds the project tree from the nodes of the project manager and keeps three structures in
 * step: the views, the map from node to view, and the items of the tree control.
 * ShowObjectInProjectTree adds a node through AddItem and descends to its children, directly or,
 * in type header mode, through a header for each child type. RemoveTNViewFromProjectTree undoes
 * this from the leaves upward. The manager owns the root view and each other view belongs to its
 * parent view, while map and item data hold plain pointers. Icons must be added before the items
 * that use them, since an item gets its image numbers on creation.
 */
#include "ui/mainwindow/kttreeview.h"

#include <wx/app.h>
#include <wx/image.h>
#include <wx/menu.h>
#include <wx/msgdlg.h>
#include <wx/settings.h>

#include "common/errors/kterror.h"
#include "ui/mainwindow/useractions.h"
#include "ui/projects/ktprojman.h"
#include "ui/toolkit/pictures.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wxtext.h"

namespace {

constexpr char kFolderIcon[] = "folder";

/// The icon, pale enough to be seen on the selection's colour.
wxBitmap ForSelectedRow(const wxIcon& icon) {
    constexpr double kPaling = 0.75;
    const wxColour text = wxSystemSettings::GetColour(wxSYS_COLOUR_HIGHLIGHTTEXT);
    wxImage image = wxBitmap(icon).ConvertToImage();
    for (int y = 0; y < image.GetHeight(); ++y) {
        for (int x = 0; x < image.GetWidth(); ++x) {
            const wxColour pale =
                ktMixColours({image.GetRed(x, y), image.GetGreen(x, y), image.GetBlue(x, y)}, text, kPaling);
            // Just the colours are replaced; an alpha channel keeps its values, and with it the
            // icon's outline.
            image.SetRGB(x, y, pale.Red(), pale.Green(), pale.Blue());
        }
    }
    return image;
}

/// Ties the view and the new item together. In the image list, the form for the selected row follows each icon.
void Attach(wxTreeCtrl& tree, const wxTreeItemId& item, ktTNView& view, int icon) {
    view.setTreeItem(item);
    // The control owns the data object, which merely points to the view. The item must therefore
    // be deleted before the view is.
    tree.SetItemData(item, new ktTreeItemData(&view));
    // Without an icon the item shows its label alone. Otherwise icon 4, for example, uses image 4
    // normally and 5 while selected.
    if (icon < 0) return;
    tree.SetItemImage(item, icon);
    tree.SetItemImage(item, icon + 1, wxTreeItemIcon_Selected);
    tree.SetItemImage(item, icon + 1, wxTreeItemIcon_SelectedExpanded);
}

}  // namespace

ktTreeViewManager::ktTreeViewManager() : images_(ktSmallIconSize, ktSmallIconSize) {
    m_treeViewManager = this;
    BindNodeCommands();
    BindProjectCommands();
}

ktTreeViewManager::~ktTreeViewManager() {
    // The views go while m_treeViewManager is still set, because ktTNView::ClearChildren looks the
    // manager up there to remove the items too.
    ClearAllViews();
    // The control does not own the image list, which is a member here and is about to be
    // destroyed.
    if (tree_) tree_->SetImageList(nullptr);
    m_treeViewManager = nullptr;
}

bool ktTreeViewManager::Init() {
    if (const wxIcon folder = ktGetIcon(kFolderIcon, ktCoreDLLInstanceHandle); folder.IsOk())
        AddIcon(kFolderIcon, folder);
    else
        wxMessageBox("Please add an icon resource called 'folder' in your .rc file, for default use by type headers.",
                     "Initialisation warning", wxOK | wxICON_EXCLAMATION);
    // The root item looks up its icon at this point, so the folder icon has to be in the list
    // already.
    CreateRootView();
    return SelectNode(ProjectManager());
}

void ktTreeViewManager::setRightClickMenu(std::unique_ptr<wxMenu> menu) {
    rightClickMenu_ = std::move(menu);
}

// Icons

void ktTreeViewManager::AddIcon(const KTString& name, const wxIcon& icon) {
    if (iconNumbers_.contains(name)) return;
    // The number stored is the image index plus one: the first icon has index 0 and is stored as
    // 1, the second has index 2 and is stored as 3. If Add fails with -1, 0 is stored, which
    // FindIconIndex turns back into -1, the same as for an unknown name.
    iconNumbers_[name] = images_.Add(icon) + 1;
    images_.Add(ForSelectedRow(icon));
}

int ktTreeViewManager::FindIconIndex(const KTString& name) const {
    const auto found = iconNumbers_.find(name);
    return found == iconNumbers_.end() ? -1 : found->second - 1;
}

int ktTreeViewManager::FindIconIndex(const ktClassInfo* nodeClass, bool forTypeHeader) const {
    const ktMetaData* type = NodeTypes().FindMetaDataByClassInfo(nodeClass);
    if (!type) return FindIconIndex(kFolderIcon);
    // For a type "Note", a header tries "Note_TypeHeader" and then "Note"; a plain item tries
    // "Note" at once. The result is -1 if no such icon was added.
    const int headerIcon = forTypeHeader ? FindIconIndex(type->typeName + "_TypeHeader") : -1;
    return headerIcon >= 0 ? headerIcon : FindIconIndex(type->typeName);
}

// Nodes and their views

ktTNView* ktTreeViewManager::FindTNViewForObject(const ktProjectNode* node) const {
    const auto found = views_.find(node);
    return found == views_.end() ? nullptr : found->second;
}

ktTNView* ktTreeViewManager::FindSelectedTNView() const {
    return tree_ ? tree_->ViewOf(tree_->GetSelection()) : nullptr;
}

ktProjectNode* ktTreeViewManager::FindSelectedProjectNode() const {
    const ktTNView* view = FindSelectedTNView();
    return view ? view->getProjectNode() : nullptr;
}

ktTNView* ktTreeViewManager::FindParentTNView(ktProjectNode* node) {
    ktTNView* parentView = FindTNViewForObject(node->getParent());
    // With grouping, the node belongs below the header of its class. If that header does not
    // exist, it goes directly below its parent.
    if (!parentView || !GroupsChildren(*node->getParent())) return parentView;
    ktTNView* header = FindChildTypeHeader(parentView, node->getClassInfo());
    return header ? header : parentView;
}

ktTNTypeHeaderView* ktTreeViewManager::FindChildTypeHeader(const ktTNView* parentView,
                                                           const ktClassInfo* nodeClass) const {
    for (ktTNView* child : parentView->getChildren()) {
        auto* header = dynamic_cast<ktTNTypeHeaderView*>(child);
        if (header && header->getNodeClassInfo() == nodeClass) return header;
    }
    return nullptr;
}

KTString ktTreeViewManager::FindTypeHeaderName(const ktClassInfo* nodeClass) const {
    const ktMetaData* type = NodeTypes().FindMetaDataByClassInfo(nodeClass);
    return type ? type->typeName : "<no name>";
}

// Both must hold: the tree is in type header mode, and the node's own type asks for its children
// to be grouped.
bool ktTreeViewManager::GroupsChildren(const ktProjectNode& node) const {
    return viewMode_ == ktTreeViewModeTypeHeaders &&
           (NodeTypes().FindMetaDataFlags(node.getClassInfo()) & kGroupsChildrenByType);
}

// Building

std::unique_ptr<ktTNView> ktTreeViewManager::CreateTNViewForObject(ktProjectNode* node) {
    const ktMetaData* type = node->getNodeType();
    // A class named by the node's type comes first, even for the project manager. Just that node
    // has a fallback; for others null is returned and the error stays set.
    if (auto view = CreateObjectOf<ktTNView>(type ? type->treeItemClass : nullptr)) return view;

    if (node != ProjectManager()) {
        error.set("Sorry, don't know how to create a TNView for object of type %s", node->getClassName());
        return nullptr;
    }
    auto root = std::make_unique<ktTNRootView>();
    const KTString& rootName = NodeTypes().getRootName();
    root->setName(rootName.Empty() ? KTString(FromWx(wxTheApp->GetAppName())) : rootName);
    return root;
}

bool ktTreeViewManager::CreateRootView() {
    return !rootView_ && ShowObjectInProjectTree(ProjectManager(), false);
}

bool ktTreeViewManager::ShowObjectInProjectTree(ktProjectNode* node, bool recurse, ktTNView* parentView) {
    // A node that is shown already gets no second item, but its children are still visited, so a
    // repeated call fills in what is absent. The result speaks for this node alone: a child that
    // cannot be shown stops neither its siblings nor the call.
    if (!FindTNViewForObject(node) && !AddItem(node, parentView)) return false;
    if (!recurse) return true;

    if (GroupsChildren(*node))
        ShowTypeHeaders(node, recurse);
    else
        for (ktProjectNode* child : node->getNodes()) ShowObjectInProjectTree(child, recurse);
    return true;
}

bool ktTreeViewManager::AddItem(ktProjectNode* node, ktTNView* parentView) {
    const bool isRoot = node == ProjectManager();
    // A parent view given by the caller, such as a type header, takes precedence over the search.
    if (!isRoot && !parentView) parentView = FindParentTNView(node);
    if (!tree_ || (!isRoot && !parentView)) return false;

    std::unique_ptr<ktTNView> view = CreateTNViewForObject(node);
    if (!view) return false;
    // The node has to be set before the label and the icon are worked out, as both are taken from
    // it.
    view->setProjectNode(node);
    // A refused view is deleted on return, before the map or the tree know of it.
    if (!view->Init(node)) return false;
    // The map keeps a plain pointer; from here on the view must reach an owner, which is rootView_
    // or the parent view below.
    AssociateObjectTNView(node, view.get());

    const wxString label = ToWx(MakeTNViewLabel(*view));
    const wxTreeItemId item =
        isRoot ? tree_->AddRoot(label)
               : tree_->InsertItem(parentView->getTreeItem(), FindPrecedingItem(*node, *parentView), label);
    Attach(*tree_, item, *view, FindIconIndex(view->getIconName()));
    if (isRoot)
        rootView_ = std::move(view);
    else
        parentView->AddChild(std::move(view));
    return true;
}

/// The item of the nearest earlier sibling that is shown below the same view; invalid when there is none.
wxTreeItemId ktTreeViewManager::FindPrecedingItem(const ktProjectNode& node, const ktTNView& parentView) const {
    // Of siblings A, B and C with B not shown, C is placed after A. The check of the parent view
    // passes over siblings that stand below another type header. An invalid result makes the new
    // item the first one below its parent.
    for (const ktProjectNode* sibling = &node; (sibling = sibling->FindPreviousSibling(false));) {
        const ktTNView* view = FindTNViewForObject(sibling);
        if (view && view->getParent() == &parentView) return view->getTreeItem();
    }
    return {};
}

bool ktTreeViewManager::ShowTypeHeaders(ktProjectNode* node, bool recurse) {
    ktTNView* view = FindTNViewForObject(node);
    const std::vector<ktMetaData*> childTypes = NodeTypes().FindChildTypes(node->getClassInfo());
    if (!view || childTypes.empty()) return false;
    for (const ktMetaData* type : childTypes) ShowTypeHeaderInProjectTree(view, type->nodeClass, recurse);
    return true;
}

bool ktTreeViewManager::ShowTypeHeaderInProjectTree(ktTNView* parentView, const ktClassInfo* nodeClass, bool recurse) {
    if (!tree_) return false;
    ktTNView* header = FindChildTypeHeader(parentView, nodeClass);
    // An existing header is kept, so showing the same type twice does not double it.
    if (!header) {
        header = parentView->AddChild(std::make_unique<ktTNTypeHeaderView>(nodeClass));
        const wxString label = ToWx(FindTypeHeaderName(nodeClass));
        const wxTreeItemId& parentItem = parentView->getTreeItem();
        // A parent view without an item makes the header the root of the tree control.
        const wxTreeItemId item = parentItem.IsOk() ? tree_->AppendItem(parentItem, label) : tree_->AddRoot(label);
        Attach(*tree_, item, *header, FindIconIndex(nodeClass, true));
    }
    if (!recurse || !parentView->getProjectNode()) return true;
    // The header is passed as the parent view so that AddItem need not search for it. Children
    // that already have a view stay where they are.
    for (ktProjectNode* child : parentView->getProjectNode()->getNodes())
        if (child->IsMainType(nodeClass)) ShowObjectInProjectTree(child, recurse, header);
    return true;
}

bool ktTreeViewManager::SwitchView(ktTreeViewMode mode) {
    // Grouping is decided while items are added, so a new mode needs a tree built from nothing,
    // root included. Removing a view also undisplays it, which closes the windows of the nodes.
    ClearAllViews();
    viewMode_ = mode;
    return ShowObjectInProjectTree(ProjectManager(), true);
}

// Removing

bool ktTreeViewManager::RemoveTNViewFromProjectTree(ktTNView* view, bool recursive) {
    // Children come first: deleting an item in the control deletes the items below it, and their
    // views would be left with dead item ids.
    view->ClearChildren(recursive);
    // Undisplay and the map entry both need the node, so they precede the clearing of it.
    view->Undisplay();
    DisassociateObjectTNView(view->getProjectNode(), view);
    view->setProjectNode(nullptr);
    // The view is still alive here, because the control may send events during the deletion whose
    // handlers look up the view by its item.
    if (tree_ && view->getTreeItem().IsOk()) tree_->Delete(view->getTreeItem());

    if (view == rootView_.get())
        rootView_.reset();
    else
        delete view;
    return true;
}

bool ktTreeViewManager::RemoveObjectFromProjectTree(ktProjectNode* node, bool recursive) {
    ktTNView* view = FindTNViewForObject(node);
    return view && RemoveTNViewFromProjectTree(view, recursive);
}

void ktTreeViewManager::ClearAllViews() {
    if (rootView_) RemoveTNViewFromProjectTree(rootView_.get(), true);
}

// Following the model

bool ktTreeViewManager::MakeVisible(ktProjectNode* node) {
    if (const ktTNView* view = FindTNViewForObject(node); view && tree_) {
        // The label is made anew, so a changed node name or project file shows up here as well. A
        // node that is not in the tree is passed over, and the result is still true.
        tree_->SetItemText(view->getTreeItem(), ToWx(MakeTNViewLabel(*view)));
        tree_->EnsureVisible(view->getTreeItem());
    }
    return true;
}

bool ktTreeViewManager::SelectNode(ktProjectNode* node) {
    if (const ktTNView* view = FindTNViewForObject(node); view && tree_) {
        // Opens the collapsed branches above the item and scrolls to it before it is selected.
        tree_->EnsureVisible(view->getTreeItem());
        tree_->SelectItem(view->getTreeItem());
    }
    return true;
}

void ktTreeViewManager::ExpandNode(ktProjectNode* node) {
    // Without a view or a tree control, nothing happens.
    if (const ktTNView* view = FindTNViewForObject(node); view && tree_) tree_->Expand(view->getTreeItem());
}
