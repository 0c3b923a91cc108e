// Copying, cutting, pasting, deleting, renaming and adding nodes.

#include <algorithm>

#include "common/commands/statementtext.h"
#include "common/errors/kterror.h"
#include "common/files/ktpaths.h"
#include "common/parameters/ktnamespace.h"
#include "common/process/ktrun.h"
#include "ui/projects/ktprojman.h"
#include "ui/projects/ktprojnode.h"
#include "ui/projects/nodeclipboard.h"

namespace {

/// A new top-level project has the working folder in place of a file.
void GiveFolderToNewProject(ktProjectNode& node, const ktProjectNode& parent) {
    auto* project = dynamic_cast<ktProject*>(&node);
    if (project && &parent == ktProjectManager::getProjectManager()) project->setFilename(sJoinPath(sGetCWD(), ""));
}

void DeletePreloadedVariables(ktNameSpace& nameSpace) {
    for (int position = 0; position < nameSpace.getSize(); ++position)
        if (const ktNamedVariable* variable = nameSpace.GetVariable(position); variable && variable->IsPreloaded())
            delete variable;
}

}  // namespace

bool ktProjectNode::Copy() {
    if (error || !CanEnCopy()) return false;
    TextBlock block;
    block.setName(getName());
    if (!WriteTB(block) || error) return false;

    ktClearClipboard();
    if (!ktCopyPrjNodeRefToClipboard(this) || !ktCopyBlockToLocalClipboard(block)) return false;
    const KTString folder = getRootProject() ? sPathOnly(getRootProject()->getFilename()) : KTString();
    ktSetCopiedNode({block, ktNodeLink(this), ktNodeLink(getRootProjectNode()), folder});
    if (const auto* project = dynamic_cast<const ktProject*>(this); project && !project->textBehind_.empty())
        wlprintf("The text behind the end of \"%s\" is not copied\n", getName().Chars());
    return true;
}

bool ktProjectNode::Cut() {
    return parent_ && CanEnCut() && Copy() && ktProjectNode::Delete();
}

bool ktProjectNode::Delete() {
    if (!parent_ || !CanEnCut()) return false;
    ktProjectNode* parent = parent_;
    bool allowed = true;
    NotifyManager(KTEVT_NODE_REMOVING, &allowed);
    if (!allowed || !parent->RemoveNode(this, true)) return false;
    parent->RaiseModified();
    return true;
}

void ktProjectNode::Rename(const KTString& newName) {
    if (error) return;
    if (parent_ && parent_->FindChild(newName, this)) return error.set("name is already in use.\n");
    if (parent_ && newName != name_ && !parent_->IsFreeChildName(newName)) return;
    if (!ktIsNodeNameValid(newName)) return error.set("invalid name.\n");
    setName(newName);
    OnChangeName();
    RaiseModified();
}

/// Records the error when it is not. Of two nodes with one name, the next session would load only the first.
bool ktProjectNode::IsFreeChildName(const KTString& name) const {
    const bool isKept =
        std::ranges::any_of(unreadBlocks_, [&](const UnreadBlock& block) { return block.name == name; });
    if (!FindChild(name) && !isKept) return true;
    error.set("name \"%s\" is already in use%s.\n", Excerpt(name).Chars(),
              isKept ? " by a node that could not be loaded" : "");
    error.code = kErrorNotAProject;  // as for every refused name: whoever has asked for it may ask for another
    return false;
}

bool ktProjectNode::CanEnPaste() const {
    TextBlock block;
    ktGetBlockFromLocalClipboard(block);
    const bool canContain = CanContainItem(ktGetBlockSignature(block));
    if (!error) return canContain;
    // Menus ask this while a run lets the window work: the error is then the run's, which has yet to see it.
    if (!running) error.reset();
    return false;
}

bool ktProjectNode::Paste(const KTString& newName) {
    if (error || !IsFreeChildName(newName)) return false;
    if (!ktIsNodeNameValid(newName)) {
        error.set("invalid name.\n");
        return false;
    }
    ktProjectManager* manager = ktProjectManager::getProjectManager();
    if (!manager || !CanEnPaste()) return false;

    TextBlock block;
    ktGetBlockFromLocalClipboard(block);
    std::unique_ptr<ktProjectNode> node = manager->CreateNodeForTextBlock(ktGetBlockSignature(block));
    if (!node) return false;
    GiveFolderToNewProject(*node, *this);
    node->setName(newName);
    node->OnChangeName();
    node->Create();
    node->setParent(this);

    ktProjectNode* pasted = node->ReadPasted(block) ? AddNode(std::move(node)) : nullptr;
    if (!pasted) {
        if (ktNameSpace* scope = GetNameSpace()) DeletePreloadedVariables(*scope);
        return false;
    }
    pasted->TakePlaceOfCopied();
    const ErrorSetAside syntaxErrors;
    pasted->PrepareAndMark();
    pasted->OnPaste();
    pasted->NotifyManager(KTEVT_NODE_PASTED);
    pasted->RaiseModified();
    return true;
}

void ktProjectNode::TakePlaceOfCopied() {
    const ktCopiedNode& copied = ktGetCopiedNode();
    if (!copied.node.WasSet() || copied.node.get() || copied.project.get() != getRootProjectNode()) return;
    link_ = copied.node;
    *link_.place_ = this;
}

bool ktProjectNode::ReadPasted(TextBlock& block) {
    // The parent's, which an override of GetNameSpace would hide.
    if (ktNameSpace* scope = ktProjectNode::GetNameSpace()) scope->PrepareToLoad();
    if (PreloadVariables(block) && ReadTB(block) && !ktHasFailedBeyondSyntax()) return true;
    if (!error) error.set("Sorry, there was a problem pasting the new %s.\n", block.getType());
    return false;
}

void ktProjectNode::AddSubnode(const KTString& blockType, const KTString& newName) {
    if (error) return;
    ktProjectManager* manager = ktProjectManager::getProjectManager();
    const ktMetaData* type = manager ? manager->getMetaDataTable().FindMetaDataByBlockType(blockType) : nullptr;
    if (!type) return error.set("node type \"%s\" unknown", Excerpt(blockType).Chars());
    if (!CanContainItem(type->sig)) return error.set("child type %s not allowed\n", type->typeName.Chars());

    std::unique_ptr<ktProjectNode> node = type->CreateNode();
    if (!node) return CodeError("Could not create a suitable node object.", __FILE__, __LINE__);
    if (!IsFreeChildName(newName)) return;
    if (!ktIsNodeNameValid(newName)) return error.set("invalid name \"%s\"\n", Excerpt(newName).Chars());

    GiveFolderToNewProject(*node, *this);
    node->setName(newName);
    ktProjectNode* added = node->Create() ? AddNode(std::move(node)) : nullptr;
    if (!added) return;
    added->PrepareAndMark();
    added->NotifyManager(KTEVT_NODE_ADDED);
    added->RaiseModified();
}
