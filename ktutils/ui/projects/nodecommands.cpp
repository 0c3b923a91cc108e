// The nodes in the command language.

#include "common/commands/ktcommand.h"
#include "common/commands/statement.h"
#include "common/process/ktprocess.h"
#include "ui/application/ktappbase.h"
#include "ui/projects/ktprojman.h"
#include "ui/projects/ktprojnode.h"
#include "ui/projects/nodeclipboard.h"
#include "ui/scripting/ktcommandobject.h"

namespace {

constinit const KTCommandBase* commandObject = nullptr;
constinit ktProjectNode::ViewFinder viewFinder = nullptr;

KTString ChildBlockTypes(const ktProjectNode& parent) {
    KTString names;
    if (const ktProjectManager* manager = ktProjectManager::getProjectManager()) {
        for (const ktMetaData* type : manager->getMetaDataTable().FindChildTypes(parent.getClassInfo()))
            names.Append(names.Empty() ? "" : ",").Append(type->sig.type);
    }
    return names;
}

ktProjectNode* FindNodeOrFail(const ktProjectNode& start, const KTString& path) {
    ktProjectNode* node = start.FindNode(path);
    if (!node && !error) error.set("could not find node \"%s\"\n", Excerpt(path).Chars());
    return node;
}

bool CheckUnlocked(const ktProjectNode& node) {
    if (node.IsLocked()) error.set("\"%s\" cannot change while it is in use\n", node.getName().Chars());
    return !error;
}

/// A macro is run where the names of this session are unknown or mean something else, and beside other projects. So it
/// names each node by its project and its place in that. The nodes that a variable keeps outside the tree have no more
/// than their variable.
bool IsNamedForMacro(const ktProjectNode& node) {
    const ktCommandObject* commands = ktAppBase::getCommandObj();
    if (!commands || !commands->IsRecordingMacro()) return false;
    const ktProjectNode* above = node.getParent();
    while (above && above != ktProjectManager::getProjectManager()) above = above->getParent();
    return above != nullptr;
}

KTObject* FindViewOrFail(ktProjectNode& node) {
    const FPFlagsKeeper ofTheWindows;
    KTObject* view = viewFinder ? viewFinder(node) : nullptr;
    if (!view) error.set("unable to find or create view!\n");
    return view;
}

}  // namespace

void ktProjectNode::setCommandObject(const KTCommandBase* interpreter) {
    commandObject = interpreter;
}

void ktProjectNode::setViewFinder(ViewFinder finder) {
    viewFinder = finder;
}

KTString getCommandName(const ktProjectNode* node) {
    if (!node) return "";
    if (node == ktProjectManager::getProjectManager()) return "app";
    const bool isForMacro = IsNamedForMacro(*node);
    if (commandObject && !isForMacro) {
        if (KTString variable = commandObject->getGVARCommandName(node); !variable.Empty()) return variable;
    }
    const ktProjectNode* parent = node->getParent();
    if (!parent) return "";
    if (isForMacro && parent == ktProjectManager::getProjectManager()) return Call("app", "findnode", node->getName());

    const int position = IndexInList(parent->getNodes(), node);
    if (position < 0) {
        CodeError("ktCommandObject::getCommandName", __FILE__, __LINE__);
        return "";
    }
    return getCommandName(parent) + ktFormat(".subnodes[%d]", position);
}

void ktProjectNode::PublishTreeCommands(const char* addSubnodeArguments, const char* getParentDescription) {
    PublishList("subnodes", children_, "subnodes");
    PublishFunction(
        "numsubnodes", [this] { return children_.size(); }, "(): get number of subnodes");
    if (IsAskedFor("addsubnode")) {
        PublishFunction(
            "addsubnode", &ktProjectNode::AddSubnode,
            ktFormat("%s: add a new subnode; blocktype=%s", addSubnodeArguments, ChildBlockTypes(*this).Chars()));
    }
    PublishFunction(
        "paste",
        [this](const KTString& newName) {
            if (CanEnPaste()) return void(Paste(newName));
            TextBlock copied;
            ktGetBlockFromLocalClipboard(copied);
            CanContainItem(ktGetBlockSignature(copied));  // says why not, where there is a special reason
            if (!error) error.set("nothing on the clipboard can be pasted below \"%s\"\n", getName().Chars());
        },
        "( newname ): paste subnode from the clipboard");
    PublishFunction(
        "findnode", [this](const KTString& path) { return FindNodeOrFail(*this, path); }, "( path ): find subnode");
    const auto findParent = [this] {
        if (!parent_) error.set("\"%s\" has no parent\n", getName().Chars());
        return parent_;
    };
    PublishFunction("getparent", findParent, getParentDescription);
}

void ktProjectNode::OnPublish() {
    PublishTreeCommands("( blocktype, newname )", "(): get the parent node");
    PublishFunction(
        "nodename", [this] { return getName(); }, "(): get name of the node");
    PublishFunction(
        "delete",
        [this] {
            if (CheckUnlocked(*this) && CanEnCut()) Delete();
        },
        "(): delete the node");
    PublishFunction(
        "cut",
        [this] {
            if (CheckUnlocked(*this) && CanEnCut()) Cut();
        },
        "(): cut the node to the clipboard");
    PublishFunction(
        "copy",
        [this] {
            if (CanEnCopy()) Copy();
        },
        "(): copy the node to the clipboard");
    PublishFunction(
        "rename",
        [this](const KTString& newName) {
            if (CheckUnlocked(*this)) Rename(newName);
        },
        "( newname ): rename the node");
    PublishFunction(
        "updateviews", [this] { RefreshView(true); }, "(): update all views of the node");
    PublishFunction(
        "findorcreateview", [this] { return FindViewOrFail(*this); }, "(): find or create a view of the node");
    KTObject::OnPublish();
}
