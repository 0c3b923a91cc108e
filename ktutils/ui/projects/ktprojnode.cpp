// The tree and its events. The node's other operations are in nodeblocks.cpp (loading and saving), nodeediting.cpp,
// nodecommands.cpp and nodepaths.cpp.

#include "ui/projects/ktprojnode.h"

#include <algorithm>

#include "common/errors/kterror.h"
#include "common/ktglobals.h"
#include "common/parameters/ktnamespace.h"
#include "common/process/ktprocess.h"
#include "ui/projects/ktprojman.h"

KT_IMPLEMENT_CLASS_NO_FACTORY(ktProjectNode, KTObject)

ktProjectNode::ktProjectNode() {
    eventNode_.setEventHandler(*this);
    eventNode_.ListenTo(eventNode_, KTEVT_CHANGED);
    eventNode_.ListenTo(eventNode_, KTEVT_PROPCHANGED);
}

ktProjectNode::~ktProjectNode() {
    beingDeleted_ = true;
    eventNode_.RemoveAllSources();
    NotifyManager(KTEVT_NODE_REMOVING);
    if (link_.WasSet()) *link_.place_ = nullptr;
    ClearNodes();
}

ktNodeLink::ktNodeLink(ktProjectNode* node) {
    if (!node) return;
    if (!node->link_.WasSet()) node->link_.place_ = std::make_shared<ktProjectNode*>(node);
    *this = node->link_;
}

// Names and types

void ktProjectNode::setName(const KTString& name) {
    NotifyManager(KTEVT_NODE_RENAMING);
    name_ = name;
    NotifyManager(KTEVT_NODE_RENAMED);
}

const ktMetaData* ktProjectNode::getNodeType() const {
    const ktProjectManager* manager = ktProjectManager::getProjectManager();
    return manager ? manager->getMetaDataTable().FindMetaDataByClassInfo(getClassInfo()) : nullptr;
}

KTString ktProjectNode::getTypeName() const {
    const ktMetaData* type = getNodeType();
    return type ? type->typeName : emptyTypeName;
}

bool ktProjectNode::CanContainItem(const TBlockSig& sig) const {
    const ktProjectManager* manager = ktProjectManager::getProjectManager();
    const TextView blockType = sig.type;
    return manager && !blockType.empty() &&
           std::ranges::any_of(manager->getMetaDataTable().FindChildTypes(getClassInfo()),
                               [&](const ktMetaData* type) { return TextView(type->sig.type) == blockType; });
}

// The tree

void ktProjectNode::setParent(ktProjectNode* parent) {
    parent_ = parent;
    OnAncestryChanged();
}

void ktProjectNode::OnAncestryChanged() {
    for (ktProjectNode* child : children_) child->OnAncestryChanged();
}

ktProjectNode* ktProjectNode::AddNode(std::unique_ptr<ktProjectNode> child) {
    if (const KTString& name = child->getName(); FindChild(name)) {
        if (getName().Empty())
            error.set("Item with name \"%s\" already exists\n", name.Chars());
        else
            error.set("Item with name \"%s\" already exists in %s\n", name.Chars(), getName().Chars());
        return nullptr;
    }
    ktProjectNode* added = child.release();
    children_.append(added);
    added->setParent(this);
    eventNode_.ListenTo(added->eventNode_, KTEVT_NODE_MODIFIED);
    return added;
}

bool ktProjectNode::RemoveNode(ktProjectNode* child, bool deleteChild) {
    if (IndexInList(children_, child) < 0) return false;
    // The views let go while the node is still whole: its destructor tells them only when its document is gone.
    if (deleteChild) child->NotifyManager(KTEVT_NODE_REMOVING);

    const int position = IndexInList(children_, child);
    if (position < 0) return true;  // a listener has removed it
    eventNode_.RemoveSource(child->eventNode_);
    children_.erase(position);
    for (UnreadBlock& block : unreadBlocks_)
        if (block.childrenBefore >= position) --block.childrenBefore;

    if (deleteChild)
        delete child;  // with its parent still set, so that it finds the name space to the last
    else
        child->setParent(nullptr);
    return true;
}

void ktProjectNode::ClearNodes() {
    while (!children_.empty()) RemoveNode(children_[1], true);
    unreadBlocks_.clear();
}

ktProjectNode* ktProjectNode::FindChild(TextView name, const ktProjectNode* skip, const ktClassInfo* kind) const {
    for (ktProjectNode* child : children_)
        if (child != skip && child->getName() == name && (!kind || child->IsKindOf(kind))) return child;
    return nullptr;
}

ktProjectNode* ktProjectNode::FindNode(TextView path, const ktProjectNode* skip, const ktClassInfo* kind) const {
    const ktProjectNode* node = this;
    for (std::size_t slash; (slash = path.find('/')) != path.npos; path.remove_prefix(slash + 1)) {
        const std::string_view step = path.substr(0, slash);
        if (step.empty())
            node = ktProjectManager::getProjectManager();
        else
            node = step == ".." ? node->parent_ : node->FindChild(step);
        if (!node) return nullptr;
    }
    return node->FindChild(path, skip, kind);
}

ktProjectNode* ktProjectNode::FindPreviousSibling(bool sameClass) const {
    if (!parent_) return nullptr;
    ktProjectNode* previous = nullptr;
    for (ktProjectNode* sibling : parent_->children_) {
        if (sibling == this) return previous;
        if (!sameClass || sibling->IsMainType(getClassInfo())) previous = sibling;
    }
    return nullptr;
}

// The project

ktProjectNode* ktProjectNode::getRootProjectNode() const {
    if (!parent_) return nullptr;
    return parent_->parent_ ? parent_->getRootProjectNode() : const_cast<ktProjectNode*>(this);
}

ktProject* ktProjectNode::getRootProject() const {
    return dynamic_cast<ktProject*>(getRootProjectNode());
}

bool ktProjectNode::IsRootProject() const {
    return getRootProject() == this;
}

bool ktProjectNode::IsProjectGoing() const {
    return (beingDeleted_ && ownNameSpace_) || (parent_ && parent_->IsProjectGoing());
}

bool ktProjectNode::HasOpenChange() const {
    return std::ranges::any_of(children_, [](const ktProjectNode* child) { return child->HasOpenChange(); });
}

bool ktProjectNode::IsLocked() const {
    const ktProject* project = getRootProject();
    return project && project->locked_;
}

void ktProjectNode::setLocked(bool locked) {
    if (ktProject* project = getRootProject()) project->locked_ = locked;
}

ktProject* SetRootProjectDirty(ktProjectNode* node, bool dirty) {
    ktProject* project = node ? node->getRootProject() : nullptr;
    if (project && (dirty || project == node)) project->dirty_ = dirty;
    return project;
}

ktNameSpace* ktProjectNode::GetNameSpace() {
    if (parent_) {
        if (ktNameSpace* inherited = parent_->GetNameSpace()) return inherited;
        if (!ownNameSpace_) ownNameSpace_ = std::make_unique<ktNameSpace>();
    }
    return ownNameSpace_.get();
}

// Events

void ktProjectNode::SetupAppObj(ktEventNode* oldDocument, ktEventNode* newDocument) {
    if (oldDocument == newDocument) return;
    eventNode_.RemoveSource(oldDocument);
    for (const int id : {KTEVT_CHANGED, KTEVT_PROPCHANGED, KTEVT_OBJDELETING, KTEVT_DELETING})
        eventNode_.ListenTo(newDocument, id);
    documentEvents_ = newDocument;
}

void ktProjectNode::OnEvent(ktEvent& event, int) {
    switch (event.id) {
        case KTEVT_CHANGED:
            RefreshView(false);
            OnChange();
            break;
        case KTEVT_PROPCHANGED: RaiseModified(); break;
        case KTEVT_OBJDELETING:
            documentEvents_ = nullptr;
            RaiseModified();
            break;
        case KTEVT_DELETING:
            if (event.data1 == static_cast<ktEventSource*>(documentEvents_)) documentEvents_ = nullptr;
            break;
        case KTEVT_NODE_MODIFIED:
            SetRootProjectDirty(static_cast<ktProjectNode*>(event.data1), true);
            RaiseModified();
            break;
        default: break;
    }
}

void ktProjectNode::RefreshView(bool full) {
    NotifyManager(KTEVT_NODE_REFRESH, &full);
}

void ktProjectNode::RaiseModified() {
    eventNode_.RaiseEvent(KTEVT_NODE_MODIFIED, this);
}

void ktProjectNode::NotifyManager(int eventId, void* data2) {
    const FPFlagsKeeper ofTheWindows;
    if (ktProjectManager* manager = ktProjectManager::getProjectManager())
        manager->getEventNode().RaiseEvent(eventId, this, data2);
}
